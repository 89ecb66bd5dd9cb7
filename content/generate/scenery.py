"""What stands in the maps beside the town's models: models/land/, and the flat mesh that becomes their ground."""
import math
import os
import random
import struct
import sys

import palette as P
from modelling import Material, MATERIALS, Mesh, Model, circle, smooth, unit, vary
from rig import Skeleton, wave

HERE = os.path.dirname(os.path.abspath(__file__))
MATERIALS["sky"] = Material(None, both=True)


def ground():
    """The mesh that the height map lifts. Cells are a metre wide near the middle and wider further out; the first
    texture coordinate says how wide, so that the shader can hold each point to the world's grid."""
    model = Model("ground")
    mesh = model.mesh("ground")
    rings = ((48, 1), (96, 2), (192, 4), (320, 8))  # how far from the middle, cell
    group = {"position": [], "normal": [], "uv": [], "colour": [], "bones": [], "triangles": []}
    mesh.groups["grass"] = group
    known = {}

    def point(x, z):
        if (x, z) not in known:
            # On a seam the wider cells decide, so that no crack opens.
            cell = next(c for far, c in rings + ((10**9, 8),) if max(abs(x), abs(z)) < far)
            known[x, z] = len(group["position"])
            group["position"].append((-x, 0.0, z))
            group["normal"].append((0, 1, 0))
            group["uv"].append((float(cell), 0.0))
            group["colour"].append((1, 1, 1, 1))
            group["bones"].append(None)
        return known[x, z]

    inner = 0
    for far, cell in rings:
        for z in range(-far, far, cell):
            for x in range(-far, far, cell):
                if -inner <= x < inner and -inner <= z < inner:
                    continue
                a, b, c, d = point(x, z), point(x + cell, z), point(x, z + cell), point(x + cell, z + cell)
                # Cut as the collider is; x turns its sign when the client reads it.
                group["triangles"] += [(a, d, c), (a, b, d)]
        inner = far
    return model, None


def water(level):
    """A sheet over the parts of a map that lie below it; water under the ground would be worked out for nothing.
    What is wet at the map's border is a sea, and goes on to the horizon."""
    with open(os.path.join(HERE, "..", "level", level, level + ".heights"), "rb") as file:
        _, columns, rows, _ = struct.unpack("<4sIIf", file.read(16))
        heights = struct.unpack("<%df" % (columns * rows), file.read())
    model = Model("water_" + level)
    mesh = model.mesh("water_" + level)
    cell, side = 4, (columns - 1) // 4
    wet = lambda x, z: any(heights[i + k * columns] < 0.05 for k in range(z, z + cell + 1) for i in range(x, x + cell + 1))
    points, faces, known = [], [], {}
    horizon = 400
    metres = lambda i: cell * i - (horizon if i < 0 else -horizon if i > side else 0) - 128.0
    inside = lambda i: cell * min(side - 1, max(0, i))

    def point(x, z):
        if (x, z) not in known:
            known[x, z] = len(points)
            points.append((-metres(x), 0.0, metres(z)))  # x turns its sign when the client reads it
        return known[x, z]

    for z in range(-1, side + 1):
        for x in range(-1, side + 1):
            if wet(inside(x), inside(z)):
                faces.append([point(x, z), point(x + 1, z), point(x + 1, z + 1), point(x, z + 1)])
    with mesh.using("water"):
        mesh.shell(points, faces, (1, 1, 1))
    return model, None


def sky():
    """A dome that is seen from inside; v runs from the horizon to the top."""
    model = Model("sky")
    mesh = model.mesh("sky")
    rows, count = 14, 40
    points, faces = [], []
    for i in range(rows + 1):
        up = -0.16 + 1.16 * i / rows
        a = math.asin(min(1, up))
        for j in range(count + 1):
            b = 2 * math.pi * j / count
            points.append((100 * math.cos(a) * math.cos(b), 100 * math.sin(a), 100 * math.cos(a) * math.sin(b)))
    for i in range(rows):
        for j in range(count):
            k = i * (count + 1) + j
            faces.append([k, k + 1, k + count + 2, k + count + 1])
    number = {p: i for i, p in enumerate(points)}
    with mesh.using("sky"):
        mesh.shell(points, faces, (1, 1, 1), uv=lambda p, f: ((number[p] % (count + 1)) / count, 1 - max(0, p[1] / 100)))
    return model, None


