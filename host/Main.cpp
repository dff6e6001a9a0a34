/// The example host. It loads the library, changes the engine options that it
/// is told to, and shows all that differ from their defaults:
///
///     kavari-host [KEY=VALUE]...
///
/// Changes are kept for the next run, in a property set in a file beside this
/// program. An empty value ends the keeping.

#include <Kavari/KeyValue.h>
#include <Kavari/PropertySet.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/Module.h>
#include <VObj/Modules/ModuleMain.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

using namespace VObj;
using Kavari::IPropertySet;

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

void Load(IPropertySet& properties, const CUnicodeString& path) {
    if (FileSystem::AccessFile(path)) {
        CFile file(path, EOpen::Read);
        CArchive archive(file, CArchive::EDirection::Loading);
        properties.Serialize(archive);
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

void Keep(IPropertySet& properties, CUnicodeStringView argument) {
    const CUnicodeStringView key = argument.substr(0, argument.find(u'='));
    const CUnicodeString value(argument.substr(std::min(key.size() + 1, argument.size())));
    properties.SetProperty(key, value.empty() ? nullptr : Make<CText>(value));
}

Kavari::CKeyValues PairsOf(IPropertySet& properties) {
    Kavari::CKeyValues pairs;
    for (const CUnicodeString& key : properties.GetPropertyNames()) {
        pairs.push_back({key, As<CText>(properties.GetProperty(key))->text});
    }
    return pairs;
}

void Print(const char* prefix, const Kavari::CKeyValues& pairs) {
    for (const auto& [key, value] : pairs) {
        std::printf("%s%s=%s\n", prefix, ToUtf8(key).c_str(), ToUtf8(value).c_str());
    }
}

void Run(int argumentCount, char** arguments) {
    const CUnicodeString path = FileSystem::ReplaceExt(FileSystem::GetEXEFileName(), u"settings");
    const auto settings = CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet");
    Load(*settings, path);
    for (int i = 1; i < argumentCount; ++i) {
        Keep(*settings, FromUtf8(arguments[i]));
    }
    const auto options = CreateObject<Kavari::IKeyValueConfigurable>(u"Kavari.KavariOptions");
    Print("unknown: ", options->ApplyKeyValues(PairsOf(*settings)));
    Print("", options->GetChangedKeyValues());
    Save(*settings, path);
}

}  // namespace

VOBJ_MODULE();

int main(int argumentCount, char** arguments) {
    const bool hasSucceeded = WarnAndContinue([&] {
        LoadModule(u"Kavari.Document.so");
        Run(argumentCount, arguments);
        UnloadModule(u"Kavari.Document.so");
    });
    return hasSucceeded ? EXIT_SUCCESS : EXIT_FAILURE;
}
