"""Writes the pictures that ways.lua has taken, as ../pictures/ways/NAME.jpg: python3 ways.py FOLDER"""
import os
import sys

from drawing import read_png, write_jpeg

os.makedirs("../pictures/ways", exist_ok=True)
for name in ("valley", "cove", "cavern", "plain"):
    width, height, size, rows = read_png(os.path.join(sys.argv[1], name + ".png"))
    data = bytearray()
    for row in rows:
        for x in range(0, len(row), size):
            data += row[x : x + 3]
            data.append(255)
    write_jpeg("../pictures/ways/%s.jpg" % name, width, height, bytes(data), 86)
