shader "SRP/Charactor/Hair"
queue 2460
#include "hair.part"
#include "figure_passes.part"
