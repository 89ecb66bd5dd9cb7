"""Item icons, skill icons and faces for the chat, drawn from smooth shapes."""
import math
import os

import palette as P
from drawing import Canvas, box, circle, linear, mirrored, moved, path, radial, ring, star, stroke

SIZE = 128
LINE = P.rgb("42263a")


class Icon(Canvas):
    """Parts with a dark line round them, lit from the upper left. turn tilts all that follows."""

    def __init__(self, turn=0.0, scale=1.0, dx=0.0, dy=0.0):
        super().__init__(SIZE, SIZE)
        self.place = dict(turn=turn, scale=scale, dx=dx, dy=dy, about=(64, 64))

    def put(self, shape, top, bottom=None, line=6.0, gloss=0.35):
        shape = moved(shape, **self.place)
        bottom = bottom or P.mix(top, LINE, 0.35)
        ys = [y for o in shape for _, y in o]
        xs = [x for o in shape for x, _ in o]
        if line:
            self.fill(stroke(shape, line), LINE)
        self.fill(shape, P.mix(bottom, LINE, 0.30))
        inside = self.mask(shape)
        self.fill(
            moved(shape, -2.2, -2.6),
            linear((min(xs), min(ys)), (min(xs) + (max(xs) - min(xs)) * 0.35, max(ys)), top, bottom),
            inside=inside,
        )
        if gloss:
            self.fill(stroke(shape, 4.4), P.mix(top, (1, 1, 1), 0.75), gloss, inside=inside)
            self.fill(
                moved(shape, 2.4, 2.8),
                linear((min(xs), min(ys)), (min(xs) + (max(xs) - min(xs)) * 0.35, max(ys)), top, bottom),
                inside=self.both(inside, self.mask(moved(shape, -2.2, -2.6))),
            )

    @staticmethod
    def both(a, b):
        """Where two masks overlap."""
        x0, y0 = max(a[0], b[0]), max(a[1], b[1])
        x1, y1 = min(a[0] + a[2], b[0] + b[2]), min(a[1] + a[3], b[1] + b[3])
        rows = [[a[4][y - a[1]][x - a[0]] * b[4][y - b[1]][x - b[0]] for x in range(x0, x1)] for y in range(y0, y1)]
        return x0, y0, max(0, x1 - x0), max(0, y1 - y0), rows

    def plain(self, shape, paint, opacity=1.0, **more):
        self.fill(moved(shape, **self.place), paint, opacity, **more)

    def mark(self, points, width, paint, taper=None, opacity=1.0):
        self.plain(stroke([points], width, False, taper), paint, opacity)

    def ground(self, y=113, rx=38):
        under = Canvas(SIZE, SIZE)
        under.fill(circle(64, y, rx, 7), LINE, 0.38, blur=6)
        under.paste(self, 0, 0)
        self.r, self.g, self.b, self.a = under.r, under.g, under.b, under.a
        return self


GOLD, GOLD2 = P.rgb("ffd873"), P.rgb("d98a35")
WOOD, WOOD2 = P.rgb("b97a4a"), P.rgb("7d4a34")
STEEL, STEEL2 = P.rgb("f0f5f4"), P.rgb("93a5b4")


def potion(colour, kind):
    c = Icon()
    dark = P.mix(colour, LINE, 0.45)
    bottle = {
        "round": "M50 44 L50 56 C20 66 20 112 64 112 C108 112 108 66 78 56 L78 44 Z",
        "cone": "M52 40 L52 60 L26 100 Q22 112 36 112 L92 112 Q106 112 102 100 L76 60 L76 40 Z",
        "tall": "M52 38 L52 52 Q38 56 38 70 L38 102 Q38 112 48 112 L80 112 Q90 112 90 102 L90 70 Q90 56 76 52 L76 38 Z",
        "heart": "M54 40 L54 50 C30 44 18 66 34 86 L64 114 L94 86 C110 66 98 44 74 50 L74 40 Z",
    }[kind]
    shape = path(bottle)
    c.put(shape, P.rgb("e9f7f4"), P.rgb("a9cdd0"), gloss=0)
    liquid = c.mask(moved(shape, 0, 0, 0.86, 0, (64, 82)))
    c.fill(
        [[(0, 70), (32, 66), (64, 72), (96, 67), (128, 70), (128, 128), (0, 128)]],
        linear((0, 68), (0, 112), P.mix(colour, (1, 1, 1), 0.25), colour, dark),
        inside=liquid,
    )
    c.fill(circle(64, 71, 34, 4.5), P.mix(colour, (1, 1, 1), 0.55), 0.8, inside=liquid)
    for x, y, r in ((52, 92, 4.5), (72, 98, 3.2), (66, 84, 2.6), (80, 86, 3.6)):
        c.fill(circle(x, y, r), (1, 1, 1), 0.4)
        c.fill(circle(x - r * 0.3, y - r * 0.3, r * 0.4), (1, 1, 1), 0.8)
    gleam = {
        "round": (44, 72, 36, 88, 44, 102),
        "cone": (52, 74, 44, 88, 38, 100),
        "tall": (47, 66, 45, 82, 47, 98),
        "heart": (44, 64, 40, 74, 48, 88),
    }[kind]
    c.line(path("M%d %d Q%d %d %d %d" % gleam)[0], 4.5, (1, 1, 1), lambda t: 0.25 + math.sin(math.pi * t), opacity=0.8)
    c.put(box(48, 35, 32, 9, 4), GOLD, GOLD2, 5)
    c.put(box(52, 18, 24, 18, 5), WOOD, WOOD2, 5)
    return c.ground()


def sword(blade, blade2, guard, width=15, gem=None, length=70, turn=45):
    c = Icon(turn, 1.0, 4, -4)
    top = 64 - length * 0.86
    c.put(
        [
            [
                (64, top - 14),
                (64 + width / 2, top + 4),
                (64 + width / 2, 84),
                (64 - width / 2, 84),
                (64 - width / 2, top + 4),
            ]
        ],
        blade,
        blade2,
    )
    c.plain([[(64, top - 10), (64 + width / 2 - 1, top + 4), (64 + width / 2 - 1, 83), (64, 83)]], blade2, 0.55)
    c.mark([(64, top + 4), (64, 80)], 2.2, (1, 1, 1), opacity=0.8)
    c.put(box(59, 88, 10, 26, 4), WOOD, WOOD2, 5.5)
    for y in (94, 101, 108):
        c.mark([(59.5, y), (68.5, y - 3)], 2.2, LINE, opacity=0.5)
    c.put(path("M40 80 Q64 90 88 80 L92 86 Q64 98 36 86 Z"), *guard)
    c.put(circle(64, 117, 6.5), *guard, 5)
    if gem:
        c.put(circle(64, 87, 5.5), P.mix(gem, (1, 1, 1), 0.35), gem, 4)
    return c


