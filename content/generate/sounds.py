"""Synthesised sounds and two music loops, written as Ogg Vorbis by oggenc."""
import math
import os
import random
import struct
import subprocess

RATE = 44100
TAU = 2 * math.pi


def save(path, channels, quality=3, peak=0.85):
    """channels is one list of samples or two. They are scaled to the same loudest point."""
    top = max(max(abs(v) for v in c) for c in channels) or 1
    k = 32000 * peak / top
    frames = [int(v * k) for frame in zip(*channels) for v in frame]
    body = struct.pack("<%dh" % len(frames), *frames)
    n = len(channels)
    head = struct.pack(
        "<4sI4s4sIHHIIHH4sI",
        b"RIFF",
        36 + len(body),
        b"WAVE",
        b"fmt ",
        16,
        1,
        n,
        RATE,
        RATE * 2 * n,
        2 * n,
        16,
        b"data",
        len(body),
    )
    subprocess.run(
        ["oggenc", "-Q", "-q", str(quality), "--serial", "1", "-o", path, "-"], input=head + body, check=True
    )


# ---- tools ----


def tone(f0, f1, seconds, decay=4.0, attack=0.004, partials=((1, 1.0),), vibrato=0.0):
    """A tone gliding from f0 to f1; partials are (multiple, loudness)."""
    n, out, phase = int(RATE * seconds), [], 0.0
    for i in range(n):
        t = i / RATE
        f = f0 + (f1 - f0) * (i / n)
        phase += TAU * f / RATE * (1 + vibrato * math.sin(TAU * 5.5 * t))
        e = min(1, t / attack) * math.exp(-decay * t / seconds) * min(1, (n - i) / 200)
        out.append(e * sum(a * math.sin(phase * k) for k, a in partials))
    return out


def noise(seconds, seed, low=0.0, high=1.0, shape=None):
    """Hiss; low and high are the filter's ends, 0 to 1, as numbers or functions of t from 0 to 1."""
    rng, n = random.Random(seed), int(RATE * seconds)
    a = b = 0.0
    out = []
    for i in range(n):
        t = i / n
        v = rng.uniform(-1, 1)
        a += (v - a) * (high(t) if callable(high) else high)
        b += (a - b) * (low(t) if callable(low) else low)
        out.append((a - b if low else a) * (shape(t) if shape else 1) * min(1, (n - i) / 300))
    return out


def mix(*layers):
    """layers are (samples, start in seconds, loudness)."""
    n = max(len(s) + int(at * RATE) for s, at, _ in layers)
    out = [0.0] * n
    for s, at, gain in layers:
        k = int(at * RATE)
        out[k : k + len(s)] = [a + b * gain for a, b in zip(out[k : k + len(s)], s)]
    return out


def fade(power, peak=0.0):
    """Rises until peak, then falls."""
    return lambda t: (t / peak if t < peak else ((1 - t) / (1 - peak)) ** power)


BELL = ((1, 1.0), (2.76, 0.35), (5.4, 0.15))
WOOD = ((1, 1.0), (3.9, 0.25))


def step(seed, ground):
    rng = random.Random(seed)
    if ground == "stone":
        return mix(
            (tone(150 + rng.uniform(-15, 15), 80, 0.08, 7), 0, 0.7),
            (noise(0.05, seed, 0.05, 0.45, fade(3)), 0, 0.6),
            (noise(0.06, seed + 1, 0.10, 0.6, fade(4)), 0.035, 0.28),
        )
    return mix(
        (tone(95, 60, 0.09, 6), 0, 0.45),
        (
            noise(0.16, seed, 0.12, 0.35, lambda t: fade(2, 0.15)(t) * (0.5 + 0.5 * abs(math.sin(t * 23 + seed)))),
            0,
            0.8,
        ),
    )


