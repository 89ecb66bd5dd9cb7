"""The wide plain: level/plain/, a scene without a height map whose tiles come and go round the player.

Each tile is a level of its own, plain#X_Z, with its ground and what grows there; neighbours share the heights at their seam.
One stands on the tiles' colliders. src/scene/streamer.h loads them.
"""
import json
import math
import os
import random

import palette as P
from drawing import clouds
from maps import lines, sheet, signpost, to_line, towards
from modelling import Model, unit

FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "level", "plain")
TILE, COUNT, CELL = 60, 8, 3  # metres of a tile, tiles along a side, metres between heights
SIDE = TILE * COUNT
FOG = 98  # metres that one sees; nobody comes nearer to where the ground ends
BUMPS = clouds(256, 256, 12, 12, 31, 3, 0.5)


# From where one arrives a way leads to a tower with a fire before it. It ends softly inside of its tile, whose points are closer.
ARRIVAL, TOWER, FIRE = (240, 240), (266, 294), (262.5, 286.5)
WAY = [(242.7, 243.2), (243.6, 256), (251, 270), (259, 279), (262, 283)]
CAMP_TILE = (4, 4)  # holds all of it


def height(x, z):
    wave = 2.2 * math.sin(x / 37 + 0.5 * math.sin(z / 53)) * math.cos(z / 41) + 1.1 * math.sin((x + z) / 19)
    return 4 + wave + 1.2 * BUMPS[int(z / 2) % 256 * 256 + int(x / 2) % 256]


def between(x, z):
    """The height between four points of the grid, as the neighbours' seams have it."""
    x0, z0 = x // CELL * CELL, z // CELL * CELL
    u, v = (x - x0) / CELL, (z - z0) / CELL
    near = height(x0, z0) * (1 - u) + height(x0 + CELL, z0) * u
    far = height(x0, z0 + CELL) * (1 - u) + height(x0 + CELL, z0 + CELL) * u
    return near * (1 - v) + far * v


def trodden(x, z):
    """How much of a way is there, from 0 to 1."""
    d = min(to_line(x, z, WAY)[0] - 1.2, math.hypot(x - FIRE[0], z - FIRE[1]) - 4.5)
    return min(1, max(0, 1 - d / 1.2))


def ground(name, x0, z0, cell=CELL):
    model = Model(name)
    mesh = model.mesh(name)
    steps = TILE // cell
    points, normals = [], []
    for k in range(steps + 1):
        for i in range(steps + 1):
            x, z = x0 + i * cell, z0 + k * cell
            points.append((-i * cell, between(x, z), k * cell))  # the client turns x round
            slope = [(height(x + dx * CELL, z + dz * CELL) - height(x - dx * CELL, z - dz * CELL)) / (2 * CELL) for dx, dz in ((1, 0), (0, 1))]
            normals.append(unit((slope[0], 1, -slope[1])))
    row = steps + 1
    faces = [[a, a + 1, a + row + 1, a + row] for k in range(steps) for a in range(k * row, k * row + steps)]
    grass = lambda y: P.mix(P.mix(P.GRASS, P.LEAF_GOLD, 0.35), P.LEAF, min(1, max(0, (y - 2) / 5)))
    tone = lambda p, f: P.mix(grass(p[1]), P.mix(P.PAVING, P.BARK, 0.2), trodden(x0 - p[0], z0 + p[2]))
    with mesh.using("grass"):
        mesh.shell(points, faces, tone, normals=normals, uv=lambda p, f: ((x0 - p[0]) * 0.25, (z0 + p[2]) * 0.25))
    model.write(os.path.join(FOLDER, name + ".glb"), "../../models/")


