shader "SRP/Charactor/Hair_XRay"
queue 2454
#include "hair.part"
#include "xray_passes.part"
