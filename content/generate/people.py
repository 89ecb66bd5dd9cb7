"""The player's figure: one skeleton with its hang points and clips, two outfits in parts."""
import math
import os
import random

import palette as P
from modelling import MATERIALS, Material, Model, add, circle, length, lerp, mul, smooth, sub, unit, vary
from motion import BELT, table_clips
from rig import Biped

PARTS = ("trunk", "head", "hand", "leg", "foot")
HEAD = (0, 1.365, 0.005)
LOW = -0.03  # how far the head sits below its drawing
# What swings on its own: the bone that carries it, and the way from its root to its tip.
CHAINS = {"Scarf": ("Bip001 Spine1", [(0.06, 1.06, -0.12), (0.09, 0.97, -0.185), (0.085, 0.86, -0.2), (0.07, 0.74, -0.2)])}
for _side, _k in (("L", 1), ("R", -1)):
    CHAINS["Lock" + _side] = (
        "Bip001 Head",
        [(_k * x, y, z) for x, y, z in ((0.18, 1.42, 0.09), (0.24, 1.29, 0.115), (0.215, 1.17, 0.105), (0.19, 1.06, 0.1))],
    )
    CHAINS["Cape" + _side] = (
        "Bip001 Spine1",
        [(_k * x, y, z) for x, y, z in ((0.1, 1.05, -0.12), (0.13, 0.88, -0.19), (0.15, 0.7, -0.215), (0.165, 0.52, -0.235), (0.18, 0.35, -0.25))],
    )


def hang_points(model, biped):
    def put(name, parent, x, y, z, **more):
        model.node(name, parent, sub((x, y, z), model.world[parent]), **more)

    for name, x, y, z in (
        ("HP_head1", 0, 1.82, 0),
        ("HP_team_info", 0, 1.95, 0),
        ("HP_camera_target", 0, 1.25, 0),
        ("HP_reborn", 0, 0, 0),
        ("HP_project_shadow", 0, 0, 0),
        ("HP_skill", 0, 0.9, 0.6),
    ):
        model.node(name, None, (x, y, z))
    put("HP_head_hit", "Bip001 Head", 0, 1.38, 0.12)
    put("HP_body_hit", "Bip001 Spine1", 0, 0.95, 0.12)
    put("HP_back", "Bip001 Spine1", 0, 0.98, -0.15)
    # Across the back, its grip over the right shoulder; the tip leans away, over a cape.
    a, b = math.radians(-150) / 2, math.radians(8) / 2
    across = (math.sin(b) * math.cos(a), -math.sin(b) * math.sin(a), math.cos(b) * math.sin(a), math.cos(b) * math.cos(a))
    put("HP_back_weapon", "Bip001 Spine1", -0.16, 1.20, -0.2, rotation=across)
    put("HP_mount_sit", "Bip001 Pelvis", 0, 0.60, 0)
    put("HP_special_mountpoint", "Bip001 Spine1", 0, 0.95, 0)
    put("HP_special_1", "HP_special_mountpoint", 0.35, 1.35, -0.15)
    put("HP_special_2", "HP_special_mountpoint", -0.35, 1.35, -0.15)
    for side, word, k in (("L", "left", 1), ("R", "right", -1)):
        hand = "Bip001 %s Hand" % side
        # an item's grip is its origin and it points along +y: out of the fist, forwards
        p = add(model.world[hand], mul(biped.arm[side], 0.07))
        put("HP_hand_%s_item1" % word, hand, p[0], p[1], p[2] + 0.012, rotation=(math.sqrt(0.5), 0, 0, math.sqrt(0.5)))
        a = math.radians(BELT) / 2
        put("HP_waist_%s" % word, "Bip001 Pelvis", k * 0.19, 0.74, 0.06, rotation=(-math.sin(a), 0, 0, math.cos(a)))
    for name, parents, y in (
        ("body", ("Bip001 Spine", "Bip001 Spine1"), (0.8, 0.95)),
        ("head", ("Bip001 Head", "Bip001 Head"), (1.2, 1.5)),
        ("arm", ("Bip001 L Forearm", "Bip001 R Forearm"), None),
        ("leg", ("Bip001 L Calf", "Bip001 R Calf"), None),
        ("foot", ("Bip001 L Foot", "Bip001 R Foot"), None),
    ):
        for i in (0, 1):
            place = (0, y[i], 0) if y else model.world[parents[i]]
            put("HP_Effect_%s_%d" % (name, i), parents[i], *place)


def skull(direction):
    """The head's surface in a direction from its middle."""
    x, y, z = unit(direction)
    r = 0.215
    wide = 1.0 - 0.10 * smooth((-y - 0.1) / 0.9) + 0.05 * smooth(1 - abs(y + 0.25) * 2.2)
    deep = 0.96 + 0.03 * smooth(-z)
    chin = 0.03 * smooth((-y - 0.35) / 0.6) * max(0, z)
    return (HEAD[0] + x * r * wide, HEAD[1] + y * r * 0.98 - chin * 0.3, HEAD[2] + z * r * deep + chin)


def patch(mesh, yaw, pitch, rx, ry, lift, colour, count=14, top=1.0, dx=0.0, dy=0.0):
    """A flat oval lying on the face. Angles in degrees seen from the head's middle; top below 1 cuts it like a lid."""

    def at(u, v):
        a, b = math.radians(yaw + u), math.radians(pitch + v)
        p = skull((math.sin(a) * math.cos(b), math.sin(b), math.cos(a) * math.cos(b)))
        return add(HEAD, mul(sub(p, HEAD), 1 + lift))

    ring = []
    for i in range(count):
        a = 2 * math.pi * i / count
        ring.append(at(dx + rx * math.cos(a), dy + min(ry * math.sin(a), ry * top)))
    mesh.shell([at(dx, dy)] + ring, [[0, i + 1, (i + 1) % count + 1] for i in range(count)], colour, 90)


