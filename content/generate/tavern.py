"""The town's tavern: an inn that one walks into. Its outside fades while the player is in there (level.py), its walls are
seen from within only, so one looks into the room from any side.

Models face +z, as the houses do; the floor lies at y = 0, the door's middle at x = 0.
"""
import contextlib
import math
import os
import random

import palette as P
from modelling import Model, cross, dot, sub, unit, vary
from town import above_the_inn, gable, lantern, roof, stones, timbers, weathered, window

WIDTH, FRONT, BACK, HEIGHT = 6.7, 2.35, -4.95, 2.95  # of the ground floor, outside
DOOR, DOOR_TOP = 1.5, 2.2
ROOM = (WIDTH / 2 - 0.15, FRONT - 0.15, BACK + 0.15, 2.7)  # half its width, front, back, ceiling


def outside():
    model, rng = Model("tavern"), random.Random(12)
    m = model.mesh("tavern")
    depth, middle = FRONT - BACK, (FRONT + BACK) / 2
    sides = ((180, WIDTH, -BACK, 0), (90, depth, WIDTH / 2, -middle), (270, depth, WIDTH / 2, middle))  # yaw, length, distance, aside
    for yaw, l, out, aside in sides:
        with m.at(yaw=yaw):
            with m.at(x=aside):
                m.shell([(-l / 2, 0, out), (l / 2, 0, out), (l / 2, HEIGHT, out), (-l / 2, HEIGHT, out)], [[0, 1, 2, 3]], weathered(P.PLASTER_PEACH, HEIGHT))
                stones(m, -l / 2 - 0.03, l / 2 + 0.03, out, 0.62, rng)
                with m.at(y=0.6):
                    timbers(m, l, out + 0.015, 2.35, rng, 6, False)
                if yaw != 180:
                    for x in (-1.6, 1.6):
                        with m.at(x, 1.85, out + 0.02):
                            window(m, 0.8, 0.95, rng)
    w = (WIDTH - DOOR) / 2  # the front, on both sides of the door
    for side in (-1, 1):
        with m.at(side * (DOOR + w) / 2, 0, 0):
            m.shell([(-w / 2, 0, FRONT), (w / 2, 0, FRONT), (w / 2, HEIGHT, FRONT), (-w / 2, HEIGHT, FRONT)], [[0, 1, 2, 3]], weathered(P.PLASTER_PEACH, HEIGHT))
            stones(m, -w / 2 - 0.03, w / 2, FRONT, 0.62, rng)
            with m.at(y=0.6):
                timbers(m, w, FRONT + 0.015, 2.35, rng, 3, False)
            with m.at(side * 0.02, 1.85, FRONT + 0.02):
                window(m, 1.05, 1.0, rng, shutters=P.mix(P.WINE, P.CORAL, 0.3), flowers=True)
    m.box((0, (DOOR_TOP + HEIGHT) / 2, FRONT - 0.08), (DOOR + 0.1, HEIGHT - DOOR_TOP, 0.16), P.PLASTER_PEACH, 0)
    for side in (-1, 1):  # the frame round the way in
        m.box((side * (DOOR / 2 + 0.05), DOOR_TOP / 2, FRONT - 0.02), (0.2, DOOR_TOP, 0.36), vary(P.TIMBER, 0.05, rng), 0.03)
    m.box((0, DOOR_TOP + 0.06, FRONT), (DOOR + 0.55, 0.22, 0.42), vary(P.TIMBER, 0.05, rng), 0.03)
    for side in (-1, 1):
        m.beam((side * 1.06, 2.42, FRONT), (side * 1.06, 2.42, FRONT + 0.42), 0.05, 0.05, P.IRON)
        lantern(m, side * 1.06, 1.84, FRONT + 0.38, 0.9)
    above_the_inn(m, rng)
    with m.at(0, HEIGHT, (BACK - 2.5) / 2):  # the room goes on behind the house
        line = roof(m, WIDTH, -2.5 - BACK, 1.9, P.ROOF_ORANGE, rng)
        gable(m, WIDTH, -2.54 - BACK, line, P.PLASTER_PEACH, rng)
    for i in range(5):  # seen from within only, when the camera is, too
        z = ROOM[2] + (ROOM[1] - ROOM[2]) * (i + 0.5) / 5
        m.box((0, ROOM[3] - 0.1, z), (2 * ROOM[0], 0.2, 0.18), vary(P.TIMBER_DARK, 0.06, rng), 0.03, omit=("+y",))
    return model, m


