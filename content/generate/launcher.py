"""What the launcher shows while the game is brought up to date: three pieces of the title picture, and its bar."""
import os

import palette as P
from drawing import Canvas, box, circle, linear, radial, read_png, write_png

here = os.path.dirname(os.path.abspath(__file__))
target = os.path.join(here, "../resources/InitScene/Sprites")
WIDTH, HEIGHT = 620, 270


def piece(name, left, top, source="splash", width=WIDTH, height=HEIGHT):
    _, _, size, rows = read_png(os.path.join(here, "../pictures", source + ".png"))
    data = bytearray()
    for row in rows[top : top + height]:
        for x in range(left, left + width):
            pixel = row[x * size : x * size + size]
            data += pixel if size == 4 else pixel + b"\xff"
    write_png(os.path.join(target, name), width, height, bytes(data))


piece("story_heroes.png", 0, 388)
piece("story_town.png", 440, 300)
piece("story_creatures.png", 714, 424)

# Postcards of the land, which arrive while people play.
os.makedirs(os.path.join(here, "../pictures/postcards"), exist_ok=True)
piece("../../../pictures/postcards/lake.png", 0, 150, "login_wide", 1100, 600)
piece("../../../pictures/postcards/mountains.png", 1568, 150, "login_wide", 1100, 600)

bar = Canvas(720, 22)
bar.fill(box(0, 0, 720, 22, 11), linear((0, 0), (0, 22), P.rgb("ffe08a"), P.rgb("f2a33c")))
bar.fill(box(6, 3, 708, 6, 3), P.CREAM, 0.6)
base = os.path.join(here, "../../base/resources/InitScene/Sprites")  # that of any game
bar.png(os.path.join(base, "bar_fill.png"))
glow = Canvas(64, 64)
glow.fill(circle(32, 32, 30), radial((32, 32), 30, (1, 1, 0.9, 0.95), (1, 0.85, 0.4, 0)))
glow.png(os.path.join(base, "bar_glow.png"))
