"""The pieces of the user interface: frames, buttons, fields, sliders, masks, gradients. slices.json holds the borders
(left, top, right, bottom in pixels) of the pieces that stretch."""
import json
import math
import os

import palette as P
from drawing import Canvas, box, circle, linear, moved, path, radial, ring, star, stroke

WOOD = P.rgb("8a5a3c")
WOOD_LIGHT = P.rgb("b98352")
EDGE = P.rgb("4a2f2c")


def panel(w=128, h=128, r=22, fill=(P.rgb("fdf3da"), P.rgb("f1dcb2")), frame=(P.rgb("d39a5b"), P.rgb("9c6440"))):
    c = Canvas(w, h)
    c.fill(box(6, 9, w - 12, h - 12, r), P.INK, 0.35, blur=5)
    c.fill(box(4, 3, w - 8, h - 9, r), EDGE)
    c.fill(box(6, 5, w - 12, h - 13, r - 2), linear((0, 0), (0, h), *frame))
    c.fill(box(7.5, 6, w - 15, h - 15, r - 3), P.CREAM, 0.35, inside=box(6, 5, w - 12, 4, 0))
    c.fill(box(12, 11, w - 24, h - 25, r - 8), EDGE, 0.75)
    c.fill(box(13.5, 12.5, w - 27, h - 28, r - 9), linear((0, 12), (0, h - 12), *fill))
    c.fill(stroke(box(15.5, 14.5, w - 31, h - 32, r - 11), 1.5), P.GOLD, 0.55)
    return c


def dark_panel(w=96, h=96):
    c = Canvas(w, h)
    c.fill(box(3, 4, w - 6, h - 7, 18), P.INK, 0.3, blur=4)
    c.fill(box(3, 3, w - 6, h - 6, 18), linear((0, 0), (0, h), (*P.rgb("4a3550"), 0.86), (*P.rgb("2c2238"), 0.90)))
    c.fill(stroke(box(4, 4, w - 8, h - 8, 17), 2), P.GOLD, 0.55)
    return c


def button(colours, w=80, h=72, pressed=False, flat=False):
    """colours from top to bottom. Little of it stretches: shrunk for a small button, a wide middle would blur."""
    c = Canvas(w, h)
    r, drop = 26, 0 if pressed else 5
    if not flat:
        c.fill(box(5, 9, w - 10, h - 14, r), P.INK, 0.4, blur=4)
    dark = P.mix(colours[1], P.INK, 0.55)
    y = 3 + (4 if pressed else 0)
    c.fill(box(3, 3 + (3 if pressed else 0), w - 6, h - 9 - (3 if pressed else 0), r), dark)
    body = box(5.5, y + 2, w - 11, h - 14 - drop - (2 if pressed else 0), r - 3)
    c.fill(body, linear((0, y), (0, h - 12), *colours))
    c.fill(box(10, y + 4, w - 20, (h - 20) * 0.42, 17), (1, 1, 1), 0.12 if pressed or flat else 0.30, inside=body)
    c.fill(stroke(body, 2.0), P.mix(colours[0], P.CREAM, 0.6), 0.25 if flat else 0.6, inside=body)
    return c


def field(w=160, h=64):
    c = Canvas(w, h)
    c.fill(box(3, 4, w - 6, h - 7, 16), P.CREAM, 0.7)
    c.fill(box(3, 3, w - 6, h - 7, 16), P.rgb("9b7350"))
    inner = box(5.5, 5.5, w - 11, h - 12, 14)
    c.fill(inner, linear((0, 5), (0, h - 5), P.rgb("e4cda2"), P.rgb("f8ebcb"), P.rgb("fbf1d8")))
    c.fill(box(5.5, 5.5, w - 11, 8, (14, 14, 0, 0)), P.TIMBER, 0.22, blur=5, inside=inner)
    return c


def tab(on):
    c = Canvas(128, 64)
    top = (P.rgb("fdf3da"), P.rgb("f7e7c2")) if on else (P.rgb("c99b68"), P.rgb("a87549"))
    y = 3 if on else 9
    c.fill(box(4, y, 120, 70, (20, 20, 0, 0)), EDGE)
    c.fill(box(6.5, y + 2.5, 115, 70, (18, 18, 0, 0)), linear((0, y), (0, 64), *top))
    c.fill(box(14, y + 5, 100, 3, 2), (1, 1, 1), 0.5 if on else 0.25)
    if on:
        c.fill(box(40, 12, 48, 4, 2), P.CORAL)
    return c


