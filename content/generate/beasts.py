"""Four-legged beasts: their skeleton and legs, and the clips of the tables in moves_beasts.txt."""
import os
import re

from modelling import add, circle, length, lerp, mul, quaternion, sub
from motion import RATE, Z, knee, numbers, reach, stand, turned
from rig import Curve, Skeleton, times

COLUMNS = ("move", "root", "back", "neck", "head", "tail", "L front", "R front", "L hind", "R hind")
WIDTHS = dict(zip(COLUMNS, (3, 3, 2, 2, 2, 2, 4, 4, 4, 4)))
DELAYS = {"back": 0.02, "neck": 0.03, "head": 0.05, "tail": 0.08}  # seconds behind the hips

# A paw in parts of the cycle: time, up, forward, pitch; and when each comes down.
GAITS = {
    "run": (
        (0, 0, 24, -6), (0.22, 0, -31, 25), (0.26, 3, -41, 40), (0.42, 24, -22, 70), (0.66, 26, 10, 40), (0.84, 14, 32, 0),
        (0.96, 3, 34, -8),
    ),
    "walk": (
        (0, 0, 26, -6), (0.62, 0, -27, 25), (0.66, 3, -31, 40), (0.78, 11, -6, 40), (0.9, 7, 18, 6), (0.96, 3, 29, -8),
    ),
}  # fmt: skip
DOWN = {
    "run": {"L hind": 0, "R hind": 0.09, "R front": 0.42, "L front": 0.52},
    "walk": {"L hind": 0, "L front": 0.24, "R hind": 0.5, "R front": 0.74},
}


def mirrored(column, value):
    if column == "move":
        return (-value[0], *value[1:])
    return (value[0], *(-v for v in value[1:]))


def read():
    """Clips by name: length, whether it loops, whether legs are turns, and a curve a column."""
    ready, clips, clip = {}, {}, None
    path = os.path.join(os.path.dirname(os.path.abspath(__file__)), "moves_beasts.txt")
    for line in open(path, encoding="utf-8"):
        if not line.startswith("|") or line.startswith("|s|"):
            continue
        cells = [c.strip() for c in line.strip()[1:].rstrip("|").split("|")]
        title = re.match(r"\*\*(\w+)\*\* (\S+) s(.*)", cells[0])
        if title:
            clip = {"seconds": float(title.group(2)), "rules": title.group(3), "keys": {c: [] for c in COLUMNS}}
            clips[title.group(1)] = clip
            continue
        if cells[0] == "*ready*":
            ready = {c: numbers(cell, WIDTHS[c]) for c, cell in zip(COLUMNS, cells[1:])}
            continue
        moment = float(cells[0]) * (clip["seconds"] if "parts" in clip["rules"] else 1)
        for i, column in enumerate(COLUMNS):
            cell, keys = cells[i + 1] if i + 1 < len(cells) else "", clip["keys"][column]
            if cells[1] == "ready":
                keys.append((moment, ready[column]))
            elif cell:
                keys.append((moment, keys[-1][1] if cell == "=" else numbers(cell, WIDTHS[column])))
    for name, clip in clips.items():
        seconds, keys = clip["seconds"], clip["keys"]
        if "mirrored" in clip["rules"]:
            for column in COLUMNS[:6]:
                keys[column] += [(t + seconds / 2, mirrored(column, v)) for t, v in keys[column]]
        for column, down in DOWN.get(name, {}).items():
            further = 4 if name == "run" and "hind" in column else 0
            keys[column] = sorted(
                ((t + down) % 1 * seconds, (up, forward + further, pitch, -4)) for t, up, forward, pitch in GAITS[name]
            )
        period = seconds if "loop" in clip["rules"] else None
        clip["curves"] = {c: Curve(k or [(0.0, (0.0,) * WIDTHS[c])], period) for c, k in keys.items()}
    return clips


