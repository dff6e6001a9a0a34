#pragma once

#include <VObj/Archive/Archive.h>

namespace Tests {

/// "Test.Number": the smallest class that can be stored.
class CStoredNumber final : public virtual VObj::IObject {
public:
    CStoredNumber() = default;
    explicit CStoredNumber(int32_t value) : number(value) {}

    void Serialize(VObj::CArchive& archive) override { archive.Serialize(number); }

    int32_t number = 0;
};

/// Has neither a registered name nor a stored form.
class CUnstorable final : public virtual VObj::IObject {};

}  // namespace Tests