def toggle(on):
    c = Canvas(104, 56)
    c.fill(box(2, 3, 100, 50, 25), EDGE)
    inner = box(5, 6, 94, 44, 22)
    c.fill(
        inner,
        linear((0, 6), (0, 50), *((P.rgb("3f8f7f"), P.rgb("74c2a0")) if on else (P.rgb("9b8576"), P.rgb("c3ae97")))),
    )
    c.fill(box(5, 6, 94, 10, 10), P.INK, 0.35, blur=6, inside=inner)
    knob(c, 76 if on else 28, 28, 21)
    return c


def knob(c, x, y, r, colours=(P.rgb("fff8e6"), P.rgb("ecc98e"))):
    c.fill(circle(x, y + 2.5, r), P.INK, 0.45, blur=3)
    c.fill(circle(x, y, r), EDGE)
    c.fill(circle(x, y, r - 2.2), linear((0, y - r), (0, y + r), *colours))
    c.fill(circle(x, y - r * 0.35, r * 0.62, r * 0.38), (1, 1, 1), 0.45)


def ticks():
    off, on = Canvas(56, 56), Canvas(56, 56)
    for c in (off, on):
        c.fill(box(3, 3, 50, 50, 13), EDGE)
        c.fill(box(5.5, 5.5, 45, 45, 11), linear((0, 5), (0, 50), P.rgb("e4cda2"), P.rgb("fbf1d8")))
    mark = [(15, 29), (24, 39), (43, 14)]
    on.line([(x, y + 2) for x, y in mark], 9, P.INK, opacity=0.35)
    on.line(mark, 9.5, P.rgb("2f6f5f"))
    on.line(mark, 6, P.rgb("5fb58e"))
    return off, on


def bar(colours, w=96, h=32, inset=False):
    c = Canvas(w, h)
    if inset:
        c.fill(box(1, 1, w - 2, h - 2, h / 2), EDGE)
        inner = box(3, 3, w - 6, h - 6, h / 2)
        c.fill(inner, linear((0, 3), (0, h - 3), *colours))
        c.fill(box(3, 3, w - 6, 6, 6), P.INK, 0.4, blur=4, inside=inner)
    else:
        c.fill(box(3, 3, w - 6, h - 6, h / 2), linear((0, 3), (0, h - 3), *colours))
        c.fill(box(8, 5.5, w - 16, (h - 6) * 0.3, 6), (1, 1, 1), 0.45)
    return c


def close():
    c = Canvas(72, 72)
    knob(c, 36, 35, 31, (P.rgb("f08a66"), P.rgb("c2483c")))
    for width, colour, y in ((11, P.rgb("7d2a2a"), 2), (8, P.CREAM, 0)):
        c.line([(26, 25 + y), (46, 45 + y)], width, colour)
        c.line([(46, 25 + y), (26, 45 + y)], width, colour)
    return c


def arrow():
    c = Canvas(56, 56)
    shape = [[(17, 10), (41, 28), (17, 46)]]
    c.fill(stroke(shape, 9), EDGE)
    c.fill(shape, EDGE)
    c.fill(stroke(shape, 4), P.GOLD)
    c.fill(shape, linear((0, 10), (0, 46), P.AMBER, P.GOLD_DARK))
    return c


def slot(colour, glow=0.0):
    c = Canvas(104, 104)
    if glow:
        c.fill(box(6, 6, 92, 92, 18), colour, 0.9, blur=8)
    c.fill(box(5, 5, 94, 94, 18), EDGE)
    c.fill(
        box(7, 7, 90, 90, 16), linear((0, 5), (0, 99), P.mix(colour, P.CREAM, 0.45), colour, P.mix(colour, P.INK, 0.35))
    )
    inner = box(12, 12, 80, 80, 12)
    c.fill(inner, P.mix(colour, P.INK, 0.65))
    c.fill(
        box(13.5, 13.5, 77, 77, 11),
        radial((52, 46), 62, P.mix(colour, P.rgb("7a6070"), 0.45), P.mix(colour, P.rgb("3c2c3c"), 0.78)),
    )
    c.fill(box(13, 13, 78, 9, 9), P.INK, 0.4, blur=5, inside=inner)
    return c


