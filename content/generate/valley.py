"""The valley beside the town: level/valley/. A brook with a bridge, a wood, a hollow full of mist, a village's edge, cliffs
with two ramps, a cave that leads to a shrine, and a hill where it is always evening. See maps.py; then run it. A number paints the ground that many pixels wide, to try things out.
"""
import json
import math
import os
import random
import sys

import drawing
import palette as P
from maps import THUNDER, Land, curve, ramp, sheet, smooth, to_line, towards

BROOK = curve([(44, 172), (62, 146), (92, 124), (124, 104), (156, 101), (186, 104), (204, 94)])
LAKE = (214, 88, 20)
BRIDGE = (124, 104)  # its middle; it runs along z
HOLLOW = (58, 48, 24)
VILLAGE = (190, 46, 34)
GLADE = (72, 226, 15)  # behind the cave
CAVE = [(98, 186), (92, 200), (80, 214)]
HILL = (200, 220, 22)
TOP = 9.0  # of the northern cliffs
RAMPS = ((146, 150, 55), (158, 162, 65))  # from x, to x, degrees: one can be walked, the other can't
PORTALS = ((128, 10), (200, 62), (79, 233), (119, 15))  # as in servers/gameserver/world.json
CLIFF = 188  # where the northern cliffs begin, but for bays


def near(x, z, place):
    """How far inside a round place: 1 in the middle, 0 at its edge and beyond."""
    return max(0.0, 1 - math.hypot(x - place[0], z - place[1]) / place[2])


def cliff_line(x):
    wild = 7 * math.sin(x / 23 + 0.4) + 3.5 * math.sin(x / 8.7 + 1) + 1.6 * math.sin(x / 3.9)
    return CLIFF - 0.06 * (128 - x) + wild * (1 - ramp(26 - abs(x - 154), 0, 12))


def heights(land):
    brook = lambda x, z: to_line(x, z, BROOK)[0]

    def valley(x, z, _):
        # Hills close the valley all round, here near, there far, but for the gate in the south.
        round_ = (abs((x - 128) / 128) ** 3.2 + abs((z - 128) / 128) ** 3.2) ** (1 / 3.2)
        edge = 128 * (1 - round_) + 9 * land.noise(x, z) + 2 * land.noise(x, z, False)
        far = min(1, brook(x, z) / 46)
        y = 1.1 + far * (1.2 + 3.4 * max(-0.3, land.noise(x, z))) + land.noise(x, z, False) * 0.35
        y += 4.5 * ramp(76 - x, 10, 60) * ramp(z, 60, 100)
        gate = 1 - ramp(abs(x - 128), 8, 26) if z < 60 else 0
        wall = ramp(30 - edge, 0, 30) * (17 + 13 * land.noise(x, z)) * (1 - gate)
        return max(0.5, y) + max(0, wall)

    land.lift(valley)

    def cliffs(x, z, y):
        line = 186 if 140 <= x <= 168 else cliff_line(x)
        up = (z - line) / 2.6  # two and a half metres wide: steeper than anybody climbs
        if up <= 0:
            return y
        top = TOP + land.noise(x, z) * 1.6 + 0.3 * land.noise(x, z, False) + 5.5 * smooth(near(x, z, HILL) * 1.6)
        return y + (max(top, y) - y) * min(1, up)

    land.lift(cliffs)
    # A road winds up to the hill in the east.
    land.way([(196, 150), (212, 166), (224, 184), (218, 202), (204, 214)], 5, P.PAVING, soft=5)

    def places(x, z, y):
        k = near(x, z, HOLLOW)
        if k > 0:
            y += (0.75 - y) * smooth(k * 2.2)
        k = near(x, z, VILLAGE)
        if k > 0:
            y += (1.6 - y) * smooth(k * 2.6)
        d = math.hypot(x - GLADE[0], z - GLADE[1])
        if d < GLADE[2] + 3:  # a bowl with walls
            y += (2.2 + 0.1 * land.noise(x, z, False) - y) * min(1, (GLADE[2] + 3 - d) / 2.8)
        d, _ = to_line(x, z, curve(CAVE))
        if d < 5.2 and z > 180:
            y += (2.2 - y) * min(1, (5.2 - d) / 2.4)
        return y

    land.lift(places)

    def water(x, z, y):
        d = min(brook(x, z) - 2.6 - 0.9 * land.noise(x, z, False), math.hypot(x - LAKE[0], (z - LAKE[1]) * 1.15) - LAKE[2] - 5 * land.noise(x, z, False))
        if d < 7:
            shore = 0.45 + 0.05 * d
            y += (shore - y) * (1 - ramp(d, 1.5, 7)) if y > shore else 0
        return -0.2 if d < 0 else min(y, -0.2 + 0.42 * d) if d < 2 else y

    land.lift(water)


