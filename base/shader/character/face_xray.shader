shader "SRP/Charactor/Face_XRay"
queue 2454
#include "face.part"
#include "xray_passes.part"