def tile(i, k):
    name, number = "plain#%d_%d" % (i, k), i + k * COUNT
    mesh = "ground_%d_%d" % (i, k)
    x0, z0, rng = i * TILE, k * TILE, random.Random(number)
    camp = (i, k) == CAMP_TILE
    ground(mesh, x0, z0, 1 if camp else CELL)
    things = tower() if camp else []
    for model, count, solid in (("town/tree_round", 2, 0.3), ("town/tree_autumn", 2, 0.3), ("town/rock_big", 1, 0.8), ("land/flowers_white", 5, 0), ("land/flowers_red", 4, 0), ("land/tuft", 9, 0)):
        for _ in range(count):
            x, z = x0 + rng.uniform(2, TILE - 2), z0 + rng.uniform(2, TILE - 2)
            if camp and (math.dist((x, z), TOWER) < 16 or to_line(x, z, WAY)[0] < 6):
                continue
            it = {"name": model.split("/")[1], "template": "models/%s.glb" % model, "position": [round(x, 2), round(height(x, z) - 0.12, 2), round(z, 2)],
                  "rotation": [0, rng.randrange(360), 0], "scale": round(rng.uniform(0.9, 1.7), 2)}
            if "rock" in model:  # as high as it looks: one flies over it
                it["components"] = [{"type": "BoxCollider", "size": [1.6, 1.1, 1.8], "center": [0, 0.5, 0]}]
            elif solid:
                it["components"] = [{"type": "CapsuleCollider", "radius": solid, "height": 3, "center": [0, 1.2, 0]}]
            things.append(it)
    place = "level/plain/%s.glb:%s" % (mesh, mesh)
    root = {"name": name, "components": [{"type": "SceneSplitInfo", "id": number, "sectionID": 1, "areaID": 1}], "children": [
        {"name": "Ground", "layer": 10, "position": [x0, 0, z0], "template": "level/plain/%s.glb" % mesh, "components": [{"type": "MeshCollider", "mesh": place}]}, *things]}
    save(name, {}, [root])
    x1, z1 = x0 + TILE, z0 + TILE
    return {"id": number, "sceneType": 2, "LoadDistance": 100, "UnLoadDistance": 125, "minX": x0, "maxX": x1, "minZ": z0, "maxZ": z1,
            "BottomLeft": [x0, 0, z0], "BottomRight": [x1, 0, z0], "TopLeft": [x0, 0, z1], "TopRight": [x1, 0, z1], "posX": i, "posZ": k, "sceneName": name}


def tower():
    """An old watchtower, a fire, and who travels with little: what there is to see and to do on the plain."""
    def put(model, x, z, yaw=0, size=None, **more):
        solid = {"components": [{"type": "BoxCollider", "size": size, "center": [0, size[1] / 2, 0]}]} if size else {}
        return {"name": model.split("/")[1], "template": "models/%s.glb" % model, "position": [x, round(height(x, z) - 0.08, 2), z], "rotation": [0, yaw, 0], **solid, **more}

    x, z = FIRE
    lamps = [put("town/lamp", a, b, yaw, [0.3, 3.5, 0.3]) for a, b, yaw in ((246.6, 258, 60), (254.4, 277.2, 60))]
    return [
        {**put("town/house_tower", *TOWER, 200, [6.6, 10, 6.4]), "layer": 10, "scale": 1.25},
        {"name": "Fire", "template": "effect/prefabs/ambient/torch.prefab", "position": [x, round(height(x, z) + 0.15, 2), z], "scale": 1.7},
        *[put("town/rock_small", round(x + 0.75 * math.cos(a), 2), round(z + 0.75 * math.sin(a), 2), round(a * 90), scale=0.5) for a in (0, 1.05, 2.1, 3.14, 4.2, 5.25)],
        put("town/bench", x - 2.6, z + 0.4, 90, [1.8, 1, 0.7]), put("town/crate", x + 2.2, z + 2.4, 20, [0.8, 0.8, 0.8]), put("town/barrel", x + 3.1, z + 2.1, 0, [0.7, 0.9, 0.7]),
        *lamps,
        signpost(245.6, height(245.6, 247), 247, (("Old tower", TOWER), ("The valley", (235, 255)))),
    ]


