"""The rooms and corridors of the cavern below the valley: models/cavern/, Procedural/cavern/ and level/cavern/.

src/scene/dungeon_loader.h lays them out anew each time. Cells are 4 m wide. Places here are those of the client: x to the
east, z to the north, from the middle of the room or the corridor's cell.
"""
import json
import math
import os
import random

import drawing
import palette as P
from level import lines
from modelling import Model, vary

HERE = os.path.dirname(os.path.abspath(__file__))
CELL = 4.0
HIGH, THICK = 2.6, 0.5  # of walls; they stand inside their cells
DOOR = 2.4  # how wide an exit is
SIDES = {"N": (0, 1), "S": (0, -1), "W": (-1, 0), "E": (1, 0)}
NAMES = {"N": "north", "S": "south", "W": "west", "E": "east"}
COLD = P.mix(P.STONE_COOL, P.NAVY, 0.28)


class Piece:
    """A model with its colliders and what stands in it."""

    def __init__(self, name, seed):
        self.name, self.rng = name, random.Random(seed)
        self.model = Model(name)
        self.mesh = self.model.mesh(name)
        self.walls, self.things = [], []
        self.glimmer = None  # function from its size to a lightmap

    def upright(self, *box):
        """A part of what hides people who stand behind it, else: it dissolves before them."""
        with self.mesh.using("fading"):
            self.box(*box)

    def box(self, x, y, z, w, h, d, colour, bevel=0.04, **more):
        self.mesh.box((-x, y, z), (w, h, d), vary(colour, 0.07, self.rng), bevel, **more)  # the client turns x round

    def bar(self, x, z, w, d, h=HIGH):
        self.walls.append({"type": "BoxCollider", "size": [round(w, 3), h, round(d, 3)], "center": [round(x, 3), h / 2, round(z, 3)]})

    def floor(self, w, d):
        stones = lambda size: max(1, round(size / 1.333))
        nx, nz = stones(w), stones(d)
        for i in range(nx):
            for k in range(nz):
                x, z = (i + 0.5) * w / nx - w / 2, (k + 0.5) * d / nz - d / 2
                low = self.rng.uniform(0, 0.03)
                tone = P.mix(COLD, P.STONE_DARK, self.rng.choice((0.3, 0.5, 0.7)))
                self.box(x, -0.15 - low, z, w / nx - 0.03, 0.3, d / nz - 0.03, tone, 0.035, omit=("-y",))
        self.size = (w, d)

    def wall(self, x0, z0, x1, z1):
        """Along one axis, with staggered stones and a coping."""
        along_x = abs(x1 - x0) > abs(z1 - z0)
        a, b = sorted((x0, x1) if along_x else (z0, z1))
        if b - a < 0.05:
            return
        place = lambda t: (t, z0) if along_x else (x0, t)
        size = lambda t, thick: (t, thick) if along_x else (thick, t)
        rows, course = 3, (HIGH - 0.2) / 3
        for row in range(rows):
            count = max(1, round((b - a) / 1.3))
            cuts = [a] + [a + (i + (0.5 if row % 2 else 0)) * (b - a) / count for i in range(0 if row % 2 else 1, count)] + [b]
            for s, e in zip(cuts, cuts[1:]):
                x, z = place((s + e) / 2)
                w, d = size(e - s - 0.02, THICK - self.rng.uniform(0.02, 0.1))
                self.upright(x, (row + 0.5) * course, z, w, course - 0.02, d, P.mix(COLD, P.STONE, 0.15 * row), 0.05)
        x, z = place((a + b) / 2)
        w, d = size(b - a, THICK + 0.06)
        self.upright(x, HIGH - 0.1, z, w, 0.2, d, P.mix(COLD, P.STONE, 0.5), 0.05)
        self.bar(x, z, *size(b - a, THICK))

    def pillar(self, x, z, w=THICK, h=HIGH + 0.2):
        self.upright(x, 0.15, z, w + 0.12, 0.3, w + 0.12, P.STONE_DARK)
        self.upright(x, h / 2, z, w, h, w, COLD, 0.06)
        self.upright(x, h, z, w + 0.14, 0.24, w + 0.14, P.mix(COLD, P.STONE, 0.6), 0.05)
        self.bar(x, z, w, w, h)

    def torch(self, x, z, dx, dz):
        """On a wall at (x, z) that looks to (dx, dz); it lights the room."""
        fx, fz = x + dx * 0.2, z + dz * 0.2
        self.mesh.tube([(-x, 1.45, z), (-fx, 1.62, fz), (-fx, 1.85, fz)], [0.035, 0.04, 0.075], P.IRON, 7)
        light = {"type": "Light", "kind": "Point", "color": [1, 0.66, 0.34], "range": 11, "intensity": 5}
        self.things.append({"name": "Light", "position": [round(fx + dx * 0.5, 3), 2.1, round(fz + dz * 0.5, 3)], "components": [light]})
        self.things.append({"name": "Torch", "template": "effect/prefabs/ambient/torch.prefab", "position": [round(fx, 3), 1.86, round(fz, 3)]})

    def thing(self, model, x, z, yaw=0, radius=0.5):
        solid = {"type": "CapsuleCollider", "radius": radius, "height": 2, "center": [0, 0.8, 0]}
        self.things.append({"name": model, "template": "models/%s.glb" % model, "position": [x, 0, z], "rotation": [0, yaw, 0], "components": [solid]})

    def write(self, path, components=()):
        self.mesh.bake(strength=0.7)
        if self.glimmer:
            w, d = self.size
            self.mesh.light_uv = lambda p: (p[0] / w + 0.5, p[2] / d + 0.5)  # from above; walls take the light at their feet
            picture = "models/cavern/%s_light.png" % self.name
            self.glimmer(w, d).png(os.path.join(HERE, "..", picture))
            components = [*components, {"type": "KESTROLUX.LightMapScript", "J_Lightmap": [{"lightmapFar": picture}],
                                        "J_renderer": [{"renderer": "Stones/%s" % self.name, "lightmapIndex": 0, "lightmapOffsetScale": [1, 1, 0, 0]}]}]
        self.model.write(os.path.join(HERE, "..", "models", "cavern", self.name + ".glb"))
        w, d = self.size
        floor = {"type": "BoxCollider", "size": [w, 1, d], "center": [0, -0.5, 0]}
        root = {"name": os.path.basename(path), "components": list(components), "children": [
            {"name": "Stones", "template": "models/cavern/%s.glb" % self.name}, {"name": "Floor", "layer": 10, "components": [floor]},
            {"name": "Walls", "components": self.walls}, *self.things]}  # the camera looks through them
        save("Procedural/cavern/%s.prefab" % path, lines(root))


