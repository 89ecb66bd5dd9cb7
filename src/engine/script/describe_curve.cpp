#include "engine/script/describe.h"

namespace engine {
DESCRIBE(CurveWrap) {
    type.Value("Clamp", CurveWrap::Clamp);
    type.Value("Loop", CurveWrap::Loop);
    type.Value("PingPong", CurveWrap::PingPong);
}
DESCRIBE(CurveKey) {
    type.Fields<&CurveKey::time, &CurveKey::value, &CurveKey::inTangent, &CurveKey::outTangent>();
}
static float Evaluate(const Curve& curve, float time) {
    return curve.Evaluate(time);
}
DESCRIBE(Curve) {
    type.Summary("Values over time, drawn through keys.");
    type.Fields<&Curve::keys, &Curve::before, &Curve::after>();
    type.Statics<&Evaluate>();  // engine.Curve.Evaluate(curve, 0.5)
}
}  // namespace engine