def ways(land):
    road = P.mix(P.PAVING, P.BARK, 0.18)
    x, z = BRIDGE
    land.way([(128, 2), (128, 30), (118, 58), (122, 80), (x, z - 9)], 4, road)
    land.way([(x, z + 9), (128, 128), (140, 150), (150, 172), (151, 182)], 3.6, road)
    land.way([(128, 128), (112, 148), (102, 168), CAVE[0]], 2.6, road)
    land.way([(128, 128), (160, 136), (196, 150)], 3.2, road)
    land.way([(124, 70), (150, 56), (172, 48), (196, 44)], 3.6, road)
    land.way([(118, 58), (92, 54), (70, 50)], 2.2, road)
    land.way([(108, 152), (84, 158), (62, 176)], 1.8, road)


def bridge_and_ramps(land):
    cx, cz = BRIDGE
    for z in range(cz - 9, cz + 10):
        for x in range(cx - 2, cx + 3):
            rise = max(0, 1 - ((z - cz) / 7) ** 2)
            land.h[x + z * 257] = 0.75 + 0.55 * rise
    land.keep(cx - 3, cz - 9, cx + 3, cz + 9)
    land.way([(cx, cz - 9), (cx, cz + 9)], 4.4, P.mix(P.PAVING, P.STONE, 0.6), "stone", level=False)
    land.way([(149, 180), (148, 186), (148, 198), (170, 206), (HILL[0] - 12, HILL[1] - 4)], 2.4, P.mix(P.PAVING, P.BARK, 0.18), level=False)
    for x0, x1, degrees in RAMPS:
        foot = land.point((x0 + x1) // 2, 181)
        for x in range(x0, x1 + 1):
            top, z = TOP, 187
            while top > foot and z > 174:
                land.h[x + z * 257] = top
                top, z = top - math.tan(math.radians(degrees)), z - 1
            for up in range(188, 196):
                land.h[x + up * 257] = TOP
        land.keep(x0 - 1, 174, x1 + 1, 196)
    (x0, x1, _), z = RAMPS[0], 179
    land.way([((x0 + x1) / 2, z), ((x0 + x1) / 2, 188)], x1 - x0 - 0.6, P.mix(P.PAVING, P.BARK, 0.3), "stone", level=False)


def scenery(land, wood):
    solid_house = lambda w, d, h: [{"type": "BoxCollider", "size": [w, h, d], "center": [0, h / 2, 0]}]
    town = "models/town/"
    sides = [{"type": "BoxCollider", "size": [0.95, 2.2, 15], "center": [s * 2.55, 1.2, 0]} for s in (-1, 1)]
    land.put("models/land/bridge.glb", *BRIDGE, y=0.0, solid=sides[:1], children=[{"name": "Parapet", "components": sides[1:]}])

    for model, size, x, z, yaw in (
        ("house_wide", (8, 6.2, 9), 178, 58, 160), ("house_tall", (5.4, 6, 9), 190, 60, 185), ("house_tower", (6, 6, 10), 202, 54, 220),
        ("house_wide", (8, 6.2, 9), 206, 38, 285), ("house_tall", (5.4, 6, 9), 180, 33, 10),
    ):
        land.put(town + model + ".glb", x, z, yaw, solid=solid_house(*size), layer=10)  # stops the camera
        land.taken.append((x, z, 6.5))
    for model, x, z, yaw, solid in (
        ("stall_fruit", 186, 50, 200, (1.2, 2)), ("bench", 195, 48.5, 180, (0.5, 1)), ("barrel", 183, 55.5, 0, (0.4, 1)),
        ("crate", 182, 56.4, 20, (0.5, 1)), ("lamp", 174, 49.5, 90, (0.2, 3)), ("lamp", 198, 46.5, 90, (0.2, 3)),
    ):
        land.put(town + model + ".glb", x, z, yaw, solid=solid)
    land.sign(121.8, 62.5, ("The village", (150, 56)), ("The bridge", BRIDGE), ("The hollow", HOLLOW[:2]), ("Lanternholm", PORTALS[0]))
    land.sign(131, 131.5, ("Evening hill", (196, 150)), ("The ramp", (150, 176)), ("The cavern", (112, 148)), ("Lanternholm", BRIDGE))
    for i in range(9):  # a field with its fence
        land.put(town + "fence.glb", 160 + i * 2.05, 30 + 0.3 * math.sin(i), 0, solid=[{"type": "BoxCollider", "size": [2.1, 1.1, 0.2], "center": [0, 0.55, 0]}])

    # The cave: a cutting with a roof of slabs. They fade when somebody is below.
    line = curve(CAVE, 4)
    for i, (x, z) in enumerate(line[1:-1]):
        ahead = line[i + 2]
        yaw = math.degrees(math.atan2(ahead[0] - x, ahead[1] - z))
        land.piece("models/land/slab_long.glb", x, z, yaw + 75 + i * 37 % 30, 1.25, 12, 7.2 + 0.5 * (i % 2), "Roof")
    for x, z, yaw, scale in ((102.5, 183.5, 20, 1.5), (93.5, 183.5, 100, 1.6), (86, 215, 200, 1.3), (76, 208, 20, 1.4)):
        land.put("models/land/slab_tall.glb", x, z, yaw, scale, sink=0.8, solid=(1.6, 4))
    # Rocks frame the two ways up the cliff.
    for x, z, yaw, scale in ((143.4, 183.4, 15, 1.3), (153.2, 183.6, 200, 1.35), (155.6, 185.2, 80, 1.1), (165, 183.2, 320, 1.4), (140.2, 185, 110, 1.5)):
        land.put("models/land/slab_tall.glb", x, z, yaw, scale, sink=0.8, solid=(1.1, 4))
    land.put("models/land/shrine.glb", GLADE[0] - 2, GLADE[1] + 3, 150, solid=(0.7, 2))

    for i in range(9):  # the ring of stones on the hill
        a = 2 * math.pi * i / 9
        land.put("models/land/standing_stone.glb", HILL[0] + 9 * math.cos(a), HILL[1] + 9 * math.sin(a), -math.degrees(a) - 90, 0.85 + 0.3 * (i * 7 % 5) / 5, solid=(0.6, 3.4))


    def rock(model, x, z):
        small = "small" in model  # one steps over it
        yaw, size = land.rng.uniform(0, 360), land.rng.uniform(0.8, 2.1)
        land.put(model, x, z, yaw, size * 0.6 if small else size, sink=0.05 if small else 0.15, solid=None if small else (0.7, 1.4))

    cliff = lambda model, x, z: land.put(model, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.7, 1.3), sink=0.9, solid=(1.5, 2.6))
    foot = lambda x, z: 1.0 if 2 < cliff_line(x) - z < 7 and not 138 < x < 172 and to_line(x, z, CAVE)[0] > 8 else 0
    land.scatter(["models/land/slab_long.glb", "models/land/slab_tall.glb"], 22, foot, 6, cliff, 60)

    def tree(model, x, z):
        size = land.rng.uniform(0.95, 1.75)
        land.put(model, x, z, land.rng.uniform(0, 360), size, sink=0.1, solid=(0.28, 3.5))

    in_wood = lambda x, z: wood(x, z) * (0.4 + 0.6 * ramp(land.noise(x, z, False), -0.5, 0.2))
    land.scatter([town + "tree_pine.glb"] * 3 + [town + "tree_round.glb"], 210, in_wood, 3.4, tree, 38)
    loose = lambda x, z: 0.05 + 0.6 * ramp(min(x, z, 256 - x, 256 - z), 40, 14) + 0.3 * ramp(near(x, z, VILLAGE), 0, 0.1)
    land.scatter([town + "tree_round.glb", town + "tree_autumn.glb", town + "tree_pine.glb"], 130, loose, 5.5, tree, 40)
    for place in PORTALS:
        land.fell(*place, 6.5)
    land.scatter([town + "bush.glb"], 70, lambda x, z: 0.2 + 0.5 * in_wood(x, z), 3, lambda m, x, z: land.put(m, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.8, 1.4)), 35)
    land.scatter([town + "rock_big.glb", town + "rock_small.glb"], 60, lambda x, z: 0.25, 4, rock, 45)


