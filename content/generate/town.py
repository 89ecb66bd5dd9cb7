"""The pieces of the town square. Each function builds one model; the file's end writes them all."""
import math
import os
import random

import palette as P
from modelling import Model, circle, smooth, vary


def lantern(mesh, x, y, z, size=1.0):
    """A little lamp with its foot at the point."""
    with mesh.at(x, y, z, scale=size):
        mesh.lathe([(0.05, 0), (0.11, 0.03), (0.11, 0.06)], P.IRON, 6)
        with mesh.using("glow"):
            mesh.lathe([(0.085, 0.06), (0.13, 0.30)], P.GLOW, 6, caps=(False, False))
        for i in range(6):
            a = math.pi * i / 3
            mesh.beam(
                (0.09 * math.cos(a), 0.05, 0.09 * math.sin(a)),
                (0.14 * math.cos(a), 0.31, 0.14 * math.sin(a)),
                0.018,
                0.018,
                P.IRON,
                0,
            )
        mesh.lathe([(0.17, 0.30), (0.17, 0.33), (0.09, 0.42), (0.03, 0.46), (0.035, 0.50), (0.0, 0.54)], P.IRON, 6)


def roof(mesh, width, length, rise, colour, rng, overhang=0.45, tile=0.55, ends=P.TIMBER, sag=0.15):
    """A tiled gable roof over a rectangle: slopes to -x and +x, ridge along z, foot of the slopes at y = 0."""
    half = width / 2 + overhang
    run = [i / 24 for i in range(25)]

    def curve(t):  # t from the eaves to the ridge; the slope flares out at the eaves
        return rise * half * 2 / width * (t - sag * math.sin(math.pi * t) * (1 - 0.4 * t))

    foot = curve((overhang - 0.12) / half) - 0.07  # clears the top of the wall

    def line(t):
        return half * (1 - t), curve(t) - foot

    slope = sum(math.dist(line(a), line(b)) for a, b in zip(run, run[1:]))
    rows = max(3, round(slope / (tile * 0.84)))
    count = max(3, round((length + 2 * overhang) / tile))
    w = (length + 2 * overhang) / count
    z0 = -length / 2 - overhang
    for side in (-1, 1):
        for row in range(rows):
            (x0, y0), (x1, y1) = line(row / rows), line(min(1, (row + 1.25) / rows))
            tx, ty = x1 - x0, y1 - y0
            l = math.hypot(tx, ty)
            nx, ny = -ty / l, tx / l
            if ny < 0:
                nx, ny = -nx, -ny
            lift = 0.075
            for i in range(count + (row % 2)):
                a = z0 + (i - 0.5 * (row % 2)) * w
                b = min(a + w, z0 + (length + 2 * overhang))
                a = max(a, z0)
                tone = vary(colour, 0.10, rng)
                up = lift * rng.uniform(0.8, 1.25)
                bx, by = x0 + nx * up, y0 + ny * up
                k = min(0.16, (b - a) * 0.3)  # rounded lower corners
                cx, cy = bx + tx * 0.14, by + ty * 0.14
                top = [
                    (bx, by, a + k),
                    (bx, by, b - k),
                    (cx, cy, b - 0.012),
                    (x1, y1, b - 0.012),
                    (x1, y1, a + 0.012),
                    (cx, cy, a + 0.012),
                ]
                under = [(x0, y0, a), (x0, y0, b)]
                points = [(side * x, y, z) for x, y, z in top + under]
                faces = [[0, 1, 2, 3, 4, 5], [0, 6, 7, 1]]
                if side > 0:
                    faces = [f[::-1] for f in faces]
                light, dark = P.mix(tone, (1, 1, 0.9), 0.06), P.shade(tone, 0.72)
                mesh.shell(points, faces, lambda p, f, d=dark, s=light: d if f else s, 35)
    # the boards below, and the ridge
    outline = [line(t) for t in (0, 0.25, 0.6, 1)]
    for side in (-1, 1):
        for (x0, y0), (x1, y1) in zip(outline, outline[1:]):
            points = [
                (side * x0, y0 - 0.03, z0 + 0.05),
                (side * x0, y0 - 0.03, -z0 - 0.05),
                (side * x1, y1 - 0.03, -z0 - 0.05),
                (side * x1, y1 - 0.03, z0 + 0.05),
            ]
            mesh.shell(points, [[0, 1, 2, 3]], P.shade(P.TIMBER, 0.7 if side > 0 else 0.5))
            mesh.shell(points, [[3, 2, 1, 0]], P.shade(colour, 0.5))
            for end in (-1, 1):  # barge boards along the gable
                mesh.beam(
                    (side * x0, y0 - 0.02, end * (-z0 - 0.02)),
                    (side * x1, y1 - 0.02, end * (-z0 - 0.02)),
                    0.2,
                    0.09,
                    ends,
                    0.02,
                )
    top = line(1)[1] + 0.05
    n = max(3, round((length + 2 * overhang) / 0.5))
    for i in range(n):
        z = z0 + (i + 0.5) * (-2 * z0) / n
        mesh.tube(
            [(0, top, z - 0.27), (0, top + 0.03, z + 0.27)],
            [0.12, 0.145],
            vary(P.shade(colour, 0.9), 0.07, rng),
            6,
            caps=(True, True),
        )
    return line


def window(mesh, w, h, rng, shutters=None, flowers=False, arch=False, lit=True):
    """On the wall z = 0, looking to +z, middle at the origin."""
    glass = P.GLOW if lit else P.mix(P.SKY, P.NAVY, 0.35)
    with mesh.using("glow" if lit else "town"):
        mesh.shell(
            [(-w / 2, -h / 2, 0.03), (w / 2, -h / 2, 0.03), (w / 2, h / 2, 0.03), (-w / 2, h / 2, 0.03)],
            [[0, 1, 2, 3]],
            lambda p, f: P.mix(glass, P.CORAL, 0.30 - 0.28 * (p[1] / h + 0.5))
            if lit
            else P.mix(glass, P.CREAM, 0.35 * (p[1] / h + 0.5)),
        )
    frame = P.TIMBER_DARK
    for s in (-1, 1):
        mesh.box((s * (w / 2 + 0.04), 0, 0.06), (0.1, h + 0.16, 0.14), frame, 0.02, omit=("-z",))
    mesh.box((0, h / 2 + 0.05, 0.07), (w + 0.24, 0.12, 0.17), frame, 0.02, omit=("-z",))
    mesh.box((0, -h / 2 - 0.05, 0.09), (w + 0.30, 0.1, 0.22), frame, 0.02, omit=("-z",))
    mesh.box((0, 0, 0.045), (0.045, h, 0.05), frame, 0.01, omit=("-z",))
    for y in (0,) if h < 0.9 else (-h / 6, h / 6):
        mesh.box((0, y, 0.045), (w, 0.045, 0.05), frame, 0.01, omit=("-z",))
    if shutters:
        for s in (-1, 1):
            for i in range(3):
                mesh.box(
                    (s * (w / 2 + 0.15 + i * 0.115), 0, 0.05),
                    (0.108, h * 0.98, 0.06),
                    vary(shutters, 0.08, rng),
                    0.015,
                    omit=("-z",),
                )
            for y in (-0.3, 0.3):
                mesh.box(
                    (s * (w / 2 + 0.265), y * h, 0.085), (0.33, 0.06, 0.03), P.shade(shutters, 0.8), 0.01, omit=("-z",)
                )
    if flowers:
        mesh.box((0, -h / 2 - 0.14, 0.22), (w + 0.16, 0.18, 0.24), P.PLANK, 0.03)
        blossoms(mesh, -w / 2, w / 2, -h / 2 - 0.04, 0.22, 0.1, rng, 7)


def blossoms(mesh, x0, x1, y, z, depth, rng, count, size=0.085):
    for i in range(count):
        x = x0 + (x1 - x0) * (i + 0.5) / count
        mesh.ball(
            (x, y + 0.01, z + rng.uniform(-depth, depth) * 0.5),
            (size * 1.25, size, size * 1.1),
            vary(P.LEAF, 0.15, rng),
            3,
            5,
            0.2,
            i,
        )
    for i in range(count):
        x = x0 + (x1 - x0) * (i + rng.uniform(0.2, 0.8)) / count
        colour = rng.choice((P.CORAL, P.AMBER, P.CREAM, P.mix(P.CORAL, P.CREAM, 0.5), P.VIOLET))
        mesh.ball(
            (x, y + size * 0.9 + rng.uniform(0, 0.05), z + rng.uniform(-depth, depth) * 0.8), size * 0.62, colour, 3, 5
        )


