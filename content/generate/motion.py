"""Turns tables such as moves_people.txt into clips: curves that only stop where they turn back, limbs that follow the hips
a little later, and feet that stand where the table says, by inverse kinematics.

    table_clips(biped)   # adds them to the biped's model
"""
import math
import os
import re

from modelling import add, cross, dot, length, mul, quaternion, sub, unit
from rig import Curve, about, arc, times

X, Y, Z = (1, 0, 0), (0, 1, 0), (0, 0, 1)
BELT = 125  # degrees from upright of what hangs there: it points down and back
RATE = 60  # keys a second: arms turn up to 35 degrees in one
COLUMNS = ("move", "root", "pelvis", "chest", "head", "R arm", "L arm", "R leg", "L leg")
WIDTHS = dict(zip(COLUMNS, (3, 3, 3, 3, 3, 6, 6, 5, 5)))

# The right foot of a gait in parts of its cycle: time, up, forward, heel. The left one comes half a cycle later.
GAITS = {
    "walk": (
        (0, 0, 22, -20), (0.14, 0, 6, 0), (0.41, 0, -23, 12), (0.58, 0, -43, 50), (0.62, 4, -47, 60), (0.73, 8, -16, 40),
        (0.86, 6, 14, 4), (0.96, 3, 26, -20),
    ),
    "run": (
        (0, 0, 29, -12), (0.06, 0, 13, 0), (0.17, 0, -15, 20), (0.25, 0, -34, 56), (0.29, 4, -44, 66), (0.42, 20, -46, 84),
        (0.57, 27, -20, 72), (0.72, 20, 16, 26), (0.86, 12, 38, -6), (0.96, 3, 39, -12),
    ),
    "stomp": (
        (0, 0, 30, -12), (0.06, 0, 24.4, 0), (0.46, 0, -12.8, 4), (0.58, 0, -24, 32), (0.66, 4, -25, 42), (0.78, 14, 0, 18),
        (0.9, 13, 28, -10), (0.97, 5, 32, -14),
    ),
}  # fmt: skip
# Names in the game, what the clips call on their way, and how much later the limbs follow.
NAMES = {
    "fight idle": "fight_idle", "fight run": "fight_run", "run start": "run_start", "run stop": "run_stop", "put away": "sheathe",
    "put away back": "sheathe_back",
    "blow 1": "skill1", "blow 2": "skill2", "blow 3": "skill3", "spell": "skill4", "hit, front": "hit",
    "hit, back": "hit_back", "in the air": "air", "landing": "land", "get up": "getup", "greeting": "idle_p",
    "hover": "fly_idle", "fly forward": "fly",
}  # fmt: skip
EVENTS = {
    "walk": ((0, "PlayFootsteps", "right"), (0.4, "PlayFootsteps", "left")),
    "run": ((0, "PlayFootsteps", "right"), (0.28, "PlayFootsteps", "left")),
    "fight_run": ((0, "PlayFootsteps", "right"), (0.28, "PlayFootsteps", "left")),
    "land": ((0, "PlayFootsteps", "right"), (0.02, "PlayFootsteps", "left")),
    "draw": ((0.28, "EquipWeapon", 0), (0.28, "EquipWeapon", 1)),
    "draw_back": ((0.28, "EquipWeapon", 0), (0.28, "EquipWeapon", 1)),
    "mount": ((0.9, "OnStartMountAnimEnd", ""),),
    "dismount": ((0.78, "OnStopMountAnimEnd", ""),),
    "sheathe": ((0.68, "WithdrawWeapon", 0), (0.68, "WithdrawWeapon", 1)),
    "sheathe_back": ((0.68, "WithdrawWeapon", 0), (0.68, "WithdrawWeapon", 1)),
}
CALM = ("idle", "fight_idle", "fly_idle", "fly", "swim")
QUICK = ("run_start", "run_stop", "skill1", "skill2", "skill3", "attack1", "attack2", "hit", "hit_back", "jump", "land", "fall",
         "die")  # fmt: skip


