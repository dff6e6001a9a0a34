#include "Host.h"

#include <Kavari/PropertySet.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/ModuleClasses.h>

#include <cstdio>

namespace Host {

using namespace VObj;
using Kavari::IPropertySet;

namespace {

/// The values of a property set are objects of registered classes. This one is
/// the host's own.
class CText final : public virtual IObject {
public:
    explicit CText(CUnicodeString initialText = {}) : text(std::move(initialText)) {}
    void Serialize(CArchive& archive) override { archive.Serialize(text); }

    CUnicodeString text;
};

constinit const CClassEntry classes[] = {
    Creatable<CText>(u"Host.Text"),
};
VOBJ_MODULE_CLASSES(classes);

CUnicodeString GetSettingsPath() {
    return FileSystem::ReplaceExt(FileSystem::GetEXEFileName(), u"settings");
}

/// None are in a damaged file: it must not keep anybody from his work. The next change writes it anew.
CPtr<IPropertySet> LoadSettings() {
    const auto make = [] { return CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet"); };
    const CPtr<IPropertySet> properties = make();
    if (!FileSystem::AccessFile(GetSettingsPath())) {
        return properties;
    }
    CFile file(GetSettingsPath(), EOpen::Read);
    try {
        CArchive archive(file, CArchive::EDirection::Loading);
        properties->Serialize(archive);
        return properties;
    } catch (const CException& exception) {  // one that was cut off is a failure of the file
        std::fprintf(stderr, "%s The settings that it had are left out.\n", exception.what());
        return make();
    }
}

/// Whatever happens meanwhile, the file holds the old properties or the new.
void Save(IPropertySet& properties, const CUnicodeString& path) {
    CReplacedFile file(path);
    CArchive archive(file.Content(), CArchive::EDirection::Storing);
    properties.Serialize(archive);
    archive.Close();
    file.Commit();
}

Kavari::CKeyValues PairsOf(IPropertySet& properties) {
    Kavari::CKeyValues pairs;
    for (const CUnicodeString& key : properties.GetPropertyNames()) {
        pairs.push_back({key, As<CText>(properties.GetProperty(key))->text});
    }
    return pairs;
}

}  // namespace

void UseEngineOptions() {
    CreateObject<Kavari::IKeyValueConfigurable>(u"Kavari.KavariOptions")->ApplyKeyValues(PairsOf(*LoadSettings()));
}

void ChangeEngineOptions(CArguments changes) {
    const CPtr<IPropertySet> settings = LoadSettings();
    const auto options = CreateObject<Kavari::IKeyValueConfigurable>(u"Kavari.KavariOptions");
    for (const CUnicodeString& change : changes) {
        const Kavari::CKeyValue pair = ReadPair(change);
        if (!Apply(*options, pair, u"Kavari.Library.")) {
            RefuseArgument(FromUtf8(ToText(pair)));
        }
        settings->SetProperty(pair.key, pair.value.empty() ? nullptr : Make<CText>(pair.value));
    }
    if (!changes.empty()) {
        Save(*settings, GetSettingsPath());
    }
    Print("", options->GetChangedKeyValues());
}

}  // namespace Host
