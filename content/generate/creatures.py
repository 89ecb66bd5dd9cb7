"""Slime, wolf, stone golem, and a stag to ride. All have the clips idle, run, attack1, hit and die."""
import math
import os
import random

import palette as P
from beasts import Beast
from modelling import MATERIALS, Material, Model, add, circle, lerp, mul, smooth, sub, unit, vary
from motion import table_clips
from people import lock
from rig import Biped, Curve, Skeleton, keyed, wave


def points(model, head, hit, top, view, head_bone, body_bone):
    """The hang points that every creature has."""
    model.node("HP_head1", None, (0, top, 0))
    model.node("HP_camera_target", None, (0, view, 0))
    model.node("HP_project_shadow", None, (0, 0, 0))
    model.node("HP_head_hit", head_bone, sub(head, model.world[head_bone]))
    model.node("HP_body_hit", body_bone, sub(hit, model.world[body_bone]))


def eye(m, x, y, z, r, iris, yaw=0, glow=False):
    """A round eye that looks to +z."""
    with m.at(x, y, z, yaw=yaw):
        m.ball((0, 0, 0), (r, r * 1.15, r * 0.55), iris if glow else P.rgb("fffdf6"), 6, 10)
        if not glow:
            m.ball((0, -r * 0.05, r * 0.26), (r * 0.72, r * 0.85, r * 0.40), iris, 6, 10)
            m.ball((0, 0, r * 0.40), (r * 0.44, r * 0.55, r * 0.32), P.INK, 5, 8)
            m.ball((r * 0.24, r * 0.36, r * 0.62), (r * 0.20, r * 0.22, r * 0.12), (1, 1, 1), 4, 6)