def axe():
    c = Icon(35, 1, 2, 2)
    c.put(box(59, 16, 11, 100, 5), WOOD, WOOD2)
    c.put(path("M66 22 Q92 10 104 22 Q112 44 100 64 Q86 56 66 56 Z"), STEEL, STEEL2)
    c.put(path("M62 28 L44 24 Q38 40 44 54 L62 50 Z"), STEEL, STEEL2)
    c.mark([(101, 25), (106, 43), (99, 60)], 3.5, (1, 1, 1), opacity=0.85)
    c.put(box(56, 24, 17, 32, 4), GOLD, GOLD2, 5)
    return c


def hammer():
    c = Icon(40, 1, 0, 4)
    c.put(box(58, 34, 12, 84, 5), WOOD, WOOD2)
    c.put(box(30, 10, 68, 36, 8), P.rgb("c7b9ad"), P.rgb("7d7180"))
    for x in (34, 82):
        c.put(box(x, 8, 12, 40, 4), GOLD, GOLD2, 5)
    c.put(star(64, 28, 10, 4.5, 4), P.rgb("aef3e6"), P.TEAL, 4)
    return c


def gear():
    c = Icon()
    teeth = [[(64 + r * math.cos(a), 64 + r * math.sin(a)) for k in range(8) for r, a in
              ((40, k * math.pi / 4 - 0.28), (54, k * math.pi / 4 - 0.17), (54, k * math.pi / 4 + 0.17), (40, k * math.pi / 4 + 0.28))]]  # fmt: skip
    c.put(teeth, STEEL, STEEL2)
    c.put(circle(64, 64, 19), P.rgb("6d7f95"), P.rgb("44506a"), 5, 0.15)
    return c


def bow():
    c = Icon(0, 1, 0, 0)
    c.mark([(30, 104), (104, 24)], 2.6, P.CREAM)
    wood = (
        [(24, 110)]
        + [
            (64 - 40 + 40 * t * 2 - 8 - 26 * math.sin(math.pi * t), 104 - 80 * t - 30 * math.sin(math.pi * t))
            for t in [i / 14 for i in range(15)]
        ]
        + [(110, 18)]
    )
    c.plain(stroke([wood], 17, False, lambda t: 0.45 + 0.55 * math.sin(math.pi * t)), LINE)
    c.plain(
        stroke([wood], 10.5, False, lambda t: 0.35 + 0.65 * math.sin(math.pi * t)),
        linear((20, 20), (80, 90), P.rgb("e0a060"), WOOD2),
    )
    c.plain(stroke([[(x - 2, y - 2) for x, y in wood]], 3, False), P.rgb("ffdca0"), 0.7)
    c.mark(wood[7:10], 13, P.CORAL)
    c.mark([(50, 48), (104, 102)], 9, LINE)
    c.mark([(50, 48), (104, 102)], 4.5, P.rgb("e3b780"))
    c.put([[(36, 34), (56, 44), (46, 54)]], STEEL, STEEL2, 5)
    for k in (0, 8):
        c.put([[(92 + k, 90 + k), (104 + k, 88 + k), (112 + k, 98 + k), (100 + k, 98 + k)]], P.CORAL, P.WINE, 4, 0)
        c.put([[(90 + k, 92 + k), (88 + k, 104 + k), (98 + k, 112 + k), (98 + k, 100 + k)]], P.CORAL, P.WINE, 4, 0)
    return c


def staff(colour, wand=False):
    c = Icon(42, 1, 0, 6 if not wand else 2)
    c.put(box(59.5, 34, 9, 84 if not wand else 70, 4), WOOD, WOOD2)
    if wand:
        c.fill(circle(88, 36, 34), radial((88, 36), 34, (*colour, 0.8), (*colour, 0)))
        c.put(star(64, 26, 25, 11, 5), P.mix(colour, (1, 1, 1), 0.5), colour)
        c.put(box(56, 46, 16, 8, 3), GOLD, GOLD2, 5)
    else:
        c.put(path("M64 44 C34 40 34 6 58 4 C46 12 48 28 64 30 C80 28 82 12 70 4 C94 6 94 40 64 44 Z"), GOLD, GOLD2)
        c.fill(moved(circle(64, 17, 26), **c.place), (*colour, 0.35), blur=8)
        c.put(circle(64, 17, 11), P.mix(colour, (1, 1, 1), 0.55), colour, 5)
        c.plain(circle(60, 13, 3.4), (1, 1, 1), 0.9)
        c.put(box(55, 44, 18, 8, 3), GOLD, GOLD2, 5)
    return c


def spear():
    c = Icon(45, 1.05, 4, -2)
    c.put(box(60, 34, 8, 88, 4), WOOD, WOOD2)
    c.put([[(64, -4), (77, 20), (70, 40), (58, 40), (51, 20)]], STEEL, STEEL2)
    c.plain([[(64, 0), (75, 20), (69, 38), (64, 38)]], STEEL2, 0.6)
    c.put(path("M54 40 L74 40 L78 58 L70 54 L64 62 L58 54 L50 58 Z"), P.CORAL, P.WINE, 5)
    return c


def shield(main, dark, kind):
    c = Icon()
    shape = path("M64 10 Q84 22 108 20 Q112 82 64 118 Q16 82 20 20 Q44 22 64 10 Z") if kind else circle(64, 64, 52)
    inner = moved(shape, 0, 0, 0.80, 0, (64, 62))
    c.put(shape, GOLD, GOLD2)
    c.put(inner, main, dark, 4)
    if kind:
        c.fill([[(64, 0), (128, 0), (128, 128), (64, 128)]], LINE, 0.16, inside=inner)
        c.put(star(64, 58, 25, 11, 5), P.rgb("fff3c0"), GOLD2, 5)
    else:
        for k in range(4):
            c.put(moved([[(60, 20), (68, 20), (68, 52), (60, 52)]], turn=90 * k, about=(64, 64)), GOLD, GOLD2, 4)
        c.put(circle(64, 64, 15), STEEL, STEEL2, 5)
        for k in range(8):
            a = math.pi / 8 + k * math.pi / 4
            c.fill(circle(64 + 46 * math.cos(a), 64 + 46 * math.sin(a), 2.8), P.rgb("fff3c0"))
    return c.ground(119, 30)


