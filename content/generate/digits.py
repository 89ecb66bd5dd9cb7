"""The characters of damage numbers, white with a dark edge, side by side in one picture."""
import os

import palette as P
from drawing import Canvas, linear, path, stroke

CELL_W, CELL_H = 52, 72
GLYPHS = {
    "0": "M 26 14 C 10 14 10 58 26 58 C 42 58 42 14 26 14 Z",
    "1": "M 16 24 L 28 14 L 28 58",
    "2": "M 12 26 C 13 10 40 10 39 27 C 38 38 20 46 13 58 L 40 58",
    "3": "M 13 15 L 38 15 L 24 31 C 44 32 43 58 25 58 C 18 58 14 55 12 51",
    "4": "M 30 58 L 30 14 L 11 45 L 41 45",
    "5": "M 38 15 L 17 15 L 15 33 C 28 26 41 32 40 45 C 39 59 18 61 12 51",
    "6": "M 35 14 C 18 20 11 36 13 46 C 16 61 39 61 39 45 C 39 31 19 30 14 42",
    "7": "M 12 15 L 40 15 L 22 58",
    "8": "M 26 34 C 9 31 12 14 26 14 C 40 14 43 31 26 34 C 7 37 9 58 26 58 C 43 58 45 37 26 34 Z",
    "9": "M 17 58 C 34 52 41 36 39 26 C 36 11 13 11 13 27 C 13 41 33 42 38 30",
    "+": "M 12 38 L 40 38 M 26 24 L 26 52",
    "-": "M 13 38 L 39 38",
    "!": "M 26 13 L 26 42 M 26 56 L 26 57",
}


def write(folder):
    c = Canvas(CELL_W * len(GLYPHS), CELL_H)
    for i, text in enumerate(GLYPHS.values()):
        lines = path(text, 1, i * CELL_W, 0)

        def draw(width, colour, **more):
            c.fill([o for line in lines for o in stroke([line], width, False)], colour, **more)

        draw(17, P.rgb("2a1420"))
        draw(9, linear((0, 10), (0, 62), (1, 1, 1), (1, 1, 1), (0.82, 0.82, 0.86)))
    os.makedirs(folder, exist_ok=True)
    c.png(os.path.join(folder, "digits.png"))


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "pictures", "fight"))