def door(mesh, rng, colour, w=0.95, h=1.95, steps=1):
    """On the wall z = 0, threshold at the origin."""
    arch = [(w / 2 * math.cos(math.pi * i / 8), h - w / 2 + w / 2 * math.sin(math.pi * i / 8)) for i in range(9)]
    outline = [(-w / 2, 0), (w / 2, 0)] + arch
    with mesh.at(z=0.05):
        mesh.slab(outline, 0.08, colour, 0.015)
    for i in range(1, 5):  # joints between the planks
        x = -w / 2 + w * i / 5
        top = h - w / 2 + math.sqrt(max(0, (w / 2) ** 2 - x * x)) - 0.04
        mesh.box((x, top / 2, 0.093), (0.02, top, 0.012), P.shade(colour, 0.6), 0, omit=("-z",))
    for y in (0.45, 1.35):
        mesh.box((0.05 - w * 0.1, y, 0.105), (w * 0.7, 0.07, 0.03), P.IRON, 0.01)
    mesh.ball((w * 0.33, 0.95, 0.14), 0.05, P.GOLD, 5, 8)
    for i in range(11):  # stones around
        a = math.pi * i / 10
        x, y = (w / 2 + 0.11) * math.cos(a), h - w / 2 + (w / 2 + 0.11) * math.sin(a)
        with mesh.at(x, y, 0.06, roll=math.degrees(a)):
            mesh.box((0, 0, 0), (0.24, 0.19, 0.2), vary(P.STONE, 0.08, rng), 0.03, omit=("-z",))
    for s in (-1, 1):
        for i in range(5):
            y = (h - w / 2) * (i + 0.5) / 5
            mesh.box(
                (s * (w / 2 + 0.11 + 0.03 * (i % 2)), y, 0.06),
                (0.24 + 0.06 * (i % 2), (h - w / 2) / 5 - 0.015, 0.2),
                vary(P.STONE, 0.08, rng),
                0.03,
                omit=("-z",),
            )
    for i in range(steps):
        mesh.box((0, -0.09 - i * 0.16, 0.3 + i * 0.28), (w + 0.7 + i * 0.3, 0.18, 0.6), vary(P.STONE, 0.05, rng), 0.03)


def stones(mesh, start, end, z, height, rng):
    """Courses of blocks on a wall that looks to +z, from x = start to x = end."""
    courses = max(1, round(height / 0.32))
    for c in range(courses):
        x = start
        first = True
        while x < end - 0.03:
            w = rng.uniform(0.38, 0.72) * (0.6 if first and c % 2 else 1)
            first = False
            w = end - x if x + w > end - 0.23 else w
            h = height / courses
            mesh.box(
                (x + w / 2, h * (c + 0.5), z),
                (w - 0.02, h - 0.02, 0.14 + rng.uniform(0, 0.05)),
                vary(P.STONE, 0.10, rng),
                0.035,
                omit=("-z",),
            )
            x += w


def footing(mesh, width, depth, height, rng):
    """The stone foot of a house: two courses of blocks in front of a plain core."""
    mesh.box((0, height / 2, 0), (width, height, depth), P.shade(P.STONE, 0.8), 0, omit=("-y", "+y"))
    for yaw, l, out in ((0, width, depth), (180, width, depth), (90, depth, width), (270, depth, width)):
        with mesh.at(yaw=yaw):
            stones(mesh, -l / 2 - 0.03, l / 2 + 0.03, out / 2, height, rng)


def weathered(plaster, height):
    """A colour for shell() and box(): a little darker near the ground."""
    return lambda p, f: P.mix(plaster, P.shade(plaster, 0.88), smooth(1 - p[1] / height) * 0.8)


def timbers(mesh, l, z, height, rng, posts, braces=True):
    """The frame on a wall that looks to +z, its middle at x = 0."""
    t = 0.17
    for y in (0.08, height - 0.08):
        mesh.box((0, y, z), (l + 0.1, t, 0.13), vary(P.TIMBER, 0.06, rng), 0.025, omit=("-z",))
    for i in range(posts):
        x = (-l / 2 + t / 2) + (l - t) * i / (posts - 1)
        mesh.box((x, height / 2, z + 0.003), (t, height - 0.2, 0.115), vary(P.TIMBER, 0.08, rng), 0.025, omit=("-z",))
    if braces:
        span = (l - t) / (posts - 1)
        for s in (-1, 1):
            x = s * (l / 2 - t / 2)
            mesh.beam(
                (x - s * 0.08, height - 0.18, z - 0.01),
                (x - s * (span - 0.06), 0.2, z - 0.01),
                0.13,
                0.09,
                vary(P.TIMBER, 0.08, rng),
                0.02,
                flat=True,
            )


def storey(mesh, width, depth, height, plaster, rng, posts=(4, 3), braces=True):
    """A half-timbered storey, its floor at y = 0."""
    mesh.box((0, height / 2, 0), (width, height, depth), weathered(plaster, height), 0, 0.9)
    for yaw, l, out, n in (
        (0, width, depth, posts[0]),
        (180, width, depth, posts[0]),
        (90, depth, width, posts[1]),
        (270, depth, width, posts[1]),
    ):
        with mesh.at(yaw=yaw):
            timbers(mesh, l, out / 2 + 0.015, height, rng, n, braces)


def gable(mesh, width, depth, line, plaster, rng, timber=True):
    """Fills the triangles under a roof's ends; line is what roof() returned."""
    top = line(1)[1]
    levels = [-0.05] + [top * (i + 1) / 6 for i in range(6)]

    def reach(y):  # half the width that fits under the slope
        return min([width / 2] + [x for x, v in (line(t / 60) for t in range(61)) if v - 0.05 <= y][-1:])

    points, faces, across = [], [], 6
    for y in levels:
        x = max(0.01, reach(y))
        points += [(x * (2 * i / across - 1), y - 0.04, 0) for i in range(across + 1)]
    for k in range(len(levels) - 1):
        for i in range(across):
            a = k * (across + 1) + i
            faces.append([a, a + 1, a + across + 2, a + across + 1])
    for end in (0, 180):
        with mesh.at(yaw=end):
            with mesh.at(z=depth / 2):
                mesh.shell(points, faces, plaster)
            if not timber:
                continue
            z = depth / 2 + 0.03
            mesh.plate((0, 0.06, z), (width + 0.1, 0.18, 0.13), vary(P.TIMBER, 0.06, rng))
            mesh.plate((0, top * 0.48, z), (0.15, top * 0.9, 0.1), vary(P.TIMBER, 0.08, rng))
            y = top * 0.42
            x = reach(y) - 0.02
            mesh.plate((0, y, z + 0.004), (2 * x, 0.14, 0.11), vary(P.TIMBER, 0.08, rng))
            for s in (-1, 1):
                mesh.beam(
                    (s * 0.1, 0.14, z), (s * x * 0.72, y - 0.05, z), 0.12, 0.09, vary(P.TIMBER, 0.08, rng), flat=True
                )


def chimney(mesh, x, y, z, height, rng):
    n = round(height / 0.24)
    for i in range(n):
        mesh.box(
            (x + rng.uniform(-0.01, 0.01), y + (i + 0.5) * height / n, z),
            (0.52, height / n - 0.012, 0.52),
            vary(P.mix(P.STONE, P.CORAL, 0.3), 0.1, rng),
            0.03,
        )
    mesh.box((x, y + height + 0.05, z), (0.68, 0.14, 0.68), P.STONE_DARK, 0.03)
    for s in (-0.14, 0.14):
        with mesh.at(x + s, y + height + 0.1, z):
            mesh.lathe([(0.11, 0), (0.12, 0.04), (0.09, 0.08), (0.085, 0.26), (0.11, 0.3)], P.ROOF_ORANGE, 8)


def house_tall():
    """Narrow, two upper storeys that lean out over the street, gable to the front."""
    model, rng = Model("house_tall"), random.Random(11)
    m = model.mesh("house_tall")
    footing(m, 4.2, 4.6, 0.62, rng)
    with m.at(y=0.6):
        storey(m, 4.1, 4.5, 2.3, P.PLASTER, rng, (4, 4), False)
        with m.at(-0.72, -0.12, 2.25):
            door(m, rng, P.TEAL, steps=2)
        with m.at(0.98, 1.25, 2.27):
            window(m, 0.95, 0.95, rng, flowers=True)
        for yaw in (90, 270):
            with m.at(yaw=yaw):
                with m.at(0, 1.3, 2.07):
                    window(m, 0.8, 0.9, rng, lit=False)
    with m.at(y=2.9):
        for x in (-2.0, -0.68, 0.68, 2.0):
            m.beam((x, -0.34, 2.27), (x, 0.02, 2.62), 0.14, 0.14, P.TIMBER_DARK)
        storey(m, 4.6, 5.1, 2.2, P.PLASTER, rng, (4, 4))
        with m.at(0, 1.15, 2.57):
            window(m, 1.0, 1.0, rng, shutters=P.TEAL, flowers=True)
        for yaw in (90, 270):
            with m.at(yaw=yaw):
                with m.at(0, 1.15, 2.32):
                    window(m, 0.8, 0.95, rng, shutters=P.TEAL, lit=yaw == 90)
    with m.at(y=5.1):
        line = roof(m, 4.6, 5.1, 3.1, P.ROOF_RED, rng)
        gable(m, 4.6, 5.06, line, P.PLASTER, rng)
        with m.at(0, 0.78, 2.56):
            window(m, 0.55, 0.6, rng)
        chimney(m, 1.35, 1.5, -1.2, 2.0, rng)
    with m.at(-2.05, 0.6, 2.35):
        m.beam((0, 1.98, 0), (0, 1.98, 0.55), 0.05, 0.05, P.IRON)
        lantern(m, 0, 1.42, 0.5)
    return model, m


