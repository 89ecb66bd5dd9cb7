#pragma once
#include "engine/base/curve.h"
#include "engine/scene/component.h"

/// The curves that shape the player's camera. Stands on the rig, beside `CameraView`, and comes from its template.
namespace ZQ::Utility {

class CameraData : public engine::Component {
public:
    using Curve = engine::Curve;
    Curve shakeScaleCurve = Curve::Constant(1);  // by the camera's distance
    /// By distance: how high above the player's feet the camera looks, as a part of the height that the scripts set.
    Curve threeDYCurve, twoPFiveYCurve, portaitYCurve;
    Curve twoPFiveEulerCurve, portaitEulerCurve;  // pitch in degrees by distance
    Curve zoomSpeedCurve;
    /// How far a change of the view has got, 0 to 1, by seconds.
    Curve dis2TimeInCVM, pos2TimeInCVM, rotateAngle2TimeInCVM, fov2TimeInCVM;
    Curve scaleCameraDistance2Speed;  // units a second by the distance that is left; also by a pinch's size
    Curve dragCameraAngle2Time;       // degrees a second by the angle that is left
    Curve scaleSpeed2DecTime;         // part of ten units that a zoom of this speed moves at once
    Curve enterBoostFOVCurve;         // field of view by seconds of boosted flight
    Curve autoRotateSpeedCurve;       // part of the angle a second, by the angle that is left
};
}  // namespace ZQ::Utility
