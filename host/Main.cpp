/// The example host. It loads the library, changes the engine options as it is told, shows those that
/// differ from their defaults and the texts that earlier runs kept in a property set beside this
/// program, and keeps the other texts that it is given:
///
///     kavari-host [Kavari.Library.OPTION=VALUE | NAME=TEXT]...

#include <Kavari/IKavariOptions.h>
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
using Kavari::CKeyValue;
using Kavari::CKeyValues;
using Kavari::IPropertySet;

/// The values of a property set are objects of registered classes. This one is the host's own.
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
    CFile file(path, EOpen::Read);
    CArchive archive(file, CArchive::EDirection::Loading);
    properties.Serialize(archive);
}

/// Whatever happens meanwhile, the file holds the old properties or the new.
void Save(IPropertySet& properties, const CUnicodeString& path) {
    CReplacedFile file(path);
    CArchive archive(file.Content(), CArchive::EDirection::Storing);
    properties.Serialize(archive);
    archive.Close();
    file.Commit();
}

CKeyValue ParsePair(const char* argument) {
    const CUnicodeString text = FromUtf8(argument);
    const std::size_t length = std::min(text.find(u'='), text.size());
    return {text.substr(0, length), text.substr(std::min(length + 1, text.size()))};
}

void Show(const CKeyValue& pair) {
    std::printf("%s=%s\n", ToUtf8(pair.key).c_str(), ToUtf8(pair.value).c_str());
}

void ChangeOptions(const CKeyValues& settings) {
    const auto options = CreateObject<Kavari::IKavariOptions>(u"Kavari.KavariOptions");
    for (const CKeyValue& unknown : options->ApplyKeyValues(settings)) {
        std::printf("There is no such option or value: ");
        Show(unknown);
    }
    std::ranges::for_each(options->GetChangedKeyValues(), Show);
}

void KeepTexts(const CKeyValues& texts) {
    const CUnicodeString path = FileSystem::ReplaceExt(FileSystem::GetEXEFileName(), u"properties");
    const auto properties = CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet");
    if (FileSystem::AccessFile(path)) {
        Load(*properties, path);
    }
    if (texts.empty() && !properties->HasProperties()) {
        std::puts("Nothing is kept yet. Give me something to keep: greeting=hello");
    }
    for (const CUnicodeString& name : properties->GetPropertyNames()) {
        if (const CPtr<CText> kept = As<CText>(properties->GetProperty(name))) {
            Show({name, kept->text});
        }
    }
    for (const auto& [name, text] : texts) {
        properties->SetProperty(name, text.empty() ? nullptr : Make<CText>(text));  // an empty text ends the keeping
    }
    if (!texts.empty()) {
        Save(*properties, path);
    }
}

}  // namespace

VOBJ_MODULE();

int main(int argumentCount, char** arguments) {
    const bool hasSucceeded = WarnAndContinue([&] {
        CKeyValues settings;
        CKeyValues texts;
        for (const char* const argument : std::span(arguments, static_cast<std::size_t>(argumentCount)).subspan(1)) {
            CKeyValue pair = ParsePair(argument);
            (pair.key.starts_with(u"Kavari.") ? settings : texts).push_back(std::move(pair));
        }
        LoadModule(u"Kavari.Document.so");
        ChangeOptions(settings);
        KeepTexts(texts);
        UnloadModule(u"Kavari.Document.so");
    });
    return hasSucceeded ? EXIT_SUCCESS : EXIT_FAILURE;
}