def copies():
    """Tufts and flowers in clumps all over the plain, drawn as instances near the player; writes plain_copies.asset."""
    rng, groups = random.Random(8), {}
    for _ in range(850):
        x0, z0, reach = rng.uniform(8, SIDE - 8), rng.uniform(8, SIDE - 8), rng.uniform(2, 7)
        kinds = ["tuft"] * 3 + [rng.choice(("flowers_white", "flowers_red", "flowers_blue"))] * rng.randrange(4)
        for _ in range(int(3 + reach * 2)):
            x, z = min(SIDE - 2, max(2, rng.gauss(x0, reach / 2))), min(SIDE - 2, max(2, rng.gauss(z0, reach / 2)))
            if trodden(x, z) > 0:
                continue
            groups.setdefault(rng.choice(kinds), []).extend((round(x, 1), round(height(x, z) - 0.04, 2), round(z, 1), rng.randrange(360), round(rng.uniform(0.9, 1.6), 1)))
    part = lambda name: "models/land/%s.glb:%s" % (name, name)
    with open(os.path.join(FOLDER, "plain_copies.asset"), "w", encoding="utf-8") as file:
        file.write('{\n  // Written by generate/plain.py.\n  "type": "InstanceObjInfo",\n  "groups": [\n')
        file.write(",\n".join("    " + json.dumps({"mesh": part(n), "material": "models/land/plants.mat", "places": places}) for n, places in sorted(groups.items())) + "\n  ]\n}\n")
    return {"name": "Copies", "components": [{"type": "InstanceObjSystem", "info": "level/plain/plain_copies.asset", "noShadowGroupIndex": list(range(len(groups)))}]}


def save(name, settings, objects):
    with open(os.path.join(FOLDER, name + ".lvl"), "w", encoding="utf-8") as file:
        file.write('{\n  // Written by generate/plain.py: change it there.\n  "name": "%s",\n  "settings": %s,\n' % (name, json.dumps(settings)))
        file.write('  "objects": [\n' + ",\n".join(lines(o, "    ") for o in objects) + "\n  ]\n}\n")


SETTINGS = {
    "skybox": "level/town/sky.mat", "sun": "Light",
    "ambientSky": [0.62, 0.74, 0.88], "ambientEquator": [0.66, 0.65, 0.6], "ambientGround": [0.5, 0.45, 0.34], "ambientIntensity": 0.8,
    "fog": True, "fogMode": 1, "fogColor": [0.84, 0.9, 0.9], "fogStart": 30, "fogEnd": FOG,
}


def level(tiles):
    middle, start, end = SIDE / 2, FOG + 2, SIDE - FOG - 2
    wall = lambda x, z, w, d: {"type": "BoxCollider", "size": [w, 60, d], "center": [x, 20, z]}
    eye = (middle, 9, middle - 8)
    save("plain", SETTINGS, [
        {"name": "Start", "components": [{"type": "ZQ.Utility.Init"}]},
        {"name": "Camera", "tag": "MainCamera", "position": list(eye), "rotation": towards(eye, (middle, 5, middle)), "components": [
            {"type": "Camera", "fieldOfView": 55, "farPlane": 300, "cullingMask": ~(1 << 5)}, {"type": "CameraPostProcess", "profile": "level/town/look.asset"}]},
        {"name": "Light", "rotation": [42, 150, 0], "components": [{"type": "Light", "color": [1, 0.92, 0.78], "intensity": 1.25, "shadows": "Soft", "shadowStrength": 0.8}]},
        {"name": "Edge", "layer": 16, "components": [wall(start, middle, 1, SIDE), wall(end, middle, 1, SIDE), wall(middle, start, SIDE, 1), wall(middle, end, SIDE, 1)]},
        copies(),
        {"name": "Tiles", "components": [
            {"type": "SceneCollection", "sectionID": 1, "areaID": 1, "xSize": TILE, "ySize": TILE, "zSize": TILE, "sceneData": tiles},
            {"type": "Streamer", "sceneCollection": "/Tiles"}]},
    ])


if __name__ == "__main__":
    os.makedirs(FOLDER, exist_ok=True)
    level([tile(i, k) for k in range(COUNT) for i in range(COUNT)])
