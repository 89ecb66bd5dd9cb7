"""What lies about in the world: things that creatures drop, in models/things/, and the portal between maps."""
import math
import os
import random

import palette as P
from modelling import MATERIALS, Material, Model, vary

MATERIALS["paper"] = Material(None, rough=1, glow=((1, 0.62, 0.3), 0.9))
FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "things")


def cake():
    """A honey cake, larger than life, so that it is seen from above."""
    model = Model("cake")
    m = model.mesh("cake")
    m.lathe([(0.0, 0.02), (0.2, 0.02), (0.25, 0.07), (0.25, 0.17), (0.21, 0.2), (0.0, 0.2)], P.PLANK, 18)
    m.lathe([(0.0, 0.19), (0.2, 0.19), (0.235, 0.2), (0.2, 0.235), (0.08, 0.255), (0.0, 0.255)], P.AMBER, 18)
    for i in range(6):
        a = math.pi * 2 * i / 6
        m.ball((0.13 * math.cos(a), 0.25, 0.13 * math.sin(a)), (0.035, 0.022, 0.035), P.CREAM, 4, 7)
    m.ball((0, 0.275, 0), (0.05, 0.045, 0.05), P.RED, 5, 9)
    return model, m


def herb():
    """A bundle of herbs with a ribbon."""
    model, rng = Model("herb"), random.Random(4)
    m = model.mesh("herb")
    for i in range(9):
        a, lean = math.pi * 2 * i / 9, 0.08 + 0.07 * (i % 3)
        x, z = lean * math.cos(a), lean * math.sin(a)
        m.tube([(x * 0.3, 0.02, z * 0.3), (x * 0.4, 0.18, z * 0.4), (x * 1.5, 0.42, z * 1.5)], [0.012, 0.012, 0.008], vary(P.LEAF_DARK, 0.1, rng), 5)
        m.ball((x * 1.6, 0.46, z * 1.6), (0.06, 0.075, 0.06), vary(P.LEAF, 0.12, rng), 4, 7)
    m.lathe([(0.05, 0.13), (0.068, 0.15), (0.068, 0.19), (0.05, 0.21)], P.CORAL, 12, caps=(False, False))
    return model, m


def coin():
    """A silver coin that stands on its edge."""
    model = Model("coin")
    m = model.mesh("coin")
    edge = [(0.0, -0.02), (0.17, -0.02), (0.18, -0.03), (0.21, -0.03), (0.22, -0.02)]
    with m.at(0, 0.24, 0, pitch=90):
        m.lathe(edge + [(r, -y) for r, y in reversed(edge)], P.STEEL, 24)
        m.box((0, 0, 0), (0.13, 0.055, 0.13), P.shade(P.STEEL, 0.9), 0.01)
    return model, m


def chest():
    """An old chest with iron bands, which a great one kept."""
    model = Model("chest")
    m = model.mesh("chest")
    m.box((0, 0.2, 0), (0.76, 0.36, 0.48), P.PLANK, 0.03)
    m.box((0, 0.45, 0), (0.8, 0.2, 0.52), P.shade(P.PLANK, 0.85), 0.08)
    for x in (-0.27, 0.27):
        m.box((x, 0.29, 0), (0.09, 0.55, 0.55), P.STEEL, 0.04)
    m.box((0, 0.36, 0.26), (0.16, 0.17, 0.06), P.AMBER, 0.02)
    return model, m


def purse():
    """A leather purse, tied with a cord; a few coins have come out."""
    model = Model("purse")
    m = model.mesh("purse")
    sag = [(0.0, 0.0), (0.12, 0.005), (0.19, 0.05), (0.205, 0.11), (0.17, 0.19), (0.09, 0.255), (0.055, 0.28)]
    m.lathe(sag, P.LEATHER, 14)
    m.lathe([(0.055, 0.28), (0.075, 0.3), (0.115, 0.35), (0.085, 0.345), (0.045, 0.29)], P.shade(P.LEATHER, 1.15), 14, caps=(False, False))
    m.lathe([(0.052, 0.265), (0.068, 0.28), (0.052, 0.295)], P.GOLD, 14, caps=(False, False))
    for end in (0.05, 0.1):
        m.tube([(0.05, 0.28, 0.03), (0.1 + end / 2, 0.24, 0.06), (0.13 + end, 0.15, 0.08)], 0.009, P.GOLD, 5)
    for x, z, lean in ((0.24, 0.06, 8), (0.2, 0.17, -14), (-0.08, 0.25, 5)):
        with m.at(x, 0.02, z, pitch=lean):
            m.lathe([(0.0, -0.01), (0.05, -0.01), (0.055, 0.0), (0.05, 0.01), (0.0, 0.01)], P.AMBER, 12)
    return model, m


def lantern():
    """A lantern of paper that carries a wish; the picture on its front is the mesh "wish"."""
    model = Model("lantern")
    m = model.mesh("paper")
    profile = [(0.155, 0.0), (0.21, 0.1), (0.24, 0.24), (0.24, 0.36), (0.205, 0.48), (0.12, 0.56), (0.0, 0.58)]
    with m.using("paper"):
        m.lathe(profile, lambda p, f: P.mix(P.GLOW, P.CORAL, min(1, p[1] * 1.5)), 12, 30, caps=(False, False))
    m.lathe([(0.15, -0.012), (0.168, -0.012), (0.168, 0.014), (0.15, 0.014), (0.15, -0.012)], P.PLANK, 12, caps=(False, False))
    front, across, up = model.mesh("wish"), 12, 6

    def around(i, j):
        """From the left to the right of who looks at it, from below."""
        angle, y = math.radians(-58 + 116 * i / across), 0.1 + 0.33 * j / up
        (r0, y0), (r1, y1) = next((a, b) for a, b in zip(profile, profile[1:]) if y <= b[1])
        r = r0 + (r1 - r0) * (y - y0) / (y1 - y0) + 0.006
        return (r * math.sin(angle), y, r * math.cos(angle))

    wide = across + 1
    points = [around(i, j) for j in range(up + 1) for i in range(wide)]
    faces = [[j * wide + i, j * wide + i + 1, (j + 1) * wide + i + 1, (j + 1) * wide + i] for j in range(up) for i in range(across)]
    places = {p: (n % wide / across, 1 - n // wide / up) for n, p in enumerate(points)}
    with front.using("paper"):
        front.shell(points, faces, (1, 1, 1), 80, uv=lambda p, f: places[p])
    return model, None


def portal():
    """Two pillars and a ring of stones; the light between them is an effect."""
    model, rng = Model("portal"), random.Random(9)
    m = model.mesh("portal")
    m.lathe([(0.0, 0.0), (2.0, 0.0), (1.95, 0.14), (1.6, 0.16), (1.55, 0.24), (0.0, 0.24)], P.PAVING, 20)
    for i in range(15):
        a = math.radians(-32 + 244 * i / 14)
        with m.at(1.62 * math.cos(a), 1.42 + 1.62 * math.sin(a), 0, roll=math.degrees(a)):
            m.box((0, 0, 0), (0.46, 0.5, 0.62), vary(P.STONE_COOL, 0.08, rng), 0.05)
            for side in (0.3, -0.3) if i % 3 == 1 else ():
                m.box((0, 0, side), (0.2, 0.2, 0.08), P.TEAL, 0.03)
    m.dissolve()
    return model, m


if __name__ == "__main__":
    os.makedirs(FOLDER, exist_ok=True)
    for make in (cake, herb, coin, chest, purse, lantern, portal):
        model, mesh = make()
        if mesh:
            mesh.bake()
        model.write(os.path.join(FOLDER, make.__name__ + ".glb"))