def helmet():
    c = Icon()
    c.put(path("M70 30 C84 -2 112 14 104 50 C98 36 84 34 70 34 Z"), P.CORAL, P.WINE)
    c.put(path("M22 74 C18 24 110 24 106 74 L106 104 L84 112 L80 78 L48 78 L44 112 L22 104 Z"), STEEL, STEEL2)
    c.put(box(18, 66, 92, 12, 5), GOLD, GOLD2, 5)
    c.put([[(59, 26), (69, 26), (68, 98), (64, 104), (60, 98)]], GOLD, GOLD2, 5)
    return c.ground(116, 34)


def armour():
    c = Icon()
    c.put(
        path("M40 18 Q64 36 88 18 L112 34 L104 60 L92 56 L94 108 Q64 120 34 108 L36 56 L24 60 L16 34 Z"),
        P.rgb("6fc0b4"),
        P.rgb("2f6f78"),
    )
    c.put(path("M44 46 Q64 58 84 46 L82 78 Q64 88 46 78 Z"), STEEL, STEEL2, 5)
    c.put(box(34, 86, 60, 11, 4), WOOD, WOOD2, 5)
    c.put(box(56, 83, 16, 17, 4), GOLD, GOLD2, 5)
    for k in (0, 1):
        s = path("M14 34 Q24 14 42 18 Q46 32 32 46 Q18 48 14 34 Z")
        c.put(mirrored(s, 64) if k else s, GOLD, GOLD2)
    return c.ground(117, 34)


def boots():
    c = Icon()
    for dx, dy in ((22, -6), (-6, 4)):
        c.put(moved(path("M44 22 L78 22 L76 70 Q100 76 102 96 L102 102 L42 102 Z"), dx - 8, dy), WOOD, WOOD2)
        c.put(moved(box(38, 100, 68, 9, 4), dx - 8, dy), P.rgb("7d5a4a"), P.rgb("4d3434"), 5)
        c.put(moved(box(39, 17, 44, 14, 5), dx - 8, dy), P.CREAM, P.rgb("d0b48a"), 5)
        c.put(moved(box(45, 62, 32, 7, 3), dx - 8, dy), GOLD, GOLD2, 4)
    return c.ground(117, 44)


def glove():
    c = Icon(-8)
    c.put(
        path(
            "M40 84 L36 50 Q34 40 42 40 L44 22 Q50 14 56 22 L58 38 L60 16 Q67 8 73 16 L73 38 L78 20 Q85 14 90 22 L86 50 L98 42 Q108 42 104 52 L86 84 Z"
        ),
        P.rgb("e39a6a"),
        P.rgb("9a5040"),
    )
    c.put(path("M36 82 L90 82 L96 114 Q64 122 30 114 Z"), P.rgb("6fc0b4"), P.rgb("2f6f78"))
    c.put(box(33, 78, 60, 10, 4), GOLD, GOLD2, 5)
    return c.ground(119, 34)


def jewel_ring(colour):
    c = Icon()
    c.put(ring(64, 80, 34, 22), GOLD, GOLD2)
    c.put([[(40, 34), (52, 18), (76, 18), (88, 34), (64, 62)]], P.mix(colour, (1, 1, 1), 0.4), colour)
    c.fill([[(52, 18), (76, 18), (70, 34), (58, 34)]], (1, 1, 1), 0.5)
    c.fill([[(70, 34), (88, 34), (64, 62)]], LINE, 0.22)
    return c.ground(118, 30)


def necklace():
    c = Icon()
    chain = [
        (64 + 44 * math.sin(a), 46 - 36 * math.cos(a)) for a in [-math.pi + 2 * math.pi * i / 30 for i in range(31)]
    ]
    for x, y in chain:
        c.fill(circle(x, y, 5.6), LINE)
    for x, y in chain:
        c.fill(circle(x, y, 3.4), GOLD)
    c.put(circle(64, 92, 21), GOLD, GOLD2)
    c.put(path("M64 78 C78 92 76 106 64 106 C52 106 50 92 64 78 Z"), P.rgb("9fe6ff"), P.BLUE, 5)
    return c.ground(119, 24)


def cape():
    c = Icon()
    c.put(
        path("M46 22 L82 22 Q92 70 108 106 Q94 116 84 106 Q74 118 64 108 Q54 118 44 106 Q34 116 20 106 Q36 70 46 22 Z"),
        P.rgb("f08a66"),
        P.rgb("973a44"),
    )
    for x in (50, 64, 78):
        c.mark([(64 + (x - 64) * 0.5, 40), (64 + (x - 64) * 2.0, 100)], 4, LINE, lambda t: t, 0.28)
    c.put(path("M40 14 Q64 30 88 14 L92 26 Q64 44 36 26 Z"), P.CREAM, P.rgb("d0b48a"))
    c.put(circle(64, 31, 7), GOLD, GOLD2, 5)
    return c.ground(117, 40)


def gem(colour, kind):
    c = Icon()
    light, dark = P.mix(colour, (1, 1, 1), 0.55), P.mix(colour, LINE, 0.45)
    if kind == 0:  # cut stone
        c.put([[(34, 28), (94, 28), (114, 54), (64, 112), (14, 54)]], colour, dark, 7, 0)
        for p, tone, o in (
            ([(34, 28), (94, 28), (80, 54), (48, 54)], light, 0.9),
            ([(34, 28), (48, 54), (14, 54)], light, 0.45),
            ([(94, 28), (114, 54), (80, 54)], dark, 0.25),
            ([(14, 54), (48, 54), (64, 112)], light, 0.22),
            ([(80, 54), (114, 54), (64, 112)], dark, 0.5),
        ):
            c.fill([p], tone, o)
    elif kind == 1:  # tall crystal
        c.put([[(64, 8), (92, 34), (86, 96), (64, 118), (42, 96), (36, 34)]], colour, dark, 7, 0)
        for p, tone, o in (
            ([(64, 8), (36, 34), (56, 42)], light, 0.9),
            ([(64, 8), (92, 34), (56, 42)], light, 0.35),
            ([(36, 34), (56, 42), (54, 98), (42, 96)], light, 0.4),
            ([(92, 34), (56, 42), (54, 98), (86, 96)], dark, 0.28),
            ([(54, 98), (86, 96), (64, 118)], dark, 0.55),
        ):
            c.fill([p], tone, o)
    else:  # round
        c.put(circle(64, 64, 46), light, colour, 7, 0)
        for k in range(8):
            a, b = math.pi / 4 * k, math.pi / 4 * (k + 1)
            outer = [(64 + 45 * math.cos(t), 64 + 45 * math.sin(t)) for t in (a, b)]
            inner = [(64 + 26 * math.cos(t), 64 + 26 * math.sin(t)) for t in (b, a)]
            c.fill([outer + inner], dark if k in (0, 1, 7, 2) else light, 0.18 + 0.12 * (k % 3))
        c.fill(
            [[(64 + 26 * math.cos(math.pi / 4 * k), 64 + 26 * math.sin(math.pi / 4 * k)) for k in range(8)]], light, 0.5
        )
    for x, y, r in ((46, 38, 11), (92, 88, 6)):
        c.fill(star(x, y, r, r * 0.22, 4), (1, 1, 1), 0.95)
    return c.ground(119, 24)


