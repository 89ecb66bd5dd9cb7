"""Painted views of the land around the town: the splash picture and the login backgrounds.

The towns and figures in them are the game's own models, drawn by look.py, so the models have to be there first.
"""
import math
import os
import random

import drawing
import look
import modelling as m
import palette as P
from drawing import Canvas, circle, linear, moved, radial
from interface import logo

HERE = os.path.dirname(os.path.abspath(__file__))
MODELS = os.path.join(HERE, "..", "models")
HAZE = P.rgb("fbdcae")


def sky(c, horizon, sun_x, sun_y, seed):
    """A late afternoon: blue above, gold at the horizon, clouds lit from the sun's side."""
    w, h = c.width, c.height
    ramp = drawing._ramp(
        [
            (0, P.rgb("4f93b8")),
            (0.30, P.rgb("86bfca")),
            (0.58, P.rgb("cfdcc0")),
            (0.80, P.rgb("fbdc9f")),
            (1.0, P.rgb("ffc98a")),
        ]
    )
    field = drawing.clouds(w, h, max(3, round(w / 260)), 6, seed, 6, 0.52)
    soft = drawing.clouds(w, h, max(3, round(w / 260)), 6, seed, 3, 0.52)
    light, shadow = P.rgb("fff6e0"), P.rgb("c98f9a")
    for y in range(min(h, int(horizon) + 40)):
        t = y / horizon
        base = ramp[min(256, int(t * 256))]
        floor = 0.56 - 0.05 * math.sin(t * 5) + 0.10 * max(0, 0.3 - t)
        up = max(0, y - 9) * w
        for x in range(w):
            i = y * w + x
            r, g, b = base[:3]
            d = math.hypot(x - sun_x, (y - sun_y) * 1.15) / 520
            if d < 1:
                k = (1 - d) ** 2.2 * 0.85
                r, g, b = r + (1 - r) * k, g + (0.93 - g) * k, b + (0.70 - b) * k
            n = (field[i] - floor) * 5.2
            if n > 0:
                n = 1 if n > 1 else n * n * (3 - 2 * n)
                lit = (
                    0.50 + (soft[i] - soft[up + x + (6 if x < w - 6 and sun_x > x else 0)]) * 9 + (0.7 - field[i]) * 1.2
                )
                lit = 0 if lit < 0 else 1 if lit > 1 else lit
                n *= 0.82
                r += (shadow[0] + (light[0] - shadow[0]) * lit - r) * n
                g += (shadow[1] + (light[1] - shadow[1]) * lit - g) * n
                b += (shadow[2] + (light[2] - shadow[2]) * lit - b) * n
            c.r[i], c.g[i], c.b[i] = r, g, b
    c.fill(
        circle(sun_x, sun_y, 190),
        radial(
            (sun_x, sun_y),
            190,
            (0, (1, 0.96, 0.78, 0.9)),
            (0.16, (1, 0.95, 0.75, 0.55)),
            (0.5, (1, 0.9, 0.62, 0.16)),
            (1, (1, 0.85, 0.55, 0)),
        ),
    )
    c.fill(circle(sun_x, sun_y, 27), P.rgb("fffbe8"), blur=3)


def puffs(c, x, y, size, seed, light=P.rgb("fffaf0"), shade=P.rgb("e3a79c")):
    """A heap of round cloud, flat below."""
    rng = random.Random(seed)
    heap = []
    for i in range(26):
        u = rng.uniform(-1, 1)
        top = (1 - u * u) ** 0.8
        v = rng.uniform(0, 1) * top
        heap.append((v, u, size * (0.30 - 0.13 * abs(u) - 0.10 * v)))
    for v, u, r in sorted(heap, reverse=True):
        px, py = x + u * size, y - v * size * 0.62
        r = max(r, size * 0.07)
        c.fill(
            circle(px, py, r),
            linear(
                (px - r * 0.3, py - r),
                (px + r * 0.2, py + r),
                (0, light),
                (0.45, P.mix(light, shade, 0.35)),
                (1, (*P.mix(shade, HAZE, 0.5), 0.55)),
            ),
            opacity=0.93,
            blur=2,
        )
    c.fill(circle(x, y + size * 0.10, size * 1.15, size * 0.13), (*HAZE, 0.75), blur=size * 0.09)