def bridge():
    """Side walls of a stone bridge, 14 m long, along z; the deck between them is the map's ground."""
    model, rng = Model("bridge"), random.Random(4)
    m = model.mesh("bridge")
    for side in (-1, 1):
        x = side * 2.55
        for i in range(14):
            z = -6.5 + i
            rise = 1.0 - (z / 7) ** 2  # the parapet swings with the arch
            tone = vary(P.mix(P.STONE, P.STONE_DARK, 0.25), 0.07, rng)
            m.box((x, 1.05 + rise * 0.55, z), (0.95, 0.9, 1.04), tone, 0.05)
            m.box((x, 1.56 + rise * 0.55, z), (1.1, 0.16, 1.06), vary(P.STONE, 0.05, rng), 0.04)
            foot = 0.15 if abs(z) < 3.6 else 0
            arch = math.sqrt(max(0, 1 - (z / 3.7) ** 2)) * 1.05
            if arch > 0.2:  # dark under the arch, then its stones
                m.box((x - side * 0.2, arch * 0.5 - 0.35, z), (0.4, arch + 0.3, 1.02), P.mix(P.NAVY, P.INK, 0.5), 0)
            m.box((x, (0.6 + rise * 0.55 + arch - 0.2) / 2, z), (0.9, max(0.2, 0.8 + rise * 0.55 - arch + foot), 1.03), vary(P.STONE_DARK, 0.07, rng), 0.04)
        for z in (-7.2, 7.2):
            m.box((x, 0.9, z), (1.25, 2.2, 1.0), vary(P.STONE, 0.05, rng), 0.06)
            m.ball((x, 2.2, z), 0.42, vary(P.STONE, 0.05, rng), 6, 10)
    return model, m


def standing_stone():
    model, rng = Model("standing_stone"), random.Random(8)
    m = model.mesh("standing_stone")
    rings = []
    for i in range(8):
        t = i / 7
        w = 0.72 - 0.24 * t - (0.18 if i == 7 else 0)
        rings.append([(p[0] + 0.18 * t * t + rng.uniform(-0.04, 0.04), p[1], p[2] + rng.uniform(-0.04, 0.04)) for p in circle(w, w * 0.55, 9, -0.4 + 3.9 * t, power=0.7)])
    m.loft(rings, lambda p, f: P.mix(vary(P.STONE_COOL, 0.03, rng), P.LEAF_DARK, 0.5 * smooth(0.9 - p[1] * 0.6)), 35, (False, True))
    for y in (1.3, 1.9, 2.4):  # a row of signs that still glimmer
        with m.using("glow"):
            m.box((0.03 + 0.02 * y, y, 0.36 - 0.06 * y), (0.12, 0.3, 0.06), P.MINT, 0.02)
    return model, m


def cliff_rock(name, seed, size):
    """A leaning slab for cliffs and the roof of a cave."""
    model, rng = Model(name), random.Random(seed)
    m = model.mesh(name)

    def shape(p):
        for k in range(11):
            b = k * 2.3 + seed
            n = unit((math.cos(b), (0.25, 0.9, -0.4)[k % 3], math.sin(b)))
            d = sum(u * v for u, v in zip(p, n)) - 0.74
            if d > 0:
                p = tuple(u - v * d for u, v in zip(p, n))
        return p

    tone = vary(P.mix(P.STONE_DARK, P.STONE_COOL, 0.45), 0.04, rng)
    m.ball((0, size[1] * 0.4, 0), size, lambda p, f: P.mix(P.mix(tone, P.STONE, 0.25 * (f % 3 == 0)), P.LEAF, 0.6 * smooth((p[1] / size[1] - 0.72) * 4)), 9, 13, 0.06, seed, 22, shape)
    return model, m


