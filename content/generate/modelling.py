"""Builds meshes from simple shapes and writes them as glTF 2.0 binaries.

Right-handed, y up, facing +Z, metres. Shapes get their normals from the neighbouring faces, weighted by area, so small
bevels read as soft edges. bake() darkens vertex colours where little sky reaches them.

    model = Model("crate")
    mesh = model.mesh("crate")
    with mesh.at(0, 0.5, 0, yaw=10):
        mesh.box((0, 0, 0), (1, 1, 1), palette.PLANK)
    mesh.bake()
    model.write("crate.glb")
"""
import contextlib
import json
import math
import random
import struct

import palette


# ---- vectors and matrices (three rows of four) ----


def add(a, b):
    return (a[0] + b[0], a[1] + b[1], a[2] + b[2])


def sub(a, b):
    return (a[0] - b[0], a[1] - b[1], a[2] - b[2])


def mul(a, s):
    return (a[0] * s, a[1] * s, a[2] * s)


def dot(a, b):
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]


def cross(a, b):
    return (a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0])


def length(a):
    return math.sqrt(dot(a, a))


def unit(a):
    l = length(a)
    return (a[0] / l, a[1] / l, a[2] / l) if l > 1e-12 else (0.0, 1.0, 0.0)


def lerp(a, b, t):
    return tuple(x + (y - x) * t for x, y in zip(a, b))


def smooth(t):
    t = min(1.0, max(0.0, t))
    return t * t * (3 - 2 * t)


IDENTITY = ((1, 0, 0, 0), (0, 1, 0, 0), (0, 0, 1, 0))


def product(a, b):
    return tuple(
        tuple(r[0] * b[0][c] + r[1] * b[1][c] + r[2] * b[2][c] + (r[3] if c == 3 else 0) for c in range(4)) for r in a
    )


def apply(m, p):
    return tuple(r[0] * p[0] + r[1] * p[1] + r[2] * p[2] + r[3] for r in m)


def rotation(pitch, yaw, roll):
    """Degrees; roll about z first, then pitch about x, then yaw about y."""
    x, y, z = (math.radians(v) for v in (pitch, yaw, roll))
    cx, sx, cy, sy, cz, sz = math.cos(x), math.sin(x), math.cos(y), math.sin(y), math.cos(z), math.sin(z)
    rx = ((1, 0, 0, 0), (0, cx, -sx, 0), (0, sx, cx, 0))
    ry = ((cy, 0, sy, 0), (0, 1, 0, 0), (-sy, 0, cy, 0))
    rz = ((cz, -sz, 0, 0), (sz, cz, 0, 0), (0, 0, 1, 0))
    return product(ry, product(rx, rz))


def quaternion(pitch, yaw, roll):
    """The same turn as rotation(), as x, y, z, w."""

    def axis(i, degrees):
        q = [0.0, 0.0, 0.0, math.cos(math.radians(degrees) / 2)]
        q[i] = math.sin(math.radians(degrees) / 2)
        return q

    def times(a, b):
        return (
            a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1],
            a[3] * b[1] - a[0] * b[2] + a[1] * b[3] + a[2] * b[0],
            a[3] * b[2] + a[0] * b[1] - a[1] * b[0] + a[2] * b[3],
            a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2],
        )

    return times(axis(1, yaw), times(axis(0, pitch), axis(2, roll)))


def vary(colour, amount, rng):
    """A little lighter or darker, and a little warmer or cooler."""
    light, warm = 1 + rng.uniform(-amount, amount), rng.uniform(-amount, amount) * 0.35
    return (min(1, colour[0] * (light + warm)), min(1, colour[1] * light), min(1, colour[2] * (light - warm)))


def circle(radius_x, radius_z, count, y=0.0, turn=0.0, centre=(0, 0), power=1.0):
    """A ring seen from above, in the order that loft() wants. A power below 1 makes it boxier."""
    ring = []
    for i in range(count):
        a = 2 * math.pi * i / count + turn
        c, s = math.cos(a), math.sin(a)
        ring.append(
            (
                centre[0] + radius_x * math.copysign(abs(c) ** power, c),
                y,
                centre[1] + radius_z * math.copysign(abs(s) ** power, s),
            )
        )
    return ring


DIRECTIONS = []
for _i in range(48):
    _y = 1 - (_i + 0.5) * 2 / 48
    _r, _a = math.sqrt(1 - _y * _y), _i * 2.399963
    DIRECTIONS.append((_r * math.cos(_a), _y, _r * math.sin(_a)))


