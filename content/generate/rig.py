"""Skeletons, skin weights and clips made from poses.

Bones are not turned at rest, so a pose is a turn about the world's axes (pitch, yaw, roll in degrees).
"""
import math

from modelling import add, cross, dot, length, mul, quaternion, sub, unit


def arc(a, b):
    """The shortest turn that brings direction a to direction b."""
    a, b = unit(a), unit(b)
    w = 1 + dot(a, b)
    if w < 1e-5:
        return (0.0, 0.0, 1.0, 0.0)
    x, y, z = cross(a, b)
    l = math.sqrt(x * x + y * y + z * z + w * w)
    return (x / l, y / l, z / l, w / l)


def about(axis, degrees):
    s = math.sin(math.radians(degrees) / 2)
    x, y, z = unit(axis)
    return (x * s, y * s, z * s, math.cos(math.radians(degrees) / 2))


def times(a, b):
    return (
        a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1],
        a[3] * b[1] - a[0] * b[2] + a[1] * b[3] + a[2] * b[0],
        a[3] * b[2] + a[0] * b[1] - a[1] * b[0] + a[2] * b[3],
        a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2],
    )


class Skeleton:
    """bones: name -> (parent, place in the model). ends: where a bone without a child ends."""

    def __init__(self, model, bones, ends):
        self.model, self.place = model, {n: p for n, (_, p) in bones.items()}
        self.parent = {n: q for n, (q, _) in bones.items()}
        for name, (parent, place) in bones.items():
            model.node(name, parent, sub(place, self.place[parent]) if parent else place, joint=True)
        self.ends = {}
        for name in bones:
            children = [self.place[n] for n, (q, _) in bones.items() if q == name]
            self.ends[name] = [ends[name]] if name in ends else children or [add(self.place[name], (0, 0.01, 0))]

    def distance(self, bone, p):
        best, a = 1e9, self.place[bone]
        for b in self.ends[bone]:
            d = sub(b, a)
            t = min(1, max(0, dot(sub(p, a), d) / (dot(d, d) or 1)))
            best = min(best, length(sub(p, add(a, mul(d, t)))))
        return best

    def skin(self, *bones, power=5, soft=0.01):
        """Weights by nearness to some bones. A bone given as (name, factor) pulls more or less."""
        listed = [(b, 1.0) if isinstance(b, str) else b for b in bones]

        def weights(p):
            if len(listed) == 1:
                return [(listed[0][0], 1.0)]
            found = [(b, f / (self.distance(b, p) + soft) ** power) for b, f in listed]
            total = sum(w for _, w in found)
            return [(b, w / total) for b, w in found if w / total > 0.02]

        return weights

    def clip(self, name, seconds, count, pose, loop=True, events=()):
        """Samples pose(t from 0 to 1) -> {bone: turn | (bone, "move"): offset | (bone, "scale"): three numbers}."""
        tracks = {}
        moments = [i / count for i in range(count + 1)]
        for t in moments:
            values = pose(0.0 if loop and t == 1 else t)
            for key, value in values.items():
                if isinstance(key, tuple):
                    bone, kind = key
                    if kind == "move":
                        base = (
                            sub(self.place[bone], self.place[self.parent[bone]])
                            if self.parent[bone]
                            else self.place[bone]
                        )
                        tracks.setdefault((bone, "translation"), []).append((t * seconds, add(base, value)))
                    else:
                        tracks.setdefault((bone, "scale"), []).append((t * seconds, tuple(value)))
                else:
                    tracks.setdefault((key, "rotation"), []).append(
                        (t * seconds, tuple(value) if len(value) == 4 else quaternion(*value))
                    )
        for key, keys in list(tracks.items()):
            if all(max(abs(a - b) for a, b in zip(v, keys[0][1])) < 1e-5 for _, v in keys):
                tracks[key] = [keys[0]]  # a bone that keeps still needs one key
            else:
                tracks[key] = needed(keys)
        self.model.clip(name, tracks, loop, events)


def needed(keys, error=7e-4):
    """Without the keys that lie on the line between others."""
    kept, start = [keys[0]], 0
    while start < len(keys) - 1:
        end = start + 1
        while end + 1 < len(keys):
            (t0, a), (t1, b) = keys[start], keys[end + 1]
            if any(
                abs(p + (q - p) * (t - t0) / (t1 - t0) - v) > error
                for t, value in keys[start + 1 : end + 1]
                for p, q, v in zip(a, b, value)
            ):
                break
            end += 1
        kept.append(keys[end])
        start = end
    return kept


