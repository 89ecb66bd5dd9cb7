"""Pictures for effects: particles (white, to be tinted), noise that tiles, and the sky's six sides."""
import math
import os
import random

import drawing
import palette as P
from drawing import Canvas, circle, linear, moved, path, radial, stroke

WHITE, CLEAR = (1, 1, 1, 1), (1, 1, 1, 0)


def dot(size, *stops):
    c = Canvas(size, size)
    c.fill([[(0, 0), (size, 0), (size, size), (0, size)]], radial((size / 2, size / 2), size / 2, *stops))
    return c


def spark():
    c = dot(128, (0, WHITE), (0.08, (1, 1, 1, 0.9)), (0.25, (1, 1, 1, 0.22)), (0.8, CLEAR), (1, CLEAR))
    for turn, l, w in ((0, 62, 5), (90, 62, 5), (45, 34, 3.5), (135, 34, 3.5)):
        ray = [[(64 - l, 64), (64, 64 - w), (64 + l, 64), (64, 64 + w)]]
        c.fill(moved(ray, turn=turn, about=(64, 64)), radial((64, 64), l, WHITE, (1, 1, 1, 0.6), CLEAR))
    return c


def smoke(seed):
    c = Canvas(128, 128)
    rng = random.Random(seed)
    for _ in range(22):
        a, d, r = rng.uniform(0, 6.28), 34 * rng.random() ** 0.7, rng.uniform(14, 26)
        x, y = 64 + d * math.cos(a), 64 + d * math.sin(a)
        tone = 0.80 + 0.2 * (1 - y / 128) + rng.uniform(-0.04, 0.04)
        c.fill(
            circle(x, y, r),
            radial(
                (x - r * 0.25, y - r * 0.3),
                r * 1.15,
                (*[min(1, tone + 0.08)] * 3, 0.55),
                (*[tone] * 3, 0.35),
                (*[tone] * 3, 0),
            ),
        )
    return c


def ring_():
    return dot(
        128, (0, CLEAR), (0.62, CLEAR), (0.80, (1, 1, 1, 0.35)), (0.88, WHITE), (0.93, (1, 1, 1, 0.5)), (1, CLEAR)
    )


def slash():
    c = Canvas(256, 256)
    for r, width, o, blur in ((108, 58, 0.35, 9), (110, 44, 0.6, 3), (112, 20, 1.0, 0)):
        outer, inner = [], []
        for i in range(49):
            t = i / 48
            a = math.radians(-165 + 250 * t)
            k = math.sin(math.pi * t**1.6) ** 0.8
            outer.append((128 + r * math.cos(a), 128 + r * math.sin(a)))
            inner.append((128 + (r - width * k) * math.cos(a), 128 + (r - width * k) * math.sin(a)))
        c.fill([outer + inner[::-1]], (1, 1, 1), o, blur=blur)
    return c


def flame():
    c = Canvas(128, 128)
    for s, o, blur in ((1.0, 0.35, 10), (0.82, 0.7, 5), (0.55, 1.0, 4)):
        shape = moved(
            path(
                "M66 6 C76 40 104 54 100 86 C98 108 82 120 64 120 C46 120 30 108 28 86 C26 66 42 58 46 40 C54 50 58 54 58 62 C68 46 70 28 66 6 Z"
            ),
            0,
            14 * (1 - s),
            s,
            0,
            (64, 84),
        )
        c.fill(shape, (1, 1, 1), o, blur=blur)
    return c


def petal():
    c = Canvas(64, 64)
    c.fill(
        path("M32 4 C54 18 56 44 32 60 C8 44 10 18 32 4 Z"), linear((14, 4), (50, 60), (1, 1, 1), (0.84, 0.80, 0.84))
    )
    c.line([(32, 12), (32, 54)], 2, (0.7, 0.66, 0.7), opacity=0.5)
    return c


def beam():
    c = Canvas(64, 256)
    c.fill(
        [[(0, 0), (64, 0), (64, 256), (0, 256)]],
        linear((0, 0), (64, 0), CLEAR, (1, 1, 1, 0.35), WHITE, (1, 1, 1, 0.35), CLEAR),
    )
    for y in range(256):  # fades towards the top
        k = min(1, y / 170) ** 1.2 * min(1, (256 - y) / 24)
        for name in "rgba":
            v = getattr(c, name)
            v[y * 64 : y * 64 + 64] = [q * k for q in v[y * 64 : y * 64 + 64]]
    return c


