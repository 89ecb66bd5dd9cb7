shader "SRP/Charactor/PBR_Transparent"
queue 3000
#include "body.part"
#include "fading_passes.part"
