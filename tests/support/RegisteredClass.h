#pragma once

#include <VObj/Modules/ModuleClasses.h>

namespace Tests {

/// A class that a host registers for a while, given as in a class table.
class CRegisteredClass {
public:
    explicit CRegisteredClass(const VObj::CClassEntry& classEntry) : entry(classEntry) {
        VObj::RegisterCreateObjectFunction(entry);
    }
    CRegisteredClass(const CRegisteredClass&) = delete;
    CRegisteredClass& operator=(const CRegisteredClass&) = delete;
    ~CRegisteredClass() { VObj::UnregisterCreateObjectFunction(entry); }

private:
    const VObj::CClassEntry entry;
};

}  // namespace Tests