def scroll(seal, mark):
    c = Icon(-10)
    c.put(box(28, 26, 72, 76, 3), P.rgb("fff3d0"), P.rgb("e3c28a"))
    for y, w in ((46, 44), (55, 50), (64, 36)):
        c.mark([(40, y), (40 + w, y)], 3, P.rgb("a47a55"), opacity=0.75)
    for y in (22, 102):
        c.put(box(20, y - 9, 88, 18, 9), P.rgb("ffe9b8"), P.rgb("cf9f63"))
        for x in (14, 104):
            c.put(box(x, y - 6, 10, 12, 4), P.mix(seal, (1, 1, 1), 0.2), seal, 5)
    if mark:
        c.put(circle(76, 82, 13), P.mix(seal, (1, 1, 1), 0.25), seal, 5)
        c.fill(star(79, 80, 7, 3, 5), P.CREAM, 0.85)
    return c


def book(colour):
    c = Icon(-8)
    c.put(path("M26 20 L88 14 Q100 14 100 26 L102 100 L40 112 Q26 112 26 98 Z"), P.mix(colour, (1, 1, 1), 0.2), colour)
    c.put(path("M34 102 Q34 94 44 94 L100 86 L102 98 L44 108 Q34 110 34 102 Z"), P.rgb("fff3d6"), P.rgb("dcc094"), 4, 0)
    c.put(star(65, 54, 20, 9, 6), GOLD, GOLD2, 5)
    for x, y in ((36, 30), (90, 24), (36, 84), (91, 77)):
        c.put(circle(x, y, 5), GOLD, GOLD2, 4)
    return c.ground(118, 36)


def chart():
    c = Icon()
    c.put(
        [[(14, 30), (46, 20), (82, 30), (114, 20), (114, 98), (82, 108), (46, 98), (14, 108)]],
        P.rgb("ffeec4"),
        P.rgb("dfb880"),
    )
    for a, b in (((46, 20), (46, 98)), ((82, 30), (82, 108))):
        c.line([a, b], 3, LINE, opacity=0.3)
    c.fill(path("M20 70 Q40 50 60 66 Q80 80 108 56 L108 92 L82 100 L46 90 L20 98 Z"), P.rgb("8fc6bc"), 0.75)
    for i in range(6):
        c.line([(28 + i * 12, 46 + 9 * math.sin(i)), (34 + i * 12, 48 + 9 * math.sin(i + 0.6))], 4, P.RED)
    c.line([(92, 40), (104, 52)], 6, P.RED)
    c.line([(104, 40), (92, 52)], 6, P.RED)
    return c.ground(117, 42)


def letter():
    c = Icon(-6)
    c.put(box(14, 32, 100, 68, 7), P.rgb("fffaf0"), P.rgb("e6cfa6"))
    c.put([[(17, 35), (111, 35), (64, 74)]], P.rgb("fff3da"), P.rgb("dcbd8e"), 5)
    c.put(circle(64, 72, 14), P.rgb("f08a66"), P.RED, 5)
    c.fill(path("M64 80 L55 71 Q55 63 64 68 Q73 63 73 71 Z"), P.CREAM, 0.9)
    return c.ground(111, 42)


def apple():
    c = Icon()
    c.put(
        path("M64 42 C38 26 16 44 20 72 C24 104 50 118 64 108 C78 118 104 104 108 72 C112 44 90 26 64 42 Z"),
        P.rgb("ff8f6a"),
        P.rgb("b8323a"),
    )
    c.plain(circle(42, 60, 9, 14, 25), (1, 1, 1), 0.45)
    c.line([(64, 44), (66, 28), (74, 16)], 9, LINE)
    c.line([(64, 44), (66, 28), (74, 16)], 4, WOOD)
    c.put(path("M70 30 Q82 10 106 18 Q96 38 70 30 Z"), P.rgb("b9dc6a"), P.LEAF_DARK, 5)
    return c.ground(115, 34)


def cake():
    """The honey cake of the world: things.py."""
    c = Icon()
    c.put(path("M16 62 L16 88 Q20 110 64 110 Q108 110 112 88 L112 62 Z"), P.rgb("e0a868"), P.rgb("a4663f"))
    c.put(
        path("M12 58 C12 38 36 28 64 28 C92 28 116 38 116 58 Q116 72 106 74 Q98 90 88 78 Q76 94 64 82 Q50 96 40 79 Q30 88 22 74 Q12 72 12 58 Z"),
        P.rgb("ffd070"),
        P.rgb("e29a3a"),
    )
    for x, y in ((32, 54), (46, 67), (82, 67), (96, 54), (82, 41), (46, 41)):
        c.put(circle(x, y, 8, 6), P.rgb("fff6e0"), P.rgb("e8d3b0"), 3, 0)
    c.put(circle(64, 46, 14), P.rgb("ff7a62"), P.rgb("b8323a"), 5)
    c.plain(circle(59, 41, 4, 3), (1, 1, 1), 0.7)
    return c.ground(112, 42)


def fish():
    c = Icon(-20)
    c.put(path("M88 64 L116 42 Q110 64 116 88 Z"), P.rgb("f8b070"), P.CORAL)
    c.put(path("M52 36 Q66 20 82 34 L78 46 Z"), P.rgb("f8b070"), P.CORAL, 5)
    c.put(path("M12 66 C28 34 70 32 98 64 C70 98 28 96 12 66 Z"), P.rgb("a6e0e0"), P.rgb("3f86a0"))
    c.plain(path("M20 74 Q50 92 88 72 Q60 98 20 74 Z"), P.CREAM, 0.8)
    c.plain(circle(34, 60, 7.5), (1, 1, 1))
    c.plain(circle(33, 60, 4), LINE)
    for x in (54, 66, 78):
        c.mark([(x, 54), (x + 5, 63), (x, 72)], 3, P.NAVY, opacity=0.45)
    return c


