"""Where the pieces of the square stand. Writes square_layout.json for the step that makes the scene.

Positions are in the client's world: left-handed, y up, metres; yaw in degrees, +90 turns +z to +x. Models face +z.
The player enters through the gate at -z and looks to +z.
"""
import json
import math
import os
import random

from town import lawn


def placements():
    result, rng = [], random.Random(77)

    def put(name, x, z, yaw=0.0, scale=1.0, y=0.0, **more):
        result.append(
            {
                "model": "town/%s.glb" % name,
                "position": [round(x, 3), round(y, 3), round(z, 3)],
                "yaw": round(yaw % 360, 2),
                "scale": round(scale, 3),
                **more,
            }
        )

    def around(name, degrees, distance, turn=0.0, scale=1.0, **more):
        """degrees clockwise seen from above, from +z; the piece faces the middle."""
        a = math.radians(degrees)
        put(name, distance * math.sin(a), distance * math.cos(a), degrees + 180 + turn, scale, **more)

    put("ground", 0, 0)
    put("hills", 0, 0)
    put("fountain", 0, 0)
    put("castle", -24, 80, 172, 1.5, y=3.5)
    for name, degrees, distance, turn in (
        ("tavern", 0, 17.2, 0),
        ("tavern_panes", 0, 17.2, 0),
        ("house_tall", 26, 17.6, -4),
        ("house_tower", 52, 17.8, 3),
        ("house_wide", 84, 17.4, 0),
        ("house_tall", 113, 18.2, 4),
        ("house_tower", -27, 17.6, 4),
        ("house_tall", -52, 17.6, -3),
        ("house_wide", -82, 17.6, 2),
    ):
        around(name, degrees, distance, turn)
    put("gate", 0, -20.5, 0)
    for side in (-1, 1):
        for i in range(4):  # the wall on both sides of the gate, bending round the square
            a = math.radians(180 + side * (18.5 + i * 11.2))
            put("wall", 20.8 * math.sin(a), 20.8 * math.cos(a), math.degrees(a))
            b = math.radians(180 + side * (24.1 + i * 11.2))
            put("wall_pillar", 20.9 * math.sin(b), 20.9 * math.cos(b), math.degrees(b))
    for degrees in (38, 98, -38, -98, 150, -150):
        around("lamp", degrees, 10.8, 90)
    for degrees in (20, 70, -70, -20, 160, -160):
        around("bench", degrees, 6.3)
    for degrees in (45, 135, -45, -135):
        around("flower_bed", degrees, 6.4)
    around("stall_fruit", 128, 12.8, 8)
    around("stall_bread", -118, 12.6, -6)
    around("stall_bread", 142, 14.6, -4)
    around("stall_fruit", -134, 14.2, 6)
    for name, x, z, yaw, y in (
        ("crate", 12.2, -9.2, 12, 0),
        ("crate", 13.1, -9.1, -8, 0),
        ("crate", 12.7, -9.2, 30, 0.8),
        ("barrel", 13.9, -8.3, 0, 0),
        ("barrel", -13.4, -4.0, 0, 0),
        ("barrel", -13.9, -4.7, 40, 0),
        ("barrel", 4.1, 13.9, 0, 0),
        ("barrel", 4.9, 14.1, 0, 0),
        ("crate", -4.4, 14.0, 20, 0),
        ("crate", -13.3, -8.9, 15, 0),
        ("barrel", -12.2, -9.6, 0, 0),
    ):
        put(name, x, z, yaw, y=y)
    for degrees, distance, name, scale in (
        (18.5, 21.6, "tree_round", 1.5),
        (-18.5, 21.6, "tree_autumn", 1.5),
        (39, 21.5, "tree_pine", 1.5),
        (-40, 21.5, "tree_round", 1.45),
        (68, 18.8, "tree_autumn", 1.2),
        (-67, 18.6, "tree_pine", 1.3),
        (99, 19.4, "tree_round", 1.2),
        (-100, 17.6, "tree_autumn", 1.15),
        (131, 17.4, "tree_round", 1.0),
        (-110, 19.6, "tree_round", 1.25),
        (153, 17.2, "tree_autumn", 0.95),
        (-153, 17.2, "tree_round", 0.95),
    ):
        around(name, degrees, distance, rng.uniform(0, 360), scale)
    for i in range(46):  # a loose wood outside
        degrees, distance = rng.uniform(0, 360), rng.uniform(29, 62)
        if abs(degrees - 180) < 14:
            continue
        name = rng.choice(("tree_pine", "tree_pine", "tree_round", "tree_autumn"))
        a = math.radians(degrees)   # the model of the lawn is mirrored on its way into the client's world
        y = lawn(-distance * math.sin(a), distance * math.cos(a)) - 0.15
        around(name, degrees, distance, rng.uniform(0, 360), rng.uniform(1.1, 1.9), y=y)
    for degrees, distance, name in (
        (66, 15.6, "bush"),
        (-66, 15.4, "bush"),
        (100, 15.8, "bush"),
        (13.5, 14.8, "bush"),
        (-13.5, 14.8, "bush"),
        (170, 18.4, "bush"),
        (-170, 18.4, "bush"),
        (155, 24.5, "rock_big"),
        (-152, 25, "rock_big"),
        (150, 22.9, "rock_small"),
        (30, 26, "rock_big"),
        (-95, 25, "rock_small"),
    ):
        around(name, degrees, distance, rng.uniform(0, 360))
    for i in range(5):
        around("fence", 62.6 + i * 4.9, 23.5)
        around("fence", -62.6 - i * 4.9, 23.5)
    around("glass_pane", -110, 14.8, 12)
    return result


def write(path):
    rows = ",\n".join("  " + json.dumps(p) for p in placements())
    with open(path, "w", encoding="utf-8") as file:
        file.write('{"placements": [\n' + rows + "\n]}\n")


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "square_layout.json"))