def effects():
    whoosh = noise(0.30, 5, lambda t: 0.03 + 0.1 * t, lambda t: 0.10 + 0.5 * math.sin(math.pi * t), fade(1.4, 0.45))
    drops = random.Random(9)
    n = 8
    hiss = noise(n + 1, 31, 0.02, 0.22)
    water = [a * (0.8 + 0.2 * math.sin(TAU * i / RATE / 4)) for i, a in enumerate(hiss[: n * RATE])]
    for i in range(RATE):  # the end runs into the start
        k = i / RATE
        water[i] = water[i] * math.sqrt(k) + hiss[n * RATE + i] * math.sqrt(1 - k) * 0.8
    for _ in range(150):
        f, at = drops.uniform(500, 1700), drops.uniform(0, n)
        s = tone(f, f * 1.5, 0.06, 5)
        k, g = int(at * RATE), drops.uniform(0.03, 0.14)
        for i, v in enumerate(s):
            water[(k + i) % len(water)] += v * g
    chord = [(tone(f, f, 1.1, 5, partials=BELL), i * 0.09, 0.5) for i, f in enumerate((523.3, 659.3, 784.0, 1046.5))]
    return {
        "click": mix((tone(880, 1320, 0.05, 6, 0.001, WOOD), 0, 0.8), (noise(0.012, 1, 0.2, 0.9, fade(2)), 0, 0.3)),
        "click_back": mix((tone(980, 600, 0.06, 6, 0.001, WOOD), 0, 0.8), (noise(0.012, 2, 0.2, 0.9, fade(2)), 0, 0.3)),
        "open": mix(
            (whoosh, 0, 0.5),
            (tone(523, 523, 0.30, 6, partials=BELL), 0.05, 0.4),
            (tone(784, 784, 0.42, 6, partials=BELL), 0.13, 0.4),
        ),
        "close": mix(
            (whoosh[::-1], 0, 0.4),
            (tone(784, 784, 0.25, 6, partials=BELL), 0.02, 0.35),
            (tone(523, 523, 0.36, 6, partials=BELL), 0.10, 0.4),
        ),
        "error": mix(
            (tone(220, 208, 0.14, 2, partials=((1, 1), (2, 0.6), (3, 0.4))), 0, 0.7),
            (tone(185, 175, 0.2, 3, partials=((1, 1), (2, 0.6), (3, 0.4))), 0.15, 0.7),
        ),
        "coin": mix(
            (tone(1568, 1568, 0.12, 4, 0.001, BELL), 0, 0.6), (tone(2093, 2093, 0.5, 6, 0.001, BELL), 0.07, 0.6)
        ),
        "level_up": mix(
            *chord,
            (tone(1318.5, 1318.5, 1.5, 5, partials=BELL), 0.40, 0.5),
            (noise(1.2, 8, 0.3, 0.8, fade(2, 0.2)), 0.3, 0.05)
        ),
        "swing": noise(
            0.24, 12, lambda t: 0.04 + 0.06 * t, lambda t: 0.12 + 0.55 * math.sin(math.pi * t), fade(1.6, 0.4)
        ),
        "hit": mix(
            (tone(190, 55, 0.22, 6, 0.001), 0, 1.0),
            (noise(0.11, 14, 0.03, 0.5, fade(3)), 0, 0.8),
            (tone(620, 410, 0.07, 6, 0.001, WOOD), 0.004, 0.35),
        ),
        "hurt": mix(
            (tone(330, 190, 0.2, 3, partials=((1, 1), (2, 0.5), (3, 0.25), (4, 0.12))), 0, 0.5),
            (noise(0.08, 15, 0.05, 0.4, fade(3)), 0, 0.5),
        ),
        "magic": mix(
            *[
                (tone(f, f * 1.5, 0.5, 4, 0.02, BELL, 0.01), i * 0.05, 0.3)
                for i, f in enumerate((440, 554, 659, 880, 1109))
            ],
            (noise(0.7, 17, 0.25, lambda t: 0.3 + 0.5 * t, fade(1.5, 0.4)), 0, 0.16)
        ),
        "jump": tone(260, 520, 0.16, 3, 0.005, ((1, 1), (2, 0.3))),
        "splash": mix(
            (noise(0.5, 19, 0.03, lambda t: 0.6 - 0.45 * t, fade(2, 0.06)), 0, 1.0),
            (tone(420, 900, 0.09, 4), 0.12, 0.25),
            (tone(520, 1150, 0.08, 4), 0.22, 0.2),
        ),
        "slime": mix(
            (tone(180, 420, 0.12, 3), 0, 0.6),
            (tone(300, 140, 0.16, 4), 0.09, 0.6),
            (noise(0.14, 21, 0.05, 0.2, fade(2, 0.3)), 0.02, 0.6),
        ),
        "growl": [
            v * (0.6 + 0.4 * math.sin(TAU * 27 * i / RATE))
            for i, v in enumerate(tone(105, 78, 0.7, 2.2, 0.08, tuple((k, 1 / k) for k in range(1, 12)), 0.02))
        ],
        "rocks": mix(
            *[(tone(90 + 37 * (i % 3), 50, 0.2, 6, 0.001), i * 0.07, 0.7 / (1 + i * 0.3)) for i in range(6)],
            (noise(0.6, 23, 0.02, lambda t: 0.4 - 0.3 * t, fade(2)), 0, 0.9)
        ),
        "step_stone_1": step(101, "stone"),
        "step_stone_2": step(102, "stone"),
        "step_stone_3": step(103, "stone"),
        "step_grass_1": step(111, "grass"),
        "step_grass_2": step(112, "grass"),
        "step_grass_3": step(113, "grass"),
        "fountain": water,
    }