def blades(m, count, height, spread, colours, rng, width=0.05, bend=0.35):
    for _ in range(count):
        a, r = rng.uniform(0, 6.3), spread * rng.random() ** 0.6
        x, z, h, lean = r * math.cos(a), r * math.sin(a), height * rng.uniform(0.6, 1.05), rng.uniform(0.3, 1) * bend
        b = rng.uniform(0, 6.3)
        c, s = math.cos(b) * width, math.sin(b) * width
        top = (x + math.cos(a) * lean * h, h, z + math.sin(a) * lean * h)
        mid = (x + math.cos(a) * lean * h * 0.35, h * 0.6, z + math.sin(a) * lean * h * 0.35)
        points = [(x - c, -0.03, z - s), (x + c, -0.03, z + s), (mid[0] + c * 0.7, mid[1], mid[2] + s * 0.7), (mid[0] - c * 0.7, mid[1], mid[2] - s * 0.7), top]
        up = [(0, 1, 0)] * 5
        low, high = colours
        tone = rng.uniform(0, 1)
        m.shell(points, [[0, 1, 2, 3], [3, 2, 4], [3, 2, 1, 0], [4, 2, 3]], lambda p, f, h=h, t=tone: P.mix(low, vary(high, 0.04, random.Random(int(t * 99))), smooth(p[1] / h)), normals=up)


def tuft():
    model, rng = Model("tuft"), random.Random(3)
    m = model.mesh("tuft")
    blades(m, 22, 0.5, 0.34, (P.mix(P.GRASS, P.LEAF_DARK, 0.5), P.mix(P.GRASS, P.LEAF_GOLD, 0.25)), rng)
    return model, None


def reeds():
    model, rng = Model("reeds"), random.Random(5)
    m = model.mesh("reeds")
    blades(m, 20, 1.5, 0.4, (P.LEAF_DARK, P.LEAF), rng, 0.035, 0.16)
    for i in range(5):
        a = i * 1.9
        x, z = 0.22 * math.cos(a), 0.22 * math.sin(a)
        m.tube([(x, 0, z), (x * 1.1, 1.45, z * 1.1)], 0.012, P.LEAF, 4)
        m.tube([(x * 1.1, 1.25, z * 1.1), (x * 1.12, 1.5, z * 1.12)], 0.04, P.BARK, 6)
    return model, None


def flowers(name, colour, seed):
    def build():
        model, rng = Model(name), random.Random(seed)
        m = model.mesh(name)
        blades(m, 10, 0.32, 0.3, (P.LEAF_DARK, P.LEAF), rng, 0.04)
        for _ in range(7):
            a, r, h = rng.uniform(0, 6.3), rng.uniform(0.05, 0.36), rng.uniform(0.26, 0.44)
            x, z = r * math.cos(a), r * math.sin(a)
            m.tube([(x * 0.8, 0, z * 0.8), (x, h, z)], 0.008, P.LEAF, 3, caps=(False, False))
            petals = [(x + 0.065 * math.cos(k * 1.257 + a), h + 0.02, z + 0.065 * math.sin(k * 1.257 + a)) for k in range(5)]
            m.ball((x, h + 0.01, z), (0.06, 0.025, 0.06), vary(colour, 0.08, rng), 3, 6)
            m.ball((x, h + 0.035, z), 0.022, P.AMBER, 3, 5)
        return model, None

    return build


def flower_field():
    """Six metres square of single flowers for the shader FlowerSea: the texture coordinates say where each one's foot is."""
    model, rng = Model("flower_field"), random.Random(21)
    m = model.mesh("flower_field")
    for _ in range(190):
        x, z, h, a = rng.uniform(-3, 3), rng.uniform(-3, 3), rng.uniform(0.3, 0.56), rng.uniform(0, 6.3)
        foot = lambda p, f, x=x, z=z: (-x, 1 - z)  # the client turns x round, and v
        up, c, s = [(0, 1, 0)], math.cos(a), math.sin(a)
        stem = [(x - 0.012 * c, -0.05, z - 0.012 * s), (x + 0.012 * c, -0.05, z + 0.012 * s), (x, h, z), (x + 0.11 * s, h * 0.45, z - 0.11 * c), (x + 0.05 * s, 0.0, z - 0.05 * c)]
        m.shell(stem, [[0, 1, 2], [0, 4, 3]], lambda p, f: P.mix(P.LEAF_DARK, P.LEAF, min(1, max(0, p[1] * 2.5))), uv=foot, normals=up * 5)
        drift = math.sin(x * 1.1 + 0.6 * z) + 0.5 * rng.uniform(-1, 1)  # of a colour, side by side
        petal = vary(P.VIOLET if drift < -0.2 else P.CREAM if drift < 0.55 else P.CORAL, 0.08, rng)
        r, lean = rng.uniform(0.055, 0.085), rng.uniform(-0.02, 0.02)
        ring = [(x + r * math.cos(a + k * math.pi / 3), h + (0.03 if k % 2 else 0.005) + lean * (k - 2), z + r * math.sin(a + k * math.pi / 3)) for k in range(6)]
        m.shell([(x, h + 0.012, z), *ring], [[0, 1 + k, 1 + (k + 1) % 6] for k in range(6)], lambda p, f, x=x, z=z, petal=petal: P.AMBER if abs(p[0] - x) + abs(p[2] - z) < 0.01 else petal, uv=foot, normals=up * 7)
    return model, None