def ribbon():
    """A title plate with folded ends."""
    c = Canvas(320, 84)
    for s in (0, 1):
        tail = [[(6, 24), (64, 24), (64, 74), (6, 74), (22, 49)]]
        tail = tail if not s else [[(320 - x, y) for x, y in reversed(tail[0])]]
        c.fill(stroke(tail, 4), EDGE)
        c.fill(tail, linear((0, 24), (0, 74), P.rgb("b5483c"), P.rgb("7f2f35")))
    body = box(38, 8, 244, 56, 8)
    c.fill(moved(body, 0, 4), P.INK, 0.4, blur=5)
    c.fill(stroke(body, 4.5), EDGE)
    c.fill(body, linear((0, 8), (0, 64), P.rgb("ee8460"), P.rgb("cf5443"), P.rgb("b5443c")))
    c.fill(box(44, 13, 232, 2.5, 1), P.AMBER, 0.8)
    c.fill(box(44, 56, 232, 2.5, 1), P.AMBER, 0.8)
    c.fill(box(44, 16, 232, 14, 5), (1, 1, 1), 0.12)
    for x in (56, 264):
        c.fill(star(x, 36, 9, 4, 5), P.AMBER)
    return c


def bubble():
    c = Canvas(128, 96)
    shape = box(5, 5, 118, 70, 24)
    tail = [[(34, 70), (58, 70), (34, 91)]]
    for s in (shape, tail):
        c.fill(stroke(s, 5), EDGE)
    c.fill(shape, linear((0, 5), (0, 75), P.rgb("fffaf0"), P.rgb("f8e8c8")))
    c.fill(tail, P.rgb("f8e8c8"))
    return c


def stick():
    base, top = Canvas(240, 240), Canvas(112, 112)
    base.fill(circle(120, 120, 112), (*P.rgb("2c2238"), 0.42))
    base.fill(ring(120, 120, 114, 107), P.CREAM, 0.55)
    base.fill(ring(120, 120, 76, 73), P.CREAM, 0.22)
    for k in range(4):
        base.fill(moved([[(120, 18), (132, 34), (108, 34)]], turn=90 * k, about=(120, 120)), P.CREAM, 0.7)
    knob(top, 56, 54, 48, (P.rgb("fbe3ae"), P.rgb("d99a52")))
    top.fill(star(56, 54, 22, 9, 4), P.CREAM, 0.7)
    return base, top


def soft_shadow(w=96, h=96):
    c = Canvas(w, h)
    c.fill(box(20, 20, w - 40, h - 40, 16), P.INK, 0.75, blur=14)
    return c


def plain(w, h, paint):
    c = Canvas(w, h)
    c.fill([[(0, 0), (w, 0), (w, h), (0, h)]], paint)
    return c


# ---- the logo: letters as strokes in a box 100 high ----

GLYPHS = {
    "L": (58, ["M12 0 L12 100 L52 100"]),
    "A": (84, ["M6 100 L42 0 L78 100", "M20 66 L64 66"]),
    "N": (80, ["M12 100 L12 0 L68 100 L68 0"]),
    "T": (72, ["M4 0 L68 0", "M36 0 L36 100"]),
    "E": (62, ["M54 0 L12 0 L12 100 L54 100", "M12 49 L46 49"]),
    "R": (72, ["M12 100 L12 0 L36 0 C72 0 72 54 36 54 L12 54", "M36 54 L64 100"]),
    "H": (80, ["M12 0 L12 100", "M68 0 L68 100", "M12 50 L68 50"]),
    "O": (92, ["M46 0 C-8 0 -8 100 46 100 C100 100 100 0 46 0"]),
    "M": (98, ["M10 100 L16 0 L49 66 L82 0 L88 100"]),
}


def word(text, x, y, size, gap=16):
    """The strokes of a word, and where it ends."""
    lines, k = [], size / 100
    for letter in text:
        width, strokes = GLYPHS[letter]
        for s in strokes:
            lines += path(s, k, x, y)
        x += (width + gap) * k
    return lines, x - gap * k


