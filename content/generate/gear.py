"""What people carry: swords, a staff, a shield and wings. Held things have their grip at the origin and point along +y;
the wings' origin lies between the shoulder blades."""
import math
import os

import palette as P
from modelling import MATERIALS, Material, Model, circle, smooth
from rig import Skeleton, wave


def blade(m, y0, y1, width, thick, colour, edge, tip=0.16, curve=0.0):
    """A double-edged blade with a ridge."""
    rings = []
    for i in range(9):
        t = i / 8
        y = y0 + (y1 - y0) * t
        k = min(1.0, (1 - t) / tip) ** 0.75 if t > 1 - tip else 1.0
        w = max(0.0015, width * k * (1 + 0.12 * math.sin(t * math.pi)))
        z = curve * t * t
        rings.append(
            [
                (w, y, z),
                (w * 0.42, y, z + thick * k),
                (0, y, z + thick * 1.35 * k),
                (-w * 0.42, y, z + thick * k),
                (-w, y, z),
                (-w * 0.42, y, z - thick * k),
                (0, y, z - thick * 1.35 * k),
                (w * 0.42, y, z - thick * k),
            ]
        )
    m.loft(rings, lambda p, f: P.mix(colour, edge, smooth(abs(p[0]) / width * 1.25 - 0.25)), 28)


def grip(m, length_, colour, trim):
    m.lathe([(0.018, -length_ / 2), (0.021, 0), (0.018, length_ / 2)], colour, 8)
    for i in range(5):
        y = -length_ / 2 + length_ * (i + 0.5) / 5
        m.lathe([(0.019, y - 0.008), (0.0235, y), (0.019, y + 0.008)], P.shade(colour, 0.75), 8, caps=(False, False))
    m.lathe(
        [(0.0, -length_ / 2 - 0.05), (0.026, -length_ / 2 - 0.035), (0.03, -length_ / 2 - 0.018), (0.02, -length_ / 2)],
        trim,
        10,
    )


def sword():
    model = Model("sword")
    m = model.mesh("sword")
    m.material = "sword_0"
    grip(m, 0.15, P.LEATHER, P.GOLD)
    m.tube(
        [(-0.125, 0.125, 0), (-0.09, 0.088, 0), (0, 0.085, 0), (0.09, 0.088, 0), (0.125, 0.125, 0)],
        [0.012, 0.021, 0.026, 0.021, 0.012],
        P.GOLD,
        8,
    )
    m.ball((0, 0.092, 0), (0.034, 0.034, 0.032), P.CORAL, 6, 10)
    blade(m, 0.1, 0.84, 0.036, 0.0085, P.STEEL, P.rgb("f6fbfb"))
    m.box((0, 0.30, 0), (0.009, 0.36, 0.0255), P.mix(P.STEEL, P.BLUE, 0.45), 0.002)
    return model, m


def great_sword():
    model = Model("great_sword")
    m = model.mesh("great_sword")
    m.material = "great_sword_0"
    grip(m, 0.26, P.WINE, P.GOLD)
    for k in (-1, 1):
        m.tube(
            [(0, 0.145, 0), (k * 0.09, 0.15, 0), (k * 0.16, 0.20, 0), (k * 0.17, 0.27, 0)],
            [0.034, 0.03, 0.022, 0.004],
            P.GOLD,
            8,
        )
    m.ball((0, 0.155, 0), (0.05, 0.05, 0.045), P.TEAL, 6, 10)
    blade(m, 0.16, 1.22, 0.072, 0.013, P.mix(P.STEEL, P.SKY, 0.3), P.rgb("f6fbfb"), 0.2)
    with m.using("glow"):
        for i in range(4):
            m.box((0, 0.36 + i * 0.13, 0), (0.022, 0.06, 0.040), P.mix(P.TEAL, (1, 1, 1), 0.45), 0.004)
    return model, m