def panes(whole):
    """What shines of a mesh, taken out of it: what fades has one material each."""
    model = Model(whole.name + "_panes")
    m = model.mesh(model.name)
    m.groups["fading_glow"] = whole.groups.pop("glow")
    whole.groups["fading"] = whole.groups.pop("town")
    return model


@contextlib.contextmanager
def seen_from_within(m, inward):
    """What is built meanwhile loses the sides that somebody outside would see of it."""
    before = {name: len(g["triangles"]) for name, g in m.groups.items()}
    yield
    for name, g in m.groups.items():
        p, known = g["position"], before.get(name, 0)
        facing = lambda t: dot(unit(cross(sub(p[t[1]], p[t[0]]), sub(p[t[2]], p[t[0]]))), inward) > 0.9
        g["triangles"][known:] = [t for t in g["triangles"][known:] if facing(t)]


def inner_wall(m, l, rng, windows=()):
    """Looks to +z, its middle at x = 0: boards below, plaster above, and the light of day behind its windows."""
    top = ROOM[3]
    m.shell([(-l / 2, 0, 0), (l / 2, 0, 0), (l / 2, top, 0), (-l / 2, top, 0)], [[0, 1, 2, 3]], weathered(P.mix(P.PLASTER, P.PLASTER_PEACH, 0.5), top))
    m.shell([(-l / 2, 0, 0.01), (l / 2, 0, 0.01), (l / 2, 0.94, 0.01), (-l / 2, 0.94, 0.01)], [[0, 1, 2, 3]], P.TIMBER_DARK)
    n = round(l / 0.3)
    for i in range(n):
        m.plate((-l / 2 + l * (i + 0.5) / n, 0.45, 0.02), (l / n - 0.012, 0.9, 0.04), vary(P.mix(P.PLANK, P.TIMBER, 0.35), 0.08, rng))
    m.plate((0, 0.94, 0.04), (l, 0.1, 0.1), P.TIMBER)
    m.plate((0, top - 0.09, 0.05), (l, 0.18, 0.12), vary(P.TIMBER, 0.06, rng))
    for i in range(4):
        m.plate((-l / 2 + 0.08 + (l - 0.16) * i / 3, 1.8, 0.04), (0.16, top - 0.95, 0.1), vary(P.TIMBER, 0.08, rng))
    for x in windows:
        with m.at(x, 1.75, 0.01):
            window(m, 0.8, 0.9, rng)
            for s in (-1, 1):  # curtains
                for k in range(3):
                    m.plate((s * (0.5 + 0.07 * k), 0.02, 0.1 + 0.02 * (k % 2)), (0.08, 1.05, 0.04), vary(P.WINE, 0.1, rng))


def mug(m, x, y, z, rng):
    with m.at(x, y, z, yaw=rng.uniform(0, 360)):
        m.lathe([(0.05, 0), (0.058, 0.02), (0.05, 0.13), (0.042, 0.13), (0.04, 0.1)], vary(P.PLANK, 0.1, rng), 9)
        m.lathe([(0.045, 0.115), (0.03, 0.15)], P.CREAM, 8)
        m.tube([(0.05, 0.11, 0), (0.095, 0.09, 0), (0.095, 0.05, 0), (0.05, 0.03, 0)], 0.01, P.IRON, 5)


def candle(m, x, y, z, height=0.12):
    with m.at(x, y, z):
        m.lathe([(0.06, 0), (0.065, 0.015), (0.02, 0.02)], P.GOLD_DARK, 9)
        m.lathe([(0.022, 0.015), (0.02, height)], P.CREAM, 8)
        with m.using("glow"):
            m.ball((0, height + 0.035, 0), (0.016, 0.035, 0.016), P.GLOW, 5, 6)