def iris_of(mesh, colour, glint=None):
    """Both irises with pupil and glints, as a mesh of their own: eyes that move slide them over the white, where there is
    room for 4 degrees."""
    for k in (-1, 1):
        yaw = 22 * k - 0.6 * k
        with mesh.using(tag="iris%d" % k):
            patch(mesh, yaw, -7.2, 6.9, 9.6, 0.024, colour)
            patch(mesh, yaw, -8.2, 4.7, 5.9, 0.028, P.mix(colour, P.INK, 0.75), dy=2)
            patch(mesh, yaw, -13.2, 4.4, 2.5, 0.030, P.mix(colour, (1, 1, 1), 0.45), 10)
            with mesh.using(material=glint):
                patch(mesh, yaw + 2.6 * (k > 0) + 0.5 * (k < 0), -1.9, 2.6, 2.9, 0.034, (1, 1, 1), 8)


LID_TOP, LID_THIN = 8.5, 0.07


def lid(mesh, yaw, count=14):
    """An eyelid, rolled up to a line over the eye; the morph "blink" lets it down."""
    ring = [(12.4 * math.cos(a), 15.0 * math.sin(a)) for a in [2 * math.pi * i / count for i in range(count)]]
    points = [at_angles(yaw + u, LID_TOP + (v - 7 - LID_TOP) * LID_THIN, 0.05) for u, v in [(0, 0)] + ring]
    with mesh.using(tag="lid"):
        mesh.shell(points, [[0, i + 1, (i + 1) % count + 1] for i in range(count)], P.mix(P.SKIN, P.SKIN_SHADE, 0.35), 90)


def at_angles(yaw, pitch, lift):
    a, b = math.radians(yaw), math.radians(pitch)
    p = skull((math.sin(a) * math.cos(b), math.sin(b), math.cos(a) * math.cos(b)))
    return add(HEAD, mul(sub(p, HEAD), 1 + lift))


def morphs():
    """What the player can change in a face, and how it smiles and blinks: name -> way of a point."""
    middle = add(HEAD, (0, LOW, 0))

    def angles(p):
        x, y, z = unit(sub(p, middle))
        return math.degrees(math.atan2(x, z)), math.degrees(math.asin(max(-1, min(1, y))))

    def slid(p, yaw, pitch):
        """The same point elsewhere on the skull."""
        u, v = angles(p)
        lift = length(sub(p, middle)) / length(sub(at_angles(u, v, 0), HEAD)) - 1
        return sub(add(at_angles(yaw, pitch, lift), (0, LOW, 0)), p)

    def on(tag, way):
        return lambda p, t: way(p) if t == tag else (0.0, 0.0, 0.0)

    def blink(p):
        u, v = angles(p)
        return slid(p, u, LID_TOP + (v - LID_TOP) / LID_THIN)

    def smile(p):
        u, v = angles(p)
        return slid(p, u * 1.25, v + 5.5 * min(1.0, abs(u) / 6) ** 1.5 - 1.5)

    def cheeks(p, t):
        u, v = angles(p)
        return (0.16 * (p[0] - middle[0]) * math.exp(-(((v + 28) / 22) ** 2)), 0.0, 0.0) if p[2] > -0.12 else (0.0, 0.0, 0.0)

    def chin(p, t):
        u, v = angles(p)
        k = smooth((-v - 34) / 30) * smooth((p[2] + 0.05) / 0.1)
        return (0.0, -0.022 * k, 0.014 * k)

    def eyes(p):
        u, v = angles(p)
        centre = 22 if u > 0 else -22
        return slid(p, centre + (u - centre) * 1.1, -7 + (v + 7) * 1.16)

    return {
        "blink": on("lid", blink),
        "smile": on("mouth", smile),
        "cheeks": cheeks,
        "chin": chin,
        "nose": on("nose", lambda p: mul(sub(p, add(skull((0, -0.30, 1)), (0, LOW, 0))), 0.8)),
        "brows": on("brow", lambda p: slid(p, angles(p)[0], angles(p)[1] + 6)),
        "eyes": on("eye", eyes),
    }


def face(mesh, brow, lashes=False):
    for k in (-1, 1):
        yaw = 22 * k
        with mesh.using(tag="eye"):
            patch(mesh, yaw, -7, 10.6, 14.2, 0.012, P.mix(P.INK, P.TIMBER, 0.3), dy=0.8)
            patch(mesh, yaw, -7, 9.7, 12.7, 0.017, (1.0, 0.98, 0.95))
        lid(mesh, yaw)
        if lashes:
            patch(mesh, yaw + 10.0 * k, -0.5, 3.4, 1.5, 0.02, P.INK, 8)
        with mesh.using(tag="brow"):
            for i in range(4):
                patch(
                    mesh,
                    yaw + (i - 1.5) * 3.4 * k,
                    13.5 - 0.9 * abs(i - 1.2),
                    3.0,
                    1.7 - 0.2 * i,
                    0.02 + 0.001 * i,
                    brow,
                    8,
                )
        patch(mesh, yaw * 1.6, -25, 6.5, 3.8, 0.008, P.mix(P.SKIN, P.CORAL, 0.26), 12)  # rosy cheeks
    with mesh.using(tag="mouth"):
        for i in range(5):
            u = (i - 2) * 2.5
            patch(
                mesh,
                u,
                -33.5 + 0.28 * (i - 2) ** 2,
                1.9,
                1.15 - 0.18 * abs(i - 2),
                0.012 + 0.0005 * i,
                P.mix(P.WINE, P.CORAL, 0.25),
                8,
            )
    with mesh.at(*skull((0, -0.30, 1))), mesh.using(tag="nose"):
        mesh.ball((0, 0, 0.0), (0.017, 0.014, 0.018), P.mix(P.SKIN, P.CORAL, 0.16), 5, 8)
    mesh.morphs = morphs()


def head_base(m):
    def shape(p):
        q = skull(p)
        return tuple((a - b) for a, b in zip(q, HEAD))

    m.ball(HEAD, 1.0, lambda p, f: P.mix(P.SKIN, P.SKIN_SHADE, 0.5 * smooth((1.26 - p[1]) / 0.14)), 14, 20, shape=shape)
    m.tube([(0, 1.06, -0.01), (0, 1.20, -0.005)], [0.062, 0.058], P.SKIN_SHADE, 10)
    for k in (-1, 1):
        m.ball((k * 0.212, 1.335, -0.005), (0.022, 0.042, 0.032), P.mix(P.SKIN, P.CORAL, 0.15), 6, 8)


