"""Builds maps: heights, the ground's picture, what stands on it, and the files that the client reads.

A map is 256 x 256 metres with a height at each metre; x goes east, z north. One height grid is the source of all: the
ground's mesh, its collider, the navigation mesh and the question for a height read the same numbers.

    land = Land("cove", seed=4)
    land.lift(lambda x, z: 2 + land.noise(x, z, 40))
    land.way([(128, 20), (120, 90)], width=3, colour=palette.PAVING)
    land.scatter("models/town/tree_pine.glb", 60, wood, apart=3, ...)
    land.write(level)

What walks stands at the heights, so a bridge's deck and a cave's floor are ground, too. Water lies at height 0.
"""
import bisect
import json
import math
import os
import random
import struct

import drawing
import palette as P

HERE = os.path.dirname(os.path.abspath(__file__))
SIDE = 256  # metres
POINTS = SIDE + 1
STEEPEST = 60  # degrees; steeper ground is a wall
BED = -0.2  # below the water: deeper, nobody would swim
FLAT_ENOUGH = 0.14  # how far a cell's corners may lie off a plane where one walks

# Of a level's "root": thunder darkens the sky and flashes, by day and by night; skills play its clips.
THUNDER = [
    {"type": "ClipPlayer", "playAutomatically": False, "clips": ["effect/scene/thunder.anim", "effect/scene/thunder_night.anim"]},
    {"type": "ZQ.FwGame.SceneEffectView", "sceneEffectDatas": [
        {"needMainLight": True, "mainLightColor": [1, 0.93, 0.8], "mainLightIntensity": 1.4, "needSkyColor": True, "skyColor": [0.6, 0.71, 0.86], "equatorColor": [0.64, 0.62, 0.58], "groundColor": [0.44, 0.38, 0.3]},
        {"needMainLight": True, "mainLightColor": [0.62, 0.74, 1], "mainLightIntensity": 0.5, "needSkyColor": True, "skyColor": [0.27, 0.33, 0.55], "equatorColor": [0.22, 0.24, 0.38], "groundColor": [0.15, 0.14, 0.2]}]},
]

# Colours of the surface map: what footsteps sound like, and where one swims.
SURFACES = {"grass": (0, 255, 0), "stone": (255, 0, 0), "sand": (255, 235, 4), "ocean": (0, 0, 255), "wood": (255, 0, 255), "slate": (255, 255, 255)}


def smooth(t):
    t = 0.0 if t < 0 else 1.0 if t > 1 else t
    return t * t * (3 - 2 * t)


def ramp(value, start, end):
    return smooth((value - start) / (end - start))


def to_line(x, z, line):
    """Distance to a line of points, and how far along it the nearest point lies."""
    best, along, passed = 1e9, 0, 0
    for (ax, az), (bx, bz) in zip(line, line[1:]):
        dx, dz = bx - ax, bz - az
        long = math.hypot(dx, dz) or 1e-9
        t = min(1, max(0, ((x - ax) * dx + (z - az) * dz) / long**2))
        d = math.hypot(x - ax - dx * t, z - az - dz * t)
        if d < best:
            best, along = d, passed + long * t
        passed += long
    return best, along


def curve(points, steps=8):
    """A soft line through points."""
    result = []
    for i in range(len(points) - 1):
        p = [points[max(0, min(len(points) - 1, i + k))] for k in (-1, 0, 1, 2)]
        for s in range(steps):
            t = s / steps
            result.append(
                tuple(
                    0.5
                    * (
                        2 * p[1][a]
                        + (p[2][a] - p[0][a]) * t
                        + (2 * p[0][a] - 5 * p[1][a] + 4 * p[2][a] - p[3][a]) * t * t
                        + (3 * p[1][a] - p[0][a] - 3 * p[2][a] + p[3][a]) * t**3
                    )
                    for a in range(2)
                )
            )
    return result + [tuple(points[-1])]


