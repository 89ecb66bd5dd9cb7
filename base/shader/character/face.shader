shader "SRP/Charactor/Face"
queue 2460
#include "face.part"
#include "figure_passes.part"
