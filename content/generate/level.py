"""The town square as a level: level/town/town.lvl, from square_layout.json and what stands below.

Change the light, the camera and who is about here, the buildings in square.py. Then run both; see content/README.md.
"""
import json
import math
import os

import drawing
import effects
import tavern
from maps import SURFACES, THUNDER, signpost

HERE = os.path.dirname(os.path.abspath(__file__))


def towards(start, end):
    """Pitch, yaw and roll of something at `start` that looks to `end`."""
    x, y, z = (b - a for a, b in zip(start, end))
    return [round(v, 1) for v in (math.degrees(math.atan2(-y, math.hypot(x, z))), math.degrees(math.atan2(x, z)) % 360, 0)]


SETTINGS = {
    "skybox": "level/town/sky.mat",
    "sun": "root/light/mainlight/Directional light",
    "ambientSky": [0.62, 0.72, 0.86],
    "ambientEquator": [0.66, 0.62, 0.6],
    "ambientGround": [0.46, 0.38, 0.32],
    "ambientIntensity": 0.9,
    "emissionIntensity": 0.12,  # by day; see scripts/features/21_night.lua
    "fog": True,
    "fogMode": 1,
    "fogColor": [0.86, 0.89, 0.84],
    "fogStart": 40,
    "fogEnd": 260,
}
EYE, LOOK_AT = (1.2, 2.6, -15.4), (-0.5, 1.75, 0)
SUN = {"color": [1, 0.93, 0.8], "intensity": 1.4, "shadows": "Soft", "shadowStrength": 0.85}
LAMP = {"color": [1, 0.78, 0.45], "intensity": 1.2, "range": 6}
LAMP_HEIGHT = 3.1
BEAM = {  # by night
    "name": "Beam",
    "active": False,
    "position": [0, 0.1, 0],
    "components": [
        {"type": "engine.MeshRenderer", "materials": ["level/town/beam.mat"], "castShadows": False},
        {"type": "KESTROLUX.FXLightbeam", "Settings": {"RadiusTop": 0.14, "RadiusBottom": 1.5, "Length": 3, "Subdivisions": 24}},
    ],
}

# Name, model, place, direction, clip, moment in seconds
FIGURES = (
    ("Guide", "people/1_101", (3.4, 0, -9.5), 215, "idle_p", 0.6),
    ("Reader of the stars", "people/1_102", (-3.6, 0, -8.2), 75, "idle", 0.4),
    ("Listener", "people/1_101", (-2.3, 0, -7.8), 255, "idle", 1.1),
    ("Customer", "people/1_102", (8.4, 0, -6.4), 128, "idle", 0.9),
    ("Runner", "people/1_101", (8.4, 0, 1.8), 320, "run", 0.2),
    ("Stag", "creatures/mount_stag", (-7.6, 0, -4.4), 60, "idle", 0.5),
    ("Dreamer", "people/1_102", (-6.9, 0, -10.4), 165, "idle", 1.6),
    # In the tavern.
    ("Innkeeper", "people/1_101", (1.7, 0, 20.95), 190, "idle", 0.2),
    ("Guest", "people/1_103", (-1.33, 0, 17.35), 270, "sit", 0.4),
    ("Guest", "people/1_102", (-2.77, 0, 16.9), 90, "sit", 2.9),
    ("Guest", "people/1_101", (2.77, 0, 17.3), 270, "sit", 1.7),
)


# What bars the way: width, height, depth, and where the middle lies; "mesh" for what has an opening.
SOLID = {
    "house_wide": (8, 9, 6.4), "house_tall": (5.4, 9, 6), "house_tower": (6.6, 10, 6.4, -0.6, 0.4), "fountain": (5.6, 1.5, 5.6),
    "gate": "mesh", "wall": (4, 1.4, 0.8), "wall_pillar": (0.9, 2.4, 0.9), "stall_bread": (3, 2.6, 1.8), "stall_fruit": (3, 2.6, 1.8),
    "bench": (1.8, 1, 0.7), "crate": (0.8, 0.8, 0.8), "barrel": (0.7, 0.9, 0.7), "fence": (2.2, 1.1, 0.2), "lamp": (0.3, 3.5, 0.3),
    "flower_bed": (2.5, 0.7, 1.1), "rock_big": (1.6, 1, 1.8), "glass_pane": (1.6, 2, 0.5),
    "tree_round": (0.6, 3.5, 0.6), "tree_pine": (0.6, 3.5, 0.6), "tree_autumn": (0.6, 3.5, 0.6),
}
# Lies on the layer that the player's camera and taps stop at; they pass through smaller things and what dissolves.
STOPS_CAMERA = {"house_wide", "house_tall", "house_tower", "gate", "wall", "wall_pillar"}
EDGE = 30  # metres from the middle to where nobody gets any further


