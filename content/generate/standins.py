"""What the launcher and the splash of a game show that brings no pictures of its own: hills and an emblem."""
import math
import os

import palette as P
from drawing import Canvas, circle, linear, radial, ring, star

base = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../base")
sprites = os.path.join(base, "resources/InitScene/Sprites")


def hills(width, height):
    c = Canvas(width, height)
    c.fill([[(0, 0), (width, 0), (width, height), (0, height)]], linear((0, 0), (0, height), P.rgb("4f93b8"), P.rgb("fbe3b6")))
    c.fill(circle(width * 0.62, height * 0.56, height * 0.5), radial((width * 0.62, height * 0.56), height * 0.5, (1, 0.95, 0.75, 0.8), (1, 0.95, 0.75, 0)))
    for i, colour in enumerate(("a9c7b8", "86b093", "5f9870", "41795a")):
        top = height * (0.56 + 0.12 * i)
        line = [
            (x, top + height * 0.045 * (math.sin(x / (250 - 30 * i) + i * 2.1) + 0.5 * math.sin(x / (97 + 11 * i) + i)))
            for x in range(0, width + 24, 12)
        ]
        c.fill([[*line, (width + 24, height), (0, height)]], linear((0, top), (0, height), P.rgb(colour), P.rgb("35684f")))
    return c


def emblem():
    c = Canvas(200, 200)
    c.fill(circle(100, 104, 92), P.INK, 0.35, blur=5)
    c.fill(circle(100, 100, 90), linear((0, 10), (0, 190), P.rgb("5aa6a0"), P.rgb("2f6d78")))
    c.fill(ring(100, 100, 90, 80), linear((0, 10), (0, 190), P.CREAM, P.AMBER))
    c.fill(star(100, 102, 62, 27, 5), linear((0, 40), (0, 160), P.CREAM, P.AMBER))
    return c


hills(2668, 750).png(os.path.join(sprites, "login_wide.png"))
emblem().png(os.path.join(sprites, "logo.png"))
splash = hills(1334, 750)
splash.paste(emblem(), 567, 170)
splash.jpeg(os.path.join(base, "package/sp_an.jpg"), 86)