def herb():
    """The bundle of herbs of the world: things.py."""
    c = Icon()
    stalks = ((-34, 50), (34, 50), (-18, 34), (18, 34), (0, 26))
    for x, y in stalks:
        c.line([(64 - x * 0.55, 114), (64, 84), (64 + x, y)], 10, LINE)
    for x, y in stalks:
        c.line([(64 - x * 0.55, 114), (64, 84), (64 + x, y)], 5, P.LEAF_DARK)
        lean = x * 0.9
        for dx, dy, turn in ((-11, 12, -50), (11, 12, 50), (0, 0, 0)):
            leaf = circle(64 + x + dx, y + dy, 8, 15, turn + lean)
            c.put(leaf, P.rgb("b9dc6a"), P.LEAF_DARK, 4)
    c.put(box(50, 78, 28, 13, 5), P.rgb("ff9a84"), P.CORAL, 5)
    c.put(path("M66 86 L86 104 L74 106 L70 114 L58 90 Z"), P.rgb("ff9a84"), P.CORAL, 4)
    return c.ground(117, 28)


def coin():
    c = Icon()
    for dx, dy in ((18, 14), (-16, 10), (0, -12)):
        c.put(circle(64 + dx, 66 + dy, 33), STEEL, STEEL2)
        c.fill(ring(64 + dx, 66 + dy, 27, 24), P.mix(STEEL2, LINE, 0.4), 0.6)
        c.put(star(64 + dx, 66 + dy, 15, 7, 5), (1, 1, 1), STEEL2, 3, 0)
    return c.ground(113, 40)


def bag():
    c = Icon()
    c.put(path("M44 34 C8 62 8 114 64 114 C120 114 120 62 84 34 Z"), P.rgb("d99a62"), P.rgb("8a5038"))
    c.put(path("M38 14 Q52 24 64 16 Q76 24 90 14 L82 34 L46 34 Z"), P.rgb("e8b07a"), P.rgb("a4663f"))
    c.put(box(40, 30, 48, 10, 5), P.CORAL, P.WINE, 5)
    c.put(circle(64, 78, 19), GOLD, GOLD2, 5)
    c.put(star(64, 78, 11, 5, 5), P.rgb("fff0b0"), P.rgb("eeab48"), 3, 0)
    return c.ground(117, 40)


def key():
    c = Icon(40)
    c.put(ring(64, 32, 24, 12), GOLD, GOLD2)
    c.put(path("M59 54 L69 54 L69 116 L59 116 Z"), GOLD, GOLD2)
    c.put(path("M68 92 L86 92 L86 100 L78 100 L78 106 L86 106 L86 114 L68 114 Z"), GOLD, GOLD2)
    c.put(circle(64, 57, 8), P.rgb("ffb098"), P.RED, 5)
    return c


def chest():
    c = Icon()
    c.put(path("M14 58 C14 18 114 18 114 58 Z"), P.rgb("c98a54"), WOOD2)
    c.put(box(14, 56, 100, 52, 6), P.rgb("b0734a"), P.rgb("6f4030"))
    for x in (26, 90):
        c.put(
            path(
                "M%d 29 L%d 24 L%d 108 L%d 108 Z" % (x, x + 12, x + 12, x)
                if x < 60
                else "M%d 24 L%d 29 L%d 108 L%d 108 Z" % (x, x + 12, x + 12, x)
            ),
            GOLD,
            GOLD2,
            5,
        )
    c.put(box(12, 52, 104, 11, 4), GOLD, GOLD2, 5)
    c.put(box(52, 50, 24, 28, 6), P.rgb("fff0b0"), GOLD2, 5)
    c.fill(circle(64, 62, 4.5), LINE)
    c.fill(box(62, 62, 4, 10, 1), LINE)
    return c.ground(113, 46)


def feather():
    c = Icon(38)
    c.put(path("M64 6 C92 24 90 70 68 94 L60 94 C38 70 36 24 64 6 Z"), P.rgb("fff8ea"), P.rgb("f0a58a"))
    for y in (34, 50, 66):
        c.mark([(64, y + 10), (44 + (y - 34) * 0.1, y)], 2.6, P.rgb("c9705f"), opacity=0.6)
        c.mark([(64, y + 10), (84 - (y - 34) * 0.1, y)], 2.6, P.rgb("c9705f"), opacity=0.6)
    c.mark([(64, 16), (64, 122)], 7, LINE)
    c.mark([(64, 18), (64, 120)], 3, GOLD)
    return c


def lantern():
    c = Icon()
    c.fill(circle(64, 70, 58), radial((64, 70), 58, (*P.AMBER, 0.75), (*P.AMBER, 0)))
    c.put(ring(64, 18, 12, 6), GOLD, GOLD2, 5)
    c.put([[(42, 46), (86, 46), (92, 96), (36, 96)]], P.rgb("fff6c8"), P.rgb("f6a640"))
    c.fill(path("M64 54 C80 72 76 90 64 90 C52 90 48 72 64 54 Z"), P.rgb("fffdea"))
    for x in (54, 74):
        c.line([(64 + (x - 64) * 0.8, 46), (64 + (x - 64) * 1.15, 96)], 4, LINE)
    c.put(path("M30 48 Q50 42 54 24 L74 24 Q78 42 98 48 Z"), P.rgb("9a6a72"), P.rgb("4d3a50"))
    c.put(box(30, 94, 68, 14, 5), P.rgb("9a6a72"), P.rgb("4d3a50"))
    return c.ground(115, 34)


def egg():
    c = Icon()
    shape = path("M64 12 C92 14 106 58 104 78 C102 104 84 116 64 116 C44 116 26 104 24 78 C22 58 36 14 64 12 Z")
    c.put(shape, P.rgb("fff4da"), P.rgb("e0a98c"))
    body = c.mask(moved(shape, 0, 0, 0.94, 0, (64, 64)))
    for y in (52, 82):
        c.fill(
            stroke([[(10 + 9 * i, y + (7 if i % 2 else -7)) for i in range(13)]], 7, False), P.TEAL, 0.85, inside=body
        )
    for x, y in ((44, 67), (64, 67), (84, 67), (54, 98), (74, 98), (64, 34)):
        c.fill(circle(x, y, 4.5), P.CORAL, 0.9, inside=body)
    c.fill(circle(46, 40, 7, 12, 22), (1, 1, 1), 0.6)
    return c.ground(118, 30)


def heart():
    c = Icon()
    c.put(path("M64 112 L20 66 C0 36 36 8 64 38 C92 8 128 36 108 66 Z"), P.rgb("ff9a84"), P.rgb("c0323f"))
    c.fill(circle(40, 44, 9, 13, 35), (1, 1, 1), 0.6)
    return c.ground(117, 24)


