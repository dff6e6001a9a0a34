/// A dictionary file:
///
///     signature  int32, "MDic"
///     version    0
///     language   uint16, the language's id
///     words      the count as int32; for each word, in order, a CUnicodeString and its weight as int32

#include "Morphology/Dictionary.h"

#include <VObj/Files/ReplacedFile.h>

#include <algorithm>

namespace Morphology {

constinit const VObj::TError<1> ERR_MORPHOLOGY_UNUSABLE_WORD{u"ERR_MORPHOLOGY_UNUSABLE_WORD",
                                                             u"A dictionary cannot hold \"%0\"."};

namespace {

// From the lowest byte up this is 4D 44 69 63, the letters of "MDic".
constexpr int32_t Signature = 0x6369444D;

// A space is no control character here, so "New York" passes.
bool IsUsable(VObj::CUnicodeStringView word) {
    const auto isControl = [](char16_t character) { return character < u' ' || character == u'\x7F'; };
    return !word.empty() && std::ranges::none_of(word, isControl);
}

bool HasLetters(VObj::CUnicodeStringView word) {
    return std::ranges::any_of(word, [](char16_t character) {
        // Setting this bit folds capitals onto small letters: 'Q', 0x51, becomes 'q', 0x71. From
        // 0x80 on, everything counts as a letter without a closer look.
        const char16_t lower = character | 0x20;
        return character >= 0x80 || (lower >= u'a' && lower <= u'z') || (character >= u'0' && character <= u'9');
    });
}

bool IsWeight(int32_t weight) {
    return weight >= 1 && weight <= 100;
}

/// Whether the word goes into a dictionary.
bool IsTaken(VObj::CUnicodeStringView word, ICompilingErrorHandler& errors) {
    if (!IsUsable(word)) {
        // True from the handler means that the word is left out and the work goes on. False raises
        // an error here, but for a word without letters it means that the word is taken after all.
        if (!errors.OnError(word, EDoubt::Unusable)) {
            VObj::GenerateCheck(ERR_MORPHOLOGY_UNUSABLE_WORD, word);
        }
        return false;
    }
    return HasLetters(word) || !errors.OnError(word, EDoubt::NoLetters);
}

class CWordsOfList final : public IEnumWordForms {
public:
    explicit CWordsOfList(CWordList content) : list(std::move(content)) {}

    void Reset() override { next = list.words.begin(); }
    bool Next(VObj::CUnicodeString& word, int32_t& weight) override {
        if (next == list.words.end()) {
            return false;
        }
        std::tie(word, weight) = *next++;
        return true;
    }

private:
    // A copy of its own, so the enumeration is not disturbed when AddWords replaces the
    // dictionary's content.
    const CWordList list;
    // Points into list, which must therefore stay declared before it.
    decltype(list.words)::const_iterator next = list.words.begin();
};

// An exception while storing leaves before Commit is reached.
void Replace(VObj::CReplacedFile& file, const CWordList& content) {
    VObj::CArchive archive(file.Content(), VObj::CArchive::EDirection::Storing);
    archive.Store(content);
    archive.Close();
    file.Commit();
}

}  // namespace

// Serves both directions. On loading, signature is overwritten with the file's value, and the
// check then turns away files of another kind.
void CWordList::Serialize(VObj::CArchive& archive) {
    int32_t signature = Signature;
    archive.Serialize(signature);
    archive.Check(signature == Signature);
    archive.SerializeVersion(0);
    archive.Serialize(language, words);
    // Add keeps to the same limits. As no weight of 0 gets in, GetWeight can return 0 for a word
    // that is absent.
    archive.Check(
        std::ranges::all_of(words, [](const auto& entry) { return IsUsable(entry.first) && IsWeight(entry.second); }));
}

void CWordList::Add(IEnumWordForms& forms, ICompilingErrorHandler& errors) {
    VObj::CUnicodeString word;
    int32_t weight = 0;
    for (forms.Reset(); forms.Next(word, weight);) {
        VObj::Verify(IsWeight(weight));
        if (IsTaken(word, errors)) {
            // A new word starts at 0, below any valid weight, so one line serves new and repeated
            // words: 30 and then 20 for the same word leaves 30.
            int32_t& held = words[word];
            held = std::max(held, weight);
        }
    }
}

CDictionary::CDictionary(VObj::CUnicodeStringView dictionaryPath) : path(dictionaryPath) {
    VObj::CFile file(path, VObj::EOpen::Read);
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    archive.Serialize(content);
}

void CDictionary::AddWords(IEnumWordForms& words, ICompilingErrorHandler& errors) {
    // Somebody may have added words since the file was read.
    VObj::CReplacedFile file(path);
    VObj::CArchive archive(file.OldContent(), VObj::CArchive::EDirection::Loading);
    auto changed = archive.Load<CWordList>();
    changed.Add(words, errors);
    Replace(file, changed);
    // Reached only after the file has been replaced. If an earlier step throws, content stays as
    // it was.
    content = std::move(changed);
}

int32_t CDictionary::GetWeight(VObj::CUnicodeStringView word) const {
    const auto found = content.words.find(word);
    return found != content.words.end() ? found->second : 0;
}

VObj::CPtr<IEnumWordForms> CDictionary::GetWords() const {
    return VObj::Make<CWordsOfList>(content);
}

void CompileDictionary(uint16_t language, IEnumWordForms& words, VObj::CUnicodeStringView path,
                       ICompilingErrorHandler& errors) {
    CWordList content{language, {}};
    // The words are gathered before the file is opened, so an unusable word ends the call with the
    // file untouched.
    content.Add(words, errors);
    VObj::CReplacedFile file(path);
    Replace(file, content);
}

}  // namespace Morphology