def solid(name):
    """The collider of a model, as a scene has it; nothing for what one walks through."""
    size = SOLID.get(name)
    if not size:
        return {}
    layer = {"layer": 10} if name in STOPS_CAMERA else {}
    if size == "mesh":
        return {**layer, "components": [{"type": "MeshCollider", "mesh": "models/town/%s.glb:%s" % (name, name)}]}
    w, h, d, x, z = (*size, 0, 0)[:5]
    return {**layer, "components": [{"type": "BoxCollider", "size": [w, h, d], "center": [x, h / 2, z]}]}


def ground():
    """What is stood on, and the walls round it that nobody sees."""
    box = lambda x, y, z, w, h, d: {"type": "BoxCollider", "size": [w, h, d], "center": [x, y, z]}
    sides = ((EDGE, 0, 1, 2 * EDGE), (-EDGE, 0, 1, 2 * EDGE), (0, EDGE, 2 * EDGE, 1), (0, -EDGE, 2 * EDGE, 1))
    return [
        {"name": "Ground", "layer": 10, "components": [box(0, -0.5, 0, 2 * EDGE, 1, 2 * EDGE), {"type": "NavMeshSurface", "mesh": "level/town/town.navmesh"}]},
        {"name": "Edge", "tag": "Collider", "layer": 16, "components": [box(x, 10, z, w, 20, d) for x, z, w, d in sides]},
    ]


def inn(x, y, z):
    """The tavern, turned to the square. Its outside fades while it hides the player; the door is an entity (scripts/features/76_doors.lua)."""
    half, front, back, _ = tavern.ROOM
    wall = lambda a, b, c, d, low=0, high=2.9: {"type": "BoxCollider", "size": [round(b - a, 3), high - low, round(d - c, 3)],
        "center": [round(-(a + b) / 2, 3), (low + high) / 2, round((c + d) / 2, 3)]}
    out, way = half + 0.2, tavern.DOOR / 2
    walls = [
        wall(-out, -way, front, front + 0.25), wall(way, out, front, front + 0.25), wall(-out, out, back - 0.25, back),
        wall(-out, -half, back, front), wall(half, out, back, front), wall(-out - 0.2, out + 0.2, back, front + 0.3, 3.6, 9)]
    hx, hz = tavern.HEARTH
    bx, bz = tavern.BAR
    walls += [wall(hx - 1.1, hx + 1.1, hz, hz + 0.8), wall(bx - 1.2, half, bz - 0.3, bz + 0.35, 0, 1.1)]
    walls += [wall(tx - 0.85, tx + 0.85, tz - l / 2, tz + l / 2, 0, 0.8) for tx, tz, l in tavern.TABLES]
    sheet = lambda size, center: {"type": "BoxCollider", "size": [round(v, 3) for v in size], "center": [round(v, 3) for v in center]}
    depth, middle = front - back + 0.4, (front + back) / 2
    light = lambda name, place, intensity, reach: {"name": name, "position": place, "components": [
        {"type": "Light", "kind": "Point", "color": [1, 0.72, 0.42], "intensity": intensity, "range": reach}]}
    model = lambda name, file: {"name": name, "template": "models/town/%s.glb" % file}
    return {"name": "tavern", "position": [x, y, z], "rotation": [0, 180, 0], "components": walls, "children": [
        model("Outside", "tavern"), model("Panes", "tavern_panes"), model("Front", "tavern_front"), model("Inside", "tavern_inside"),
        {"name": "Roof", "tag": "HideObj", "layer": 12, "components": [
            sheet([2 * out, 0.1, depth], [0, 2.85, middle]),
            *(sheet([2 * out, 8, 0.1], [0, 4, side]) for side in (front + 0.2, back - 0.2)),
            *(sheet([0.1, 8, depth], [side, 4, middle]) for side in (-out, out)),
            {"type": "NeedHideObjList", "hideList": ["../Outside", "../Panes", "../Front"]}]},
        {"name": "Fire", "template": "effect/prefabs/ambient/torch.prefab", "position": [-hx, 0.16, round(hz + 0.32, 3)]},
        light("Candles", [0, 2.3, 0.2], 3.2, 7.5),
    ]}