def save(path, text):
    path = os.path.join(HERE, "..", path)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "w", encoding="utf-8") as file:
        file.write("// Written by generate/dungeon.py: change it there.\n" + text + "\n")


def corridor(openings, seed):
    """openings: "NS" and so on."""
    piece = Piece("way_" + openings.lower(), seed)
    piece.floor(CELL, CELL)
    edge, half = CELL / 2 - THICK / 2, CELL / 2
    for side, (dx, dz) in SIDES.items():
        if side in openings:
            continue
        if dz:  # they take the corners
            piece.wall(-half, dz * edge, half, dz * edge)
        else:
            low = -half + (THICK if "S" not in openings else 0)
            high = half - (THICK if "N" not in openings else 0)
            piece.wall(dx * edge, low, dx * edge, high)
    for a in "NS":
        for b in "WE":
            if a in openings and b in openings:
                piece.pillar(SIDES[b][0] * edge, SIDES[a][1] * edge)
    if len(openings) < 4 and openings not in ("NE", "SW"):  # not in each, for some darkness
        side = next(s for s in SIDES if s not in openings)
        dx, dz = SIDES[side]
        piece.torch(dx * (half - THICK), dz * (half - THICK), -dx, -dz)
    piece.write("road/cavern_" + "".join(s + "3" for s in "NSWE" if s in openings))