class Curve:
    """Through (time, numbers) keys; it stops only where it turns back, and at the ends of what doesn't loop."""

    def __init__(self, keys, period=None):
        self.period, self.keys = period, keys
        if period:
            keys = [(t - period, v) for t, v in keys[-2:]] + keys + [(t + period, v) for t, v in keys[:2]]
        self.all, self.slopes = keys, []
        for i, (t, v) in enumerate(keys):
            if i == 0 or i == len(keys) - 1:
                self.slopes.append((0,) * len(v))
                continue
            (t0, v0), (t1, v1) = keys[i - 1], keys[i + 1]
            slope = []
            for a, b, c in zip(v0, v, v1):
                before, after = (b - a) / max(t - t0, 1e-6), (c - b) / max(t1 - t, 1e-6)
                slope.append(2 * before * after / (before + after) if before * after > 0 else 0)
            self.slopes.append(tuple(slope))

    def __call__(self, t):
        if self.period:
            t %= self.period
        keys = self.all
        if t <= keys[0][0]:
            return keys[0][1]
        for i in range(len(keys) - 1):
            (t0, a), (t1, b) = keys[i], keys[i + 1]
            if t <= t1:
                s = t1 - t0
                u = (t - t0) / max(s, 1e-6)
                u2, u3 = u * u, u * u * u
                return tuple(
                    (2 * u3 - 3 * u2 + 1) * p + (u3 - 2 * u2 + u) * s * m + (3 * u2 - 2 * u3) * q + (u3 - u2) * s * n
                    for p, q, m, n in zip(a, b, self.slopes[i], self.slopes[i + 1])
                )
        return keys[-1][1]


def keyed(*keys):
    """The same for single numbers."""
    curve = Curve([(t, (v,)) for t, v in keys])
    return lambda t: curve(t)[0]


def wave(t, phase=0.0):
    return math.sin(2 * math.pi * (t + phase))


# ---- people ----


class Biped:
    """A skeleton with the usual names, in a size and build of its own."""

    def __init__(
        self, model, height=1.0, shoulder=0.185, hip=0.095, arm=(0.2, 0.19, 0.12), droop=56, shape=None, chains=None
    ):
        """chains: name -> (bone that carries it, places from its root to its tip): what swings on its own."""
        y = {
            "pelvis": 0.70,
            "spine": 0.80,
            "chest": 0.95,
            "neck": 1.10,
            "head": 1.16,
            "top": 1.62,
            "shoulder": 1.03,
            "hip": 0.66,
            "knee": 0.37,
            "ankle": 0.09,
        }
        y.update(shape or {})
        s = height
        bones = {
            "Bip001": (None, (0, y["pelvis"], 0)),
            "Bip001 Pelvis": ("Bip001", (0, y["pelvis"], 0)),
            "Bip001 Spine": ("Bip001 Pelvis", (0, y["spine"], 0)),
            "Bip001 Spine1": ("Bip001 Spine", (0, y["chest"], 0)),
            "Bip001 Neck": ("Bip001 Spine1", (0, y["neck"], 0)),
            "Bip001 Head": ("Bip001 Neck", (0, y["head"], 0)),
        }
        ends = {"Bip001 Head": (0, y["top"], 0), "Bip001 Spine1": (0, y["neck"], 0)}
        self.arm = {}
        for side, k in (("L", 1), ("R", -1)):
            name = "Bip001 %s " % side
            d = (k * math.cos(math.radians(droop)), -math.sin(math.radians(droop)), 0)
            self.arm[side] = d
            a = (k * shoulder, y["shoulder"], 0)
            b, c = add(a, mul(d, arm[0])), add(a, mul(d, arm[0] + arm[1]))
            bones[name + "Clavicle"] = ("Bip001 Spine1", (k * shoulder * 0.35, y["shoulder"] + 0.01, 0))
            bones[name + "UpperArm"] = (name + "Clavicle", a)
            bones[name + "Forearm"] = (name + "UpperArm", b)
            bones[name + "Hand"] = (name + "Forearm", c)
            ends[name + "Hand"] = add(c, mul(d, arm[2]))
            bones[name + "Thigh"] = ("Bip001 Pelvis", (k * hip, y["hip"], 0))
            bones[name + "Calf"] = (name + "Thigh", (k * hip, y["knee"], 0.005))
            bones[name + "Foot"] = (name + "Calf", (k * hip, y["ankle"], -0.005))
            bones[name + "Toe0"] = (name + "Foot", (k * hip, y["ankle"] * 0.3, 0.11))
            ends[name + "Toe0"] = (k * hip, y["ankle"] * 0.3, 0.18)
        for name, (parent, places) in (chains or {}).items():
            for i, place in enumerate(places[:-1]):
                bones[name + str(i + 1)] = (name + str(i) if i else parent, place)
            ends[name + str(len(places) - 1)] = places[-1]
        self.bones = {n: (p, mul(q, s)) for n, (p, q) in bones.items()}
        self.size = s
        self.skeleton = Skeleton(model, self.bones, {n: mul(p, s) for n, p in ends.items()})
        self.place = self.skeleton.place
