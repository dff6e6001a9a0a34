/// The stored form:
///
///     version   0
///     files     as ArchivedFolder.cpp has them: "name.ukd", a dictionary of the morphology engine

#include "Options/UserFiles/UserDictionaries.h"

#include "Foundation/Core/TextFiles.h"
#include "Foundation/Serialization/ArchivedFolder.h"
#include "Options/UserFiles/EnumWordForms.h"

#include <Kavari/IMorphologyHolder.h>

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

/// Leaves out a full stop that stands alone.
class CErrorHandler final : public Morphology::ICompilingErrorHandler {
public:
    bool OnError(VObj::CUnicodeStringView word, Morphology::EDoubt doubt) override {
        return doubt == Morphology::EDoubt::NoLetters && word == u".";
    }
};

/// The words of a text file, one on each line; empty lines don't count.
VObj::CPtr<CEnumWordForms> ReadWords(VObj::CUnicodeStringView path) {
    VObj::CFile file(path, VObj::EOpen::Read);
    VObj::COptional<VObj::CUnicodeString> text = Ravik::ReadTextFile(file);
    if (!text) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, path);
    }
    std::ranges::replace(*text, u'\r', u'\n');
    auto words = VObj::Make<CEnumWordForms>();
    for (const VObj::CUnicodeString& line : VObj::SplitString(*text, u"\n")) {
        if (const VObj::CUnicodeStringView word = VObj::Trim(line); !word.empty()) {
            words->AddWordForm(word, 100);
        }
    }
    return words;
}

void Compile(uint16_t language, Morphology::IEnumWordForms& words, const VObj::CUnicodeString& path) {
    const auto holder = VObj::CreateObject<IMorphologyHolder>(u"Kavari.MorphologyHolder");
    Morphology::IEngine& engine = holder->GetMorphologyEngine();
    const auto errors = VObj::Make<CErrorHandler>();
    engine.CreateDictionary(language, *VObj::Make<CEnumWordForms>(), path, *errors);
    engine.OpenDictionary(language, path)->AddWords(words, *errors);
}

}  // namespace

CUserDictionaries::CUserDictionaries(VObj::CUnicodeStringView folder)
    : files(FileSystem::MergePath(folder, u"dic"), u".ukd") {}

VObj::CUnicodeString CUserDictionaries::CreateDictionary(VObj::CUnicodeStringView requestedName,
                                                         VObj::CUnicodeStringView wordListPath, uint16_t languageId) {
    const VObj::CPtr<CEnumWordForms> words = ReadWords(wordListPath);
    return files.Add(requestedName, CFileSet::EWhenTaken::AddNumber,
                     [&](const VObj::CUnicodeString& path) { Compile(languageId, *words, path); });
}

VObj::CUnicodeString CUserDictionaries::ImportDictionary(VObj::CUnicodeStringView requestedName,
                                                         VObj::CUnicodeStringView dictionaryPath) {
    return files.Add(requestedName, CFileSet::EWhenTaken::AddNumber,
                     [&](const VObj::CUnicodeString& path) { FileSystem::Copy(dictionaryPath, path); });
}

VObj::CUnicodeString CUserDictionaries::GetDictionaryPath(VObj::CUnicodeStringView name) const {
    VObj::CUnicodeString path = files.GetPath(name);
    VObj::Verify(FileSystem::AccessFile(path));
    return path;
}

void CUserDictionaries::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        SerializeFolder(files.GetFolder(), archive, u"*.ukd");
    } else {
        files.Load(archive, [&](const VObj::CUnicodeString& folder) { SerializeFolder(folder, archive, u"*.ukd"); });
    }
}

}  // namespace Kavari
