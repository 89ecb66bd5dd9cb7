#!/usr/bin/env python3
"""Draws models and scenes into a PNG, to see what the generators made. Reads the written files, not the generators.

    look.py OUT.png MODEL.glb [MODEL.glb ...]   [--clip NAME] [--time S]
            [--yaw DEG] [--pitch DEG] [--size WxH] [--strip N]
    look.py OUT.png square_layout.json          [--eye X,Y,Z] [--at X,Y,Z] [--size WxH] [--fov DEG]

Several models stand side by side in rows, each scaled to its cell. --strip N shows one model at N moments of the clip.
The world is shown as the client shows it: left-handed, the models' x negated.
"""
import json
import math
import os
import struct
import sys

import drawing
import modelling as m

MODELS = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models")
SUN = m.unit((-0.45, 0.8, 0.5))


class Glb:
    def __init__(self, path):
        self.path = path
        with open(path, "rb") as file:
            data = file.read()
        magic, version, size = struct.unpack("<4sII", data[:12])
        assert magic == b"glTF" and version == 2 and size == len(data), path
        n = struct.unpack("<I", data[12:16])[0]
        self.json = json.loads(data[20 : 20 + n])
        self.data = data[28 + n :]
        self.complete()

    def complete(self):
        """Other tools leave out what has a default."""
        for kind in ("nodes", "meshes", "animations", "materials", "skins"):
            for i, thing in enumerate(self.json.get(kind, [])):
                thing.setdefault("name", "%s %d" % (kind, i))
        for view in self.json.get("bufferViews", []):
            view.setdefault("byteOffset", 0)
        materials = self.json.setdefault("materials", [])
        for mesh in self.json.get("meshes", []):
            for primitive in mesh["primitives"]:
                if "material" not in primitive:
                    primitive["material"] = len(materials)
                    materials.append({"name": "plain"})
        for material in materials:
            material.setdefault("pbrMetallicRoughness", {})

    def read(self, number):
        a = self.json["accessors"][number]
        width = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}[a["type"]]
        code, size, top = {
            5120: ("b", 1, 127), 5121: ("B", 1, 255), 5122: ("h", 2, 32767), 5123: ("H", 2, 65535), 5125: ("I", 4, 1), 5126: ("f", 4, 1)
        }[a["componentType"]]
        if "bufferView" not in a:  # nothing but zeros
            flat = [0] * (a["count"] * width)
        else:
            v = self.json["bufferViews"][a["bufferView"]]
            start, step = v["byteOffset"] + a.get("byteOffset", 0), v.get("byteStride", width * size)
            if step == width * size:
                flat = struct.unpack_from("<%d%s" % (a["count"] * width, code), self.data, start)
            else:
                flat = [x for i in range(a["count"]) for x in struct.unpack_from("<%d%s" % (width, code), self.data, start + i * step)]
        if a.get("normalized"):
            flat = [x / top for x in flat]
        return list(flat) if width == 1 else [tuple(flat[i : i + width]) for i in range(0, len(flat), width)]


def shown(colour):
    """As a picture holds it; glTF has light."""
    return (*(c * 12.92 if c <= 0.0031308 else 1.055 * c ** (1 / 2.4) - 0.055 for c in colour[:3]), *colour[3:])


def matrix(node, pose):
    t = pose.get("translation", node.get("translation", (0, 0, 0)))
    x, y, z, w = pose.get("rotation", node.get("rotation", (0, 0, 0, 1)))
    s = pose.get("scale", node.get("scale", (1, 1, 1)))
    r = (
        (1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)),
        (2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)),
        (2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)),
    )
    return tuple((r[i][0] * s[0], r[i][1] * s[1], r[i][2] * s[2], t[i]) for i in range(3))


def pose_at(glb, clip, time):
    pose = {}
    for animation in glb.json.get("animations", []):
        if animation["name"] != clip:
            continue
        for channel in animation["channels"]:
            sampler = animation["samplers"][channel["sampler"]]
            times, values = glb.read(sampler["input"]), glb.read(sampler["output"])
            i = 0
            while i < len(times) - 2 and times[i + 1] < time:
                i += 1
            k = min(1, max(0, (time - times[i]) / ((times[i + 1] - times[i]) or 1))) if len(times) > 1 else 0
            a, b = values[i], values[min(i + 1, len(values) - 1)]
            if channel["target"]["path"] == "rotation":
                if sum(p * q for p, q in zip(a, b)) < 0:
                    b = tuple(-v for v in b)
                v = m.lerp(a, b, k)
                l = math.sqrt(sum(x * x for x in v))
                v = tuple(x / l for x in v)
            else:
                v = m.lerp(a, b, k)
            pose.setdefault(channel["target"]["node"], {})[channel["target"]["path"]] = v
    return pose


