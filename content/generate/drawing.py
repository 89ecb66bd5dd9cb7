"""Draws smooth shapes and noise into pictures, and writes PNG and JPEG.

    c = Canvas(128, 128)
    c.fill(circle(64, 64, 50), linear((0, 14), (0, 114), palette.AMBER, palette.CORAL))
    c.png("coin.png")

Coordinates are pixels, y down. A shape is a list of outlines; where outlines run the other way round they cut holes.
A paint is a colour (r, g, b or r, g, b, a) or a function (x, y) -> (r, g, b, a).
"""
import math
import random
import re
import struct
import zlib


# ---- shapes ----


def circle(x, y, rx, ry=None, turn=0.0, steps=None):
    ry = rx if ry is None else ry
    steps = steps or max(16, int(6 * math.sqrt(max(rx, ry)) + 8))
    c, s = math.cos(math.radians(turn)), math.sin(math.radians(turn))
    points = []
    for i in range(steps):
        a = 2 * math.pi * i / steps
        u, v = rx * math.cos(a), ry * math.sin(a)
        points.append((x + u * c - v * s, y + u * s + v * c))
    return [points]


def ring(x, y, outer, inner):
    return [circle(x, y, outer)[0], circle(x, y, inner)[0][::-1]]


def box(x, y, w, h, r=0):
    """r is one radius or four: top left, top right, bottom right, bottom left."""
    r = r if isinstance(r, (tuple, list)) else (r,) * 4
    r = [min(v, w / 2, h / 2) for v in r]
    points = []
    for k, (cx, cy) in enumerate(
        ((x + r[0], y + r[0]), (x + w - r[1], y + r[1]), (x + w - r[2], y + h - r[2]), (x + r[3], y + h - r[3]))
    ):
        steps = max(1, int(r[k] ** 0.5 * 3)) if r[k] else 0
        for i in range(steps + 1):
            a = math.pi + k * math.pi / 2 + (math.pi / 2 * i / steps if steps else 0)
            points.append((cx + r[k] * math.cos(a), cy + r[k] * math.sin(a)))
    return [points]


def star(x, y, outer, inner, count, turn=-90):
    return [
        [
            (
                x + (inner if i % 2 else outer) * math.cos(math.radians(turn) + math.pi * i / count),
                y + (inner if i % 2 else outer) * math.sin(math.radians(turn) + math.pi * i / count),
            )
            for i in range(count * 2)
        ]
    ]


def path(text, scale=1.0, dx=0.0, dy=0.0):
    """The commands M L H V C Q Z of SVG paths, absolute and relative."""
    tokens = re.findall(r"[A-Za-z]|-?\d*\.?\d+", text)
    outlines, points, i, command, x, y = [], [], 0, "", 0.0, 0.0

    def number():
        nonlocal i
        i += 1
        return float(tokens[i - 1])

    while i < len(tokens):
        if tokens[i].isalpha():
            command = tokens[i]
            i += 1
            if command in "Zz":
                if points:
                    outlines.append(points)
                    x, y = points[0]
                points = []
                continue
        ox, oy = (x, y) if command.islower() else (0.0, 0.0)
        kind = command.upper()
        if kind == "M":
            if points:
                outlines.append(points)
            x, y = ox + number(), oy + number()
            points = [(x, y)]
            command = "l" if command == "m" else "L"
        elif kind == "L":
            x, y = ox + number(), oy + number()
            points.append((x, y))
        elif kind == "H":
            x = ox + number()
            points.append((x, y))
        elif kind == "V":
            y = oy + number()
            points.append((x, y))
        else:
            if not points:
                points = [(x, y)]
            n = 3 if kind == "C" else 2
            p = [(x, y)] + [(ox + number(), oy + number()) for _ in range(n)]
            steps = 14
            for k in range(1, steps + 1):
                t, u = k / steps, 1 - k / steps
                w = (u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t) if n == 3 else (u * u, 2 * u * t, t * t)
                points.append((sum(a * q[0] for a, q in zip(w, p)), sum(a * q[1] for a, q in zip(w, p))))
            x, y = p[-1]
    if points:
        outlines.append(points)
    return [[(px * scale + dx, py * scale + dy) for px, py in o] for o in outlines]