# ---- music ----

NAMES = {"C": 0, "D": 2, "E": 4, "F": 5, "G": 7, "A": 9, "B": 11}


def pitch(name):
    """ "F#4" -> hertz."""
    n = NAMES[name[0]] + (1 if "#" in name else -1 if "b" in name[1:] else 0) + 12 * (int(name[-1]) + 1)
    return 440 * 2 ** ((n - 69) / 12)


def harp(f, seconds):
    n, parts = int(RATE * (seconds + 0.9)), []
    for k in range(1, 7):
        if f * k < 9000:
            parts.append((TAU * f * k / RATE, 0.9 / k**1.5, 1 - (1.6 + 1.1 * k) / RATE))
    out = [0.0] * n
    for w, a, d in parts:  # each partial as a decaying rotation
        c, s = math.cos(w) * d, math.sin(w) * d
        x, y = a, 0.0
        for i in range(n):
            x, y = x * c - y * s, x * s + y * c
            out[i] += y
    return [v * min(1, (n - i) / 4000) for i, v in enumerate(out)]


def flute(f, seconds):
    n, rng, breath, out, phase = int(RATE * (seconds + 0.12)), random.Random(int(f)), 0.0, [], 0.0
    for i in range(n):
        t = i / RATE
        phase += TAU * f / RATE * (1 + 0.0045 * min(1, t * 3) * math.sin(TAU * 5.2 * t))
        breath += (rng.uniform(-1, 1) - breath) * 0.2
        e = min(1, t / 0.05) * min(1, (n - i) / (0.12 * RATE)) * (0.92 + 0.08 * math.sin(TAU * 5.2 * t))
        out.append(e * (math.sin(phase) + 0.24 * math.sin(2 * phase) + 0.09 * math.sin(3 * phase) + 0.05 * breath))
    return out


def strings(f, seconds, attack=0.12, release=0.25, bright=9):
    """Three slightly different players with the softer half of a saw's partials."""
    n = int(RATE * (seconds + release))
    table = [
        sum(math.sin(TAU * k * i / 2048) / k**1.25 for k in range(1, bright + 1) if f * k < 9000) for i in range(2048)
    ]
    out = [0.0] * n
    for detune, start in ((0.9965, 0.1), (1.0, 0.5), (1.0038, 0.8)):
        step_ = f * detune * 2048 / RATE
        p = start * 2048
        for i in range(n):
            out[i] += table[int(p) & 2047]
            p += step_
    a, r = attack * RATE, release * RATE
    return [v * 0.3 * min(1, i / a) * min(1, (n - i) / r) for i, v in enumerate(out)]


def bass(f, seconds):
    return tone(f, f, seconds + 0.1, 1.6, 0.01, ((1, 1.0), (2, 0.45), (3, 0.2), (4, 0.08)))