def table(m, rng, length):
    """Along z, with a bench on each side and what the guests have before them."""
    for i in range(3):
        m.box((-0.27 + 0.27 * i, 0.74, 0), (0.262, 0.06, length), vary(P.PLANK, 0.08, rng), 0.015)
    for z in (-length / 2 + 0.2, length / 2 - 0.2):
        m.box((0, 0.68, z), (0.74, 0.07, 0.1), P.TIMBER, 0.015)
        for s in (-1, 1):
            m.beam((s * 0.3, 0, z), (s * 0.2, 0.68, z), 0.09, 0.09, P.TIMBER)
    for s in (-1, 1):
        m.box((s * 0.72, 0.43, 0), (0.3, 0.05, length - 0.1), vary(P.PLANK, 0.08, rng), 0.015)
        for z in (-length / 2 + 0.25, length / 2 - 0.25):
            m.box((s * 0.72, 0.2, z), (0.24, 0.4, 0.06), P.TIMBER, 0.015)
    candle(m, 0.02, 0.77, 0.05)
    for _ in range(4):
        mug(m, rng.choice((-1, 1)) * rng.uniform(0.12, 0.28), 0.77, rng.uniform(-0.38, 0.38) * length, rng)
    for s in (-1, 1):
        with m.at(s * 0.17, 0.77, s * length * 0.27):
            m.lathe([(0.09, 0), (0.13, 0.02), (0.1, 0.018)], P.CREAM, 12)
            m.ball((0, 0.04, 0), (0.07, 0.045, 0.055), vary(P.GOLD_DARK, 0.1, rng), 5, 8)