def lock(m, start, bend, end, width, colour, flat=0.45, count=7):
    """A strand of hair: thick in the middle, pointed at its end."""
    path = []
    for i in range(6):
        t = i / 5
        path.append(add(add(mul(start, (1 - t) ** 2), mul(bend, 2 * t * (1 - t))), mul(end, t * t)))
    m.tube(path, [width * v for v in (0.55, 0.95, 1.0, 0.82, 0.5, 0.04)], colour, count, flat=flat, crease=75)


def cap(m, colour, low, lift=1.07, front=0.42, rows=9, count=20):
    """Hair close to the skull, open for the face. low is its lower edge at the back, from -1 to 1."""
    rings = []
    for i in range(rows + 1):
        ring = []
        for j in range(count):
            a = 2 * math.pi * j / count
            ahead = max(0.0, math.sin(a) - 0.22) / 0.78
            bottom = low + (front - low) * smooth(ahead * 1.9)
            y = bottom + (0.9999 - bottom) * (i / rows) ** 0.75
            r = math.sqrt(max(0.0, 1 - y * y))
            p = skull((r * math.cos(a), y, r * math.sin(a)))
            ring.append(
                add(HEAD, mul(sub(p, HEAD), lift + 0.05 * smooth(i / 3) + 0.012 * math.sin(a * 7) * (1 - i / rows)))
            )
        rings.append(ring)
    m.loft(rings, colour, 80, (False, False))


def shine(colour, light):
    return lambda p, f: P.mix(colour, light, 0.65 * smooth(1 - abs(p[1] - 1.50) / 0.09) + 0.1)


def mitten(m, biped, side, glove, cuff, trim):
    """Forearm and hand, slightly closed round whatever is held."""
    k = 1 if side == "L" else -1
    d = biped.arm[side]
    elbow, wrist = biped.place["Bip001 %s Forearm" % side], biped.place["Bip001 %s Hand" % side]
    inward = unit((d[1], -abs(d[0]), 0)) if k > 0 else unit((-d[1], -abs(d[0]), 0))
    skin = biped.skeleton.skin(
        "Bip001 %s UpperArm" % side, "Bip001 %s Forearm" % side, "Bip001 %s Hand" % side, power=7
    )
    with m.using(skin=skin):
        m.tube([lerp(elbow, wrist, t) for t in (-0.08, 0.3, 0.7, 0.98)], [0.047, 0.048, 0.043, 0.04], cuff[0], 10)
        m.tube([lerp(elbow, wrist, t) for t in (0.45, 0.5, 0.92, 1.0)], [0.05, 0.062, 0.050, 0.043], cuff[1], 10)
        m.tube([lerp(elbow, wrist, t) for t in (0.46, 0.52, 0.58)], [0.060, 0.066, 0.062], trim, 10)
    with m.using(skin=biped.skeleton.skin("Bip001 %s Hand" % side)):
        palm = add(wrist, mul(d, 0.052))
        m.tube(
            [add(wrist, mul(d, t)) for t in (-0.005, 0.02, 0.05, 0.08, 0.095)],
            [0.034, 0.047, 0.053, 0.046, 0.02],
            glove,
            10,
            flat=0.72,
        )
        for i in range(4):
            z = 0.036 - 0.024 * i
            a = add(palm, add(mul(d, 0.03), (0, 0, z)))
            b = add(a, add(mul(d, 0.035 - 0.004 * abs(i - 1.3)), mul(inward, 0.002)))
            c = add(b, add(mul(d, 0.012), mul(inward, 0.024)))
            m.tube([a, b, c], [0.0165, 0.0165, 0.012], glove, 6)
        a = add(palm, add(mul(d, -0.022), (0, 0, 0.034)))
        m.tube(
            [
                a,
                add(a, add(mul(d, 0.026), (0, 0, 0.026))),
                add(a, add(mul(d, 0.05), add(mul(inward, 0.014), (0, 0, 0.026)))),
            ],
            [0.017, 0.018, 0.012],
            glove,
            6,
        )


def boots(m, biped, colour, sole, trim, high=0.25):
    for side, k in (("L", 1), ("R", -1)):
        foot = biped.place["Bip001 %s Foot" % side]
        x = foot[0] + 0.008 * k
        with m.using(
            skin=biped.skeleton.skin("Bip001 %s Calf" % side, "Bip001 %s Foot" % side, "Bip001 %s Toe0" % side, power=6)
        ):
            m.loft(
                [
                    circle(0.060, 0.060, 12, y=y, centre=(x, z), power=0.95)
                    if r is None
                    else circle(r, r * d, 12, y=y, centre=(x, z))
                    for y, r, d, z in (
                        (0.07, 0.060, 1.2, 0.0),
                        (0.12, 0.058, 1.05, -0.008),
                        (0.18, 0.063, 1.0, -0.006),
                        (high, 0.074, 1.0, 0.0),
                    )
                ],
                colour,
                70,
                (False, True),
            )
            m.loft(
                [
                    circle(0.079, 0.079, 12, y=high - 0.045, centre=(x, 0)),
                    circle(0.085, 0.085, 12, y=high - 0.03, centre=(x, 0)),
                    circle(0.085, 0.085, 12, y=high + 0.012, centre=(x, 0)),
                    circle(0.07, 0.07, 12, y=high + 0.018, centre=(x, 0)),
                ],
                trim,
                50,
            )
            # the shoe, heel to toe
            for y0, parts, c in (
                (
                    0.022,
                    ((0.022, 0.066, 0.132), (0.05, 0.070, 0.135), (0.082, 0.063, 0.115), (0.108, 0.045, 0.07)),
                    colour,
                ),
            ):
                m.loft(
                    [
                        circle(rx, rz, 14, y=y, centre=(x, 0.045 - 0.12 * (y - 0.022)), power=0.85)
                        for y, rx, rz in parts
                    ],
                    c,
                    75,
                )
            m.loft(
                [
                    circle(rx, rz, 14, y=y, centre=(x, 0.045), power=0.85)
                    for y, rx, rz in ((0.0, 0.068, 0.134), (0.024, 0.073, 0.139), (0.03, 0.069, 0.134))
                ],
                sole,
                50,
            )
            m.tube(
                [
                    (x + 0.066 * math.cos(a), 0.118, -0.006 + 0.068 * math.sin(a))
                    for a in [2 * math.pi * i / 10 for i in range(11)]
                ],
                0.010,
                trim,
                5,
            )


