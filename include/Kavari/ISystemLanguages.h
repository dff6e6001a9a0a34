#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Kavari {

/// "Kavari.SystemLanguages", a class that a host may register: the languages of the user, where the host knows them
/// better than the system does.
class ISystemLanguages : public virtual VObj::IObject {
public:
    /// Language ids, the preferred one first; 0 is passed over.
    virtual VObj::CArray<uint16_t> GetLanguageIds() = 0;
};

}  // namespace Kavari