def area(outline):
    return sum(outline[i - 1][0] * p[1] - p[0] * outline[i - 1][1] for i, p in enumerate(outline)) / 2


def stroke(shape, width, closed=True, taper=None):
    """The line along a shape's outlines, with round joints. taper(t from 0 to 1) scales the width."""
    result = []
    for outline in shape:
        points = [p for i, p in enumerate(outline) if i == 0 or math.dist(p, outline[i - 1]) > 1e-3]
        if closed and len(points) > 1 and math.dist(points[0], points[-1]) < 1e-3:
            points.pop()
        count = len(points)
        if count < 2:
            result += circle(*points[0], width / 2) if points else []
            continue
        pieces = count if closed else count - 1
        angles = [
            math.atan2(points[(i + 1) % count][1] - points[i][1], points[(i + 1) % count][0] - points[i][0])
            for i in range(pieces)
        ]
        lengths = [math.dist(points[i], points[(i + 1) % count]) for i in range(pieces)]
        along, total = [0.0], sum(lengths)
        for l in lengths:
            along.append(along[-1] + l)
        radii = [width / 2 * (taper(along[i] / total) if taper else 1) for i in range(count)]
        sides = ([], [])

        def arc(side, p, r, start, turn):
            steps = max(2, int(abs(turn) * (2 + r**0.5)) + 1)
            side += [
                (p[0] + r * math.cos(start + turn * k / steps), p[1] + r * math.sin(start + turn * k / steps))
                for k in range(steps + 1)
            ]

        for i, (p, r) in enumerate(zip(points, radii)):
            if not closed and i in (0, count - 1):
                a = angles[0] if i == 0 else angles[-1]
                for side, s in zip(sides, (-1, 1)):
                    side.append((p[0] - s * r * math.sin(a), p[1] + s * r * math.cos(a)))
                continue
            before, after = angles[i - 1], angles[i]
            turn = (after - before + math.pi) % (2 * math.pi) - math.pi
            for side, s in zip(sides, (-1, 1)):
                if abs(turn) < 0.35:
                    a, k = before + turn / 2, r / math.cos(turn / 2)
                    side.append((p[0] - s * k * math.sin(a), p[1] + s * k * math.cos(a)))
                elif turn * s < 0:  # the outer side of the bend
                    arc(side, p, r, before + s * math.pi / 2, turn)
                else:
                    side += [
                        (p[0] - s * r * math.sin(before), p[1] + s * r * math.cos(before)),
                        p,
                        (p[0] - s * r * math.sin(after), p[1] + s * r * math.cos(after)),
                    ]
        if closed:
            result += [sides[0], sides[1][::-1]]
        else:
            ends = []
            arc(ends, points[-1], radii[-1], angles[-1] - math.pi / 2, math.pi)
            start = []
            arc(start, points[0], radii[0], angles[0] + math.pi / 2, math.pi)
            result.append(sides[0] + ends[1:-1] + sides[1][::-1] + start[1:-1])
    if not closed:  # strokes that cross must wind alike
        result = [o if area(o) > 0 else o[::-1] for o in result]
    return result


def moved(shape, dx=0.0, dy=0.0, scale=1.0, turn=0.0, about=(0, 0)):
    c, s = math.cos(math.radians(turn)) * scale, math.sin(math.radians(turn)) * scale
    ax, ay = about
    return [
        [(ax + dx + (x - ax) * c - (y - ay) * s, ay + dy + (x - ax) * s + (y - ay) * c) for x, y in o] for o in shape
    ]


def mirrored(shape, x):
    return [[(2 * x - px, py) for px, py in reversed(o)] for o in shape]


# ---- paints ----


def _ramp(stops):
    if not isinstance(stops[0][0], (int, float)) or len(stops[0]) != 2:
        stops = [(i / (len(stops) - 1), c) for i, c in enumerate(stops)]
    table, k = [], 0
    for i in range(257):
        t = i / 256
        while k < len(stops) - 2 and t > stops[k + 1][0]:
            k += 1
        (t0, a), (t1, b) = stops[k], stops[k + 1]
        u = min(1, max(0, (t - t0) / max(1e-6, t1 - t0)))
        a, b = (*a, 1.0)[:4], (*b, 1.0)[:4]
        table.append(tuple(p + (q - p) * u for p, q in zip(a, b)))
    return table