ITEMS = {
    "potion_red": lambda: potion(P.rgb("e8504a"), "round"),
    "potion_blue": lambda: potion(P.rgb("4a94dc"), "round"),
    "potion_green": lambda: potion(P.rgb("74b84a"), "cone"),
    "potion_gold": lambda: potion(P.rgb("f2ae3a"), "tall"),
    "potion_violet": lambda: potion(P.rgb("9a62cc"), "cone"),
    "elixir": lambda: potion(P.rgb("ee6a8c"), "heart"),
    "sword_iron": lambda: sword(STEEL, STEEL2, (P.rgb("b7a9a0"), P.rgb("6f6270"))),
    "sword_gold": lambda: sword(P.rgb("fff6cf"), P.rgb("e0a64a"), (GOLD, GOLD2), 17, P.CORAL),
    "sword_crystal": lambda: sword(P.rgb("d6fbf6"), P.rgb("4fa9b8"), (GOLD, GOLD2), 20, P.VIOLET),
    "dagger": lambda: sword(STEEL, STEEL2, (GOLD, GOLD2), 16, P.TEAL, 40),
    "axe": axe,
    "hammer": hammer,
    "gear": gear,
    "bow": bow,
    "spear": spear,
    "staff": lambda: staff(P.rgb("58cfc0")),
    "wand": lambda: staff(P.rgb("ffc64a"), True),
    "shield_round": lambda: shield(P.rgb("d97a5a"), P.rgb("8f3a40"), 0),
    "shield_star": lambda: shield(P.rgb("64b4c4"), P.rgb("2f5f86"), 1),
    "helmet": helmet,
    "armour": armour,
    "boots": boots,
    "gloves": glove,
    "ring": lambda: jewel_ring(P.rgb("e0486a")),
    "necklace": necklace,
    "cape": cape,
    "ruby": lambda: gem(P.rgb("e0485a"), 0),
    "sapphire": lambda: gem(P.rgb("4a86d8"), 0),
    "emerald": lambda: gem(P.rgb("4fb872"), 1),
    "amber": lambda: gem(P.rgb("f2a23a"), 2),
    "amethyst": lambda: gem(P.rgb("9a62cc"), 1),
    "pearl": lambda: gem(P.rgb("e8cfe0"), 2),
    "scroll_plain": lambda: scroll(P.rgb("a0633f"), False),
    "scroll_seal": lambda: scroll(P.rgb("c9443c"), True),
    "scroll_rare": lambda: scroll(P.rgb("7a55b0"), True),
    "book": lambda: book(P.rgb("3f8f86")),
    "map": chart,
    "letter": letter,
    "apple": apple,
    "cake": cake,
    "fish": fish,
    "herb": herb,
    "coins": coin,
    "purse": bag,
    "key": key,
    "chest": chest,
    "feather": feather,
    "lantern": lantern,
    "egg": egg,
    "heart": heart,
}


# ---- skills: a glowing sign on a coloured ground ----


def skill(a, b, light, draw):
    c = Canvas(SIZE, SIZE)
    c.fill(box(3, 3, 122, 122, 26), LINE)
    c.fill(box(6, 6, 116, 116, 23), linear((0, 0), (0, 128), GOLD, GOLD2))
    inner = box(11, 11, 106, 106, 19)
    c.fill(inner, LINE)
    c.fill(box(13, 13, 102, 102, 17), radial((64, 58), 78, a, b))
    for k in range(12):
        c.fill(
            moved([[(60, 58), (68, 58), (78, -40), (50, -40)]], turn=30 * k, about=(64, 62)),
            light,
            0.09,
            inside=box(13, 13, 102, 102, 17),
        )
    inside = c.mask(box(13, 13, 102, 102, 17))
    for shape, paint in draw():
        c.fill(shape, light, 0.75, blur=9, inside=inside)
        c.fill(stroke(shape, 5), P.mix(b, LINE, 0.55), inside=inside)
        c.fill(shape, paint, inside=inside)
    c.fill(box(16, 15, 96, 30, 14), (1, 1, 1), 0.14)
    return c


def arc_shape(x, y, r, a, b, width):
    """A sickle from angle a to b."""
    outer = [
        (x + r * math.cos(math.radians(a + (b - a) * i / 24)), y + r * math.sin(math.radians(a + (b - a) * i / 24)))
        for i in range(25)
    ]
    inner = []
    for i in range(25):
        t = i / 24
        q = math.radians(b + (a - b) * t)
        k = r - width * math.sin(math.pi * t) ** 0.8
        inner.append((x + k * math.cos(q), y + k * math.sin(q)))
    return [outer + inner]


def up_down(light, colour):
    return linear((0, 24), (0, 104), light, colour)