def mushrooms():
    model, rng = Model("mushrooms"), random.Random(6)
    m = model.mesh("mushrooms")
    for x, z, s in ((0, 0, 1), (0.2, 0.12, 0.7), (-0.13, 0.2, 0.55)):
        m.lathe([(0.05 * s, 0), (0.035 * s, 0.12 * s), (0.04 * s, 0.2 * s)], P.CREAM, 8)
        with m.at(x, 0, z):
            m.tube([(0, 0, 0), (0, 0.2 * s, 0)], 0.04 * s, P.CREAM, 7)
            m.lathe([(0.15 * s, 0.17 * s), (0.14 * s, 0.23 * s), (0.08 * s, 0.3 * s), (0.01, 0.32 * s)], P.CORAL, 12)
            for k in range(5):
                m.ball((0.09 * s * math.cos(k * 1.3), 0.27 * s, 0.09 * s * math.sin(k * 1.3)), 0.018 * s, P.CREAM, 3, 5)
    return model, m


def shrine():
    """A small roof on four posts over a basin: what waits behind the cave."""
    model, rng = Model("shrine"), random.Random(12)
    m = model.mesh("shrine")
    m.box((0, 0.12, 0), (3.2, 0.3, 3.2), P.STONE, 0.05)
    for x in (-1.2, 1.2):
        for z in (-1.2, 1.2):
            m.box((x, 1.45, z), (0.2, 2.5, 0.2), P.TIMBER, 0.03)
    for i, (w, y) in enumerate(((3.9, 2.75), (3.0, 3.15), (2.0, 3.55), (0.9, 3.9))):
        m.box((0, y, 0), (w, 0.42, w), vary(P.ROOF_TEAL, 0.06, rng), 0.1)
    m.ball((0, 4.25, 0), 0.2, P.GOLD, 6, 10)
    m.lathe([(0.35, 0.25), (0.28, 0.8), (0.62, 1.0), (0.66, 1.12), (0.52, 1.12)], P.STONE_COOL, 14)
    with m.using("glow"):
        m.lathe([(0.5, 1.05), (0.02, 1.07)], P.MINT, 14)
    return model, m


def meadow():
    """A metre of grass for the grass shader, which bends it by v and colours it by the map."""
    model, rng = Model("meadow"), random.Random(11)
    m = model.mesh("meadow")
    for _ in range(26):
        x, z, h, a = rng.uniform(-0.55, 0.55), rng.uniform(-0.55, 0.55), rng.uniform(0.24, 0.5), rng.uniform(0, 6.3)
        c, s, w, lean = math.cos(a), math.sin(a), rng.uniform(0.025, 0.045), rng.uniform(0.02, 0.16)
        points = [(x - c * w, -0.05, z - s * w), (x + c * w, -0.05, z + s * w), (x - s * lean, h, z + c * lean)]
        side = rng.uniform(0.05, 0.95)
        m.shell(points, [[0, 1, 2]], (1, 1, 1), uv=lambda p, f, h=h, side=side: (side, 1 - max(0.0, p[1] / h)), normals=[(0, 1, 0)] * 3)
    return model, None