def trousers(m, biped, colour, patch_colour):
    for side, k in (("L", 1), ("R", -1)):
        x = biped.place["Bip001 %s Thigh" % side][0]
        with m.using(
            skin=biped.skeleton.skin(("Bip001 Pelvis", 0.5), "Bip001 %s Thigh" % side, "Bip001 %s Calf" % side, power=6)
        ):
            m.loft(
                [
                    circle(rx, rz, 12, y=y, centre=(x + k * dx, z))
                    for y, rx, rz, z, dx in (
                        (0.2, 0.062, 0.062, 0, 0.004),
                        (0.28, 0.074, 0.076, 0, 0.004),
                        (0.36, 0.075, 0.078, 0.004, 0.002),
                        (0.42, 0.077, 0.08, 0.004, 0),
                        (0.52, 0.080, 0.088, 0, -0.004),
                        (0.60, 0.072, 0.088, -0.004, -0.014),
                        (0.67, 0.05, 0.07, -0.004, -0.02),
                    )
                ],
                colour,
                80,
            )
            m.ball((x, 0.375, 0.066), (0.045, 0.05, 0.022), patch_colour, 6, 8)
    with m.using(skin=biped.skeleton.skin("Bip001 Pelvis")):
        m.loft(
            [
                circle(rx, rz, 14, y=y, centre=(0, -0.003))
                for y, rx, rz in ((0.57, 0.05, 0.06), (0.61, 0.12, 0.09), (0.68, 0.138, 0.100), (0.75, 0.130, 0.095))
            ],
            colour,
            80,
        )


def sleeves(m, biped, colour, trim, puff=1.0):
    for side in "LR":
        a, b = biped.place["Bip001 %s UpperArm" % side], biped.place["Bip001 %s Forearm" % side]
        with m.using(
            skin=biped.skeleton.skin(
                ("Bip001 Spine1", 0.5), "Bip001 %s UpperArm" % side, ("Bip001 %s Forearm" % side, 0.7), power=5
            )
        ):
            m.tube(
                [lerp(a, b, t) for t in (-0.30, -0.2, 0.0, 0.3, 0.62, 0.95, 1.06)],
                [0.02, 0.050, 0.067, 0.066 * puff, 0.064 * puff, 0.062 * puff, 0.045],
                colour,
                12,
                crease=80,
            )
            m.tube(
                [lerp(a, b, t) for t in (0.9, 0.95, 1.03, 1.08)], [0.055, 0.066 * puff, 0.066 * puff, 0.05], trim, 12
            )


def torso(m, biped, rings, colour, low):
    """low is how far the cloth hangs over the legs; it swings with them."""
    s = biped.skeleton
    upper = s.skin("Bip001 Pelvis", "Bip001 Spine", "Bip001 Spine1", power=4)

    def skin(p):
        bones = dict(upper(p))
        t = 0.85 * smooth(1.3 * (0.70 - p[1]) / (0.70 - low)) if p[1] < 0.70 else 0
        if t:
            left = smooth(p[0] / 0.15 + 0.5)
            bones = {b: w * (1 - t) for b, w in bones.items()}
            bones["Bip001 L Thigh"], bones["Bip001 R Thigh"] = t * left, t * (1 - left)
        return list(bones.items())

    with m.using(skin=skin):
        m.loft([circle(rx, rz, 18, y=y, centre=(0, z)) for y, rx, rz, z in rings], colour, 75, (False, True))
        inner = [(y, rx - 0.008, rz - 0.008, z) for y, rx, rz, z in rings[:3]][::-1]  # the cloth's inside
        m.loft(
            [circle(rx, rz, 18, y=y, centre=(0, z)) for y, rx, rz, z in inner],
            lambda p, f: P.shade(colour(p, f) if callable(colour) else colour, 0.6),
            75,
            (False, False),
        )
    return skin


def belt(m, skin, y, rx, rz, colour, buckle):
    with m.using(skin=skin):
        m.loft(
            [
                circle(rx + d, rz + d, 18, y=y + h, centre=(0, 0))
                for h, d in ((-0.025, -0.004), (-0.02, 0.008), (0.02, 0.008), (0.025, -0.004))
            ],
            colour,
            50,
            (False, False),
        )
        with m.at(0, y, rz + 0.01):
            m.box((0, 0, 0), (0.066, 0.056, 0.02), buckle, 0.008)
            m.box((0, 0, 0.008), (0.034, 0.026, 0.014), P.shade(colour, 0.8), 0.004)


# Hair has its colour from its material, so that players can change it.
PALE, BRIGHT = P.rgb("cfc6c2"), P.rgb("ffffff")


def meshes_of(model, number):
    m = {p: model.mesh("1_%d_%s" % (number, p)) for p in (*PARTS, "hair", "eyes")}
    for p, mesh in m.items():
        mesh.material = "1_%d_%s_0" % (number, p)
    return m