class Clip:
    def __init__(self, name, seconds, loop, legs):
        self.name, self.seconds, self.loop, self.legs = name, seconds, loop, legs
        self.keys = {c: [] for c in COLUMNS}
        self.curves = {}

    def at(self, t):
        """All columns, each with its delay."""
        late = 0 if self.name == "ride" else 3 if self.name in CALM else 0.5 if self.name in QUICK else 1
        if not self.loop:
            late *= min(1, t / 0.15, (self.seconds - t) / 0.15)

        def of(column, delay=0.0):
            return self.curves[column](t - delay * late)

        values = {c: of(c) for c in ("move", "root", "pelvis", "R leg", "L leg")}
        values["chest"], values["head"] = of("chest", 0.02), of("head", 0.05)
        for side in "RL":
            upper, elbow, hand = (of(side + " arm", d) for d in (0.03, 0.055, 0.08))
            values[side + " arm"] = (upper[0], upper[1], elbow[2], hand[3], upper[4], hand[5])
        return values


def numbers(cell, width):
    values = [float(v) for v in cell.split()]
    return tuple(values + [0.0] * (width - len(values)))


def mirrored(column, value):
    if column == "move":
        return (-value[0], value[1], value[2])
    if column in ("root", "pelvis", "chest", "head"):
        return (value[0], -value[1], -value[2])
    return value


def other(column):
    return {"R": "L", "L": "R"}.get(column[0], column[0]) + column[1:] if column[1] == " " else column


def read(path):
    """Poses by name, and clips with their keys."""
    poses, clips, clip, extra = {}, {}, None, {}
    for line in open(path, encoding="utf-8"):
        if not line.startswith("|") or line.startswith("|s|"):
            continue
        cells = [c.strip() for c in line.strip()[1:].rstrip("|").split("|")]
        title = re.match(r"\*\*(.+?)\*\* (\S+) s(.*)", cells[0])
        if title:
            words = title.group(1)
            name = NAMES.get(words, words.replace(" ", "_"))
            clip = Clip(name, float(title.group(2)), "loop" in title.group(3), "*legs*" in cells)
            gait = re.search(r"gait (\w+)", title.group(3))
            extra = {"mirrored": "mirrored" in title.group(3), "gait": gait.group(1) if gait else name}
            back = re.search(r"foot back (\S+)", title.group(3))
            extra["foot back"] = float(back.group(1)) if back else None
            clips[name], clip.extra = clip, extra
            continue
        pose = re.match(r"\*(\w+)\*", cells[0])
        moments = [0.0] if pose else [float(t) for t in cells[0].split(",")]
        values = {}
        if len(cells) > 1 and re.match(r"[a-z]", cells[1]):
            words = cells[1].split()
            if words[0] in poses:
                values = dict(poses[words[0]])
            else:
                source = clips[words[0]]
                finish(source)
                values = {c: source.curves[c](float(words[1])) for c in COLUMNS}
        else:
            spread = []  # the hips' cell holds way and turn
            hips = (cells[1] if len(cells) > 1 else "").split("@")
            spread += [hips[0].strip(), hips[1].strip() if len(hips) > 1 else ("0" if hips[0].strip(" =") else hips[0].strip())]
            spread += cells[2:]
            for column, cell in zip(COLUMNS, spread):
                width = 4 if clip and clip.legs and column.endswith("leg") and not pose else WIDTHS[column]
                if cell == "=":
                    values[column] = clip.keys[column][-1][1]
                elif cell == "~":
                    values[column] = values.get("R" + column[1:]) or clip.keys["R" + column[1:]][-1][1]
                elif cell:
                    values[column] = numbers(cell, width)
        if pose:
            poses[pose.group(1)] = values
            continue
        for t in moments:
            for column, value in values.items():
                clip.keys[column].append((t, value))
    for clip in clips.values():
        finish(clip, poses)
    return poses, clips


