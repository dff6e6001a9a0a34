#pragma once

#include <VObj/Base/Object.h>

#include <array>

namespace Ocr {

/// "AutoCheckmarkProperties": what the automatic detection of checkmarks has learnt. The meaning of the numbers is its
/// own affair; -1 stands for none.
class IAutoCheckmarkSerializableData : public virtual VObj::IObject {
public:
    struct CRecord {
        std::array<int32_t, 7> values{-1, -1, -1, -1, -1, -1, -1};
        VObj::CPtr<VObj::IObject> object;
    };
    virtual const CRecord& GetRecord() const = 0;
    virtual void SetRecord(CRecord newRecord) = 0;
};

}  // namespace Ocr
