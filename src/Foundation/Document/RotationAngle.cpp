#include "Foundation/Document/RotationAngle.h"

namespace Kavari {

namespace {

VObj::rational WithinOneTurn(const VObj::rational& degrees) {
    const int64_t halfTurn = int64_t{180} * degrees.Denominator();
    int64_t rest = degrees.Numerator() % (2 * halfTurn);
    if (rest > halfTurn) {
        rest -= 2 * halfTurn;
    } else if (rest <= -halfTurn) {
        rest += 2 * halfTurn;
    }
    return {rest, degrees.Denominator()};
}

int32_t DegreesOf(TOrientationCorrection quarterTurns) {
    switch (quarterTurns) {
        case TOrientationCorrection::NoCorrection:
            return 0;
        case TOrientationCorrection::RotateClockwise:
            return 90;
        case TOrientationCorrection::RotateUpsideDown:
            return 180;
        case TOrientationCorrection::RotateCounterClockwise:
            return -90;
    }
    VObj::GenerateInternalError();
}

}  // namespace

CRotationAngle::CRotationAngle(TOrientationCorrection quarterTurns) : angle(DegreesOf(quarterTurns)) {}

TOrientationCorrection CRotationAngle::GetOrientationCorrection() const {
    if (angle >= 45 && angle <= 135) {
        return TOrientationCorrection::RotateClockwise;
    }
    if (angle >= -45 && angle < 45) {
        return TOrientationCorrection::NoCorrection;
    }
    if (angle >= -135 && angle < -45) {
        return TOrientationCorrection::RotateCounterClockwise;
    }
    return TOrientationCorrection::RotateUpsideDown;
}

void CRotationAngle::AddOrientationCorrection(TOrientationCorrection quarterTurns) {
    Add(DegreesOf(quarterTurns));
}

void CRotationAngle::Add(const VObj::rational& degrees) {
    angle = WithinOneTurn(angle + WithinOneTurn(degrees));
}

void CRotationAngle::Serialize(VObj::CArchive& archive) {
    archive.Serialize(angle);
    angle = WithinOneTurn(angle);
}

}  // namespace Kavari
