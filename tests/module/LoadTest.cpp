#include "support/Expect.h"

#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

#include <dlfcn.h>

namespace {

const VObj::CUnicodeString path = u"./Kavari.Document.so";

TEST(Module, LoadsRegistersAndLeavesMemory) {
    VObj::LoadModule(path);
    EXPECT_TRUE(VObj::IsRegisteredClassName(u"Kavari.BufferedObject"));
    EXPECT_TRUE(VObj::DoCreateObject(u"Kavari.BufferedObject"));
    VObj::UnloadModule(path);
    EXPECT_FALSE(VObj::IsRegisteredClassName(u"Kavari.BufferedObject"));
    EXPECT_EQ(dlopen(VObj::ToUtf8(path).c_str(), RTLD_NOW | RTLD_NOLOAD), nullptr);
}

}  // namespace
