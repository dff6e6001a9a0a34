#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// Two numbers of a page record. The second is stored before the first.
struct CNumberPair {
    int32_t first = 0;
    int32_t second = 0;

    /// Version 0, two small values.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.SerializeSmallValue(second);
        archive.SerializeSmallValue(first);
    }
    friend bool operator==(const CNumberPair&, const CNumberPair&) = default;
};

/// The same of two numbers that may be absent.
struct COptionalNumberPair {
    VObj::COptional<int32_t> first;
    VObj::COptional<int32_t> second;

    /// Version 0, two optional int32.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(second, first);
    }
    friend bool operator==(const COptionalNumberPair&, const COptionalNumberPair&) = default;
};

}  // namespace Kavari
