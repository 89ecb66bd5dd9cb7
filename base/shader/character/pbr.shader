shader "SRP/Charactor/PBR"
queue 2460
#include "body.part"
#include "figure_passes.part"