def sheet(name, model, material, scale=1, **more):
    """An object that shows a model's only mesh in a material of ours."""
    mesh = os.path.basename(model).split(".")[0]
    show = {"type": "MeshRenderer", "mesh": "%s:%s" % (model, mesh), "materials": [material], "castShadows": False}
    return {"name": name, "scale": scale, "components": [show, *more.pop("parts", [])], **more}


def signpost(x, y, z, boards):
    """A post whose boards say where ways lead: (text, the place that it points to). One reads them from both sides."""
    children = []
    for i, (text, (to_x, to_z)) in enumerate(boards):
        sides = [
            {"name": "Text", "rect": {"size": [165, 36]}, "position": [-0.86, 0, 0.06 * side], "rotation": [0, 90 + 90 * side, 0], "scale": 0.01,
             "components": [{"type": "engine.Canvas", "renderMode": "World"},
                            {"type": "engine.Text", "text": text, "material": "level/town/sign.mat", "fontSize": 27, "bestFit": True, "maxSize": 27, "fontStyle": "Bold", "alignment": "MiddleCenter", "color": [0.2, 0.1, 0.07, 1], "raycastTarget": False}]}
            for side in (-1, 1)]
        yaw = math.degrees(math.atan2(to_x - x, to_z - z)) + 90  # models' +x is the client's -x
        children.append({"name": "Board", "template": "models/town/sign_board.glb", "position": [0, round(2.48 - 0.44 * i, 2), 0], "rotation": [0, round(yaw % 360, 1), 0], "children": sides})
    post = {"type": "CapsuleCollider", "radius": 0.2, "height": 2.4, "center": [0, 1, 0]}
    return {"name": "signpost", "template": "models/town/signpost.glb", "position": [round(x, 2), round(y, 3), round(z, 2)], "components": [post], "children": children}