class Loop:
    """A stereo piece whose tails run over its end into its start."""

    def __init__(self, beats, speed):
        self.beat = 60 / speed
        self.n = int(beats * self.beat * RATE)
        self.left, self.right, self.known = [0.0] * self.n, [0.0] * self.n, {}

    def play(self, instrument, note, at, length, loud, pan=0.0, **more):
        key = (instrument.__name__, note, round(length, 3), tuple(more.items()))
        if key not in self.known:
            self.known[key] = instrument(pitch(note) if isinstance(note, str) else note, length * self.beat, **more)
        self.add(self.known[key], at, loud, pan)

    def add(self, samples, at, loud, pan=0.0):
        start = int(at * self.beat * RATE) % self.n
        for side, gain in ((self.left, loud * math.sqrt(0.5 - pan / 2)), (self.right, loud * math.sqrt(0.5 + pan / 2))):
            first = samples[: self.n - start]
            side[start : start + len(first)] = [a + b * gain for a, b in zip(side[start : start + len(first)], first)]
            rest = samples[self.n - start : self.n]
            if rest:
                side[: len(rest)] = [a + b * gain for a, b in zip(side, rest)]

    def hall(self, amount):
        """Echoes of a room; the loop is sent through twice, so that its start hears its end."""
        for name, delays in (("left", (1557, 1617, 1491, 1422)), ("right", (1580, 1640, 1514, 1445))):
            dry = getattr(self, name)
            wet = [0.0] * self.n
            for d in delays:
                line, out = [0.0] * d, []
                for _ in (0, 1):
                    out = []
                    for i in range(0, self.n, d):
                        block = dry[i : i + d]
                        now = [a + 0.80 * b for a, b in zip(block, line)]
                        line = line[len(now) :] + now
                        out += now
                wet = [a + b for a, b in zip(wet, out)]
            for d in (225, 556):
                line = [0.0] * d
                for _ in (0, 1):
                    out = []
                    for i in range(0, self.n, d):
                        block = wet[i : i + d]
                        now = [a + 0.5 * b for a, b in zip(block, line)]
                        out += [b - 0.5 * a for a, b in zip(now, line)]
                        line = line[len(now) :] + now
                wet = out
            low, soft = 0.0, []
            for v in wet:
                low += (v - low) * 0.35
                soft.append(low)
            setattr(self, name, [a + b * amount for a, b in zip(dry, soft)])
        return [self.left, self.right]


CHORDS = {
    "G": "G2 D3 G3 B3 D4",
    "Em": "E2 B2 G3 B3 E4",
    "C": "C3 G3 C4 E4 G4",
    "D": "D3 A3 D4 F#4 A4",
    "Bm": "B2 F#3 B3 D4 F#4",
    "Am": "A2 E3 A3 C4 E4",
    "Dm": "D2 A2 D3 F3 A3",
    "Bb": "Bb2 F3 Bb3 D4 F4",
    "F": "F2 C3 F3 A3 C4",
    "Gm": "G2 D3 G3 Bb3 D4",
    "A": "A2 E3 A3 C#4 E4",
}


def town():
    """Calm, 12 bars at 96: harp, soft strings, a flute."""
    m = Loop(48, 96)
    for bar, name in enumerate("G Em C D G Bm C D Em C Am D".split()):
        notes = CHORDS[name].split()
        for i, k in enumerate((0, 2, 3, 4, 3, 2, 4, 3)):
            m.play(
                harp,
                notes[k],
                bar * 4 + i * 0.5,
                0.5,
                (0.42 if i == 0 else 0.27) + 0.03 * (i % 2),
                -0.35 + 0.1 * (i % 3),
            )
        m.play(bass, notes[0], bar * 4, 1.9, 0.34)
        m.play(bass, notes[1] if bar % 2 else notes[0], bar * 4 + 2, 1.4, 0.22)
        for k in (2, 3, 4):
            m.play(strings, notes[k], bar * 4, 3.7, 0.075, 0.15 * (k - 3), attack=0.5, release=0.7, bright=5)
    tune = (
        "D5 1.5|E5 .5|D5 1|B4 1|G4 2|B4 1|D5 1|E5 1.5|D5 .5|C5 1|E5 1|D5 3|- 1|"
        "G5 1.5|F#5 .5|E5 1|D5 1|F#5 1.5|E5 .5|D5 1|B4 1|C5 1|D5 1|E5 1|G5 1|A5 2|F#5 1|D5 1|"
        "G5 2|E5 1|B4 1|C5 1.5|D5 .5|E5 1|G5 1|E5 1|D5 .5|C5 .5|A4 1|C5 1|B4 1|A4 2|- 1"
    )
    at = 0.0
    for item in tune.split("|"):
        note, length = item.split()
        if note != "-":
            m.play(flute, note, at, float(length) * 0.95, 0.20, 0.25)
            if float(length) >= 1 and int(at) % 8 == 0:
                m.play(harp, note[:-1] + str(int(note[-1]) + 1), at, 1, 0.12, 0.5)
        at += float(length)
    assert at == 48
    shaker = noise(0.07, 41, 0.35, 0.8, fade(2, 0.25))
    for i in range(96):
        m.add(shaker, i * 0.5, 0.030 if i % 2 else 0.016, 0.4)
    return m.hall(0.10)