def above_the_inn(m, rng):
    """Its upper storey, roof and sign."""
    with m.at(y=2.95):
        for i in range(6):
            x = -3.3 + 6.6 * i / 5
            m.beam((x, -0.34, 2.37), (x, 0.02, 2.66), 0.14, 0.14, P.TIMBER_DARK)
        storey(m, 7.1, 5.2, 2.1, P.PLASTER_PEACH, rng, (6, 4))
        for x in (-1.42, 0, 1.42):
            with m.at(x, 1.12, 2.62):
                window(m, 0.78, 0.92, rng, flowers=x == 0, lit=x != -1.42)
        for yaw in (90, 270):
            with m.at(yaw=yaw):
                with m.at(0, 1.12, 3.57):
                    window(m, 0.8, 0.92, rng, lit=yaw == 90)
    with m.at(y=5.05, yaw=90):
        line = roof(m, 5.2, 7.1, 2.8, P.ROOF_ORANGE, rng)
        gable(m, 5.2, 7.06, line, P.PLASTER_PEACH, rng)
        chimney(m, 0.9, 1.9, -2.2, 2.1, rng)
    with m.at(0, 5.35, 1.72):
        storey(m, 1.7, 1.9, 1.15, P.PLASTER_PEACH, rng, (2, 2), False)
        with m.at(0, 0.6, 0.97):
            window(m, 0.72, 0.7, rng)
        with m.at(y=1.15):
            line = roof(m, 1.7, 1.9, 1.1, P.ROOF_ORANGE, rng, 0.25, 0.34)
            gable(m, 1.7, 1.86, line, P.PLASTER_PEACH, rng, False)
    # the sign: a jug on a board
    m.beam((-3.2, 2.75, 2.4), (-3.2, 2.75, 3.45), 0.07, 0.07, P.IRON)
    m.beam((-3.2, 2.3, 2.4), (-3.2, 2.72, 3.0), 0.04, 0.04, P.IRON)
    for z in (2.8, 3.3):
        m.beam((-3.2, 2.75, z), (-3.2, 2.45, z), 0.02, 0.02, P.IRON, 0)
    with m.at(-3.2, 2.12, 3.05, yaw=90):
        m.slab([p[::2] for p in circle(0.42, 0.36, 16)][::1], 0.07, P.PLANK, 0.02)
        for s in (0, 180):
            with m.at(yaw=s):
                m.slab(
                    [(-0.14, -0.2), (0.14, -0.2), (0.17, 0.05), (0.1, 0.2), (-0.1, 0.2), (-0.17, 0.05)],
                    0.12,
                    P.GOLD,
                    0.02,
                )


def house_wide():
    """A broad inn: ridge along the street, a dormer, flowers at its windows and a hanging sign."""
    model, rng = Model("house_wide"), random.Random(12)
    m = model.mesh("house_wide")
    footing(m, 6.8, 4.8, 0.62, rng)
    with m.at(y=0.6):
        storey(m, 6.7, 4.7, 2.35, P.PLASTER_PEACH, rng, (6, 4), False)
        with m.at(0, -0.12, 2.35):
            door(m, rng, P.WINE, w=1.1, h=2.05, steps=2)
        for x in (-2.0, 2.0):
            with m.at(x, 1.25, 2.37):
                window(m, 1.05, 1.0, rng, shutters=P.mix(P.WINE, P.CORAL, 0.3), flowers=True)
        for yaw in (90, 270):
            with m.at(yaw=yaw):
                with m.at(0, 1.3, 3.37):
                    window(m, 0.8, 0.95, rng, lit=yaw == 270)
    above_the_inn(m, rng)
    return model, m


def house_tower():
    """A shop with a round corner tower and a striped awning."""
    model, rng = Model("house_tower"), random.Random(13)
    m = model.mesh("house_tower")
    footing(m, 5.0, 4.6, 0.62, rng)
    with m.at(y=0.6):
        storey(m, 4.9, 4.5, 2.45, P.PLASTER_SAGE, rng, (4, 4), False)
        with m.at(-1.35, -0.12, 2.25):
            door(m, rng, P.ROOF_PLUM, steps=2)
        with m.at(0.75, 1.2, 2.27):
            window(m, 1.7, 1.1, rng)
        awning(m, 0.75, 2.28, 2.3, 2.2, 0.95, (P.CORAL, P.CREAM))
        for yaw in (90, 270):
            with m.at(yaw=yaw):
                with m.at(0.3, 1.3, 2.47):
                    window(m, 0.8, 0.9, rng, lit=False)
    with m.at(y=3.05):
        storey(m, 5.2, 4.9, 2.0, P.PLASTER_SAGE, rng, (5, 4))
        with m.at(-0.35, 1.05, 2.47):
            window(m, 0.9, 0.9, rng, shutters=P.ROOF_PLUM, flowers=True)
        for yaw in (90, 270):
            with m.at(yaw=yaw):
                with m.at(0, 1.05, 2.62):
                    window(m, 0.8, 0.9, rng, lit=yaw == 270)
    with m.at(y=5.05, yaw=90):
        line = roof(m, 4.9, 5.2, 2.7, P.ROOF_TEAL, rng)
        gable(m, 4.9, 5.16, line, P.PLASTER_SAGE, rng)
        chimney(m, 1.1, 1.6, -1.3, 1.9, rng)
    with m.at(2.45, 0, 2.1):  # the tower
        radius = 1.28
        for c in range(3):
            for i in range(14):
                a = 360 * (i + 0.5 * (c % 2)) / 14
                with m.at(yaw=a):
                    m.box(
                        (0, 0.11 + 0.22 * c, radius), (0.58, 0.205, 0.16), vary(P.STONE, 0.1, rng), 0.03, omit=("-z",)
                    )
        m.lathe(
            [(radius, 0), (radius, 3.1), (radius + 0.16, 3.35), (radius + 0.16, 6.3)],
            P.PLASTER_SAGE,
            20,
            30,
            (False, False),
        )
        for y, r in ((3.1, 0.06), (3.42, 0.2), (4.9, 0.2), (6.2, 0.2)):
            m.lathe(
                [
                    (radius + r - 0.1, y - 0.08),
                    (radius + r, y - 0.06),
                    (radius + r, y + 0.06),
                    (radius + r - 0.1, y + 0.08),
                ],
                P.TIMBER,
                20,
                caps=(False, False),
            )
        for i in range(10):
            with m.at(yaw=36 * i + 18):
                m.box((0, 5.55, radius + 0.155), (0.13, 1.3, 0.08), vary(P.TIMBER, 0.08, rng), 0.02, omit=("-z",))
                m.box((0, 4.15, radius + 0.155), (0.13, 1.45, 0.08), vary(P.TIMBER, 0.08, rng), 0.02, omit=("-z",))
        for yaw in (0, 72, 288, 144):
            with m.at(yaw=yaw):
                with m.at(0, 5.55, radius + 0.12):
                    window(m, 0.5, 0.85, rng)
        with m.at(yaw=36):
            with m.at(0, 1.9, radius - 0.02):
                window(m, 0.5, 0.85, rng)
        cone(m, 6.25, radius + 0.5, 3.5, P.ROOF_TEAL, rng)
        m.lathe([(0.07, 9.6), (0.05, 9.9), (0.11, 9.98), (0.11, 10.06), (0.02, 10.2), (0.015, 10.7)], P.GOLD, 8)
        m.slab([(0.02, 10.35), (0.62, 10.45), (0.45, 10.53), (0.62, 10.62), (0.02, 10.66)], 0.03, P.CORAL, 0.005)
    return model, m


def cone(mesh, y, radius, height, colour, rng, rows=8, tile=0.55):
    """A tiled pointed roof."""

    def r(t):
        return radius * ((1 - t) ** 1.25 + 0.02)

    for row in range(rows):
        t0, t1 = row / rows, min(1, (row + 1.25) / rows)
        n = max(6, round(2 * math.pi * r(t0) / tile))
        for i in range(n):
            a0, a1 = (2 * math.pi * (i + 0.5 * (row % 2) + d) / n for d in (0.03, 0.97))
            k = (a1 - a0) * 0.2
            out = 0.07
            tone = vary(colour, 0.1, rng)

            def at(a, t, lift=0.0):
                return ((r(t) + lift) * math.cos(a), y + height * t, (r(t) + lift) * math.sin(a))

            t = t0 + (t1 - t0) * 0.16
            points = [
                at(a0 + k, t0, out),
                at(a1 - k, t0, out),
                at(a1, t, out),
                at(a1, t1),
                at(a0, t1),
                at(a0, t, out),
                at(a0, t0),
                at(a1, t0),
            ]
            dark = P.shade(tone, 0.72)
            mesh.shell(points, [[5, 4, 3, 2, 1, 0], [1, 7, 6, 0]], lambda p, f, d=dark, s=tone: d if f else s, 35)
    mesh.lathe([(r(t / 5) - 0.03, y + height * t / 5) for t in range(6)], P.shade(colour, 0.6), 12, caps=(True, True))


