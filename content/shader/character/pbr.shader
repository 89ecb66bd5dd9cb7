shader "SRP/Charactor/PBR"
queue 2460
#include "figure.part"
#include "figure_passes.part"