def linear(a, b, *stops):
    """stops are colours at even distances, or (place, colour)."""
    table = _ramp(stops)
    dx, dy = b[0] - a[0], b[1] - a[1]
    k = 256 / (dx * dx + dy * dy)
    ax, ay = a

    def paint(x, y):
        t = int(((x - ax) * dx + (y - ay) * dy) * k)
        return table[0 if t < 0 else 256 if t > 256 else t]

    return paint


def radial(centre, radius, *stops):
    table = _ramp(stops)
    cx, cy = centre
    k = 256 / radius

    def paint(x, y):
        t = int(math.sqrt((x - cx) ** 2 + (y - cy) ** 2) * k)
        return table[256 if t > 256 else t]

    return paint


# ---- masks: how much of each pixel a shape covers ----


def _cover(shape, width, height):
    xs = [p[0] for o in shape for p in o]
    ys = [p[1] for o in shape for p in o]
    if not xs:
        return 0, 0, 0, 0, []
    x0, y0 = max(0, math.floor(min(xs))), max(0, math.floor(min(ys)))
    w, h = min(width, math.ceil(max(xs)) + 1) - x0, min(height, math.ceil(max(ys)) + 1) - y0
    if w <= 0 or h <= 0:
        return 0, 0, 0, 0, []
    step = w + 2
    total = [0.0] * (step * h)
    for outline in shape:
        px, py = outline[-1][0] - x0, outline[-1][1] - y0
        for qx, qy in outline:
            qx -= x0
            qy -= y0
            ax, ay, bx, by, sign = (px, py, qx, qy, 1.0) if py < qy else (qx, qy, px, py, -1.0)
            px, py = qx, qy
            if by <= 0 or ay >= h or ay == by:
                continue
            slope = (bx - ax) / (by - ay)
            x = ax
            if ay < 0:
                x -= ay * slope
                ay = 0.0
            for row in range(int(ay), min(h, math.ceil(by))):
                dy = (by if by < row + 1 else row + 1) - (ay if ay > row else row)
                following = x + slope * dy
                d = dy * sign
                u, v = (x, following) if x < following else (following, x)
                x = following
                u = 0.0 if u < 0 else w if u > w else u
                v = 0.0 if v < 0 else w if v > w else v
                i, j = int(u), math.ceil(v)
                k = row * step + i
                if j <= i + 1:
                    m = d * ((u + v) * 0.5 - i)
                    total[k] += d - m
                    total[k + 1] += m
                else:
                    s = d / (v - u)
                    f = 1 - (u - i)
                    before = 0.5 * s * f * f
                    total[k] += before
                    for c in range(1, j - i - 1):
                        now = s * (f + c - 0.5)
                        total[k + c] += now - before
                        before = now
                    g = v - (j - 1)
                    now = d - 0.5 * s * g * g
                    total[k + j - i - 1] += now - before
                    total[k + j - i] += d - now
    rows = []
    for row in range(h):
        s, line = 0.0, []
        for v in total[row * step : row * step + w]:
            s += v
            a = s if s >= 0 else -s
            line.append(1.0 if a > 0.9985 else a)
        rows.append(line)
    return x0, y0, w, h, rows


def _blur_line(line, radius):
    n = 2 * radius + 1
    padded = [0.0] * (radius + 1) + line + [0.0] * radius
    s = sum(padded[:n])
    result = []
    for i in range(len(line)):
        s += padded[i + n] - padded[i]
        result.append(s / n)
    return result