def battle():
    """Driving, 18 bars at 144: low strings, drums, horns."""
    m = Loop(72, 144)
    kick = mix((tone(130, 42, 0.28, 5, 0.001), 0, 1.0), (noise(0.02, 51, 0.1, 0.6, fade(2)), 0, 0.3))
    drum = mix((tone(165, 92, 0.30, 5, 0.001), 0, 0.8), (noise(0.12, 52, 0.03, 0.3, fade(3)), 0, 0.4))
    snare = mix((noise(0.17, 53, 0.12, 0.75, fade(2.5)), 0, 0.8), (tone(210, 170, 0.1, 5, 0.001), 0, 0.5))
    hat = noise(0.05, 54, 0.5, 0.95, fade(3))
    crash = noise(1.3, 55, 0.35, 0.9, fade(3))
    bars = "Dm Dm Bb C Dm Dm Gm A Dm F C Gm Bb F Gm A Dm A".split()
    for bar, name in enumerate(bars):
        notes = CHORDS[name].split()
        at = bar * 4
        for i, k in enumerate((0, 0, 2, 0, 1, 0, 2, 1)):  # the engine of it
            m.play(
                strings,
                notes[k],
                at + i * 0.5,
                0.32,
                0.52 if i in (0, 3, 6) else 0.36,
                -0.3,
                attack=0.012,
                release=0.07,
                bright=12,
            )
            m.play(strings, notes[min(4, k + 2)], at + i * 0.5, 0.30, 0.24, 0.35, attack=0.012, release=0.07, bright=12)
        m.play(bass, notes[0], at, 1.4, 0.36)
        m.play(bass, notes[0], at + 1.5, 1.0, 0.29)
        m.play(bass, notes[0], at + 3, 0.8, 0.29)
        for b in (0, 1.5, 2.5):
            m.add(kick, at + b, 0.62)
        for b in (1, 3):
            m.add(snare, at + b, 0.26, 0.05)
        for i in range(8):
            m.add(hat, at + i * 0.5, 0.05 if i % 2 else 0.09, 0.3)
        if bar % 4 == 3 or bar == 17:
            for i in range(4):
                m.add(drum, at + 3 + i * 0.25, 0.34 + 0.07 * i, -0.4 + 0.25 * i)
        if bar in (0, 8):
            m.add(crash, at, 0.16, -0.2)
    tune = (
        "- 8|D4 1.5|F4 .5|A4 2|G4 1.5|E4 .5|C4 2|D4 1.5|F4 .5|A4 1|D5 1|C5 1|A4 1|F4 2|G4 1.5|A4 .5|Bb4 2|A4 2|C#5 2|"
        "D5 3|C5 .5|A4 .5|C5 3|A4 1|G4 1.5|A4 .5|G4 1|E4 1|G4 1|Bb4 1|D5 2|F5 1.5|D5 .5|Bb4 2|C5 1.5|A4 .5|F4 2|G4 1|A4 1|Bb4 1|G4 1|A4 2|C#5 1|E5 1|D5 4|A4 2|C#5 2"
    )
    at = 0.0
    for item in tune.split("|"):
        note, length = item.split()
        if note != "-":
            m.play(strings, note, at, float(length) * 0.9, 0.34, 0.1, attack=0.04, release=0.12, bright=7)
            m.play(flute, note, at, float(length) * 0.9, 0.13, 0.2)
        at += float(length)
    assert at == 72, at
    return m.hall(0.06)


def write(folder):
    os.makedirs(folder, exist_ok=True)
    for name, samples in effects().items():
        save(os.path.join(folder, name + ".ogg"), [samples], 3)
    save(os.path.join(folder, "music_town.ogg"), town(), 3, 0.8)
    save(os.path.join(folder, "music_battle.ogg"), battle(), 3, 0.85)


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "sounds"))
