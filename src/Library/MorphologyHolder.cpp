#include "Library/MorphologyHolder.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

void CMorphologyHolder::InitMorphologyEngine(VObj::CUnicodeStringView cacheFolder) {
    if (!engine) {
        auto configured = VObj::CreateObject<Morphology::IEngine>(u"MorphologyEngine.5");
        // Most of a document's work needs no cache, and some users have no folder to write in.
        VObj::WarnAndContinue([&] { VObj::FileSystem::MakeDir(cacheFolder); });
        configured->SetCacheFolder(cacheFolder);
        engine = std::move(configured);
    }
}

VObj::CUnicodeString CMorphologyHolder::GetUserDictionariesFolder() {
    return engine->GetUserDictionariesFolder();
}

bool CMorphologyHolder::SetUserDictionariesFolder(VObj::CUnicodeStringView folder) {
    return engine->SetUserDictionariesFolder(folder);
}

int32_t CMorphologyHolder::ForwardToMorphologyEngine(int32_t request) {
    return engine->ProcessRequest(request);
}

Morphology::IEngine& CMorphologyHolder::GetMorphologyEngine() {
    return *engine;
}

}  // namespace Kavari