class Canvas:
    def __init__(self, width, height, colour=None):
        self.width, self.height = width, height
        c = (*colour, 1.0)[:4] if colour else (0.0, 0.0, 0.0, 0.0)
        n = width * height
        self.r, self.g, self.b, self.a = ([v] * n for v in (c[0] * c[3], c[1] * c[3], c[2] * c[3], c[3]))

    def mask(self, shape, blur=0):
        """Coverage of a shape as (x, y, width, height, rows), softened by about blur pixels."""
        if not blur:
            return _cover(shape, self.width, self.height)
        r = max(1, round(blur / 2))
        pad = r * 3 + 1
        x, y, w, h, rows = _cover(
            [[(px + pad, py + pad) for px, py in o] for o in shape], self.width + 2 * pad, self.height + 2 * pad
        )
        rows = [[0.0] * pad + line + [0.0] * pad for line in rows]
        rows = [[0.0] * (w + 2 * pad) for _ in range(pad)] + rows + [[0.0] * (w + 2 * pad) for _ in range(pad)]
        for _ in range(3):
            rows = [_blur_line(line, r) for line in rows]
        columns = [list(c) for c in zip(*rows)]
        for _ in range(3):
            columns = [_blur_line(c, r) for c in columns]
        rows = [list(c) for c in zip(*columns)]
        x, y = x - 2 * pad, y - 2 * pad
        left, top = max(0, -x), max(0, -y)
        rows = [line[left : max(left, self.width - x)] for line in rows[top : max(top, self.height - y)]]
        return max(0, x), max(0, y), len(rows[0]) if rows else 0, len(rows), rows

    def fill(self, shape, paint, opacity=1.0, blur=0, inside=None, glow=False, erase=False):
        """inside limits the drawing to another shape; glow adds light instead of covering; erase makes holes."""
        x0, y0, w, h, rows = self.mask(shape, blur)
        if inside is not None:
            ix, iy, iw, ih, irows = inside if isinstance(inside, tuple) else self.mask(inside)
            for y in range(h):
                k = y + y0 - iy
                line = irows[k] if 0 <= k < ih else None
                rows[y] = (
                    [0.0] * w
                    if line is None
                    else [v * line[x + x0 - ix] if v and 0 <= x + x0 - ix < iw else 0.0 for x, v in enumerate(rows[y])]
                )
        R, G, B, A, live = self.r, self.g, self.b, self.a, callable(paint)
        if not live:
            cr, cg, cb, ca = (*paint, 1.0)[:4]
        for y in range(h):
            i = (y + y0) * self.width + x0 - 1
            for x, v in enumerate(rows[y]):
                i += 1
                if v <= 0.0015:
                    continue
                if live:
                    cr, cg, cb, ca = paint(x + x0 + 0.5, y + y0 + 0.5)
                s = v * ca * opacity
                if erase:
                    t = 1 - s
                    R[i] *= t
                    G[i] *= t
                    B[i] *= t
                    A[i] *= t
                    continue
                t = 1.0 if glow else 1 - s
                R[i] = R[i] * t + cr * s
                G[i] = G[i] * t + cg * s
                B[i] = B[i] * t + cb * s
                if not glow:
                    A[i] = A[i] * t + s

    def line(self, points, width, paint, taper=None, **more):
        self.fill(stroke([points], width, False, taper), paint, **more)

    def paste(self, other, x0, y0, opacity=1.0):
        for y in range(other.height):
            if not 0 <= y + y0 < self.height:
                continue
            for x in range(max(0, -x0), min(other.width, self.width - x0)):
                j, i = y * other.width + x, (y + y0) * self.width + x + x0
                a = other.a[j] * opacity
                if a:
                    t = 1 - a
                    self.r[i] = self.r[i] * t + other.r[j] * opacity
                    self.g[i] = self.g[i] * t + other.g[j] * opacity
                    self.b[i] = self.b[i] * t + other.b[j] * opacity
                    self.a[i] = self.a[i] * t + a

    def part(self, x0, y0, w, h):
        result = Canvas(w, h)
        for name in "rgba":
            source = getattr(self, name)
            setattr(
                result,
                name,
                [v for y in range(y0, y0 + h) for v in source[y * self.width + x0 : y * self.width + x0 + w]],
            )
        return result

    def half(self):
        """Half the size, each pixel the mean of four."""
        result = Canvas(self.width // 2, self.height // 2)
        w = self.width
        for name in "rgba":
            s = getattr(self, name)
            setattr(
                result,
                name,
                [
                    (s[i] + s[i + 1] + s[i + w] + s[i + w + 1]) / 4
                    for y in range(0, result.height * 2, 2)
                    for i in range(y * w, y * w + result.width * 2, 2)
                ],
            )
        return result

    def bytes(self, dither=False):
        """Red, green, blue, alpha, not multiplied by alpha. Clear pixels keep the colour of their row's neighbours."""
        out = bytearray(4 * len(self.r))
        noise = random.Random(5)
        offsets = [noise.random() for _ in range(4099)] if dither else [0.5]
        n, last = len(offsets), (0, 0, 0)
        for i, (r, g, b, a) in enumerate(zip(self.r, self.g, self.b, self.a)):
            o = offsets[i % n]
            if a > 0.002:
                k = 255 / a
                r, g, b = int(r * k + o), int(g * k + o), int(b * k + o)
                last = (r if r < 255 else 255, g if g < 255 else 255, b if b < 255 else 255)
                out[4 * i + 3] = min(255, int(a * 255 + 0.5))
            out[4 * i], out[4 * i + 1], out[4 * i + 2] = last
        return out

    def png(self, name, dither=False):
        write_png(name, self.width, self.height, self.bytes(dither))

    def jpeg(self, name, quality=88):
        write_jpeg(name, self.width, self.height, self.bytes(), quality)


# ---- noise ----


def noise(width, height, cells_x, cells_y, seed):
    """A field from 0 to 1 that repeats at its edges, as a list of rows' values."""
    rng = random.Random(seed)
    grid = [[rng.random() for _ in range(cells_x)] for _ in range(cells_y)]

    def places(size, cells):
        result = []
        for i in range(size):
            p = i * cells / size
            k = int(p)
            t = p - k
            result.append((k % cells, (k + 1) % cells, t * t * t * (t * (t * 6 - 15) + 10)))
        return result

    across, field = places(width, cells_x), []
    lines = [[g[a] + (g[b] - g[a]) * t for a, b, t in across] for g in grid]
    for a, b, t in places(height, cells_y):
        field += [u + (v - u) * t for u, v in zip(lines[a], lines[b])]
    return field


def clouds(width, height, cells_x, cells_y, seed, octaves=5, gain=0.5):
    """Layers of noise, each finer and weaker, from 0 to 1."""
    total, weight, sum_ = None, 1.0, 0.0
    for k in range(octaves):
        layer = noise(width, height, min(width, cells_x << k), min(height, cells_y << k), seed * 31 + k)
        total = [v * weight for v in layer] if total is None else [t + v * weight for t, v in zip(total, layer)]
        sum_ += weight
        weight *= gain
    return [v / sum_ for v in total]


# ---- files ----


def write_png(name, width, height, data):
    """data is red, green, blue, alpha. Pictures without a clear pixel are stored without alpha."""
    solid = all(v == 255 for v in data[3::4])
    size = 3 if solid else 4
    if solid:
        packed = bytearray(width * height * 3)
        for c in range(3):
            packed[c::3] = data[c::4]
        data = packed
    stride, raw, previous = width * size, bytearray(), bytes(width * size)
    for y in range(height):
        line = bytes(data[y * stride : (y + 1) * stride])
        left = bytes(size) + line[:-size]
        sub = bytes((a - b) & 255 for a, b in zip(line, left))
        up = bytes((a - b) & 255 for a, b in zip(line, previous))
        mean = bytes((a - ((b + c) >> 1)) & 255 for a, b, c in zip(line, left, previous))
        best = min(
            ((sum(v if v < 128 else 256 - v for v in f), k, f) for k, f in ((0, line), (1, sub), (2, up), (3, mean)))
        )
        raw.append(best[1])
        raw += best[2]
        previous = line

    def chunk(kind, body):
        return struct.pack(">I", len(body)) + kind + body + struct.pack(">I", zlib.crc32(kind + body))

    with open(name, "wb") as file:
        file.write(
            b"\x89PNG\r\n\x1a\n"
            + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 2 if solid else 6, 0, 0, 0))
            + chunk(b"IDAT", zlib.compress(bytes(raw), 9))
            + chunk(b"IEND", b"")
        )