def finish(clip, poses=None):
    if clip.curves:
        return
    half = clip.seconds / 2
    gait = GAITS.get(clip.extra["gait"])
    if gait:
        for side, phase in (("R", 0), ("L", 0.5)):
            out = -3 if clip.name == "walk" else -4
            keys = [((t + phase) % 1 * clip.seconds, (out, up, go, heel, 6)) for t, up, go, heel in gait]
            clip.keys[side + " leg"] = sorted(keys)
    if clip.extra["mirrored"]:
        first = {c: list(k) for c, k in clip.keys.items()}
        for column, keys in first.items():
            if gait and column.endswith("leg"):
                continue
            clip.keys[other(column)] += [(t + half, mirrored(column, v)) for t, v in keys]
    start = clip.extra["foot back"]
    if start and poses:
        keys = clip.keys["L leg"]
        before = [k for k in keys if k[0] <= start]
        after = [k for k in keys if k[0] >= start + 0.28]
        from_, to = before[-1][1], poses["guard"]["L leg"]
        middle = tuple((a + b) / 2 for a, b in zip(from_, to))
        clip.keys["L leg"] = before + [
            (start, from_),
            (start + 0.14, (middle[0], middle[1] + 4, *middle[2:])),
            (start + 0.28, to),
        ] + after  # fmt: skip
    for column, keys in clip.keys.items():
        keys = sorted(keys, key=lambda k: k[0]) or [(0.0, (0.0,) * WIDTHS[column])]
        clip.curves[column] = Curve(keys, clip.seconds if clip.loop else None)


# ---- limbs ----


def turned(q, v):
    x, y, z, w = q
    t = mul(cross((x, y, z), v), 2)
    return add(add(v, mul(t, w)), cross((x, y, z), t))


def inverse(q):
    return (-q[0], -q[1], -q[2], q[3])


def frame(direction, ahead):
    """The turn that brings -y to a direction and +z as near as it can to another."""
    y = mul(unit(direction), -1)
    x = unit(cross(y, ahead))
    z = cross(x, y)
    m = ((x[0], y[0], z[0]), (x[1], y[1], z[1]), (x[2], y[2], z[2]))
    w = math.sqrt(max(0.0, 1 + m[0][0] + m[1][1] + m[2][2])) / 2
    if w > 1e-3:
        return ((m[2][1] - m[1][2]) / (4 * w), (m[0][2] - m[2][0]) / (4 * w), (m[1][0] - m[0][1]) / (4 * w), w)
    i = max(range(3), key=lambda k: m[k][k])
    j, k = (i + 1) % 3, (i + 2) % 3
    s = math.sqrt(max(1e-9, 1 + m[i][i] - m[j][j] - m[k][k])) * 2
    q = [0.0, 0.0, 0.0, (m[k][j] - m[j][k]) / s]
    q[i], q[j], q[k] = s / 4, (m[j][i] + m[i][j]) / s, (m[k][i] + m[i][k]) / s
    return tuple(q)


def reach(hip, ankle, a, b):
    """Where the ankle may be: a leg that is nearly stretched eases into its full length."""
    way = sub(ankle, hip)
    far, full = length(way), a + b
    soft = 0.97 * full
    if far > soft:
        far = full - (full - soft) * math.exp(-(far - soft) / (full - soft))
        way = mul(unit(way), far)
    return add(hip, way), far


def knee(hip, ankle, a, b, ahead):
    way = sub(ankle, hip)
    far = max(length(way), abs(a - b) + 1e-4)
    axis = unit(way)
    along = (a * a + far * far - b * b) / (2 * far)
    out = math.sqrt(max(0.0, a * a - along * along))
    side = unit(sub(ahead, mul(axis, dot(ahead, axis))))
    return add(add(hip, mul(axis, along)), mul(side, out))


def leg(biped, result, side, values, pelvis_place, pelvis_turn):
    """Thigh, calf, foot and toes for a foot that stands or flies where the table says."""
    k, name, size = (1 if side == "L" else -1), "Bip001 %s " % side, biped.size
    rest = {n: biped.place[name + n] for n in ("Thigh", "Calf", "Foot", "Toe0")}
    out, up, forward, heel, toes = values
    bend = min(max(heel, 0.0), 60.0) * max(0.0, 1 - up / 6)  # toes stay on the ground while the heel lifts
    # How high the ball is when the sole's lowest point is `up` over the ground.
    tip, back = 0.075 * size, 0.17 * size
    lift = max(0.0, math.sin(math.radians(heel - bend)) * tip, -math.sin(math.radians(heel)) * back)
    ball = add(rest["Toe0"], (k * out * 0.01 * size, up * 0.01 * size + lift, forward * 0.01 * size))
    foot = quaternion(heel, k * toes, 0)
    ankle = add(ball, turned(foot, sub(rest["Foot"], rest["Toe0"])))
    hip = add(pelvis_place, turned(pelvis_turn, sub(rest["Thigh"], biped.place["Bip001 Pelvis"])))
    a, b = length(sub(rest["Calf"], rest["Thigh"])), length(sub(rest["Foot"], rest["Calf"]))
    ankle, _ = reach(hip, ankle, a, b)
    ahead = turned(pelvis_turn, unit((k * math.sin(math.radians(toes * 0.6)), 0, 1)))
    joint = knee(hip, ankle, a, b, ahead)

    stand(result, rest, [name + n for n in ("Thigh", "Calf", "Foot")], pelvis_turn, (hip, joint, ankle), foot, ahead)
    result[name + "Toe0"] = quaternion(-bend, 0, 0)


