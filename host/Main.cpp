/// The example host. It loads the library, shows the texts that earlier runs kept in a property set
/// beside this program, and keeps those it is given:
///
///     kavari-host [NAME=TEXT]...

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

void Show(IPropertySet& properties) {
    for (const CUnicodeString& name : properties.GetPropertyNames()) {
        if (const CPtr<CText> value = As<CText>(properties.GetProperty(name))) {
            std::printf("%s=%s\n", ToUtf8(name).c_str(), ToUtf8(value->text).c_str());
        }
    }
}

/// An empty text ends the keeping.
void Keep(IPropertySet& properties, CUnicodeStringView assignment) {
    const CUnicodeStringView name = assignment.substr(0, assignment.find(u'='));
    const CUnicodeString text(assignment.substr(std::min(name.size() + 1, assignment.size())));
    properties.SetProperty(name, text.empty() ? nullptr : Make<CText>(text));
}

void Run(const CArray<CUnicodeString>& assignments) {
    const CUnicodeString path = FileSystem::ReplaceExt(FileSystem::GetEXEFileName(), u"properties");
    const auto properties = CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet");
    if (FileSystem::AccessFile(path)) {
        Load(*properties, path);
    }
    if (assignments.empty() && !properties->HasProperties()) {
        std::puts("Nothing is kept yet. Give me something to keep: greeting=hello");
    }
    Show(*properties);
    for (const CUnicodeString& assignment : assignments) {
        Keep(*properties, assignment);
    }
    if (!assignments.empty()) {
        Save(*properties, path);
    }
}

}  // namespace

VOBJ_MODULE();

int main(int argumentCount, char** arguments) {
    const bool hasSucceeded = WarnAndContinue([&] {
        CArray<CUnicodeString> assignments;
        std::transform(arguments + 1, arguments + argumentCount, std::back_inserter(assignments), FromUtf8);
        LoadModule(u"Kavari.Document.so");
        Run(assignments);
        UnloadModule(u"Kavari.Document.so");
    });
    return hasSucceeded ? EXIT_SUCCESS : EXIT_FAILURE;
}