def boat():
    """A rowing boat, 4 m long, along z; the waterline is at 0."""
    model, rng = Model("boat"), random.Random(15)
    m = model.mesh("boat")
    wide = lambda t: 0.78 * (1 - abs(2 * t - 0.9) ** 2.6 * 0.95)
    hull = lambda t, k: (max(0.03, wide(t)) * (0.55 + 0.45 * k), -0.22 + 0.62 * k + 0.3 * (2 * t - 1) ** 2 * k, -2 + 4 * t)
    points, faces, rows, across = [], [], 13, 4
    for i in range(rows):
        for side in (1, -1):
            points += [(side * hull(i / (rows - 1), k / (across - 1))[0], *hull(i / (rows - 1), k / (across - 1))[1:]) for k in range(across)]
    for i in range(rows - 1):
        a, b = i * 2 * across, (i + 1) * 2 * across
        for k in range(across - 1):
            faces += [[a + k, a + k + 1, b + k + 1, b + k], [b + across + k, b + across + k + 1, a + across + k + 1, a + across + k]]
        faces.append([a + across, a, b, b + across])
    faces += [[k, across + k, across + k + 1, k + 1] for k in range(across - 1)]  # the stern
    plank = lambda p, f: P.mix(P.PLANK, P.CORAL, 0.6 if p[1] > 0.3 else 0)
    m.shell(points, faces, plank, 40)
    m.shell(points, [list(reversed(f)) for f in faces], lambda p, f: P.shade(P.PLANK, 0.8), 40)
    for i in range(rows - 1):  # the rim
        for side in (1, -1):
            a, b = hull(i / (rows - 1), 1), hull((i + 1) / (rows - 1), 1)
            m.tube([(side * a[0], a[1], a[2]), (side * b[0], b[1], b[2])], 0.045, P.BARK, 5)
    for z in (-0.8, 0.5):
        m.box((0, 0.2, z), (1.3, 0.06, 0.28), vary(P.PLANK, 0.05, rng), 0.02)
    for i in range(rows - 1):  # boards above the water, also when the boat sways
        ends = [hull(j / (rows - 1), 0.35 / (0.62 + 0.3 * (2 * j / (rows - 1) - 1) ** 2)) for j in (i, i + 1)]
        floor = [(side * x, 0.13, z) for x, _, z in ends for side in (1, -1)]
        m.shell(floor, [[0, 1, 3, 2]], lambda p, f, shade=0.72 + 0.06 * (i % 2): P.shade(P.PLANK, shade), 0)
    for side in (1, -1):
        m.tube([(side * 0.5, 0.3, -0.6), (side * 1.5, 0.12, 0.5)], 0.03, P.TIMBER, 6)
        m.box((side * 1.62, 0.08, 0.62), (0.2, 0.03, 0.4), P.TIMBER, 0.01)
    return model, m


def fish():
    """A golden carp, half a metre long."""
    model = Model("fish")
    m = model.mesh("fish")
    look = lambda p, f: P.mix(P.CREAM, P.CORAL, smooth(1.4 * math.sin(p[2] * 14) + 0.4 + p[1] * 6))
    m.loft([[(q[0], q[2], z) for q in circle(w, h, 9, 0)] for z, w, h in ((-0.2, 0.012, 0.03), (-0.1, 0.04, 0.06), (0.04, 0.06, 0.085), (0.16, 0.05, 0.065), (0.24, 0.015, 0.02))], look, 70, (True, True))
    fin = lambda points: (m.shell(points, [[0, 1, 2]], P.CORAL), m.shell(points, [[2, 1, 0]], P.CORAL))
    fin([(0, 0, -0.18), (0.09, 0.05, -0.34), (-0.09, 0.05, -0.34)])
    fin([(0, 0.07, 0.08), (0, 0.15, -0.04), (0, 0.06, -0.1)])
    for side in (1, -1):
        fin([(side * 0.04, -0.02, 0.1), (side * 0.15, -0.02, 0.0), (side * 0.04, -0.02, 0.03)])
        m.ball((side * 0.036, 0.02, 0.19), 0.011, P.INK, 3, 6)
    return model, None