def mountain(c, x, top, foot, half, lit, dark, seed, snow=0.0):
    rng = random.Random(seed)

    def side(k):
        points = []
        for i in range(9):
            t = i / 8
            points.append(
                (
                    x + k * half * t**0.92 + (rng.uniform(-1, 1) * half * 0.045 if 0 < i < 8 else 0),
                    top + (foot - top) * t**1.08,
                )
            )
        return points

    left, right = side(-1), side(1)
    ridge = [(x, top)]
    for i in range(1, 9):
        t = i / 8
        ridge.append((x + half * (0.16 * (1 if i % 2 else -1) * t**0.6 + 0.12 * t), top + (foot - top) * t))
    haze = (*HAZE, 1)
    c.fill([left[::-1] + right[1:]], linear((0, top), (0, foot), lit, P.mix(lit, haze[:3], 0.75)))
    c.fill([ridge + right[:0:-1]], linear((0, top), (0, foot), dark, P.mix(dark, haze[:3], 0.78)))
    for i in range(1, 6):  # spurs on the lit side
        t = i / 7
        a = ridge[i]
        l = half * (0.25 + 0.3 * t)
        c.fill(
            [
                [
                    a,
                    (a[0] - l * 0.35, a[1] + l * 0.30),
                    (a[0] - l * 0.85, a[1] + l * 0.95),
                    (a[0] - l * 0.2, a[1] + l * 0.7),
                ]
            ],
            P.mix(dark, HAZE, t * 0.7),
            0.35,
        )
    if snow:
        s = (foot - top) * snow
        zig_l, zig_r = [], []
        for i in range(6):
            t = i / 5
            y = top + s * (0.85 + (0.35 if i % 2 else 0))
            zig_l.append((x - half * snow * 0.95 * (1 - t), y * 1.0 if 0 < i < 5 else top + s * 0.9))
            zig_r.append((x + half * snow * 0.95 * t, y if 0 < i < 5 else top + s * 0.9))
        c.fill([[(x, top)] + zig_r[::-1] + zig_l[::-1]], P.rgb("fff6ea"), inside=[left[::-1] + right[1:]])
        c.fill([ridge[:3] + [(x + half * snow, top + s)]], P.rgb("c9b4cc"), 0.55, inside=[left[::-1] + right[1:]])