def awning(mesh, x, y, z, width, depth, colours, drop=0.5, stripes=9):
    """A striped cloth from the wall (z) outwards."""
    for i in range(stripes):
        a, b = x - width / 2 + width * i / stripes, x - width / 2 + width * (i + 1) / stripes
        colour = colours[i % 2]
        points = []
        for t in (0, 0.5, 1):
            sag = 0.07 * math.sin(math.pi * t)
            points += [(a, y - drop * t - sag, z + depth * t), (b, y - drop * t - sag, z + depth * t)]
        points += [
            (a, y - drop - 0.16, z + depth + 0.01),
            ((a + b) / 2, y - drop - 0.24, z + depth + 0.01),
            (b, y - drop - 0.16, z + depth + 0.01),
        ]
        faces = [[0, 2, 3, 1], [2, 4, 5, 3], [4, 6, 7, 8, 5]]
        mesh.shell(
            points, faces + [f[::-1] for f in faces], lambda p, f, c=colour: c if f < 3 else P.shade(c, 0.75), 40
        )


def fountain():
    model, rng = Model("fountain"), random.Random(5)
    m = model.mesh("fountain")
    for i, (r, y) in enumerate(((3.0, 0.0), (2.6, 0.16))):
        m.lathe([(r, y), (r, y + 0.13), (r - 0.04, y + 0.17)], P.shade(P.STONE, 0.96), 32, 40, (False, True))
    n = 24
    for i in range(n):
        with m.at(yaw=360 * i / n):
            m.box((0, 0.60, 2.12), (0.535, 0.56, 0.26), vary(P.STONE, 0.08, rng), 0.04)
            m.box((0, 0.94, 2.10), (0.56, 0.15, 0.42), vary(P.mix(P.STONE, P.CREAM, 0.4), 0.04, rng), 0.05)
    for i in range(8):
        with m.at(yaw=45 * i):
            m.box((0, 0.58, 2.27), (0.3, 0.5, 0.14), P.STONE_DARK, 0.04)
            m.ball((0, 0.62, 2.35), (0.1, 0.1, 0.05), P.GOLD, 5, 8)
    m.lathe([(2.05, 0.35), (2.0, 0.36)], P.mix(P.TEAL, P.STONE, 0.4), 24, caps=(False, True))
    with m.using("water"):
        m.lathe([(2.02, 0.72), (0.4, 0.74)], P.WATER, 24, caps=(False, True), uv=lambda p, f: (p[0] * 0.4, p[2] * 0.4))
    m.lathe(
        [
            (0.62, 0.3),
            (0.62, 0.84),
            (0.5, 0.92),
            (0.34, 1.0),
            (0.26, 1.2),
            (0.24, 1.65),
            (0.32, 1.75),
            (0.34, 1.82),
            (0.7, 1.95),
            (1.14, 2.14),
            (1.2, 2.26),
            (1.12, 2.28),
            (1.05, 2.2),
            (0.4, 2.08),
        ],
        P.STONE,
        20,
        40,
    )
    with m.using("water"):
        m.lathe([(1.07, 2.225), (0.2, 2.235)], P.WATER, 20, caps=(False, True), uv=lambda p, f: (p[0] * 0.4, p[2] * 0.4))
    m.lathe(
        [
            (0.3, 2.1),
            (0.2, 2.4),
            (0.16, 2.75),
            (0.24, 2.85),
            (0.5, 2.98),
            (0.56, 3.08),
            (0.48, 3.08),
            (0.2, 3.0),
            (0.12, 3.25),
        ],
        P.STONE,
        16,
        40,
    )
    m.ball((0, 3.42, 0), 0.2, P.GOLD, 8, 12)
    with m.using("falling"):
        for i in range(8):  # thin jets from bowl to basin
            a = math.pi * i / 4 + 0.2
            path = []
            for k in range(7):
                t = k / 6
                r = 1.12 + 0.5 * t
                path.append((r * math.cos(a), 2.24 + 0.22 * t - 1.74 * t * t, r * math.sin(a)))
            m.tube(path, [0.035, 0.04, 0.045, 0.05, 0.055, 0.06, 0.085], P.mix(P.WATER, (1, 1, 1), 0.6), 6)
        for i in range(5):
            a = 2 * math.pi * i / 5
            path = [
                ((0.5 + 0.3 * t) * math.cos(a), 3.07 + 0.15 * t - 1.0 * t * t, (0.5 + 0.3 * t) * math.sin(a))
                for t in (0, 0.25, 0.5, 0.75, 1)
            ]
            m.tube(path, 0.035, P.mix(P.WATER, (1, 1, 1), 0.6), 5)
    return model, m


def pond():
    """A ring of stones; its water is a mesh of its own, which a mirror can be."""
    model, rng = Model("pond"), random.Random(9)
    m = model.mesh("pond")
    m.lathe([(1.98, 0.0), (1.9, 0.06), (0.5, 0.03)], P.mix(P.TEAL, P.NAVY, 0.45), 24, caps=(False, True))
    for i in range(26):
        with m.at(yaw=360 * i / 26 + rng.uniform(-2, 2)):
            size = rng.uniform(0.2, 0.28)
            m.ball((0, 0.1, 2.02), (size, rng.uniform(0.15, 0.2), size * 0.9), vary(P.STONE, 0.1, rng), 5, 8, 0.06, i)
    for i in range(7):
        a = rng.uniform(0, 2 * math.pi)
        x, z = 1.72 * math.cos(a), 1.72 * math.sin(a)
        for k in range(4):
            bend = rng.uniform(-0.12, 0.12)
            m.tube([(x + 0.05 * k, 0.05, z), (x + 0.05 * k + bend, rng.uniform(0.5, 0.9), z + bend)], [0.018, 0.004], vary(P.LEAF_DARK, 0.12, rng), 4)
    return model, m


def pond_water():
    model = Model("pond_water")
    m = model.mesh("pond_water")
    m.lathe([(1.95, 0), (0.01, 0)], (1, 1, 1), 32, caps=(False, False))
    return model, m


def lamp():
    model = Model("lamp")
    m = model.mesh("lamp")
    m.lathe(
        [
            (0.24, 0),
            (0.24, 0.1),
            (0.17, 0.16),
            (0.15, 0.42),
            (0.09, 0.5),
            (0.06, 0.62),
            (0.05, 2.5),
            (0.08, 2.56),
            (0.08, 2.62),
            (0.045, 2.68),
            (0.045, 2.95),
        ],
        P.IRON,
        10,
        45,
    )
    m.tube([(0, 2.72, 0), (0.25, 2.9, 0), (0.45, 2.95, 0), (0.6, 2.88, 0)], 0.028, P.IRON, 6)
    m.tube([(0, 2.72, 0), (-0.25, 2.9, 0), (-0.45, 2.95, 0), (-0.6, 2.88, 0)], 0.028, P.IRON, 6)
    for x in (-0.6, 0.6):
        m.beam((x, 2.88, 0), (x, 2.76, 0), 0.02, 0.02, P.IRON, 0)
        lantern(m, x, 2.22, 0, 1.05)
    lantern(m, 0, 2.95, 0, 1.25)
    with m.at(0, 2.05, 0.06):  # a basket of flowers on the post
        m.ball((0, 0, 0.1), (0.2, 0.14, 0.16), P.PLANK, 5, 9)
        blossoms(m, -0.16, 0.16, 0.1, 0.1, 0.12, random.Random(3), 5)
    return model, m


def bench():
    model, rng = Model("bench"), random.Random(2)
    m = model.mesh("bench")
    for i in range(3):
        m.box((0, 0.46, -0.14 + i * 0.17), (1.7, 0.06, 0.15), vary(P.PLANK, 0.08, rng), 0.02)
    # Light through narrow slits would be rows of dots in the shade: the seat has none, and the back a wide one.
    m.box((0, 0.445, 0.03), (1.66, 0.02, 0.46), P.shade(P.PLANK, 0.55), 0)
    for i in range(2):
        with m.at(0, 0.66 + i * 0.2, -0.27 - i * 0.05, pitch=-14):
            m.box((0, 0, 0), (1.7, 0.13, 0.05), vary(P.PLANK, 0.08, rng), 0.02)
    for x in (-0.7, 0.7):
        m.tube([(x, 0, 0.24), (x, 0.24, 0.2), (x, 0.42, 0.24)], 0.035, P.IRON, 6)
        m.tube([(x, 0, -0.3), (x, 0.42, -0.22), (x, 0.95, -0.36)], 0.035, P.IRON, 6)
        m.tube([(x, 0.42, 0.24), (x, 0.42, -0.24)], 0.03, P.IRON, 6)
        m.tube([(x, 0.42, 0.24), (x, 0.64, 0.26), (x, 0.68, 0.1), (x, 0.66, -0.26)], 0.03, P.IRON, 6)
    return model, m