class Beast:
    """Four legs. size scales all; measures are for a wolf of 0.8 m at the shoulder."""

    def __init__(
        self,
        model,
        size=1.0,
        leg=0.62,
        back=0.72,
        long_=0.40,
        neck=(0.88, 0.58),
        head=(0.98, 0.68),
        wide=0.12,
        tail=(0.74, -0.56),
    ):
        b = {
            "Bip001": (None, (0, back, -long_)),
            "Bip001 Pelvis": ("Bip001", (0, back, -long_)),
            "Bip001 Spine": ("Bip001 Pelvis", (0, back, -long_ * 0.3)),
            "Bip001 Spine1": ("Bip001 Spine", (0, back, long_ * 0.45)),
            "Bip001 Neck": ("Bip001 Spine1", (0, back + 0.06, long_ * 1.05)),
            "Bip001 Head": ("Bip001 Neck", (0, neck[0], neck[1])),
            "Bip001 Tail": ("Bip001 Pelvis", (0, tail[0], -long_ - 0.10)),
            "Bip001 Tail1": ("Bip001 Tail", (0, tail[0] - 0.04, tail[1] - 0.1)),
        }
        ends = {
            "Bip001 Head": (0, head[0], head[1] + 0.15),
            "Bip001 Tail1": (0, tail[0] - 0.12, tail[1] - 0.36),
            "Bip001 Spine1": (0, back, long_ * 1.05),
        }
        for side, k in (("L", 1), ("R", -1)):
            n = "Bip001 %s " % side
            x = k * wide
            b[n + "UpperArm"] = ("Bip001 Spine1", (x, leg, long_ * 0.85))
            b[n + "Forearm"] = (n + "UpperArm", (x, leg * 0.55, long_ * 0.85 - 0.04))
            b[n + "Hand"] = (n + "Forearm", (x, leg * 0.12, long_ * 0.85 - 0.01))
            b[n + "Thigh"] = ("Bip001 Pelvis", (x, leg * 1.0, -long_ * 0.95))
            b[n + "Calf"] = (n + "Thigh", (x, leg * 0.60, -long_ * 0.95 + 0.07))
            b[n + "Foot"] = (n + "Calf", (x, leg * 0.32, -long_ * 0.95 - 0.09))
            ends[n + "Hand"] = (x, 0.02, long_ * 0.85 + 0.06)
            ends[n + "Foot"] = (x, 0.02, -long_ * 0.95 - 0.02)
        self.size, self.reach = size, leg / 0.62
        self.skeleton = Skeleton(
            model, {n: (p, mul(q, size)) for n, (p, q) in b.items()}, {n: mul(q, size) for n, q in ends.items()}
        )
        self.place = {n: mul(p, 1 / size) for n, p in self.skeleton.place.items()}

    def skin(self, *bones, power=5):
        return self.skeleton.skin(*bones, power=power, soft=0.02 * self.size)

    def legs(self, m, thick, colour, hoof, paw=True):
        """Drawn in the measures of size 1."""
        p = self.place
        for side, k in (("L", 1), ("R", -1)):
            n = "Bip001 %s " % side
            a, b, c = (p[n + v] for v in ("UpperArm", "Forearm", "Hand"))
            with m.using(skin=self.skin(("Bip001 Spine1", 0.4), n + "UpperArm", n + "Forearm", n + "Hand", power=7)):
                m.tube(
                    [add(a, (0, 0.07, 0)), a, lerp(a, b, 0.55), b, lerp(b, c, 0.6), c, (c[0], 0.05, c[2] + 0.015)],
                    [thick * v for v in (0.9, 1.45, 1.15, 0.82, 0.62, 0.66, 0.72)],
                    colour,
                    9,
                    crease=80,
                )
                self.foot(m, c[0], c[2] + 0.03, thick, hoof, paw)
            a, b, c = (p[n + v] for v in ("Thigh", "Calf", "Foot"))
            with m.using(skin=self.skin(("Bip001 Pelvis", 0.4), n + "Thigh", n + "Calf", n + "Foot", power=7)):
                m.tube(
                    [
                        add(a, (0, 0.08, -0.01)),
                        a,
                        lerp(a, b, 0.6),
                        b,
                        lerp(b, c, 0.6),
                        c,
                        (c[0], 0.12, c[2] + 0.035),
                        (c[0], 0.05, c[2] + 0.05),
                    ],
                    [thick * v for v in (1.0, 1.85, 1.6, 1.05, 0.72, 0.62, 0.6, 0.7)],
                    colour,
                    9,
                    crease=80,
                )
                self.foot(m, c[0], c[2] + 0.07, thick, hoof, paw)

    def foot(self, m, x, z, thick, colour, paw):
        if paw:
            m.ball((x, 0.035, z), (thick * 0.98, 0.042, thick * 1.25), colour, 6, 10)
            for i in (-1, 0, 1):
                m.ball(
                    (x + i * thick * 0.52, 0.028, z + thick * (1.05 - 0.16 * abs(i))),
                    (thick * 0.36, 0.03, thick * 0.4),
                    colour,
                    4,
                    7,
                )
        else:
            m.loft(
                [
                    circle(r, r * 1.15, 10, y=y, centre=(x, z - 0.012))
                    for r, y in ((thick * 1.02, 0.0), (thick * 0.78, 0.075))
                ],
                colour,
                50,
            )

    def pose(self, values, turns):
        """A moment of a table as turns of the bones."""
        root = quaternion(*values["root"])
        result = {"Bip001": root, ("Bip001", "move"): mul(values["move"], 0.01 * self.reach * self.size)}
        bend, twist = values["back"]
        for bone, (pitch, yaw) in {
            "Spine": (bend, twist / 2), "Spine1": (bend, twist / 2), "Neck": values["neck"], "Head": values["head"],
            "Tail": values["tail"], "Tail1": values["tail"],
        }.items():  # fmt: skip
            result["Bip001 " + bone] = (pitch, yaw, 0)
        # Where the legs hang.
        bodies = {"Bip001": (add(self.place["Bip001"], mul(values["move"], 0.01 * self.reach)), root)}
        for bone, parent in (("Pelvis", "Bip001"), ("Spine", "Bip001 Pelvis"), ("Spine1", "Bip001 Spine")):
            place, turn = bodies[parent]
            bone = "Bip001 " + bone
            place = add(place, turned(turn, sub(self.place[bone], self.place[parent])))
            bodies[bone] = place, times(turn, quaternion(*result.get(bone, (0, 0, 0))))
        for side, k in (("L", 1), ("R", -1)):
            for which, body, names in (
                ("front", "Bip001 Spine1", ("UpperArm", "Forearm", "Hand")), ("hind", "Bip001 Pelvis", ("Thigh", "Calf", "Foot")),
            ):  # fmt: skip
                bones, paw = ["Bip001 %s %s" % (side, n) for n in names], values["%s %s" % (side, which)]
                if turns:
                    result.update(zip(bones, ((-paw[0], 0, 0), (paw[1], 0, 0), (paw[2], 0, 0))))
                else:
                    self.leg(result, bones, bodies[body], self.place[body], paw, k, 0.05 if which == "front" else 0.09)
        return result

    def leg(self, result, bones, body, rest, paw, k, ahead):
        """The paw turns about the ground before it."""
        hip, joint, ankle = (self.place[n] for n in bones)
        up, forward, pitch, out = paw
        ground = (ankle[0], 0, ankle[2] + ahead)
        foot = quaternion(pitch, 0, 0)
        moved = add(ground, mul((k * out, up, forward), 0.01 * self.reach))
        to = add(moved, turned(foot, sub(ankle, ground)))
        start = add(body[0], turned(body[1], sub(hip, rest)))
        upper, lower = length(sub(joint, hip)), length(sub(ankle, joint))
        to, _ = reach(start, to, upper, lower)
        front = turned(body[1], Z)
        places = (start, knee(start, to, upper, lower, front), to)
        stand(result, dict(zip((n.rsplit(" ", 1)[1] for n in bones), (hip, joint, ankle))), bones, body[1], places, foot, front)

    def clips(self, slow=1.0, flies=False):
        """Those of the tables; slow stretches time."""
        for name, clip in read().items():
            if name == "fly" and not flies:
                continue
            seconds, loop = clip["seconds"], "loop" in clip["rules"]
            late = 3 if name == "idle" else 1 if loop else 0.5

            def moment(t, clip=clip, seconds=seconds, loop=loop, late=late):
                t *= seconds
                behind = late if loop else late * min(1, t / 0.15, (seconds - t) / 0.15)
                values = {c: curve(t - behind * DELAYS.get(c, 0)) for c, curve in clip["curves"].items()}
                return self.pose(values, "turns" in clip["rules"])

            self.skeleton.clip(name, seconds * slow, round(seconds * slow * RATE), moment, loop)
