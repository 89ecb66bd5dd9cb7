-- Scripts that make no sense, for some seconds, and always the same ones: `tools/fuzz scripts` makes new ones up.
SEED, STEPS, AT_LOGIN = 1, 500, true
dofile "tests/fuzz/odd_scripts.lua"