def door():
    """Two leaves that lean against the walls inside. It stands in an exit to the north."""
    piece = Piece("door_open", 3)
    for side in (-1, 1):
        with piece.mesh.at(side * DOOR / 2, 0, 0, yaw=-side * 97):
            for i in range(4):
                piece.upright(side * (0.16 + i * 0.3), 1.1, 0, 0.28, 2.2, 0.09, P.PLANK, 0.02)
            for y in (0.4, 1.75):
                piece.upright(side * 0.6, y, 0, 1.18, 0.13, 0.13, P.IRON, 0.02)
    save_part(piece)


def walled_up():
    """What fills an exit that leads nowhere."""
    piece = Piece("walled_up", 3)
    piece.wall(-DOOR / 2, 0, DOOR / 2, 0)
    save_part(piece)


def save_part(piece):
    piece.mesh.bake(strength=0.6)
    piece.model.write(os.path.join(HERE, "..", "models", "cavern", piece.name + ".glb"))


def room(number, columns, rows, exits, furnish):
    """exits: side -> the cell of the exit, counted from 1 along that side."""
    piece = Piece("room_%d" % number, 20 + number)
    w, d = columns * CELL, rows * CELL
    piece.floor(w, d)
    for side, (dx, dz) in SIDES.items():
        long, off = (w, d / 2) if dz else (d - 2 * THICK, w / 2)
        off -= THICK / 2
        point = lambda t: (t, dz * off) if dz else (dx * off, t)
        if side not in exits:
            piece.wall(*point(-long / 2), *point(long / 2))
            continue
        at = (exits[side] - 0.5) * CELL - (w if dz else d) / 2
        piece.wall(*point(-long / 2), *point(at - DOOR / 2 - 0.4))
        piece.wall(*point(at + DOOR / 2 + 0.4), *point(long / 2))
        for post in (-1, 1):
            piece.pillar(*point(at + post * (DOOR / 2 + 0.2)), 0.4 + 0.12, HIGH + 0.3)
        x, z = point(at)  # no lintel: it would hide who walks below
        for post in (-1, 1):
            with piece.mesh.using("fading_glow"):  # it goes with its pillar
                px, pz = point(at + post * (DOOR / 2 + 0.2))
                piece.box(px, HIGH + 0.5, pz, 0.22, 0.16, 0.22, P.CREAM, 0.03)
        yaw = {"N": 0, "E": 90, "S": 180, "W": 270}[side]
        bar = {"type": "BoxCollider", "size": [DOOR, HIGH, 0.3], "center": [0, HIGH / 2, 0]}
        spot = {"position": [round(x, 3), 0, round(z, 3)], "rotation": [0, yaw, 0]}
        piece.things.append({"name": NAMES[side] + " open", "template": "models/cavern/door_open.glb", **spot})
        piece.things.append({"name": NAMES[side] + " shut", "active": False, "template": "models/cavern/walled_up.glb", **spot, "components": [bar]})
    furnish(piece, w / 2 - THICK, d / 2 - THICK)
    info = {"type": "ZQ.Mgr.RoomInfo", "width": columns, "height": rows}
    for side, key in (("S", "southX"), ("N", "northX"), ("W", "westZ"), ("E", "eastZ")):
        info[key] = exits.get(side, -1)
    piece.write("room/cavern_room_%d" % number, [info])


def hall(piece, x, z):
    """Where one arrives; the way back is a portal at its southern wall."""
    for sx in (-1, 1):
        piece.torch(sx * x, 1.5, -sx, 0)
        for sz in (-1, 1):
            piece.pillar(sx * 3.4, sz * 3.0, 0.7, 3.4)
    piece.thing("town/barrel", x - 0.7, z - 0.7, 10)
    piece.thing("town/crate", 0.8 - x, z - 0.8, 25)