def logo(w=720, h=300):
    c = Canvas(w, h)
    size = 67
    lines, end = word("LANTERNHOLM", 0, 0, size)
    x0, y0 = (w - end) / 2, 172

    def arch(points):  # the word bends upwards in the middle
        return [(x + x0, y + y0 - 26 * (1 - ((x + x0 - w / 2) / (w / 2)) ** 2) + 10) for x, y in points]

    fine = []
    for l in lines:
        points = []
        for a, b in zip(l, l[1:]):
            n = max(1, int(math.dist(a, b) / 8))
            points += [(a[0] + (b[0] - a[0]) * i / n, a[1] + (b[1] - a[1]) * i / n) for i in range(n)]
        fine.append(arch(points + [l[-1]]))
    # a lantern with rays above the word
    lx, ly = w / 2, 88
    c.fill(
        circle(lx, ly, 96), radial((lx, ly), 100, (0, (*P.AMBER, 0.75)), (0.45, (*P.AMBER, 0.28)), (1, (*P.AMBER, 0.0)))
    )
    for k in range(12):
        c.fill(
            moved([[(lx - 3, ly - 58), (lx, ly - 78 - 8 * (k % 2)), (lx + 3, ly - 58)]], turn=30 * k, about=(lx, ly)),
            P.AMBER,
            0.85,
        )

    def all_strokes(width, colour, dy=0.0, **more):
        shape = [o for l in fine for o in stroke([[(x, y + dy) for x, y in l]], width * 0.8, False)]
        c.fill(shape, colour, **more)

    all_strokes(38, P.INK, 7, opacity=0.5, blur=7)
    all_strokes(36, P.rgb("4a2740"))
    all_strokes(28, linear((0, 140), (0, 250), P.rgb("9a4a4a"), P.rgb("6f3048")))
    all_strokes(18, P.rgb("6b2f2a"), 2.5)
    all_strokes(17, linear((0, 146), (0, 246), P.rgb("fffbe0"), P.rgb("ffd768"), P.rgb("f2a03e"), P.rgb("ffcf6b")))
    # the lantern itself
    body = [[(lx - 21, ly - 18), (lx + 21, ly - 18), (lx + 28, ly + 26), (lx - 28, ly + 26)]]
    roof = path("M -34 -18 Q -16 -26 -9 -44 L 9 -44 Q 16 -26 34 -18 Z", 1, lx, ly)
    foot = box(lx - 32, ly + 25, 64, 11, 4)
    hoop = ring(lx, ly - 50, 10, 5)
    for s in (body, roof, foot, hoop):
        c.fill(stroke(s, 8), P.rgb("4a2740"))
    c.fill(body, radial((lx, ly + 8), 36, P.rgb("fffbe0"), P.rgb("ffdf80"), P.rgb("f29a3c")))
    for dx in (-9, 9):
        c.line([(lx + dx * 0.8, ly - 18), (lx + dx * 1.1, ly + 26)], 3, P.rgb("6b2f2a"))
    c.fill(path("M 0 -12 C 12 4 10 18 0 18 C -10 18 -12 4 0 -12 Z", 1, lx, ly + 3), P.rgb("fff6c8"))
    for s in (roof, foot, hoop):
        c.fill(s, linear((0, ly - 60), (0, ly + 36), P.rgb("ffd768"), P.rgb("c47a34")))
    # twigs to both sides
    for k in (-1, 1):
        stem = [(lx + k * (44 + 15 * i), ly + 20 - 5 * math.sin(i * 0.55) * i * 0.5) for i in range(9)]
        c.line(stem, 7, P.rgb("4a2740"))
        c.line(stem, 3, P.GOLD)
        for i, (x, y) in enumerate(stem[1:]):
            leaf = path("M 0 0 Q 9 -11 22 -8 Q 14 5 0 0 Z", 1.0, 0, 0)
            leaf = moved(leaf, x, y, 1.05 - i * 0.04, (-58 if i % 2 else 22))
            if k < 0:
                leaf = [[(2 * x - px, py) for px, py in reversed(o)] for o in leaf]
            c.fill(stroke(leaf, 5), P.rgb("4a2740"))
            c.fill(leaf, linear((0, y - 12), (0, y + 12), P.rgb("b9cf6a"), P.rgb("6f9a45")))
    return c


