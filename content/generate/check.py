#!/usr/bin/env python3
"""Checks the structure of .glb files: bounds, indices, normals, skin weights, clips.

Run it as: check.py FILE...; it prints a line a file.
"""
import math
import os
import sys

from look import Glb


def faults(glb):
    j = glb.json
    for i, a in enumerate(j["accessors"]):
        if "bufferView" not in a:
            continue
        v = j["bufferViews"][a["bufferView"]]
        size = {5120: 1, 5121: 1, 5122: 2, 5123: 2, 5125: 4, 5126: 4}[a["componentType"]]
        width = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}[a["type"]]
        if (
            a["count"] * width * size > v["byteLength"]
            or v["byteOffset"] + v["byteLength"] > j["buffers"][0]["byteLength"]
        ):
            yield "accessor %d leaves its buffer" % i
        if v["byteOffset"] % size:
            yield "accessor %d is not aligned" % i
    if j["buffers"][0]["byteLength"] > len(glb.data):
        yield "the buffer is longer than the file"
    for image in j.get("images", []):
        if "uri" in image and not image["uri"].startswith("data:") and not os.path.exists(os.path.join(os.path.dirname(glb.path), image["uri"])):
            yield "missing picture " + image["uri"]
    parents = {}
    for i, n in enumerate(j["nodes"]):
        for c in n.get("children", []):
            if c in parents:
                yield "node %d has two parents" % c
            parents[c] = i
    names = [n["name"] for n in j["nodes"]]
    if len(set(names)) != len(names):
        yield "node names repeat"
    for mesh in j.get("meshes", []):
        for p in mesh["primitives"]:
            a = {k: glb.read(v) for k, v in p["attributes"].items()}
            count = len(a["POSITION"])
            index = glb.read(p["indices"]) if "indices" in p else list(range(count))
            if any(len(v) != count for v in a.values()):
                yield mesh["name"] + ": attributes differ in length"
            if len(index) % 3 or max(index) >= count:
                yield mesh["name"] + ": bad indices"
            if len(set(index)) != count:
                yield mesh["name"] + ": unused vertices"
            box = j["accessors"][p["attributes"]["POSITION"]]
            for k in range(3):
                values = [q[k] for q in a["POSITION"]]
                if min(values) != box["min"][k] or max(values) != box["max"][k]:
                    yield mesh["name"] + ": wrong bounds"
            if any(abs(math.hypot(*n) - 1) > 0.01 for n in a.get("NORMAL", [])):
                yield mesh["name"] + ": a normal is not of length 1"
            if "WEIGHTS_0" in a:
                joints = len(j["skins"][0]["joints"])
                if any(abs(sum(w) - 1) > 1e-4 or min(w) < 0 for w in a["WEIGHTS_0"]):
                    yield mesh["name"] + ": weights don't sum to 1"
                if max(max(q) for q in a["JOINTS_0"]) >= joints:
                    yield mesh["name"] + ": unknown joint"
    for clip in j.get("animations", []):
        for s in clip["samplers"]:
            times, values = glb.read(s["input"]), glb.read(s["output"])
            if len(times) != len(values) or any(b <= a for a, b in zip(times, times[1:])) or times[0] != 0:
                yield clip["name"] + ": bad key times"
            if len(values[0]) == 4 and any(abs(math.hypot(*v) - 1) > 0.01 for v in values):
                yield clip["name"] + ": a turn is not of length 1"


def main():
    failed = False
    for path in sys.argv[1:]:
        glb = Glb(path)
        wrong = sorted(set(faults(glb)))
        vertices = triangles = 0
        for mesh in glb.json.get("meshes", []):
            for p in mesh["primitives"]:
                vertices += glb.json["accessors"][p["attributes"]["POSITION"]]["count"]
                triangles += glb.json["accessors"][p.get("indices", p["attributes"]["POSITION"])]["count"] // 3
        print(
            "%-28s %6d vertices %6d triangles  %s"
            % (os.path.basename(path), vertices, triangles, "; ".join(wrong) or "ok")
        )
        failed = failed or bool(wrong)
    sys.exit(failed)


if __name__ == "__main__":
    main()
