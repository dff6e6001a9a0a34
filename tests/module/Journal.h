#pragma once

#include <VObj/Modules/ClassRegistry.h>

#include <chrono>
#include <thread>

namespace Tests {

/// The test program's "Test.Journal", in which the sample modules' singletons write what happens to them.
class IJournal : public virtual VObj::IObject {
public:
    virtual void Write(const VObj::CUnicodeString& entry) = 0;
};

/// Writes "+name" when it begins, which takes a moment, and "-name" when it ends.
template <int Number>
class CWritingSingleton final : public virtual VObj::IObject {
public:
    CWritingSingleton() {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        Write(u"+");
    }
    ~CWritingSingleton() override { Write(u"-"); }

private:
    void Write(const VObj::CUnicodeString& sign) const {
        VObj::CreateObject<IJournal>(u"Test.Journal")->Write(sign + VObj::GetObjectClassName(*this));
    }
};

}  // namespace Tests