def staff():
    model = Model("staff")
    m = model.mesh("staff")
    m.material = "staff_0"
    m.tube(
        [(0, -0.62, 0), (0.008, -0.2, 0), (-0.006, 0.2, 0.004), (0.004, 0.55, 0), (0, 0.72, 0)],
        [0.017, 0.021, 0.02, 0.022, 0.028],
        P.TIMBER,
        9,
    )
    for y in (-0.6, -0.06, 0.07, 0.66):
        m.lathe([(0.02, y - 0.014), (0.031, y), (0.02, y + 0.014)], P.GOLD, 10, caps=(False, False))
    for k in range(3):  # three twigs hold the stone
        a = 2 * math.pi * k / 3
        path = [
            (r * math.cos(a + t), y, r * math.sin(a + t))
            for r, y, t in (
                (0.01, 0.69, 0),
                (0.075, 0.76, 0.2),
                (0.10, 0.86, 0.5),
                (0.07, 0.97, 0.8),
                (0.02, 1.03, 1.1),
            )
        ]
        m.tube(path, [0.018, 0.017, 0.014, 0.010, 0.003], P.TIMBER, 6)
    with m.using("glow"):
        m.loft(
            [circle(r, r, 6, y=y) for r, y in ((0.004, 0.755), (0.052, 0.84), (0.048, 0.885), (0.003, 0.975))],
            lambda p, f: P.mix(P.rgb("7fe0d8"), P.rgb("f4fffb"), smooth((p[1] - 0.76) / 0.2)),
            20,
        )
    for i in range(3):
        m.ball(
            (0.045 * math.cos(i * 2.1), 0.60 - 0.05 * i, 0.03 * math.sin(i * 2.1)), (0.03, 0.012, 0.018), P.LEAF, 4, 6
        )
    return model, m


def shield():
    model = Model("shield")
    m = model.mesh("shield")
    m.material = "shield_0"

    def outline(s):
        points = []
        for i in range(25):
            a = math.pi * i / 24
            x = math.cos(a)
            points.append((s * 0.23 * x, -s * 0.34 * (1 - abs(x) ** 1.6) ** 0.8))
        return [(x, -abs(y)) for x, y in reversed(points)] + [
            (s * 0.22, s * 0.16),
            (0, s * 0.215),
            (-s * 0.22, s * 0.16),
        ]

    with m.at(z=0.03):
        m.slab(outline(1), 0.04, P.GOLD, 0.01)
        m.slab(outline(0.86), 0.062, P.TEAL, 0.008)
        for i in range(8):
            with m.at(0, -0.04, 0.034, roll=i * 45):
                m.slab([(-0.018, 0.03), (0.018, 0.03), (0, 0.115 if i % 2 == 0 else 0.075)], 0.02, P.AMBER, 0.003)
        m.ball((0, -0.04, 0.035), (0.045, 0.045, 0.03), P.CREAM, 6, 12)
    m.tube([(0, -0.1, 0.0), (0, -0.1, -0.05), (0, 0.05, -0.05), (0, 0.05, 0)], 0.012, P.LEATHER, 6)
    return model, m