def wanderer(model, biped):
    """Outfit 101: teal tunic, coral scarf, chestnut hair."""
    m = meshes_of(model, 101)
    tunic, trim = P.TEAL, P.CREAM

    def cloth(p, f):
        if p[1] < 0.565:
            return P.GOLD
        return P.mix(tunic, P.shade(tunic, 0.8), smooth((0.75 - p[1]) / 0.2) * 0.7)

    t = m["trunk"]
    skin = torso(
        t,
        biped,
        [
            (0.515, 0.196, 0.158, 0),
            (0.54, 0.194, 0.156, 0),
            (0.565, 0.19, 0.152, 0),
            (0.572, 0.188, 0.150, 0),
            (0.64, 0.176, 0.138, 0),
            (0.71, 0.160, 0.122, 0),
            (0.76, 0.151, 0.116, 0),
            (0.82, 0.155, 0.118, 0),
            (0.90, 0.168, 0.124, 0),
            (0.98, 0.172, 0.122, -0.002),
            (1.04, 0.145, 0.106, -0.004),
            (1.08, 0.09, 0.078, -0.004),
            (1.10, 0.06, 0.06, -0.004),
        ],
        cloth,
        0.5,
    )
    belt(t, skin, 0.745, 0.154, 0.118, P.LEATHER, P.GOLD)
    with t.using(skin=skin):
        for k in (-1, 1):  # lacing on the chest
            for i in range(3):
                t.beam(
                    (k * 0.022, 0.86 + i * 0.04, 0.121 + 0.002 * i),
                    (-k * 0.022, 0.89 + i * 0.04, 0.122 + 0.001 * i),
                    0.008,
                    0.008,
                    trim,
                    0.002,
                )
        with t.at(0.135, 0.70, 0.085, yaw=50):  # a pouch at the belt
            t.ball((0, 0, 0.02), (0.042, 0.045, 0.03), P.shade(P.LEATHER, 1.05), 6, 9)
            t.box((0, 0.022, 0.035), (0.07, 0.03, 0.03), P.LEATHER, 0.01)
            t.ball((0, 0.012, 0.053), 0.008, P.GOLD, 4, 6)
    sleeves(t, biped, P.CLOTH, P.GOLD_DARK, 1.1)
    with t.using(skin=biped.skeleton.skin("Bip001 Spine1", ("Bip001 Neck", 0.4))):  # scarf
        for i, (y, r, w) in enumerate(((1.065, 0.112, 0.036), (1.105, 0.096, 0.034))):
            t.tube(
                [
                    (r * 1.1 * math.cos(a), y + 0.012 * math.sin(a * 2 + i), r * math.sin(a))
                    for a in [2 * math.pi * j / 14 for j in range(15)]
                ],
                w,
                vary(P.CORAL, 0.05, random.Random(i)),
                8,
            )
    with t.using(skin=biped.skeleton.skin(("Bip001 Spine1", 0.35), "Scarf1", "Scarf2", "Scarf3", power=4)):
        lock(t, (0.05, 1.07, -0.10), (0.10, 1.03, -0.20), (0.07, 0.74, -0.20), 0.05, P.CORAL, 0.3, 8)
        lock(t, (0.02, 1.07, -0.10), (0.0, 1.05, -0.22), (-0.05, 0.82, -0.24), 0.045, P.shade(P.CORAL, 0.9), 0.3, 8)
    h = m["head"]
    with h.at(y=-0.03), h.using(skin=biped.skeleton.skin("Bip001 Head", ("Bip001 Neck", 0.15), power=8)):
        head_base(h)
    with h.at(y=-0.03), h.using(skin=biped.skeleton.skin("Bip001 Head")):
        face(h, P.shade(P.HAIR, 0.75))
    with m["eyes"].at(y=LOW), m["eyes"].using(skin=biped.skeleton.skin("Bip001 Head")):
        iris_of(m["eyes"], P.rgb("4f8f6a"))
    h = m["hair"]
    with h.at(y=LOW), h.using(skin=biped.skeleton.skin("Bip001 Head")):
        hair = shine(PALE, BRIGHT)
        cap(h, hair, -0.55, 1.07, 0.46)
        rng = random.Random(4)
        for i in range(7):  # fringe swept to one side
            x = -0.17 + 0.052 * i
            lock(
                h,
                (x * 0.5 - 0.03, 1.575, 0.05),
                (x * 1.0, 1.60 - 0.012 * abs(i - 3), 0.235 - abs(x) * 0.3),
                (x * 1.12 + 0.035, 1.425 - 0.02 * (i in (0, 6)) + 0.01 * (i % 2), 0.218 - abs(x) * 0.42),
                0.062,
                hair,
                0.42,
            )
        for i in range(13):  # tufts round the back
            a = math.pi * (0.97 + 1.06 * i / 12)
            x, z = 0.2 * math.cos(a), 0.2 * math.sin(a)
            lock(
                h,
                (x * 0.9, 1.47, z * 0.9),
                (x * 1.35, 1.40, z * 1.35),
                (x * 1.18, 1.205 + rng.uniform(-0.02, 0.03), z * 1.22 - 0.01),
                0.058,
                hair,
                0.55,
            )
        for i in range(5):  # crown
            a = 1.3 * i
            lock(
                h,
                (0.03 * math.cos(a), 1.585, -0.03 + 0.03 * math.sin(a)),
                (0.09 * math.cos(a), 1.66, -0.04 + 0.09 * math.sin(a)),
                (0.17 * math.cos(a), 1.60, -0.05 + 0.15 * math.sin(a)),
                0.045,
                hair,
                0.5,
            )
    for side in "LR":
        mitten(m["hand"], biped, side, P.LEATHER, (P.CLOTH, P.shade(P.LEATHER, 0.9)), P.GOLD)
    trousers(m["leg"], biped, P.rgb("6b5560"), P.rgb("7d6570"))
    boots(m["foot"], biped, P.LEATHER, P.shade(P.LEATHER, 0.55), P.PLANK)
    return m


