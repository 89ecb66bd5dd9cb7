"""A small cove by the sea: level/cove/, the map behind the valley's lake. See maps.py; then run it."""
import math
import sys

import palette as P
from maps import THUNDER, Land, ramp, sheet, smooth, towards


def heights(land):
    def cove(x, z, _):
        d = math.hypot((x - 136) / 1.15, z - 84)  # rocks all round a bay that opens to the south
        sea = 1 - ramp(z, 62, 74)
        y = 0.7 + 0.06 * max(0, d - 18) + land.noise(x, z, False) * 0.3
        y += ramp(d + 6 * land.noise(x, z), 42, 56) * (13 + 8 * land.noise(x, z)) * (1 - sea * ramp(64 - abs(x - 136), 0, 20))
        wet = min(64 - z - 4 * land.noise(x, z, False), 46 + (64 - z) * 1.4 - abs(x - 136) + 9 * land.noise(x, z))
        return -0.2 if wet > 0 else min(y, -0.2 + 0.3 * -wet) if wet > -4 else y

    land.lift(cove)
    land.way([(136, 122), (138, 104), (132, 88), (134, 72)], 3, P.PAVING)


def scenery(land):
    town = "models/town/"
    land.put("models/land/shrine.glb", 152, 92, 210, solid=(0.7, 2))
    land.sign(140.4, 109, ("The valley", (136, 121)), ("The shrine", (152, 92)), ("The shore", (134, 70)))
    for x, z, yaw in ((118, 86, 30), (124, 80, 80), (146, 76, 10)):
        land.put(town + "crate.glb", x, z, yaw, solid=(0.5, 1))
    tree = lambda m, x, z: land.put(m, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.9, 1.5), sink=0.1, solid=(0.28, 3.5))
    inside = lambda x, z: 1.0 if math.hypot(x - 136, z - 84) < 62 and z > 78 else 0.0
    land.scatter([town + "tree_pine.glb", town + "tree_autumn.glb"], 45, inside, 5, tree, 40)
    rock = lambda m, x, z: land.put(m, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.6, 1.2), sink=0.5, solid=(1.4, 2.2))
    land.scatter(["models/land/slab_long.glb", "models/land/slab_tall.glb", town + "rock_big.glb"], 26, lambda x, z: 1.0 if math.hypot(x - 136, z - 84) < 60 else 0.0, 6, rock, 50)
    small = lambda m, x, z: land.prop(m, x, z, land.rng.uniform(0, 360), land.rng.uniform(0.8, 1.4))
    land.scatter(["models/land/tuft.glb", "models/land/flowers_white.glb"], 260, inside, 1.0, small)


def objects(land):
    eye = (136, 4.5, 118)
    box = lambda x, z, w, d: {"type": "BoxCollider", "size": [w, 60, d], "center": [x, 20, z]}
    return [
        {"name": "Start", "components": [{"type": "ZQ.Utility.Init", "mapData": "level/cove/cove.asset"}]},
        {
            "name": "Camera", "tag": "MainCamera", "position": list(eye), "rotation": towards(eye, (134, 1, 60)),
            "components": [{"type": "Camera", "fieldOfView": 55, "farPlane": 500, "cullingMask": ~(1 << 5)}, {"type": "CameraPostProcess", "profile": "level/town/look.asset"}],
        },
        {"name": "Scene", "components": [{"type": "GlobalSceneData", "shadowLight": "/root/light/mainlight/Directional light"}]},
        {"name": "Ground", "layer": 10, "components": [{"type": "GroundCollider", "grid": "level/cove/cove.heights"}, {"type": "NavMeshSurface", "mesh": "level/cove/cove.navmesh"}]},
        {"name": "Water", "layer": 4, "position": [128, 0, 128], "components": [{"type": "BoxCollider", "isTrigger": True, "size": [256, 0.02, 256], "center": [0, -0.01, 0]}],
         "children": [sheet("Surface", "models/land/water_cove.glb", "level/valley/water.mat")]},
        {"name": "Edge", "layer": 16, "components": [box(136, 42, 140, 1)]},
        {"name": "Sky", "components": [{"type": "SkyboxHelper", "staticSkybox": "./Air", "farCloud": "./Far", "nearCloud": "./Near"}], "children": [
            sheet("Air", "models/land/sky.glb", "level/valley/sky_air.mat"),
            sheet("Far", "models/land/sky.glb", "level/valley/sky_far.mat", 0.95, parts=[{"type": "SkyboxRotate", "rotateSpeed": 0.15}]),
            sheet("Near", "models/land/sky.glb", "level/valley/sky_near.mat", 0.9, parts=[{"type": "SkyboxRotate", "rotateSpeed": 0.4}]),
        ]},
        {"name": "root", "components": THUNDER, "children": [
            {"name": "light", "children": [{"name": "mainlight", "tag": "MainLight", "children": [
                {"name": "Directional light", "rotation": [38, 150, 0], "components": [{"type": "Light", "color": [1, 0.9, 0.74], "intensity": 1.5, "shadows": "Soft", "shadowStrength": 0.8}]}]}]},
            {"name": "Props"},
            {"name": "Scenery", "children": land.objects},
        ]},
    ]


SETTINGS = {
    "skybox": "level/town/sky.mat", "sun": "root/light/mainlight/Directional light",
    "ambientSky": [0.62, 0.74, 0.88], "ambientEquator": [0.66, 0.65, 0.6], "ambientGround": [0.5, 0.45, 0.34], "ambientIntensity": 0.95,
    "fog": True, "fogMode": 1, "fogColor": [0.84, 0.9, 0.9], "fogStart": 50, "fogEnd": 300,
}

if __name__ == "__main__":
    land = Land("cove", 5)
    heights(land)
    land.relax()
    land.patches += [(lambda x, z: smooth((4.2 - land.height(x, z)) * 0.5) * ramp(96 - z, 0, 16), P.mix(P.PAVING, P.CREAM, 0.3), "sand")]
    scenery(land)
    land.write(SETTINGS, objects(land), "cove", *map(int, sys.argv[1:]), border=60)  # as far as the sea