def crate_shape(m, rng, size=0.8):
    s = size
    m.box((0, s / 2, 0), (s * 0.9, s * 0.9, s * 0.9), P.shade(P.PLANK, 0.75), 0)
    for yaw in (0, 90, 180, 270):
        with m.at(yaw=yaw):
            for i in range(4):
                m.box(
                    (s * (-0.33 + 0.22 * i), s / 2, s * 0.455),
                    (s * 0.205, s * 0.8, 0.05),
                    vary(P.PLANK, 0.1, rng),
                    0.012,
                    omit=("-z",),
                )
            for y in (0.07, 0.93):
                m.box((0, s * y, s * 0.47), (s, s * 0.14, 0.07), vary(P.TIMBER, 0.08, rng), 0.015)
            m.box((s * 0.435, s / 2, s * 0.475), (s * 0.13, s * 0.74, 0.06), vary(P.TIMBER, 0.08, rng), 0.015)
            m.beam(
                (-s * 0.34, s * 0.16, s * 0.475),
                (s * 0.34, s * 0.84, s * 0.475),
                s * 0.11,
                0.04,
                vary(P.TIMBER, 0.08, rng),
                0.01,
            )


def crate():
    model, rng = Model("crate"), random.Random(4)
    m = model.mesh("crate")
    crate_shape(m, rng)
    for i in range(4):
        m.box((0, 0.76, -0.27 + 0.18 * i), (0.72, 0.04, 0.165), vary(P.PLANK, 0.1, rng), 0.012)
    return model, m


