"""The effects of skills: templates in effect/prefabs/, materials in effect/materials/, small meshes in models/effects/.

An effect stands where its owner stands and looks along +z. It is made of layers, each a child with one particle system;
times are seconds from its beginning. What is drawn over what follows from the layer's kind: marks on the ground, smoke,
bodies, cores, sparks. Colours run over a layer's life, "ffc850:1.6 f0682a", the number makes them glow. A new effect is
a function that returns its parts; `EFFECTS` at the end of the file names it.
"""
import json
import math
import os
import random
import shutil

from modelling import MATERIALS, Material, Model

HERE = os.path.dirname(os.path.abspath(__file__))
FIRE = "ffc850:1.6 ff9a2a:1.4 f0682a:1.2"
GOLD = "fff3c4:2.5 ffc24a:1.8 e2694a:1.2"
WARN = "f0402a:1.2 f0402a:1.2 ff7a3a:1.6"
DUST = "fff3dc:1.1 e0bc8c b08c6c"
WIND = "e8f6ff:2.5 5a90e8:1.5"
GROUND, SMOKE, BODY, BRIGHT, CORE, SPARK = 10, 30, 50, 70, 90, 110  # sorting orders
HAND = [0.35, 1.25, 0.35]
CHEST = [0, 1.1, 0]


# --- layers -----------------------------------------------------------------------------------------------------------


def curve(factors, quick=0.0):
    """ "0.5 1 0.8": evenly over life; "0.2 1 ..": there after a tenth of it, or after the part `quick`."""
    if not isinstance(factors, str):
        return factors
    words = factors.split()
    stays = words[-1] == ".."
    values = [float(w) for w in words if w != ".."]
    if stays:
        quick = quick or 0.1
        return [[round(quick * i / (len(values) - 1), 3), v] for i, v in enumerate(values)] + [[1, values[-1]]]
    return [[round(i / max(1, len(values) - 1), 3), v] for i, v in enumerate(values)]


def fade(life, most=1.0, first=0.1, last=0.2):
    """For what stays: in within .1 s, out within .2 s."""
    return [[0, 0], [round(first / life, 3), most], [round(1 - last / life, 3), most], [1, 0]]


def burst(alpha=1.0):
    return [[0, alpha], [0.5, alpha], [1, 0]]


def pair(value):
    return list(value) if isinstance(value, (tuple, list)) else [value, value]


def layer(picture, order, life, size, colours, at=0.0, count=1, rate=0, lasts=0.1, place=None, turned=None, name=None, sizes=None, alpha=None, quick=0, **more):
    """One particle system. `rate` flows for `lasts` seconds, else `count` come at once; more: fields of the system."""
    system = {"type": "engine.ParticleSystem", "materials": ["effect/materials/%s.mat" % picture], "sortingOrder": order}
    if at:
        system["delay"] = round(at, 3)
    if rate:
        system.update(rate=rate, duration=lasts)
    else:
        system.update(duration=0.1, bursts=[{"count": count}])
    system.update(life=pair(life), size=pair(size), colors=colours, alpha=alpha or burst())
    if sizes:
        system["sizes"] = curve(sizes, quick)
    system.update(more)
    if system.get("mesh") is None:
        system.pop("mesh", None)
    child = {"name": name or picture}
    if place:
        child["position"] = place
    if turned:
        child["rotation"] = turned
    return {**child, "components": [system]}