def props(land, wood):
    small = lambda m, x, z: land.prop(m, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.8, 1.5))
    l = "models/land/"
    shore = lambda x, z: 1.0 if land.height(x, z) < 0.5 else 0.0
    land.scatter([l + "reeds.glb"], 130, shore, 1.2, small)
    land.scatter([l + "mushrooms.glb"], 60, wood, 2, small)
    meadow = lambda x, z: ramp(land.noise(x, z, False), -0.1, 0.4) * (1 - 0.8 * wood(x, z))
    many = lambda m, x, z: land.copy(m, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.8, 1.6))
    land.scatter([l + "flowers_white.glb", l + "flowers_blue.glb", l + "flowers_red.glb"], 1800, meadow, 0.7, many)
    land.scatter([l + "tuft.glb"], 1400, lambda x, z: 0.7, 0.9, many)


def flower_sea(land):
    """A meadow full of flowers between the brook and the road to the hill."""
    rng, fields = random.Random(6), []
    for row in range(12):
        for column in range(16):
            x, z = 140 + column * 4.6 + row % 2 * 2.3 + rng.uniform(-0.6, 0.6), 106 + row * 4 + rng.uniform(-0.6, 0.6)
            inside = 1 - math.hypot((x - 168) / 26, (z - 121) / 12) + 0.35 * land.noise(x, z, False)
            if inside < 0 or land.height(x, z) < 0.8 or any(to_line(x, z, line)[0] < width / 2 + 3.6 for line, width, _, _ in land.ways):
                continue
            fields.append(sheet("Field", "models/land/flower_field.glb", "level/valley/flowers.mat", position=[round(x, 1), round(land.height(x, z), 2), round(z, 1)], rotation=[0, rng.choice((0, 90, 180, 270)), 0]))
    with open(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "level", "valley", "flowers.mat"), "w", encoding="utf-8") as file:
        file.write('{"shader": "KTVM/Scene/FlowerSea"}\n')
    return {"name": "Flowers", "components": [{"type": "FlowerSeaHelper", "windDirection": 0.1, "windForce": 0.1, "windSpeed": 1.8, "waveXScale": 0.09, "specalWindSpeed": 9, "specalWindLength": 14}], "children": fields}