SKILLS = {
    "slash": lambda: skill(
        P.rgb("f6926a"),
        P.rgb("8f2f3f"),
        P.rgb("ffd9a8"),
        lambda: [
            (arc_shape(46, 84, 62, -100, 12, 26), up_down((1, 1, 1), P.rgb("ffc890"))),
            (arc_shape(36, 98, 44, -95, 5, 14), up_down((1, 1, 1), P.rgb("ffb070"))),
        ],
    ),
    "fire": lambda: skill(
        P.rgb("ffb04a"),
        P.rgb("a8322f"),
        P.rgb("ffe08a"),
        lambda: [
            (
                path(
                    "M66 18 C72 42 98 54 94 80 C92 100 78 108 64 108 C48 108 34 98 34 78 C34 64 44 58 46 44 C54 50 58 56 58 62 C66 50 68 36 66 18 Z"
                ),
                up_down(P.rgb("fff3b0"), P.rgb("f2683a")),
            ),
            (
                path(
                    "M66 62 C72 74 82 78 80 90 C78 102 50 102 48 88 C48 80 56 78 58 70 C62 74 64 76 64 78 C67 74 67 68 66 62 Z"
                ),
                P.rgb("fffbe0"),
            ),
        ],
    ),
    "frost": lambda: skill(
        P.rgb("8fdcf0"),
        P.rgb("2f568f"),
        P.rgb("e8fbff"),
        lambda: [
            (
                [
                    o
                    for k in range(6)
                    for o in moved(
                        [
                            [(61, 64), (61, 24), (64, 18), (67, 24), (67, 64)],
                            [(64, 42), (76, 30), (79, 33), (67, 46)],
                            [(64, 42), (61, 46), (49, 33), (52, 30)],
                        ],
                        turn=60 * k,
                        about=(64, 64),
                    )
                ],
                up_down((1, 1, 1), P.rgb("b4e8fa")),
            )
        ],
    ),
    "heal": lambda: skill(
        P.rgb("b6df7a"),
        P.rgb("3a7a52"),
        P.rgb("f4ffd0"),
        lambda: [
            (
                path("M52 26 L76 26 L76 52 L102 52 L102 76 L76 76 L76 102 L52 102 L52 76 L26 76 L26 52 L52 52 Z"),
                up_down((1, 1, 1), P.rgb("d4f2a0")),
            )
        ],
    ),
    "guard": lambda: skill(
        P.rgb("f2cf7a"),
        P.rgb("9a5a35"),
        P.rgb("fff3c0"),
        lambda: [
            (
                path("M64 22 Q80 32 98 30 Q100 82 64 106 Q28 82 30 30 Q48 32 64 22 Z"),
                up_down(P.rgb("fffbe8"), P.rgb("eeb552")),
            ),
            (star(64, 62, 21, 9, 5), P.rgb("b8612f")),
        ],
    ),
    "thunder": lambda: skill(
        P.rgb("b48ae0"),
        P.rgb("41307a"),
        P.rgb("fff0a0"),
        lambda: [
            ([[(74, 16), (36, 70), (60, 70), (50, 112), (94, 52), (68, 52)]], up_down(P.rgb("fffde0"), P.rgb("ffc83a")))
        ],
    ),
    "wind": lambda: skill(
        P.rgb("8fe0c4"),
        P.rgb("276a72"),
        P.rgb("eafff4"),
        lambda: [
            (
                stroke([path(p)[0]], 10, False, lambda t: 0.35 + 0.65 * min(1, t * 1.6)),
                up_down((1, 1, 1), P.rgb("b8f0dc")),
            )
            for p in (
                "M22 52 L78 52 C100 52 98 26 80 28 Q72 30 73 38",
                "M30 70 L92 70 C112 70 106 98 90 92 Q84 88 87 82",
                "M24 88 L60 88 C74 88 72 106 60 103",
            )
        ],
    ),
    "stars": lambda: skill(
        P.rgb("d08ad0"),
        P.rgb("4a2f72"),
        P.rgb("ffe8ff"),
        lambda: [
            (star(58, 68, 38, 15, 5), up_down(P.rgb("fffbe0"), P.rgb("ffc25a"))),
            (star(96, 34, 14, 5, 4), (1, 1, 1)),
            (star(98, 96, 9, 3.5, 4), (1, 1, 1)),
        ],
    ),
}


# ---- faces for the chat ----


def bow_line(x, y, half, depth):
    """A curved line that hangs below y, or stands above it."""
    return [(x + half * math.cos(a), y + depth * math.sin(a)) for a in [math.pi * i / 12 for i in range(13)]]