def slime(name="slime", low="3a8f93", middle="4fb3a0", top="c3f0d0", horde=False):
    model = Model(name)
    s = Skeleton(
        model,
        {
            "Bip001": (None, (0, 0, 0)),
            "Bip001 Spine": ("Bip001", (0, 0.12, 0)),
            "Bip001 Head": ("Bip001 Spine", (0, 0.42, 0)),
        },
        {"Bip001": (0, 0.1, 0), "Bip001 Head": (0, 0.75, 0)},
    )
    points(model, (0, 0.45, 0.38), (0, 0.3, 0.4), 0.95, 0.5, "Bip001 Head", "Bip001 Spine")
    m = model.mesh(name + "_body")
    m.material = name + "_0"

    def skin(p):
        t = smooth((p[1] - 0.12) / 0.5)
        return [("Bip001 Spine", 1 - t), ("Bip001 Head", t)]

    m.skin = skin
    deep, skin_colour, light = P.rgb(low), P.rgb(middle), P.rgb(top)

    def colour(p, f):
        c = P.mix(deep, skin_colour, smooth(p[1] / 0.3))
        return P.mix(c, light, 0.85 * smooth((p[1] - 0.36) / 0.36))

    profile = [
        (0.42, 0.0),
        (0.49, 0.03),
        (0.525, 0.11),
        (0.52, 0.21),
        (0.485, 0.32),
        (0.425, 0.42),
        (0.34, 0.51),
        (0.235, 0.575),
        (0.12, 0.615),
        (0.004, 0.628),
    ]
    m.lathe(profile, colour, 26, 80, (True, False))

    def on(angle, y, out=0.0):  # a place on the skin, angle from +z to +x
        r = (
            next(a[0] + (b[0] - a[0]) * (y - a[1]) / (b[1] - a[1]) for a, b in zip(profile, profile[1:]) if y <= b[1])
            + out
        )
        return r * math.sin(math.radians(angle)), y, r * math.cos(math.radians(angle))

    for a, r, h in ((0.6, 0.44, 0.12), (2.2, 0.46, 0.10), (3.6, 0.45, 0.13), (5.2, 0.45, 0.11)):  # drips at its foot
        m.ball((r * math.cos(a), 0.045, r * math.sin(a)), (0.11, h * 0.6, 0.11), P.rgb("3f9a98"), 5, 9)
    m.ball(on(-42, 0.50, -0.015), (0.075, 0.05, 0.055), P.rgb("f2fff2"), 5, 9)
    m.ball(on(-56, 0.41, -0.008), (0.03, 0.03, 0.03), P.rgb("f2fff2"), 4, 7)
    for k in (-1, 1):
        x, y, z = on(k * 24, 0.345, 0.012)
        eye(m, x, y, z, 0.080, P.rgb("5a3a5e"), k * 24)
        m.ball(on(k * 38, 0.235, -0.008), (0.045, 0.025, 0.03), P.rgb("f2a08c"), 4, 8)
    m.tube([on(a * 4.5, 0.235 + 0.006 * a * a, 0.002) for a in (-2, -1, 0, 1, 2)], 0.012, P.rgb("24585c"), 6)
    m.tube([(0, 0.61, 0), (0.0, 0.69, 0), (0.02, 0.75, 0.0)], [0.022, 0.016, 0.014], P.LEAF_DARK, 6)
    for yaw, l in ((10, 0.095), (165, 0.07)):
        with m.at(0.02, 0.75, 0, yaw=yaw, roll=24):
            m.ball((l, 0, 0), (l, 0.014, l * 0.52), P.LEAF, 5, 9)

    def squash(k, hop=0.0, lean=0.0, turn=0.0):
        w = 1 / math.sqrt(max(0.2, k))
        return {
            ("Bip001", "move"): (0, hop, 0),
            "Bip001": (lean, turn, 0),
            ("Bip001 Spine", "scale"): (w, k, w),
            "Bip001 Head": (lean * 0.6, 0, 0),
            ("Bip001 Spine", "move"): (0, 0.12 * (k - 1), 0),
        }

    s.clip("idle", 1.6, 24, lambda t: squash(1 + 0.055 * wave(t)))

    def hops(name, seconds, speed, high, toward=(0, 0, 1), roll=0):
        """Stays where it touches the ground, though in the game it goes on at this speed, and catches up in the air."""
        down, way = 0.36, speed * seconds  # the part of the time on the ground; metres a hop
        press = Curve([(0, (1.1,)), (0.11, (0.7,)), (0.24, (0.82,)), (0.36, (1.28,)), (0.6, (1.04,)), (0.85, (1.1,))], 1)

        def pose(t):
            air = max(0.0, (t - down) / (1 - down))
            ahead = down / 2 - t
            if air:  # leaves and lands as fast as the ground goes by
                ahead = down * (air * air * (3 - 2 * air) - 0.5) - (1 - down) * air * (1 - air) * (1 - 2 * air)
            lean = 11 * math.sin(2 * math.pi * (t - 0.05))
            return squash(press(t)[0]) | {
                ("Bip001", "move"): add(mul(toward, way * ahead), (0, high * 4 * air * (1 - air), 0)),
                "Bip001": (-lean * toward[2], 0, roll * math.sin(math.pi * air)),
            }

        s.clip(name, seconds, round(seconds * 30), pose)

    hops("run", 0.5, 3 if horde else 2, 0.3)
    up = keyed((0, 0), (0.2, 0), (0.5, 1), (0.8, 0), (1, 0))
    lunge = keyed((0, 0), (0.3, -0.35), (0.5, 1), (0.65, 0.8), (1, 0))
    tall = keyed((0, 1), (0.3, 0.68), (0.48, 1.35), (0.62, 0.72), (0.8, 1.08), (1, 1))

    def attack(t):
        pose = squash(tall(t), 0.22 * max(0, lunge(t)), 20 * lunge(t))
        pose["Bip001", "move"] = (0, 0.22 * max(0, lunge(t)), 0.35 * lunge(t))
        return pose

    s.clip("attack1", 0.8, 32, attack, False)
    shake = keyed((0, 0), (0.2, 1), (0.5, 0.4), (1, 0))
    s.clip(
        "hit",
        0.45,
        18,
        lambda t: squash(1 - 0.3 * shake(t), 0, -22 * shake(t), 12 * shake(t) * math.sin(t * 20)),
        False,
    )
    flat = keyed((0, 1), (0.2, 1.2), (0.5, 0.45), (0.75, 0.55), (1, 0.5))
    small = keyed((0, 1), (0.45, 1), (1, 0.03))

    def melt(t, *more):
        """Nothing is left of it: grass would grow through a puddle."""
        k, size = flat(t), small(t)
        w = size / math.sqrt(k)
        return squash(k, *more) | {("Bip001 Spine", "scale"): (w, k * size, w), ("Bip001 Spine", "move"): (0, 0.12 * (k * size - 1), 0)}

    s.clip("die", 1.1, 33, melt, False)
    if not horde:
        return model, [m]

    # What those in a horde do besides.
    grow = keyed((0, 0.1), (0.35, 0.5), (0.6, 1.3), (0.8, 0.85), (1, 1))
    s.clip("spawn", 0.9, 27, lambda t: squash(grow(t), 0.4 * up(t)), False)
    hops("walk", 0.5, 2, 0.12, (0, 0, -1))  # backwards
    s.clip("idle3", 1.2, 24, lambda t: squash(1 + 0.08 * wave(t, 0.3), 0, 0, 8 * wave(t)))
    hops("left", 0.5, 1.2, 0.14, (1, 0, 0), -12)
    hops("right", 0.5, 1.2, 0.14, (-1, 0, 0), 12)
    s.clip("hit1", 0.5, 15, lambda t: squash(1 - 0.45 * shake(t), 0.1 * up(t), -30 * shake(t)), False)
    s.clip("hit2", 0.4, 12, lambda t: squash(1 + 0.35 * shake(t), 0, 8 * shake(t), -25 * shake(t)), False)
    s.clip("die1", 1.0, 30, lambda t: melt(t, 0.5 * up(min(1, t * 2)), -40 * shake(min(1, t))), False)
    s.clip("die2", 0.8, 24, lambda t: melt(min(1, t * 1.2), 0, 0, 200 * t), False)
    return model, [m]