def surfaces():
    """What steps sound like, a pixel for half a metre: paving, the boards of the tavern, grass around."""
    half, front, back, _ = tavern.ROOM
    _, _, middle = next(p["position"] for p in placements() if p["model"] == "town/tavern.glb")
    rows = bytearray()
    for row in range(4 * EDGE):
        for column in range(4 * EDGE):
            x, z = (column + 0.5) / 2 - EDGE, EDGE - (row + 0.5) / 2
            boards = abs(x) < half and middle - front < z < middle - back
            rows += bytes((*SURFACES["wood" if boards else "slate" if math.hypot(x, z) < 22 else "grass"], 255))
    return rows


def tavern_light():
    """By night its light falls out of both windows beside the door; it is a lamp like the others (scripts/features/21_night.lua)."""
    beam = lambda x: {"name": "Window", "position": [x, -0.35, 1], "rotation": [34, 0, 0], "components": [
        {"type": "engine.MeshRenderer", "materials": ["level/town/window.mat"], "castShadows": False},
        {"type": "KESTROLUX.FXLightbeam", "Settings": {"RadiusTop": 0.45, "RadiusBottom": 1.1, "Length": 2.6, "Subdivisions": 24}}]}
    return {"name": "Tavern", "children": [{"name": "Lamp", "position": [0, 2.7, 13.6], "components": [{"type": "Light", "kind": "Point", **LAMP}], "children": [
        {"name": "Beam", "active": False, "children": [{"name": "Windows", "children": [beam(-2.05), beam(2.05)]}]}]}]}


POND = (-5.5, 0, -12.9)
CANOPY = (5.6, 0, -17.6)
FLARE = {
    "type": "LensFlare",
    "m_Mat": "level/town/flare.mat",
    "FarFadeStartDistance": 20,
    "Flares": [
        {"RayPosition": 0, "Size": [0.5, 0.5], "Color": [0.5, 0.46, 0.36, 1]},
        {"RayPosition": 0.55, "Size": [0.06, 0.06], "uvIndex": 1, "Color": [0.2, 0.3, 0.22, 1]},
        {"RayPosition": 0.8, "Size": [0.1, 0.1], "uvIndex": 1, "Color": [0.28, 0.2, 0.12, 1]},
        {"RayPosition": 1.35, "Size": [0.2, 0.2], "uvIndex": 2, "Color": [0.14, 0.18, 0.26, 1]},
        {"RayPosition": 1.8, "Size": [0.32, 0.32], "uvIndex": 3, "Color": [0.16, 0.1, 0.18, 1]},
    ],
}


def placed(name, template, position, yaw, scale=1, **more):
    it = {"name": name, "template": template, "position": list(position)}
    if yaw:
        it["rotation"] = [0, yaw, 0]
    if scale != 1:
        it["scale"] = scale
    return {**it, **more}


def placements():
    with open(os.path.join(HERE, "square_layout.json"), encoding="utf-8") as file:
        return json.load(file)["placements"]