def node_matrix(glb, name, clip=None, time=0.0):
    """Where a node is in the file's own world, in a clip's pose."""
    pose, nodes = pose_at(glb, clip, time) if clip else {}, glb.json["nodes"]
    parents = {c: i for i, n in enumerate(nodes) for c in n.get("children", [])}
    i = next(i for i, n in enumerate(nodes) if n["name"] == name)
    result = matrix(nodes[i], pose.get(i, {}))
    while i in parents:
        i = parents[i]
        result = m.product(matrix(nodes[i], pose.get(i, {})), result)
    return result


def attached(items, at):
    """Triangles of a thing that hangs on a node."""
    known = {}

    def move(v):
        if id(v) not in known:
            (x, y, z), (a, b, c) = v[0], v[1]
            p = m.apply(at, (-x, y, z))
            n = [r[0] * -a + r[1] * b + r[2] * c for r in at]
            known[id(v)] = ((-p[0], p[1], p[2]), (-n[0], n[1], n[2]), v[2], v[3])
        return known[id(v)]

    return [(tuple(move(v) for v in corners), *rest) for corners, *rest in items]


TEXTURES = {}


def texture(path):
    if path not in TEXTURES:
        w, h, size, rows = drawing.read_png(path)
        TEXTURES[path] = (
            w,
            h,
            [[(row[i] / 255, row[i + 1] / 255, row[i + 2] / 255) for i in range(0, w * size, size)] for row in rows],
        )
    return TEXTURES[path]


def triangles(glb, clip=None, time=0.0):
    """(three of (position, normal, uv, colour), texture, alpha, glow) in the client's world."""
    pose = pose_at(glb, clip, time) if clip else {}
    nodes, world = glb.json["nodes"], {}

    def visit(i, parent):
        world[i] = m.product(parent, matrix(nodes[i], pose.get(i, {})))
        for c in nodes[i].get("children", []):
            visit(c, world[i])

    for root in glb.json["scenes"][0]["nodes"]:
        visit(root, m.IDENTITY)
    result = []
    for i, node in enumerate(nodes):
        if "mesh" not in node:
            continue
        bones = None
        if "skin" in node:
            skin = glb.json["skins"][node["skin"]]
            bones = []
            for j, inverse in zip(skin["joints"], glb.read(skin["inverseBindMatrices"])):
                inverse = tuple(tuple(inverse[c * 4 + r] for c in range(4)) for r in range(3))
                bones.append(m.product(world[j], inverse))
        for primitive in glb.json["meshes"][node["mesh"]]["primitives"]:
            a = {k: glb.read(v) for k, v in primitive["attributes"].items()}
            for name, plain in (("NORMAL", (0, 1, 0)), ("TEXCOORD_0", (0, 0)), ("COLOR_0", (1, 1, 1, 1))):
                a.setdefault(name, [plain] * len(a["POSITION"]))
            points = []
            for k, (p, n) in enumerate(zip(a["POSITION"], a["NORMAL"])):
                if bones:
                    q, r = (0, 0, 0), (0, 0, 0)
                    for j, w in zip(a["JOINTS_0"][k], a["WEIGHTS_0"][k]):
                        if w:
                            b = bones[j]
                            q = m.add(q, m.mul(m.apply(b, p), w))
                            r = m.add(r, m.mul([x[0] * n[0] + x[1] * n[1] + x[2] * n[2] for x in b], w))
                else:
                    b = world[i]
                    q, r = m.apply(b, p), [x[0] * n[0] + x[1] * n[1] + x[2] * n[2] for x in b]
                points.append(((-q[0], q[1], q[2]), m.unit((-r[0], r[1], r[2])), a["TEXCOORD_0"][k], a["COLOR_0"][k]))
            surface = glb.json["materials"][primitive["material"]]
            look = surface["pbrMetallicRoughness"]
            factor = look.get("baseColorFactor", (1, 1, 1, 1))
            picture = None
            if "baseColorTexture" in look:
                source = glb.json["textures"][look["baseColorTexture"]["index"]]["source"]
                picture = texture(
                    os.path.normpath(os.path.join(os.path.dirname(glb.path), glb.json["images"][source]["uri"]))
                )
            index = glb.read(primitive["indices"]) if "indices" in primitive else list(range(len(a["POSITION"])))
            glow = "emissiveFactor" in surface
            points = [(p, n, t, shown([x * y for x, y in zip(c, factor)])) for p, n, t, c in points]
            alpha = surface.get("alphaMode") == "BLEND"
            for k in range(0, len(index), 3):
                # the mirrored world turns the triangles round
                result.append(((points[index[k]], points[index[k + 2]], points[index[k + 1]]), picture, alpha, glow))
    return result


