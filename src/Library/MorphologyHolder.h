#pragma once

#include <Kavari/IMorphologyHolder.h>

namespace Kavari {

class CMorphologyHolder final : public IMorphologyHolder {
public:
    /// Makes the engine and the folder for its cache; one that cannot be made is a warning. Does nothing while there is
    /// an engine.
    void InitMorphologyEngine(VObj::CUnicodeStringView cacheFolder);
    void ReleaseMorphologyEngine() noexcept { engine = nullptr; }

    VObj::CUnicodeString GetUserDictionariesFolder() override;
    bool SetUserDictionariesFolder(VObj::CUnicodeStringView folder) override;
    int32_t ForwardToMorphologyEngine(int32_t request) override;
    Morphology::IEngine& GetMorphologyEngine() override;

private:
    VObj::CPtr<Morphology::IEngine> engine;
};

}  // namespace Kavari