def lake(land):
    """A boat and carps that keep away from it. How they behave stands in scripts/features/74_animals.lua."""
    x, z = LAKE[0] - 6, LAKE[1] - 3
    box = lambda w, d, z: {"type": "BoxCollider", "size": [w, 1.2, d], "center": [0, 0.2, z]}  # who swims is longer than wide
    return {"name": "Lake", "children": [
        {"name": "Boat", "template": "models/land/boat.glb", "position": [x, 0, z], "rotation": [0, 62, 0], "components": [box(2, 4.4, 0), box(3.4, 1.4, 0.2), {"type": "WaveBoat", "speed": [0.8, 1.1, 0.9], "amplitude": [2, 3.5, 0.05]}]},
        {"name": "Carps", "position": [x + 6, -0.03, z + 5], "components": [{"type": "YuQun", "fishType": 1, "fishPre": "models/land/fish.glb", "rangeY": 0.02, "enemy": "/Lake/Boat"}]},
    ]}


def baked_light():
    """What the lamps, the windows, the shrine and the ring of stones throw on the ground: a picture of the valley from above
    by night, and a dark one by day, each with its record of lights. scripts/features/21_night.lua changes them."""
    warm, cool = (1.0, 0.72, 0.38), (0.42, 0.8, 1.0)
    lights = [(174, 49.5, 12, 1.5, warm), (198, 46.5, 12, 1.5, warm), (186, 50, 7, 0.8, warm), (GLADE[0] - 2, GLADE[1] + 3, 12, 1.2, cool)]
    lights += [(x, z, 11, 1.0, warm) for x, z in ((178, 58), (190, 60), (202, 54), (206, 38), (180, 33))]
    lights += [(HILL[0] + 9 * math.cos(2 * math.pi * i / 9), HILL[1] + 9 * math.sin(2 * math.pi * i / 9), 6, 0.9, cool) for i in range(9)]
    size = 512
    night = bytearray((0, 0, 0, 255) * size * size)
    for row in range(size):
        z = 256 - (row + 0.5) * 256 / size
        close = [it for it in lights if abs(it[1] - z) < it[2]]
        for column in range(size) if close else ():
            x, i = (column + 0.5) * 256 / size, (row * size + column) * 4
            for k in range(3):
                shine = sum(power * colour[k] * max(0, 1 - math.hypot(x - lx, z - lz) / reach) ** 2 for lx, lz, reach, power, colour in close)
                night[i + k] = int(255 * min(1, shine) ** (1 / 2.2) + 0.5)
    moon = {"ambientSkyColor": [0.27, 0.33, 0.55], "ambientEquatorColor": [0.22, 0.24, 0.38], "ambientGroundColor": [0.15, 0.14, 0.2], "fogColor": [0.13, 0.17, 0.31]}
    day = {"ambient%sColor" % part: SETTINGS["ambient" + part] for part in ("Sky", "Equator", "Ground")}
    here = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..")
    for name, side, picture, light, look in (
        ("valley", 4, bytes((0, 0, 0, 255) * 16), ([1, 0.93, 0.8], 1.45), {**day, "fogColor": SETTINGS["fogColor"]}),
        ("valley_night", size, bytes(night), ([0.62, 0.74, 1], 0.5), moon),
    ):
        folder = os.path.join(here, "level", name, name)
        os.makedirs(folder, exist_ok=True)
        drawing.write_png(os.path.join(folder, "Lightmap-0_comp_light.png"), side, side, picture)
        with open(os.path.join(folder, "Lightmap-0_comp_light.png.json"), "w", encoding="utf-8") as file:
            file.write('{"wrap": "clamp"}\n')
        folder = os.path.join(here, "scene", "level", name)
        os.makedirs(folder, exist_ok=True)
        record = {
            "type": "TemplateLightmapData", "lightMapPathes": ["Lightmap-0_comp_light.png"],
            "directLightDatas": [{"name": "Directional light", "type": "Directional", "color": light[0], "intensity": light[1], "lightmapBakeType": "Realtime"}],
            "lightSettingData": {**look, "ambientIntensity": SETTINGS["ambientIntensity"], "fog": True, "fogMode": "Linear", "fogStartDistance": SETTINGS["fogStart"], "fogEndDistance": SETTINGS["fogEnd"]},
        }
        with open(os.path.join(folder, name + "_lightmap.asset"), "w", encoding="utf-8") as file:
            file.write("{\n  // Written by generate/valley.py.\n" + ",\n".join("  %s: %s" % (json.dumps(k), json.dumps(v)) for k, v in record.items()) + "\n}\n")