def ripples(w, d, size=128):
    """What glowing water throws on the floor around a basin: rings that cross, weaker farther out."""
    c = drawing.Canvas(size, size)
    sources = [(0.5 * math.cos(a), 0.5 * math.sin(a)) for a in (0.3, 2.2, 4.4)]
    for i in range(size * size):
        x, z = ((i % size + 0.5) / size - 0.5) * w, ((i // size + 0.5) / size - 0.5) * d
        waves = sum(math.sin(5.5 * math.hypot(x - a, z - b) + 2 * k) for k, (a, b) in enumerate(sources)) / 3
        away = math.hypot(x, z)
        light = 1.3 / (1 + (away / 3.2) ** 3) * (0.4 + 1.2 * max(0, 1 - 2.2 * abs(waves)) ** 2)
        c.r[i], c.g[i], c.b[i], c.a[i] = 0.35 * light, min(1, light), min(1, 0.85 * light), 1
    return c


def spring(piece, x, z):
    """A basin whose water glimmers; its ripples of light are baked."""
    piece.glimmer = ripples
    for i in range(12):
        a = math.pi * 2 * i / 12
        with piece.mesh.at(-1.55 * math.cos(a), 0.26, 1.55 * math.sin(a), yaw=math.degrees(a) + 90):
            piece.box(0, 0, 0, 0.84, 0.52, 0.42, P.mix(COLD, P.STONE, 0.5), 0.06)
    with piece.mesh.using("water"):
        piece.mesh.lathe([(1.4, 0.38), (0.02, 0.4)], P.mix(P.TEAL, P.MINT, 0.35), 18)
    piece.bar(0, 0, 3.2, 3.2, 0.9)
    light = {"type": "Light", "kind": "Point", "color": [0.45, 1, 0.85], "range": 9, "intensity": 4}
    piece.things.append({"name": "Glimmer", "position": [0, 1.3, 0], "components": [light]})
    for sx in (-1, 1):
        piece.torch(sx * x, -3.4 * sx, -sx, 0)


def store(piece, x, z):
    for px, pz, yaw in ((0.7 - x, z - 0.7, 5), (1.7 - x, z - 0.6, 30), (0.7 - x, z - 1.7, 60)):
        piece.thing("town/crate", round(px, 2), round(pz, 2), yaw)
    for px, pz in ((x - 0.6, 0.6 - z), (x - 1.5, 0.6 - z)):
        piece.thing("town/barrel", round(px, 2), round(pz, 2))
    piece.torch(-3.6, -z, 0, 1)
    piece.torch(3.6, z, 0, -1)


def crystals(piece, x, z):
    """They grow in a corner, and stones have fallen from above."""
    for i, (px, pz, h) in enumerate(((x - 0.7, z - 0.7, 1.9), (x - 1.25, z - 0.55, 1.1), (x - 0.5, z - 1.3, 0.8))):
        with piece.mesh.at(-px, 0, pz, pitch=-9 + 7 * i, roll=6 - 8 * i):
            piece.mesh.lathe([(0.2, -0.2), (0.28, h * 0.65), (0.01, h)], P.mix(P.VIOLET, P.CREAM, 0.3 + 0.2 * i), 6, 10)
    light = {"type": "Light", "kind": "Point", "color": [0.75, 0.6, 1], "range": 8, "intensity": 4}
    piece.things.append({"name": "Glimmer", "position": [round(x - 1.3, 2), 1.3, round(z - 1.3, 2)], "components": [light]})
    piece.bar(x - 0.8, z - 0.8, 1.4, 1.4, 1.6)
    for i in range(16):
        a, r, size = piece.rng.uniform(0, 6.3), 0.7 * piece.rng.random() ** 0.5, piece.rng.uniform(0.22, 0.5)
        with piece.mesh.at(-0.7 - r * math.cos(a), 0.35 * (0.8 - r), 0.9 + r * math.sin(a), yaw=piece.rng.uniform(0, 90), pitch=piece.rng.uniform(-30, 30)):
            piece.box(0, 0, 0, size, size * 0.7, size * 0.8, P.mix(COLD, P.STONE, 0.3), 0.06)
    piece.bar(0.7, 0.9, 1.2, 1.2, 0.5)  # in the middle: there are exits beside the other corners
    piece.torch(-x, 2.6, 1, 0)


SETTINGS = {
    "skybox": "level/cavern/dark.mat", "sun": "Light",
    "ambientSky": [0.3, 0.34, 0.5], "ambientEquator": [0.24, 0.25, 0.36], "ambientGround": [0.2, 0.17, 0.2], "ambientIntensity": 1,
    "fog": True, "fogMode": 1, "fogColor": [0.05, 0.06, 0.11], "fogStart": 14, "fogEnd": 60,
}


# Drawn light: blue shadows, mist above the floor, and moss that glows where somebody walked.
TOON = {
    "type": "ToonManager", "updateInterval": 0.15, "_AmbientColor": [0.45, 0.85, 0.75], "_AmbientIntensity": 0.7,
    "_SceneLightSideAmbientColor": [0.5, 0.55, 0.7], "_SceneDarkSideAmbientColor": [0.1, 0.08, 0.3],
    "_CharacterLightSideAmbientColor": [0.9, 0.75, 0.6], "_CharacterDarkSideAmbientColor": [0.2, 0.2, 0.6], "_CharacterLightDir": [35, 150, 0],
    "_SceneHightFogColor": [0.1, 0.17, 0.27], "_SceneHeightFogThreshold": -0.1, "_SceneHeightFogFearther": 0.9, "_SceneHeightFogIntensity": 0.75,
    "_CharacterHeightFogColor": [0.1, 0.17, 0.27], "_CharacterHeightFogThreshold": -0.1, "_CharacterHeightFogFearther": 0.6, "_CharacterHeightFogIntensity": 0.5,
}
LIGHT_VIEW = {"type": "ZQ.Game.LightView", "characterSkyColor": [1.15, 1.15, 1.3], "characterGroundColor": [0.8, 0.85, 1.1], "specularScale": 1.3}


def level():
    sun = {"type": "Light", "color": [0.55, 0.65, 1], "intensity": 0.3}
    objects = [
        {"name": "Start", "components": [{"type": "ZQ.Utility.Init"}]},
        {"name": "Camera", "tag": "MainCamera", "position": [28, 4, -1], "rotation": [20, 0, 0], "components": [
            {"type": "Camera", "fieldOfView": 55, "farPlane": 200, "cullingMask": ~(1 << 5)}, {"type": "CameraPostProcess", "profile": "level/town/look.asset"}]},
        {"name": "Light", "rotation": [62, 30, 0], "components": [sun]},
        {"name": "Toon", "components": [TOON, LIGHT_VIEW]},
        {"name": "DungeonLoader"},
    ]
    settings = ",\n".join("    %s: %s" % (json.dumps(k), json.dumps(v)) for k, v in SETTINGS.items())
    save("level/cavern/cavern.lvl", '{\n  "name": "cavern",\n  "settings": {\n%s\n  },\n  "objects": [\n%s\n  ]\n}' % (settings, ",\n".join(lines(o, "    ") for o in objects)))
    save("level/cavern/dark.mat", json.dumps({"shader": "Sky/Cube", "values": {"_Tex": "pictures/sky/day.png", "_Exposure": 0.015}}))


if __name__ == "__main__":
    os.makedirs(os.path.join(HERE, "..", "models", "cavern"), exist_ok=True)
    for i, openings in enumerate(("NE", "NS", "NSE", "NSW", "NSWE", "NW", "NWE", "SE", "SW", "SWE", "WE")):
        corridor(openings, i)
    door()
    walled_up()
    room(0, 3, 3, {"N": 2}, hall)
    room(1, 3, 3, {"N": 2, "S": 2, "W": 2, "E": 2}, spring)
    room(2, 3, 2, {"N": 2, "S": 2, "W": 1, "E": 2}, store)
    room(3, 2, 2, {"N": 1, "S": 2, "W": 1, "E": 1}, crystals)
    level()
