#pragma once

#include <Ocr/IAutoCheckmarkSerializableData.h>

#include <VObj/Archive/Archive.h>

namespace Ocr {

class CAutoCheckmarkProperties final : public IAutoCheckmarkSerializableData {
public:
    const CRecord& GetRecord() const override { return record; }
    void SetRecord(CRecord newRecord) override { record = std::move(newRecord); }

    /// Version 0, the numbers, the object.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        CRecord stored = record;
        for (int32_t& value : stored.values) {
            archive.Serialize(value);
        }
        archive.Serialize(stored.object);
        record = std::move(stored);
    }

private:
    CRecord record;
};

}  // namespace Ocr