def horde_slime():
    """For hundreds at once, see crowd/vertex_clip.h."""
    return slime("horde_slime", "6a4a9a", "8f6cc4", "f0d8ff", True)


def ember_slime():
    """Comes with a sub-package, while the players are in the town already."""
    return slime("ember_slime", "8f2f2a", "e0633a", "ffd98a")


def wolf():
    model = Model("wolf")
    b = Beast(model, 1.15)
    points(model, (0, 1.15, 0.95), (0, 0.85, 0.5), 1.55, 0.9, "Bip001 Head", "Bip001 Spine1")
    m = model.mesh("wolf_body")
    m.material = "wolf_0"
    fur, pale, dark = P.rgb("a39aa8"), P.rgb("fbf1e2"), P.rgb("6f6680")

    def coat(p, f):
        c = P.mix(fur, dark, smooth((p[1] - 0.70) / 0.22))
        return P.mix(c, pale, smooth((0.62 - p[1]) / 0.14) * 0.9)

    with m.at(scale=b.size):
        with m.using(skin=b.skin("Bip001 Pelvis", "Bip001 Spine", "Bip001 Spine1", "Bip001 Neck", power=4)):
            m.tube(
                [
                    (0, 0.70, -0.56),
                    (0, 0.71, -0.47),
                    (0, 0.70, -0.30),
                    (0, 0.70, -0.08),
                    (0, 0.68, 0.14),
                    (0, 0.69, 0.32),
                    (0, 0.75, 0.46),
                    (0, 0.84, 0.56),
                    (0, 0.90, 0.63),
                ],
                [0.06, 0.145, 0.165, 0.15, 0.185, 0.205, 0.18, 0.14, 0.10],
                coat,
                14,
                80,
                flat=0.82,
            )
            rng = random.Random(3)
            for i in range(20):  # the mane
                a = 2 * math.pi * (i + 0.5 * (i % 2)) / 10
                z = 0.52 - 0.13 * (i // 10)
                r = 0.145 + 0.04 * (i // 10)
                q = (r * 0.86 * math.cos(a), 0.80 - 0.07 * (i // 10) + r * math.sin(a), z)
                out = (q[0] * 1.65, 0.78 + (q[1] - 0.78) * 1.5, z - 0.12)
                lock(
                    m, q, out, add(out, (0, -0.015, -0.13)), 0.06, vary(P.mix(coat(q, 0), fur, 0.3), 0.08, rng), 0.5, 6
                )
            for i in range(5):
                z = -0.05 - 0.09 * i
                lock(m, (0, 0.83, z), (0, 0.905, z - 0.05), (0, 0.885, z - 0.17), 0.038, dark, 0.6, 6)
        b.legs(m, 0.058, lambda p, f: P.mix(pale, coat((0, 0.72, 0), 0), smooth((p[1] - 0.16) / 0.3)), pale)
        with m.using(skin=b.skin("Bip001 Pelvis", "Bip001 Tail", "Bip001 Tail1", power=5)):
            path = [
                (0, 0.73, -0.50),
                (0, 0.75, -0.62),
                (0, 0.71, -0.76),
                (0, 0.64, -0.90),
                (0, 0.59, -1.03),
                (0, 0.585, -1.12),
            ]
            m.tube(
                path,
                [0.04, 0.065, 0.088, 0.092, 0.06, 0.004],
                lambda p, f: P.mix(coat(p, f), pale, smooth((-p[2] - 0.86) / 0.12)),
                10,
                80,
            )
        with m.using(skin=b.skin("Bip001 Head")):
            m.ball(
                (0, 0.955, 0.66),
                (0.135, 0.122, 0.135),
                lambda p, f: P.mix(fur, pale, smooth((0.94 - p[1]) / 0.07)),
                10,
                14,
            )
            m.tube(
                [(0, 0.915, 0.72), (0, 0.91, 0.82), (0, 0.905, 0.91), (0, 0.90, 0.945)],
                [0.085, 0.066, 0.05, 0.02],
                lambda p, f: P.mix(pale, fur, smooth((p[1] - 0.925) / 0.03)),
                10,
                80,
            )
            m.tube([(0, 0.868, 0.74), (0, 0.862, 0.83), (0, 0.864, 0.89)], [0.05, 0.04, 0.015], pale, 8, 80)
            m.ball((0, 0.932, 0.945), (0.030, 0.024, 0.022), P.INK, 5, 9)
            for k in (-1, 1):
                eye(m, k * 0.068, 0.975, 0.772, 0.031, P.AMBER, k * 22)
                lock(
                    m,
                    (k * 0.118, 1.028, 0.735),
                    (k * 0.07, 1.030, 0.792),
                    (k * 0.022, 0.992, 0.795),
                    0.015,
                    dark,
                    0.7,
                    6,
                )
                with m.at(k * 0.075, 1.035, 0.63, roll=-k * 14, pitch=-8):
                    m.loft(
                        [
                            circle(0.05, 0.028, 9, y=0),
                            circle(0.046, 0.026, 9, y=0.05),
                            circle(0.024, 0.014, 9, y=0.11),
                            circle(0.002, 0.002, 9, y=0.155),
                        ],
                        dark,
                        75,
                    )
                    m.loft(
                        [
                            circle(0.03, 0.012, 7, y=0.015, centre=(0, 0.020)),
                            circle(0.026, 0.012, 7, y=0.055, centre=(0, 0.017)),
                            circle(0.002, 0.002, 7, y=0.12, centre=(0, 0.006)),
                        ],
                        P.rgb("e0a9a0"),
                        75,
                    )
                for i in range(3):
                    lock(
                        m,
                        (k * 0.10, 0.94 - 0.03 * i, 0.69),
                        (k * 0.165, 0.925 - 0.035 * i, 0.66),
                        (k * 0.20, 0.88 - 0.045 * i, 0.58),
                        0.04,
                        P.mix(fur, pale, 0.35 + 0.25 * i),
                        0.55,
                        6,
                    )
                m.ball((k * 0.03, 0.874, 0.905), (0.008, 0.018, 0.008), (1, 1, 1), 4, 6)
    b.clips()
    return model, [m]


def stag():
    """To ride: cream coat, gold antlers, a saddle."""
    model = Model("mount_stag")
    b = Beast(model, 1.5, 0.78, 0.86, 0.36, (1.22, 0.60), (1.28, 0.72), 0.115, (0.90, -0.50))
    points(model, (0, 1.9, 1.1), (0, 1.25, 0.5), 2.7, 1.6, "Bip001 Head", "Bip001 Spine1")
    for name, bone in (("HP_mount_sit", "Bip001 Spine"), ("HP_mount_run_sit", "Bip001 Spine")):  # the rider's hips
        model.node(name, bone, sub((0, 1.78, 0.0), model.world[bone]))
    m = model.mesh("mount_stag_body")
    m.material = "mount_stag_0"
    coat_c, pale, dark = P.rgb("e8c48e"), P.rgb("fff4dd"), P.rgb("a8703f")

    def coat(p, f):
        return P.mix(P.mix(coat_c, dark, 0.5 * smooth((p[1] - 0.88) / 0.14)), pale, smooth((0.80 - p[1]) / 0.14) * 0.85)

    with m.at(scale=b.size):
        with m.using(skin=b.skin("Bip001 Pelvis", "Bip001 Spine", "Bip001 Spine1", "Bip001 Neck", power=4)):
            m.tube(
                [
                    (0, 0.87, -0.50),
                    (0, 0.86, -0.42),
                    (0, 0.85, -0.28),
                    (0, 0.84, -0.06),
                    (0, 0.83, 0.14),
                    (0, 0.85, 0.30),
                    (0, 0.93, 0.42),
                    (0, 1.05, 0.50),
                    (0, 1.17, 0.56),
                    (0, 1.24, 0.61),
                ],
                [0.05, 0.14, 0.165, 0.16, 0.17, 0.175, 0.14, 0.10, 0.082, 0.065],
                coat,
                14,
                80,
                flat=0.8,
            )
            rng = random.Random(8)
            for i in range(9):  # a ruff down the neck
                y, z = 1.10 - 0.038 * i, 0.585 - 0.014 * i
                for k in (-1, 0, 1):
                    lock(
                        m,
                        (k * 0.045, y, z - 0.03),
                        (k * 0.075, y - 0.05, z + 0.05),
                        (k * 0.05, y - 0.15, z + 0.015),
                        0.035,
                        vary(pale, 0.05, rng),
                        0.6,
                        6,
                    )
            for i, (x, y, z) in enumerate(
                (
                    (0.13, 0.93, -0.33),
                    (0.145, 0.88, -0.25),
                    (0.125, 0.955, -0.22),
                    (0.14, 0.89, -0.40),
                    (0.12, 0.95, -0.42),
                )
            ):
                for k in (-1, 1):
                    m.ball((k * x, y, z), (0.012, 0.017, 0.017), pale, 3, 6)
        with m.using(skin=b.skin("Bip001 Spine", ("Bip001 Spine1", 0.6), power=4)):
            for rx, ry, half, c in ((0.180, 0.188, 0.17, P.GOLD), (0.186, 0.194, 0.15, P.TEAL)):  # cloth
                rings = []
                for z in (-half, -half * 0.4, half * 0.4, half):
                    rings.append(
                        [
                            (rx * math.sin(a) * 0.88, 0.845 + ry * math.cos(a), z - 0.02)
                            for a in [-1.75 + 3.5 * i / 12 for i in range(13)]
                        ]
                    )
                m.loft(rings, c, 80, (False, False), closed=False)
            m.tube(
                [(0, 1.04, -0.15), (0, 1.045, -0.05), (0, 1.035, 0.06), (0, 1.05, 0.12)],
                [0.05, 0.085, 0.078, 0.035],
                P.LEATHER,
                10,
                80,
                flat=1.35,
            )
            m.ball((0, 1.095, 0.12), (0.03, 0.035, 0.025), P.GOLD, 5, 8)
            m.ball((0, 1.085, -0.16), (0.085, 0.045, 0.03), P.shade(P.LEATHER, 0.85), 5, 9)
            for k in (-1, 1):
                m.tube([(k * 0.13, 0.96, 0.03), (k * 0.165, 0.80, 0.04), (k * 0.165, 0.70, 0.045)], 0.010, P.LEATHER, 6)
                m.tube(
                    [
                        (k * 0.165, 0.70 + 0.03 * math.cos(a), 0.045 + 0.032 * math.sin(a))
                        for a in [math.pi * 2 * i / 8 for i in range(9)]
                    ],
                    0.006,
                    P.GOLD,
                    5,
                )
        b.legs(
            m,
            0.047,
            lambda p, f: P.mix(
                P.mix(dark, coat_c, smooth((p[1] - 0.10) / 0.2)), coat((0, 0.86, 0), 0), smooth((p[1] - 0.3) / 0.3)
            ),
            P.TIMBER_DARK,
            False,
        )
        with m.using(skin=b.skin("Bip001 Tail", "Bip001 Tail1", power=5)):
            lock(m, (0, 0.92, -0.46), (0, 0.98, -0.60), (0, 0.82, -0.66), 0.06, pale, 0.7, 8)
        with m.using(skin=b.skin("Bip001 Head")):
            m.ball((0, 1.285, 0.635), (0.078, 0.080, 0.092), coat_c, 10, 14)
            m.tube(
                [(0, 1.275, 0.68), (0, 1.25, 0.77), (0, 1.232, 0.845), (0, 1.228, 0.875)],
                [0.066, 0.052, 0.043, 0.018],
                lambda p, f: P.mix(coat_c, pale, smooth((p[2] - 0.74) / 0.08)),
                10,
                80,
            )
            m.ball((0, 1.248, 0.872), (0.024, 0.018, 0.014), P.TIMBER_DARK, 5, 8)
            for k in (-1, 1):
                eye(m, k * 0.062, 1.298, 0.69, 0.024, P.rgb("6b4630"), k * 42)
                with m.at(k * 0.065, 1.325, 0.60, roll=-k * 62, pitch=-10):
                    m.loft(
                        [
                            circle(0.014, 0.012, 8, y=0),
                            circle(0.033, 0.016, 8, y=0.05),
                            circle(0.024, 0.012, 8, y=0.095),
                            circle(0.002, 0.002, 8, y=0.135),
                        ],
                        coat_c,
                        75,
                    )
                main = [
                    (k * 0.032, 1.35, 0.60),
                    (k * 0.07, 1.43, 0.56),
                    (k * 0.17, 1.52, 0.52),
                    (k * 0.21, 1.63, 0.53),
                    (k * 0.18, 1.74, 0.58),
                ]
                m.tube(main, [0.017, 0.016, 0.014, 0.011, 0.002], P.GOLD, 7)
                for i, d in (
                    (1, (0.02, 0.08, 0.09)),
                    (2, (0.09, 0.09, 0.02)),
                    (2, (-0.02, 0.12, 0.05)),
                    (3, (0.08, 0.09, 0.0)),
                ):
                    a = main[i]
                    m.tube(
                        [a, add(a, (k * d[0] * 0.5, d[1] * 0.4, d[2] * 0.7)), add(a, (k * d[0], d[1], d[2]))],
                        [0.012, 0.009, 0.001],
                        P.GOLD,
                        6,
                    )
                m.tube(
                    [
                        (k * 0.055, 1.245, 0.80),
                        (k * 0.075, 1.265, 0.66),
                        (k * 0.085, 1.16, 0.50),
                        (k * 0.10, 1.06, 0.30),
                    ],
                    0.007,
                    P.WINE,
                    5,
                )
            m.tube(
                [
                    (0.056 * math.cos(a), 1.245 + 0.055 * math.sin(a), 0.795)
                    for a in [2 * math.pi * i / 10 for i in range(11)]
                ],
                0.008,
                P.WINE,
                5,
            )
            with m.at(0, 1.333, 0.722, pitch=-40):
                m.ball((0, 0, 0), (0.018, 0.026, 0.012), P.TEAL, 5, 8)
    b.clips(1.15, True)
    return model, [m]


def stone(m, centre, radii, colour, seed, moss=0.0, planes=10):
    """A boulder with flat faces; moss grows on top."""

    def shape(p):
        for k in range(planes):
            a = k * 2.4 + seed
            n = unit((math.cos(a), (-0.9, -0.25, 0.35, 0.95)[k % 4], math.sin(a)))
            d = sum(u * v for u, v in zip(p, n)) - 0.76
            if d > 0:
                p = tuple(u - v * d for u, v in zip(p, n))
        return p

    top = centre[1] + radii[1] * 0.45
    m.ball(
        centre,
        radii,
        lambda p, f: P.mix(colour, P.LEAF, moss * smooth((p[1] - top) / (radii[1] * 0.3))),
        8,
        11,
        0.05,
        seed,
        26,
        shape,
    )


def golem():
    model = Model("golem")
    size = 1.75
    b = Biped(
        model,
        size,
        0.34,
        0.15,
        (0.26, 0.26, 0.2),
        62,
        {
            "chest": 1.0,
            "neck": 1.17,
            "head": 1.2,
            "top": 1.5,
            "shoulder": 1.10,
            "hip": 0.60,
            "knee": 0.33,
            "pelvis": 0.66,
        },
    )
    points(model, (0, 2.25, 0.4), (0, 1.7, 0.6), 3.1, 1.7, "Bip001 Head", "Bip001 Spine1")
    body, core = model.mesh("golem_body"), model.mesh("golem_core")
    body.material = "golem_0"
    core.material = "golem_core_0"
    rng = random.Random(2)
    p = {n: mul(q, 1 / size) for n, q in b.place.items()}
    rock = P.rgb("a99c92")
    light = P.rgb("ffd070")
    with body.at(scale=size), core.at(scale=size):

        def on(bone, mesh=body):
            return mesh.using(skin=b.skeleton.skin(bone))

        with on("Bip001 Spine1"):
            stone(body, (0, 1.03, -0.02), (0.36, 0.27, 0.25), vary(rock, 0.05, rng), 3, 0.8, 14)
            for k in (-1, 1):
                stone(body, (k * 0.2, 1.20, -0.10), (0.16, 0.11, 0.14), vary(rock, 0.07, rng), 5 + k, 0.9)
                stone(body, (k * 0.145, 0.97, 0.17), (0.13, 0.13, 0.09), vary(P.shade(rock, 1.06), 0.05, rng), 9 + k)
            for i, (x, y, z, l, r) in enumerate(
                (
                    (0.12, 1.25, -0.2, 0.28, 0.05),
                    (-0.05, 1.22, -0.24, 0.36, 0.055),
                    (-0.2, 1.18, -0.18, 0.2, 0.04),
                    (0.24, 1.15, -0.2, 0.17, 0.035),
                )
            ):
                with core.at(x, y, z, pitch=-28, roll=(-x) * 70), on("Bip001 Spine1", core):
                    core.loft(
                        [circle(q, q, 6, y=l * t) for q, t in ((r * 0.8, 0), (r, 0.55), (0.003, 1))],
                        lambda q, f, l=l: P.mix(P.CORAL, light, smooth(q[1] / l)),
                        20,
                    )
        with on("Bip001 Spine1", core):
            core.loft(
                [
                    circle(r, r * 0.8, 6, y=y, centre=(0, 0.235))
                    for r, y in ((0.004, 0.93), (0.058, 1.005), (0.058, 1.04), (0.004, 1.115))
                ],
                lambda q, f: P.mix(P.CORAL, light, smooth((q[1] - 0.93) / 0.16)),
                20,
            )
        with on("Bip001 Spine"):
            stone(body, (0, 0.80, 0), (0.21, 0.12, 0.16), vary(P.shade(rock, 0.9), 0.05, rng), 21)
        with on("Bip001 Pelvis"):
            stone(body, (0, 0.64, 0), (0.25, 0.12, 0.18), vary(rock, 0.05, rng), 23)
            for k in (-1, 0, 1):
                body.plate(
                    (k * 0.115, 0.50, 0.16), (0.10, 0.2 if k == 0 else 0.15, 0.03), P.mix(P.WINE, P.CORAL, 0.2), 0.01
                )
        with on("Bip001 Head"):
            stone(body, (0, 1.32, 0.11), (0.155, 0.135, 0.145), vary(P.shade(rock, 1.05), 0.03, rng), 31, 0.5)
            stone(body, (0, 1.222, 0.165), (0.115, 0.058, 0.10), vary(rock, 0.04, rng), 33)
            stone(body, (0, 1.375, 0.205), (0.135, 0.035, 0.06), vary(P.shade(rock, 0.88), 0.04, rng), 35)
        with on("Bip001 Head", core):
            for k in (-1, 1):
                core.ball((k * 0.058, 1.315, 0.238), (0.027, 0.020, 0.018), light, 5, 9)
        for side, k in (("L", 1), ("R", -1)):
            n = "Bip001 %s " % side
            a, c, h = p[n + "UpperArm"], p[n + "Forearm"], p[n + "Hand"]
            d = b.arm[side]
            with on(n + "UpperArm"):
                stone(body, add(a, (k * 0.03, 0.035, 0)), (0.165, 0.15, 0.16), vary(rock, 0.06, rng), 41 + k, 0.9)
                stone(body, lerp(a, c, 0.7), (0.098, 0.11, 0.10), vary(P.shade(rock, 0.9), 0.05, rng), 44 + k)
            with on(n + "Forearm"):
                stone(body, lerp(c, h, 0.55), (0.142, 0.175, 0.145), vary(rock, 0.06, rng), 47 + k, 0.3)
            with core.at(*lerp(c, h, 0.02)), on(n + "Forearm", core):
                core.ball((0, 0, 0), (0.07, 0.05, 0.07), P.mix(P.CORAL, light, 0.45), 5, 9)
            with on(n + "Hand"):
                stone(body, add(h, mul(d, 0.10)), (0.125, 0.115, 0.125), vary(P.shade(rock, 1.05), 0.05, rng), 51 + k)
                for i in range(3):
                    q = add(h, add(mul(d, 0.195), (0, 0, 0.075 - 0.07 * i)))
                    stone(body, q, (0.045, 0.06, 0.04), vary(rock, 0.06, rng), 55 + i)
                stone(
                    body,
                    add(h, add(mul(d, 0.10), (-k * 0.05, 0, 0.115))),
                    (0.045, 0.055, 0.045),
                    vary(rock, 0.06, rng),
                    59,
                )
            t, q, f = p[n + "Thigh"], p[n + "Calf"], p[n + "Foot"]
            with on(n + "Thigh"):
                stone(body, lerp(t, q, 0.45), (0.115, 0.15, 0.125), vary(P.shade(rock, 0.92), 0.05, rng), 61 + k)
            with on(n + "Calf"):
                stone(body, lerp(q, f, 0.5), (0.125, 0.155, 0.135), vary(rock, 0.05, rng), 65 + k, 0.2)
            with on(n + "Foot"):
                stone(body, (f[0], 0.065, 0.045), (0.14, 0.075, 0.185), vary(P.shade(rock, 1.04), 0.05, rng), 69 + k)
    table_clips(b, "golem")
    return model, [body, core]


def write(folder):
    os.makedirs(folder, exist_ok=True)
    for name in ("slime", "wolf", "mount_stag", "golem"):
        MATERIALS[name + "_0"] = Material("textures/brush.png", rough=0.3 if name == "slime" else 0.9)
    MATERIALS["golem_core_0"] = Material(glow=((1, 0.65, 0.35), 3))
    MATERIALS["ember_slime_0"] = MATERIALS["horde_slime_0"] = MATERIALS["slime_0"]
    for build in (slime, wolf, stag, golem, horde_slime, ember_slime):
        model, meshes = build()
        for mesh in meshes:
            if "core" not in mesh.name:
                mesh.bake(None, 8, 0.7, True)
        place = "../visitors" if model.name == "ember_slime" else ""
        model.write(os.path.join(folder, place, model.name + ".glb"))


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "creatures"))
