"""Town and fight music, played by fluidsynth with the free sound font FluidR3 (Debian: fluidsynth,
fluidr3mono-gm-soundfont). Both loop without a seam; the same bytes each time.

A part: name, MIDI program, volume, pan, reverb | sections, pattern, velocity, shift. A pattern is a bar ("," begins the next bar);
`b` and `f` are the chord's bass and fifth, `B` the bass an octave up, `1`-`7` the chord's voices and on upwards, `*` all,
`=` two, `s` a second voice below the tune, `t` the tune, `x` a drum; `-` holds, `.` rests.
"""
import array
import math
import random
import struct
import subprocess
from pathlib import Path

from sounds import loudness

def pitch(s):
    return dict(C=0, D=2, E=4, F=5, G=7, A=9, B=11)[s[0]] + s.count("#") - s.count("b") + 12 * int(s[-1]) + 12

def compose(song):
    rng, beat, events, bars, tune = random.Random(1), 60 / song["bpm"], [], [], []
    chords = {w[0]: [pitch(n) for n in w[1:]] for w in map(str.split, song["chords"].split("|"))}
    for letter in song["form"]:
        at = len(bars) * 4
        bars += [chords[c] for c in song[letter][0].split()]
        for word in song[letter][1].replace("|", " ").split():
            note, _, length = word.partition(":")
            if note != "-": tune.append((at, float(length or 1), pitch(note)))
            at += float(length or 1)
    for i, line in enumerate(song["parts"].split("\n")):
        (name, program, *controls), *plays = [p.split() for p in line.split("|")]
        ch = 9 if name == "drums" else i + (i > 8)
        events += [(0, [0xC0 | ch, int(program)])] + [(0, [0xB0 | ch, c, int(v)]) for c, v in zip((7, 10, 91), controls)]
        for sections, pattern, loud, *shift in plays:
            notes = tune[:] if pattern == "t" else []
            for bar, (b, f, *v) in enumerate([] if notes else bars):
                cells = pattern.split(",")[bar % (pattern.count(",") + 1)]
                for k, c in enumerate(cells):
                    if c in ".-": continue
                    rest, one = cells[k + 1:], 4 / len(cells)
                    at, length = bar * 4 + k * one, (1 + len(rest) - len(rest.lstrip("-"))) * one
                    top = [n for a, _, n in tune if a <= at][-1]
                    near = max(n for n in range(top - 10, top - 2) if n % 12 in [x % 12 for x in v])
                    pick = {"b": [b], "f": [f], "B": [b + 12], "x": [0], "*": v, "=": v[:2], "s": [near]}
                    notes += [(at, length, n) for n in pick.get(c) or [(v + [x + 12 for x in v] + [v[0] + 24])[int(c) - 1]]]
            for at, length, n in notes:
                if str(int(at // 32)) in sections:
                    n += int((shift or [0])[0]) + song["key"] * (ch != 9)
                    v = int(int(loud) + 12 * (at % 4 in song["accents"]) + rng.gauss(0, 4))
                    on = max(0, at * beat + rng.gauss(0, 0.006))
                    events += [(on, [0x90 | ch, n, min(127, v)]), (max(on + 0.03, (at + length * 0.95) * beat), [0x80 | ch, n, 0])]
    return events, len(bars) * 4 * beat

def level(sound):
    """To -16 LUFS, so that all pieces are equally loud."""
    sides = [10 ** (loudness([v / 32768 for v in sound[side::2]]) / 10) for side in (0, 1)]
    gain = 10 ** ((-16 - 10 * math.log10(sum(sides))) / 20)
    return array.array("h", [max(-29000, min(29000, round(v * gain))) for v in sound])


def render(song, path):
    events, seconds = compose(song)
    track, last, mid, raw = b"", 0, Path(path + ".mid"), Path(path + ".raw")
    for at, _, data in sorted((round(t * 1000), i, d) for i, (t, d) in enumerate(events + [(seconds + 5, [0xFF, 0x2F, 0])])):
        track += bytes([*((at - last) >> s & 127 | 128 for s in (21, 14, 7)), (at - last) & 127, *data])
        last = at
    mid.write_bytes(struct.pack(">4sIHHH4sI", b"MThd", 6, 0, 1, 500, b"MTrk", len(track)) + track)  # a tick is 1 ms
    subprocess.run(f"""fluidsynth -niq -r 48000 -O s16 -T raw -F {raw} -g {song["gain"]} -o synth.chorus.active=0 -o synth.reverb.room-size=0.7
        -o synth.reverb.damp=0.4 -o synth.reverb.width=1 -o synth.reverb.level=0.8 /usr/share/sounds/sf3/FluidR3Mono_GM.sf3 {mid}""".split(), check=True)
    sound, n = array.array("h", raw.read_bytes()), round(seconds * 48000) * 2
    for i, v in enumerate(sound[n:]):  # what rings on after the end goes to the start
        sound[i] = max(-32768, min(32767, sound[i] + v))
    sound = level(sound[:n])
    subprocess.run(f"oggenc -Q -r -R 48000 -q 4 --serial 1 -o {path} -".split(), input=sound.tobytes(), check=True)


t = "E5:1.5 D5:.5 C5 G5|D5:1.5 C5:.5 B4 G5|C5:1.5 B4:.5 A4 E5|F5:1.5 G5:.5 A5:2|G5:1.5 F5:.5 E5 C5|F5:1.5 E5:.5 D5 A4|"
c = "C G/B Am F C/E Dm G7 C"
town = dict(bpm=100, key=2, gain=1.22, accents=(0,), form="AaBa",
chords="C C3 G2 G3 C4 E4|G/B B2 G2 B3 D4 G4|Am A2 E2 C4 E4 A4|F F2 C3 C4 F4 A4|C/E E2 C3 G3 C4 E4|Dm D3 A2 A3 D4 F4|G7 G2 D3 G3 B3 F4|G G2 D3 B3 D4 G4|Em E2 B2 B3 E4 G4",
A=(c, t + "B4 C5 D5 F5|E5:3 -"),
a=(c, t + "B4:1.5 C5:.5 D5 B4|C5:3 -"),
B=("F G Em Am F G Am G7", "A5:2 C6 A5|B5:1.5 A5:.5 G5:2|G5:2 B5 G5|A5:1.5 G5:.5 E5:2|A5:2 C6 A5|B5:1.5 C6:.5 D6:2|C6:1.5 B5:.5 A5 E5|F5 A5 G5:2"),
parts="""flute 73 100 72 60|0123 t 84
oboe 71 88 46 60|123 s---s--- 66
guitar 24 127 34 45|0123 B1232132 58
harp 46 127 98 60|2 4-5-6-7- 84|3 .4-5-6-7 84
strings 49 70 64 70|123 *------- 60
bass 32 106 62 20|0 b---f--- 78|123 b---f--f 76
bells 9 108 88 70|3 t 70 12
drums 0 127 78 40|0123 xxxxxxxx 52 70|123 ..x...x. 58 54|23 x....x.. 48 36""")

t = "A4:1.5 D5:.5 F5:1.5 E5:.5|D5 C5:.5 D5:.5 A4:2|F4:1.5 Bb4:.5 D5:1.5 C5:.5|C5 Bb4:.5 C5:.5 G4:2|A4:1.5 D5:.5 F5:1.5 E5:.5|G5 F5:.5 G5:.5 D5:2|"
fight = dict(bpm=144, key=0, gain=.58, accents=(0, 1.5, 3), form="AaBCa",
chords="Dm D3 A3 D4 F4 A4|Bb Bb2 F3 D4 F4 Bb4|C C3 G3 E4 G4 C5|Gm G2 D3 D4 G4 Bb4|A A2 E3 C#4 E4 A4|F F2 C3 C4 F4 A4|Eb Eb3 Bb3 Eb4 G4 Bb4|A7 A2 E3 C#4 E4 G4",
A=("Dm Dm Bb C Dm Gm Bb A", t + "F5:1.5 Eb5:.5 D5 F5|E5:3 C#5"),
a=("Dm Dm Bb C Dm Gm A Dm", t + "E5:1.5 D5:.5 C#5 E5|D5:3 -"),
B=("F C Gm Dm Bb F Gm A", "A4:2 C5 D5|E5:3 D5|Bb4:2 D5 E5|F5:3 E5|D5:2 F5 G5|A5:3 G5|Bb5:2 G5 A5|A5:2 E5 C#5"),
C=("Dm Bb Gm A Dm Bb Eb A7", "D4:3 A3|F4:3 D4|G4:3 D4|E4:2 C#4:2|D4 A3 F4:2|D4 F4 Bb4:2|G4 Bb4 Eb5:2|E5 C#5 A4 C#5"),
parts="""horn 60 127 48 60|0124 t 96 -12|3 t 82
trumpet 56 108 78 55|14 t 90
violins 48 112 40 60|24 t 96|4 t 82 12
trombone 57 84 70 50|3 t 98|124 =..=.... 74
cellos 48 112 44 45|0124 bbfbBbfB 84|3 bbbbbbbb 88|124 12312312 66
pizzicato 45 104 40 40|0124 bbfbBbfB 74
strings 49 72 84 70|1234 *------- 62
basses 43 112 64 25|01234 b--b--b- 88 -12
timpani 47 112 58 50|01234 b------- 88 -12
taiko 116 114 74 50|01234 x..x..x. 88 40|1234 .xx.xx.x 60 47
drums 48 92 64 45|0124 x..x.x.. 86 36|0124 ..x...x. 84 38|1234 x,,,,,,, 84 57|01234 ,,,............xxxx 88 38""")


# The town's tune, as they play it where there is ale.
tavern = dict(
    town,
    bpm=138,
    key=0,
    parts="""accordion 21 100 74 45|0123 t 80 -12
fiddle 40 96 50 45|13 t 78|2 t 84
guitar 24 127 30 40|0123 .*.*.*.* 62
bass 32 110 62 20|0123 b.f.b.f. 82
tambourine 0 120 84 40|123 ..x...x. 60 54|0123 x...x... 50 36""",
)


if __name__ == "__main__":
    folder = Path(__file__).resolve().parent.parent / "sounds"
    for song, name in ((town, "music_town"), (fight, "music_fight"), (tavern, "music_tavern")):
        render(song, str(folder / (name + ".ogg")))
        for left in (".mid", ".raw"):
            (folder / (name + ".ogg" + left)).unlink()
