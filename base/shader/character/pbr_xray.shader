shader "SRP/Charactor/PBR_XRay"
queue 2454
#include "body.part"
#include "xray_passes.part"
