#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

class IDocumentOptions;

/// "Kavari.DocumentOptionProfilesManager": named sets of document options, from the file "Kavari.Profiles.dat" in the
/// folder "Kavari.Profiles" beside the library. Without the file there is no manager. It is read once; one thread at a
/// time uses the manager.
class IDocumentOptionProfilesManager : public virtual VObj::IObject {
public:
    /// In order, without those that are only there for others to build on.
    virtual VObj::CArray<VObj::CUnicodeString> GetProfileNames() = 0;
    /// Returns the options to their defaults and then applies the profile. They also have their defaults when there is
    /// no such profile. Languages, dictionaries and patterns that users have made, the metadata and the host's own
    /// properties are no settings: they stay, unless the profile holds others.
    virtual void ApplyProfile(VObj::CUnicodeStringView name, IDocumentOptions& options) = 0;
};

}  // namespace Kavari
