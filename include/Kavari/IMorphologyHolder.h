#pragma once

#include <Morphology/IEngine.h>

namespace Kavari {

/// "Kavari.MorphologyHolder": the process's one morphology engine, which the library's start makes
/// and its end releases. Every operation needs it and raises an internal error when there is none.
class IMorphologyHolder : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetUserDictionariesFolder() = 0;
    virtual bool SetUserDictionariesFolder(VObj::CUnicodeStringView folder) = 0;
    /// Passes a request of the host's on to the engine.
    virtual int32_t ForwardToMorphologyEngine(int32_t request) = 0;
    virtual Morphology::IEngine& GetMorphologyEngine() = 0;
};

}  // namespace Kavari