class Land:
    def __init__(self, name, seed):
        self.name, self.rng = name, random.Random(seed)
        self.h = [0.0] * (POINTS * POINTS)
        self.fine = drawing.clouds(256, 256, 32, 32, seed, 4, 0.5)
        self.coarse = drawing.clouds(256, 256, 5, 5, seed + 1, 4, 0.5)
        self.ways = []  # (line, width, colour, surface)
        self.patches = []  # (weight at (x, z), colour, surface)
        self.objects, self.props, self.taken = [], [], []
        self.copies = {}  # model -> places of what is drawn as instances
        self.fixed = set()  # points that relaxing leaves alone

    # ---- heights ----

    def noise(self, x, z, coarse=True):
        """From -1 to 1; hills, or bumps."""
        field = self.coarse if coarse else self.fine
        return field[int(z) % 256 * 256 + int(x) % 256] * 2 - 1

    def lift(self, height):
        """Sets each point to height(x, z, the height so far)."""
        self.h = [height(i % POINTS, i // POINTS, old) for i, old in enumerate(self.h)]

    def point(self, x, z):
        return self.h[min(SIDE, max(0, x)) + min(SIDE, max(0, z)) * POINTS]

    def height(self, x, z):
        """As the client answers it: between the four points around."""
        cx, cz = min(SIDE - 1, max(0, int(x))), min(SIDE - 1, max(0, int(z)))
        u, v = x - cx, z - cz
        near = self.point(cx, cz) * (1 - u) + self.point(cx + 1, cz) * u
        far = self.point(cx, cz + 1) * (1 - u) + self.point(cx + 1, cz + 1) * u
        return near * (1 - v) + far * v

    def slope(self, x, z):
        """Degrees, of the steeper triangle of the cell."""
        x, z = min(SIDE - 1, max(0, int(x))), min(SIDE - 1, max(0, int(z)))
        a, b, c, d = self.point(x, z), self.point(x + 1, z), self.point(x, z + 1), self.point(x + 1, z + 1)
        return math.degrees(math.atan(max(math.hypot(b - a, d - b), math.hypot(c - a, d - c))))

    def way(self, points, width, colour, surface="sand", level=True, soft=3.0):
        """A path: the ground under it is evened out along it and across."""
        line = curve(points)
        if level:
            long = sum(math.dist(a, b) for a, b in zip(line, line[1:]))
            heights, passed, at = [], [], 0
            for i, p in enumerate(line):
                at += math.dist(p, line[i - 1]) if i else 0
                passed.append(at)
                heights.append(self.height(*p))
            for _ in range(12):
                heights = [heights[0]] + [(a + 2 * b + c) / 4 for a, b, c in zip(heights, heights[1:], heights[2:])] + [heights[-1]]

            def on(along):
                i = min(len(line) - 2, max(0, bisect.bisect(passed, along) - 1))
                t = (along - passed[i]) / max(1e-6, passed[i + 1] - passed[i])
                return heights[i] + (heights[i + 1] - heights[i]) * min(1, max(0, t))

            xs, zs = [p[0] for p in line], [p[1] for p in line]
            reach = width / 2 + soft
            for z in range(max(0, int(min(zs) - reach)), min(SIDE, int(max(zs) + reach) + 1) + 1):
                for x in range(max(0, int(min(xs) - reach)), min(SIDE, int(max(xs) + reach) + 1) + 1):
                    d, along = to_line(x, z, line)
                    if d < reach:
                        i = x + z * POINTS
                        self.h[i] += (on(along) - self.h[i]) * (1 - ramp(d, width / 2 + 0.5, reach))
        self.ways.append((line, width, colour, surface))
        return line

    def keep(self, x0, z0, x1, z1):
        """Relaxing leaves these points as they are: ramps, decks."""
        self.fixed |= {x + z * POINTS for z in range(z0, z1 + 1) for x in range(x0, x1 + 1)}

    def relax(self):
        """Where one can walk, each cell's corners come to lie on a plane, so that picture, collider and height agree."""
        for _ in range(60):
            worst = 0
            for z in range(SIDE):
                for x in range(SIDE):
                    i = x + z * POINTS
                    corners = (i, i + 1, i + POINTS, i + POINTS + 1)
                    a, b, c, d = (self.h[k] for k in corners)
                    off = a + d - b - c
                    if abs(off) <= FLAT_ENOUGH or max(a, b, c, d) - min(a, b, c, d) > 1.9:
                        continue
                    worst = max(worst, abs(off))
                    part = (off - math.copysign(FLAT_ENOUGH * 0.8, off)) / 4
                    for k, sign in zip(corners, (-1, 1, 1, -1)):
                        if k not in self.fixed:
                            self.h[k] += sign * part
            self.h = [max(BED, v) for v in self.h]
            if worst == 0:
                return

    # ---- what stands there ----

    def put(self, model, x, z, yaw=0, scale=1, name=None, sink=0.0, y=None, **more):
        """One object of the scene; `solid` gives it a collider: (radius, height) or a list of components."""
        solid = more.pop("solid", None)
        it = {
            "name": name or os.path.basename(model).split(".")[0],
            "template": model,
            "position": [round(x, 2), round((self.height(x, z) if y is None else y) - sink, 3), round(z, 2)],
        }
        if yaw:
            it["rotation"] = [0, round(yaw % 360, 1), 0]
        if scale != 1:
            it["scale"] = round(scale, 2) if not isinstance(scale, (list, tuple)) else list(scale)
        if isinstance(solid, tuple):
            radius, height = solid
            solid = [{"type": "CapsuleCollider", "radius": radius, "height": height, "center": [0, height / 2 - 0.2, 0]}]
        if solid:
            it["components"] = solid
        it.update(more)
        self.objects.append(it)
        self.taken.append((x, z, 0.5))
        return it

    def piece(self, model, x, z, yaw, scale, layer, y, name):
        """One mesh with its own collider on a layer of its own, as roofs are that fade."""
        mesh = os.path.basename(model).split(".")[0]
        self.objects.append(
            {
                "name": name,
                "layer": layer,
                "position": [round(x, 2), round(y, 2), round(z, 2)],
                "rotation": [0, round(yaw % 360, 1), 0],
                "scale": scale,
                "components": [{"type": "MeshRenderer", "mesh": "%s:%s" % (model, mesh), "materials": ["%s:%s" % (model, mesh)]}, {"type": "MeshCollider", "mesh": "%s:%s" % (model, mesh)}],
            }
        )

    def sign(self, x, z, *boards):
        self.objects.append(signpost(x, self.height(x, z), z, boards))
        self.taken.append((x, z, 2))

    def free(self, x, z, apart):
        if any(to_line(x, z, line)[0] < width / 2 + apart * 0.45 for line, width, _, _ in self.ways):
            return False
        return all((x - a) ** 2 + (z - b) ** 2 > max(apart, r) ** 2 for a, b, r in self.taken)

    def scatter(self, models, count, weight, apart, place, steepest=32):
        """Up to `count` of several models where weight(x, z) is high, `apart` metres from one another and from ways."""
        for _ in range(count * 30):
            if count <= 0:
                return
            x, z = self.rng.uniform(4, SIDE - 4), self.rng.uniform(4, SIDE - 4)
            if self.rng.random() > weight(x, z) or self.slope(x, z) > steepest or self.height(x, z) < 0.25:
                continue
            if self.free(x, z, apart):
                place(self.rng.choice(models), x, z)
                count -= 1

    def fell(self, x, z, reach):
        """No tree hides what stands at x, z."""
        tree = lambda it: "/tree_" in it.get("template", "") and math.dist((it["position"][0], it["position"][2]), (x, z)) < reach
        self.objects = [it for it in self.objects if not tree(it)]

    def prop(self, template, x, z, yaw, scale, parent="Props"):
        """A small one that comes and goes round the player."""
        turn = math.radians(yaw) / 2
        self.props.append(
            {
                "name": os.path.basename(template).split(".")[0],
                "pos": [round(x, 2), round(self.height(x, z), 3), round(z, 2)],
                "rotation": [0, round(math.sin(turn), 4), 0, round(math.cos(turn), 4)],
                "scale": [round(scale, 2)] * 3,
                "objPath": parent,
                "templatePath": template,
            }
        )

    def copy(self, model, x, z, yaw, scale):
        """One of very many: drawn as instances, without a collider. The scene shows them by `drawn_copies()`."""
        self.copies.setdefault(model, []).extend((round(x, 2), round(self.height(x, z), 3), round(z, 2), round(yaw), round(scale, 2)))

    # ---- files ----

    def drawn_copies(self):
        """An object that draws all of them; writes NAME_copies.asset."""
        path = "level/%s/%s_copies.asset" % (self.name, self.name)
        part = lambda model: "%s:%s" % (model, os.path.basename(model).split(".")[0])
        groups = [{"mesh": part(m), "material": "models/land/plants.mat", "lightmapSide": SIDE, "places": places} for m, places in sorted(self.copies.items())]
        with open(os.path.join(HERE, "..", path), "w", encoding="utf-8") as file:
            file.write('{\n  // Written by generate/maps.py.\n  "type": "InstanceObjInfo",\n  "groups": [\n')
            file.write(",\n".join("    " + json.dumps(g) for g in groups) + "\n  ]\n}\n")
        return {"name": "Copies", "components": [{"type": "InstanceObjSystem", "info": path, "noShadowGroupIndex": list(range(len(groups)))}]}

    def meadow(self, grows):
        """Grass round the player: grows(x, z) says how high, from 0 to 1; it has the ground's colours. Writes grass.*."""
        folder, level = os.path.join(HERE, "..", "level", self.name), "level/%s/" % self.name
        os.makedirs(folder, exist_ok=True)
        _, ground = self.paint(SIDE)
        data = bytearray(ground)
        for i in range(SIDE * SIDE):
            x, z = i % SIDE + 0.5, SIDE - 0.5 - i // SIDE
            data[i * 4 + 3] = int(255 * min(1, max(0, grows(x, z)))) if self.surface(x, z) == "grass" and self.height(x, z) > 0.45 else 0
        drawing.write_png(os.path.join(folder, "grass.png"), SIDE, SIDE, bytes(data))
        blade = bytes(v for row in range(32) for _ in range(8) for v in (*(int(255 - 2.6 * row),) * 3, 255))
        drawing.write_png(os.path.join(folder, "blade.png"), 8, 32, blade)
        for name, text in (
            ("grass.png.json", {"wrap": "clamp", "filter": "point"}),
            ("blade.png.json", {"wrap": "clamp"}),
            ("grass.mat", {"shader": "KTVM/Scene/Grass_4", "values": {"_MainTex": level + "blade.png"}}),
            ("grass.asset", {"type": "MGrassData", "GrassMat": level + "grass.mat", "GrassMesh": "models/land/meadow.glb:meadow", "grid": level + self.name + ".heights", "picture": level + "grass.png"}),
        ):
            with open(os.path.join(folder, name), "w", encoding="utf-8") as file:
                file.write(json.dumps(text) + "\n")
        return {"name": "Grass", "components": [{"type": "GPUInstancingGrass", "grassData": level + "grass.asset", "xnum": 44, "ynum": 44, "IsIndirect": True}]}

    def paint(self, size=1024):
        """The ground seen from above: its look by slope, height, ways and patches, with a fine grain."""
        grain = drawing.clouds(size, size, 128, 128, 5, 3, 0.6)
        wide = drawing.clouds(size, size, 18, 18, 6, 4, 0.55)
        data, scale = bytearray(size * size * 4), SIDE / size
        marks = [[[] for _ in range(33)] for _ in range(33)]  # ways by square, else this takes for ever
        for way in self.ways:
            for bz in range(33):
                for bx in range(33):
                    if to_line(bx * 8 + 4, bz * 8 + 4, way[0])[0] < way[1] / 2 + 8:
                        marks[bz][bx].append(way)
        grass = [P.mix(P.GRASS, P.LEAF_DARK, 0.30), P.GRASS, P.mix(P.GRASS, P.LEAF_GOLD, 0.28)]
        for row in range(size):
            z = (size - 1 - row + 0.5) * scale  # the first row of a picture is its top
            for column in range(size):
                x = (column + 0.5) * scale
                i = row * size + column
                g, w = grain[i] - 0.5, wide[i]
                c = P.mix(grass[0], grass[1], smooth(w * 2.4 - 0.5)) if w < 0.55 else P.mix(grass[1], grass[2], smooth((w - 0.55) * 5))
                for weight, colour, _ in self.patches:
                    k = weight(x, z)
                    if k > 0:
                        c = P.mix(c, colour, min(1, max(0, k + g * 1.2 * (0 < k < 1))))
                trodden = 0
                for line, width, colour, _ in marks[int(z // 8)][int(x // 8)]:
                    d = to_line(x, z, line)[0] + g * 1.6
                    on = 1 - ramp(d, width / 2 - 0.5, width / 2 + 0.5)
                    c, trodden = P.mix(c, colour, on), max(trodden, on)
                steep = self.slope(x, z)
                if steep > 30:
                    band = 0.5 + 0.5 * math.sin(self.height(x, z) * 3.1 + w * 9)
                    rock = P.mix(P.mix(P.STONE_DARK, P.STONE, 0.35), P.STONE_COOL, band * 0.6)
                    c = P.mix(c, rock, ramp(steep + g * 26, 36, 50) * (1 - 0.75 * trodden))
                y = self.height(x, z)
                if y < 0.42:
                    c = P.mix(P.mix(P.PAVING, P.TEAL, ramp(-y, -0.02, 0.2) * 0.75), c, ramp(y + g * 0.3, 0.12, 0.42))
                light = 1 + g * 0.20
                for k in range(3):
                    data[i * 4 + k] = min(255, max(0, int(c[k] * light * 255 + 0.5)))
                data[i * 4 + 3] = 255
        return size, bytes(data)

    def surface(self, x, z):
        if self.height(x, z) < 0.02:
            return "ocean"
        for line, width, _, surface in reversed(self.ways):
            if to_line(x, z, line)[0] < width / 2:
                return surface
        for weight, _, surface in reversed(self.patches):
            if surface and weight(x, z) > 0.5:
                return surface
        return "stone" if self.slope(x, z) > 42 else "grass"

    def write(self, settings, objects, comment, size=1024, border=24):
        """`border`: how many of the map's outermost metres go on beyond it, to and fro. NAME.lvl, .asset, .heights, .navmesh, the ground's picture and the surface map, in level/NAME/."""
        folder = os.path.join(HERE, "..", "level", self.name)
        os.makedirs(folder, exist_ok=True)
        path = lambda end: os.path.join(folder, self.name + end)
        with open(path(".heights"), "wb") as file:
            file.write(struct.pack("<4sIIf", b"HGRD", POINTS, POINTS, 1.0) + struct.pack("<%df" % len(self.h), *self.h))
        size, picture = self.paint(size)
        drawing.write_png(os.path.join(folder, "ground.png"), size, size, picture)
        with open(os.path.join(folder, "ground.png.json"), "w", encoding="utf-8") as file:
            file.write('{"wrap": "clamp", "mipmaps": true}\n')
        marks = bytearray()
        for row in range(256):
            for x in range(256):
                marks += bytes((*SURFACES[self.surface(x + 0.5, 255.5 - row)], 255))
        drawing.write_png(os.path.join(folder, "surfaces.png"), 256, 256, bytes(marks))
        with open(os.path.join(folder, "surfaces.png.json"), "w", encoding="utf-8") as file:
            file.write('{"wrap": "clamp", "filter": "point", "linear": true}\n')
        level = "level/%s/" % self.name
        note = "  // Written by generate/%s.py: change it there.\n" % comment
        with open(path(".navmesh"), "w", encoding="utf-8") as file:
            file.write("{\n%s" % note + '  "scene": "%s.lvl"\n}\n' % (level + self.name))
        with open(path(".asset"), "w", encoding="utf-8") as file:
            file.write("{\n%s" % note + '  "type": "ZQ.MapCfgData",\n  "grid": "%s.heights",\n' % (level + self.name))
            file.write('  "materials": ["%sground.mat"],\n  "mapConfig": [\n' % level)
            file.write(",\n".join("    " + json.dumps(p) for p in self.props) + "\n  ]\n}\n")
        with open(os.path.join(folder, "ground.mat"), "w", encoding="utf-8") as file:
            file.write('{"shader": "KTVM/Scene/Terrain", "values": {"_MainTex": "%sground.png", "_Grain": "models/textures/grass.png", "_Border": %d}}\n' % (level, border))
        with open(path(".lvl"), "w", encoding="utf-8") as file:
            file.write("{\n%s" % note + '  "name": "%s",\n  "settings": {\n' % self.name)
            file.write(",\n".join("    %s: %s" % (json.dumps(k), json.dumps(v)) for k, v in settings.items()))
            file.write('\n  },\n  "objects": [\n' + ",\n".join(lines(o, "    ") for o in objects) + "\n  ]\n}\n")


def lines(it, indent=""):
    """An object a line, children further in."""
    if "children" not in it:
        return indent + json.dumps(it)
    head = json.dumps({k: v for k, v in it.items() if k != "children"})[:-1]
    return '%s%s, "children": [\n%s\n%s]}' % (indent, head, ",\n".join(lines(c, indent + "  ") for c in it["children"]), indent)


def towards(start, end):
    """Pitch, yaw and roll of something at `start` that looks to `end`."""
    x, y, z = (b - a for a, b in zip(start, end))
    return [round(v, 1) for v in (math.degrees(math.atan2(-y, math.hypot(x, z))), math.degrees(math.atan2(x, z)) % 360, 0)]