def wings():
    """Feathered wings with bones of their own: idle folds them half, fly beats them."""
    model = Model("wing")
    bones, ends = {"Wing Root": (None, (0, 0, 0))}, {"Wing Root": (0, 0.05, -0.02)}
    for side, k in (("L", 1), ("R", -1)):
        bones["Wing %s1" % side] = ("Wing Root", (k * 0.05, 0.04, -0.03))
        bones["Wing %s2" % side] = ("Wing %s1" % side, (k * 0.40, 0.26, -0.06))
        ends["Wing %s2" % side] = (k * 0.95, 0.34, -0.08)
    skeleton = Skeleton(model, bones, ends)
    m = model.mesh("wing_mesh")
    m.material = "wing_0"
    for side, k in (("L", 1), ("R", -1)):
        with m.using(skin=skeleton.skin("Wing %s1" % side, "Wing %s2" % side, power=6)):
            spine = [
                (0.04, 0.03, -0.03),
                (0.2, 0.2, -0.05),
                (0.4, 0.27, -0.06),
                (0.68, 0.335, -0.07),
                (0.95, 0.33, -0.08),
            ]
            m.tube([(k * x, y, z) for x, y, z in spine], [0.03, 0.034, 0.03, 0.024, 0.008], P.GOLD, 8)
            for row, (count, long_, broad, colour, tip, lift) in enumerate(
                (
                    (11, 0.60, 0.052, P.CREAM, P.mix(P.CORAL, P.CREAM, 0.35), 0.0),
                    (10, 0.36, 0.050, P.rgb("fffaf0"), P.mix(P.AMBER, P.CREAM, 0.4), 0.012),
                    (9, 0.18, 0.046, P.mix(P.AMBER, P.CREAM, 0.35), P.GOLD, 0.024),
                )
            ):
                for i in range(count):
                    t = (i + 0.5) / count
                    p = t * (len(spine) - 1)
                    a, b, u = spine[int(p)], spine[min(int(p) + 1, len(spine) - 1)], p % 1
                    x, y, z = (v + (w - v) * u for v, w in zip(a, b))
                    angle = math.radians(-92 + 82 * t**1.5)
                    l = long_ * (0.62 + 0.5 * math.sin(math.pi * min(1, t * 0.9 + 0.1)) ** 0.7)
                    dx, dy = math.cos(angle), math.sin(angle)
                    for front in (1, -1):
                        points, faces = [], []
                        for j, w in enumerate((0.5, 1.0, 0.95, 0.6, 0.02)):
                            s = j / 4
                            for q in (-1, 0, 1):
                                points.append(
                                    (
                                        k * (x + dx * l * s - dy * q * broad * w),
                                        y + dy * l * s + dx * q * broad * w,
                                        z - lift - 0.004 * (i % 2) + (0.008 if q == 0 else 0) * front - 0.05 * s * s,
                                    )
                                )
                        for j in range(4):
                            for q in (0, 1):
                                f = [j * 3 + q, j * 3 + 3 + q, j * 3 + 4 + q, j * 3 + 1 + q]
                                faces.append(f if (front > 0) != (k > 0) else f[::-1])
                        m.shell(
                            points,
                            faces,
                            lambda p_, f, c=colour, e=tip, x=x, y=y, l=l, k=k: P.mix(
                                c, e, smooth(math.hypot(k * p_[0] - x, p_[1] - y) / l)
                            ),
                            60,
                        )

    def beat(fold, swing, amount):
        def pose(t):
            a, b = wave(t), wave(t, -0.12)
            result = {}
            for side, k in (("L", 1), ("R", -1)):
                result["Wing %s1" % side] = (0, k * (fold + amount * a), k * swing * a)
                result["Wing %s2" % side] = (0, k * (fold * 0.9 + amount * b), k * swing * 1.2 * b)
            return result

        return pose

    skeleton.clip("idle", 2.8, 12, beat(34, 3, 5))
    skeleton.clip("fly", 0.9, 14, beat(4, 26, 16))
    skeleton.clip("boost", 0.45, 10, beat(30, 16, 10))
    return model, m


def flames():
    """A wreath of small flames round +y, 10 cm from its middle, that flicker out of step: for wrists, ankles and belts."""
    model = Model("flames")
    bones = {"Flames": (None, (0, 0, 0)), **{"Flame%d" % i: ("Flames", (0, 0, 0)) for i in (1, 2, 3)}}
    skeleton = Skeleton(model, bones, {})
    m = model.mesh("flames_mesh")
    m.material = "flames_0"
    count, levels = 9, ((0, 0.026, 0), (0.03, 0.034, 0.012), (0.065, 0.024, 0.008), (0.1, 0.012, -0.004), (0.135, 0, 0.004))
    for i in range(count):
        tall = (1, 0.72, 0.86)[i % 3]
        with m.using(skin=skeleton.skin("Flame%d" % (i % 3 + 1))), m.at(yaw=360 * i / count):
            points = [(side * w + 0.012 * math.sin(y * 40 + i), y * tall, 0.1 + out) for y, w, out in levels for side in (1, -1)]
            faces = [[2 * k, 2 * k + 2, 2 * k + 3, 2 * k + 1] for k in range(len(levels) - 1)]
            m.shell(points, faces, lambda p, f, t=tall: P.mix(P.AMBER, P.rgb("5a1206"), smooth(p[1] / t / 0.135)), 180)

    def burn(t):
        return {("Flame%d" % i, "scale"): (1, 1 + 0.3 * wave(t * (1 + i % 2), 0.31 * i), 1) for i in (1, 2, 3)}

    skeleton.clip("burn", 0.8, 16, burn)
    return model, m


def write(folder):
    os.makedirs(folder, exist_ok=True)
    for name in ("sword", "great_sword", "staff", "shield", "wing", "flames"):
        MATERIALS[name + "_0"] = Material("textures/brush.png", rough=0.5, both=name in ("wing", "flames"))
    for build in (sword, great_sword, staff, shield, wings, flames):
        model, mesh = build()
        if build is not flames:  # they shine themselves
            mesh.bake(None, 6, 0.6, False)
        model.write(os.path.join(folder, model.name + ".glb"))


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "gear"))
