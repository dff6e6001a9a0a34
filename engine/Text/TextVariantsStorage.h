#pragma once

#include <TextLayout/ITextVariantsStorage.h>

#include <VObj/Archive/Archive.h>

namespace TextLayout {

class CTextVariantsStorage final : public ITextVariantsStorage {
public:
    void SetReadings(const VObj::CGuid& id, CReadings newReadings) override {
        if (newReadings.IsEmpty()) {
            readings.erase(id);
        } else {
            readings[id] = std::move(newReadings);
        }
    }
    const CReadings& GetReadings(const VObj::CGuid& id) const override {
        const auto found = readings.find(id);
        return found != readings.end() ? found->second : none;
    }

    /// Version 0, the readings by ids.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(readings);
    }

private:
    VObj::CMap<VObj::CGuid, CReadings> readings;
    const CReadings none;
};

}  // namespace TextLayout