def objects(land):
    day = {"skyTex": "pictures/sky/layers.png"}
    look = lambda row: {**day, "texH": 1, "texId": row, "skyOffset": 0.5, "skyScale": 0.5}
    area = lambda name, place, reach, *parts: {"name": name, "position": [place[0], round(land.height(place[0], place[1]), 2), place[1]], "components": [{"type": "CircleArea", "radius": reach}, *parts]}
    eye = (128, 4.2, 12)
    box = lambda x, z, w, d: {"type": "BoxCollider", "size": [w, 60, d], "center": [x, 20, z]}
    light = {"sceneLight": "/root/light/mainlight/Directional light", "charactorLight": "/root/light/mainlight/Directional light", "sceneLightColor": [1, 0.93, 0.8], "charactorLightColor": [1, 0.93, 0.8]}
    shade = {**light, "type": "VolumeSceneData", "transitionTime": 2.5, "sceneLightIntensity": 1.05, "charactorLightIntensity": 1.05}
    # Mist over the cave's floor; elsewhere it is as clear as air. Figures keep some of the day's light in there.
    mist = lambda thick: {"heightFogRoot": 2.2, "heightFogStart": 1.3, "heightFogEnd": -0.2, "heightFogColor": [0.46, 0.52, 0.7, thick]}
    around = lambda sky, middle, ground: {"charactorAmbientSky": sky, "charactorAmbientEquater": middle, "charactorAmbientGround": ground}
    sky, middle, ground = (SETTINGS["ambient" + part] for part in ("Sky", "Equator", "Ground"))
    scene = {"type": "GlobalSceneData", "shadowLight": light["sceneLight"], "useHeightFog": True, "rootHeight": 2.2, "heightStart": 1.3, "heightEnd": -0.2, "heightFogColor": mist(0)["heightFogColor"],
             "useCharactorLight": True, "sky": sky, "middle": middle, "ground": ground}
    return [
        {"name": "Start", "components": [{"type": "ZQ.Utility.Init", "mapData": "level/valley/valley.asset"}]},
        {
            "name": "Camera", "tag": "MainCamera", "position": list(eye), "rotation": towards(eye, (124, 1.5, 90)),
            "components": [{"type": "Camera", "fieldOfView": 55, "farPlane": 500, "cullingMask": ~(1 << 5)}, {"type": "CameraPostProcess", "profile": "level/town/look.asset"}],
        },
        {"name": "Scene", "components": [scene]},
        {"name": "Ground", "layer": 10, "components": [{"type": "GroundCollider", "grid": "level/valley/valley.heights"}, {"type": "NavMeshSurface", "mesh": "level/valley/valley.navmesh"}]},
        {"name": "Water", "layer": 4, "position": [128, 0, 128], "components": [{"type": "BoxCollider", "isTrigger": True, "size": [256, 0.02, 256], "center": [0, -0.01, 0]}],
         "children": [sheet("Surface", "models/land/water_valley.glb", "level/valley/water.mat")]},
        {"name": "Edge", "layer": 16, "components": [box(128, 1.5, 256, 1)], "children": [
            {"name": "Edge", "layer": 16, "components": [box(128, 254.5, 256, 1)]}, {"name": "Edge", "layer": 16, "components": [box(1.5, 128, 1, 256)]}, {"name": "Edge", "layer": 16, "components": [box(254.5, 128, 1, 256)]}]},
        {"name": "Sky", "components": [{"type": "SkyboxHelper", "staticSkybox": "./Air", "farCloud": "./Far", "nearCloud": "./Near"}], "children": [
            sheet("Air", "models/land/sky.glb", "level/valley/sky_air.mat"),
            sheet("Far", "models/land/sky.glb", "level/valley/sky_far.mat", 0.95, parts=[{"type": "SkyboxRotate", "rotateSpeed": 0.15}]),
            sheet("Near", "models/land/sky.glb", "level/valley/sky_near.mat", 0.9, parts=[{"type": "SkyboxRotate", "rotateSpeed": 0.4}]),
        ]},
        {"name": "Places", "children": [
            area("Mist", HOLLOW, 24, {"type": "FogUnit", "fadeTime": 3, "setting": {"active": True, "fogColor": [0.83, 0.9, 0.86, 1], "fogMode": 1, "startDist": 2, "endDist": 48}},
                 {"type": "BloomArea", "threshold": 0.6, "intensity": 1.1}),
            area("Evening", HILL, 34, {"type": "SkyboxArea", "fadeTime": 4, "staticSky": look(1), "farCloud": look(4), "nearCloud": look(6)},
                 {"type": "MainLightArea", "rotation": [14, 250, 0], "color": [1, 0.66, 0.42], "intensity": 1.5},
                 {"type": "FogUnit", "fadeTime": 4, "setting": {"active": True, "fogColor": [0.93, 0.66, 0.52, 1], "fogMode": 1, "startDist": 30, "endDist": 280}},
                 {"type": "BloomArea", "threshold": 0.7, "intensity": 1.2}),
            area("Day", (124, 96), 88, {"type": "SkyboxArea", "fadeTime": 4, "staticSky": look(0), "farCloud": look(3), "nearCloud": look(5)}),
            {"name": "Wood", "position": [62, 6, 124], "scale": [76, 40, 96], "components": [{"type": "BoxCollider", "isTrigger": True}, {
                **shade, **mist(0), **around([0.46, 0.58, 0.56], [0.44, 0.52, 0.43], [0.3, 0.32, 0.22]),
                "sceneAmbientSky": [0.42, 0.55, 0.5], "sceneAmbientEquater": [0.4, 0.48, 0.38], "sceneAmbientGround": [0.28, 0.3, 0.2]}]},
            {"name": "Cave", "position": [90, 1, 200], "scale": [26, 12, 34], "components": [{"type": "BoxCollider", "isTrigger": True}, {
                **shade, **mist(0.55), **around([0.4, 0.44, 0.6], [0.38, 0.38, 0.48], [0.26, 0.24, 0.28]), "transitionTime": 1, "sceneLightIntensity": 0.5, "charactorLightIntensity": 0.5, "sceneAmbientSky": [0.25, 0.28, 0.4], "sceneAmbientEquater": [0.24, 0.24, 0.32], "sceneAmbientGround": [0.16, 0.14, 0.18]}]},
        ]},
        {"name": "Rain", "template": "effect/prefabs/ambient/rain.prefab", "position": [HOLLOW[0], round(land.height(*HOLLOW[:2]), 2), HOLLOW[1]],
         "components": [{"type": "engine.AudioEmitter", "event": "event:/Fx/Weather/Rain", "playEvent": 1}]},  # from the start on
        land.meadow(lambda x, z: (0.5 + 0.5 * ramp(land.noise(x, z, False), -0.5, 0.5)) * (1 if land.noise(x * 3, z * 3, False) > -0.55 else 0)),
        land.drawn_copies(),
        {"name": "Wind", "components": [{"type": "GlobalWind", "windDirection": 35, "windPower": 1.2}, {"type": "LocalWind"}]},
        lake(land),
        flower_sea(land),
        {"name": "Quality", "components": [{"type": "GraphicQualityAdapter", "immediately": True, "middleHideGoList": ["/Lake/Carps"], "lowHideGoList": ["/Grass"], "lowestHideGoList": ["/Copies"]}]},
        {"name": "root", "components": THUNDER, "children": [
            {"name": "light", "children": [{"name": "mainlight", "tag": "MainLight", "children": [
                {"name": "Directional light", "rotation": [44, 40, 0], "components": [{"type": "Light", "color": [1, 0.93, 0.8], "intensity": 1.45, "shadows": "Soft", "shadowStrength": 0.8}]}]}]},
            {"name": "Props"},
            {"name": "Scenery", "children": land.objects},
        ]},
    ]


