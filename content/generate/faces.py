"""Pictures that lie round the heads of people: which region a finger touches, and where make-up goes."""
import math
import os

import drawing
from people import TOUCHED

WIDTH, HEIGHT = 512, 256


def inside(x, y, region, soft=0.0):
    """1 in the oval of a region, on both sides of the face; 0 outside."""
    yaw, pitch, rx, ry = region
    u, v = (x / WIDTH - 0.5) * 360, (0.5 - y / HEIGHT) * 180
    far = min(math.hypot((u - k * yaw) / rx, (v - pitch) / ry) for k in (-1, 1))
    return max(0.0, min(1.0, (1 - far) / soft)) if soft else float(far < 1)


def save(folder, name, pixel):
    data = bytearray()
    for y in range(HEIGHT):
        for x in range(WIDTH):
            data += bytes((*(round(255 * v) for v in pixel(x + 0.5, y + 0.5)), 255))
    drawing.write_png(os.path.join(folder, name + ".png"), WIDTH, HEIGHT, data)
    with open(os.path.join(folder, name + ".png.json"), "w", encoding="utf-8") as file:
        file.write('{"linear": true}\n')


def touch(x, y):
    """The middle of the region's band, of 32."""
    bands = [i + 1 for i, (_, region) in enumerate(TOUCHED) if inside(x, y, region)]
    return ((bands[-1] + 0.5) / 32 if bands else 0, 0, 0)


def make_up(x, y):
    """Red: lips, green: lids, blue: cheeks."""
    return (inside(x, y, (0, -33, 9, 4), 0.3), inside(x, y, (22, 3, 15, 7), 0.6), inside(x, y, (36, -25, 13, 10), 1))


if __name__ == "__main__":
    place = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "pictures", "face")
    os.makedirs(place, exist_ok=True)
    save(place, "touch", touch)
    save(place, "make_up", make_up)