def star_mage(model, biped):
    """Outfit 102: plum coat with gold hems, fair hair in a braid, a pointed hat."""
    m = meshes_of(model, 102)
    coat = P.rgb("6f5a9e")

    def cloth(p, f):
        if p[1] < 0.455:
            return P.GOLD
        if abs(p[0]) < 0.03 and p[2] > 0 and p[1] < 1.05:
            return P.CREAM
        return P.mix(coat, P.shade(coat, 0.72), smooth((0.8 - p[1]) / 0.35) * 0.7)

    t = m["trunk"]
    skin = torso(
        t,
        biped,
        [
            (0.40, 0.245, 0.205, -0.005),
            (0.43, 0.238, 0.2, -0.005),
            (0.455, 0.232, 0.194, -0.004),
            (0.462, 0.23, 0.192, -0.004),
            (0.54, 0.208, 0.168, 0),
            (0.62, 0.183, 0.143, 0),
            (0.70, 0.158, 0.120, 0),
            (0.76, 0.142, 0.110, 0),
            (0.82, 0.145, 0.113, 0),
            (0.90, 0.160, 0.122, 0),
            (0.98, 0.166, 0.120, -0.002),
            (1.04, 0.142, 0.104, -0.004),
            (1.08, 0.088, 0.076, -0.004),
            (1.10, 0.06, 0.06, -0.004),
        ],
        cloth,
        0.4,
    )
    belt(t, skin, 0.765, 0.145, 0.112, P.WINE, P.GOLD)
    sleeves(t, biped, coat, P.GOLD, 1.22)
    with t.using(skin=biped.skeleton.skin("Bip001 Spine1", ("Bip001 Neck", 0.3))):  # a short cape with a star clasp
        t.loft(
            [
                circle(rx, rz, 18, y=y, centre=(0, -0.004))
                for y, rx, rz in (
                    (0.925, 0.215, 0.158),
                    (0.945, 0.217, 0.160),
                    (0.99, 0.205, 0.150),
                    (1.05, 0.155, 0.122),
                    (1.09, 0.095, 0.09),
                    (1.13, 0.085, 0.085),
                )
            ],
            lambda p, f: P.GOLD if p[1] < 0.94 else P.mix(P.WINE, P.CORAL, 0.25),
            75,
            (False, False),
        )
        t.loft(
            [
                circle(rx, rz, 18, y=y, centre=(0, -0.004))
                for y, rx, rz in ((0.99, 0.195, 0.142), (0.925, 0.208, 0.151))
            ],
            P.shade(P.WINE, 0.6),
            75,
            (False, False),
        )
        with t.at(0, 1.035, 0.132, pitch=-35):
            t.slab(
                [
                    (
                        0.04 * math.sin(i * math.pi / 5) * (1 if i % 2 == 0 else 0.45),
                        0.04 * math.cos(i * math.pi / 5) * (1 if i % 2 == 0 else 0.45),
                    )
                    for i in range(10)
                ][::-1],
                0.02,
                P.GOLD,
                0.004,
            )
    h = m["head"]
    with h.at(y=-0.03), h.using(skin=biped.skeleton.skin("Bip001 Head", ("Bip001 Neck", 0.15), power=8)):
        head_base(h)
    with h.at(y=-0.03), h.using(skin=biped.skeleton.skin("Bip001 Head")):
        face(h, P.shade(P.HAIR_LIGHT, 0.75), True)
    with m["eyes"].at(y=LOW), m["eyes"].using(skin=biped.skeleton.skin("Bip001 Head")):
        iris_of(m["eyes"], P.rgb("5b7fc0"))
    h = m["hair"]
    with h.at(y=LOW), h.using(skin=biped.skeleton.skin("Bip001 Head")):
        hair = shine(PALE, BRIGHT)
        cap(h, hair, -0.62, 1.075, 0.46)
        for i in range(7):
            x = 0.15 - 0.05 * i
            lock(
                h,
                (x * 0.6, 1.50, 0.13),
                (x * 1.05, 1.545, 0.232 - abs(x) * 0.2),
                (x * 1.22, 1.412 + 0.01 * (3 - abs(i - 3)), 0.222 - abs(x) * 0.45),
                0.06,
                hair,
                0.4,
            )
        for k, side in ((-1, "R"), (1, "L")):
            chain = biped.skeleton.skin(("Bip001 Head", 0.4), *("Lock%s%d" % (side, i) for i in (1, 2, 3)), power=4)
            with h.using(skin=chain):
                lock(h, (k * 0.17, 1.48, 0.09), (k * 0.26, 1.35, 0.12), (k * 0.19, 1.09, 0.10), 0.045, hair, 0.6)
            lock(h, (k * 0.18, 1.46, 0.0), (k * 0.27, 1.3, 0.0), (k * 0.18, 1.12, -0.02), 0.055, hair, 0.6)
        for i in range(6):
            a = math.pi * (1.12 + 0.76 * i / 5)
            x, z = 0.2 * math.cos(a), 0.2 * math.sin(a)
            lock(h, (x * 0.9, 1.45, z * 0.9), (x * 1.4, 1.34, z * 1.4), (x * 0.9, 1.14, z * 1.05), 0.065, hair, 0.55)
    h = m["head"]
    with h.at(y=LOW), h.using(skin=biped.skeleton.skin("Bip001 Head"), tag="hat"):
        hat = P.rgb("6f5a9e")
        with h.at(0, 1.520, -0.03, pitch=-12):
            h.loft(
                [
                    circle(r, r, 20, y=y + 0.012 * 0)
                    for r, y in ((0.20, -0.012), (0.33, -0.03), (0.345, -0.018), (0.33, -0.006), (0.215, 0.016))
                ],
                lambda p, f: P.GOLD if math.hypot(p[0], p[2]) > 0.331 else hat,
                60,
                (False, False),
            )
            rings = []
            for i in range(9):
                t_ = i / 8
                r = 0.222 * (1 - t_) ** 0.85 + 0.012
                rings.append(
                    circle(r, r, 16, y=0.0 + 0.36 * math.sin(t_ * 1.75), centre=(0.05 * t_ * t_, -0.26 * t_**2.2))
                )
            h.loft(rings, lambda p, f: P.mix(hat, P.VIOLET, smooth(p[1] / 0.4) * 0.6), 80, (False, True))
            h.loft(
                [circle(r, r, 18, y=y) for r, y in ((0.222, 0.008), (0.232, 0.014), (0.226, 0.058), (0.212, 0.062))],
                P.GOLD,
                50,
                (False, False),
            )
            h.ball((0.05, 0.355, -0.275), 0.028, P.AMBER, 6, 8)
            with h.at(0.10, 0.075, 0.215, yaw=24, pitch=-10):
                h.slab(
                    [
                        (
                            0.055 * math.sin(i * math.pi / 5) * (1 if i % 2 == 0 else 0.45),
                            0.055 * math.cos(i * math.pi / 5) * (1 if i % 2 == 0 else 0.45),
                        )
                        for i in range(10)
                    ][::-1],
                    0.024,
                    P.AMBER,
                    0.005,
                )
    for side in "LR":
        mitten(m["hand"], biped, side, P.SKIN, (coat, coat), P.GOLD)
    trousers(m["leg"], biped, P.CREAM, P.CREAM)
    boots(m["foot"], biped, P.WINE, P.shade(P.WINE, 0.6), P.GOLD, 0.23)
    return m


