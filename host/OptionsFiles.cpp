#include "Host.h"

#include <Kavari/IDocumentOptionProfilesManager.h>
#include <Kavari/IDocumentOptionsSupport.h>
#include <Kavari/NamedArchive.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <cstdio>

namespace Host {

using namespace VObj;
using namespace Kavari;

namespace {

CPtr<IDocumentOptionsSupport> Support() {
    return CreateObject<IDocumentOptionsSupport>(u"Kavari.DocumentOptionsSupport");
}

TOptionsFileFormat FormatOf(const CUnicodeString& path) {
    const CUnicodeString extension = FileSystem::GetExt(path);
    return extension == u".xml"   ? TOptionsFileFormat::Xml
           : extension == u".bin" ? TOptionsFileFormat::Binary
                                  : TOptionsFileFormat::Json;
}

CPtr<IDocumentOptions> LoadOptions(const CUnicodeString& path) {
    auto options = CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    Support()->LoadOptions(*options, path, FormatOf(path));
    return options;
}

void PrintTree(const CNamedValue& value, int depth) {
    const bool isSecret = value.name.ends_with(u"Password") && value.kind == EValueKind::Text;
    const CString text = isSecret ? "***" : ToUtf8(value.text);
    std::printf("%*s%s%s%s\n", depth * 2, "", ToUtf8(value.name).c_str(), text.empty() ? "" : ": ", text.c_str());
    for (const CNamedValue& item : value.items) {
        PrintTree(item, depth + 1);
    }
}

}  // namespace

void ChangeOptionsFile(const CUnicodeString& path, CArguments changes) {
    const auto options =
        FileSystem::AccessFile(path) ? LoadOptions(path) : CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    for (const CUnicodeString& argument : changes) {
        const CKeyValue change = ReadPair(argument);
        if (change.key == u"profile") {
            CreateObject<IDocumentOptionProfilesManager>(u"Kavari.DocumentOptionProfilesManager")
                ->ApplyProfile(change.value, *options);
        } else if (change.key.starts_with(u"Kavari.Options.")) {
            Print("unknown: ", options->ApplyKeyValues({change}));
        } else {
            Print("unknown: ", {change});  // the options would take it for somebody else's
        }
    }
    Support()->SaveOptions(*options, path, FormatOf(path));

    CNamedValue tree(u"options");
    CArchiveNode node = CArchiveNode::Storing(tree);
    options->SerializeNamed(CDocumentOptionsParts::All(), node);
    PrintTree(tree, 0);
}

void CompareOptionsFiles(const CUnicodeString& first, const CUnicodeString& second) {
    const CKeyValues changes = LoadOptions(first)->GetChangedKeyValues();
    const CKeyValues otherChanges = LoadOptions(second)->GetChangedKeyValues();
    const auto without = [](CKeyValues pairs, const CKeyValues& others) {
        std::erase_if(pairs, [&](const CKeyValue& pair) { return std::ranges::find(others, pair) != others.end(); });
        return pairs;
    };
    Print("- ", without(changes, otherChanges));
    Print("+ ", without(otherChanges, changes));
}

}  // namespace Host
