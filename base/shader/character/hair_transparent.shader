shader "SRP/Charactor/Hair_Transparent"
queue 3000
#include "hair.part"
#include "fading_passes.part"
