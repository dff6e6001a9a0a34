#include "Host.h"

#include <Kavari/IDocumentOptionProfilesManager.h>
#include <Kavari/IDocumentOptionsSupport.h>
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

/// What the numbers of some settings mean, by the ends of their keys.
constexpr std::pair<CUnicodeStringView, const char*> Meanings[] = {
    {u".AdditionalThreadsCount", "beside the thread that does the work"},
    {u".RecognizerThreadsCount", "-1: not set"},
    {u".CellsCount", "-1: not known"},
    {u".WritingStyle", "the id of a language, as 1033 for American English"},
    {u".TextCodePage", "as 1252 for Western European texts; 0: not known"},
    {u".CodePageId", "as 1252 for Western European texts"},
    {u"Color", "red + 256 * green + 65536 * blue"},
    {u".Resolution", "dots per inch"},
    {u".ResolutionValue", "dots per inch"},
    {u"PaperSize", "width and height in 1/1440 inch"},
    {u".PaperMargins", "left, top, right and bottom in 1/1440 inch"},
    {u".PreviewSize", "width and height in pixels"},
    {u".Rc4KeyLength", "in bytes"},
    {u"DownsamplingFactor", "1 to 20"},
    {u".MaxBlackPercentage", "0 to 100"},
    {u".MaxAlphabetLetters", "0 to 100"},
    {u".MaxTextObjects", "0 to 100"},
};

/// The key with another text in place of each group in brackets.
CUnicodeString WithGroups(CUnicodeStringView key, CUnicodeStringView group) {
    CUnicodeString changed;
    int depth = 0;
    for (const char16_t character : key) {
        depth += character == u'[' ? 1 : 0;
        if (depth == 0) {
            changed.push_back(character);
        } else if (character == u']' && --depth == 0) {
            changed += group;
        }
    }
    return changed;
}

/// What else a described setting may be: the names of its enumeration, or what its numbers mean.
CString Explain(const CKeyValue& described, const CDebugOptionOutput& output) {
    for (const auto& [type, names] : output.types) {
        if (described.value.starts_with(u"[" + type + u"]")) {
            return ToUtf8(JoinStrings(names, u", "));
        }
    }
    const auto* const meaning =
        std::ranges::find_if(Meanings, [&](const auto& entry) { return described.key.ends_with(entry.first); });
    return meaning != std::end(Meanings) ? meaning->second : described.value == u"bool" ? "true, false" : "";
}

CDebugOptionOutput Ask(IDocumentOptions& options, const CDebugOptionRequest& request) {
    CDebugOptionOutput output;
    output.keyPrefix = {u"Kavari", u"Options"};
    dynamic_cast<IDebugOptionObject&>(options).Process(request, 0, output);
    return output;
}

/// Every key with its value, as they can be given to this host again.
void PrintSettings(IDocumentOptions& options) {
    const CDebugOptionOutput described = Ask(options, {.mode = TDebugOptionMode::Describe, .value = {}, .path = {}});
    const CDebugOptionOutput listed =
        Ask(options, {.mode = TDebugOptionMode::ListChanges, .value = {}, .path = {}, .isWhole = true});
    for (const CKeyValue& setting : described.pairs) {
        if (setting.key.ends_with(u']')) {
            continue;  // another way to write the one before
        }
        CKeyValues pairs;
        std::ranges::copy_if(listed.pairs, std::back_inserter(pairs), [&](const CKeyValue& pair) {
            return WithGroups(pair.key, u"") == WithGroups(setting.key, u"");
        });
        if (pairs.empty()) {
            const bool isSet = setting.value.starts_with(u"[");
            pairs = {{WithGroups(setting.key, u"[*]") + (isSet ? u"[*]" : u""), isSet ? u"false" : u""}};
        }
        const CString explanation = Explain(setting, described);
        for (const CKeyValue& pair : pairs) {
            std::printf("%s%s%s\n", ToText(pair).c_str(), explanation.empty() ? "" : "  # ", explanation.c_str());
        }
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
        } else {
            Apply(*options, change, u"Kavari.Options.");
        }
    }
    if (!changes.empty()) {
        Support()->SaveOptions(*options, path, FormatOf(path));
    }
    PrintSettings(*options);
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