def hearth(m, rng):
    """Against a wall, looking to +z; the fire burns at (0, 0.2, 0.35)."""
    for s in (-1, 1):
        for c in range(4):
            m.box((s * 0.82, 0.15 + 0.3 * c, 0.36), (0.42 + 0.06 * (c % 2), 0.29, 0.74), vary(P.STONE, 0.1, rng), 0.035)
    for i in range(7):  # the arch
        m.box((-0.9 + 0.3 * i, 1.3, 0.38), (0.29, 0.27 + 0.05 * (i == 3), 0.78), vary(P.STONE, 0.1, rng), 0.035)
    m.box((0, 1.5, 0.42), (2.35, 0.1, 0.92), vary(P.TIMBER, 0.05, rng), 0.025)
    for c in range(4):
        w = 1.7 - 0.16 * c
        for i in range(3):
            m.box((w * (i - 1) / 3, 1.69 + 0.28 * c, 0.3), (w / 3 - 0.01, 0.27, 0.6 - 0.03 * c), vary(P.STONE, 0.1, rng), 0.03)
    m.plate((0, 0.6, 0.02), (1.3, 1.2, 0.03), P.mix(P.INK, P.WINE, 0.2))
    m.box((0, 0.04, 0.55), (1.9, 0.08, 1.1), P.STONE_DARK, 0.03)
    for i in range(4):  # logs
        m.tube([(-0.34, 0.13 + 0.08 * (i // 2), 0.24 + 0.13 * (i % 2)), (0.34, 0.13 + 0.08 * (i // 2), 0.3 + 0.13 * (i % 2))], 0.055, vary(P.BARK, 0.1, rng), 7)
    with m.using("glow"):
        m.ball((0, 0.1, 0.32), (0.36, 0.05, 0.2), P.mix(P.CORAL, P.GLOW, 0.3), 4, 10)
    for x, r in ((-0.85, 0.09), (-0.55, 0.06), (0.9, 0.08)):
        m.lathe([(r * 0.6, 1.55), (r, 1.62), (r * 0.9, 1.72), (r * 0.4, 1.79), (r * 0.5, 1.83)], vary(P.TEAL, 0.15, rng), 10)
    candle(m, 0.5, 1.55, 0.45, 0.16)
    candle(m, -0.25, 1.55, 0.5, 0.1)


def barrel(m, x, y, z, rng, yaw=0.0):
    """On its side, its tap to the front."""
    with m.at(x, y, z, yaw=yaw, pitch=90):
        m.lathe([(0.24, -0.36), (0.3, -0.15), (0.31, 0), (0.3, 0.15), (0.24, 0.36), (0.22, 0.33)], vary(P.PLANK, 0.08, rng), 14, 40, (True, True))
        for k in (-0.25, 0.25):
            m.lathe([(0.27, k - 0.03), (0.29, k - 0.025), (0.29, k + 0.025), (0.27, k + 0.03)], P.IRON, 14, 40, (False, False))
        m.tube([(0, 0.32, 0.14), (0, 0.44, 0.14)], 0.02, P.GOLD, 6)


def bar(m, rng):
    """A counter along x that looks to +z, 2.3 m long; behind it, 1.6 m back, shelves and barrels on the wall."""
    for i in range(8):
        m.plate((-1.0 + 2.3 * (i + 0.5) / 8 - 0.15, 0.5, 0.26), (2.3 / 8 - 0.012, 1.0, 0.06), vary(P.mix(P.PLANK, P.WINE, 0.15), 0.08, rng))
    m.box((0, 0.5, 0), (2.28, 1.0, 0.46), P.TIMBER, 0)
    m.box((0, 1.04, 0.02), (2.44, 0.08, 0.68), vary(P.PLANK, 0.05, rng), 0.025)
    m.tube([(-1.1, 0.18, 0.42), (1.1, 0.18, 0.42)], 0.022, P.GOLD, 6)
    for x in (-0.85, -0.6, 0.35):
        mug(m, x, 1.08, rng.uniform(-0.05, 0.15), rng)
    candle(m, 0.8, 1.08, 0.1)
    for y in (1.35, 1.8):
        m.box((0, y, -1.62), (2.1, 0.05, 0.28), P.TIMBER, 0.01)
        for i in range(9):
            x, h = -0.92 + 0.23 * i, rng.uniform(0.18, 0.28)
            tone = rng.choice((P.TEAL, P.LEAF_DARK, P.WINE, P.GOLD_DARK, P.NAVY, P.CREAM))
            m.lathe([(0.05, y + 0.025), (0.055, y + 0.05), (0.05, y + h * 0.6), (0.02, y + h * 0.8), (0.022, y + h)], vary(tone, 0.1, rng), 8)
    for x in (-0.65, 0.05, 0.75):
        barrel(m, x, 0.42, -1.45, rng)
        m.box((x, 0.06, -1.45), (0.5, 0.12, 0.5), P.TIMBER, 0.02)


HEARTH, BAR = (-1.55, ROOM[2]), (1.95, -3.0)  # x, z
TABLES = ((-2.05, 0.15, 1.7), (2.05, 0.1, 1.9))  # x, z, length


def inside():
    model, rng = Model("tavern_inside"), random.Random(41)
    m = model.mesh("tavern_inside")
    half, front, back, top = ROOM
    n = 16
    for i in range(n):  # floor boards, each in two pieces
        x, cut = -half + 2 * half * (i + 0.5) / n, rng.uniform(back + 2, front - 2)
        for a, b in ((back, cut), (cut, front + (0.3 if abs(x) < DOOR / 2 else 0))):
            w = half / n - 0.006
            m.shell([(x - w, 0.02, b - 0.006), (x + w, 0.02, b - 0.006), (x + w, 0.02, a), (x - w, 0.02, a)], [[0, 1, 2, 3]], vary(P.mix(P.PLANK, P.TIMBER, 0.25), 0.1, rng))
    m.shell([(-half, 0.012, front), (half, 0.012, front), (half, 0.012, back), (-half, 0.012, back)], [[0, 1, 2, 3]], P.TIMBER_DARK)
    m.shell([(-half, top, front), (half, top, front), (half, top, back), (-half, top, back)], [[3, 2, 1, 0]], P.shade(P.PLASTER, 0.9))
    with m.at(z=back), seen_from_within(m, (0, 0, 1)):
        inner_wall(m, 2 * half, rng)
    for yaw, s in ((90, -1), (270, 1)):
        with m.at(s * half, 0, (front + back) / 2, yaw=yaw), seen_from_within(m, (-s, 0, 0)):
            inner_wall(m, front - back, rng, (-1.6, 1.6))
    with m.at(HEARTH[0], 0, HEARTH[1]):
        hearth(m, rng)
    with m.at(BAR[0], 0, BAR[1]):
        bar(m, rng)
    for x, z, length in TABLES:
        with m.at(x, 0, z):
            table(m, rng, length)
    for k, (tone, size) in enumerate(((P.GOLD_DARK, 1.0), (P.WINE, 0.93), (P.AMBER, 0.62), (P.CORAL, 0.56))):  # a rug before the fire
        ring = [(-1.45 + 1.15 * size * math.cos(math.pi * i / 14), 0.026 + 0.004 * k, -2.75 + 0.72 * size * math.sin(math.pi * i / 14)) for i in range(28)]
        m.shell(ring, [list(range(27, -1, -1))], tone)
    with m.at(0.45, 1.75, back + 0.05):  # a shield and two horns for the harvest
        m.slab([(0, -0.34), (0.26, -0.1), (0.28, 0.26), (0, 0.32), (-0.28, 0.26), (-0.26, -0.1)], 0.06, P.TEAL, 0.02)
        m.slab([(0, -0.2), (0.14, -0.02), (0, 0.17), (-0.14, -0.02)], 0.1, P.GOLD, 0.01)
    for x, z in ((-2.85, 1.75), (-2.85, -4.35)):  # what stands in the corners
        with m.at(x, 0, z):
            m.lathe([(0.17, 0), (0.2, 0.05), (0.25, 0.32), (0.22, 0.34)], vary(P.ROOF_ORANGE, 0.08, rng), 12)
            for i in range(9):
                m.ball((0.13 * math.cos(i * 2.4), 0.45 + 0.05 * i, 0.13 * math.sin(i * 2.4)), (0.16, 0.12, 0.16), vary(P.LEAF, 0.15, rng), 4, 7, 0.2, i)
    return model, m


def front():
    """The inner side of the wall with the door: it fades with the outside, as it would hide who stands before the house."""
    model, rng = Model("tavern_front"), random.Random(43)
    m = model.mesh("tavern_front")
    m.material = "fading"
    half, z, _, top = ROOM
    w = half - DOOR / 2
    for s in (-1, 1):
        with m.at(s * (DOOR / 2 + w / 2), 0, z, yaw=180), seen_from_within(m, (0, 0, -1)):
            inner_wall(m, w, rng)
    m.shell([(-DOOR / 2, DOOR_TOP, z), (DOOR / 2, DOOR_TOP, z), (DOOR / 2, top, z), (-DOOR / 2, top, z)], [[3, 2, 1, 0]], P.PLASTER)
    return model, m


def leaf():
    """The door, closed; it turns about the origin."""
    model, rng = Model("tavern_door"), random.Random(7)
    m = model.mesh("tavern_door")
    m.material = "fading"
    w, h = DOOR - 0.16, DOOR_TOP - 0.04
    for i in range(6):
        m.box((w * (i + 0.5) / 6, h / 2 + 0.02, 0), (w / 6 - 0.008, h - 0.02, 0.07), vary(P.WINE, 0.08, rng), 0.012)
    for y in (0.4, 1.7):
        for z in (-0.045, 0.045):
            m.box((w * 0.46, y, z), (w * 0.92, 0.09, 0.025), P.IRON, 0.01)
    for z in (-0.08, 0.08):
        m.ball((w - 0.14, 1.02, z), 0.045, P.GOLD, 5, 8)
    return model, m


if __name__ == "__main__":
    folder = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "town")
    made, mesh = outside()
    mesh.bake(0.15, strength=0.65)
    panes(mesh).write(os.path.join(folder, "tavern_panes.glb"))
    made.write(os.path.join(folder, "tavern.glb"))
    for build in (inside, front, leaf):
        made, mesh = build()
        mesh.bake(0.09, strength=0.35)
        made.write(os.path.join(folder, made.name + ".glb"))
