#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

/// A colour as one number: red in the lowest byte, then green, then blue.
struct CColor {
    uint32_t value = 0;

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(value);
    }
    friend bool operator==(CColor, CColor) = default;
};

}  // namespace Kavari
