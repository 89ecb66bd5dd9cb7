#include "engine/script/describe.h"

namespace engine {
DESCRIBE(CurveWrap) {
    type.Value("Clamp", CurveWrap::Clamp);
    type.Value("Loop", CurveWrap::Loop);
    type.Value("PingPong", CurveWrap::PingPong);
}
DESCRIBE(CurveKey) {
    type.Field<&CurveKey::time>("time");
    type.Field<&CurveKey::value>("value");
    type.Field<&CurveKey::inTangent>("inTangent");
    type.Field<&CurveKey::outTangent>("outTangent");
}
DESCRIBE(Curve) {
    type.Summary("Values over time, drawn through keys.");
    type.Field<&Curve::keys>("keys");
    type.Field<&Curve::before>("before");
    type.Field<&Curve::after>("after");
}
}  // namespace engine