class Mesh:
    def __init__(self, name):
        self.name = name
        self.groups = {}  # material name -> its vertices and triangles
        self.matrix = IDENTITY
        self.material = "town"
        self.skin = None  # function from a point to [(bone name, weight), ...]
        self.tag = None  # what morphs know a piece by
        self.morphs = {}  # name -> function from a point and its tag to the way it goes at full strength
        self.uv_scale = 0.5
        self.light_uv = None  # function from a point to its place in a lightmap

    @contextlib.contextmanager
    def at(self, x=0, y=0, z=0, yaw=0, pitch=0, roll=0, scale=1):
        before = self.matrix
        s = scale if isinstance(scale, tuple) else (scale, scale, scale)
        turn = rotation(pitch, yaw, roll)
        local = tuple((r[0] * s[0], r[1] * s[1], r[2] * s[2], t) for r, t in zip(turn, (x, y, z)))
        self.matrix = product(before, local)
        try:
            yield self
        finally:
            self.matrix = before

    @contextlib.contextmanager
    def using(self, material=None, skin=None, tag=None):
        before = self.material, self.skin, self.tag
        self.material, self.skin, self.tag = material or self.material, skin or self.skin, tag or self.tag
        try:
            yield self
        finally:
            self.material, self.skin, self.tag = before

    def shell(self, points, faces, colour, crease=50, uv=None, normals=None):
        """Any surface: points, faces as lists of point numbers, counter-clockwise seen from outside.

        colour is one colour or a function (point before its transform, face number) -> colour; uv likewise.
        normals, one a point, replace the ones found from the faces.
        """
        given = normals
        m = self.matrix
        world = [apply(m, p) for p in points]
        flipped = dot(cross((m[0][0], m[1][0], m[2][0]), (m[0][1], m[1][1], m[2][1])), (m[0][2], m[1][2], m[2][2])) < 0
        keys = [(round(p[0], 4), round(p[1], 4), round(p[2], 4)) for p in world]
        normals, around = [], {}
        for number, face in enumerate(faces):
            n = (0.0, 0.0, 0.0)
            for i in range(1, len(face) - 1):
                n = add(n, cross(sub(world[face[i]], world[face[0]]), sub(world[face[i + 1]], world[face[0]])))
            if flipped:
                n = mul(n, -1)
            normals.append((n, unit(n)))
            for p in face:
                around.setdefault(keys[p], []).append(number)
        group = self.groups.setdefault(
            self.material,
            {"position": [], "normal": [], "uv": [], "colour": [], "bones": [], "tags": [], "triangles": [], "known": {}},
        )
        limit, known = math.cos(math.radians(crease)), group["known"]
        for number, face in enumerate(faces):
            own = normals[number][1]
            if length(normals[number][0]) < 1e-10:
                continue
            corners = []
            for p in face:
                n = (0.0, 0.0, 0.0)
                if given:
                    n = tuple(r[0] * given[p][0] + r[1] * given[p][1] + r[2] * given[p][2] for r in m)
                else:
                    for other in around[keys[p]]:
                        if dot(own, normals[other][1]) >= limit:
                            n = add(n, normals[other][0])
                n = unit(n)
                w = world[p]
                if uv:
                    t = uv(points[p], number)
                elif abs(n[1]) > 0.7:
                    t = (w[0] * self.uv_scale, w[2] * self.uv_scale)
                elif abs(n[0]) > abs(n[2]):
                    t = (w[2] * self.uv_scale, -w[1] * self.uv_scale)
                else:
                    t = (w[0] * self.uv_scale, -w[1] * self.uv_scale)
                c = colour(points[p], number) if callable(colour) else colour
                key = (
                    keys[p],
                    tuple(round(v, 1) for v in n),
                    tuple(round(v, 3) for v in t),
                    tuple(round(v, 3) for v in c),
                )
                if key not in known:
                    known[key] = len(group["position"])
                    group["position"].append(w)
                    group["normal"].append(n)
                    group["uv"].append(t)
                    group["colour"].append(c if len(c) == 4 else (*c, 1.0))
                    group["bones"].append(self.skin(w) if self.skin else None)
                    group["tags"].append(self.tag)
                corners.append(known[key])
            if flipped:
                corners.reverse()
            if len(corners) == 4:
                a, b, c, d = corners
                p = group["position"]
                if length(sub(p[a], p[c])) <= length(sub(p[b], p[d])) + 1e-6:
                    triangles = [(a, b, c), (a, c, d)]
                else:
                    triangles = [(a, b, d), (b, c, d)]
            else:
                triangles = [(corners[0], corners[i], corners[i + 1]) for i in range(1, len(corners) - 1)]
            group["triangles"] += [t for t in triangles if len(set(t)) == 3]

    def side(self, name, inside):
        """A mesh of the triangles whose middle is inside: inside(x, z) -> whether."""
        part = Mesh(name)
        for name, group in self.groups.items():
            p, known = group["position"], {}
            middle = lambda t, axis: sum(p[corner][axis] for corner in t)
            triangles = [t for t in group["triangles"] if inside(middle(t, 0) / 3, middle(t, 2) / 3)]
            if not triangles:
                continue
            for t in triangles:
                for corner in t:
                    known.setdefault(corner, len(known))
            lists = ("position", "normal", "uv", "colour", "bones", "tags")
            kept = {key: [group[key][corner] for corner in known] for key in lists}
            part.groups[name] = {**kept, "triangles": [tuple(known[corner] for corner in t) for t in triangles], "known": {}}
        return part

    def plate(self, centre, size, colour, bevel=0.02):
        """A board on a wall: front to +z, soft edges, no back. Costs eight corners."""
        u, v = (0, 1) if size[0] >= size[1] else (1, 0)
        count = max(1, round(size[u] / 2.2))
        b = min(bevel, size[v] * 0.3, size[u] * 0.3)
        points, normals, faces = [], [], []
        for i in range(count + 1):
            end = -1 if i == 0 else 1 if i == count else 0
            for side, front in ((-1, 0), (-1, 1), (1, 1), (1, 0)):
                p, n = [0, 0, centre[2] + size[2] * (0.5 if front else -0.5)], [0, 0, 1 if front else 0.15]
                p[u] = centre[u] + size[u] * (i / count - 0.5) - end * b * front
                p[v] = centre[v] + side * (size[v] / 2 - b * front)
                n[u], n[v] = (0.22 * end, 0.22 * side) if front else (0.8 * end, side)
                points.append(tuple(p))
                normals.append(unit(n))
        turn = 1 if u == 0 else -1
        for i in range(count):
            for k in range(3):
                faces.append([i * 4 + k, i * 4 + 4 + k, i * 4 + 5 + k, i * 4 + 1 + k][::turn])
        last = count * 4
        faces += [[0, 1, 2, 3][::turn], [last + 3, last + 2, last + 1, last][::turn]]
        s = self.uv_scale
        self.shell(points, faces, colour, uv=lambda p, f: (p[0] * s, -p[1] * s), normals=normals)

    def box(self, centre, size, colour, bevel=None, cut=1.3, omit=()):
        """A box with bevelled edges. omit names sides that nobody sees: "-y" and so on."""
        if omit == ("-z",):
            return self.plate(centre, size, colour, 0.02 if bevel is None else bevel)
        half = [v / 2 for v in size]
        b = min(0.03 if bevel is None else bevel, min(half) * 0.45)
        n = [max(1, round(v / cut)) for v in size]
        points, normals, index, faces = [], [], {}, []

        def point(axis, sign, place):
            key = (axis, sign, tuple(place))
            if key not in index:
                p = [0, 0, 0]
                for a in range(3):
                    p[a] = centre[a] + (sign * half[a] if a == axis else (half[a] - b) * (2 * place[a] / n[a] - 1))
                index[key] = len(points)
                points.append(tuple(p))
                normals.append(tuple(sign if a == axis else 0 for a in range(3)))
            return index[key]

        def face(corners, outward):
            p = [points[c] for c in corners]
            if dot(cross(sub(p[1], p[0]), sub(p[2], p[0])), outward) < 0:
                corners = corners[::-1]
            faces.append(corners)

        def lattice(a, i, b_, j):
            place = [0, 0, 0]
            place[a], place[b_] = i, j
            return place

        hidden = {(("x", "y", "z").index(o[1]), -1 if o[0] == "-" else 1) for o in omit}
        for a in range(3):
            u, v = (a + 1) % 3, (a + 2) % 3
            for s in (-1, 1):
                outward = [0, 0, 0]
                outward[a] = s
                if (a, s) not in hidden:
                    for i in range(n[u]):
                        for j in range(n[v]):
                            face(
                                [
                                    point(a, s, lattice(u, i + di, v, j + dj))
                                    for di, dj in ((0, 0), (1, 0), (1, 1), (0, 1))
                                ],
                                outward,
                            )
            if b <= 0:
                continue
            for su in (-1, 1):
                for sv in (-1, 1):
                    if (u, su) in hidden or (v, sv) in hidden:
                        continue
                    outward = [0, 0, 0]
                    outward[u], outward[v] = su, sv
                    eu, ev = n[u] if su > 0 else 0, n[v] if sv > 0 else 0
                    for t in range(n[a]):
                        face(
                            [
                                point(u, su, lattice(a, t, v, ev)),
                                point(v, sv, lattice(a, t, u, eu)),
                                point(v, sv, lattice(a, t + 1, u, eu)),
                                point(u, su, lattice(a, t + 1, v, ev)),
                            ],
                            outward,
                        )
        if b > 0:
            for sx in (-1, 1):
                for sy in (-1, 1):
                    for sz in (-1, 1):
                        if hidden & {(0, sx), (1, sy), (2, sz)}:
                            continue
                        e = [n[a] if s > 0 else 0 for a, s in enumerate((sx, sy, sz))]
                        face(
                            [
                                point(0, sx, [0, e[1], e[2]]),
                                point(1, sy, [e[0], 0, e[2]]),
                                point(2, sz, [e[0], e[1], 0]),
                            ],
                            (sx, sy, sz),
                        )
        self.shell(points, faces, colour, normals=normals)

    def beam(self, a, b, width, depth, colour, bevel=0.02, up=(0, 0, 1), flat=False):
        """A box from point a to point b; depth lies along up. A flat one lies on a wall and has no back."""
        along = unit(sub(b, a))
        side = unit(cross(along, up))
        up = cross(side, along)
        middle = mul(add(a, b), 0.5)
        before = self.matrix
        self.matrix = product(before, tuple((side[i], along[i], up[i], middle[i]) for i in range(3)))
        (self.plate if flat else self.box)((0, 0, 0), (width, length(sub(b, a)), depth), colour, bevel)
        self.matrix = before

    def loft(self, rings, colour, crease=50, caps=(True, True), closed=True, uv=None):
        """A skin over rings of equally many points, from bottom to top. Rings come from circle()."""
        count = len(rings[0])
        points = [p for ring in rings for p in ring]
        faces = []
        for i in range(len(rings) - 1):
            for j in range(count if closed else count - 1):
                k = (j + 1) % count
                faces.append([i * count + j, (i + 1) * count + j, (i + 1) * count + k, i * count + k])
        if caps[0]:
            faces.append(list(range(count)))
        if caps[1]:
            faces.append([(len(rings) - 1) * count + j for j in reversed(range(count))])
        s = self.uv_scale
        self.shell(points, faces, colour, crease, uv or (lambda p, f: ((p[0] + 0.6 * p[2]) * s, -p[1] * s)))

    def lathe(self, profile, colour, count=16, crease=50, caps=(False, True), turn=0.0, uv=None):
        """profile is (radius, height) from bottom to top."""
        rings = [circle(max(r, 0.0005), max(r, 0.0005), count, y, turn) for r, y in profile]
        self.loft(rings, colour, crease, caps, uv=uv)

    def tube(self, path, radii, colour, count=8, crease=60, caps=(True, True), flat=1.0):
        """A round bar along a path; radii is one number or one a point. flat below 1 squeezes it."""
        if not isinstance(radii, (list, tuple)):
            radii = [radii] * len(path)
        rings, side = [], None
        for i, p in enumerate(path):
            along = unit(sub(path[min(i + 1, len(path) - 1)], path[max(i - 1, 0)]))
            if side is None:
                side = unit(cross(along, (0, 0, 1) if abs(along[2]) < 0.9 else (1, 0, 0)))
            else:
                side = unit(sub(side, mul(along, dot(side, along))))
            other = cross(side, along)
            ring = []
            for j in range(count):
                a = 2 * math.pi * j / count
                ring.append(add(p, add(mul(side, math.cos(a) * radii[i]), mul(other, math.sin(a) * radii[i] * flat))))
            rings.append(ring)
        self.loft(rings, colour, crease, caps)

    def ball(self, centre, radii, colour, rows=8, count=12, bumps=0.0, seed=1, crease=80, shape=None):
        """An ellipsoid. bumps roughens it; shape(point on the unit sphere) -> point bends it."""
        if not isinstance(radii, (list, tuple)):
            radii = (radii, radii, radii)
        rng = random.Random(seed)
        waves = [(unit([rng.uniform(-1, 1) for _ in range(3)]), rng.uniform(2, 5), rng.uniform(0, 6)) for _ in range(6)]
        rings = []
        for i in range(rows + 1):
            a = math.pi * i / rows
            ring = []
            for j in range(count):
                b = 2 * math.pi * (j + 0.5 * (i % 2) * (bumps > 0)) / count
                r = max(math.sin(a), 1e-4)
                p = (r * math.cos(b), -math.cos(a), r * math.sin(b))
                if bumps and 0 < i < rows:
                    p = mul(p, 1 + bumps * sum(math.sin(dot(w, p) * f + o) for w, f, o in waves) / 2.5)
                if shape:
                    p = shape(p)
                ring.append((centre[0] + p[0] * radii[0], centre[1] + p[1] * radii[1], centre[2] + p[2] * radii[2]))
            rings.append(ring)
        self.loft(rings, colour, crease, (False, False))

    def slab(self, outline, depth, colour, bevel=0.02, crease=50):
        """A flat outline (x, y), counter-clockwise seen from +Z, with thickness depth around z = 0."""
        count, h = len(outline), depth / 2
        inner = []
        for i, p in enumerate(outline):
            a, b = outline[i - 1], outline[(i + 1) % count]
            d1, d2 = unit((p[0] - a[0], p[1] - a[1], 0)), unit((b[0] - p[0], b[1] - p[1], 0))
            n = unit((-(d1[1] + d2[1]), d1[0] + d2[0], 0))
            s = bevel / max(0.35, dot(n, (-d1[1], d1[0], 0)))
            inner.append((p[0] + n[0] * s, p[1] + n[1] * s))
        k = min(bevel, h * 0.9)
        rings = [
            [(x, y, h) for x, y in inner],
            [(x, y, h - k) for x, y in outline],
            [(x, y, -h + k) for x, y in outline],
            [(x, y, -h) for x, y in inner],
        ]
        points = [p for ring in rings for p in ring]
        faces = []
        for r in range(3):
            for i in range(count):
                j = (i + 1) % count
                faces.append([r * count + i, (r + 1) * count + i, (r + 1) * count + j, r * count + j])
        for triangle in ears(inner):
            faces.append([triangle[0], triangle[1], triangle[2]])
            faces.append([3 * count + triangle[0], 3 * count + triangle[2], 3 * count + triangle[1]])
        self.shell(points, faces, colour, crease)

    def dissolve(self):
        """For what is free-standing and as high as the player: it dissolves before them and close to the camera."""
        for plain in ("town", "glow", "water", "falling"):
            if plain in self.groups:
                self.groups["fading" if plain == "town" else "fading_" + plain] = self.groups.pop(plain)

    def bake(self, cell=None, reach=9, strength=0.85, ground=True, others=()):
        """Multiplies the vertex colours by how much sky each vertex sees; shadows are plum, not black."""
        meshes = [self, *others]
        low, high = bounds([p for m in meshes for g in m.groups.values() for p in g["position"]])
        cell = cell or max(0.02, max(sub(high, low)) / 44)
        filled = set()
        for m in meshes:
            for g in m.groups.values():
                if g.get("clear"):
                    continue
                for t in g["triangles"]:
                    a, b, c = (g["position"][i] for i in t)
                    n = max(1, int(max(length(sub(b, a)), length(sub(c, a)), length(sub(c, b))) / cell * 1.4) + 1)
                    for i in range(n + 1):
                        for j in range(n + 1 - i):
                            u, v = i / n, j / n
                            w = 1 - u - v
                            filled.add(
                                (
                                    int((a[0] * w + b[0] * u + c[0] * v) // cell),
                                    int((a[1] * w + b[1] * u + c[1] * v) // cell),
                                    int((a[2] * w + b[2] * u + c[2] * v) // cell),
                                )
                            )
        floor = low[1] - cell * 0.6 if ground else -1e9
        dark = (0.40, 0.30, 0.42)
        for g in self.groups.values():
            known = {}
            for i, (p, n) in enumerate(zip(g["position"], g["normal"])):
                key = (round(p[0], 3), round(p[1], 3), round(p[2], 3), round(n[0], 1), round(n[1], 1), round(n[2], 1))
                if key not in known:
                    start = add(p, mul(n, cell * 1.8))
                    total = hidden = 0.0
                    for d in DIRECTIONS:
                        facing = dot(d, n)
                        if facing < 0.12:
                            continue
                        facing *= 1.25 + d[1] * 0.75  # light comes from above
                        total += facing
                        for step in range(reach):
                            q = (
                                start[0] + d[0] * cell * step,
                                start[1] + d[1] * cell * step,
                                start[2] + d[2] * cell * step,
                            )
                            if q[1] < floor:
                                hidden += facing * 0.6 * (1 - step / reach)
                                break
                            if (int(q[0] // cell), int(q[1] // cell), int(q[2] // cell)) in filled:
                                hidden += facing * (1 - step / reach)
                                break
                    known[key] = min(1.0, 1.08 - strength * hidden / total) if total else 1.0
                k = known[key]
                c = g["colour"][i]
                g["colour"][i] = (*(min(1.0, c[a] * (dark[a] + (1 - dark[a]) * k)) for a in range(3)), c[3])
        return self


def ears(outline):
    """Triangles of a simple polygon, counter-clockwise."""
    rest, result = list(range(len(outline))), []

    def turn(a, b, c):
        return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])

    while len(rest) > 3:
        best = None
        for i in range(len(rest)):
            a, b, c = rest[i - 1], rest[i], rest[(i + 1) % len(rest)]
            pa, pb, pc = outline[a], outline[b], outline[c]
            area = turn(pa, pb, pc)
            if area <= 1e-12:
                continue
            if any(
                turn(pa, pb, outline[o]) >= 0 and turn(pb, pc, outline[o]) >= 0 and turn(pc, pa, outline[o]) >= 0
                for o in rest
                if o not in (a, b, c)
            ):
                continue
            reach = (pa[0] - pc[0]) ** 2 + (pa[1] - pc[1]) ** 2
            if best is None or reach < best[0]:
                best = (reach, i, (a, b, c))
        if best is None:
            break
        result.append(best[2])
        rest.pop(best[1])
    if len(rest) == 3:
        result.append(tuple(rest))
    return result


def bounds(points):
    return (tuple(min(p[a] for p in points) for a in range(3)), tuple(max(p[a] for p in points) for a in range(3)))


class Material:
    """What a material name means. texture is relative to the folder models/."""

    def __init__(
        self,
        texture=None,
        factor=(1, 1, 1, 1),
        rough=0.9,
        metal=0.0,
        blend=False,
        glow=None,
        both=False,
        cutout=False,
        values=None,
        keywords=None,
    ):
        """glow is a colour and how bright it shines; values and keywords are those that a .mat file can set."""
        self.texture, self.factor, self.rough, self.metal = texture, factor, rough, metal
        self.blend, self.glow, self.both, self.cutout = blend, glow, both, cutout
        self.values, self.keywords = values, keywords


def broad_tint(pictures_a_metre, strength):
    """Lightens and darkens wide patches of ground, so that nobody sees the rows of its picture."""
    return {"_BroadTex": "pictures/noise/clouds.png", "_BroadParams": [pictures_a_metre, strength, 0, 0]}


def linear(colour):
    """Colours of the palette are as people pick them, glTF wants them as light adds up."""
    return [*(c / 12.92 if c <= 0.04045 else ((c + 0.055) / 1.055) ** 2.4 for c in colour[:3]), *colour[3:]]


FLOWS = {"_FlowSpeed": [0.03, 0.05, 0, 0]}
FALLS = {"_FlowSpeed": [0, 0.9, 0, 0]}
MATERIALS = {
    "town": Material("textures/brush.png"),
    "tree": Material("textures/brush.png", keywords=["NEAR_FADE_ON"]),
    "paving": Material("textures/paving.png", values=broad_tint(0.045, 0.35)),
    "grass": Material("textures/grass.png", values=broad_tint(0.03, 0.6)),
    "water": Material("textures/water.png", (1, 1, 1, 0.82), rough=0.1, blend=True, values=FLOWS),
    "falling": Material("textures/water.png", (1, 1, 1, 0.7), rough=0.1, blend=True, values=FALLS),
    "glass": Material(None, (*palette.GLASS, 0.38), rough=0.05, blend=True, both=True),
    "glow": Material(None, (1, 1, 1, 1), glow=((1, 0.78, 0.45), 3)),
    # Of what dissolves before the player, and of buildings that fade while the player is in them.
    "fading": Material("textures/brush.png", keywords=["NEAR_FADE_ON"]),
    "fading_glow": Material(None, (1, 1, 1, 1), glow=((1, 0.78, 0.45), 3), keywords=["NEAR_FADE_ON"]),
    "fading_water": Material("textures/water.png", (1, 1, 1, 0.82), rough=0.1, blend=True, values=FLOWS, keywords=["NEAR_FADE_ON"]),
    "fading_falling": Material("textures/water.png", (1, 1, 1, 0.7), rough=0.1, blend=True, values=FALLS, keywords=["NEAR_FADE_ON"]),
}


class Model:
    """Nodes, meshes and clips of one file."""

    def __init__(self, name):
        self.name = name
        self.nodes = []  # dictionaries: name, parent, translation, rotation, scale, mesh
        self.number = {}
        self.joints = []
        self.clips = []  # (name, {(node name, "rotation" | "translation" | "scale"): [(time, value), ...]}, extras)
        self.world = {}

    def node(self, name, parent=None, translation=(0, 0, 0), rotation=None, scale=None, joint=False, mesh=None):
        self.number[name] = len(self.nodes)
        self.nodes.append(
            {
                "name": name,
                "parent": parent,
                "translation": translation,
                "rotation": rotation,
                "scale": scale,
                "mesh": mesh,
            }
        )
        base = self.world[parent] if parent else (0, 0, 0)
        self.world[name] = add(base, translation)  # joints are not turned at rest
        if joint:
            self.joints.append(name)
        return name

    def mesh(self, name, parent=None):
        mesh = Mesh(name)
        self.node(name, parent, mesh=mesh)
        return mesh

    def clip(self, name, tracks, loop=True, events=()):
        """events: {"time": seconds, "function": name, "text" or "number": what it gets}"""
        self.clips.append((name, tracks, {"loop": loop, "events": list(events)}))

    def meshes(self):
        return [n["mesh"] for n in self.nodes if n["mesh"]]

    def write(self, path, up="../"):
        """up leads from the file's folder to the folder models/."""
        data, views, accessors = bytearray(), [], []

        def store(values, code, kind, width, target=None, minmax=False, normalized=False):
            while len(data) % 4:
                data.append(0)
            flat = [v for item in values for v in item] if width > 1 else list(values)
            packed = struct.pack("<%d%s" % (len(flat), {5121: "B", 5123: "H", 5125: "I", 5126: "f"}[code]), *flat)
            views.append({"buffer": 0, "byteOffset": len(data), "byteLength": len(packed)})
            if target:
                views[-1]["target"] = target
            data.extend(packed)
            accessor = {"bufferView": len(views) - 1, "componentType": code, "count": len(values), "type": kind}
            if normalized:
                accessor["normalized"] = True
            if minmax:
                single = struct.unpack("<%df" % len(flat), packed)
                accessor["min"] = [min(single[i::width]) for i in range(width)]
                accessor["max"] = [max(single[i::width]) for i in range(width)]
            accessors.append(accessor)
            return len(accessors) - 1

        document = {
            "asset": {"version": "2.0", "generator": "content/generate"},
            "scene": 0,
            "scenes": [{"name": self.name, "nodes": [i for i, n in enumerate(self.nodes) if not n["parent"]]}],
            "nodes": [],
            "meshes": [],
            "materials": [],
            "accessors": accessors,
            "bufferViews": views,
        }
        images, materials = [], {}

        def material(name):
            if name in materials:
                return materials[name]
            m = MATERIALS[name]
            surface = {"baseColorFactor": linear(m.factor), "metallicFactor": m.metal, "roughnessFactor": m.rough}
            if m.texture:
                uri = up + m.texture
                if uri not in images:
                    images.append(uri)
                surface["baseColorTexture"] = {"index": images.index(uri)}
            entry = {"name": name, "pbrMetallicRoughness": surface}
            if m.blend:
                entry["alphaMode"] = "BLEND"
            if m.cutout:
                entry["alphaMode"] = "MASK"
            if m.both:
                entry["doubleSided"] = True
            if m.glow:
                colour, strength = m.glow
                entry["emissiveFactor"] = linear(colour)
                entry["extensions"] = {"KHR_materials_emissive_strength": {"emissiveStrength": strength}}
                document["extensionsUsed"] = ["KHR_materials_emissive_strength"]
            extras = {"values": m.values, "keywords": m.keywords}
            if m.values or m.keywords:
                entry["extras"] = {key: value for key, value in extras.items() if value}
            document["materials"].append(entry)
            materials[name] = len(document["materials"]) - 1
            return materials[name]

        for n in self.nodes:
            entry = {"name": n["name"]}
            if any(n["translation"]):
                entry["translation"] = [round(v, 6) for v in n["translation"]]
            if n["rotation"]:
                entry["rotation"] = [round(v, 7) for v in n["rotation"]]
            if n["scale"]:
                entry["scale"] = list(n["scale"])
            children = [i for i, c in enumerate(self.nodes) if c["parent"] == n["name"]]
            if children:
                entry["children"] = children
            mesh = n["mesh"]
            if mesh and any(g["triangles"] for g in mesh.groups.values()):
                primitives, skinned = [], False
                for name, g in mesh.groups.items():
                    count = len(g["position"])
                    attributes = {
                        "POSITION": store(g["position"], 5126, "VEC3", 3, 34962, True),
                        "NORMAL": store(g["normal"], 5126, "VEC3", 3, 34962),
                        "TEXCOORD_0": store(g["uv"], 5126, "VEC2", 2, 34962),
                        "COLOR_0": store(
                            [tuple(round(min(1, max(0, v)) * 65535) for v in linear(c)) for c in g["colour"]],
                            5123,
                            "VEC4",
                            4,
                            34962,
                            normalized=True,
                        ),
                    }
                    if mesh.light_uv:
                        attributes["TEXCOORD_1"] = store([mesh.light_uv(p) for p in g["position"]], 5126, "VEC2", 2, 34962)
                    if any(g["bones"]):
                        skinned = True
                        joints, weights = [], []
                        for bones in g["bones"]:
                            best = sorted(((w, self.joints.index(b)) for b, w in bones if w > 1e-3), reverse=True)[:4]
                            total = sum(w for w, _ in best)
                            best += [(0, 0)] * (4 - len(best))
                            joints.append(tuple(j for _, j in best))
                            weights.append(tuple(w / total for w, _ in best))
                        attributes["JOINTS_0"] = store(joints, 5121, "VEC4", 4, 34962)
                        attributes["WEIGHTS_0"] = store(weights, 5126, "VEC4", 4, 34962)
                    flat = [i for t in g["triangles"] for i in t]
                    indices = store(flat, 5123 if count < 65536 else 5125, "SCALAR", 1, 34963)
                    primitives.append({"attributes": attributes, "indices": indices, "material": material(name)})
                    if mesh.morphs:
                        primitives[-1]["targets"] = [
                            {"POSITION": store([way(p, t) for p, t in zip(g["position"], g["tags"])], 5126, "VEC3", 3, 34962, True)}
                            for way in mesh.morphs.values()
                        ]
                document["meshes"].append({"name": mesh.name, "primitives": primitives})
                if mesh.morphs:
                    document["meshes"][-1]["extras"] = {"targetNames": list(mesh.morphs)}
                entry["mesh"] = len(document["meshes"]) - 1
                if skinned:
                    entry["skin"] = 0
            document["nodes"].append(entry)
        if self.joints:
            inverse = []
            for name in self.joints:
                x, y, z = self.world[name]
                inverse.append((1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -x, -y, -z, 1))
            document["skins"] = [
                {
                    "name": self.name,
                    "joints": [self.number[j] for j in self.joints],
                    "skeleton": self.number[self.joints[0]],
                    "inverseBindMatrices": store(inverse, 5126, "MAT4", 16),
                }
            ]
        if self.clips:
            document["animations"] = []
            for name, tracks, extras in self.clips:
                samplers, channels, times = [], [], {}
                for (node, path_), keys in tracks.items():
                    moments = tuple(round(t, 5) for t, _ in keys)
                    if moments not in times:
                        times[moments] = store(moments, 5126, "SCALAR", 1, minmax=True)
                    width = 4 if path_ == "rotation" else 3
                    samplers.append(
                        {
                            "input": times[moments],
                            "interpolation": "LINEAR",
                            "output": store([v for _, v in keys], 5126, "VEC%d" % width, width),
                        }
                    )
                    channels.append(
                        {"sampler": len(samplers) - 1, "target": {"node": self.number[node], "path": path_}}
                    )
                document["animations"].append(
                    {"name": name, "samplers": samplers, "channels": channels, "extras": extras}
                )
        if images:
            document["images"] = [{"uri": uri} for uri in images]
            document["samplers"] = [{"magFilter": 9729, "minFilter": 9987, "wrapS": 10497, "wrapT": 10497}]
            document["textures"] = [{"source": i, "sampler": 0} for i in range(len(images))]
        for empty in ("meshes", "materials"):
            if not document[empty]:
                del document[empty]
        document["buffers"] = [{"byteLength": len(data)}]
        text = json.dumps(document, separators=(",", ":")).encode()
        text += b" " * (-len(text) % 4)
        data += b"\0" * (-len(data) % 4)
        with open(path, "wb") as file:
            file.write(struct.pack("<4sII", b"glTF", 2, 28 + len(text) + len(data)))
            file.write(struct.pack("<I4s", len(text), b"JSON") + text)
            file.write(struct.pack("<I4s", len(data), b"BIN\0") + data)
