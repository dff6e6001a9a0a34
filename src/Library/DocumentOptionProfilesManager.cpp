/// The file of profiles is a JSON text:
///
///     {
///       "profiles": [
///         {"profileName": "Drafts", "parentProfileName": "Default", "optionsDiff": "{...}", "isHidden": false}
///       ]
///     }

#include "Library/DocumentOptionProfilesManager.h"

#include "Foundation/Messages.h"
#include "Foundation/Module.h"
#include "OptionKernel/NamedFile.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <ranges>

namespace Kavari {

namespace {

// As a parent this name ends a chain without a lookup; asked for directly, it must be in the file
// like any other profile.
constexpr VObj::CUnicodeStringView Defaults = u"Default";
/// Of profiles that build on each other.
constexpr std::size_t LongestChain = 10;

/// All that is a setting, unlike what users have typed or trained, and what the host keeps with the options.
CDocumentOptionsParts GetSettings() {
    using enum TDocumentOptionsPart;
    // Built by exclusion, so a part added to the enumeration later counts as a setting unless it
    // is listed here.
    return CDocumentOptionsParts::All() -
           CDocumentOptionsParts{UserPatterns, UserDictionaries, LanguageDatabase, DocumentMetadata, Properties};
}

// Turns an item that the node does not have into an error that carries the item's name.
template <class T>
void SerializeRequired(CArchiveNode& node, VObj::CUnicodeStringView name, T& value) {
    if (!node.SerializeValue(name, value)) {
        VObj::GenerateCheck(ERR_KV_INVALID_PROFILES_ELEMENT, name);
    }
}

}  // namespace

// All four items are required, so a profile without isHidden is refused rather than taken as
// visible.
void COptionsProfile::Serialize(CArchiveNode& node) {
    node.SerializeVersion(0);
    SerializeRequired(node, u"profileName", profileName);
    SerializeRequired(node, u"parentProfileName", parentProfileName);
    SerializeRequired(node, u"optionsDiff", optionsDiff);
    SerializeRequired(node, u"isHidden", isHidden);
}

VObj::CUnicodeString CDocumentOptionProfilesManager::StandardPath() {
    return VObj::FileSystem::MergePath(GetModuleSharedFilesFolder(u"Kavari.Profiles"), u"Kavari.Profiles.dat");
}

// Only checks that the file is there. Its content is read at the first call that needs the
// profiles, so errors in the text show up then.
CDocumentOptionProfilesManager::CDocumentOptionProfilesManager(VObj::CUnicodeString profilesPath)
    : path(std::move(profilesPath)) {
    if (!VObj::FileSystem::AccessFile(path)) {
        VObj::GenerateCheck(ERR_KV_INVALID_OPTION_PROFILES_FILE_PATH, path);
    }
}

// Hidden profiles are left out here, but ApplyProfile accepts their names. The order is that of
// the map, not of the file.
VObj::CArray<VObj::CUnicodeString> CDocumentOptionProfilesManager::GetProfileNames() {
    VObj::CArray<VObj::CUnicodeString> names;
    for (const auto& [name, profile] : Profiles()) {
        if (!profile.isHidden) {
            names.push_back(name);
        }
    }
    return names;
}

// Puts the settings to their defaults and lays the differences of the chain over them. The reset
// comes before FindChain, so an unknown name also leaves the settings at their defaults.
void CDocumentOptionProfilesManager::ApplyProfile(VObj::CUnicodeStringView name, IDocumentOptions& options) {
    options.ResetPartsToDefaults(GetSettings());
    const auto chain = FindChain(name);
    const auto archive = VObj::CreateObject<IArchive>(u"Kavari.JsonArchive");
    try {
        // The chain starts with the wanted profile, so it is walked backwards. If Drafts builds on
        // Base and Base on Default, Base is loaded first and Drafts second, and Drafts wins where
        // both set an item.
        for (const COptionsProfile* const profile : chain | std::views::reverse) {
            const CNamedValue difference = archive->Read(profile->optionsDiff, {}, profile->profileName);
            CArchiveNode node = CArchiveNode::Loading(difference);
            options.SerializeNamed(CDocumentOptionsParts::All(), node);
        }
    } catch (...) {
        options.ResetPartsToDefaults(GetSettings());  // rather than half a profile
        throw;
    }
}

/// The profile, the one that it builds on, and so on.
VObj::CArray<const COptionsProfile*> CDocumentOptionProfilesManager::FindChain(VObj::CUnicodeStringView name) {
    // This call also fills the member profiles, which the rest of the method uses directly. It is
    // not changed once filled, so the pointers put into the chain stay valid as long as the
    // manager lives.
    if (!Profiles().contains(name)) {
        VObj::CUnicodeString names;
        for (const auto& [known, profile] : profiles) {
            names += (names.empty() ? u"" : u", ") + known;
        }
        // The known names in the message include the hidden ones.
        VObj::GenerateCheck(ERR_KV_INVALID_PROFILE_NAME, name, names);
    }
    VObj::CArray<const COptionsProfile*> chain;
    // The test for an empty chain lets a request for Default itself get past the first round;
    // after that, Default as a parent ends the loop.
    for (VObj::CUnicodeStringView next = name; next != Defaults || chain.empty();
         next = chain.back()->parentProfileName) {
        // Ten profiles pass and an eleventh raises the error. This also stops profiles that name
        // each other as parents, which would loop forever.
        if (chain.size() == LongestChain) {
            VObj::GenerateCheck(ERR_KV_TOO_DEEP_PROFILES_HIERARCHY, name, VObj::UnicodeStr(LongestChain));
        }
        // The first lookup succeeds after the check above, so a failure here means a parent that
        // the file does not have.
        const auto found = profiles.find(next);
        if (found == profiles.end()) {
            VObj::GenerateCheck(ERR_KV_INVALID_PROFILES_HIERARCHY, next);
        }
        chain.push_back(&found->second);
    }
    return chain;
}

// Reads the file at first use, under the lock so that two threads do not both fill the map. An
// empty map means not read yet; if reading raises, it stays empty and the next call tries again.
const CDocumentOptionProfilesManager::CProfiles& CDocumentOptionProfilesManager::Profiles() {
    const std::scoped_lock lock(profilesLock);
    if (profiles.empty()) {
        profiles = ReadProfiles();
    }
    return profiles;
}

CDocumentOptionProfilesManager::CProfiles CDocumentOptionProfilesManager::ReadProfiles() const {
    const CNamedValue root = ReadNamedFile(path, TOptionsFileFormat::Json, u"root");
    CArchiveNode node = CArchiveNode::Loading(root);
    node.SerializeVersion(0);
    VObj::CArray<COptionsProfile> list;
    SerializeRequired(node, u"profiles", list);
    // Keeps the result from being empty, which Profiles would take for a file not yet read.
    if (list.empty()) {
        VObj::GenerateCheck(ERR_KV_NO_PROFILES, path);
    }
    CProfiles read;
    for (COptionsProfile& profile : list) {
        // Copied because the profile may be moved from in the next line, while the key and the
        // trace text still need the name.
        const VObj::CUnicodeString name = profile.profileName;
        if (!read.try_emplace(name, std::move(profile)).second) {
            VObj::Trace(u"The first of several option profiles is used: " + name);
        }
    }
    return read;
}

}  // namespace Kavari