def cape(m, biped, colour, edge):
    """From the shoulders to the calves, with an inside; its two chains of bones let it swing."""
    left, right = CHAINS["CapeL"][1], CHAINS["CapeR"][1]
    bones = ["Cape%s%d" % (side, i) for side in "LR" for i in (1, 2, 3, 4)]
    points, across, rows = [], 8, 9
    for i in range(rows + 1):
        t = i / rows * (len(left) - 1)
        a, u = int(min(t, len(left) - 2)), t - int(min(t, len(left) - 2))
        x, y, z = lerp(left[a], left[a + 1], u)
        for j in range(across + 1):
            s = j / across * 2 - 1
            fold = 0.012 * math.sin(j * 2.4) * (0.3 + i / rows)
            points.append((s * (x + 0.045 + 0.02 * i / rows), y + 0.02 * (1 - abs(s)) * (i == 0), z + 0.055 * s * s + fold))
    faces = [
        [i * (across + 1) + j, (i + 1) * (across + 1) + j, (i + 1) * (across + 1) + j + 1, i * (across + 1) + j + 1]
        for i in range(rows)
        for j in range(across)
    ]
    with m.using(skin=biped.skeleton.skin(("Bip001 Spine1", 0.3), *bones, power=4)):
        m.shell(points, [f[::-1] for f in faces], lambda p, f: edge if f >= (rows - 1) * across else colour, 80)
        inside = [add(p, (0, 0, 0.008)) for p in points]
        m.shell(inside, faces, P.shade(colour, 0.62), 80)


def guard(model, biped):
    """Outfit 103: a red coat with a cape, short dark hair with a band."""
    m = meshes_of(model, 103)
    coat, trim, steel = P.rgb("b24a44"), P.CREAM, P.STEEL

    def cloth(p, f):
        if p[1] < 0.50:
            return P.GOLD
        return P.mix(coat, P.shade(coat, 0.75), smooth((0.75 - p[1]) / 0.25) * 0.7)

    t = m["trunk"]
    skin = torso(
        t,
        biped,
        [
            (0.44, 0.216, 0.178, -0.003),
            (0.475, 0.212, 0.174, -0.003),
            (0.50, 0.208, 0.17, -0.002),
            (0.507, 0.206, 0.168, -0.002),
            (0.60, 0.184, 0.146, 0),
            (0.70, 0.162, 0.124, 0),
            (0.76, 0.153, 0.118, 0),
            (0.82, 0.157, 0.12, 0),
            (0.90, 0.172, 0.127, 0),
            (0.98, 0.176, 0.124, -0.002),
            (1.04, 0.15, 0.108, -0.004),
            (1.08, 0.092, 0.08, -0.004),
            (1.10, 0.06, 0.06, -0.004),
        ],
        cloth,
        0.44,
    )
    belt(t, skin, 0.75, 0.157, 0.121, P.LEATHER, steel)
    with t.using(skin=biped.skeleton.skin("Bip001 Spine1")):
        t.loft(  # a breastplate
            [
                circle(rx, rz, 18, y=y, centre=(0, 0.002))
                for y, rx, rz in ((0.83, 0.163, 0.126), (0.86, 0.176, 0.138), (0.95, 0.184, 0.139), (1.02, 0.165, 0.122), (1.045, 0.14, 0.104))
            ],
            lambda p, f: P.mix(steel, (1, 1, 1), 0.25 * smooth((p[1] - 0.85) / 0.15)),
            60,
            (False, False),
        )
        for k in (-1, 1):
            t.ball((k * 0.135, 1.045, -0.005), (0.062, 0.042, 0.07), steel, 6, 10)
            t.ball((k * 0.1, 1.05, -0.095), 0.022, P.GOLD, 5, 8)
    sleeves(t, biped, coat, trim, 1.05)
    cape(t, biped, P.rgb("3f5f86"), P.GOLD)
    h = m["head"]
    with h.at(y=LOW), h.using(skin=biped.skeleton.skin("Bip001 Head", ("Bip001 Neck", 0.15), power=8)):
        head_base(h)
    with h.at(y=LOW), h.using(skin=biped.skeleton.skin("Bip001 Head")):
        face(h, P.shade(P.TIMBER_DARK, 0.8))
        with h.using(tag="band"):
            h.loft(
                [circle(r, r * 1.0, 20, y=y, centre=(0, 0.005)) for y, r in ((1.452, 0.215), (1.456, 0.232), (1.486, 0.226), (1.49, 0.205))],
                P.CORAL,
                60,
                (False, False),
            )
    with m["eyes"].at(y=LOW), m["eyes"].using(skin=biped.skeleton.skin("Bip001 Head")):
        iris_of(m["eyes"], P.rgb("8a5f3c"))
    h = m["hair"]
    with h.at(y=LOW), h.using(skin=biped.skeleton.skin("Bip001 Head")):
        hair = shine(PALE, BRIGHT)
        cap(h, hair, -0.3, 1.05, 0.5)
        for i in range(9):
            a = math.pi * (0.02 + 0.96 * i / 8)
            x, z = 0.2 * math.cos(a), 0.2 * math.sin(a)
            lock(h, (x * 0.7, 1.56, z * 0.7), (x * 1.2, 1.58, z * 1.2), (x * 1.22, 1.475, z * 1.2), 0.05, hair, 0.5)
        for i in range(7):
            a = math.pi * (1.05 + 0.9 * i / 6)
            x, z = 0.2 * math.cos(a), 0.2 * math.sin(a)
            lock(h, (x * 0.9, 1.45, z * 0.9), (x * 1.28, 1.38, z * 1.28), (x * 1.12, 1.27, z * 1.14), 0.05, hair, 0.5)
    for side in "LR":
        mitten(m["hand"], biped, side, P.LEATHER, (coat, steel), P.GOLD)
    trousers(m["leg"], biped, P.rgb("5d5468"), P.rgb("6d6478"))
    boots(m["foot"], biped, P.shade(P.LEATHER, 0.75), P.shade(P.LEATHER, 0.45), steel, 0.27)
    return m


