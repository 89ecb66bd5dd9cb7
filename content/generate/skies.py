"""The skies of the maps: pictures/sky/layers.png, eight strips one above the other, each from the horizon up.

From the bottom: air by day, in the evening, in mist; far clouds by day, in the evening; near clouds by day, in the evening.
"""
import os

import drawing
import palette as P

HERE = os.path.dirname(os.path.abspath(__file__))
WIDTH, HIGH = 2048, 128
AIR = (
    ("dfe9d8", "b9dbdd", "8cc3d8", "5f9cc4", "4b86b4"),
    ("ffcf8d", "f7a97a", "d98a94", "8f74a8", "574f86"),
    ("e3ece4", "d3e2de", "bfd6d8", "a9c8cf", "94b8c4"),
)
CLOUDS = (  # light, shade, cells, least cover, how much of the height they take, seed
    ("fffdf6", "a9bbcd", (18, 4), 0.52, 0.62, 31),
    ("ffd9a8", "a3728f", (18, 4), 0.51, 0.62, 31),
    ("ffffff", "c6d3df", (9, 3), 0.585, 1.05, 47),
    ("ffb98a", "8f5f86", (9, 3), 0.57, 1.05, 47),
)


def air(colours):
    stops = [P.rgb(c) for c in colours]
    for y in range(HIGH):  # from the top down
        t = (1 - (y + 0.5) / HIGH) ** 0.8 * (len(stops) - 1)
        i = min(len(stops) - 2, int(t))
        c = P.mix(stops[i], stops[i + 1], t - i)
        yield bytes([*(int(v * 255 + 0.5) for v in c), 255]) * WIDTH


def clouds(light, shade, cells, least, high, seed):
    light, shade = P.rgb(light), P.rgb(shade)
    field = drawing.clouds(WIDTH, HIGH, cells[0], cells[1], seed, 5, 0.5)
    for y in range(HIGH):
        up = 1 - (y + 0.5) / HIGH
        cover = min(1, up * 9) * min(1, max(0, (high - up) * 4))
        row = bytearray()
        for x in range(WIDTH):
            n = field[y * WIDTH + x]
            above = field[max(0, y - 5) * WIDTH + (x + 9) % WIDTH]
            a = min(1, max(0, (n - least) * 11)) * cover
            lit = min(1, max(0, 0.85 - (above - least) * 5))
            c = P.mix(shade, light, lit)
            row += bytes([*(int(v * 255 + 0.5) for v in c), int(a * a * (3 - 2 * a) * 235)])
        yield bytes(row)


if __name__ == "__main__":
    strips = [list(air(a)) for a in AIR] + [list(clouds(*c)) for c in CLOUDS]
    strips.append([bytes(WIDTH * 4)] * HIGH)
    data = b"".join(row for strip in reversed(strips) for row in strip)
    folder = os.path.join(HERE, "..", "pictures", "sky")
    drawing.write_png(os.path.join(folder, "layers.png"), WIDTH, HIGH * 8, data)
    with open(os.path.join(folder, "layers.png.json"), "w", encoding="utf-8") as file:
        file.write('{"wrap": "repeat"}\n')
