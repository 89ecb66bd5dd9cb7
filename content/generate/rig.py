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


def keyed(*keys):
    """A curve through (time, value) with soft starts and stops; values are numbers or tuples."""

    def curve(t):
        for (a, p), (b, q) in zip(keys, keys[1:]):
            if t <= b:
                k = max(0.0, (t - a) / (b - a))
                k = k * k * (3 - 2 * k)
                return p + (q - p) * k if isinstance(p, (int, float)) else tuple(u + (v - u) * k for u, v in zip(p, q))
        return keys[-1][1]

    return curve


def wave(t, phase=0.0):
    return math.sin(2 * math.pi * (t + phase))


# ---- people ----


class Biped:
    """A skeleton with the usual names, in a size and build of its own, and the clips every biped has."""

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

    def pose(
        self,
        root=(0, 0, 0),
        move=(0, 0, 0),
        pelvis=(0, 0, 0),
        spine=(0, 0, 0),
        head=(0, 0, 0),
        left=(0, 14, 12),
        right=(0, 14, 12),
        left_leg=(0, 3, 0, 0),
        right_leg=(0, 3, 0, 0),
    ):
        """Arms: swing forward, spread, elbow (, turn of the hand). Legs: swing forward, spread, knee, foot down."""
        result = {
            "Bip001": root,
            ("Bip001", "move"): mul(move, self.size),
            "Bip001 Pelvis": pelvis,
            "Bip001 Spine": mul(spine, 0.5),
            "Bip001 Spine1": mul(spine, 0.5),
            "Bip001 Neck": mul(head, 0.35),
            "Bip001 Head": mul(head, 0.65),
        }
        for side, k, arm, leg in (("L", 1, left, left_leg), ("R", -1, right, right_leg)):
            name = "Bip001 %s " % side
            rest = self.arm[side]
            result[name + "UpperArm"] = times(
                about((1, 0, 0), -arm[0]), times(about((0, 0, 1), k * arm[1]), arc(rest, (0, -1, 0)))
            )
            result[name + "Forearm"] = about(cross(rest, (0, 0, 1)), arm[2])
            result[name + "Hand"] = about(rest, k * arm[3]) if len(arm) > 3 else (0, 0, 0)
            result[name + "Thigh"] = (-leg[0], 0, k * leg[1])
            result[name + "Calf"] = (leg[2], 0, 0)
            result[name + "Foot"] = (leg[3], 0, 0)
        return result

    def clips(self, slow=1.0, heavy=0.0):
        """slow stretches time; heavy bends the knees and spreads the arms."""
        pose, clip = self.pose, self.skeleton.clip
        w = heavy

        def idle(t):
            b = wave(t)
            return pose(
                move=(0, -0.008 - 0.006 * b, 0),
                spine=(2 + 1.6 * b + 8 * w, 0, 0),
                head=(-2 - 1.2 * b, 4 * wave(t, 0.2), 0),
                left=(4 + 2 * b, 15 + 1.5 * b + 10 * w, 16 + 14 * w),
                right=(4 + 2 * b, 15 + 1.5 * b + 10 * w, 16 + 14 * w),
                left_leg=(3, 4 + 5 * w, 5 + 8 * w, -2),
                right_leg=(3, 4 + 5 * w, 5 + 8 * w, -2),
            )

        clip("idle", 2.4 * slow, 12, idle)

        def run(t):
            a = wave(t)
            lift = abs(wave(t, 0.125)) ** 1.5

            def leg(phase):
                s = wave(t, phase)
                fold = max(0.0, wave(t, phase + 0.27))
                return (38 * s + 8, 2 + 3 * w, 18 + 78 * fold, -8 + 18 * fold)

            return pose(
                move=(0, -0.035 + 0.05 * lift, 0),
                root=(0, 0, 0),
                pelvis=(9, 9 * a, 0),
                spine=(6 + 6 * w, -20 * a, 0),
                head=(-10, 9 * a, 0),
                left=(-46 * a + 4, 16 + 8 * w, 70 - 16 * a),
                right=(46 * a + 4, 16 + 8 * w, 70 + 16 * a),
                left_leg=leg(0),
                right_leg=leg(0.5),
            )

        clip("run", 0.64 * slow, 16, run)

        attack = keyed((0, (0, 0, 0)), (0.28, (-8, -34, 0)), (0.45, (20, 36, 0)), (0.66, (18, 30, 0)), (1, (0, 0, 0)))
        arm = keyed(
            (0, (4, 15, 16, 0)),
            (0.28, (185, 30, 62, 0)),
            (0.45, (52, -18, 8, 0)),
            (0.66, (22, -22, 12, 0)),
            (1, (4, 15, 16, 0)),
        )
        step = keyed((0, 0), (0.28, -0.15), (0.45, 1), (0.7, 0.9), (1, 0))
        clip(
            "attack1",
            0.8 * slow,
            20,
            lambda t: pose(
                move=(0, -0.05 * max(0, step(t)), 0.10 * step(t)),
                spine=attack(t),
                head=(-attack(t)[0] * 0.5, -attack(t)[1] * 0.7, 0),
                right=arm(t),
                left=(-22 * step(t), 28, 35),
                left_leg=(30 * step(t) + 3, 4, 26 * max(0, step(t)), -4),
                right_leg=(-24 * step(t), 6, 14, 8),
            ),
            False,
        )

        turn = keyed((0, 0), (0.25, 48), (0.5, -52), (0.72, -44), (1, 0))
        wide = keyed(
            (0, (4, 15, 16, 0)),
            (0.25, (78, -30, 70, 0)),
            (0.5, (80, 66, 4, 0)),
            (0.72, (60, 60, 10, 0)),
            (1, (4, 15, 16, 0)),
        )
        low = keyed((0, 0), (0.25, 0.5), (0.5, 1), (0.75, 0.8), (1, 0))
        clip(
            "attack2",
            0.9 * slow,
            20,
            lambda t: pose(
                move=(0, -0.085 * low(t), 0.06 * low(t)),
                spine=(8 * low(t), turn(t), 0),
                head=(-4, -turn(t) * 0.6, 0),
                right=wide(t),
                left=(-10, 15 + 40 * low(t), 30),
                left_leg=(34 * low(t), 10 * low(t), 46 * low(t), -10 * low(t)),
                right_leg=(-18 * low(t), 14 * low(t), 26 * low(t), 6),
            ),
            False,
        )

        hurt = keyed((0, 0), (0.22, 1), (0.45, 0.7), (1, 0))
        clip(
            "hit",
            0.45 * slow,
            10,
            lambda t: pose(
                move=(0, -0.04 * hurt(t), -0.07 * hurt(t)),
                spine=(-20 * hurt(t), 14 * hurt(t), 0),
                head=(22 * hurt(t), 0, 8 * hurt(t)),
                left=(30 * hurt(t), 15 + 35 * hurt(t), 16 + 50 * hurt(t)),
                right=(20 * hurt(t), 15 + 40 * hurt(t), 16 + 50 * hurt(t)),
                left_leg=(18 * hurt(t), 5, 24 * hurt(t), 0),
                right_leg=(-12 * hurt(t), 5, 12 * hurt(t), 6),
            ),
            False,
        )

        height = self.place["Bip001"][1] / self.size
        fall = keyed((0, 0), (0.18, 0.1), (0.62, 1), (0.74, 0.95), (0.84, 1), (1, 1))
        buckle = keyed((0, 0), (0.3, 1), (0.7, 0.3), (1, 0.12))
        clip(
            "die",
            1.3 * slow,
            20,
            lambda t: pose(
                root=(-88 * fall(t), 0, 0),
                move=(0, -(height - 0.15) * fall(t) - 0.05 * buckle(t), -0.25 * fall(t)),
                spine=(12 * buckle(t) - 2, 0, 4 * fall(t)),
                head=(10 * buckle(t), 26 * fall(t), 0),
                left=(18 * buckle(t), 20 + 42 * fall(t), 20),
                right=(18 * buckle(t), 20 + 30 * fall(t), 30),
                left_leg=(34 * buckle(t), 6 + 5 * fall(t), 56 * buckle(t), 20 * fall(t)),
                right_leg=(20 * buckle(t), 6 + 5 * fall(t), 40 * buckle(t), 24 * fall(t)),
            ),
            False,
        )
        return self

    def more_clips(self):
        pose, clip = self.pose, self.skeleton.clip
        crouch = keyed((0, 0), (0.14, 1), (0.3, 0), (0.8, 0), (0.88, 0.8), (1, 0))
        air = keyed((0, 0), (0.14, 0), (0.34, 1), (0.55, 1), (0.8, 0.2), (1, 0))
        clip(
            "jump",
            0.85,
            18,
            lambda t: pose(
                move=(0, -0.13 * crouch(t), 0),
                spine=(16 * crouch(t) - 6 * air(t), 0, 0),
                head=(-8 * crouch(t), 0, 0),
                left=(-30 * crouch(t) + 95 * air(t), 18 + 22 * air(t), 20 + 20 * air(t)),
                right=(-30 * crouch(t) + 60 * air(t), 18 + 30 * air(t), 20 + 30 * air(t)),
                left_leg=(42 * crouch(t) + 48 * air(t), 4, 80 * crouch(t) + 70 * air(t), -30 * crouch(t) + 20 * air(t)),
                right_leg=(
                    42 * crouch(t) - 12 * air(t),
                    4,
                    80 * crouch(t) + 40 * air(t),
                    -30 * crouch(t) + 30 * air(t),
                ),
            ),
            False,
        )

        clip(
            "swim",
            1.3,
            16,
            lambda t: pose(
                root=(72, 0, 0),
                move=(0, -0.1 + 0.02 * wave(t), 0),
                spine=(-10, 12 * wave(t), 0),
                head=(-38, -8 * wave(t), 0),
                left=(110 + 75 * wave(t), 18 + 14 * wave(t, 0.25), 24),
                right=(110 - 75 * wave(t), 18 - 14 * wave(t, 0.25), 24),
                left_leg=(16 * wave(2 * t), 4, 14 + 10 * wave(2 * t, 0.25), 38),
                right_leg=(-16 * wave(2 * t), 4, 14 - 10 * wave(2 * t, 0.25), 38),
            ),
        )

        clip(
            "fly",
            1.8,
            14,
            lambda t: pose(
                root=(34, 0, 0),
                move=(0, 0.05 + 0.035 * wave(t), 0),
                spine=(-8 + 3 * wave(t, 0.1), 0, 0),
                head=(-22, 0, 0),
                left=(-28 + 5 * wave(t, 0.2), 34, 22),
                right=(-28 + 5 * wave(t, 0.2), 34, 22),
                left_leg=(-6 + 4 * wave(t, 0.3), 3, 18, 34),
                right_leg=(22 + 4 * wave(t, 0.4), 3, 62, 34),
            ),
        )

        rise = keyed((0, 0), (0.16, 1), (0.84, 1), (1, 0))
        clip(
            "idle_p",
            2.6,
            26,
            lambda t: pose(  # a friendly wave
                move=(0.02 * rise(t), -0.008, 0),
                spine=(1, 0, -4 * rise(t)),
                head=(-4 * rise(t), 0, 7 * rise(t)),
                right=(4 + 128 * rise(t), 15 + 32 * rise(t), 16 + (38 + 26 * wave(3 * t)) * rise(t)),
                left=(4, 15 + 10 * rise(t), 16 + 30 * rise(t)),
                left_leg=(3, 4, 5, -2),
                right_leg=(3, 4, 5, -2),
            ),
        )

        clip(
            "ride",
            0.8,
            10,
            lambda t: pose(  # sitting on a mount
                move=(0, 0.012 * wave(t), 0),
                spine=(6 + 2 * wave(t, 0.1), 0, 0),
                head=(-4, 0, 0),
                left=(38, 10, 52),
                right=(38, 10, 52),
                left_leg=(66, 34, 74, 4),
                right_leg=(66, 34, 74, 4),
            ),
        )
        return self
