#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Morphology/IEngine.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Morphology {
namespace {

constexpr uint16_t English = 0x409;
constexpr uint16_t German = 0x407;

class CWords final : public IEnumWordForms {
public:
    explicit CWords(std::vector<std::pair<VObj::CUnicodeString, int32_t>> wordsAndWeights = {})
        : words(std::move(wordsAndWeights)) {}

    void Reset() override { next = 0; }
    bool Next(VObj::CUnicodeString& word, int32_t& weight) override {
        if (next == words.size()) {
            return false;
        }
        std::tie(word, weight) = words[next++];
        return true;
    }

private:
    std::vector<std::pair<VObj::CUnicodeString, int32_t>> words;
    std::size_t next = 0;
};

/// Leaves out full stops.
class CErrors final : public ICompilingErrorHandler {
public:
    bool OnError(VObj::CUnicodeStringView word, EDoubt doubt) override {
        return doubt == EDoubt::NoLetters && word == u".";
    }
};

class Dictionary : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"words.ukd";
    const VObj::CPtr<IEngine> engine = VObj::CreateObject<IEngine>(u"MorphologyEngine.5");
    CErrors errors;

    void Create(CWords words) { engine->CreateDictionary(English, words, path, errors); }
    void Add(IDictionary& dictionary, CWords words) { dictionary.AddWords(words, errors); }
};

TEST_F(Dictionary, KeepsItsWordsInItsFile) {
    Tests::WriteText(path, "");
    Create(CWords());
    const auto dictionary = engine->OpenDictionary(English, path);
    const auto other = engine->OpenDictionary(English, path);
    Add(*dictionary, CWords({{u"lexicon", 50}, {u"&", 100}, {u".", 100}, {u"na\u00EFve", 1}}));
    Add(*other, CWords({{u"lexicon", 80}, {u"lexicon", 20}}));

    const auto reopened = engine->OpenDictionary(English, path);
    const std::pair<const char16_t*, int32_t> weights[] = {
        {u"lexicon", 80}, {u"&", 100}, {u".", 0}, {u"na\u00EFve", 1}};
    for (const auto& [word, weight] : weights) {
        EXPECT_EQ(reopened->GetWeight(word), weight) << VObj::ToUtf8(word);
    }
    EXPECT_FALSE(engine->OpenDictionary(German, path));
}

TEST_F(Dictionary, StaysAsItWasWhenAWordIsRefused) {
    Create(CWords({{u"lexicon", 100}}));
    const auto dictionary = engine->OpenDictionary(English, path);
    const std::string stored = Tests::ReadText(path);
    for (const VObj::CUnicodeString unusable : {u"", u"a\tb"}) {
        EXPECT_RAISES(Add(*dictionary, CWords({{u"good", 100}, {unusable, 100}})), ERR_MORPHOLOGY_UNUSABLE_WORD);
    }
    EXPECT_INTERNAL_ERROR(Add(*dictionary, CWords({{u"heavy", 101}})));
    EXPECT_EQ(dictionary->GetWeight(u"good"), 0);
    EXPECT_EQ(Tests::ReadText(path), stored);
}

TEST_F(Dictionary, FileSurvivesDamage) {
    Tests::WriteText(path, "a text");
    EXPECT_RAISES(engine->OpenDictionary(English, path), VObj::ERR_BAD_ARCHIVE);
    Create(CWords({{u"a", 100}, {u"b", 1}}));
    const std::string stored = Tests::ReadText(path);
    Tests::ExpectSurvivesDamage(VObj::CBytes(stored.begin(), stored.end()), [this](VObj::CArchive& archive) {
        const VObj::CBytes bytes = archive.ReadBytes(archive.Remaining());
        Tests::WriteText(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        engine->OpenDictionary(English, path);
    });
}

}  // namespace
}  // namespace Morphology