def objects():
    town, lamps = [], []
    for p in placements():
        name = os.path.basename(p["model"])[:-4]
        if name.startswith("tavern"):
            town += [inn(*p["position"])] if name == "tavern" else []
            continue
        town.append(placed(name, "models/" + p["model"], p["position"], p["yaw"], p["scale"], **solid(name)))
        if name == "lamp":
            x, y, z = p["position"]
            lamps.append({"name": "Lamp", "position": [x, y + LAMP_HEIGHT, z], "components": [{"type": "Light", "kind": "Point", **LAMP}], "children": [BEAM]})
    figures = [
        placed(name, "models/%s.glb" % model, place, yaw, components=[{"type": "Pose", "clip": "models/%s.glb:%s" % (model, clip), "time": time}])
        for name, model, place, yaw, clip, time in FIGURES
    ]
    sun = {"name": "Directional light", "rotation": towards(effects.SUN, (0, 0, 0)), "components": [{"type": "Light", **SUN}, FLARE]}
    pond = {
        "name": "Pond",
        "position": list(POND),
        "children": [
            {"name": "Rim", "template": "models/town/pond.glb", "components": [  # four boxes make it nearly round
                {"type": "BoxCollider", "size": [w, 0.8, 2 * round(math.sqrt(2.15**2 - w * w / 4), 2)], "center": [0, 0.4, 0]} for w in (1.6, 2.9, 3.7, 4.1)]},
            {"name": "Water", "position": [0, 0.15, 0], "layer": 4, "components": [
                {"type": "engine.MeshRenderer", "mesh": "models/town/pond_water.glb", "materials": ["level/town/pond.mat"], "castShadows": False},
                {"type": "PlanarReflection", "reflectCamera": "../Mirror", "plane": "../Water"}]},
            {"name": "Mirror", "components": [
                {"type": "Camera", "fieldOfView": 52, "farPlane": 150, "cullingMask": ~(1 << 4 | 1 << 5)},
                {"type": "CameraPostProcess", "profile": "level/town/plain.asset", "needDepth": False}]},
        ],
    }
    post = lambda x, z: {"type": "BoxCollider", "size": [0.2, 3, 0.2], "center": [x, 1.5, z]}
    canopy = {
        "name": "Canopy",
        "position": list(CANOPY),
        "rotation": [0, 20, 0],
        "children": [
            {"name": "Posts", "template": "models/town/canopy.glb", "components": [post(x, z) for x in (-2.3, 2.3) for z in (-1.9, 1.9)]},
            {"name": "Cloth", "components": [{"type": "engine.MeshRenderer", "mesh": "models/town/canopy_cloth.glb", "materials": ["level/town/cloth.mat"]}]},
            # It fades while it hides the player from the camera.
            {"name": "Roof", "tag": "HideObj", "layer": 12, "components": [
                {"type": "BoxCollider", "size": [5.2, 0.7, 4.4], "center": [0, 3.2, 0]}, {"type": "NeedHideObjList", "hideList": ["../Cloth"]}]},
        ],
    }
    return [
        {"name": "Start", "components": [{"type": "ZQ.Utility.Init"}]},
        {
            "name": "Camera",
            "tag": "MainCamera",
            "position": list(EYE),
            "rotation": towards(EYE, LOOK_AT),
            "components": [{"type": "Camera", "fieldOfView": 52, "farPlane": 400, "cullingMask": ~(1 << 5)}, {"type": "CameraPostProcess", "profile": "level/town/look.asset"}],
        },
        *ground(),
        {"name": "root", "components": THUNDER, "children": [{"name": "light", "children": [{"name": "mainlight", "children": [sun]}]}]},
        {"name": "Light", "children": [*lamps, tavern_light()]},
        {"name": "Town", "children": [*town, pond, canopy, signpost(3.2, 0, -14.9, (("The valley", (0, -25)), ("The tavern", (0, 14))))]},
        {"name": "People", "children": figures},
    ]


def lines(it, indent=""):
    """An object a line, children further in."""
    if "children" not in it:
        return indent + json.dumps(it)
    head = json.dumps({k: v for k, v in it.items() if k != "children"})[:-1]
    return '%s%s, "children": [\n%s\n%s]}' % (indent, head, ",\n".join(lines(c, indent + "  ") for c in it["children"]), indent)


def write(path):
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "w", encoding="utf-8") as file:
        file.write("{\n  // Written by generate/level.py: change it there.\n")
        file.write('  "name": "town",\n  "settings": {\n')
        file.write(",\n".join("    %s: %s" % (json.dumps(k), json.dumps(v)) for k, v in SETTINGS.items()))
        file.write('\n  },\n  "objects": [\n' + ",\n".join(lines(o, "    ") for o in objects()) + "\n  ]\n}\n")


if __name__ == "__main__":
    with open(os.path.join(HERE, "..", "level", "town", "town.navmesh"), "w", encoding="utf-8") as mesh:
        mesh.write('{\n  // Written by generate/level.py: change it there.\n  "scene": "level/town/town.lvl"\n}\n')
    drawing.write_png(os.path.join(HERE, "..", "level", "town", "surfaces.png"), 4 * EDGE, 4 * EDGE, bytes(surfaces()))
    with open(os.path.join(HERE, "..", "level", "town", "surfaces.png.json"), "w", encoding="utf-8") as settings:
        settings.write('{"wrap": "clamp", "filter": "point", "linear": true}\n')
    write(os.path.join(HERE, "..", "level", "town", "town.lvl"))
