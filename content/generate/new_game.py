"""The models of the small game that docs/new-game.md begins with: a meadow, a fox and a coin."""
import math
import os
import random

import modelling
import palette as P
from modelling import Material, Model, vary

FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../docs/new-game/models")
modelling.MATERIALS["plain"] = Material(rough=0.9)  # that of all of them: no pictures to bring along


def start(model):
    m = model.mesh(model.name)
    m.material = "plain"
    return m


def fox():
    model = Model("fox")
    m = start(model)
    fur, dark = P.rgb("e8823a"), P.rgb("5a3a30")
    m.ball((0, 0.5, -0.05), (0.3, 0.3, 0.42), fur, 8, 12)
    m.ball((0, 0.46, 0.2), (0.2, 0.22, 0.2), P.CREAM, 7, 10)
    m.ball((0, 0.95, 0.22), (0.27, 0.24, 0.27), fur, 8, 12)
    m.ball((0, 0.88, 0.48), (0.11, 0.09, 0.15), P.CREAM, 6, 9)
    m.ball((0, 0.91, 0.62), (0.045, 0.04, 0.04), dark, 5, 8)
    for side in (-1, 1):
        m.ball((side * 0.11, 1.0, 0.455), (0.035, 0.045, 0.03), dark, 5, 8)
        m.tube([(side * 0.16, 1.1, 0.16), (side * 0.2, 1.36, 0.12)], [0.1, 0.012], fur, 6)
        for z in (0.16, -0.26):
            m.tube([(side * 0.15, 0.4, z), (side * 0.15, 0.04, z + 0.02)], [0.09, 0.07], dark, 7)
    m.tube([(0, 0.55, -0.4), (0, 0.72, -0.72), (0, 0.95, -0.92)], [0.07, 0.17, 0.1], fur, 8)
    m.ball((0, 1.02, -0.97), (0.1, 0.13, 0.1), P.CREAM, 6, 9)
    return model


def coin():
    model = Model("coin")
    m = start(model)
    edge = [(0.0, -0.05), (0.36, -0.05), (0.38, -0.08), (0.45, -0.08), (0.47, -0.05)]
    with m.at(0, 0.65, 0, pitch=90):
        m.lathe(edge + [(r, -y) for r, y in reversed(edge)], P.AMBER, 20)
        m.box((0, 0, 0), (0.26, 0.14, 0.26), P.GOLD_DARK, 0.02)
    return model


def height(x, z):
    return max(0, math.hypot(x, z) - 21) * 0.3 * (1 + 0.4 * math.sin(x * 0.3) * math.cos(z * 0.25))


def meadow():
    model, rng = Model("meadow"), random.Random(4)
    m = start(model)
    steps, size = 24, 84
    place = [[(size * (i / steps - 0.5), size * (j / steps - 0.5)) for i in range(steps + 1)] for j in range(steps + 1)]
    points = [(x, height(x, z), z) for row in place for x, z in row]
    for j in range(steps):
        for i in range(steps):
            a = j * (steps + 1) + i
            corners = [points[k] for k in (a, a + steps + 1, a + steps + 2, a + 1)]
            m.shell(corners, [(0, 1, 2, 3)], vary(P.rgb("7fb35a"), 0.025, rng))
    for _ in range(90):
        x, z = rng.uniform(-20, 20), rng.uniform(-20, 20)
        m.ball((x, 0.1, z), (0.09, 0.07, 0.09), rng.choice([P.CREAM, P.AMBER, P.CORAL]), 3, 6)
    for k in range(38):
        a, r = k * math.tau / 38 + rng.uniform(-0.05, 0.05), rng.uniform(23, 31)
        x, z = r * math.cos(a), r * math.sin(a)
        y = height(x, z)
        with m.at(x, y, z, scale=rng.uniform(0.8, 1.3)):
            m.tube([(0, -0.4, 0), (0, 1.3, 0)], [0.24, 0.17], P.PLANK, 6)
            green = vary(P.rgb("4f8a4c"), 0.12, rng)
            m.lathe([(0.0, 1.0), (1.5, 1.1), (0.7, 2.6), (0.0, 2.7)], green, 8)
            m.lathe([(0.0, 2.2), (1.1, 2.3), (0.0, 4.3)], green, 8)
    return model


if __name__ == "__main__":
    os.makedirs(FOLDER, exist_ok=True)
    for made in (fox(), coin(), meadow()):
        made.write(os.path.join(FOLDER, made.name + ".glb"))
