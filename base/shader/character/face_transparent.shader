shader "SRP/Charactor/Face_Transparent"
queue 3000
#include "face.part"
#include "fading_passes.part"