def butterfly():
    """Golden wings with dark rims, a third of a metre from tip to tip; flies towards +z."""
    model = Model("butterfly")
    skeleton = Skeleton(model, {"Body": (None, (0, 0, 0)), "Wing L": ("Body", (0.008, 0.006, 0)), "Wing R": ("Body", (-0.008, 0.006, 0))}, {})
    m = model.mesh("butterfly_mesh")
    with m.using(skin=skeleton.skin("Body")):
        m.loft([[(q[0], q[2], z) for q in circle(r, r, 7, 0)] for z, r in ((-0.075, 0.003), (-0.03, 0.008), (0.0, 0.007), (0.022, 0.011), (0.045, 0.007))], P.INK, 70)
        m.ball((0, 0.002, 0.052), 0.01, P.INK, 4, 7)
        for side in (1, -1):
            m.tube([(0, 0.006, 0.058), (side * 0.018, 0.022, 0.085), (side * 0.034, 0.026, 0.1)], 0.0016, P.INK, 3)
    # From where it sits on the body round the rim: the front wing, then the one behind it.
    rims = (
        ((0.0, 0.03), (0.05, 0.085), (0.11, 0.112), (0.158, 0.108), (0.168, 0.085), (0.15, 0.035), (0.115, 0.0), (0.05, -0.004)),
        ((0.0, 0.0), (0.06, 0.002), (0.11, -0.015), (0.122, -0.05), (0.1, -0.088), (0.07, -0.1), (0.05, -0.078), (0.018, -0.035)),
    )
    for side, k in (("L", 1), ("R", -1)):
        for low, rim in enumerate(rims):
            middle = tuple(sum(p[i] for p in rim) / len(rim) for i in (0, 1))
            points, inner, count = [], 0.72, len(rim)
            for part in (1.0, inner, 0.0):
                points += [(k * (middle[0] + (x - middle[0]) * part), 0.006 - 0.003 * low, middle[1] + (z - middle[1]) * part) for x, z in rim[: count if part else 1]]
            faces = [[i, count + i, count + (i + 1) % count, (i + 1) % count] for i in range(count)]
            faces += [[count + i, 2 * count, count + (i + 1) % count] for i in range(count)]

            def look(p, f, m_=middle, r=rim, k=k):
                out = min(math.hypot(k * p[0] - x, p[2] - z) for x, z in r)
                return P.INK if out < 0.003 else P.mix(P.CORAL, P.AMBER, smooth(math.hypot(p[0], p[2]) / 0.12))

            with m.using(skin=skeleton.skin("Wing " + side)):
                m.shell(points, faces, look)
                m.shell(points, [f[::-1] for f in faces], look)

    def beat(t):
        up = 28 + 46 * wave(t)
        return {"Wing L": (0, 0, up), "Wing R": (0, 0, -up), ("Body", "move"): (0, -0.012 * wave(t), 0)}

    skeleton.clip("fly", 0.3, 10, beat)
    return model, None


ALL = {
    "meadow": meadow,
    "boat": boat,
    "butterfly": butterfly,
    "fish": fish,
    "ground": ground,
    "water_cove": lambda: water("cove"),
    "water_valley": lambda: water("valley"),
    "sky": sky,
    "bridge": bridge,
    "standing_stone": standing_stone,
    "slab_long": lambda: cliff_rock("slab_long", 3, (4.2, 1.7, 2.6)),
    "slab_tall": lambda: cliff_rock("slab_tall", 7, (2.1, 3.4, 1.8)),
    "tuft": tuft,
    "reeds": reeds,
    "flowers_white": flowers("flowers_white", P.CREAM, 2),
    "flowers_blue": flowers("flowers_blue", P.VIOLET, 5),
    "flowers_red": flowers("flowers_red", P.CORAL, 9),
    "mushrooms": mushrooms,
    "flower_field": flower_field,
    "shrine": shrine,
}

BEFORE_THE_EYE = ("standing_stone", "slab_long", "slab_tall", "shrine")

if __name__ == "__main__":
    folder = os.path.join(HERE, "..", "models", "land")
    os.makedirs(folder, exist_ok=True)
    for name, build in ALL.items():
        if sys.argv[1:] and name not in sys.argv[1:]:
            continue
        model, mesh = build()
        if name in BEFORE_THE_EYE:
            mesh.dissolve()
        if mesh:
            mesh.bake(strength=0.75)
        model.write(os.path.join(folder, name + ".glb"))