def hill(c, points, colours, seed, trees=0, size=9, flowers=0):
    """points are the crest; below it grass in colours, on it small trees."""
    rng = random.Random(seed)
    crest = []
    for (x0, y0), (x1, y1) in zip(points, points[1:]):
        for i in range(24):
            t = i / 24
            k = t * t * (3 - 2 * t)
            crest.append((x0 + (x1 - x0) * t, y0 + (y1 - y0) * k))
    crest.append(points[-1])
    top = min(y for _, y in crest)
    shape = [crest + [(points[-1][0], c.height), (points[0][0], c.height)]]
    for _ in range(trees):
        x, y = rng.choice(crest)
        tree(c, x + rng.uniform(-12, 12), y + rng.uniform(0, 6), size * rng.uniform(0.7, 1.35), colours, rng)
    c.fill(shape, linear((0, top), (0, min(c.height, top + 190)), *colours))
    body = c.mask(shape)
    for _ in range(26):  # broad strokes of light and shade along the slope
        x, y = rng.choice(crest)
        l = rng.uniform(60, 220)
        d = rng.uniform(8, 150)
        colour = P.mix(colours[0], P.AMBER, 0.5) if rng.random() < 0.55 else P.mix(colours[1], P.INK, 0.25)
        c.fill(circle(x, y + d, l, rng.uniform(3, 10), rng.uniform(-6, 6)), colour, 0.16, blur=6, inside=body)
    for _ in range(trees // 2):
        x, y = rng.choice(crest)
        d = rng.uniform(10, 90)
        tree(c, x, y + d, size * rng.uniform(0.9, 1.5) * (1 + d / 150), colours, rng)
    return crest


def tree(c, x, y, s, colours, rng):
    dark = P.mix(colours[1], P.TEAL, 0.35)
    dark = P.mix(dark, P.INK, 0.18)
    light = P.mix(colours[0], P.AMBER, 0.25)
    c.fill(circle(x + s * 0.7, y, s * 1.1, s * 0.25), P.INK, 0.22, blur=2)
    if rng.random() < 0.55:
        for i in range(3):
            yy, r = y - s * (0.35 + 0.75 * i), s * (0.8 - 0.2 * i)
            c.fill([[(x, yy - s * 1.3), (x + r, yy), (x - r, yy)]], linear((x - r, 0), (x + r, 0), light, dark))
    else:
        if rng.random() < 0.3:
            dark, light = P.mix(P.ROOF_ORANGE, dark, 0.3), P.mix(P.AMBER, light, 0.2)
        for dx, dy, r in ((-0.55, 0.75, 0.62), (0.5, 0.7, 0.66), (0, 1.25, 0.8)):
            px, py, r = x + dx * s, y - dy * s, r * s
            c.fill(circle(px, py, r), linear((px - r, py - r), (px + r * 0.7, py + r), light, dark))


def models(width, height, placements, eye, at, fov, sun=(-0.75, 0.55, -0.35), fog=None):
    """Draws placed models on a clear canvas. A clip may bring gear: (clip, {hang point: (model, pitch)})."""
    view = look.View(width * 2, height * 2)
    view.sun = m.unit(sun)
    view.lights = ((0.92, 0.70, 0.44), (0.52, 0.52, 0.62), (0.46, 0.36, 0.38))
    view.haze = HAZE
    known = {}
    for name, (x, y, z), yaw, size, clip, time in placements:
        clip, gear = clip if isinstance(clip, tuple) else (clip, {})
        key = name, clip, time
        if key not in known:
            glb = look.Glb(os.path.join(MODELS, name + ".glb"))
            known[key] = look.triangles(glb, clip, time)
            for point, (thing, thing_turn) in gear.items():
                known[key] = known[key] + look.attached(
                    look.triangles(look.Glb(os.path.join(MODELS, "gear", thing + ".glb"))),
                    m.product(look.node_matrix(glb, point, clip, time), m.rotation(thing_turn, 0, 0)),
                )
        c, s = math.cos(math.radians(yaw)), math.sin(math.radians(yaw))

        def place(q, n, c=c, s=s, x=x, y=y, z=z, size=size):
            return ((q[0] * c + q[2] * s) * size + x, q[1] * size + y, (q[2] * c - q[0] * s) * size + z), (
                n[0] * c + n[2] * s,
                n[1],
                n[2] * c - n[0] * s,
            )

        view.draw(known[key], eye, at, fov, place=place, fog=fog)
    return view.canvas()


def town(width, height):
    """The town on its hill: houses in rows, the castle on top."""
    rng, result = random.Random(6), []

    def ground(x, z):
        return 15 * math.exp(-(x * x + (z - 10) ** 2) / 900.0)

    result.append(("town/castle", (2, ground(2, 12) - 1.0, 14), 180 + 12, 1.0, None, 0))
    for z, count, spread in ((4, 6, 44), (-6, 7, 56), (-16, 7, 64)):
        for i in range(count):
            x = spread * (i / (count - 1) - 0.5) + rng.uniform(-1.5, 1.5)
            if z == -16 and abs(x) < 7:
                continue
            name = ("house_tall", "house_wide", "house_tower")[(i * 2 + int(abs(z))) % 3]
            zz = z + rng.uniform(-1.2, 1.2) + abs(x) * 0.14
            result.append(
                ("town/" + name, (x, ground(x, zz) - 0.6, zz), 180 + rng.uniform(-24, 24) + x * 0.5, 1.0, None, 0)
            )
    result.append(("town/gate", (0, ground(0, -18) - 0.3, -18), 180, 1.15, None, 0))
    for i in range(46):
        x, z = rng.uniform(-42, 42), rng.uniform(-22, 12)
        if abs(x) < 5 and z < -14:
            continue
        name = rng.choice(("tree_round", "tree_autumn", "tree_pine", "bush"))
        result.append(("town/" + name, (x, ground(x, z) - 0.4, z), rng.uniform(0, 360), rng.uniform(1.0, 1.6), None, 0))
    return models(width, height, result, (-10, 17, -118), (0, 13.5, 0), 26, fog=(95, 420))


def land(w, h, town_x, sun_x, seed=3, scale=1.0):
    """Everything but the foreground."""
    c = Canvas(w, h, HAZE)
    horizon = h * 0.60
    sky(c, horizon, sun_x, horizon - 120 * scale, seed)
    rng = random.Random(seed)
    for i in range(round(w / 330)):
        puffs(c, (i + rng.uniform(0.2, 0.8)) * 330, horizon - rng.uniform(30, 95), rng.uniform(70, 150), seed * 10 + i)
    n = round(w / 190)
    for row, (lit, dark, height, snow) in enumerate(
        ((P.rgb("d9b7bd"), P.rgb("a993b5"), 210, 0.30), (P.rgb("c2aeb0"), P.rgb("8290ae"), 140, 0.0))
    ):
        for i in range(n + 1):
            x = (i + 0.5 * row + rng.uniform(-0.3, 0.3)) * w / n
            t = height * rng.uniform(0.55, 1.05) * (0.72 + 0.5 * min(1, abs(x - sun_x) / 420))
            mountain(
                c, x, horizon - t, horizon + 24, t * rng.uniform(0.95, 1.3), lit, dark, seed * 100 + row * 20 + i, snow
            )
    c.fill(
        [[(0, horizon - 30), (w, horizon - 30), (w, h), (0, h)]],
        linear((0, horizon - 30), (0, horizon + 26), (*HAZE, 0), (*HAZE, 0.9)),
    )

    def wavy(y, a, seed_, step=190):
        r = random.Random(seed_)
        return [(x, y + r.uniform(-a, a)) for x in range(-step, w + 2 * step, step)]

    hill(c, wavy(horizon + 6, 14, seed + 1), (P.rgb("c9c98a"), P.rgb("93ad7c")), seed + 1, w // 22, 6)
    # the lake, with the sun's path on it
    lake = horizon + 40
    c.fill(
        [[(0, lake), (w, lake), (w, lake + 100), (0, lake + 100)]],
        linear((0, lake), (0, lake + 90), P.rgb("fbe0ae"), P.rgb("a9cfc4"), P.rgb("5f9fa8")),
    )
    for _ in range(w // 4):
        x, y = rng.uniform(0, w), lake + 4 + 90 * rng.random() ** 1.5
        near = abs(x - sun_x) < 60 + (y - lake) * 1.2
        c.fill(
            circle(x, y, rng.uniform(8, 40) * (0.6 + (y - lake) / 60), 0.8 + (y - lake) / 70),
            P.rgb("fff6d8") if near or rng.random() < 0.4 else P.rgb("4f8f98"),
            0.75 if near else 0.22,
        )
    # the town on its own hill
    hill(
        c,
        [
            (town_x - 800, h * 0.85),
            (town_x - 480, h * 0.735),
            (town_x - 230, h * 0.66),
            (town_x + 230, h * 0.66),
            (town_x + 480, h * 0.735),
            (town_x + 800, h * 0.85),
        ],
        (P.rgb("b9c069"), P.rgb("7d9f55")),
        seed + 5,
        0,
    )
    tw, th = round(940 * scale), round(480 * scale)
    houses = town(tw, th)
    c.paste(houses, round(town_x - tw / 2), round(h * 0.785 - th * 0.735))
    hill(c, wavy(h * 0.845, 16, seed + 8, 230), (P.rgb("a9b85a"), P.rgb("648a48")), seed + 7, w // 60, 15)
    # a road to the gate
    y0 = h * 0.748
    bent = [
        (town_x + 15 * scale + 120 * t * math.sin(t * 5.2), y0 + (h * 1.03 - y0) * t)
        for t in [i / 40 for i in range(41)]
    ]
    c.line(bent, 92, P.rgb("8a7a4a"), lambda t: 0.22 + 0.8 * t * t, opacity=0.45)
    c.line(bent, 82, linear((0, y0), (0, h), P.rgb("f3d9a4"), P.rgb("d9b27c")), lambda t: 0.22 + 0.8 * t * t)
    return c


def meadow(c, seed, gap=None):
    """The near grass with flowers, darker towards the viewer; gap is the middle of an opening for the road."""
    w, h = c.width, c.height
    rng = random.Random(seed)
    points = [
        (x, h - 62 - 46 * abs((x - w / 2) / (w / 2)) ** 1.5 + rng.uniform(-8, 8)) for x in range(-100, w + 260, 130)
    ]
    crest = hill(c, points, (P.rgb("8fa64c"), P.rgb("3f6440")), seed, 0)
    for _ in range(w * 2):
        x, y = rng.choice(crest)
        x += rng.uniform(-4, 4)
        d = rng.random() ** 1.3
        y += d * 95
        s = 9 + 15 * d
        lean = rng.uniform(-7, 7)
        colour = P.mix(
            P.mix(P.rgb("b5c45a"), P.AMBER, rng.uniform(0, 0.35)),
            P.rgb("2f5238"),
            min(1, d * 0.9 + rng.uniform(0, 0.25)),
        )
        c.fill(
            [
                [
                    (x - 1.6, y),
                    (x + lean * 0.4, y - s * 0.6),
                    (x + lean, y - s),
                    (x + lean * 0.4 + 1.4, y - s * 0.55),
                    (x + 1.8, y),
                ]
            ],
            colour,
        )
    for _ in range(w // 14):
        x, y = rng.choice(crest)
        x += rng.uniform(-6, 6)
        y += rng.uniform(-6, 80)
        colour = rng.choice((P.CORAL, P.AMBER, P.CREAM, P.CREAM, P.VIOLET))
        r = rng.uniform(2.4, 4.6)
        for k in range(5):
            a = 2 * math.pi * k / 5 + x
            c.fill(circle(x + r * math.cos(a), y + r * 0.7 * math.sin(a), r * 0.72, steps=8), colour)
        c.fill(circle(x, y, r * 0.5, steps=8), P.GOLD)


def motes(c, seed, count):
    """Lights that drift in the air."""
    rng = random.Random(seed)
    for _ in range(count):
        x, y, r = rng.uniform(0, c.width), c.height * rng.uniform(0.35, 0.98), rng.uniform(1.2, 3.2)
        c.fill(circle(x, y, r * 4), radial((x, y), r * 4, (*P.AMBER, 0.5), (*P.AMBER, 0.0)))
        c.fill(circle(x, y, r * 0.8, steps=8), P.rgb("fffbe0"))


def frame_trees(c, seed):
    """Branches that hang into the picture from both upper corners."""
    rng = random.Random(seed)
    for k in (0, 1):
        for i in range(46):
            a, d = rng.uniform(0, 1.45), 210 * rng.random() ** 0.8
            x, y = d * math.cos(a) * 1.5, d * math.sin(a) * 0.62
            x = c.width - x if k else x
            s = rng.uniform(16, 34)
            leaf = moved(
                drawing.path("M 0 0 C 0.3 -0.5 0.9 -0.5 1.3 0 C 0.9 0.4 0.3 0.4 0 0 Z", s),
                x,
                y,
                turn=rng.uniform(0, 360),
            )
            c.fill(leaf, P.mix(P.rgb("35553c"), P.rgb("a3a24a"), rng.random() ** 2 * 0.8 + 0.15 * (d / 210)))


def friends(c):
    """The heroes on the left, two creatures on the right; the meadow's grass will cover their feet."""
    h = c.height
    sun = (0.75, 0.55, -0.5)
    heroes = models(
        460,
        430,
        [
            ("people/1_101", (0.42, 0, 0), 168, 1, ("idle_p", {"HP_hand_left_item1": ("sword", 0)}), 1.0),
            ("people/1_102", (-0.48, 0, 0.25), 196, 1, ("idle", {"HP_hand_right_item1": ("staff", -62)}), 0.5),
        ],
        (0, 1.15, -6.2),
        (0, 1.0, 0),
        22,
        sun,
    )
    c.paste(heroes, 0, h - 436)
    beasts = models(
        430,
        300,
        [
            ("creatures/wolf", (0.42, 0.04, 0.5), 208, 1.1, "idle", 0.4),
            ("creatures/slime", (-0.85, 0.16, -0.5), 165, 0.85, "idle", 0.4),
        ],
        (0, 1.0, -7),
        (0, 0.80, 0),
        18,
        sun,
    )
    c.paste(beasts, c.width - 430, h - 320)


def portraits(folder):
    os.makedirs(folder, exist_ok=True)
    for name, model, clip, yaw, eye, height, fov, colours in (
        ("wanderer", "people/1_101", "idle", 162, (0, 1.38, -2.2), 1.32, 19, ("f7cf8a", "c8704a")),
        ("star_mage", "people/1_102", "idle", 198, (0, 1.50, -2.5), 1.42, 21, ("d8b4e4", "6a4f96")),
        ("slime", "creatures/slime", "idle", 165, (0, 0.7, -3), 0.42, 22, ("d9efa8", "5f9a5a")),
        ("tide", "creatures/horde_slime", "idle", 165, (0, 0.7, -3), 0.42, 22, ("ecd4f4", "7a5aa0")),
        ("wolf", "creatures/wolf", "idle", 150, (0.45, 1.45, -2.8), 1.12, 21, ("c6dcec", "5a78a0")),
        ("golem", "creatures/golem", "idle", 165, (0, 2.4, -6.2), 2.15, 21, ("f2c0a0", "8f4a4a")),
        ("stag", "creatures/mount_stag", "idle", 145, (0.8, 2.3, -4.6), 2.08, 21, ("cdebd8", "4a8f8a")),
    ):
        c = Canvas(256, 256)
        a, b = (P.rgb(v) for v in colours)
        c.fill(circle(128, 130, 124), P.INK, 0.4, blur=4)
        c.fill(circle(128, 128, 123), P.rgb("4a2f2c"))
        c.fill(circle(128, 128, 120), linear((0, 8), (0, 248), P.AMBER, P.GOLD_DARK))
        c.fill(circle(128, 128, 112), P.rgb("4a2f2c"))
        inner = circle(128, 128, 109)
        c.fill(inner, radial((128, 96), 150, a, b))
        for k in range(10):
            c.fill(
                moved([[(118, 120), (138, 120), (164, -40), (92, -40)]], turn=36 * k, about=(128, 120)),
                (1, 1, 1),
                0.09,
                inside=inner,
            )
        x = {"wolf": 0.36, "stag": 0.62}.get(name, 0)
        figure = models(
            256,
            256,
            [(model, (0, 0, 0), yaw, 1, clip, 0.3)],
            (eye[0], eye[1], eye[2]),
            (x, height, 0 if not x else -0.45),
            fov,
            (0.6, 0.7, -0.7),
        )
        window = c.mask(inner)
        for j in range(256):  # the figure stays inside the ring
            row = window[4][j - window[1]] if 0 <= j - window[1] < window[3] else []
            for i in range(256):
                k = row[i - window[0]] if 0 <= i - window[0] < len(row) else 0.0
                q = j * 256 + i
                for channel in "rgba":
                    getattr(figure, channel)[q] *= k
        c.paste(figure, 0, 0)
        c.fill(drawing.ring(128, 128, 109, 101), P.INK, 0.28, blur=6, inside=inner)
        c.png(os.path.join(folder, name + ".png"))


def write(folder):
    os.makedirs(folder, exist_ok=True)
    wide = land(2668, 750, 1334, 1790, 4)
    meadow(wide, 12)
    frame_trees(wide, 2)
    motes(wide, 3, 90)
    wide.png(os.path.join(folder, "login_wide.png"))
    wide.part(667, 0, 1334, 750).png(os.path.join(folder, "login.png"))
    c = land(1334, 750, 760, 1010, 7)
    friends(c)
    meadow(c, 21)
    frame_trees(c, 5)
    motes(c, 8, 60)
    c.paste(logo(), 307, 18)
    c.jpeg(os.path.join(folder, "sp_an.jpg"), 86)
    c.png(os.path.join(folder, "splash.png"))


if __name__ == "__main__":
    portraits(os.path.join(HERE, "..", "icons", "portraits"))
    write(os.path.join(HERE, "..", "pictures"))