def face(eyes, mouth, extra="", colours=(P.rgb("ffe480"), P.rgb("f2a63c"))):
    c = Canvas(SIZE, SIZE)
    c.fill(circle(64, 116, 36, 6), LINE, 0.3, blur=5)
    c.fill(circle(64, 62, 53), LINE)
    c.fill(circle(64, 62, 49.5), P.mix(colours[1], P.RED, 0.3))
    c.fill(circle(63, 59, 48), linear((30, 14), (74, 112), *colours), inside=circle(64, 62, 49.5))
    c.fill(circle(48, 28, 20, 9, -28), (1, 1, 1), 0.4)
    if "blush" in extra:
        for x in (30, 98):
            c.fill(circle(x, 76, 10, 7), P.CORAL, 0.6, blur=4)
    ink = P.rgb("5a2f34")
    for k, x in ((-1, 44), (1, 84)):
        kind = eyes if isinstance(eyes, str) else eyes[0 if k < 0 else 1]
        if kind == "open":
            c.fill(circle(x, 54, 7.5, 10.5), ink)
            c.fill(circle(x + 2, 49.5, 2.8, 3.4), (1, 1, 1))
        elif kind == "big":
            c.fill(circle(x, 53, 13, 15), (1, 1, 1))
            c.fill(stroke(circle(x, 53, 13, 15), 3), ink)
            c.fill(circle(x, 55, 6.5, 8), ink)
            c.fill(circle(x + 2, 51, 2.5), (1, 1, 1))
        elif kind == "happy":
            c.line(bow_line(x, 59, 11, -11), 6.5, ink)
        elif kind == "shut":
            c.line(bow_line(x, 51, 11, 8), 6, ink)
        elif kind == "squeeze":
            c.line([(x + k * 9, 44), (x - k * 8, 53), (x + k * 9, 62)], 6.5, ink)
        elif kind == "heart":
            c.fill(moved(path("M0 16 L-13 2 C-19 -8 -8 -16 0 -7 C8 -16 19 -8 13 2 Z"), x, 53, 1.05), P.RED)
        elif kind == "star":
            c.fill(star(x, 54, 16, 7, 5), P.rgb("fffbe0"))
            c.fill(stroke(star(x, 54, 16, 7, 5), 3), P.rgb("d9703a"))
        elif kind == "x":
            c.line([(x - 8, 46), (x + 8, 62)], 6, ink)
            c.line([(x + 8, 46), (x - 8, 62)], 6, ink)
        elif kind == "angry":
            c.fill(circle(x, 58, 7, 8.5), ink)
            c.line([(x + k * 13, 39), (x - k * 10, 49)], 6.5, ink)
        elif kind == "sad":
            c.fill(circle(x, 57, 7.5, 9.5), ink)
            c.fill(circle(x + 2, 53, 2.8), (1, 1, 1))
            c.line([(x + k * 13, 45), (x - k * 8, 37)], 5.5, ink)
        elif kind == "flat":
            c.line([(x - 11, 54), (x + 11, 54)], 6.5, ink)
        elif kind == "swirl":
            c.line(
                [
                    (x + (2 + i * 0.62) * math.cos(i * 0.62), 54 + (2 + i * 0.62) * math.sin(i * 0.62))
                    for i in range(18)
                ],
                3.6,
                ink,
            )
        elif kind == "side":
            c.fill(circle(x, 54, 11, 11), (1, 1, 1))
            c.fill(stroke(circle(x, 54, 11, 11), 3), ink)
            c.fill(circle(x + 5, 55, 5.5), ink)
    if mouth == "smile":
        c.line(bow_line(64, 78, 20, 14), 6.5, ink)
    elif mouth in ("grin", "laugh"):
        shape = path(
            "M38 74 Q64 80 90 74 Q88 106 64 106 Q40 106 38 74 Z"
            if mouth == "laugh"
            else "M42 76 Q64 82 86 76 Q84 98 64 98 Q44 98 42 76 Z"
        )
        c.fill(shape, P.rgb("7d2a38"))
        c.fill(circle(64, 106, 17, 11), P.rgb("f2806f"), inside=shape)
        c.fill(box(40, 70, 48, 12, 3), (1, 1, 1), inside=shape)
        c.fill(stroke(shape, 4), ink)
    elif mouth == "frown":
        c.line(bow_line(64, 92, 18, -12), 6.5, ink)
    elif mouth == "o":
        c.fill(circle(64, 87, 9, 12), P.rgb("7d2a38"))
        c.fill(stroke(circle(64, 87, 9, 12), 4), ink)
    elif mouth == "flat":
        c.line([(48, 86), (80, 86)], 6.5, ink)
    elif mouth == "wavy":
        c.line([(42 + 4 * i, 86 + 4 * math.sin(i * 1.25)) for i in range(12)], 5.5, ink)
    elif mouth == "kiss":
        c.line(path("M60 76 C74 78 72 85 62 86 C72 87 74 94 60 96")[0], 5.5, ink)
    elif mouth == "smirk":
        c.line(path("M48 87 C62 92 80 88 85 75")[0], 6.5, ink)
    elif mouth == "tongue":
        shape = path("M44 76 Q64 84 84 76 Q82 94 64 94 Q46 94 44 76 Z")
        c.fill(shape, P.rgb("7d2a38"))
        c.fill(stroke(shape, 4), ink)
        c.fill(path("M54 88 L74 88 Q78 112 64 112 Q50 112 54 88 Z"), P.rgb("f2806f"))
        c.line([(64, 91), (64, 102)], 3, P.rgb("c04f54"))
    elif mouth == "teeth":
        c.fill(box(42, 77, 44, 19, 8), (1, 1, 1))
        c.fill(stroke(box(42, 77, 44, 19, 8), 4), ink)
        for x in (53, 64, 75):
            c.line([(x, 78), (x, 95)], 2.5, ink, opacity=0.6)
        c.line([(43, 86.5), (85, 86.5)], 2.5, ink, opacity=0.6)
    drop = path("M0 -14 C9 0 10 12 0 12 C-10 12 -9 0 0 -14 Z")
    if "tear" in extra:
        for x in (34, 94) if "tears" in extra else (94,):
            c.fill(stroke(moved(drop, x, 80, 1.15), 3), P.rgb("3f7fae"))
            c.fill(moved(drop, x, 80, 1.15), linear((0, 62), (0, 94), P.rgb("d8f6ff"), P.rgb("6fbce6")))
    if "sweat" in extra:
        c.fill(stroke(moved(drop, 104, 34, 1.2), 3), P.rgb("3f7fae"))
        c.fill(moved(drop, 104, 34, 1.2), linear((0, 16), (0, 50), P.rgb("d8f6ff"), P.rgb("6fbce6")))
    if "sleep" in extra:
        for x, y, s in ((92, 30, 20), (108, 12, 13)):
            for w, col in ((s * 0.42, LINE), (s * 0.2, P.rgb("d8f0ff"))):
                c.line(
                    [(x - s / 2, y - s / 2), (x + s / 2, y - s / 2), (x - s / 2, y + s / 2), (x + s / 2, y + s / 2)],
                    w,
                    col,
                )
    if "heart" in extra:
        h = moved(path("M0 16 L-13 2 C-19 -8 -8 -16 0 -7 C8 -16 19 -8 13 2 Z"), 98, 84, 0.95, -12)
        c.fill(stroke(h, 4), LINE)
        c.fill(h, P.RED)
    if "anger" in extra:
        for k in range(4):
            c.line(
                [moved([[(x, y)]], turn=90 * k, about=(98, 28))[0][0] for x, y in ((101, 16), (101, 25), (110, 25))],
                5,
                P.rgb("c2303a"),
            )
    if "glasses" in extra:
        for x in (44, 84):
            c.fill(box(x - 18, 41, 36, 25, 9), LINE)
            c.fill(box(x - 15, 44, 30, 8, 5), (1, 1, 1), 0.28)
        c.line([(20, 48), (108, 48)], 6, LINE)
    if "crown" in extra:
        s = [[(34, 26), (30, -1 + 4), (48, 15), (64, 0 + 3), (80, 15), (98, 3), (94, 26)]]
        c.fill(stroke(s, 5), LINE)
        c.fill(s, linear((0, 4), (0, 26), GOLD, GOLD2))
    return c


COLD, HOT, SICK = (
    (P.rgb("c8ecff"), P.rgb("6faedc")),
    (P.rgb("ffa070"), P.rgb("d0403c")),
    (P.rgb("dcec8a"), P.rgb("8fb04a")),
)
FACES = [
    ("smile", "open", "smile"),
    ("grin", "happy", "grin"),
    ("laugh", "squeeze", "laugh"),
    ("tears_of_joy", "happy", "laugh", "tears"),
    ("wink", ("open", "happy"), "smirk"),
    ("love", "heart", "grin", "blush"),
    ("kiss", ("open", "happy"), "kiss", "heart blush"),
    ("shy", "shut", "smile", "blush"),
    ("cool", "open", "smirk", "glasses"),
    ("star", "star", "laugh"),
    ("tongue", ("open", "squeeze"), "tongue"),
    ("think", "side", "flat"),
    ("surprise", "big", "o"),
    ("sad", "sad", "frown"),
    ("cry", "sad", "frown", "tears"),
    ("sweat", "happy", "grin", "sweat"),
    ("angry", "angry", "frown", "anger", HOT),
    ("rage", "angry", "teeth", "anger", HOT),
    ("bored", "flat", "flat"),
    ("sleep", "shut", "o", "sleep"),
    ("dizzy", "swirl", "wavy"),
    ("sick", "shut", "wavy", "", SICK),
    ("frozen", "big", "teeth", "", COLD),
    ("king", "happy", "smile", "crown blush"),
]


def write(folder):
    for name, pictures in (("items", ITEMS), ("skills", SKILLS)):
        os.makedirs(os.path.join(folder, name), exist_ok=True)
        for key_, draw in pictures.items():
            draw().png(os.path.join(folder, name, key_ + ".png"))
    os.makedirs(os.path.join(folder, "faces"), exist_ok=True)
    for name, eyes, mouth, *more in FACES:
        face(eyes, mouth, *more).png(os.path.join(folder, "faces", name + ".png"))


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "icons"))
