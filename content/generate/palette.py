"""The sample game's colours, as red, green, blue from 0 to 1 in display values.

Every generator takes them from here.
"""


def rgb(text):
    return tuple(int(text[i : i + 2], 16) / 255 for i in (0, 2, 4))


def mix(a, b, t):
    return tuple(x + (y - x) * t for x, y in zip(a, b))


def shade(colour, factor):
    """Darker below 1, lighter above. Dark tones lean to plum, light ones to cream, which keeps everything warm."""
    return mix(colour, rgb("3b2436"), (1 - factor)) if factor < 1 else mix(colour, rgb("fff3d6"), min(1, factor - 1))


INK = rgb("3b2a2c")
CREAM = rgb("fff3d6")
PARCHMENT = rgb("f5e3bd")
GOLD = rgb("f2b84b")
GOLD_DARK = rgb("b97a2a")
AMBER = rgb("ffcf6b")
CORAL = rgb("e2694a")
RED = rgb("c6483a")
WINE = rgb("7d2f3f")
PLUM = rgb("5a3a5e")
VIOLET = rgb("8c68b8")
SKY = rgb("8fc6dc")
BLUE = rgb("4f86b0")
NAVY = rgb("34506f")
TEAL = rgb("3f9390")
MINT = rgb("9fd3b0")
LEAF = rgb("7fa548")
LEAF_DARK = rgb("52793c")
LEAF_GOLD = rgb("dfa03c")
GRASS = rgb("9bb455")
BARK = rgb("805a40")

PLASTER = rgb("f6e6c6")
PLASTER_PEACH = rgb("f0cba0")
PLASTER_ROSE = rgb("e9b7a0")
PLASTER_SAGE = rgb("d3d6ae")
TIMBER = rgb("74492f")
TIMBER_DARK = rgb("55352a")
PLANK = rgb("b17d4c")
ROOF_RED = rgb("c9573c")
ROOF_ORANGE = rgb("dc8544")
ROOF_TEAL = rgb("4e8a8c")
ROOF_PLUM = rgb("8a5a70")
STONE = rgb("d3c3a6")
STONE_DARK = rgb("a08f7c")
STONE_COOL = rgb("b3afa6")
PAVING = rgb("e0cda9")
IRON = rgb("4d4a58")
STEEL = rgb("c9d2d8")
WATER = rgb("5db7c0")
GLASS = rgb("bfe6ea")
GLOW = rgb("ffe09a")

SKIN = rgb("ffdcba")
SKIN_SHADE = rgb("efb492")
HAIR = rgb("8f4f2c")
HAIR_LIGHT = rgb("f0c264")
CLOTH = rgb("f3ead8")
LEATHER = rgb("8a5636")
FUR = rgb("8d8391")
FUR_LIGHT = rgb("e6dccf")