def rune():
    """A circle of signs for the ground."""
    c = Canvas(256, 256)
    for r, w in ((118, 4), (92, 2.5), (50, 3)):
        c.fill(drawing.ring(128, 128, r, r - w), (1, 1, 1), 0.95)
    for k in (0, 1):
        square = [
            [
                (128 + 90 * math.cos(math.radians(45 * k + 90 * i)), 128 + 90 * math.sin(math.radians(45 * k + 90 * i)))
                for i in range(4)
            ]
        ]
        c.fill(stroke(square, 3), (1, 1, 1), 0.9)
    rng = random.Random(4)
    for i in range(18):
        strokes = [[(rng.choice((-5, 0, 5)), rng.choice((-7, 0, 7))) for _ in range(3)] for _ in range(2)]
        for s in strokes:
            points = moved([[(128 + x, 128 - 104 + y) for x, y in s]], turn=20 * i, about=(128, 128))[0]
            if len({(round(x), round(y)) for x, y in points}) > 1:
                c.line(points, 2.6, (1, 1, 1))
    halo = Canvas(256, 256)
    halo.fill(drawing.ring(128, 128, 120, 88), (1, 1, 1), 0.5, blur=12)
    halo.paste(c, 0, 0)
    return halo


def flare(path_, cell=128):
    """Four elements of a lens flare, white on black: a glow with rays, a disc, a ring, a haze."""

    def glow(x, y):
        far, angle = math.hypot(x, y), math.atan2(y, x)
        rays = abs(math.cos(angle * 4 + 0.3)) ** 40 + 0.6 * abs(math.cos(angle * 7 + 1)) ** 60
        return max(0, 1 - far) ** 3 * 0.9 + max(0, 1 - far) ** 2 * rays * 0.5 + max(0, 1 - far * 6)

    def disc(x, y):
        edge = max(abs(x * math.cos(k * math.pi / 3) + y * math.sin(k * math.pi / 3)) for k in range(3))
        return min(1, max(0, (0.82 - edge) * 25)) * (0.25 + 0.55 * edge)

    def ring(x, y):
        return max(0, 1 - abs(math.hypot(x, y) - 0.8) * 9) ** 2 * 0.8

    def haze(x, y):
        return max(0, 1 - math.hypot(x, y)) ** 2 * 0.6

    data = bytearray()
    for row in range(cell * 2):  # textures begin with their lowest row: the first cells lie below
        for column in range(cell * 2):
            kind = {(1, 0): glow, (1, 1): disc, (0, 0): ring, (0, 1): haze}[row // cell, column // cell]
            v = kind((column % cell + 0.5) * 2 / cell - 1, (row % cell + 0.5) * 2 / cell - 1)
            k = min(255, int(v * 255 + 0.5))
            data += bytes((k, k, k, 255))
    drawing.write_png(path_, cell * 2, cell * 2, data)


def shaded(width, height, alpha):
    """White with alpha(u, v) of the middle of each pixel; v counts from the top."""
    c = Canvas(width, height)
    for y in range(height):
        for x in range(width):
            a = min(1.0, max(0.0, alpha((x + 0.5) / width, (y + 0.5) / height)))
            for name in "rgba":
                getattr(c, name)[y * width + x] = a
    return c


def step(a, b, x):
    t = min(1.0, max(0.0, (x - a) / (b - a)))
    return t * t * (3 - 2 * t)


def area(distance):
    """A warning's inside and its rim; distance goes to 1 at the edge."""
    return lambda u, v: (
        0.3 + 0.35 * step(0.4, 1, distance(u, v)) + 0.6 * step(0.9, 0.94, distance(u, v))
    ) * (1 - step(0.985, 1, distance(u, v)))


def crescent(u, v):
    """The cut of a blade: pointed ends, a crisp outer edge, soft inside."""
    x, y = 2 * u - 1, 1 - 2 * v
    far, turn = math.hypot(x, y), abs(math.atan2(y, x)) / 1.75
    thick = math.cos(turn * math.pi / 2) if turn < 1 else 0
    inner = 0.95 - 0.5 * thick
    return step(inner, inner + 0.42 * thick + 0.01, far) ** 1.5 * step(0.97, 0.93, far) if thick > 0 else 0


def grey(path_, size, values):
    data = bytearray()
    for v in values:
        k = min(255, max(0, int(v * 255 + 0.5)))
        data += bytes((k, k, k, 255))
    drawing.write_png(path_, size, size, data)


def spread(values):
    low, high = min(values), max(values)
    return [(v - low) / (high - low) for v in values]


def cells(size, count, seed):
    """Distance to the nearest of some points, repeating at the edges."""
    rng = random.Random(seed)
    step = size / count
    points = {
        (i, j): ((i + rng.random()) * step, (j + rng.random()) * step) for i in range(count) for j in range(count)
    }
    result = []
    for y in range(size):
        j = int(y / step)
        for x in range(size):
            i, best = int(x / step), 1e9
            for di in (-1, 0, 1):
                for dj in (-1, 0, 1):
                    px, py = points[(i + di) % count, (j + dj) % count]
                    dx = abs(px - x)
                    dy = abs(py - y)
                    dx, dy = min(dx, size - dx), min(dy, size - dy)
                    d = dx * dx + dy * dy
                    best = d if d < best else best
            result.append(math.sqrt(best) / step)
    return result


# ---- the sky ----

SUN = (-0.56, 0.66, -0.5)  # where it stands in the client's world; levels light their ground from there
SIDES = {  # what each side shows at (u, v), both from -1 to 1, v downwards; the client's world, seen from inside
    "px": lambda u, v: (1, -v, -u),
    "nx": lambda u, v: (-1, -v, u),
    "py": lambda u, v: (u, 1, v),
    "ny": lambda u, v: (u, -1, -v),
    "pz": lambda u, v: (u, -v, 1),
    "nz": lambda u, v: (-u, -v, -1),
}


def sky(path, size=512):
    """The six sides, one below the other, as pictures with the setting "cube" have them."""
    n = 512
    field = spread(drawing.clouds(n, n, 4, 4, 17, 6, 0.52))
    broad = spread(drawing.clouds(n, n, 4, 4, 17, 3, 0.52))
    l = math.sqrt(sum(v * v for v in SUN))
    sx, sy, sz = (v / l for v in SUN)
    ramp = drawing._ramp(
        [
            (0, P.rgb("ffe7bd")),
            (0.06, P.rgb("fbe6bf")),
            (0.22, P.rgb("c3e0d6")),
            (0.5, P.rgb("7fbcd2")),
            (1, P.rgb("4688b8")),
        ]
    )
    light, shade = P.rgb("fffaf0"), P.rgb("cbb0bf")
    out = bytearray()
    for direction in SIDES.values():
        for row in range(size):
            for column in range(size):
                x, y, z = direction((column + 0.5) * 2 / size - 1, (row + 0.5) * 2 / size - 1)
                k = 1 / math.sqrt(x * x + y * y + z * z)
                x, y, z = x * k, y * k, z * k
                r, g, b = ramp[int(256 * y) if y > 0 else 0][:3]
                toward = x * sx + y * sy + z * sz
                if toward > 0:
                    q = toward**6 * 0.22 + toward**60 * 0.35 + (1.0 if toward > 0.9992 else toward**900 * 0.8)
                    r, g, b = r + (1 - r) * min(1, q), g + (0.95 - g) * min(1, q), b + (0.78 - b) * min(1, q)
                if y > 0.015:
                    h = 150 / (y + 0.16)
                    px, pz = x * h, z * h
                    ix, iz = int(px // 1), int(pz // 1)
                    fx, fz = px - ix, pz - iz
                    a, c = ix % n, iz % n
                    a1, c1 = (a + 1) % n, (c + 1) % n
                    d = (field[c * n + a] * (1 - fx) + field[c * n + a1] * fx) * (1 - fz) + (
                        field[c1 * n + a] * (1 - fx) + field[c1 * n + a1] * fx
                    ) * fz
                    cover = (d - 0.53) * 5
                    if cover > 0:
                        cover = 1 if cover > 1 else cover * cover * (3 - 2 * cover)
                        there = broad[int(pz + sz * 14) % n * n + int(px + sx * 14) % n]
                        lit = 0.62 + (broad[c * n + a] - there) * 2.4 + (0.75 - d) * 0.9
                        lit = 0 if lit < 0 else 1 if lit > 1 else lit
                        cover *= min(1, y * 7) * 0.94
                        r += (shade[0] + (light[0] - shade[0]) * lit - r) * cover
                        g += (shade[1] + (light[1] - shade[1]) * lit - g) * cover
                        b += (shade[2] + (light[2] - shade[2]) * lit - b) * cover
                elif y < 0:
                    q = min(1, -y * 2.2)
                    r, g, b = r + (0.74 - r) * q, g + (0.77 - g) * q, b + (0.58 - b) * q
                out += bytes(
                    (min(255, int(r * 255 + 0.5)), min(255, int(g * 255 + 0.5)), min(255, int(b * 255 + 0.5)), 255)
                )
    drawing.write_png(path, size, size * len(SIDES), out)
    with open(path + ".json", "w", encoding="utf-8") as file:
        file.write('{"cube": true, "wrap": "clamp"}\n')


def write(folder):
    particles, noises, skies = (os.path.join(folder, n) for n in ("particles", "noise", "sky"))
    for f in (particles, noises, skies):
        os.makedirs(f, exist_ok=True)
    for name, picture in (
        ("dot", dot(64, (0, WHITE), (0.25, (1, 1, 1, 0.8)), (0.6, (1, 1, 1, 0.22)), (1, CLEAR))),
        ("spark", spark()),
        ("smoke", smoke(1)),
        ("puff", smoke(7)),
        ("ring", ring_()),
        ("slash", slash()),
        ("flame", flame()),
        ("petal", petal()),
        ("beam", beam()),
        ("rune", rune()),
        ("shadow", dot(128, (0, (*P.INK, 0.62)), (0.45, (*P.INK, 0.5)), (0.85, (*P.INK, 0.08)), (1, (*P.INK, 0)))),
        # Across a blade's ribbon from its tip inwards, along it from the newest end back.
        ("ribbon", shaded(64, 128, lambda u, v: (0.25 + 0.75 * step(0.55, 0.05, u)) * step(1, 0.55, u) * step(0, 0.75, v) * step(0, 0.04, u))),
        ("crescent", shaded(128, 128, crescent)),
        ("bolt", shaded(16, 64, lambda u, v: (1 - abs(2 * v - 1)) ** 1.5)),
        ("stream", shaded(64, 64, lambda u, v: (1 - abs(2 * v - 1)) ** 1.5 * (0.4 + 0.6 * (0.5 + 0.5 * math.cos(2 * math.pi * u)) ** 2))),
        ("edge", shaded(128, 128, lambda u, v: step(0.62, 1.3, math.hypot(2 * u - 1, 2 * v - 1)))),
        ("area", shaded(128, 128, area(lambda u, v: max(abs(2 * u - 1), abs(2 * v - 1))))),
        ("area_round", shaded(256, 256, area(lambda u, v: math.hypot(2 * u - 1, 2 * v - 1)))),
        ("area_sector", shaded(128, 128, area(lambda u, v: math.hypot(u, 1 - v)))),
    ):
        picture.png(os.path.join(particles, name + ".png"))
    flare(os.path.join(particles, "flare.png"))
    soft = drawing.clouds(256, 256, 4, 4, 51, 5)
    grey(os.path.join(noises, "clouds.png"), 256, spread(soft))
    with open(os.path.join(noises, "clouds.png.json"), "w", encoding="utf-8") as file:
        file.write('{"linear": true}\n')  # read as a number between 0 and 1
    grey(os.path.join(noises, "fine.png"), 256, spread(drawing.clouds(256, 256, 16, 16, 52, 4)))
    grey(os.path.join(noises, "cells.png"), 256, spread(cells(256, 8, 53)))
    veins = [1 - abs(2 * v - 1) for v in spread(drawing.clouds(256, 256, 5, 5, 54, 4))]
    grey(os.path.join(noises, "veins.png"), 256, [v**4 for v in spread(veins)])
    ordered = sorted(range(len(soft)), key=soft.__getitem__)  # every grey equally often: dissolves evenly
    even = [0.0] * len(soft)
    for place, i in enumerate(ordered):
        even[i] = place / (len(soft) - 1)
    grey(os.path.join(folder, "../../base/pictures/noise/dissolve.png"), 256, even)  # figures dissolve in any game
    sky(os.path.join(skies, "day.png"))


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "pictures"))