def gather(colours, place, at=0.0, count=12):
    """Motes that run into a hand, ever faster."""
    return layer("dot", BRIGHT, (0.25, 0.38), (0.12, 0.2), colours, at, place=place, name="gather", shape="Sphere", radius=0.9, thickness=0.3,
                 gather=True, additive=0.5, alpha=[[0, 0], [0.3, 1], [1, 1]], bursts=[{"count": max(1, count // 4), "cycles": 4, "interval": 0.03}])


def star(size, colours, at, place):
    return layer("spark", CORE, 0.12, size, colours, at, place=place, name="star", sizes="0.6 1", additive=1, turn=[0, 90])


def shock(size, colours, at, place=(0, 0.06, 0)):
    return layer("ring", GROUND + 4, 0.35, size, colours, at, place=list(place), name="shock", sizes="0.15 0.7 0.9 1", facing="Flat")


def scorch(size, at, place=(0, 0.03, 0)):
    return layer("shadow", GROUND, 1.5, size, "3b2a2c", at, place=list(place), name="scorch", facing="Flat", turn=[0, 360], sizes="0.7 1 ..")


def sparks(count, colours, at, place, cone=85, turned=None, speed=(3, 7)):
    return layer("dot", SPARK, (0.3, 0.6), (0.09, 0.15), colours, at, count, place=place, turned=turned, name="sparks", shape="Cone", angle=cone, radius=0.15,
                 speed=speed, drag=2, gravity=9, facing="Flight", length=1, stretch=0.6, additive=0.6, sizes="1 1 0.3")


def dust(count, size, at, radius, speed, place=(0, 0.15, 0)):
    return layer("puff", SMOKE, (0.5, 0.9), size, DUST, at, count, place=list(place), name="dust", shape="Ring", radius=radius, rise=12, speed=speed,
                 drag=4, sizes="0.5 1 1.2", lit=1, turn=[0, 360], spin=[20, 120], alpha=burst(0.8))


def rune(size, colours, life, at=0.0):
    return layer("rune", GROUND + 2, life, size, colours, at, place=[0, 0.05, 0], name="rune", sizes="0.5 1 ..", facing="Flat", spin=[50, 50], spinBothWays=False,
                 alpha=fade(life))


def ground(picture, size, colours, life, at=0.0, sizes=None, alpha=None, order=0, place=(0, 0.04, 0), **more):
    return layer(picture, GROUND + order, life, size, colours, at, place=list(place), sizes=sizes, facing="Flat", alpha=alpha or fade(life), **more)


def pillar(height, width, colours, core, life, at):
    """Behind its figure, so that it stays readable."""
    shape = dict(facing="Upright", sizes="0.4 1 ..", behind=0.45)
    return [
        layer("beam", BODY + 4, life, width, colours, at, name="pillar", length=height / width, alpha=fade(life, 0.7), **shape),
        layer("beam", CORE, life, width * 0.4, core, at, name="core", length=height / width / 0.4, alpha=fade(life, 0.4), additive=1, **shape),
    ]


def light(colour, reach, start, end, strength, place=(0, 1.4, 0.6)):
    """Swells at once and falls."""
    rgb = [round(int(colour[i : i + 2], 16) / 255, 3) for i in (0, 2, 4)]
    return {
        "name": "light",
        "position": list(place),
        "components": [
            {"type": "engine.Light", "kind": "Point", "color": [*rgb, 1], "range": round(reach * 1.6, 2), "intensity": 0, "importance": 20},
            {"type": "Framework.CustomPlayLight", "m_Delay": start, "m_LifeTime": round(end - start, 3), "m_Looping": False, "isOpenIntensity": True,
             "valuesIntensity": [[0, 0], [0.12, strength * 3], [1, 0]]},
        ],
    }


def flat_line(*points):
    return [[t, v] for t, v in points]


# --- skills -----------------------------------------------------------------------------------------------------------


FLARES = [[0, 1], [0.35, 0.75], [0.65, 0.25], [1, 0]]  # of dense pictures, which else end as flat spots


def embers(count, colours, at, place, radius=0.5):
    """What glows on and rises after a hit."""
    return layer("dot", SPARK, (0.7, 1.3), (0.06, 0.11), colours, at, count, place=place, name="embers", shape="Sphere", radius=radius, thickness=1, speed=[0.2, 1.2],
                 drag=1.5, gravity=-1.4, noise=0.5, additive=0.7, alpha=[[0, 1], [0.6, 0.9], [1, 0]])


def fire_hit(share=1.0, size=1.0, at=0.0):
    """The burst of a fire ball around the place where it hits."""
    n = lambda count: max(1, round(count * share))
    low = [0, 0.5 * size, 0]
    return [
        scorch(2.6 * size, at),
        shock(3.6 * size, "ffd070:2 f0582a:1.3", at),
        star(2.4 * size, "ffe09a:2.2", at, low),
        layer("dot", CORE - 2, 0.16, 2.6 * size, "ffb040:1.4", at, place=low, name="flash", sizes="0.5 1 0.9", additive=0.6, alpha=burst(0.9)),
        sparks(n(18), GOLD, at, low),
        layer("fire", BODY, (0.45, 0.7), (1.1 * size, 1.5 * size), "f0701c:1.3 c8401c 7a3430 4a2a38", at, n(10), place=low, name="blast", sizes="0.5 1 0.9 0.5", shape="Cone",
              angle=100, speed=[2, 4.5], drag=6, turn=[0, 360], spin=[20, 200], alpha=FLARES),
        layer("fire", BRIGHT, (0.25, 0.5), (0.7 * size, 1 * size), "ffdc70:2 ffa428:1.6 f0601c:1.3", at + 0.02, n(9), place=low, name="flame", sizes="0.6 1 0.8 0.3", shape="Cone", angle=100,
              speed=[1, 3], drag=6, turn=[0, 360], spin=[20, 200], alpha=FLARES),
        layer("smoke", SMOKE, (0.7, 1.1), (0.8 * size, 1.2 * size), "8a4438 6a4a60 6a5a70", at + 0.08, n(6), place=low, name="smoke", sizes="0.5 1 1.2", shape="Cone",
              angle=80, speed=[0.8, 1.8], drag=3, gravity=-0.8, alpha=burst(0.7), lit=0.7, turn=[0, 360], spin=[20, 80]),
        embers(n(14), "ffd070:3 f0602a:1.8", at + 0.1, low, 0.8 * size),
    ]


BALL = "ff8a28:1.5"  # its body; the heart is paler


def fire_ball_cast():
    return [gather("f0582a:1.5 ffc050:3", [0, 0, 0]), light("ff9a3c", 2.5, 0.1, 0.45, 0.6, (0, 0, 0)),
            layer("fire", BODY, 0.42, 0.8, "e8501c:1.2", name="rim", sizes="0.2 1 ..", quick=0.6, spin=[400, 400], alpha=[[0, 1], [1, 1]]),
            layer("fire", BRIGHT, 0.42, 0.56, BALL, name="ball", sizes="0.2 1 ..", quick=0.6, spin=[300, 300], alpha=[[0, 1], [1, 1]]),
            layer("dot", CORE, 0.42, 0.5, "ffe08a:2.5", name="heart", sizes="0.2 1 ..", quick=0.6, additive=0.8, alpha=[[0, 1], [1, 1]])]


def fire_ball():
    stays = dict(looping=True, duration=1, alpha=[[0, 1], [1, 1]])
    ball = {
        "name": "Ball",
        "children": [
            layer("fire", BODY, 1, 0.95, "e8501c:1.2", name="rim", spin=[400, 400], **stays),
            layer("fire", BRIGHT + 2, 1, 0.68, BALL, name="ball", spin=[300, 300], **stays),
            layer("dot", CORE, 1, 0.62, "ffe08a:2.5", name="heart", additive=0.8, **stays),
            layer("blaze", BRIGHT, (0.22, 0.4), (0.75, 1), "ffc040:1.8 f0601c:1.3 90282c", rate=40, rateByWay=7, lasts=1, name="tail", looping=True, inWorld=True, shape="Sphere",
                  radius=0.14, thickness=1, speed=[0.3, 0.8], sizes="1 0.3", turn=[0, 360], alpha=[[0, 1], [1, 0]]),
            layer("dot", SPARK, (0.3, 0.6), (0.06, 0.1), "ffe09a:3 f0602a:1.6", rate=50, lasts=1, name="sparks", looping=True, inWorld=True, shape="Sphere", radius=0.25, thickness=1,
                  speed=[0.4, 1.4], gravity=2, additive=0.7),
            light("ff9a3c", 3, 0, 2, 0.8, (0, 0, 0)),
        ],
    }
    flight = {"type": "BezierPathCtrl", "isAutoFly": False, "flyEffect": "Hand/Ball", "bombEffect": "Hit", "flyTime": 0.4, "avgHeight": 0.6, "delayHideFlyEffectTime": 0, "targetPos": [0, 0.6, 5]}
    return {"components": [flight], "children": [{"name": "Hand", "position": [0.35, 1.25, 0.5], "children": [ball]}, {"name": "Hit", "active": False, "children": [light("ff9a3c", 4, 0, 0.45, 1, (0, 1, 0)), *fire_hit()]}]}


def late(seconds, child):
    """Asleep until then."""
    return {"name": "Late", "components": [{"type": "DelayEx", "delayTime": seconds}], "children": [child]}


def swinging(name, tilt, turns, seconds, inner, outer, material, rise=0.55, history=9):
    """An arm at the height of a chest that turns and draws a ribbon; `turns`: the curve of its yaw. The blade's tip is held
    higher than its base: then the ribbon is a part of a cone, which is seen from all sides."""
    part = (outer - inner) * 0.35
    return {
        "name": name,
        "components": [{"type": "Framework.CustomPlayTransform", "m_LifeTime": seconds, "m_Looping": False, "isOpenPosition": True, "initPosition": [0, 0.95, 0], "isOpenRotation": True,
                        "initRotation": tilt, "valuesRotationY": turns}],
        "children": [
            {"name": "Base", "position": [0, 0, inner]},
            {"name": "Tip", "position": [0, rise, outer]},
            {"name": "Middle", "position": [0, round(rise * 0.65, 3), round(outer - part, 3)]},
            {"name": "Ribbon", "components": [{"type": "XWeaponTrail", "PointStart": "../Base", "PointEnd": "../Tip", "MyMaterial": "effect/materials/%s.mat" % material, "MaxFrame": history, "Granularity": 40}]},
            {"name": "Edge", "components": [{"type": "XWeaponTrail", "PointStart": "../Middle", "PointEnd": "../Tip", "MyMaterial": "effect/materials/%s_edge.mat" % material, "MaxFrame": history - 1, "Granularity": 40}]},
        ],
    }


def cut(colours, core, size, at, place, turn=0):
    """A crescent that faces the camera, where a blade lands."""
    shape = dict(place=place, sizes="0.6 1 1.06", turn=[turn - 8, turn + 8], spin=[60, 90], spinBothWays=False, alpha=[[0, 1], [0.45, 1], [1, 0]])
    return [layer("crescent", BRIGHT, 0.26, size, colours, at, name="cut", **shape),
            layer("crescent", CORE, 0.16, size * 0.84, core, at, name="gleam", additive=0.8, **{**shape, "alpha": burst(0.7)})]


def slash():
    arm = late(0.27, swinging("Arm", [-10, 0, 22], [[0, 150, 0, -900], [1, -95, -80, 0]], 0.22, 0.8, 1.95, "ribbon_gold", 0.7, 11))
    return [arm, light("ffc24a", 2.5, 0.34, 0.59, 0.5), star(0.9, "ffe09a:2", 0.12, [0.45, 1.5, 0.3]), dust(7, (0.3, 0.5), 0.34, 0.4, [0.8, 1.8]),
            *cut("f07a10:1.3 d04818:1.1", "fff0b0:2 ffb040:1.6", 2.1, 0.38, [0, 1.05, 1.5], 30), star(1.4, "ffe09a:2.2", 0.4, [0, 1.05, 1.6]), sparks(16, GOLD, 0.4, [0, 1.05, 1.6], 60, [90, 0, 0])]


def lunge():
    """Through the target and out behind it; the figure's afterimages come from skills.lua."""
    return [light("8fc0ff", 3, 0, 0.5, 0.6), dust(12, (0.4, 0.7), 0, 0.3, [1.5, 2.6]), ground("ring", 1.8, "5a48d0 8fc0ff:1.6", 0.3, sizes="0.4 1 1.2"),
            layer("dot", SPARK, (0.25, 0.45), (0.08, 0.13), WIND, 0, 26, place=[0, 0.9, 0.8], name="wind", shape="Ring", radius=0.6, arc=40, rise=4, speed=[5, 11], drag=3, facing="Flight", stretch=0.7, additive=0.6),
            *cut("4a5ad8:1.3 3a38a8", "e8f6ff:2.2 8fc0ff:1.6", 2.1, 0.16, [0, 1, 1.9], 70), *cut("4a5ad8:1.3 3a38a8", "e8f6ff:2.2 8fc0ff:1.6", 1.8, 0.24, [0, 1, 1.9], 160),
            star(1.5, "dff0ff:2.2", 0.18, [0, 1, 1.9]), sparks(16, WIND, 0.18, [0, 1, 1.9], 180)]


def ground_slam():
    crack = dict(facing="Flat", shape="Ring", radius=1.1, speed=[0, 0], place=[0, 0.07, 0], quick=0.05)
    return [
        light("ffb060", 4.5, 0.8, 1.15, 0.8),
        ground("ring", 5.2, WARN, 0.82), ground("ring", 5.2, "ff7a3a:1.3", 0.8, sizes="0.05 1", alpha=fade(0.8, 0.8), order=2, name="grows"),
        ground("dot", 5.7, "e2502a", 0.8, sizes="0 1", alpha=fade(0.8, 0.45), order=1),
        scorch(4, 0.8), shock(7, "fff3d6:1.3 e0b070", 0.8), dust(26, (1, 1.6), 0.8, 1.3, [3.5, 5.5]), star(2.6, "ffd080:2", 0.8, [0, 0.5, 0]), embers(16, "ffd070:3 f0602a:1.8", 0.85, [0, 0.3, 0], 1.6),
        layer("beam", GROUND + 5, 1.5, (0.3, 0.36), "3b2430", 0.8, 8, name="cracks", length=6, sizes="0.3 1 ..", **crack),
        layer("beam", GROUND + 6, 0.6, (0.14, 0.18), "ffa040:3 ff6a20:2", 0.8, 8, name="glow", length=12, sizes="0.3 1 ..", additive=1, **crack),
        layer("stone", BODY, (0.9, 1), (0.8, 1.25), "d8b080", 0.8, 13, name="spikes", mesh="models/effects/spike.glb:spike", shape="Ring", radius=1.5, rise=62,
              sizes=[[0, 0.1], [0.06, 1.1], [0.1, 1], [0.6, 1], [1, 0]], alpha=[[0, 1], [1, 1]], lit=1, turn=[0, 360]),
        layer("puff", BODY + 2, (0.6, 1), (0.16, 0.34), "b89a78 6a5040", 0.8, 20, name="stones", shape="Cone", angle=50, radius=1, speed=[4, 8], gravity=14, lit=1, turn=[0, 360],
              spin=[200, 700], place=[0, 0.1, 0]),
    ]


def lightning(first="HP_hand_right_item1"):
    """From `start` to `target`, which the description gives; the bolt is new in each frame."""
    ends = {"startBoneName": first, "targetBoneName": "HP_body_hit"}
    line = {"startWidth": 0.62, "endWidth": 0.5, "sortingOrder": BODY, "materials": ["effect/materials/bolt.mat"], "startColor": [0.36, 0.28, 0.92, 1], "endColor": [0.36, 0.28, 0.92, 1]}
    core = {**line, "startWidth": 0.24, "endWidth": 0.18, "sortingOrder": CORE, "materials": ["effect/materials/bolt_core.mat"], "startColor": [0.85, 0.95, 1, 1], "endColor": [0.75, 0.88, 1, 1]}
    bolt = lambda name, look, way: {"name": name, "components": [{"type": "engine.LineRenderer", **look}, {"type": "ZhangXinLei", "displacement": way, "detail": way / 7, **ends}]}
    spot = lambda name, size, *more: {"name": name, "children": [
        layer("dot", BODY + 2, 0.36, 1.7 * size, "5a40d8:1.3", name="glow", sizes="0.6 1 0.9", alpha=burst(0.9)), star(1.9 * size, "cfe8ff:2.4", 0, [0, 0, 0]),
        layer("spark", CORE - 2, (0.08, 0.14), (0.7 * size, 1.2 * size), "bfe0ff:2", name="crackle", additive=1, rate=26, lasts=0.32, turn=[0, 360], shape="Sphere", radius=0.35 * size, thickness=1), *more]}
    sides = {"name": "Ends", "components": [{"type": "ZhangXinLei_Extra", "startParticleObjs": ["Start"], "targetParticlesObjs": ["Target"], **ends}], "children": [
        spot("Start", 0.5), spot("Target", 1, sparks(14, "dff0ff:3 8a7aff:2 5a48d0", 0, [0, 0, 0], 180), embers(8, "dff0ff:3 6a58e0:1.6", 0.1, [0, 0, 0]), light("8fb0ff", 6, 0, 0.4, 1.8, (0, 0, 0)))]}
    return [bolt("Body", line, 0.8), bolt("Core", core, 0.8), bolt("Branch", {**core, "startWidth": 0.12, "endWidth": 0.05}, 1.5), bolt("Other", {**line, "startWidth": 0.26, "endWidth": 0.2}, 1.9), sides]


def lightning_cast():
    return [gather("6a58e0:1.5 bfe0ff:3", [0, 0, 0]), light("8fb0ff", 2.5, 0.05, 0.35, 0.6, (0, 0, 0)), layer("dot", BODY, 0.34, 0.75, "5a40d8:1.3", name="ball", sizes="0.2 1 ..", quick=0.7, alpha=[[0, 1], [1, 1]]),
            layer("spark", CORE, 0.34, 0.8, "cfe8ff:2.2", name="charge", sizes="0.2 1 ..", quick=0.7, additive=1, spin=[400, 400], alpha=[[0, 1], [1, 1]])]


def arrow_volley():
    arrows = [{"name": "Arrow%d" % i, "active": False, "children": [
        {"name": "wood", "rotation": [90, 0, 0], "scale": [3.2, 2.2, 3.2], "template": "models/effects/arrow.glb"},
        {"name": "tail", "components": [{"type": "engine.TrailRenderer", "time": 0.2, "minDistance": 0.05, "startWidth": 0.55, "endWidth": 0.08, "sortingOrder": BRIGHT,
                                         "materials": ["effect/materials/bolt.mat"], "startColor": [1, 0.66, 0.15, 1], "endColor": [0.95, 0.35, 0.1, 0]}]}]} for i in range(9)]
    volley = {"type": "MultipleArrowsCtrl", "delayTime": 0.035, "flySpeed": 20, "arrowCount": 9, "flyCloseTime": 0.6, "randomMin": 7, "randomMax": 9, "startOffset": [0, 1.25, 0.6],
              "pathDatas": [{"id": i, "offsetAngle": -24 + 6 * i, "weightRatio": 1} for i in range(9)], "effectObjs": ["Arrow%d" % i for i in range(9)]}
    return {"components": [volley], "children": [*arrows, star(1, "ffe09a:2", 0, [0, 1.25, 0.6]), light("ffc24a", 3, 0, 0.5, 0.3), dust(5, (0.3, 0.5), 0, 0.3, [0.8, 1.8])]}


def meteors():
    """Five stones, one after the other; each has its warning, its fall and its hit."""
    stone = {
        "name": "Stone",
        "position": [2.9, 7, 0],
        "components": [{"type": "LightweightTRS", "delay": 0.35, "lifeTime": 0.4, "initPos": [2.9, 7, 0], "useTranslate": True, "Translate_X": [[0, 0], [1, -2.9]], "Translate_Y": [[0, 0], [1, -6.7]]}],
        "children": [
            layer("puff", BODY + 2, 0.4, 0.75, "5a3038", 0.35, name="stone", spin=[500, 500], alpha=[[0, 1], [1, 1]]),
            layer("dot", CORE, 0.4, 0.8, "ff9a3a:1.6", 0.35, name="glow", additive=1, alpha=[[0, 1], [1, 1]]),
            layer("flame", BRIGHT, (0.2, 0.3), (1, 1.3), "ffa030:1.6 f0582a:1.2 a02c34:0.8", 0.35, rate=60, lasts=0.4, name="tail", inWorld=True, speed=[0.2, 0.6], sizes="1 0.3", turn=[0, 360], alpha=[[0, 0.9], [1, 0]]),
        ],
    }
    meteor = {"name": "Meteor", "active": False, "children": [ground("ring", 2.4, WARN, 0.75, sizes="0.4 1 .."), ground("shadow", 2.2, "7d2f2f", 0.75, sizes="0.2 0.5 1", order=1), stone,
                                                              light("ff9a3c", 3, 0.75, 1.1, 0.6, (0, 1, 0)), *fire_hit(0.5, 0.95, 0.75)]}
    rain = {"type": "YunShiYu", "obj": "Meteor", "lowCount": 5, "greaterCount": 5, "delayLowCount": 1, "delayGreaterCount": 1, "onceDelayTime": 0.22, "radius": 2.6}
    return {"components": [rain], "children": [meteor]}


def heal():
    spiral = dict(shape="Ring", radius=0.95, thickness=0.1, push=[0, 1.9, 0], speed=[-0.55, -0.45], orbit=200, place=[0, 0.1, 0], duration=0.8)
    return [light("b8f08a", 2.6, 0.1, 1.4, 0.5), rune(2.6, "3f9a5a:1.2 5fc070:1.4", 1.5), ground("dot", 2.6, "d8f0a0:1.1", 1.4, 0.05, alpha=fade(1.4, 0.45), order=1),
            layer("petal", BODY, (0.7, 1), (0.16, 0.26), "4fae5a:1.2 a8e070:1.4", 0.15, rate=26, spin=[100, 300], turn=[0, 360], **spiral),
            layer("ring", BRIGHT, 0.7, 1.9, "5fc070:1.3 e8f8a8:1.6", 0.2, name="rings", sizes="1 1 0.75", facing="Flat", push=[0, 2.3, 0], place=[0, 0.1, 0], bursts=[{"count": 1, "cycles": 3, "interval": 0.2}], duration=0.7),
            layer("spark", SPARK, (0.5, 0.9), (0.18, 0.3), "fff3c4:2.5 ffe070:2 8fd070:1.4", 0.2, rate=26, sizes="0.3 1 0.4", additive=0.7, **{**spiral, "orbit": 100})]


def shield():
    middle = dict(place=CHEST, alpha=fade(2, 1, 0.18, 0.25))
    shell = {"name": "dome", "position": CHEST, "scale": [1.28, 1.28, 1.28], "components": [
        {"type": "engine.MeshRenderer", "mesh": "models/effects/dome.glb:dome", "materials": ["effect/materials/shell.mat"], "castShadows": False, "receiveShadows": False},
        {"type": "Framework.CustomPlayEffects", "m_LifeTime": 2, "m_Looping": False, "m_SortingOrder": BRIGHT - 2,
         "allRange": [{"name": "_DissolveInt", "isOpen": True, "init": 0, "values": [[0, 0.95], [0.12, 0.02], [0.88, 0.02], [1, 0.95]], "limit": [0, 1]}],
         "allTexture": [{"name": "_NoiseTex", "isOpen": True, "offsetValuesY": [[0, 0], [1, 0.5]], "tilingInit": [3, 2]}]}]}
    return [shell, light("8fc6ff", 2.6, 0, 0.5, 0.4), rune(2.5, "3f86c8:1.3", 2),
            layer("ring", BODY, 2, 2.55, "4a9ad8:1.2", sizes="1.25 1 ..", **middle), layer("dot", BODY - 2, 2, 2.9, "8fc6ec", place=CHEST, name="shell", alpha=fade(2, 0.25)),
            layer("ring", CORE, 2, 2.45, "ffe09a", name="rim", additive=1, place=CHEST, alpha=fade(2, 0.45)),
            layer("petal", BRIGHT, (0.35, 0.6), (0.14, 0.28), "cfeaff:1.5 4a9ad8:1.2", 1.78, 16, place=CHEST, name="splinters", shape="Sphere", radius=1.2, speed=[0.8, 2], drag=2, gravity=4, turn=[0, 360], spin=[200, 500])]


def shield_hit():
    return [light("ffe09a", 2.5, 0, 0.3, 0.7, (0, 0, 0.3)), star(1.1, "ffe8b0:2", 0, [0, 0, 0]), sparks(10, WIND, 0, [0, 0, 0], 70, [90, 0, 0]),
            layer("ring", BRIGHT, 0.3, 1.3, "ffe09a:2 4a9ad8:1.4", sizes="0.2 0.8 1")]


def whirl():
    """Two ribbons and copies of the weapon around the figure."""
    arms = [late(0.25, swinging("Arm%d" % i, [6, 0, 0], [[0, 180 * i], [1, 900 + 180 * i]], 0.7, 1.15, 2, "ribbon_wind", 0.5 - 0.7 * i, 7)) for i in range(2)]
    points = [{"name": "point%02d" % i, "active": False, "position": [0, 0.9, 0], "rotation": [90, 60 * i, 0]} for i in range(12)]
    blades = {"name": "Blades", "components": [{"type": "PilihuixuanzhanCtrl", "showIntervalTime": 0.05, "fadeOutTime": 0.18}], "children": points}
    return [*arms, blades, light("8fc0ff", 3, 0.3, 1, 0.4), ground("ring", 1.8, "5a48d0 8fc0ff:1.6", 0.5, sizes="1 0.6 0.3"),
            layer("dot", SPARK, (0.2, 0.35), (0.07, 0.11), WIND, 0.28, rate=40, lasts=0.7, place=[0, 1, 0], name="wind", shape="Ring", radius=1.6, speed=[1.5, 3.5], drag=2, facing="Flight", stretch=0.9, additive=0.6),
            dust(9, (0.4, 0.6), 0.3, 1.1, [1.2, 2.2])]


def soul_way(back, height):
    """A spiral up round the fallen."""
    turn = -1 if back else 1
    return [[round(0.8 * math.sin(turn * i * 0.8 + back * 2), 2), round(0.2 + height * i / 12, 2), round(0.8 * math.cos(turn * i * 0.8 + back * 2), 2)] for i in range(13)]


def souls():
    """Orbs rise from the fallen and run to the caster: the description says where ("flyToSelf")."""
    fly = {"type": "ParticleFly", "speed": 9, "delay": 0.35}
    orb = dict(at=0, shape="Cone", angle=70, radius=0.2, speed=[2.4, 3.8], drag=3, duration=0.5, sizes="0.3 1 1 1 0.8", place=[0, 0.6, 0], alpha=[[0, 1], [1, 1]])
    flying = lambda child: {**child, "components": [*child["components"], fly]}
    nine = [{"count": 1, "cycles": 9, "interval": 0.05}]
    ways = {"data": 0, "backData": 1, "haveHeightData": 0, "backHaveHeightData": 1}
    whirls = [{"name": "Soul%d" % i, "active": False, "components": [{"type": "Youhun", "time": 0.75, **{k: {"paths": soul_way(back, 2.8 if "Height" in k else 1.9)} for k, back in ways.items()}}], "children": [
        layer("blaze", BODY, (0.3, 0.5), (0.5, 0.7), "50e0d8:1.5 2080b0:1.2 20407a", rate=20, rateByWay=10, lasts=0.8, name="tail", inWorld=True, sizes="1 0.2", turn=[0, 360], alpha=[[0, 1], [1, 0]])]} for i in range(3)]
    three = {"name": "Three", "components": [{"type": "Youhun_FlyCtrl", "flyInterval": 0.08, "youhunObjs": [w["name"] for w in whirls]}], "children": whirls}
    return [three, layer("orb", BODY, 0.55, 2.2, "2a98a0:1.1 1f5a78", place=[0, 0.7, 0], name="leaves", sizes="0.4 1 0.5", alpha=burst(0.6)), shock(3, "5fe0d0:1.6 2a7fa8", 0), *pillar(2.8, 1.1, "35c0c0:1.2", "c8fff0:1.5", 0.5, 0),
            flying(layer("orb", BRIGHT, 1.8, 0.62, "1478a0:1.2", bursts=nine, name="orbs", **orb)), flying(layer("dot", CORE, 1.8, 0.52, "b0fff0:2.4", bursts=nine, additive=0.9, name="hearts", **orb)),
            layer("dot", SPARK, (0.3, 0.6), (0.08, 0.15), "8ff0e0:2.4 2a6fa8", 0.1, rate=70, lasts=0.7, place=[0, 0.6, 0], name="motes", shape="Sphere", radius=0.6, thickness=1, gravity=-2.5, additive=0.6),
            light("7fe8d8", 2.2, 0, 0.7, 0.5)]


def soul_strike():
    """A soul that flies to its target, circles it and strikes."""
    stays = dict(looping=True, duration=1, alpha=[[0, 1], [1, 1]])
    soul = {"name": "Soul", "components": [{"type": "Youhun", "time": 0.8, "data": {"paths": [[0.9, 0.3, 0], [0, 0.6, 0.9], [-0.9, 0.3, 0], [0, 0, -0.9], [0.6, 0.6, 0], [0, 0.9, 0]]}}],
            "children": [layer("orb", BRIGHT, 1, 0.85, "1478a0:1.3", **stays), layer("dot", CORE, 1, 0.7, "b0fff0:2.4", name="heart", additive=0.9, **stays),
                         layer("blaze", BODY, (0.35, 0.6), (0.7, 0.95), "50e0d8:1.5 2080b0:1.2 20407a", rate=40, rateByWay=9, lasts=1, name="tail", looping=True, inWorld=True, sizes="1 0.2", turn=[0, 360], alpha=[[0, 1], [1, 0]])]}
    return [{"name": "Flight", "position": [0, 1.2, 0], "components": [{"type": "YouhunCtrl", "youhunObj": "Soul", "flyTargetTime": 0.35, "targetOffset": [0, 0.9, 0]}], "children": [
                soul, star(1.9, "c8fff0:2.2", 0.36, [0, 0, 0]), sparks(14, "c8fff0:2.4 35c0c0:1.4 20407a", 0.36, [0, 0, 0], 180), star(1.7, "c8fff0:2.2", 1.12, [0, 0, 0]),
                layer("orb", BODY - 2, 0.3, 1.8, "2a98a0:1.2 1f5a78", 1.1, name="burst", sizes="0.3 1 1.1", alpha=burst(0.7)), embers(12, "8ff0e0:2.4 2a6fa8", 1.12, [0, 0, 0])]},
            gather("35c0c0:1.4 c8fff0:2.4", [0, 1.2, 0]), light("7fe8d8", 2.2, 0, 0.6, 0.5)]


def life_drain():
    """Streams that bend from the caster's hand to the target; what they carry runs back."""
    ends = {"startBoneName": "HP_hand_right_item1", "targetBoneName": "HP_body_hit"}
    look = {"sortingOrder": BODY, "tile": True, "startWidth": 0.34, "endWidth": 0.62, "materials": ["effect/materials/stream.mat"], "startColor": [0.86, 0.1, 0.28, 1], "endColor": [0.5, 0.05, 0.3, 1]}
    core = {**look, "sortingOrder": CORE, "startWidth": 0.13, "endWidth": 0.24, "materials": ["effect/materials/stream_core.mat"], "startColor": [1, 0.75, 0.7, 1], "endColor": [1, 0.5, 0.55, 1]}
    stream = lambda name, look, side, speed: {"name": name, "components": [{"type": "engine.LineRenderer", **look}, {"type": "DeathMermaidCtrl", "centerOffsetPos": side, "segmentNum": 18, **ends},
                                                                           {"type": "UVAnimation", "uvOffsetSpeed": [speed, 0], "bIsLoop": True, "pauseTimer": True}]}
    spot = lambda name, size: {"name": name, "children": [
        layer("orb", BODY + 2, 0.5, 0.9 * size, "c01840:1.2 701038", rate=6, lasts=1.2, name="glow", sizes="0.7 1 0.8", alpha=[[0, 0], [0.4, 0.7], [1, 0]]),
        layer("dot", SPARK, (0.3, 0.6), (0.08, 0.14), "ffb0a0:2.4 c01840:1.4", rate=34, lasts=1.2, name="motes", shape="Sphere", radius=0.35 * size, thickness=1, speed=[0.2, 0.9], gravity=-1.5, additive=0.6)]}
    sides = {"name": "Ends", "components": [{"type": "ZhangXinLei_Extra", "startParticleObjs": ["Hand"], "targetParticlesObjs": ["Target"], **ends}],
             "children": [spot("Hand", 0.7), {**spot("Target", 1.5), "children": [*spot("Target", 1.5)["children"], light("ff5060", 2.8, 0, 1.2, 0.5, (0, 0, 0))]}]}
    return [stream("Left", look, LEFT_BEND, 1.6), stream("LeftCore", core, LEFT_BEND, 2.2), stream("Right", {**look, "startWidth": 0.2, "endWidth": 0.36}, RIGHT_BEND, 1.9), sides]


LEFT_BEND, RIGHT_BEND = [1.2, 0.8, 0.6], [-0.9, 0.5, 0.4]  # in the space of the hand


def serpent_way(first, rounds=0.9, count=18):
    """From far around up and down into the middle."""
    points = []
    for i in range(count):
        t = i / (count - 1)
        a, away = math.radians(first + 360 * rounds * t), 3.3 * (1 - t) ** 0.8 + 0.1
        points.append([round(away * math.sin(a), 2), round(0.3 + 2.2 * math.sin(math.pi * min(t * 1.1, 1)), 2), round(away * math.cos(a), 2)])
    return points


def serpents():
    """Five serpents of shadow, two of them with heads, wind round the target and strike."""

    def piece(i, head):
        parts = [{"name": "band", "components": [{"type": "engine.TrailRenderer", "time": 0.34, "minDistance": 0.06, "startWidth": 1 if head else 0.7, "endWidth": 0.1, "sortingOrder": BODY - 2,
                                                  "materials": ["effect/materials/bolt.mat"], "startColor": [0.3, 0.14, 0.75, 1], "endColor": [0.2, 0.1, 0.5, 0.3]}]},
                 layer("blaze", BODY, (0.25, 0.45), (0.6, 0.9), "8a50f0:1.6 4a28b0:1.2 20184a", rate=30, rateByWay=9, lasts=1, name="flames", looping=True, inWorld=True, shape="Sphere", radius=0.12, thickness=1,
                       speed=[0.2, 0.7], sizes="1 0.3", turn=[0, 360], alpha=[[0, 1], [1, 0]])]
        parts.append({"name": "head", "template": "models/effects/serpent.glb"} if head else layer("dot", CORE, 1, 0.42, "e0b0ff:2.4", name="heart", looping=True, duration=1, additive=0.9, alpha=[[0, 1], [1, 1]]))
        return {"name": "%s%d" % ("Head" if head else "Coil", i), "active": False, "components": [{"type": "HeiLongBo", "time": 0.85, "isRandom": False, "datas": [{"paths": serpent_way(72 * i)}]}], "children": parts}

    heads, coils = [[piece(i, head) for i in range(5)] for head in (True, False)]
    reveal = {"type": "HeiLongBoCtrl", "delayInterval": 0.05, "showCount": 2, "longtouGoList": [p["name"] for p in heads], "noLongTouGoList": [p["name"] for p in coils]}
    return {"components": [reveal], "children": [
        *heads, *coils, rune(3.4, "5a30c0:1.3 3a2080", 1.2), ground("dot", 4.4, "2a1850", 1.4, alpha=fade(1.4, 0.6), order=1), light("9060ff", 3.4, 0.85, 1.4, 0.8),
        shock(4.4, "c090ff:1.8 4a28b0", 0.9), star(2.4, "e8d0ff:2.2", 0.9, CHEST), sparks(20, "f0e0ff:2.6 9a60ff:1.6 3a2090", 0.9, CHEST, 180), embers(14, "d0a0ff:2.6 5a30c0:1.6", 0.95, CHEST, 0.8),
        layer("fire", BODY, (0.45, 0.7), (1, 1.4), "7a40e0:1.4 40249a 281a50", 0.9, 10, place=CHEST, name="burst", sizes="0.5 1 0.9 0.5", shape="Sphere", radius=0.3, speed=[1.5, 3.6], drag=6, turn=[0, 360], spin=[20, 200], alpha=FLARES)]}


def spectral(name, mesh, **more):
    return {"name": name, "components": [{"type": "engine.MeshRenderer", "mesh": "models/effects/%s.glb:%s" % (mesh, mesh), "materials": ["effect/materials/spectral.mat"], "castShadows": False, "receiveShadows": False, "sortingOrder": BRIGHT}], **more}


def light_hit(at, place, size=1.0):
    """What a blade of light leaves."""
    return [shock(3.6 * size, "fff0c0:2 ffb43a:1.4", at, (place[0], 0.06, place[2])), star(2.4 * size, "fff0c0:2.2", at, place), sparks(18, GOLD, at, place, 180), embers(12, "ffe09a:2.8 ffa030:1.6", at + 0.05, place, 0.7),
            layer("orb", BODY, 0.3, 2.2 * size, "ffb43a:1.3 e2803a", at, place=place, name="flash", sizes="0.4 1 1.1", alpha=burst(0.75))]


def spirit_blade():
    """A blade of light rises behind the caster, takes aim and darts at the target."""
    blade = spectral("Blade", "blade", children=[
        layer("dot", CORE - 2, 1, 0.9, "ffe09a:1.6", name="glow", looping=True, duration=1, additive=0.8, alpha=[[0, 0.7], [1, 0.7]]),
        layer("dot", SPARK, (0.25, 0.5), (0.07, 0.12), "fff3c4:2.6 ffb43a:1.6", rate=60, lasts=1, name="motes", looping=True, inWorld=True, shape="Line", box=[0.2, 0.2, 1.6], speed=[0.1, 0.5], additive=0.7),
        {"name": "band", "components": [{"type": "engine.TrailRenderer", "time": 0.14, "minDistance": 0.05, "startWidth": 0.6, "endWidth": 0.05, "sortingOrder": BODY, "materials": ["effect/materials/bolt.mat"],
                                         "startColor": [1, 0.66, 0.2, 1], "endColor": [0.9, 0.35, 0.15, 0]}]}])
    leap = {"type": "AKaMoSi", "effectTra": "Blade", "bombObj": "Hit", "animation": ".", "durationTime": 1, "startCtrlTime": 0.5, "flyToTargetTime": 0.22, "targetOffset": [0, 1, 0], "bombDis": 1.2, "isAutoBomb": True}
    return {"components": [{"type": "engine.ClipPlayer", "clip": "effect/clips/spirit_blade.anim"}, leap, {"type": "AKaMoSi_Ctrl", "objs": []}],
            "children": [blade, {"name": "Hit", "active": False, "children": [*light_hit(0, [0, 0, 0]), *cut("f07a10:1.3 d04818:1.1", "fff0b0:2 ffb040:1.6", 2.2, 0, [0, 0, 0], 40)]},
                         gather("ffb43a:1.4 fff0c0:2.4", [0, 1.9, -0.3]), light("ffd070", 3, 0, 0.9, 0.5, (0, 2, 0))]}


def judgement():
    """A great blade falls out of the sky; its fall is a clip."""
    fall = {"type": "Shenglinggong", "effectTra": "Sword", "bombObj": "Hit", "objs": [], "durationTime": 1.1, "isAutoCloseEff": False, "isOpenSetStartOffset": True, "startOffset": [0, 11, 0], "bombDis": 0.2}
    stands = spectral("Sword", "blade", scale=[1.7, 1.7, 1.7], children=[layer("dot", CORE - 2, 1, 2.2, "ffe09a:1.2", name="glow", looping=True, duration=1, additive=0.8, alpha=[[0, 0.6], [1, 0.6]])])
    return {"components": [{"type": "engine.ClipPlayer", "clip": "effect/clips/judgement.anim"}, fall], "children": [
        stands, {"name": "Hit", "active": False, "children": []}, ground("ring", 3.6, "ffb43a:1.5", 0.62, sizes="1.2 1 0.9"), rune(3.4, "f09a2a:1.5 e2803a:1.2", 1.7), *pillar(5.5, 1.5, "ffb43a:1.3 f09a3a:1.2", "ffe6a0:1.3", 0.5, 0.55),
        scorch(2.6, 0.6), dust(18, (0.8, 1.2), 0.6, 0.5, [2.5, 4.5]), *light_hit(0.6, [0, 0.4, 0], 1.3), light("ffd070", 4.2, 0.55, 1.2, 0.9),
        layer("beam", GROUND + 6, 0.9, (0.2, 0.26), "fff0c0:2.6 ffa030:1.8", 0.6, 7, name="cracks", length=7, sizes="0.3 1 ..", additive=0.8, facing="Flat", shape="Ring", radius=0.7, speed=[0, 0], place=[0, 0.07, 0], quick=0.05)]}


def thunder_cloud():
    """A cloud that flickers over the target and strikes the ground below it."""
    rng = random.Random(4)

    def bolt(i):
        """A body and its core: they jump a little, each for itself."""
        x, z = rng.uniform(-1.3, 1.3), rng.uniform(-1.3, 1.3)
        side = [rng.uniform(-0.32, 0.32) for _ in range(26)]
        points = [[round(x * (0.5 + 0.04 * k) + side[2 * k], 2), round(3.9 - 0.325 * k, 2), round(z * (0.5 + 0.04 * k) + side[2 * k + 1], 2)] for k in range(13)]
        line = lambda width, order, picture, colour: [{"type": "engine.LineRenderer", "points": points, "inWorld": False, "startWidth": width, "endWidth": width * 0.6, "sortingOrder": order, "materials": ["effect/materials/%s.mat" % picture],
                                                       "startColor": colour, "endColor": colour}, {"type": "Effect_Lightning_b", "CDTime": 0.04, "prob": 0.8, "offsetV": [[0, 0, 0], *[[0.12, 0.04, 0.12]] * 12]}]
        return {"name": "Bolt%d" % i, "children": [{"name": "body", "components": line(0.55, BODY, "bolt", [0.4, 0.3, 0.98, 1])}, {"name": "core", "components": line(0.2, CORE, "bolt_core", [0.85, 0.95, 1, 1])}]}

    strike = dict(rate=9, lasts=1, looping=True, duration=1)
    ground_hits = [layer("spark", CORE - 2, (0.08, 0.14), (0.8, 1.5), "cfe8ff:2.2", name="stars", additive=1, shape="Ring", radius=1.2, thickness=1, turn=[0, 90], **strike),
                   layer("dot", SPARK, (0.25, 0.5), (0.08, 0.14), "dff0ff:3 8a7aff:2 5a48d0", name="splinters", shape="Cone", angle=70, radius=1.1, speed=[2, 5], gravity=9, facing="Flight", stretch=0.6, additive=0.6, **{**strike, "rate": 60})]
    storm = {"type": "Effect_Lightning_a", "lightning": "Bolts", "CDTime": 0.16, "countingTime": 0.12, "effects": ["stars", "splinters"]}
    cloud = dict(shape="Ring", radius=1.3, thickness=1, place=[0, 4, 0], turn=[0, 360], spin=[10, 40], speed=[0.05, 0.2])
    return {"components": [storm], "children": [
        {"name": "Bolts", "children": [bolt(i) for i in range(5)]}, *ground_hits,
        layer("smoke", SMOKE, (0.9, 1.2), (1.7, 2.4), "5a5478 3a3658 4a4468", rate=22, lasts=1.7, name="cloud", sizes="0.6 1 1.1", alpha=[[0, 0], [0.2, 0.85], [0.7, 0.85], [1, 0]], lit=0.5, **cloud),
        layer("puff", SMOKE + 2, (0.3, 0.5), (1.1, 1.6), "a89aff:1.5 6a58d0:1.2", rate=8, lasts=1.8, name="inside", sizes="0.7 1", alpha=[[0, 0], [0.2, 0.6], [1, 0]], **cloud),
        ground("dot", 4.2, "3a3070", 2, alpha=fade(2, 0.5)), ground("ring", 3.8, "7a6aff:1.4", 2, order=1, alpha=fade(2, 0.7)), light("a0b0ff", 4, 0.1, 2, 0.5, (0, 2, 0))]}


def lash():
    """A tongue that shoots out: a line between the mouth and what flies."""
    tip = {"name": "Tip", "children": [layer("fire", BODY + 2, 1, 0.5, "5aa82a:1.2", name="blob", looping=True, duration=1, spin=[200, 200], alpha=[[0, 1], [1, 1]], lit=0.5), layer("dot", CORE, 1, 0.3, "d8ff90:1.8", name="gleam", looping=True, duration=1, alpha=[[0, 0.7], [1, 0.7]])]}
    line = lambda name, width, order, colour: {"name": name, "position": [0, 0.55, 0.3], "components": [
        {"type": "engine.LineRenderer", "points": [[0, 0, 0], [0, 0, 0]], "startWidth": width, "endWidth": width * 0.6, "sortingOrder": order, "materials": ["effect/materials/bolt.mat"], "startColor": colour, "endColor": colour}, {"type": "DrawLineMgr", "p1": "../Mouth/Tip"}]}
    flight = {"type": "BezierPathCtrl", "isAutoFly": False, "flyEffect": "Mouth/Tip", "bombEffect": "Splash", "flyTime": 0.16, "avgHeight": 0.9, "delayHideFlyEffectTime": 0.14, "targetPos": [0, 0.6, 4]}
    splash = {"name": "Splash", "active": False, "children": [star(1.2, "e8ffa0:1.8", 0, [0, 0, 0]), sparks(14, "e8ffa0:1.8 6ab838", 0, [0, 0, 0], 180),
                                                              layer("fire", BODY, (0.3, 0.5), (0.4, 0.7), "9ae048:1.3 5a9a28 3a6a30", count=7, place=[0, 0, 0], shape="Sphere", speed=[1, 3], drag=4, gravity=5, sizes="0.5 1 0.6", turn=[0, 360], lit=0.5, alpha=FLARES)]}
    return {"components": [flight], "children": [{"name": "Mouth", "position": [0, 0.55, 0.3], "children": [tip]}, line("Tongue", 0.34, BODY, [0.3, 0.62, 0.14, 1]), line("Shine", 0.12, BRIGHT, [0.75, 0.95, 0.4, 1]), splash]}


def on_skin(part, *layers):
    """Comes out of the figure's own surface; `part`: "smdimport" of monsters, "body", "leg" ... of people."""
    return lambda: {"components": [{"type": "Xifengci_Lei", "skinEffShape": part}], "children": [make() for make in layers]}


def burning(share):
    lasting = dict(lasts=1, looping=True, inWorld=True, turn=[-15, 15])
    return (lambda: layer("blaze", BODY, (0.4, 0.7), (0.5, 0.8), "ffc040:1.6 f0601c:1.3 90282c", rate=60 * share, name="flames", speed=[0.1, 0.3], gravity=-3, sizes="0.5 1 0.3", alpha=[[0, 0], [0.15, 1], [1, 0]], **lasting),
            lambda: layer("dot", SPARK, (0.5, 0.9), (0.05, 0.08), "ffd070:3 f0602a:1.6", rate=16 * share, name="sparks", speed=[0.1, 0.5], gravity=-2, noise=0.6, additive=0.7, **lasting),
            lambda: layer("smoke", SMOKE, (0.6, 1), (0.4, 0.7), "6a4a48 5a4a58", rate=6 * share, name="smoke", speed=[0, 0.2], gravity=-2, sizes="0.5 1 1.3", alpha=[[0, 0], [0.3, 0.4], [1, 0]], lit=0.7, **lasting))


def chilled(share):
    lasting = dict(lasts=1, looping=True, inWorld=True, turn=[0, 360])
    return (lambda: layer("spark", SPARK, (0.4, 0.8), (0.2, 0.36), "ffffff:2.2 7ac0f0:1.5", rate=26 * share, name="glints", speed=[0, 0.2], gravity=0.6, additive=0.7, **lasting),
            lambda: layer("puff", SMOKE, (0.5, 0.9), (0.6, 1), "e8f8ff:1.1 9fcdec", rate=18 * share, name="breath", speed=[0, 0.2], gravity=0.9, sizes="0.5 1 1.2", alpha=[[0, 0], [0.3, 0.4], [1, 0]], **lasting))


def frost_fan():
    rows = [(0.9, 3, 0.6), (1.8, 4, 0.85), (2.7, 6, 1.15), (3.6, 7, 1.4)]
    spikes = [layer("ice", BODY + i, (1, 1.1), (h * 0.85, h * 1.1), "b4e0fa:1.2", 0.32 + 0.07 * i, n, name="ice%d" % i, mesh="models/effects/spike.glb:spike", shape="Ring", radius=r, arc=76, rise=78 - 6 * i,
                    sizes=[[0, 0.1], [0.06, 1.1], [0.1, 1], [0.9, 1], [1, 0.1]], alpha=[[0, 1], [1, 1]], lit=0.5, turn=[0, 360]) for i, (r, n, h) in enumerate(rows)]
    fan = dict(shape="Ring", radius=0.4, arc=72, rise=6)
    return [light("9fd8ff", 4, 0.3, 0.9, 0.45, (0, 1.2, 1.8)), gather("4a90d8:1.3 dff4ff:2", HAND), layer("spark", CORE, 0.3, 0.9, "8fd0ff:1.8", 0.05, place=HAND, name="charge", sizes="0.2 1", spin=[200, 200]),
            layer("puff", SMOKE, (0.4, 0.8), (0.7, 1.2), "e8f8ff:1.2 9fcdec 7aa8d8", 0.3, 22, place=[0, 0.5, 0], name="breath", sizes="0.4 1 1.2", speed=[4, 10], drag=3.5, alpha=burst(0.6), turn=[0, 360], spin=[20, 120], **fan),
            layer("spark", SPARK, (0.4, 0.9), (0.14, 0.28), "ffffff:2.5 7ac0f0:1.6", 0.3, 22, place=[0, 0.6, 0], name="flakes", speed=[4, 9], drag=3, gravity=1.5, additive=0.6, spin=[100, 300], **fan),
            *[ground("puff", s, "bfe4f8", 1.7, 0.32 + 0.07 * i, place=(0, 0.03, z), alpha=fade(1.7, 0.7), turn=[0, 360], order=i, name="rime") for i, (s, z) in enumerate(((2.2, 0.9), (3.8, 2), (5.4, 3.2)))],
            *spikes, layer("petal", SPARK, (0.3, 0.6), (0.12, 0.22), "cfeefc:1.4 4a90d0", 1.38, 18, place=[0, 0.6, 0], name="splinters", shape="Ring", radius=3.4, thickness=0.8, arc=76, rise=50, speed=[0.8, 2], gravity=6, spin=[200, 500])]


def frost_needles():
    """A swarm of needles out of a disc over the caster into one point ahead."""
    swarm = {"type": "Framework.EffectXiFengCi", "radius": 1.6, "angle": 20, "speed": 16, "clip": 0, "mesh": "models/effects/needle.glb:needle", "totalCount": 90, "initPerFrame": 3, "intervalFrame": 1,
             "startRotationY": 0, "size": [1.5, 1.5, 1.5], "TintColor": [0.8, 0.95, 1, 1], "isOpenFadeOut": True, "matAlphaOutDatas": [{"fadeStartTime": 0, "fadeOutTime": 0.08, "startAlpha": 0, "endAlpha": 1}]}
    return [{"name": "Swarm", "position": [0, 1.7, 0.2], "rotation": [10, 0, 0], "components": [swarm]}, light("9fd8ff", 3, 0.1, 1, 0.4, (0, 1.2, 3)),
            layer("puff", SMOKE, (0.3, 0.6), (0.6, 1), "e8f8ff:1.2 7aa8d8", 0.25, rate=26, lasts=0.6, place=[0, 0.9, 4.4], name="mist", shape="Sphere", radius=0.3, speed=[0.6, 1.6], drag=3, sizes="0.4 1 1.2", alpha=burst(0.6), turn=[0, 360]),
            layer("spark", SPARK, (0.2, 0.4), (0.25, 0.45), "ffffff:2.5 7ac0f0:1.6", 0.25, rate=30, lasts=0.6, place=[0, 0.9, 4.4], name="glints", shape="Sphere", radius=0.4, speed=[1, 3], additive=0.7, turn=[0, 90])]


def knife_fan():
    """Knives out of a disc behind the caster, together into one point."""
    knife = {"name": "Knife", "active": False, "children": [{"name": "steel", "rotation": [90, 0, 0], "scale": [1.5, 1.5, 1.5], "template": "models/effects/knife.glb"}, {"name": "tail", "components": [
        {"type": "engine.TrailRenderer", "time": 0.12, "minDistance": 0.05, "startWidth": 0.34, "endWidth": 0.05, "sortingOrder": BRIGHT, "materials": ["effect/materials/bolt.mat"], "startColor": [0.3, 0.5, 1, 1], "endColor": [0.25, 0.3, 0.9, 0]}]}]}
    return {"components": [{"type": "EffectXifengciHelper", "effectObj": "Knife", "totalCount": 18, "radius": 1.5, "flyTime": 0.55, "startOffset": [0, 1.4, -0.4], "isUseFlyTargetPos": True, "targetPos": [0, 0.8, 5]}],
            "children": [knife, star(1.4, "dff0ff:2", 0, [0, 1.4, -0.2]), light("8fc0ff", 3, 0, 0.6, 0.4), ground("ring", 2, "4a5ad8 8fc0ff:1.5", 0.4, sizes="0.4 1 1.1"),
                         layer("spark", CORE, (0.1, 0.16), (0.5, 1), "dff0ff:2.2", 0.28, rate=40, lasts=0.5, place=[0, 0.9, 4.4], name="hits", additive=1, shape="Sphere", radius=0.4, thickness=1, turn=[0, 360]),
                         layer("dot", SPARK, (0.2, 0.4), (0.08, 0.12), WIND, 0.28, rate=70, lasts=0.5, place=[0, 0.9, 4.4], name="splinters", shape="Sphere", radius=0.2, speed=[2, 5], drag=2, gravity=6, facing="Flight", stretch=0.6, additive=0.6)]}


def level_up():
    column = {"name": "column", "components": [
        {"type": "engine.MeshRenderer", "mesh": "models/effects/tube.glb:tube", "materials": ["effect/materials/aura.mat"], "castShadows": False, "receiveShadows": False},
        {"type": "LightweightParticleSystem", "meshRenderer": ".", "delay": 0.4, "lifeTime": 1.1, "sortingOrder": BODY + 6, "useMainTex_Offset": True, "initMainTex_Offset": [2, 0.6, 0, 0], "MainTex_Offset_X": [[0, 0], [1, 0.4]], "MainTex_Offset_Y": [[0, 0], [1, -1.6]],
         "useTintColorNode": True, "TintColorNodes": [{"color": [1, 0.72, 0.25, 1], "percent": 0, "lerp": True}, {"color": [0.95, 0.5, 0.2, 1], "percent": 1}],
         "TintAlphaNodes": [{"alpha": 0, "percent": 0, "lerp": True}, {"alpha": 1, "percent": 0.15, "lerp": True}, {"alpha": 0.8, "percent": 0.6, "lerp": True}, {"alpha": 0, "percent": 1}]}]}
    return [column, light("ffd070", 3.5, 0.4, 1.2, 0.6), ground("ring", 3.2, "e2694a ffc24a:1.6", 0.42, sizes="1 0.7 0.15"), gather("f08a3a:1.4 ffd070:2.4", CHEST, 0.02), rune(3, "f09a2a:1.5 e2803a:1.2", 1.5, 0.4),
            shock(5.4, "ffd070:1.8 f08a3a:1.2", 0.4), *pillar(4.6, 1.65, "ffb43a:1.4 f09a3a:1.2", "ffe6a0:1.3", 1, 0.4), star(2.2, "ffe09a:1.8", 0.4, CHEST),
            layer("spark", SPARK, (0.7, 1.2), (0.18, 0.36), GOLD, 0.42, 26, place=[0, 0.2, 0], name="fountain", shape="Ring", radius=0.6, rise=78, speed=[3, 6.5], drag=1.2, gravity=6.5, sizes="0.6 1 0.3", additive=0.6, spin=[60, 240]),
            layer("ring", BRIGHT, 0.6, 2.2, "ffb43a:1.5 ffe6a0:2", 0.45, name="rings", sizes="1 1 0.7", facing="Flat", push=[0, 5, 0], drag=2, place=[0, 0.1, 0], bursts=[{"count": 1, "cycles": 2, "interval": 0.16}], duration=0.5),
            layer("dot", SPARK + 2, (0.5, 0.8), (0.08, 0.14), "fff3c4:2.5 ffb43a:1.6", 0.6, rate=18, lasts=0.9, name="motes", shape="Ring", radius=0.9, thickness=1, rise=90, speed=[1.2, 2.4], additive=0.6)]


def wolf_bite():
    """Two rows of teeth that shut, at the height of a chest."""
    jaw = lambda name, side: {
        "name": name, "components": [{"type": "Framework.CustomPlayTransform", "m_Delay": 0.22, "m_LifeTime": 0.1, "m_Looping": False, "isOpenPosition": True, "initPosition": [0, 0.4 * side, 0],
                                      "valuesPositionY": [[0, 0], [1, -0.28 * side]]}],
        "position": [0, 0.4 * side, 0],
        "children": [layer("tooth", BODY, 0.36, size, "fff0d0:1.35", 0.12, place=[x, 0, 0.35 - abs(x) * 0.4], turned=[0, 0, 180 if side > 0 else 0], name="tooth", mesh="models/effects/spike.glb:spike",
                           sizes=[[0, 0.2], [0.2, 1], [1, 1]], alpha=[[0, 1], [0.6, 1], [1, 0]], lit=0.6) for x, size in ((-0.42, 0.28), (-0.24, 0.5), (0, 0.34), (0.24, 0.5), (0.42, 0.28))]}
    return [light("ff6a4a", 2.2, 0.32, 0.57, 0.5), {"name": "Jaws", "position": [0, 1, 0.2], "children": [jaw("Upper", 1), jaw("Lower", -1)]}, star(1.3, "ffd0a0:2", 0.32, [0, 1, 0.3]),
            sparks(14, "fff0d0:2 f0604a:1.4 8a2038", 0.32, [0, 1, 0.3], 180), layer("dot", BODY - 2, 0.22, 1.5, "e2494a:1.1", 0.32, place=[0, 1, 0.2], name="flash", sizes="0.6 1 0.9", alpha=burst(0.8)),
            *[layer("crescent", BRIGHT + i, 0.34, 1.7, "ff9060:1.6 b01e30:1.2 801830", 0.34 + 0.02 * i, place=[0.3 * (i - 1), 1, 0.4], name="claw%d" % i, sizes="0.7 1 ..", turn=[28 + 8 * i, 28 + 8 * i], alpha=FLARES) for i in range(3)]]


def poison_cloud():
    disc = dict(shape="Ring", thickness=1, rise=90, duration=2.8, looping=False)
    return [layer("puff", SMOKE + 4, (0.6, 1), (1, 1.5), "d0e858:1.3 8ab838 6a5a70", 0.3, 14, place=[0, 0.3, 0], name="burst", shape="Ring", radius=0.5, rise=10, speed=[3, 6], drag=4, sizes="0.5 1 1.2", turn=[0, 360], alpha=burst(0.8), lit=0.5),
            ground("dot", 4.6, "5a3a7a", 3.4, 0.3, sizes="0.3 1 ..", alpha=fade(3.4, 0.7)), ground("ring", 4.4, "9ad03a:1.2", 3.4, 0.3, sizes="0.3 1 ..", alpha=fade(3.4, 0.8), order=1),
            layer("smoke", SMOKE, (1.3, 1.9), (1.5, 2.1), "6a4a8a 5a3f80", 0.32, rate=15, place=[0, 0.3, 0], name="mist", radius=1.7, speed=[0.1, 0.35], sizes="0.6 1 1.15", alpha=[[0, 0], [0.15, 0.7], [0.7, 0.7], [1, 0]], turn=[0, 360], spin=[20, 60], lit=0.5, **disc),
            layer("puff", SMOKE + 2, (1.1, 1.6), (1, 1.5), "c0e050:1.2 7aa838", 0.36, rate=17, place=[0, 0.5, 0], name="fumes", radius=1.5, speed=[0.2, 0.5], sizes="0.6 1 1.1", alpha=[[0, 0], [0.15, 0.7], [0.6, 0.7], [1, 0]], turn=[0, 360], spin=[20, 90], lit=0.5, **disc),
            layer("ring", BRIGHT, (0.6, 1), (0.16, 0.34), "e8ff80:1.8", 0.5, rate=9, place=[0, 0.4, 0], name="bubbles", radius=1.4, speed=[0.5, 1.1], sizes="0.4 0.9 1 1.3", **disc)]


def teleport():
    return [light("b08aff", 2.8, 0.25, 0.65, 0.5), rune(2.3, "7a4ad8:1.3", 0.75, 0.02), gather("7a4ad8:1.3 e8c8ff:2", CHEST, 0.02), *pillar(3.4, 1.2, "7a4ad8:1.3", "e8c8ff:1.8", 0.4, 0.29), shock(3, "e8c8ff:1.6 7a4ad8:1.2", 0.35),
            layer("spark", SPARK, (0.4, 0.8), (0.14, 0.28), "fff0ff:2.5 b07af0:1.6 6a3ac8", 0.35, 14, place=[0, 0.6, 0], name="glints", shape="Ring", radius=0.4, rise=70, speed=[1, 3.2], drag=1.5, gravity=-1.5, sizes="0.6 1 0.3", additive=0.6, spin=[60, 200])]


def drop(bright, deep, height, flow, star_size=0.0, flying=0):
    """The glow of a rare thing on the ground, until it is taken."""
    stay = dict(looping=True, duration=1, life=[1.4, 1.4], rate=2.5)

    def make():
        lasting = lambda picture, order, size, colours, alpha, **more: layer(picture, order, 1.4, size, colours, rate=2.5, lasts=1, looping=True, prewarm=True, alpha=[[0, 0], [0.3, alpha], [0.7, alpha], [1, 0]], **more)
        parts = [lasting("dot", GROUND, 1.3, deep, 0.4, facing="Flat", place=[0, 0.03, 0]), lasting("ring", GROUND + 1, 1, bright + ":1.4", 0.5, facing="Flat", place=[0, 0.04, 0]), shock(2.4, bright + ":1.8", 0),
                 lasting("beam", BODY, 0.6, deep + ":1.2", 0.45, facing="Upright", length=height / 0.6, name="pillar"), lasting("beam", CORE, 0.24, bright + ":1.5", 0.4, facing="Upright", length=height / 0.24, additive=1, name="core"),
                 layer("spark", SPARK, (0.7, 1.1), (0.14, 0.24), "ffffff:2 " + bright + ":1.8", rate=flow, lasts=1, looping=True, shape="Ring", radius=0.4, thickness=1, rise=90, speed=[0.6, 2], additive=0.6, spin=[30, 90])]
        if star_size:
            parts.append(star(star_size, "ffffff:2 " + bright + ":1.8", 0, [0, 0.4, 0]))
        if flying:
            parts.append(sparks(flying, "ffffff:2.5 " + bright + ":1.8", 0, [0, 0.3, 0]))
        return parts

    return make


def slime_spit():
    """A blob that bounces along the ground and bursts at its target."""
    blob = {"name": "Blob", "children": [layer("fire", BODY, 1, 0.8, "5aa82a:1.2", looping=True, duration=1, spin=[200, 200], alpha=[[0, 1], [1, 1]], lit=0.5), layer("dot", CORE, 1, 0.5, "d8ff90:1.8", name="gleam", looping=True, duration=1, alpha=[[0, 0.7], [1, 0.7]]),
                                         layer("puff", SMOKE, (0.3, 0.5), (0.18, 0.32), "a8e060 5a9a38", rate=45, lasts=1, name="drips", looping=True, inWorld=True, gravity=6, shape="Sphere", radius=0.2, speed=[0.2, 0.8], lit=0.5)]}
    hit = {"name": "Splash", "active": False, "children": [layer("fire", BODY, (0.4, 0.7), (0.6, 1.1), "9ae048:1.3 5a9a28 3a6a30", count=12, shape="Cone", angle=85, speed=[1.5, 4], drag=4, gravity=5, sizes="0.5 1 0.6", turn=[0, 360], lit=0.5, alpha=FLARES), sparks(18, "e8ffa0:1.8 6ab838", 0, [0, 0.1, 0]),
                                                            ground("puff", 2.2, "5a9a38", 1.2, sizes="0.4 1 ..", alpha=fade(1.2, 0.7))]}
    return {"components": [{"type": "WendiniCtrl", "effectTra": "Blob", "bombObj": "Splash", "durationTime": 1.2, "isAutoBomb": True, "hStartSpeed": 8, "bombDis": 1}], "children": [blob, hit]}


def stone_hail():
    """Stones that tear loose, rise and run at the target."""
    stone = {"name": "Stone", "children": [{"name": "rock", "template": "models/effects/rock.glb"}, layer("puff", SMOKE, (0.3, 0.5), (0.3, 0.5), DUST, rate=24, lasts=1, name="tail", looping=True, inWorld=True, sizes="0.6 1", alpha=[[0, 0.6], [1, 0]], lit=1, turn=[0, 360])]}
    hit = {"name": "Hit", "active": False, "children": [dust(6, (0.6, 0.9), 0, 0.2, [1.5, 3], (0, 0, 0)), sparks(6, "ffe0a0:1.6 b08c6c", 0, [0, 0, 0])]}
    return {"components": [{"type": "DubuyaoCtrl", "effectTra": "Stone", "bombObj": "Hit", "durationTime": 2.2, "createInterval": 0.06, "effectMinCount": 6, "effectMaxCount": 8, "radius": 2, "upFlyHeightMin": 1.8, "upFlyHeightMax": 3,
                            "flyToUpTime": 0.5, "flyToTargetTime": 0.3, "bombDis": 0.6}], "children": [stone, hit, dust(16, (0.6, 1), 0, 1.4, [1, 2.4]), ground("ring", 4, WARN, 0.6)]}


def warning(picture):
    """Unit-sized: the scripts scale and colour it."""
    return lambda: {"components": [{"type": "engine.MeshRenderer", "mesh": "models/effects/quad.glb:quad", "materials": ["effect/materials/%s.mat" % picture], "castShadows": False, "receiveShadows": False, "sortingOrder": GROUND - 2}]}


def screen(colour):
    return lambda: {"components": [{"type": "engine.MeshRenderer", "mesh": "models/effects/quad.glb:quad", "materials": ["effect/materials/screen_%s.mat" % colour], "castShadows": False, "sortingOrder": 200}]}


# --- what lives in the scene ------------------------------------------------------------------------------------------


def flow(picture, order, life, size, colours, rate, **more):
    return layer(picture, order, life, size, colours, rate=rate, lasts=1, looping=True, prewarm=True, **more)


def fountain():
    ring = dict(shape="Ring", radius=1.1, rise=80)
    return [flow("dot", BRIGHT, (0.4, 0.55), (0.11, 0.18), "ffffff:1.3 9fdcea", 22, speed=[1.8, 2.8], gravity=8, lit=0.8, place=[0, 0.6, 0], name="drops", **ring),
            flow("puff", SMOKE, (0.7, 1), (0.6, 1), "f4fdff", 8, place=[0, 0.6, 0], alpha=[[0, 0], [0.3, 0.35], [1, 0]], lit=0.9, turn=[0, 360], speed=[0.1, 0.3], name="spray", **ring),
            flow("ring", GROUND, (0.6, 0.9), 0.7, "e8fbff", 8, place=[0, 0.62, 0], facing="Flat", sizes="0.2 1", alpha=burst(0.6), lit=0.9, name="ripples", shape="Ring", radius=1.2, thickness=0.6)]


def fireflies():
    swarm = dict(shape="Box", box=[7, 1.6, 7], noise=0.5, noiseFrequency=0.25, place=[0, 1.1, 0], additive=1, maxParticles=40)
    beat = [[0, 0], [0.2, 1], [0.35, 0.2], [0.55, 1], [0.75, 0.2], [0.9, 0.9], [1, 0]]
    return [flow("dot", BRIGHT, (6, 8), 0.42, "b8e84a:0.9", 2.3, alpha=beat, name="glow", **swarm), flow("dot", CORE, (6, 8), 0.13, "f4ffb0:3", 2.3, alpha=beat, name="bodies", **swarm)]


def chimney():
    return [flow("smoke", SMOKE, (3.4, 4.4), (1.9, 2.4), "fff4e8 d8c4cc c8b4c4", 2.4, shape="Cone", angle=10, radius=0.1, speed=[0.6, 0.9], sizes="0.3 0.7 1 1.3", spin=[8, 20], turn=[0, 360], push=[0.25, 0, 0.1], lit=0.9, alpha=[[0, 0], [0.15, 0.5], [0.6, 0.35], [1, 0]])]


def leaves():
    return [flow("petal", BODY, (5, 7), 0.27, "ffffff", 2.3, startColors={"colors": [[0.33, 0.91, 0.66, 0.24], [0.66, 0.89, 0.41, 0.29], [1, 0.78, 0.72, 0.28]], "steps": True}, shape="Box", box=[6, 0.5, 6], place=[0, 3.2, 0], speed=[-0.62, -0.45],
                 noise=0.45, noiseFrequency=0.35, push=[0.2, 0, 0], spin=[50, 160], turn=[0, 360], lit=1, alpha=[[0, 0], [0.08, 1], [0.92, 1], [1, 0]])]


def rain():
    """Over a hollow, 40 m across: drops that fall a little aslant, and rings where they meet the ground."""
    wide = dict(box=[40, 0.5, 40], shape="Box")
    return [flow("dot", SPARK, (0.6, 0.66), (0.06, 0.08), "f4faff:1.5", 1100, push=[1.2, -14.5, 0.4], facing="Flight", stretch=0.6, alpha=[[0, 0.85], [0.9, 0.85], [1, 0]], maxParticles=800, place=[0, 9.2, 0], name="drops", **wide),
            flow("ring", GROUND, (0.3, 0.45), (0.3, 0.5), "ffffff", 260, facing="Flat", sizes="0.2 1", alpha=burst(0.7), lit=0.9, place=[0, 0.1, 0], name="splashes", **{**wide, "box": [30, 0.02, 30]})]


def torch():
    flame = {"type": "engine.Light", "kind": "Point", "color": [1, 0.63, 0.29, 1], "range": 5, "intensity": 1.2}
    flicker = {"type": "Framework.CustomPlayLight", "m_LifeTime": 1.7, "isOpenIntensity": True, "initIntensity": 1.2, "valuesIntensity": {"keys": [[0, 0], [0.15, 0.2], [0.3, -0.1], [0.5, 0.18], [0.62, -0.16], [0.8, 0.1], [1, 0]], "after": "loop"}}
    return [flow("flame", BODY, (0.45, 0.6), (0.5, 0.62), FIRE, 14, shape="Cone", angle=10, radius=0.05, speed=[0.7, 1.1], sizes="0.7 1 0.7 0.25", turn=[-10, 10], alpha=[[0, 0.8], [0.6, 0.8], [1, 0]]),
            flow("flame", BRIGHT, (0.3, 0.4), (0.26, 0.32), "ffdc80:1.3", 8, speed=[0.4, 0.6], sizes="0.7 1 0.3", additive=0.7, name="heart"), flow("dot", CORE - 2, 1, 1.5, "ff8a3a:0.35", 2, additive=1, name="glow", alpha=[[0, 0], [0.5, 1], [1, 0]]),
            flow("dot", SPARK, (0.7, 1.2), (0.05, 0.08), "ffd070:2.5", 3, speed=[0.8, 1.4], noise=0.4, additive=0.6, name="sparks"), {"name": "light", "position": [0, 0.5, 0], "components": [flame, flicker]}]


def spot():
    """Keeps a figure on the ground where nothing throws a shadow."""
    return [ground("shadow", 1.5, "1c1828", 1, alpha=[[0, 1], [1, 1]], looping=True, duration=1)]


SKINS = {"smdimport": 1, "body": 0.6, "leg": 0.4}
EFFECTS = {
    "skill": dict(fire_ball_cast=fire_ball_cast, fire_ball=fire_ball, slash=slash, lunge=lunge, ground_slam=ground_slam, lightning=lightning, lightning_cast=lightning_cast, lightning_link=lambda: lightning("HP_body_hit"), arrow_volley=arrow_volley, meteors=meteors, heal=heal, shield=shield, shield_hit=shield_hit, whirl=whirl,
                  souls=souls, soul_strike=soul_strike, frost_fan=frost_fan, frost_needles=frost_needles, knife_fan=knife_fan, level_up=level_up, teleport=teleport, poison_cloud=poison_cloud,
                  life_drain=life_drain, serpents=serpents, spirit_blade=spirit_blade, judgement=judgement, thunder_cloud=thunder_cloud),
    "state": {**{"burning_" + part: on_skin(part, *burning(share)) for part, share in SKINS.items()}, **{"chilled_" + part: on_skin(part, *chilled(share)) for part, share in SKINS.items()}},
    "monster": dict(wolf_bite=wolf_bite, slime_spit=slime_spit, stone_hail=stone_hail, lash=lash),
    "npc": dict(ef_yujing_01=warning("area"), ef_yujing_02=warning("area_round"), ef_yujing_03=warning("area_sector")),
    "drop": dict(green=drop("6fc04a", "3f8a3a", 1.5, 1.5), blue=drop("4aa0f0", "2f62c0", 2.1, 3.5), violet=drop("b86af0", "6a3ac0", 2.8, 5.5, 1.5), orange=drop("ffae30", "e2602a", 3.7, 7.5, 1.8, 14)),
    "screen": dict(hurt=screen("c02034"), frozen=screen("bfe4f8"), blessed=screen("ffb43a"), cursed=screen("5a3a8a")),
    "ambient": dict(fountain=fountain, fireflies=fireflies, chimney=chimney, leaves=leaves, rain=rain, spot=spot, torch=torch),
}
ALPHA_OF_SCREEN = {"c02034": 0.42, "bfe4f8": 0.6, "ffb43a": 0.35, "5a3a8a": 0.55}


# --- materials and meshes ---------------------------------------------------------------------------------------------


def materials():
    picture = lambda name, **values: {"shader": "SRP/Effect/Particle", "values": {"_MainTex": "pictures/particles/%s.png" % name, **values}}
    solid = lambda shade: {"shader": "SRP/Effect/Particle", "values": {"_Soft": 0, "_ShadeColor": shade}}
    all_ = {name: picture(name) for name in ("dot", "spark", "smoke", "puff", "slash", "flame", "petal", "beam")}
    all_.update(orb=picture("dot", _TintColor=[1, 1, 1, 2.2]), fire=picture("puff", _TintColor=[1, 1, 1, 2.6]), blaze=picture("flame", _TintColor=[1, 1, 1, 1.8]), crescent=picture("crescent", _Soft=0, _TintColor=[1, 1, 1, 1.3]))  # dense: they stand out on bright ground
    all_.update({name: picture(name, _Soft=0) for name in ("ring", "rune", "shadow", "area", "area_round", "area_sector")})  # these lie on the ground
    all_.update(bolt=picture("bolt"), bolt_core=picture("bolt", _Glow=1, _TintColor=[1.4, 1.4, 1.4, 1]), ribbon_gold=picture("ribbon", _TintColor=[1.1, 0.5, 0.04, 2.4], _Glow=0.05), ribbon_gold_edge=picture("ribbon", _TintColor=[1.5, 1.1, 0.5, 0.9], _Glow=0.6), ribbon_wind=picture("ribbon", _TintColor=[0.3, 0.55, 1.15, 1.1], _Glow=0.1), ribbon_wind_edge=picture("ribbon", _TintColor=[0.8, 1.1, 1.5, 0.8], _Glow=0.6),
                stream={"shader": "SRP/Effect/Standard", "values": {"_MainTex": "pictures/particles/stream.png", "_TintColor": [1.2, 1.2, 1.2, 1.6], "_DstBlend": 10}}, stream_core={"shader": "SRP/Effect/Standard", "values": {"_MainTex": "pictures/particles/stream.png", "_TintColor": [2, 2, 2, 1]}},
                spectral={"shader": "SRP/Effect/Standard", "values": {"_TintColor": [1.0, 0.5, 0.07, 0.92], "_FresnelColor": [0.9, 0.7, 0.3, 1], "_DstBlend": 10}},
                shell={"shader": "SRP/Effect/Standard", "values": {"_MainTex": "pictures/noise/veins.png", "_MainTex_ST": [3, 2, 0, 0], "_NoiseTex": "pictures/noise/dissolve.png", "_TintColor": [0.12, 0.3, 0.55, 0.5], "_FresnelColor": [0.3, 0.75, 1.4, 1], "_NoiseStrength": 0.06, "_Cull": 2}},
                aura={"shader": "SRP/Effect/Standard", "values": {"_MainTex": "pictures/noise/veins.png", "_NoiseTex": "pictures/noise/clouds.png", "_NoiseStrength": 0.1}},
                ice=solid([0.24, 0.46, 0.8, 1]), stone=solid([0.56, 0.42, 0.34, 1]), tooth=solid([0.85, 0.55, 0.48, 1]))
    for colour, alpha in ALPHA_OF_SCREEN.items():
        rgb = [round(int(colour[i : i + 2], 16) / 255, 3) for i in (0, 2, 4)]
        all_["screen_" + colour] = {"shader": "SRP/Effect/Screen", "values": {"_MainTex": "pictures/particles/edge.png", "_TintColor": [*rgb, alpha]}}
    return all_


def models():
    MATERIALS["effect"] = Material("textures/brush.png", rough=0.8)
    quad = Model("quad")
    m = quad.mesh("quad")
    m.material = "effect"
    corners = [(-0.5, 0, -0.5), (-0.5, 0, 0.5), (0.5, 0, 0.5), (0.5, 0, -0.5)]
    m.shell(corners, [[0, 1, 2, 3]], (1, 1, 1), uv=lambda p, f: (p[0] + 0.5, p[2] + 0.5))
    spike = Model("spike")
    m = spike.mesh("spike")
    m.material = "effect"
    w = 0.17
    m.shell([(w, 0, 0), (0, 0, w), (-w, 0, 0), (0, 0, -w), (0.03, 1, 0.02)], [[1, 0, 4], [2, 1, 4], [3, 2, 4], [0, 3, 4]], (1, 1, 1), crease=1)
    needle = Model("needle")  # along z
    m = needle.mesh("needle")
    m.material = "effect"
    w = 0.07
    m.shell([(w, 0, 0), (0, w, 0), (-w, 0, 0), (0, -w, 0), (0, 0, 0.55), (0, 0, -0.35)], [[0, 1, 4], [1, 2, 4], [2, 3, 4], [3, 0, 4], [1, 0, 5], [2, 1, 5], [3, 2, 5], [0, 3, 5]],
            lambda p, f: ((0.62, 0.8, 0.98), (0.9, 0.97, 1), (0.75, 0.9, 1), (0.45, 0.66, 0.92))[f % 4], crease=1)
    arrow = Model("arrow")
    m = arrow.mesh("arrow")
    m.material = "effect"
    m.lathe([(0.012, -0.4), (0.012, 0.3)], (0.55, 0.4, 0.3), 5)
    m.lathe([(0.035, 0.28), (0.0, 0.42)], (0.85, 0.9, 0.95), 4)
    for turn in (0, 90):
        with m.at(yaw=turn):
            m.box((0, -0.33, 0), (0.09, 0.13, 0.006), (0.9, 0.35, 0.28), 0.002)
    knife = Model("knife")
    m = knife.mesh("knife")
    m.material = "effect"
    m.shell([(0.05, -0.02, 0), (0, -0.02, 0.012), (-0.05, -0.02, 0), (0, -0.02, -0.012), (0.055, 0.2, 0), (0, 0.2, 0.012), (-0.05, 0.2, 0), (0, 0.2, -0.012), (0.01, 0.38, 0)],
            [[1, 0, 4, 5], [2, 1, 5, 6], [3, 2, 6, 7], [0, 3, 7, 4], [5, 4, 8], [6, 5, 8], [7, 6, 8], [4, 7, 8]], (0.82, 0.9, 1), crease=1)
    m.lathe([(0.022, -0.2), (0.026, -0.03)], (0.25, 0.28, 0.5), 6)
    m.box((0, -0.03, 0), (0.15, 0.03, 0.04), (0.9, 0.7, 0.3), 0.004)
    rock = Model("rock")
    m = rock.mesh("rock")
    m.material = "effect"
    m.ball((0, 0, 0), (0.22, 0.18, 0.2), (0.62, 0.5, 0.42), 3, 5)
    blade = Model("blade")  # along z, its point ahead
    m = blade.mesh("blade")
    m.material = "effect"
    w, d = 0.13, 0.035
    m.shell([(w, 0, -0.5), (0, d, -0.5), (-w, 0, -0.5), (0, -d, -0.5), (w * 0.8, 0, 0.75), (0, d, 0.75), (-w * 0.8, 0, 0.75), (0, -d, 0.75), (0, 0, 1.15)],
            [[0, 1, 5, 4], [1, 2, 6, 5], [2, 3, 7, 6], [3, 0, 4, 7], [4, 5, 8], [5, 6, 8], [6, 7, 8], [7, 4, 8]], (1, 1, 1), crease=1)
    m.box((0, 0, -0.54), (0.62, 0.09, 0.1), (1, 0.85, 0.6), 0.02)
    m.box((0, 0, -0.78), (0.07, 0.07, 0.42), (0.9, 0.7, 0.5), 0.01)
    dome = Model("dome")
    m = dome.mesh("dome")
    m.material = "effect"
    m.ball((0, 0, 0), 1, (1, 1, 1), 14, 24, crease=180)
    tube = Model("tube")  # black at its upper end: light that is added ends softly there
    m = tube.mesh("tube")
    m.material = "effect"
    m.lathe([(0.62, 0), (0.7, 0.9), (0.8, 1.8), (0.95, 2.8)], lambda p, f: (max(0, 0.75 - 0.27 * p[1]),) * 3, 20, crease=180, caps=(False, False), uv=lambda p, f: (math.atan2(p[2], p[0]) / math.tau + 0.5, p[1] / 2.8))
    serpent = Model("serpent")  # looks along z
    m = serpent.mesh("serpent")
    m.material = "effect"
    scales, bone, eye = (0.2, 0.13, 0.42), (0.75, 0.66, 0.85), (1, 0.75, 0.3)
    m.loft([[(x * w, y * h + lift, z) for x, y in ((-1, 0), (-0.7, 0.8), (0, 1), (0.7, 0.8), (1, 0), (0.5, -0.6), (-0.5, -0.6))] for z, w, h, lift in ((-0.5, 0.12, 0.12, 0), (-0.15, 0.27, 0.2, 0.02), (0.1, 0.25, 0.18, 0.02), (0.5, 0.13, 0.09, -0.04), (0.62, 0.07, 0.05, -0.05))], scales, 40)
    m.loft([[(x * w, y * 0.05 - 0.2 - 0.12 * z, z) for x, y in ((-1, 0), (0, 1), (1, 0), (0, -1))] for z, w in ((-0.1, 0.16), (0.25, 0.13), (0.52, 0.05))], scales, 40)
    for side in (-1, 1):
        m.tube([(0.16 * side, 0.14, -0.1), (0.26 * side, 0.28, -0.35), (0.24 * side, 0.34, -0.7)], [0.06, 0.04, 0.005], bone, 5)
        m.tube([(0.08 * side, -0.1, 0.45), (0.085 * side, -0.24, 0.5)], [0.025, 0.003], bone, 4)
        m.ball((0.17 * side, 0.12, 0.16), 0.045, eye, 4, 6)
    return quad, spike, needle, arrow, knife, rock, blade, dome, tube, serpent


# --- files ------------------------------------------------------------------------------------------------------------


def lines(it, indent=""):
    """An object a line, its children further in."""
    head = json.dumps({k: v for k, v in it.items() if k != "children"})
    if not it.get("children"):
        return indent + head
    return '%s%s, "children": [\n%s\n%s]}' % (indent, head[:-1], ",\n".join(lines(c, indent + "  ") for c in it["children"]), indent)


def clips():
    """How parts of effects move that no controller moves."""
    up = lambda pitch: [round(math.sin(math.radians(-pitch) / 2), 5), 0, 0, round(math.cos(math.radians(pitch) / 2), 5)]
    return {
        # Points up while it rises, then ahead.
        "spirit_blade": ("Blade", [[0, 0, 0.9, -0.5], [0.2, 0.1, 2.1, -0.4], [0.36, 0, 2.35, -0.3], [0.46, 0, 2.3, -0.75], [0.6, 0, 2.3, -0.75]], [[0, *up(90)], [0.22, *up(80)], [0.4, *up(-12)], [0.6, *up(-12)]]),
        "judgement": ("Sword", [[0, 0, 11, 0], [0.42, 0, 11, 0], [0.6, 0, 1.75, 0], [1.2, 0, 1.75, 0], [1.6, 0, -2.6, 0], [3, 0, -2.6, 0]], [[0, *up(-90)], [3, *up(-90)]]),
    }


def write(root):
    os.makedirs(os.path.join(root, "effect/clips"), exist_ok=True)
    for name, (path, places, turns) in clips().items():
        curves = [{"path": path, "property": "localPosition", "keys": places}, {"path": path, "property": "localRotation", "keys": turns}]
        with open(os.path.join(root, "effect/clips", name + ".anim"), "w", encoding="utf-8") as file:
            file.write('{"curves": [\n  %s\n]}\n' % ",\n  ".join(json.dumps(c) for c in curves))
    for folder in ("effect/materials", *("effect/prefabs/" + group for group in EFFECTS)):  # effects of figures are made elsewhere
        shutil.rmtree(os.path.join(root, folder), ignore_errors=True)
        os.makedirs(os.path.join(root, folder))
    os.makedirs(os.path.join(root, "models/effects"), exist_ok=True)
    for model in models():
        model.write(os.path.join(root, "models/effects", model.name + ".glb"))
    for name, material in materials().items():
        with open(os.path.join(root, "effect/materials", name + ".mat"), "w", encoding="utf-8") as file:
            file.write(json.dumps(material, indent=2) + "\n")
    for group, effects in EFFECTS.items():
        for name, make in effects.items():
            parts = make()
            effect = {"name": name, **(parts if isinstance(parts, dict) else {"children": parts})}
            with open(os.path.join(root, "effect/prefabs", group, name + ".prefab"), "w", encoding="utf-8") as file:
                file.write("// Written by generate/skills.py: change it there.\n" + lines(effect) + "\n")


if __name__ == "__main__":
    write(os.path.join(HERE, ".."))