def read_png(name):
    """The pictures that write_png wrote: width, height, bytes a pixel, rows of bytes."""
    with open(name, "rb") as file:
        data = file.read()
    place, body, width, height, size = 8, b"", 0, 0, 4
    while place < len(data):
        n, kind = struct.unpack(">I4s", data[place : place + 8])
        part = data[place + 8 : place + 8 + n]
        if kind == b"IHDR":
            width, height, _, colour = struct.unpack(">IIBB", part[:10])
            size = 3 if colour == 2 else 4
        elif kind == b"IDAT":
            body += part
        place += n + 12
    raw, stride, rows = zlib.decompress(body), width * size, []
    previous = bytearray(stride)
    for y in range(height):
        kind, line = raw[y * (stride + 1)], bytearray(raw[y * (stride + 1) + 1 : (y + 1) * (stride + 1)])
        if kind == 2:
            line = bytearray((a + b) & 255 for a, b in zip(line, previous))
        elif kind:
            for i in range(stride):
                left = line[i - size] if i >= size else 0
                line[i] = (line[i] + (left if kind == 1 else (left + previous[i]) >> 1)) & 255
        rows.append(line)
        previous = line
    return width, height, size, rows


ZIGZAG = sorted(range(64), key=lambda i: (i // 8 + i % 8, i // 8 if (i // 8 + i % 8) % 2 else i % 8))
LUMA = (
    16,
    11,
    10,
    16,
    24,
    40,
    51,
    61,
    12,
    12,
    14,
    19,
    26,
    58,
    60,
    55,
    14,
    13,
    16,
    24,
    40,
    57,
    69,
    56,
    14,
    17,
    22,
    29,
    51,
    87,
    80,
    62,
    18,
    22,
    37,
    56,
    68,
    109,
    103,
    77,
    24,
    35,
    55,
    64,
    81,
    104,
    113,
    92,
    49,
    64,
    78,
    87,
    103,
    121,
    120,
    101,
    72,
    92,
    95,
    98,
    112,
    100,
    103,
    99,
)
CHROMA = (
    17,
    18,
    24,
    47,
    99,
    99,
    99,
    99,
    18,
    21,
    26,
    66,
    99,
    99,
    99,
    99,
    24,
    26,
    56,
    99,
    99,
    99,
    99,
    99,
    47,
    66,
    99,
    99,
    99,
    99,
    99,
    99,
) + (99,) * 32
COSINE = [
    [math.cos((2 * x + 1) * u * math.pi / 16) * (math.sqrt(0.125) if u == 0 else 0.5) for x in range(8)]
    for u in range(8)
]


def _code(frequencies):
    """Huffman code lengths of at most 16 bits for the symbols used, as JPEG stores them."""
    weight = [(f, [s]) for s, f in sorted(frequencies.items())] + [(0, [-1])]  # -1 keeps the all-ones code free
    length = {s: 0 for _, g in weight for s in g}
    while len(weight) > 1:
        weight.sort(key=lambda w: (w[0], -min(w[1])))
        (fa, a), (fb, b) = weight[0], weight[1]
        for s in a + b:
            length[s] += 1
        weight = weight[2:] + [(fa + fb, a + b)]
    counts = [0] * 64
    for l in length.values():
        counts[l] += 1
    for i in range(63, 16, -1):
        while counts[i] > 0:
            j = i - 2
            while counts[j] == 0:
                j -= 1
            counts[i] -= 2
            counts[i - 1] += 1
            counts[j + 1] += 2
            counts[j] -= 1
    longest = max(i for i in range(17) if counts[i])
    counts[longest] -= 1
    symbols = sorted((s for s in length if s >= 0), key=lambda s: (length[s], s))
    codes, code, k = {}, 0, 0
    for bits in range(1, 17):
        for _ in range(counts[bits]):
            codes[symbols[k]] = (code, bits)
            code += 1
            k += 1
        code <<= 1
    return counts[1:17], symbols, codes


def write_jpeg(name, width, height, data, quality=88):
    """Baseline JPEG with colour at half resolution and codes fitted to the picture."""
    factor = 5000 / quality if quality < 50 else 200 - 2 * quality
    tables = [[min(255, max(1, int((v * factor + 50) / 100))) for v in t] for t in (LUMA, CHROMA)]
    w, h = -(-width // 16) * 16, -(-height // 16) * 16
    planes = [[], [], []]
    for y in range(h):
        row = data[min(y, height - 1) * width * 4 : (min(y, height - 1) + 1) * width * 4]
        r, g, b = (list(row[c::4]) + [row[4 * width - 4 + c]] * (w - width) for c in range(3))
        planes[0].append([0.299 * p + 0.587 * q + 0.114 * s - 128 for p, q, s in zip(r, g, b)])
        planes[1].append([-0.168736 * p - 0.331264 * q + 0.5 * s for p, q, s in zip(r, g, b)])
        planes[2].append([0.5 * p - 0.418688 * q - 0.081312 * s for p, q, s in zip(r, g, b)])
    for c in (1, 2):
        p = planes[c]
        planes[c] = [[(a[x] + a[x + 1] + b[x] + b[x + 1]) / 4 for x in range(0, w, 2)] for a, b in zip(p[::2], p[1::2])]

    def block(plane, x, y, table):
        rows = []
        for line in plane[y : y + 8]:
            a, b, c, d, e, f, g, h_ = line[x : x + 8]
            rows.append(
                [a * k[0] + b * k[1] + c * k[2] + d * k[3] + e * k[4] + f * k[5] + g * k[6] + h_ * k[7] for k in COSINE]
            )
        columns = []
        for a, b, c, d, e, f, g, h_ in zip(*rows):
            columns.append(
                [a * k[0] + b * k[1] + c * k[2] + d * k[3] + e * k[4] + f * k[5] + g * k[6] + h_ * k[7] for k in COSINE]
            )
        return [round(columns[i % 8][i // 8] / table[i]) for i in ZIGZAG]

    stream, last, used = [], [0, 0, 0], [{}, {}, {}, {}]  # codes: luma DC, luma AC, chroma DC, chroma AC

    def symbol(table, value, extra, bits):
        stream.append((table, value, extra, bits))
        used[table][value] = used[table].get(value, 0) + 1

    def amount(value):
        bits = abs(value).bit_length()
        return bits, value if value >= 0 else value + (1 << bits) - 1

    def encode(c, values):
        kind = 0 if c == 0 else 2
        bits, extra = amount(values[0] - last[c])
        last[c] = values[0]
        symbol(kind, bits, extra, bits)
        run = 0
        end = max((i for i in range(1, 64) if values[i]), default=0)
        for v in values[1 : end + 1]:
            if v == 0:
                run += 1
                continue
            while run > 15:
                symbol(kind + 1, 0xF0, 0, 0)
                run -= 16
            bits, extra = amount(v)
            symbol(kind + 1, run << 4 | bits, extra, bits)
            run = 0
        if end < 63:
            symbol(kind + 1, 0, 0, 0)

    for y in range(0, h, 16):
        for x in range(0, w, 16):
            for dy, dx in ((0, 0), (0, 8), (8, 0), (8, 8)):
                encode(0, block(planes[0], x + dx, y + dy, tables[0]))
            for c in (1, 2):
                encode(c, block(planes[c], x // 2, y // 2, tables[1]))
    codes = [_code(u) for u in used]
    out, store, held = bytearray(), 0, 0
    for table, value, extra, bits in stream:
        code, n = codes[table][2][value]
        store = (store << n + bits) | code << bits | extra
        held += n + bits
        while held >= 8:
            byte = store >> held - 8 & 255
            out.append(byte)
            if byte == 255:
                out.append(0)
            held -= 8
        store &= (1 << held) - 1
    if held:
        byte = (store << 8 - held | (1 << 8 - held) - 1) & 255
        out += bytes([byte, 0] if byte == 255 else [byte])

    def segment(marker, body):
        return struct.pack(">BBH", 255, marker, len(body) + 2) + body

    with open(name, "wb") as file:
        file.write(b"\xff\xd8" + segment(0xE0, b"JFIF\0\1\1\0\0\1\0\1\0\0"))
        for i, t in enumerate(tables):
            file.write(segment(0xDB, bytes([i]) + bytes(t[k] for k in ZIGZAG)))
        file.write(
            segment(0xC0, struct.pack(">BHHB", 8, height, width, 3) + bytes([1, 0x22, 0, 2, 0x11, 1, 3, 0x11, 1]))
        )
        for i, (counts, symbols, _) in enumerate(codes):
            file.write(segment(0xC4, bytes([(i % 2) << 4 | i // 2]) + bytes(counts) + bytes(symbols)))
        file.write(segment(0xDA, bytes([3, 1, 0, 2, 0x11, 3, 0x11, 0, 63, 0])) + bytes(out) + b"\xff\xd9")
