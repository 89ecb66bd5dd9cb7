"""The sounds of the sample game, written as Ogg Vorbis by oggenc. All are equally loud as ears judge it; the bank says how
loud each event is in the game. Music is made by music.py."""
import math
import os
import random
import struct
import subprocess

RATE = 48000  # the mixer's own: others lose their highs
TAU = 2 * math.pi


def weighted(samples):
    """The samples as ears weigh them (ITU-R BS.1770, 48 kHz)."""
    for b0, b1, b2, a1, a2 in (
        (1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585),
        (1.0, -2.0, 1.0, -1.99004745483398, 0.99007225036621),
    ):
        x1 = x2 = y1 = y2 = 0.0
        out = []
        for x in samples:
            y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2
            x1, x2, y1, y2 = x, x1, y, y1
            out.append(y)
        samples = out
    return samples


def loudness(samples):
    """In LUFS. Of a long sound the silent parts don't count; a short one counts as if it were repeated."""
    power = [v * v for v in weighted(samples)]
    block = int(0.4 * RATE)
    if len(power) <= block:
        return 10 * math.log10(sum(power) / len(power) + 1e-12) - 0.691
    means = [sum(power[i : i + block]) / block for i in range(0, len(power) - block + 1, block // 4)]
    gate = max(means) / 10
    loud = [m for m in means if m >= gate]
    return 10 * math.log10(sum(loud) / len(loud) + 1e-12) - 0.691


def save(path, samples, loop=False, quality=4, target=-18):
    """Scaled to the same loudness; peaks beyond the end are bent, not cut. The ends run into silence."""
    for _ in range(3):
        gain = 10 ** ((target - loudness(samples)) / 20)
        samples = [v * gain for v in samples]
        samples = [v if abs(v) < 0.6 else math.copysign(0.6 + 0.35 * math.tanh((abs(v) - 0.6) / 0.35), v) for v in samples]
    if not loop:
        for i in range(min(240, len(samples))):  # 5 ms
            samples[-1 - i] *= i / 240
        for i in range(24):
            samples[i] *= i / 24
    body = struct.pack("<%dh" % len(samples), *[int(32000 * v) for v in samples])
    subprocess.run(
        ["oggenc", "-Q", "-r", "-R", str(RATE), "-C", "1", "-q", str(quality), "--serial", "1", "-o", path, "-"],
        input=body,
        check=True,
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


def ring(*parts):
    """Struck things: hertz, loudness, seconds to a thousandth."""
    return mix(*[(tone(f, f, t, 6.9, 0.001), 0, a) for f, a, t in parts])


def voice(seconds, pitch_, mouth, rough, seed=1):
    """Partials under a moving resonance."""
    rng, n, phase, out = random.Random(seed), int(RATE * seconds), 0.0, []
    for i in range(n):
        t = i / n
        if i % 64 == 0:
            f, g = pitch_(t), 1 + rough * rng.uniform(-1, 1)
            loud = [g / k * (1 / (1 + ((f * k - mouth(t)) / 150) ** 2) + 0.03) for k in range(1, 25)]
        phase += TAU * f / RATE
        out.append(sum(a * math.sin(phase * k) for k, a in enumerate(loud, 1)) * min(1, t / 0.06, (1 - t) / 0.15))
    return out


def weapons():
    out = {}
    for i, shift in enumerate((1, 0.94, 1.07), 1):
        blade = [(f * shift, a, t) for f, a, t in ((1130, 0.5, 0.7), (1137, 0.4, 0.8), (2470, 0.5, 1), (2483, 0.4, 1), (3960, 0.35, 0.6), (5720, 0.25, 0.4))]
        out["sword_%d" % i] = mix(
            (noise(0.14, i, 0.05, lambda t: 0.1 + 0.5 * t, fade(1.5, 0.8)), 0, 0.35),
            (noise(0.012, i + 10, 0.3, 0.95, fade(2)), 0.12, 1),
            (tone(170 * shift, 60, 0.16, 6, 0.001), 0.12, 0.8),
            (ring(*blade), 0.12, 0.8),
            (noise(0.09, i + 20, 0.12, 0.6, fade(3)), 0.125, 0.5),
        )
    return out


def steps():
    """Heel and toe on four grounds, three of each."""
    out = {}
    for i in (1, 2, 3):
        r = random.Random(i)
        k = r.uniform(0.93, 1.07)
        out["step_stone_%d" % i] = mix(
            (noise(0.018, i, 0.25, 0.8, fade(3)), 0, 0.8), (tone(210 * k, 90, 0.05, 7, 0.001), 0, 0.6), (noise(0.04, i + 30, 0.2, 0.7, fade(3)), 0.085, 0.4))
        out["step_wood_%d" % i] = mix(
            (ring((118 * k, 0.9, 0.16), (236 * k, 0.6, 0.12), (415 * k, 0.6, 0.1), (880, 0.5, 0.06), (1650, 0.3, 0.03)), 0, 0.9),
            (noise(0.01, i, 0.15, 0.8, fade(2)), 0, 0.7), (ring((140 * k, 0.6, 0.1), (290, 0.4, 0.07)), 0.085, 0.4))
        out["step_grass_%d" % i] = mix(
            (noise(0.13, i, 0.06, 0.3, fade(1.6, 0.35)), 0, 0.8), (tone(85 * k, 55, 0.07, 6, 0.004), 0, 0.3), (noise(0.1, i + 40, 0.08, 0.35, fade(2, 0.3)), 0.085, 0.3))
        grains = [(noise(r.uniform(0.006, 0.018), 100 * i + g, 0.13, 0.8, fade(2, 0.1)), abs(r.gauss(0, 0.03)) + 0.08 * (g > 14), r.uniform(0.2, 1) * (0.4 if g > 14 else 0.8)) for g in range(24)]
        out["step_gravel_%d" % i] = mix((tone(110 * k, 70, 0.06, 6, 0.002), 0, 0.4), *grains)
    return out


def voices():
    howl = voice(2.4, lambda t: 330 + 250 * min(1, t / 0.2) - 200 * max(0, t - 0.7) / 0.3 + 7 * math.sin(70 * t), lambda t: 430 + 230 * min(1, t / 0.3) - 600 * max(0, t - 0.7), 0.03)
    out = {"wolf_howl": mix((howl, 0, 1), (howl, 0.19, 0.16), (howl, 0.43, 0.09), (noise(2.4, 7, 0.08, 0.3, fade(1, 0.1)), 0, 0.03))}
    for i, k in enumerate((1, 1.12), 1):
        out["wolf_snarl_%d" % i] = mix(
            (voice(0.7, lambda t: k * (92 + 26 * math.sin(3 * t)), lambda t: 520 + 200 * t, 0.55, i), 0, 1),
            (noise(0.7, 9, 0.12, 0.45, lambda t: math.sin(math.pi * t) * (0.6 + 0.4 * math.sin(120 * t))), 0, 0.5))
        out["wolf_hurt_%d" % i] = voice(0.35, lambda t: k * (620 - 330 * t), lambda t: 900 - 300 * t, 0.2, i)
        out["hero_hurt_%d" % i] = voice(0.3, lambda t: k * (190 - 60 * t), lambda t: 700 - 200 * t, 0.12, i)
    return out


def weather():
    """Ten seconds that run into themselves."""
    def loop(samples):
        n, k = 10 * RATE, RATE
        out = samples[:n]
        for i in range(k):
            out[i] = out[i] * math.sqrt(i / k) + samples[n + i] * math.sqrt(1 - i / k)
        return out

    wind = noise(11, 71, 0.005, lambda t: 0.03 + 0.03 * math.sin(TAU * 2 * t) * math.sin(TAU * 3 * t) + 0.03, lambda t: 0.8 + 0.2 * math.sin(TAU * 4 * t))
    drops = random.Random(72)
    patter = [(noise(0.012, 200 + i, 0.2, drops.uniform(0.3, 0.8), fade(3)), drops.uniform(0, 10.9), drops.uniform(0.2, 0.7)) for i in range(420)]
    patter += [(tone(f, f * 1.4, 0.03, 5), drops.uniform(0, 10.9), drops.uniform(0.05, 0.2)) for f in [drops.uniform(700, 2200) for _ in range(160)]]
    rain = mix((noise(11, 73, 0.09, 0.5, lambda t: 0.5 + 0.08 * math.sin(TAU * 3 * t)), 0, 0.4), *patter)
    return {"wind": loop(wind), "rain": loop(rain)}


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
        "fountain": water,
        **weapons(),
        **steps(),
        **voices(),
        **weather(),
        "door_open": mix(
            *[(tone(f, f * 1.12, 0.09, 2, 0.02, ((1, 1), (2, 0.7), (3, 0.5), (5, 0.3))), i * 0.075, 0.14) for i, f in enumerate((310, 325, 318, 352, 371, 366, 402))],
            (noise(0.6, 61, 0.02, 0.1, fade(1, 0.2)), 0, 0.25),
        ),
        "door_close": mix((ring((82, 0.9, 0.3), (171, 0.6, 0.2), (347, 0.4, 0.12), (960, 0.2, 0.05)), 0, 1), (noise(0.05, 62, 0.03, 0.5, fade(3)), 0, 0.7), (ring((2100, 0.2, 0.06), (3300, 0.15, 0.05)), 0.06, 0.5)),
        "page": noise(0.22, 63, 0.2, lambda t: 0.5 + 0.4 * math.sin(9 * t), fade(1.2, 0.4)),
        "item": mix((noise(0.09, 64, 0.08, 0.5, fade(2, 0.2)), 0, 0.7), (tone(520, 760, 0.1, 5, 0.002, WOOD), 0.04, 0.5)),
    }


LOOPS = {"fountain", "wind", "rain"}


def write(folder):
    os.makedirs(folder, exist_ok=True)
    for name, samples in effects().items():
        own = "../../base/sounds" if name == "click" else ""  # any game's buttons click
        save(os.path.join(folder, own, name + ".ogg"), samples, name in LOOPS)


if __name__ == "__main__":
    write(os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "sounds"))
