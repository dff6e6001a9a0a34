#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace {

/// Damaged data may name any class that stored data may name, so even an object that has just been
/// made must cope with it. Tests of the classes themselves do the same with filled objects. Long records consist of
/// those of other classes.
TEST(StoredClasses, AllSurviveDamage) {
    Tests::ResetDefaultDocumentOptions();
    for (const VObj::CUnicodeString& name : VObj::GetRegisteredClassesNames()) {
        SCOPED_TRACE(VObj::ToUtf8(name));
        VObj::CBytes stored;
        const auto store = [&] { stored = VObj::StoredBytes(*VObj::DoCreateObject(name)); };
        if (VObj::IsStorableClassName(name) && VObj::Swallow<VObj::CInternalError>(store) && stored.size() < 1000) {
            Tests::ExpectSurvivesDamage(
                stored, [&](VObj::CArchive& archive) { archive.Serialize(*VObj::DoCreateObject(name)); });
        }
    }
}

}  // namespace