def stand(result, rest, names, body, places, foot, ahead):
    """Turns of three bones so that they lie between their places, the last one turned like `foot`."""

    def aim(i):
        start, end = (rest[n.rsplit(" ", 1)[1]] for n in names[i : i + 2])
        return times(frame(sub(places[i + 1], places[i]), ahead), inverse(frame(sub(end, start), Z)))

    upper, lower = aim(0), aim(1)
    result[names[0]] = times(inverse(body), upper)
    result[names[1]] = times(inverse(upper), lower)
    result[names[2]] = times(inverse(lower), foot)


def arm(biped, result, side, values):
    k, name, rest = (1 if side == "L" else -1), "Bip001 %s " % side, biped.arm[side]
    swing, spread, elbow, turn, inward, wrist = values
    shrug = k * 0.25 * max(0.0, swing - 60, spread - 60)
    result[name + "Clavicle"] = about(Z, shrug)
    result[name + "UpperArm"] = times(
        about(X, -swing), times(about(Z, k * spread), times(about(Y, -k * inward), arc(rest, (0, -1, 0))))
    )
    result[name + "Forearm"] = about(cross(rest, Z), elbow)
    result[name + "Hand"] = times(about(rest, k * turn), about(cross(rest, Z), -wrist))


def pose(biped, values, legs, lies=False):
    """A table's row as turns of the bones. Beside who lies down, what hangs at the belt lies down, too."""
    root, pelvis = quaternion(*values["root"]), quaternion(*values["pelvis"])
    result = {
        "Bip001": root,
        ("Bip001", "move"): mul(values["move"], 0.01 * biped.size),
        "Bip001 Pelvis": pelvis,
        "Bip001 Spine": mul(values["chest"], 0.5),
        "Bip001 Spine1": mul(values["chest"], 0.5),
        "Bip001 Neck": mul(values["head"], 0.35),
        "Bip001 Head": mul(values["head"], 0.65),
    }
    place = add(biped.place["Bip001"], result["Bip001", "move"])
    if lies:  # its end stays over the ground
        steep = min(BELT, 90 + math.degrees(math.asin(min(1, max(0, place[1] / biped.size - 0.05) / 0.65))))
        result["HP_waist_left"] = result["HP_waist_right"] = about(X, -steep - values["root"][0])
    for side, k in (("L", 1), ("R", -1)):
        arm(biped, result, side, values[side + " arm"])
        if legs:
            name, (swing, spread, fold, foot) = "Bip001 %s " % side, values[side + " leg"][:4]
            result[name + "Thigh"], result[name + "Calf"] = (-swing, 0, k * spread), (fold, 0, 0)
            result[name + "Foot"], result[name + "Toe0"] = (foot, 0, 0), (0, 0, 0)
        else:
            leg(biped, result, side, values[side + " leg"], place, times(root, pelvis))
    return result


def table_clips(biped, tables="people", names=None):
    """Adds the clips of moves_TABLES.txt to the biped's model: all, or those of these names."""
    _, clips = read(os.path.join(os.path.dirname(os.path.abspath(__file__)), "moves_%s.txt" % tables))
    for clip in clips.values():
        if names and clip.name not in names:
            continue
        count = max(2, round(clip.seconds * RATE))
        lies = tables == "people" and any(abs(turn[0]) > 60 for _, turn in clip.keys["root"])
        events = [
            {"time": t, "function": f, **({"text": v} if isinstance(v, str) else {"number": v})}
            for t, f, v in EVENTS.get(clip.name, ())
        ]
        biped.skeleton.clip(
            clip.name,
            clip.seconds,
            count,
            lambda t, clip=clip, lies=lies: pose(biped, clip.at(t * clip.seconds), clip.legs, lies),
            clip.loop,
            events,
        )
