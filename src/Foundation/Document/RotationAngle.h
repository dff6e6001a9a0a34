#pragma once

#include <Kavari/OptionEnums.h>

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// An exact angle in degrees within one turn: above -180 and up to 180.
class CRotationAngle {
public:
    CRotationAngle() = default;
    explicit CRotationAngle(TOrientationCorrection quarterTurns);
    explicit CRotationAngle(const VObj::rational& degrees) { Add(degrees); }

    const VObj::rational& Degrees() const noexcept { return angle; }
    /// The nearest quarter turn; 45 and 135 degrees count as clockwise, -45 as none and -135 as
    /// counter-clockwise.
    TOrientationCorrection GetOrientationCorrection() const;

    void AddOrientationCorrection(TOrientationCorrection quarterTurns);
    void Add(const VObj::rational& degrees);

    /// The degrees as a fraction, without a version.
    void Serialize(VObj::CArchive& archive);

    friend bool operator==(const CRotationAngle&, const CRotationAngle&) = default;

private:
    VObj::rational angle;
};

}  // namespace Kavari