def barrel():
    model, rng = Model("barrel"), random.Random(6)
    m = model.mesh("barrel")
    profile = [(0.30, 0.0), (0.355, 0.18), (0.385, 0.45), (0.355, 0.72), (0.30, 0.9)]
    tones = [vary(P.PLANK, 0.13, rng) for _ in range(14)]
    points, faces = [], []
    for i in range(14):  # staves as separate panels, each in its tone
        for a in (2 * math.pi * (i + 0.03) / 14, 2 * math.pi * (i + 0.97) / 14):
            points += [(r * math.cos(a), y, r * math.sin(a)) for r, y in profile]
        for k in range(4):
            faces.append([i * 10 + k, i * 10 + k + 1, i * 10 + k + 6, i * 10 + k + 5])
    m.shell(points, faces, lambda p, f: tones[f // 4])
    m.lathe(
        [(r - 0.02, y) for r, y in profile[:-1]] + [(0.28, 0.9), (0.275, 0.86), (0.01, 0.86)], P.shade(P.PLANK, 0.7), 14
    )
    for y in (0.13, 0.3, 0.6, 0.77):
        r = 0.30 + 0.085 * math.sin(math.pi * y / 0.9)
        m.lathe(
            [(r - 0.01, y - 0.035), (r + 0.018, y - 0.03), (r + 0.018, y + 0.03), (r - 0.01, y + 0.035)],
            P.IRON,
            14,
            40,
            (False, False),
        )
    return model, m


def stall(name, colours, goods):
    model, rng = Model(name), random.Random(len(name))
    m = model.mesh(name)
    for x in (-1.25, 1.25):
        m.beam((x, 0, 0.72), (x, 2.15, 0.72), 0.1, 0.1, P.TIMBER)
        m.beam((x, 0, -0.72), (x, 2.6, -0.72), 0.1, 0.1, P.TIMBER)
        m.beam((x, 2.12, 0.78), (x, 2.58, -0.76), 0.08, 0.08, P.TIMBER)
        m.beam((x, 1.7, 0.7), (x * 0.72, 2.1, 0.74), 0.07, 0.07, P.TIMBER)
    awning(m, 0, 2.68, -0.85, 2.9, 1.95, colours, 0.55, 11)
    m.box((0, 0.86, 0.18), (2.7, 0.08, 1.2), P.PLANK, 0.02)
    for i in range(9):
        m.box((-1.2 + 0.3 * i, 0.45, 0.66), (0.285, 0.78, 0.05), vary(P.PLANK, 0.1, rng), 0.012)
    for i in range(5):  # cloth over the counter's edge
        a = -1.35 + 0.54 * i
        m.shell(
            [(a, 0.91, 0.79), (a + 0.54, 0.91, 0.79), (a + 0.54, 0.72, 0.80), (a + 0.27, 0.6, 0.81), (a, 0.72, 0.80)],
            [[0, 4, 3, 2, 1]],
            colours[i % 2],
        )
    for i in range(4):
        x = -0.98 + 0.65 * i
        with m.at(x, 0.98, 0.2, pitch=16):
            m.box((0, 0, 0), (0.58, 0.1, 0.72), P.TIMBER, 0.02)
            for u in range(3):
                for v in range(4):
                    kind = goods[i % len(goods)]
                    c = vary(kind, 0.1, rng)
                    m.ball(
                        (-0.18 + 0.18 * u + rng.uniform(-0.02, 0.02), 0.1, -0.25 + 0.165 * v),
                        (0.095, 0.085, 0.09),
                        c,
                        4,
                        7,
                    )
    lantern(m, 0, 1.72, 0.3, 0.7)
    m.beam((0, 2.05, 0.3), (0, 2.3, 0.3), 0.015, 0.015, P.IRON, 0)
    return model, m


def canopy():
    """The posts of a roof of cloth; one walks below it."""
    model = Model("canopy")
    m = model.mesh("canopy")
    for x in (-2.3, 2.3):
        for z, y in ((-1.9, 3.28), (1.9, 2.86)):
            m.beam((x, 0, z), (x, y, z), 0.14, 0.14, P.TIMBER)
        m.beam((x, 3.3, -2), (x, 2.86, 2), 0.1, 0.1, P.TIMBER)
    for z, y in ((-1.9, 3.26), (1.9, 2.86)):
        m.beam((-2.4, y, z), (2.4, y, z), 0.1, 0.1, P.TIMBER)
    lantern(m, 2.3, 2.4, 2.1, 0.7)
    return model, m


def canopy_cloth():
    model = Model("canopy_cloth")
    m = model.mesh("canopy_cloth")
    awning(m, 0, 3.42, -2.1, 5.1, 4.2, (P.CORAL, P.CREAM), 0.44, 13)
    return model, m


def mirror_frame():
    """Of a mirror that stands on the floor and looks along +z; the glass is 0.9 by 1.8 m, its middle 1.1 m up."""
    model = Model("mirror_frame")
    m = model.mesh("mirror_frame")
    for side in (-1, 1):
        m.box((0.5 * side, 1.1, 0), (0.1, 2, 0.1), P.TIMBER, 0.025)
        m.box((0.42 * side, 0.05, 0), (0.12, 0.1, 0.7), P.TIMBER_DARK, 0.03)
        m.ball((0.5 * side, 2.16, 0), 0.075, P.GOLD, 6, 8)
    for y in (0.15, 2.05):
        m.box((0, y, 0), (0.96, 0.1, 0.09), P.TIMBER, 0.025)
    m.box((0, 1.1, -0.045), (0.92, 1.84, 0.03), P.TIMBER_DARK, 0.01)
    m.tube([(-0.3, 2.1, 0), (-0.16, 2.2, 0), (0, 2.25, 0), (0.16, 2.2, 0), (0.3, 2.1, 0)], 0.03, P.GOLD, 6)
    return model, m


def flower_bed():
    model, rng = Model("flower_bed"), random.Random(7)
    m = model.mesh("flower_bed")
    for yaw, l, out in ((0, 2.4, 0.45), (180, 2.4, 0.45), (90, 0.9, 1.2), (270, 0.9, 1.2)):
        with m.at(yaw=yaw):
            n = max(2, round(l / 0.4))
            for i in range(n):
                m.box(
                    (-l / 2 + l * (i + 0.5) / n, 0.15, out), (l / n - 0.015, 0.3, 0.2), vary(P.STONE, 0.08, rng), 0.04
                )
    m.box((0, 0.12, 0), (2.3, 0.24, 0.8), P.mix(P.BARK, P.INK, 0.25), 0, omit=("-y",))
    for row in (-0.24, 0, 0.24):
        blossoms(m, -1.1, 1.1, 0.31, row, 0.16, rng, 10, 0.115)
    for i in range(12):
        x, z, h = rng.uniform(-1.05, 1.05), rng.uniform(-0.3, 0.3), rng.uniform(0.5, 0.72)
        c = rng.choice((P.CORAL, P.AMBER, P.CREAM, P.VIOLET, P.mix(P.RED, P.CREAM, 0.35)))
        m.beam((x, 0.25, z), (x, h, z), 0.018, 0.018, P.LEAF_DARK, 0)
        m.ball((x, h, z), (0.09, 0.055, 0.09), c, 4, 7)
        m.ball((x, h + 0.035, z), 0.035, P.AMBER, 3, 5)
    return model, m


def tree(name, leaf, seed, height=3.1, spread=1.55):
    """A round tree: a bent trunk and puffs of leaves, lighter on top."""
    model, rng = Model(name), random.Random(seed)
    m = model.mesh(name)
    m.material = "tree"
    lean = rng.uniform(-0.25, 0.25)
    path = [(0, -0.1, 0), (0.02, 0.5, 0), (lean * 0.4, 1.2, 0.05), (lean, height * 0.68, 0)]
    m.tube(path, [0.36, 0.21, 0.17, 0.13], P.BARK, 9)
    for i in range(5):
        a = 2 * math.pi * i / 5 + 0.4
        m.tube(
            [
                (0, 0.32, 0),
                (0.2 * math.cos(a), 0.13, 0.2 * math.sin(a)),
                (0.46 * math.cos(a), -0.04, 0.46 * math.sin(a)),
            ],
            [0.13, 0.1, 0.04],
            P.BARK,
            6,
        )
    for i in range(3):
        a = 2.1 * i + 0.5
        m.tube(
            [
                (lean * 0.7, 1.6, 0),
                (lean + 0.5 * math.cos(a), 2.2, 0.5 * math.sin(a)),
                (lean + 0.9 * math.cos(a), 2.6, 0.9 * math.sin(a)),
            ],
            [0.09, 0.07, 0.04],
            P.BARK,
            6,
        )
    puffs = [(0, height + 0.15, 0, 1.12)]
    for i in range(6):
        a = 2 * math.pi * i / 6 + rng.uniform(-0.2, 0.2)
        puffs.append(
            (
                spread * 0.68 * math.cos(a),
                height - 0.5 + rng.uniform(-0.18, 0.18),
                spread * 0.68 * math.sin(a),
                rng.uniform(0.68, 0.88),
            )
        )
    for i in range(4):
        a = 2 * math.pi * i / 4 + 0.3
        puffs.append(
            (
                spread * 0.42 * math.cos(a),
                height + 0.55 + rng.uniform(-0.1, 0.15),
                spread * 0.42 * math.sin(a),
                rng.uniform(0.6, 0.75),
            )
        )
    low, high = height - 1.2, height + 1.3
    for i, (x, y, z, r) in enumerate(puffs):
        tone = vary(leaf, 0.07, rng)

        def colour(p, f, c=tone):
            t = smooth((p[1] - low) / (high - low))
            return P.mix(P.mix(c, P.LEAF_DARK if leaf[1] > leaf[0] else P.CORAL, 0.55), P.mix(c, P.AMBER, 0.38), t)

        m.ball((x + lean, y, z), (r, r * 0.86, r), colour, 7, 10, 0.09, i + seed)
    return model, m


def pine():
    model, rng = Model("tree_pine"), random.Random(31)
    m = model.mesh("tree_pine")
    m.material = "tree"
    m.tube([(0, -0.1, 0), (0, 0.4, 0), (0, 1.4, 0)], [0.3, 0.17, 0.13], P.BARK, 8)
    y, r = 0.85, 1.35
    for layer in range(6):
        h = 1.25 - layer * 0.06
        rings, count = [], 14
        for t, k in ((0.12, 0.55), (0, 1.0), (0.3, 0.72), (0.65, 0.38), (1.0, 0.03)):
            ring = []
            for i in range(count):
                a = 2 * math.pi * i / count + layer * 0.5
                tip = 1 + (0.13 if i % 2 else -0.08) * (k > 0.9)
                droop = -0.12 * (i % 2) * (k > 0.9)
                ring.append((r * k * tip * math.cos(a), y + h * t + droop, r * k * tip * math.sin(a)))
            rings.append(ring)
        tone = vary(P.mix(P.LEAF_DARK, P.TEAL, 0.22), 0.05, rng)
        m.loft(
            rings,
            lambda p, f, c=tone, y0=y, h0=h, r0=r: P.mix(
                c, P.mix(P.LEAF, P.AMBER, 0.25), 0.75 * smooth(math.hypot(p[0], p[2]) / r0) * (p[1] > y0 - 0.2)
            ),
            60,
        )
        y += h * 0.56
        r *= 0.79
    return model, m


def rock(name, seed, size):
    model, rng = Model(name), random.Random(seed)
    m = model.mesh(name)
    for i in range(3):
        s = size * (1, 0.55, 0.4)[i]
        a = 2.3 * i + seed
        x, z = (0, 0) if i == 0 else (size * 0.85 * math.cos(a), size * 0.85 * math.sin(a))

        def shape(p):  # flat facets: push points to a few planes
            for k in range(9):
                b = k * 2.4 + seed + i
                n = (math.cos(b) * 0.85, 0.52 if k % 3 else 0.95, math.sin(b) * 0.85)
                l = math.sqrt(sum(v * v for v in n))
                d = sum(u * v / l for u, v in zip(p, n)) - 0.78
                if d > 0:
                    p = tuple(u - v / l * d for u, v in zip(p, n))
            return p

        tone = vary(P.mix(P.STONE_COOL, P.STONE_DARK, 0.35), 0.06, rng)
        m.ball(
            (x, s * 0.42, z),
            (s, s * 0.85, s * 0.85),
            lambda p, f, c=tone: P.mix(c, P.LEAF, 0.45 * smooth((p[1] / s - 0.85) * 3)),
            8,
            11,
            0.05,
            seed + i,
            24,
            shape,
        )
    return model, m


def fence():
    model, rng = Model("fence"), random.Random(9)
    m = model.mesh("fence")
    for x in (-1, 1):
        m.box((x, 0.5, 0), (0.13, 1.0, 0.13), P.TIMBER, 0.03)
        m.ball((x, 1.05, 0), 0.075, P.TIMBER, 5, 8)
    for y in (0.34, 0.74):
        m.box((0, y, 0), (2.0, 0.09, 0.06), P.TIMBER, 0.02)
    for i in range(8):
        x = -0.84 + 0.24 * i
        h = 0.86 + rng.uniform(-0.03, 0.04)
        with m.at(x, 0, 0.05, roll=rng.uniform(-1.5, 1.5)):
            m.slab(
                [(-0.075, 0.08), (0.075, 0.08), (0.075, h), (0, h + 0.1), (-0.075, h)],
                0.04,
                vary(P.mix(P.PLANK, P.CREAM, 0.45), 0.07, rng),
                0.01,
            )
    return model, m


def wall():
    """Four metres of low town wall."""
    model, rng = Model("wall"), random.Random(10)
    m = model.mesh("wall")
    m.box((0, 0.62, 0), (4.0, 1.2, 0.42), P.shade(P.STONE, 0.75), 0)
    for side in (0, 180):
        with m.at(yaw=side):
            for c in range(4):
                x = -2.0
                first = True
                while x < 2.0 - 1e-6:
                    w = rng.uniform(0.42, 0.8) * (0.5 if first and c % 2 else 1)
                    first = False
                    w = 2.0 - x if x + w > 1.75 else w
                    m.box(
                        (x + w / 2, 0.155 + 0.31 * c, 0.21),
                        (w - 0.02, 0.29, 0.12 + rng.uniform(0, 0.05)),
                        vary(P.STONE, 0.1, rng),
                        0.035,
                        omit=("-z",),
                    )
                    x += w
    for i in range(5):
        m.box((-1.6 + 0.8 * i, 1.33, 0), (0.785, 0.17, 0.74), vary(P.mix(P.STONE, P.CREAM, 0.25), 0.05, rng), 0.05)
    for i in range(4):
        x = rng.uniform(-1.8, 1.8)
        m.ball((x, 0.07, 0.36), (0.3, 0.16, 0.14), vary(P.LEAF, 0.1, rng), 4, 7, 0.2, i)
    return model, m


def pillar():
    model, rng = Model("wall_pillar"), random.Random(14)
    m = model.mesh("wall_pillar")
    for i in range(5):
        m.box((0, 0.17 + 0.34 * i, 0), (0.86 if i else 1.0, 0.325, 0.86 if i else 1.0), vary(P.STONE, 0.08, rng), 0.05)
    m.box((0, 1.78, 0), (1.08, 0.16, 1.08), P.mix(P.STONE, P.CREAM, 0.3), 0.04)
    m.lathe(
        [(0.3, 1.86), (0.2, 1.95), (0.3, 2.05), (0.36, 2.2), (0.3, 2.36), (0.12, 2.47), (0.0, 2.5)], P.STONE, 12, 60
    )
    return model, m


def gate():
    """The way into town: two towers, an arch with a clock face, banners."""
    model, rng = Model("gate"), random.Random(15)
    m = model.mesh("gate")
    for s in (-1, 1):
        with m.at(s * 3.1, 0, 0):
            for c in range(13):
                r = 1.15 + (0.14 if c == 0 else 0)
                n = 12
                for i in range(n):
                    with m.at(yaw=360 * (i + 0.5 * (c % 2)) / n):
                        m.box(
                            (0, 0.21 + 0.42 * c, r * 0.97),
                            (0.6, 0.405, 0.14 + rng.uniform(0, 0.05)),
                            vary(P.STONE, 0.09, rng),
                            0.04,
                            omit=("-z",),
                        )
            m.lathe([(1.08, 0), (1.08, 5.5)], P.shade(P.STONE, 0.75), 12, caps=(False, True))
            m.lathe([(1.2, 5.3), (1.45, 5.55), (1.45, 5.75), (1.2, 5.8)], P.mix(P.STONE, P.CREAM, 0.2), 16)
            for i in range(8):
                with m.at(yaw=45 * i):
                    m.box((0, 6.0, 1.28), (0.55, 0.52, 0.26), vary(P.STONE, 0.08, rng), 0.04)
            m.lathe([(1.0, 5.7), (1.0, 7.0)], P.PLASTER, 12, caps=(False, False))
            for i in range(6):
                with m.at(yaw=60 * i):
                    m.box((0, 6.4, 0.99), (0.13, 1.2, 0.1), P.TIMBER, 0.02)
            cone(m, 6.9, 1.55, 2.9, P.ROOF_RED, rng, 8)
            m.lathe([(0.06, 9.7), (0.1, 9.85), (0.03, 9.95), (0.015, 10.6)], P.GOLD, 8)
            m.slab([(0, 10.1), (0.7, 10.2), (0.5, 10.33), (0.7, 10.46), (0, 10.5)], 0.03, P.TEAL, 0.005)
            with m.at(0, 0, 1.32):  # banner
                m.slab([(-0.42, 2.3), (0, 1.95), (0.42, 2.3), (0.42, 4.7), (-0.42, 4.7)], 0.04, P.RED, 0.01)
                m.box((0, 4.72, 0.02), (1.05, 0.09, 0.09), P.GOLD_DARK, 0.02)
                m.slab([(-0.24, 3.6), (0, 3.2), (0.24, 3.6), (0, 4.0)], 0.07, P.GOLD, 0.01)
    # the arch
    for i in range(15):
        a = math.pi * (i + 0.5) / 15
        with m.at(2.15 * math.cos(a), 2.75 + 2.15 * math.sin(a), 0, roll=math.degrees(a)):
            m.box((0, 0, 0), (0.62, 0.46, 1.5), vary(P.mix(P.STONE, P.CREAM, 0.2), 0.07, rng), 0.05)
    outline = [(1.9 * math.cos(math.pi * i / 12), 2.75 + 1.9 * math.sin(math.pi * i / 12)) for i in range(13)]
    # the wall over the arch, in strips between its crown and the walk
    for i in range(12):
        (x0, y0), (x1, y1) = outline[i], outline[i + 1]
        for s, order in ((0.6, 1), (-0.6, -1)):
            quad = [(x1, y1, s), (x0, y0, s), (x0, 5.5, s), (x1, 5.5, s)]
            m.shell(quad, [[0, 1, 2, 3][::order]], P.shade(P.STONE, 0.92))
    m.box((0, 5.6, 0), (4.6, 0.26, 1.7), P.mix(P.STONE, P.CREAM, 0.25), 0.05)
    for i in range(5):
        for z in (-0.68, 0.68):
            m.box((-1.7 + 0.85 * i, 5.98, z), (0.5, 0.5, 0.26), vary(P.STONE, 0.08, rng), 0.04)
    with m.at(0, 5.25, 0.66):
        m.slab([(-1.05, -0.1), (1.05, -0.1), (1.2, 0.2), (1.05, 0.5), (-1.05, 0.5), (-1.2, 0.2)], 0.12, P.PLANK, 0.03)
        with m.at(0, 0.2, 0.02):
            m.slab(
                [
                    (
                        0.22 * math.cos(a * math.pi / 5) * (1 if a % 2 else 0.45),
                        0.22 * math.sin(a * math.pi / 5) * (1 if a % 2 else 0.45),
                    )
                    for a in range(10)
                ],
                0.16,
                P.GOLD,
                0.01,
            )
        for x in (-0.7, 0.7):
            m.ball((x, 0.2, 0.06), (0.07, 0.07, 0.04), P.GOLD, 4, 8)
    return model, m


def lawn(x, z):
    """How high the grass around the square lies there."""
    r, a = math.hypot(x, z), math.atan2(z, x)
    if r < 22.5:
        return 0.0
    swell = 1.6 * math.sin(3 * a + 1) + 1.2 * math.sin(5 * a + r * 0.08) + 1.0
    return 0.05 + (r - 22) * 0.012 + smooth((r - 24) / 40) * swell


def ground():
    """The paved square, 44 m across, with a ring of warm slabs around its middle, and grass that rises to the hills."""
    model, rng = Model("ground"), random.Random(16)
    m = model.mesh("ground")
    waves = [(rng.uniform(-0.25, 0.25), rng.uniform(-0.25, 0.25), rng.uniform(0, 6)) for _ in range(5)]

    def tone(p, f):
        v = sum(math.sin(p[0] * a + p[2] * b + c) for a, b, c in waves) / 5
        r = math.hypot(p[0], p[2])
        c = P.mix(P.PAVING, P.CREAM if v > 0 else P.STONE_DARK, abs(v) * 0.28)
        return P.mix(c, P.mix(P.STONE_DARK, P.LEAF, 0.3), 0.5 * smooth((r - 17) / 6))

    m.uv_scale = 1 / 3.2
    rings = [0.01, 3.4, 4.2, 4.2, 6, 8.5, 11, 13.5, 16, 18.5, 20.5, 22]
    with m.using("paving"):
        points, faces = [], []
        n = 48
        for r in rings:
            for i in range(n):
                a = 2 * math.pi * i / n
                points.append((r * math.cos(a), 0, r * math.sin(a)))
        for k in range(len(rings) - 1):
            if rings[k] == 3.4:
                continue
            for i in range(n):
                j = (i + 1) % n
                faces.append([k * n + i, k * n + j, (k + 1) * n + j, (k + 1) * n + i])
        m.shell(points, faces, tone)
    n = 40  # the ring of slabs
    for i in range(n):
        a0, a1 = 2 * math.pi * (i + 0.03) / n, 2 * math.pi * (i + 0.97) / n
        c = vary(P.CORAL if i % 4 == 0 else P.mix(P.PAVING, P.ROOF_ORANGE, 0.35), 0.06, rng)
        c = P.mix(c, P.PAVING, 0.25)
        ring = [(r * math.cos(a), 0.012, r * math.sin(a)) for r, a in ((3.42, a0), (4.17, a0), (4.17, a1), (3.42, a1))]
        m.shell(ring, [[3, 2, 1, 0]], c)
    m.shell(
        [
            (r * math.cos(2 * math.pi * i / 48), 0, r * math.sin(2 * math.pi * i / 48))
            for r in (3.4, 4.2)
            for i in range(48)
        ],
        [[i, (i + 1) % 48, 48 + (i + 1) % 48, 48 + i] for i in range(48)],
        P.shade(P.STONE_DARK, 0.85),
    )
    m.uv_scale = 1 / 4
    with m.using("grass"):
        points, faces = [], []
        n = 48
        rings = [22, 22.6, 26, 32, 42, 56, 74, 95]
        for r in rings:
            for i in range(n):
                a = 2 * math.pi * i / n
                x, z = r * math.cos(a), r * math.sin(a)
                points.append((x, lawn(x, z), z))
        for k in range(len(rings) - 1):
            for i in range(n):
                j = (i + 1) % n
                faces.append([k * n + i, (k + 1) * n + i, (k + 1) * n + j, k * n + j][::-1])

        def green(p, f):
            v = sum(math.sin(p[0] * a * 0.6 + p[2] * b * 0.6 + c) for a, b, c in waves) / 5
            return P.mix(P.GRASS, P.AMBER if v > 0 else P.LEAF_DARK, abs(v) * 0.45)

        m.shell(points, faces, green, 80)
    # In pieces: an object takes the four strongest lamps, and six stand round the square; and only near ones need light
    # and moving shadows at each pixel.
    pieces = Model("ground")
    piece = lambda x: min(max(math.floor(x / 7), -3), 2) + 3
    for i in range(6):
        for k in range(6):
            name = "ground_%d%d" % (i, k)
            pieces.node(name, mesh=m.side(name, lambda x, z, at=(i, k): (piece(x), piece(z)) == at))
    return pieces, m


def hills():
    """Distant rolling hills all around, in three hazy rows, with a few firs and a far castle."""
    model, rng = Model("hills"), random.Random(17)
    m = model.mesh("hills")
    haze = P.rgb("f3dcc0")
    for row, (r, h, colour, fog) in enumerate(
        (
            (96, 11, P.mix(P.GRASS, P.LEAF_DARK, 0.35), 0.12),
            (135, 21, P.mix(P.LEAF_DARK, P.TEAL, 0.4), 0.38),
            (185, 40, P.mix(P.BLUE, P.VIOLET, 0.4), 0.60),
        )
    ):
        n = 72
        f = [(k, rng.uniform(0, 6), 1 / k**0.6) for k in (2, 3, 5, 8, 13, 21)[: 4 + row]]

        def height(a):
            v = sum(w * math.sin(k * a + o) for k, o, w in f)
            return h * (0.62 + 0.24 * (abs(v) * 1.3 if row == 2 else v))

        rings = []
        for depth, k in ((-9, -0.1), (-2, 0.62), (3, 0.94), (8, 1.0), (14, 0.8)):
            rings.append(
                [
                    (
                        (r + depth) * math.cos(2 * math.pi * i / n),
                        height(2 * math.pi * i / n) * k - 1.5,
                        (r + depth) * math.sin(2 * math.pi * i / n),
                    )
                    for i in range(n)
                ]
            )
        # seen from inside: the loft's outside turned in

        def tint(p, _):
            t = smooth((p[1] + 2) / (h * 1.1))
            c = P.mix(P.mix(colour, haze, fog + 0.3 * (1 - t)), P.CREAM, 0.25 * t * (row == 2))
            return c

        points = [p for ring in rings for p in ring]
        faces = [
            [k * n + i, k * n + (i + 1) % n, (k + 1) * n + (i + 1) % n, (k + 1) * n + i]
            for k in range(4)
            for i in range(n)
        ]
        m.shell(points, faces, tint, 70 if row < 2 else 35)
        if row < 2:
            for i in range(70 if row == 0 else 50):
                a = rng.uniform(0, 2 * math.pi)
                d = rng.uniform(-1, 6)
                s = rng.uniform(2.2, 4.2)
                y = height(a) * (0.72 + 0.25 * smooth((d + 2) / 6)) - 1.8
                c = P.mix(P.mix(P.LEAF_DARK, P.TEAL, 0.3), haze, fog + 0.06)
                with m.at((r + d) * math.cos(a), y, (r + d) * math.sin(a)):
                    m.lathe([(s * 0.32, 0), (s * 0.18, s * 0.5), (0.02, s * 1.15)], c, 5, 70, (False, False))
    return model, m


def pane():
    """A free-standing glass window: see-through, in a wooden frame."""
    model = Model("glass_pane")
    m = model.mesh("glass_pane")
    for x in (-0.75, 0.75):
        m.box((x, 1.0, 0), (0.1, 2.0, 0.12), P.TIMBER, 0.02)
        m.box((x, 0.04, 0), (0.14, 0.08, 0.7), P.TIMBER_DARK, 0.02)
    for y in (0.22, 1.95):
        m.box((0, y, 0), (1.5, 0.1, 0.12), P.TIMBER, 0.02)
    m.box((0, 1.1, 0), (0.05, 1.65, 0.06), P.TIMBER, 0.01)
    m.box((0, 1.1, 0), (1.4, 0.05, 0.06), P.TIMBER, 0.01)
    with m.using("glass"):
        m.shell([(-0.7, 0.27, 0), (0.7, 0.27, 0), (0.7, 1.9, 0), (-0.7, 1.9, 0)], [[0, 1, 2, 3]], (1, 1, 1))
    return model, m


def sign():
    """The post; `signpost` in maps.py hangs the boards on it and writes on them."""
    model = Model("signpost")
    m = model.mesh("signpost")
    m.beam((0, 0, 0), (0, 2.75, 0), 0.15, 0.15, P.TIMBER)
    m.lathe([(0.12, 2.75), (0.14, 2.8), (0.0, 2.95)], P.TIMBER_DARK, 8)
    return model, m


def sign_board():
    """A board that points to +x of the model."""
    model = Model("sign_board")
    m = model.mesh("sign_board")
    m.slab([(-0.2, -0.19), (1.6, -0.19), (1.85, 0), (1.6, 0.19), (-0.2, 0.19)], 0.06, P.mix(P.PLANK, P.CREAM, 0.45), 0.015)
    return model, m


def bush():
    model, rng = Model("bush"), random.Random(19)
    m = model.mesh("bush")
    for i in range(6):
        a = i * 1.9
        r = 0 if i == 0 else 0.42
        s = 0.52 if i == 0 else rng.uniform(0.3, 0.42)
        m.ball(
            (r * math.cos(a), s * 0.7, r * math.sin(a)),
            (s, s * 0.85, s),
            lambda p, f: P.mix(P.LEAF_DARK, P.mix(P.LEAF, P.AMBER, 0.25), smooth(p[1] / 0.95)),
            6,
            9,
            0.1,
            i,
        )
    for i in range(9):
        a = rng.uniform(0, 6.3)
        m.ball(
            (0.55 * math.cos(a), rng.uniform(0.35, 0.75), 0.55 * math.sin(a)),
            0.06,
            rng.choice((P.CORAL, P.CREAM)),
            3,
            5,
        )
    return model, m


def castle():
    """A small castle to be seen from afar."""
    model, rng = Model("castle"), random.Random(23)
    m = model.mesh("castle")

    def tower(x, z, r, h, colour, y=0.0, flag=None):
        with m.at(x, y, z):
            m.lathe(
                [(r * 1.12, 0), (r, h * 0.12), (r * 0.97, h * 0.86), (r * 1.18, h * 0.92), (r * 1.18, h)],
                vary(P.mix(P.STONE, P.CREAM, 0.35), 0.04, rng),
                12,
                40,
                (False, True),
            )
            for k in range(6):
                for t in (0.45, 0.74):
                    with m.at(yaw=60 * k + 30 * (t > 0.5)):
                        with m.using("glow"):
                            m.plate((0, h * t, r * 0.99), (r * 0.22, r * 0.5, 0.1), P.GLOW, 0)
            for k in range(8):
                with m.at(yaw=45 * k):
                    m.plate((0, h + r * 0.14, r * 1.08), (r * 0.42, r * 0.34, r * 0.22), P.STONE, 0.03)
            cone(m, h + 0.05, r * 1.12, r * 2.9, colour, rng, 4, r * 0.6)
            if flag:
                top = h + r * 2.9
                m.lathe([(0.08, top - 0.2), (0.05, top + 2.0)], P.GOLD, 5)
                m.slab(
                    [(0, top + 0.9), (1.7, top + 1.1), (1.2, top + 1.45), (1.7, top + 1.8), (0, top + 1.9)],
                    0.06,
                    flag,
                    0.01,
                )

    m.lathe([(13, -3), (11.5, 0), (10.8, 0.4)], P.mix(P.STONE_DARK, P.LEAF, 0.35), 20)
    tower(0, -1, 2.7, 17, P.ROOF_RED, flag=P.AMBER)
    tower(-4.2, 1.0, 1.7, 12.5, P.ROOF_TEAL, flag=P.CORAL)
    tower(4.4, 0.2, 1.9, 10.5, P.ROOF_RED)
    tower(2.0, 3.6, 1.2, 13, P.ROOF_TEAL)
    for k in range(6):
        a = math.radians(60 * k + 30)
        x, z = 8.4 * math.cos(a), 8.4 * math.sin(a)
        tower(x, z, 1.35, 6.2, P.ROOF_RED if k % 2 else P.ROOF_TEAL)
        with m.at(yaw=-60 * k):
            m.box((0, 2.1, 7.3), (7.0, 4.2, 0.8), P.mix(P.STONE, P.CREAM, 0.25), 0.05)
            for i in range(6):
                m.box((-2.5 + i, 4.45, 7.5), (0.55, 0.6, 0.35), P.STONE, 0.04)
    m.box((0, 5.5, 1.2), (7.5, 11, 4.4), P.mix(P.PLASTER, P.STONE, 0.4), 0.06)
    for i in range(5):
        for y in (6.4, 9.2):
            with m.using("glow"):
                m.plate((-2.8 + 1.4 * i, y, 3.42), (0.5, 1.1, 0.1), P.GLOW, 0)
    with m.at(y=11, z=1.2, yaw=90):
        line = roof(m, 4.4, 7.5, 3.2, P.ROOF_RED, rng, 0.4, 1.1)
        gable(m, 4.4, 7.4, line, P.PLASTER, rng, False)
    return model, m


ALL = {
    "castle": (castle, 0.45),
    "house_tall": (house_tall, 0.13),
    "house_wide": (house_wide, 0.15),
    "house_tower": (house_tower, 0.15),
    "fountain": (fountain, None),
    "pond": (pond, None),
    "pond_water": (pond_water, 0),
    "lamp": (lamp, 0.05),
    "bench": (bench, None),
    "crate": (crate, None),
    "barrel": (barrel, None),
    "stall_fruit": (lambda: stall("stall_fruit", (P.CORAL, P.CREAM), (P.RED, P.AMBER, P.LEAF, P.ROOF_ORANGE)), None),
    "stall_bread": (lambda: stall("stall_bread", (P.TEAL, P.CREAM), (P.GOLD_DARK, P.PLANK, P.CREAM, P.GOLD)), None),
    "canopy": (canopy, None),
    "canopy_cloth": (canopy_cloth, None),
    "mirror_frame": (mirror_frame, 0.05),
    "flower_bed": (flower_bed, 0.06),
    "tree_round": (lambda: tree("tree_round", P.LEAF, 21), None),
    "tree_autumn": (lambda: tree("tree_autumn", P.LEAF_GOLD, 22, 2.8, 1.4), None),
    "tree_pine": (pine, None),
    "rock_big": (lambda: rock("rock_big", 3, 0.9), None),
    "rock_small": (lambda: rock("rock_small", 8, 0.4), None),
    "fence": (fence, 0.04),
    "wall": (wall, None),
    "wall_pillar": (pillar, None),
    "gate": (gate, 0.18),
    "ground": (ground, 0),
    "hills": (hills, 0),
    "glass_pane": (pane, None),
    "signpost": (sign, 0.05),
    "sign_board": (sign_board, 0.05),
    "bush": (bush, None),
}


BEFORE_THE_EYE = ("wall", "wall_pillar", "lamp", "fountain", "signpost", "sign_board", "stall_fruit", "stall_bread", "canopy", "rock_big", "bush")


def write(folder, only=()):
    os.makedirs(folder, exist_ok=True)
    for name, (build, cell) in ALL.items():
        if only and name not in only:
            continue
        model, mesh = build()
        if name in BEFORE_THE_EYE:
            mesh.dissolve()
        if cell != 0:
            mesh.bake(cell, strength=0.65 if name.startswith("house") else 0.85)
        model.write(os.path.join(folder, name + ".glb"))


if __name__ == "__main__":
    import sys

    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "town"), sys.argv[1:])