HAIR = {101: P.HAIR, 102: P.HAIR_LIGHT, 103: P.rgb("6a4a3c")}


def skeleton(name):
    model = Model(name)
    biped = Biped(model, chains=CHAINS)
    hang_points(model, biped)
    return model, biped


def eyeballs():
    """Irises to be tinted, seen from the middle of the head: turned there, they slide over the eyes. Glints stay white."""
    model = Model("eyes")
    for k, name in ((1, "iris_left"), (-1, "iris_right")):
        both = Model("both").mesh("both")
        both.material = "eyes"
        iris_of(both, P.rgb("e8e8e8"), "glint")
        mesh = model.mesh(name)
        mesh.groups = both.groups
        for g in mesh.groups.values():
            kept = [i for i, tag in enumerate(g["tags"]) if tag == "iris%d" % k]
            place = {old: new for new, old in enumerate(kept)}
            g["triangles"] = [tuple(place[i] for i in t) for t in g["triangles"] if t[0] in place]
            for key in ("position", "normal", "uv", "colour", "bones", "tags"):
                g[key] = [g[key][i] for i in kept]
            g["position"] = [sub(p, HEAD) for p in g["position"]]
    return model


# Where a finger finds what it can change: the morph's name, and yaw, pitch and radii on the face, in degrees.
TOUCHED = (
    ("brows", (22, 13.5, 14, 6)), ("eyes", (22, -6, 13, 14)), ("nose", (0, -18, 8, 8)), ("cheeks", (40, -26, 13, 11)),
    ("smile", (0, -33, 14, 6.5)), ("chin", (0, -50, 22, 10)),
)  # fmt: skip


def touched():
    """Those regions as ovals before the face, seen from the middle of the head."""
    model = Model("touch")
    for name, (yaw, pitch, rx, ry) in TOUCHED:
        m = model.mesh(name)
        m.material = "eyes"
        for k in (-1, 1) if yaw else (1,):
            patch(m, k * yaw, pitch, rx, ry, 0.12, (1, 1, 1), 12)
        for group in m.groups.values():
            group["position"] = [sub(p, HEAD) for p in group["position"]]
    return model


def on_face(point):
    """The place on pictures that lie round the head, its face in their middle: masks of touched regions and make-up."""
    x, y, z = sub(point, add(HEAD, (0, LOW, 0)))
    return 0.5 + math.atan2(x, z) / (2 * math.pi), 0.5 - math.atan2(y, math.hypot(x, z)) / math.pi


def shadow():
    """The coarse body that throws the shadow of all outfits."""
    model, biped = skeleton("shadow")
    m = model.mesh("shadow")
    m.material = "eyes"
    grey, skin = (1, 1, 1), biped.skeleton.skin

    def at(bone):
        return biped.place["Bip001 " + bone]

    with m.using(skin=skin("Bip001 Head")):
        m.ball(add(HEAD, (0, 0, -0.06)), (0.2, 0.22, 0.19), grey, 6, 8)  # behind the face, which it would darken in patches
    with m.using(skin=skin("Bip001 Pelvis", "Bip001 Spine", "Bip001 Spine1")):
        rings = ((0.48, 0.18, 0.15), (0.74, 0.14, 0.1), (0.95, 0.15, 0.11), (1.08, 0.1, 0.08))
        m.loft([circle(rx, rz, 8, y=y) for y, rx, rz in rings], grey)
    for side in "LR":
        arm, leg = ("%s UpperArm", "%s Forearm", "%s Hand"), ("%s Thigh", "%s Calf", "%s Foot")
        for bones, radii in ((arm, (0.06, 0.05, 0.05)), (leg, (0.09, 0.08, 0.08))):
            bones = [b % side for b in bones]
            with m.using(skin=skin(*("Bip001 " + b for b in bones))):
                m.tube([at(b) for b in bones], radii, grey, 6)
        with m.using(skin=skin("Bip001 %s Foot" % side)):
            m.ball(add(at("%s Foot" % side), (0, -0.02, 0.05)), (0.07, 0.06, 0.12), grey, 4, 6)
    return model


def write(folder):
    os.makedirs(folder, exist_ok=True)
    MATERIALS["eyes"] = MATERIALS["glint"] = Material("textures/brush.png", rough=0.3)
    for number, build in ((101, wanderer), (102, star_mage), (103, guard)):
        for part in (*PARTS, "hair", "eyes"):
            factor = (*HAIR[number], 1) if part == "hair" else (1, 1, 1, 1)
            MATERIALS["1_%d_%s_0" % (number, part)] = Material("textures/brush.png", factor)
        model, biped = skeleton("1_%d" % number)
        meshes = build(model, biped)
        together = list(meshes.values())
        for group in meshes["head"].groups.values():
            group["uv"] = [on_face(p) for p in group["position"]]
        for part, mesh in meshes.items():
            if part != "eyes":
                strength = 0.3 if part in ("head", "hair") else 0.75
                mesh.bake(0.022, 8, strength, False, [o for o in together if o is not mesh])
        table_clips(biped, names=("idle", "run", "idle_p", "sit"))  # for those who only stand around
        model.write(os.path.join(folder, "1_%d.glb" % number))
    model, biped = skeleton("moves")
    table_clips(biped)
    model.write(os.path.join(folder, "moves.glb"))
    eyeballs().write(os.path.join(folder, "eyes.glb"))
    touched().write(os.path.join(folder, "touch.glb"))
    shadow().write(os.path.join(folder, "shadow.glb"))


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "models", "people"))
