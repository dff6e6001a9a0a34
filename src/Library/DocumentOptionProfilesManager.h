#pragma once

#include <Kavari/IDocumentOptionProfilesManager.h>
#include <Kavari/NamedArchive.h>

#include <mutex>

namespace Kavari {

/// What a profile changes in its parent, or in the defaults.
struct COptionsProfile {
    VObj::CUnicodeString profileName;
    VObj::CUnicodeString parentProfileName;
    /// A text of the named form of document options with some of the items.
    VObj::CUnicodeString optionsDiff;
    /// There for others to build on.
    bool isHidden = false;

    void Serialize(CArchiveNode& node);
};

class CDocumentOptionProfilesManager final : public IDocumentOptionProfilesManager {
public:
    /// Raises ERR_KV_INVALID_OPTION_PROFILES_FILE_PATH when there is no file.
    explicit CDocumentOptionProfilesManager(VObj::CUnicodeString profilesPath = StandardPath());

    VObj::CArray<VObj::CUnicodeString> GetProfileNames() override;
    void ApplyProfile(VObj::CUnicodeStringView name, IDocumentOptions& options) override;

private:
    using CProfiles = VObj::CMap<VObj::CUnicodeString, COptionsProfile>;

    const VObj::CUnicodeString path;
    std::mutex profilesLock;
    CProfiles profiles;

    static VObj::CUnicodeString StandardPath();
    const CProfiles& Profiles();
    CProfiles ReadProfiles() const;
    VObj::CArray<const COptionsProfile*> FindChain(VObj::CUnicodeStringView name);
};

}  // namespace Kavari