SETTINGS = {
    "skybox": "level/town/sky.mat", "sun": "root/light/mainlight/Directional light",
    "ambientSky": [0.6, 0.71, 0.86], "ambientEquator": [0.62, 0.62, 0.58], "ambientGround": [0.42, 0.38, 0.28], "ambientIntensity": 0.95,
    "fog": True, "fogMode": 1, "fogColor": [0.8, 0.88, 0.88], "fogStart": 45, "fogEnd": 290,
    "lightmaps": [{"color": "level/valley/valley/Lightmap-0_comp_light.png"}],
}

if __name__ == "__main__":
    land = Land("valley", 21)
    wood = lambda x, z: ramp(108 - x + 26 * land.noise(x, z, False), 0, 22) * ramp(z + 20 * land.noise(x, z), 66, 92) * ramp(178 - z, 0, 14)
    heights(land)
    ways(land)
    bridge_and_ramps(land)
    land.relax()
    land.patches += [
        (lambda x, z: 0.75 * wood(x, z), P.mix(P.LEAF_DARK, P.BARK, 0.35), "grass"),
        (lambda x, z: 0.8 * smooth(near(x, z, VILLAGE) * 3), P.mix(P.PAVING, P.GRASS, 0.35), "stone"),
        (lambda x, z: 0.7 * smooth(near(x, z, HILL) * 2), P.mix(P.GRASS, P.LEAF_GOLD, 0.55), "grass"),
        (lambda x, z: 0.5 * smooth(near(x, z, HOLLOW) * 2), P.mix(P.LEAF, P.TEAL, 0.3), "grass"),
        (lambda x, z: 1.0 if abs(x - BRIDGE[0]) < 3.2 and abs(z - BRIDGE[1]) < 8 else 0, P.STONE, "stone"),
    ]
    scenery(land, wood)
    props(land, wood)
    baked_light()
    land.write(SETTINGS, objects(land), "valley", *map(int, sys.argv[1:]))
