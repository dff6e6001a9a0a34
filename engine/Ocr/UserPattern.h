#pragma once

#include <Ocr/IUserPattern.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Ocr {

/// Keeps what it was taught last as the trainer stores it. Only objects of registered classes can teach.
class CUserPattern final : public IUserPattern {
public:
    bool Update(VObj::IObject& trainer) override {
        const bool isTrainer = !VObj::GetObjectClassName(trainer).empty();
        if (isTrainer) {
            knowledge = VObj::StoredBytes(trainer);
        }
        return isTrainer;
    }
    bool IsTrained() const override { return !knowledge.empty(); }

    /// Version 0, the bytes.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(knowledge);
    }

private:
    VObj::CBytes knowledge;
};

}  // namespace Ocr
