"""The tiling textures of the models: near white, so that the vertex colours decide."""
import os
import random

import drawing
import palette
from drawing import Canvas


def grey(name, size, values):
    data = bytearray()
    for r, g, b in values:
        data += bytes((min(255, int(r * 255 + 0.5)), min(255, int(g * 255 + 0.5)), min(255, int(b * 255 + 0.5)), 255))
    drawing.write_png(name, size, size, data)


def write(folder):
    os.makedirs(folder, exist_ok=True)
    size = 256
    # broad, soft brush strokes
    wide, long_ = drawing.clouds(size, size, 4, 4, 3, 4), drawing.clouds(size, size, 3, 24, 5, 3)
    grey(
        folder + "/brush.png",
        size,
        [(v, v * 0.994, v * 0.982) for a, b in zip(wide, long_) for v in [0.90 + 0.09 * a + 0.10 * (b - 0.5)]],
    )
    # paving: rounded stones in staggered rows
    rng, c = random.Random(8), Canvas(512, 512, palette.mix((1, 1, 1), palette.STONE_DARK, 0.62))
    grain = drawing.clouds(512, 512, 8, 8, 11, 5)
    y = 0
    for row, height in enumerate((86, 84, 88, 82, 86, 86)):
        x = (row * 47) % 90 - 90
        widths = []
        while sum(widths) < 512:
            widths.append(rng.choice((72, 84, 96, 108, 120)))
        widths[-1] -= sum(widths) - 512
        if widths[-1] < 50:
            last = widths.pop()
            widths[-1] += last
        for w in widths:
            light = rng.uniform(0.87, 0.95)
            warm = rng.uniform(-0.005, 0.03)
            colour = (light + warm, light, light - warm - 0.015)
            for dx in (-512, 0, 512):
                stone = drawing.box(x + dx + 3, y + 3, w - 6, height - 6, rng.uniform(11, 13))
                if x + dx + w < 0 or x + dx > 512:
                    continue
                c.fill(stone, tuple(v * 0.86 for v in colour))
                c.fill(drawing.box(x + dx + 4, y + 3, w - 9, height - 10, 11), colour, blur=3)
                c.fill(drawing.box(x + dx + 9, y + 6, w - 22, height * 0.3, 9), (1, 1, 0.97), 0.35, blur=5)
            x += w
        y += height
    for i, v in enumerate(grain):
        k = 0.93 + 0.14 * v
        c.r[i], c.g[i], c.b[i] = min(1, c.r[i] * k), min(1, c.g[i] * k), min(1, c.b[i] * k)
    c.png(folder + "/paving.png")
    # grass: many short blades over soft patches
    patches = drawing.clouds(size, size, 4, 4, 21, 4)
    c = Canvas(size, size)
    c.a = [1.0] * (size * size)
    c.r = [0.80 + 0.2 * v for v in patches]
    c.g = [0.84 + 0.16 * v for v in patches]
    c.b = [0.78 + 0.16 * v for v in patches]
    for _ in range(900):
        x, y, h, lean = rng.uniform(0, size), rng.uniform(0, size), rng.uniform(7, 15), rng.uniform(-4, 4)
        colour = rng.choice(((1, 1, 0.86), (0.72, 0.8, 0.7), (0.93, 0.97, 0.8), (0.8, 0.87, 0.74)))
        for dx in (0, -size if x > size - 20 else size):
            for dy in (0, -size if y > size - 20 else size):
                if -20 < x + dx < size + 20 and -20 < y + dy < size + 20:
                    c.line(
                        [(x + dx, y + dy), (x + dx + lean * 0.4, y + dy - h * 0.6), (x + dx + lean, y + dy - h)],
                        2.4,
                        colour,
                        lambda t: 1.05 - t,
                        opacity=0.5,
                    )
    c.png(folder + "/grass.png")
    # water: light lines where waves meet
    a, b = drawing.clouds(size, size, 5, 5, 31, 3), drawing.clouds(size, size, 6, 6, 32, 3)
    values = []
    for p, q in zip(a, b):
        line = max(0.0, 1 - abs(p - q) * 16) ** 2
        values.append((0.80 + 0.2 * line, 0.88 + 0.12 * line, 0.92 + 0.08 * line))
    grey(folder + "/water.png", size, values)


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "textures"))
