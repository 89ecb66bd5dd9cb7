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
DESCRIBE(Curve) {
    type.Summary("Values over time, drawn through keys.");
    type.Fields<&Curve::keys, &Curve::before, &Curve::after>();
}
}  // namespace engine