def write(folder):
    os.makedirs(folder, exist_ok=True)
    off, tick = ticks()
    base, top = stick()
    coral, amber, teal, grey = (
        (P.rgb("f49a70"), P.rgb("d9583f")),
        (P.rgb("ffe08a"), P.rgb("eda03c")),
        (P.rgb("7cc7b4"), P.rgb("3f8f86")),
        (P.rgb("c9bdae"), P.rgb("a3978c")),
    )

    def pushed(c):
        return tuple(P.mix(v, P.INK, 0.16) for v in c[::-1])

    pieces = {  # name: (picture, border)
        "panel": (panel(), 34),
        "panel_dark": (dark_panel(), 24),
        "ribbon": (ribbon(), (76, 0, 76, 0)),
        "bubble": (bubble(), (62, 32, 32, 40)),
        "button_normal": (button(amber), 32),
        "button_pressed": (button(pushed(amber), pressed=True), 32),
        "button_disabled": (button(grey, flat=True), 32),
        "button_coral": (button(coral), 32),
        "button_coral_pressed": (button(pushed(coral), pressed=True), 32),
        "button_teal": (button(teal), 32),
        "button_teal_pressed": (button(pushed(teal), pressed=True), 32),
        "input": (field(), 22),
        "tab_on": (tab(True), (24, 24, 24, 4)),
        "tab_off": (tab(False), (24, 28, 24, 4)),
        "toggle_on": (toggle(True), 0),
        "toggle_off": (toggle(False), 0),
        "check_off": (off, 0),
        "check_on": (tick, 0),
        "slider_track": (bar((P.rgb("8a6a58"), P.rgb("b39377")), inset=True), 16),
        "slider_fill": (bar((P.rgb("ffd874"), P.rgb("ee9a40"))), 14),
        "bar_health": (bar((P.rgb("f2917a"), P.rgb("cf3f3a"))), 14),
        "bar_mana": (bar((P.rgb("8fd0ee"), P.rgb("3f7fc0"))), 14),
        "scroll_track": (bar((P.rgb("c9ac86"), P.rgb("dcc29c")), 24, 64, True), 11),
        "scroll_thumb": (bar((P.rgb("e0a868"), P.rgb("b5794a")), 24, 64), 11),
        "close": (close(), 0),
        "arrow_right": (arrow(), 0),
        "stick_base": (base, 0),
        "stick_knob": (top, 0),
        "shadow": (soft_shadow(), 40),
        "slot_white": (slot(P.rgb("bfae98")), 20),
        "slot_green": (slot(P.rgb("7fae58")), 20),
        "slot_blue": (slot(P.rgb("5b93c4")), 20),
        "slot_violet": (slot(P.rgb("9b6cc0")), 20),
        "slot_gold": (slot(P.rgb("eeac45")), 20),
        "slot_selected": (slot(P.AMBER, 1), 20),
        "gradient_down": (plain(16, 128, linear((0, 0), (0, 128), (*P.INK, 0.0), (*P.INK, 0.85))), 0),
        "gradient_right": (plain(128, 16, linear((0, 0), (128, 0), (*P.INK, 0.85), (*P.INK, 0.0))), 0),
        "gradient_warm": (
            plain(16, 256, linear((0, 0), (0, 256), P.rgb("fbe6bd"), P.rgb("f0bd8a"), P.rgb("b9707a"))),
            0,
        ),
        "gradient_dusk": (
            plain(16, 256, linear((0, 0), (0, 256), P.rgb("3c3458"), P.rgb("8a5a7a"), P.rgb("f0a878"))),
            0,
        ),
        "white": (plain(8, 8, (1, 1, 1)), 0),
    }
    knob_ = Canvas(56, 56)
    knob(knob_, 28, 27, 24)
    pieces["slider_knob"] = (knob_, 0)
    dot = Canvas(32, 32)
    knob(dot, 16, 15, 13, (P.rgb("ff8a70"), P.rgb("d63a34")))
    pieces["badge"] = (dot, 0)
    for name, shape, border in (("mask_round", box(0, 0, 64, 64, 16), 18), ("mask_circle", circle(64, 64, 63.5), 0)):
        c = Canvas(*((64, 64) if border else (128, 128)))
        c.fill(shape, (1, 1, 1))
        pieces[name] = (c, border)
    slices = {}
    for name, (picture, border) in sorted(pieces.items()):
        picture.png(os.path.join(folder, name + ".png"))
        if border:
            slices[name] = list(border) if isinstance(border, tuple) else [border] * 4
    with open(os.path.join(folder, "slices.json"), "w", encoding="utf-8") as file:
        file.write("{\n" + ",\n".join('  "%s": %s' % (k, json.dumps(v)) for k, v in sorted(slices.items())) + "\n}\n")


if __name__ == "__main__":
    here = os.path.dirname(os.path.abspath(__file__))
    write(os.path.join(here, "../../base/pictures/ui"))
    logo().png(os.path.join(here, "../pictures/ui/logo.png"))