class View:
    def __init__(self, width, height, top=(0.56, 0.77, 0.86), bottom=(0.99, 0.93, 0.80)):
        self.w, self.h = width, height
        self.sun, self.lights = SUN, ((0.62, 0.54, 0.42), (0.58, 0.60, 0.64), (0.42, 0.36, 0.36))  # sun, sky, ground
        self.haze = (0.93, 0.88, 0.80)
        self.depth = [1e9] * (width * height)
        self.pixels = []
        for y in range(height):
            self.pixels += [m.lerp(top, bottom, min(1, y / height * 1.15))] * width

    def draw(self, items, eye, at, fov=40, window=None, place=None, fog=None):
        """window is x, y, width, height; place turns a point and a normal into the world."""
        x0, y0, w, h = window or (0, 0, self.w, self.h)
        forward = m.unit(m.sub(at, eye))
        right = m.unit(m.cross((0, 1, 0), forward))
        up = m.cross(forward, right)
        k = h / 2 / math.tan(math.radians(fov) / 2)
        seen = {}

        def view(v):
            key = id(v)
            if key not in seen:
                p, n = (v[0], v[1]) if not place else place(v[0], v[1])
                d = m.sub(p, eye)
                z = m.dot(d, forward)
                x, y = (
                    (m.dot(d, right) / z * k + x0 + w / 2, -m.dot(d, up) / z * k + y0 + h / 2) if z > 0.05 else (0, 0)
                )
                sun, sky = max(0, m.dot(n, self.sun)), 0.5 + 0.5 * n[1]
                light = tuple(a * sun + b * sky + c * (1 - sky) for a, b, c in zip(*self.lights))
                seen[key] = (x, y, z, light)
            return seen[key]

        for blend in (False, True):
            for corners, picture, alpha, glow in items:
                if alpha != blend:
                    continue
                a, b, c = (view(v) for v in corners)
                if min(a[2], b[2], c[2]) <= 0.05:
                    continue
                size = (b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1])
                if size <= 0.0 and not alpha:
                    continue
                if size == 0:
                    continue
                left, right_ = max(x0, math.floor(min(a[0], b[0], c[0]))), min(
                    x0 + w - 1, math.ceil(max(a[0], b[0], c[0]))
                )
                top, bottom = max(y0, math.floor(min(a[1], b[1], c[1]))), min(
                    y0 + h - 1, math.ceil(max(a[1], b[1], c[1]))
                )
                if left > right_ or top > bottom:
                    continue
                attributes = []
                for v, p in zip((a, b, c), corners):
                    light = (1.1, 1.1, 1.1) if glow else v[3]
                    iz = 1 / v[2]
                    attributes.append(
                        (
                            iz,
                            p[3][0] * light[0] * iz,
                            p[3][1] * light[1] * iz,
                            p[3][2] * light[2] * iz,
                            p[2][0] * iz,
                            p[2][1] * iz,
                        )
                    )
                opacity = corners[0][3][3] if alpha else 1
                s = 1 / size
                for y in range(top, bottom + 1):
                    py = y + 0.5
                    u0 = ((b[0] - left - 0.5) * (c[1] - py) - (c[0] - left - 0.5) * (b[1] - py)) * s
                    v0 = ((c[0] - left - 0.5) * (a[1] - py) - (a[0] - left - 0.5) * (c[1] - py)) * s
                    du, dv = (b[1] - c[1]) * s, (c[1] - a[1]) * s
                    # the part of the row where all three are positive
                    lo, hi = 0.0, float(right_ - left)
                    for f, d in ((u0, du), (v0, dv), (1 - u0 - v0, -du - dv)):
                        if d > 1e-12:
                            lo = max(lo, -f / d)
                        elif d < -1e-12:
                            hi = min(hi, -f / d)
                        elif f < 0:
                            hi = -1
                    if hi < lo:
                        continue
                    A, B, C = attributes
                    for x in range(math.ceil(lo - 1e-9), int(hi + 1e-9) + 1):
                        u, v = u0 + du * x, v0 + dv * x
                        t = 1 - u - v
                        iz = A[0] * u + B[0] * v + C[0] * t
                        z = 1 / iz
                        i = y * self.w + left + x
                        if z >= self.depth[i]:
                            continue
                        r = (A[1] * u + B[1] * v + C[1] * t) * z
                        g = (A[2] * u + B[2] * v + C[2] * t) * z
                        l = (A[3] * u + B[3] * v + C[3] * t) * z
                        if picture:
                            tw, th, rows = picture
                            q = rows[int((A[5] * u + B[5] * v + C[5] * t) * z * th) % th][
                                int((A[4] * u + B[4] * v + C[4] * t) * z * tw) % tw
                            ]
                            r, g, l = r * q[0], g * q[1], l * q[2]
                        if fog:
                            f = min(0.8, max(0, z - fog[0]) / fog[1])
                            r, g, l = (
                                r + (self.haze[0] - r) * f,
                                g + (self.haze[1] - g) * f,
                                l + (self.haze[2] - l) * f,
                            )
                        if alpha:
                            o = self.pixels[i]
                            r, g, l = (
                                o[0] + (r - o[0]) * opacity,
                                o[1] + (g - o[1]) * opacity,
                                o[2] + (l - o[2]) * opacity,
                            )
                        else:
                            self.depth[i] = z
                        self.pixels[i] = (r, g, l)

    def canvas(self):
        """What was drawn, at half the size, clear where nothing was."""
        result = drawing.Canvas(self.w, self.h)
        for i, (p, d) in enumerate(zip(self.pixels, self.depth)):
            if d < 1e9:
                result.r[i], result.g[i], result.b[i] = (min(1.0, max(0.0, v)) for v in p)
                result.a[i] = 1.0
        return result.half()

    def save(self, path):
        out = bytearray()
        for y in range(0, self.h - 1, 2):
            for x in range(0, self.w - 1, 2):
                i = y * self.w + x
                four = self.pixels[i], self.pixels[i + 1], self.pixels[i + self.w], self.pixels[i + self.w + 1]
                out += bytes(min(255, max(0, int(sum(min(1, p[c]) for p in four) * 63.75))) for c in range(3)) + b"\xff"
        drawing.write_png(path, self.w // 2, self.h // 2, out)


def main():
    words, options = [], {}
    arguments = iter(sys.argv[1:])
    for word in arguments:
        if word.startswith("--"):
            options[word[2:]] = next(arguments)
        else:
            words.append(word)
    out, files = words[0], words[1:]
    width, height = (int(v) * 2 for v in options.get("size", "640x480").split("x"))
    picture = View(width, height)
    if files[0].endswith(".json"):
        with open(files[0], encoding="utf-8") as file:
            layout = json.load(file)
        eye, at = ([float(v) for v in options.get(k, d).split(",")] for k, d in (("eye", "0,3,-16"), ("at", "0,2.5,0")))
        models = {}
        for p in layout["placements"]:
            name = p["model"]
            if name not in models:
                models[name] = triangles(Glb(os.path.join(MODELS, name)), p.get("clip"), 0.2)
            c, s = math.cos(math.radians(p.get("yaw", 0))), math.sin(math.radians(p.get("yaw", 0)))
            size, (x, y, z) = p.get("scale", 1), p["position"]

            def place(q, n):
                return ((q[0] * c + q[2] * s) * size + x, q[1] * size + y, (q[2] * c - q[0] * s) * size + z), (
                    n[0] * c + n[2] * s,
                    n[1],
                    n[2] * c - n[0] * s,
                )

            picture.draw(models[name], eye, at, float(options.get("fov", 50)), place=place, fog=(35, 260))
    else:
        moments = int(options.get("strip", 0))
        shown = [(f, i) for f in files for i in range(moments or 1)]
        columns = moments or min(len(shown), math.ceil(math.sqrt(len(shown) * width / height) - 0.3))
        rows = math.ceil(len(shown) / columns)
        size = None
        for number, (name, moment) in enumerate(shown):
            glb = Glb(name)
            clip = options.get("clip")
            time = float(options.get("time", 0))
            if moments:
                end = max(
                    (
                        max(glb.read(s["input"]))
                        for a in glb.json["animations"]
                        if a["name"] == clip
                        for s in a["samplers"]
                    ),
                    default=0,
                )
                time = end * moment / max(1, moments - 1)
            items = triangles(glb, clip, time)
            if not items:
                continue
            if not moments or size is None:
                low, high = m.bounds([v[0] for t in items for v in t[0]])
                size = low, high
            low, high = size
            centre, reach = m.mul(m.add(low, high), 0.5), m.length(m.sub(high, low)) / 2
            yaw, pitch = (math.radians(float(options.get(k, d))) for k, d in (("yaw", 25), ("pitch", 18)))
            d = reach / math.sin(math.radians(15)) * float(options.get("far", 0.92))
            eye = m.add(
                centre, (math.sin(yaw) * math.cos(pitch) * d, math.sin(pitch) * d, math.cos(yaw) * math.cos(pitch) * d)
            )
            w, h = width // columns, height // rows
            picture.draw(items, eye, centre, 30, (number % columns * w, number // columns * h, w, h))
    picture.save(out)


if __name__ == "__main__":
    main()
