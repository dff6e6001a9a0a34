#include "support/Documents.h"
#include "support/Files.h"
#include "support/Sequences.h"
#include "support/StoredNumber.h"

#include <Kavari/Export/ICsvExportOptions.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/IUserPatterns.h>
#include <Kavari/PropertySet.h>

/// Sessions that are open side by side change what each keeps to itself until it stores it. What one has changed stays
/// until another one stores a change of the very same thing.
namespace Kavari {
namespace {

using Tests::CChoices;

constexpr std::size_t SessionCount = 3;

/// Something that counts by itself, as a number; 0 where it isn't there.
struct CThing {
    std::string name;
    std::function<int(CBatch&)> get;
    std::function<void(CBatch&, int number)> set;
};

CThing PropertyOf(std::string owner, IPropertySet& (*properties)(CBatch&), const VObj::CUnicodeString& name) {
    return {std::move(owner) + " property " + VObj::ToUtf8(name),
            [=](CBatch& document) {
                const auto value = VObj::As<Tests::CStoredNumber>(properties(document).GetProperty(name));
                return value ? value->number : 0;
            },
            [=](CBatch& document, int number) {
                properties(document).SetProperty(name,
                                                 number == 0 ? nullptr : VObj::Make<Tests::CStoredNumber>(number));
            }};
}

CThing LanguageOf(const VObj::CUnicodeString& name) {
    constexpr uint16_t nextId = 0x0406;  // German, Greek and English follow
    return {"language " + VObj::ToUtf8(name),
            [=](CBatch& document) {
                const IStdLanguages& languages = *document.GetOptions().GetLanguageDatabase()->GetStdLanguages();
                const int32_t index = languages.Find(name);
                return index < 0
                           ? 0
                           : dynamic_cast<const IStdSimpleLanguage&>(*languages.GetAt(index)).GetLanguageId() - nextId;
            },
            [=](CBatch& document, int number) {
                IStdLanguages& languages = *document.GetOptions().GetLanguageDatabase()->GetStdLanguages();
                const int32_t index = languages.Find(name);
                const CUserLanguage language{name, static_cast<uint16_t>(nextId + number), {}};
                if (number != 0 && index >= 0) {
                    languages.Replace(index, language);
                } else if (number != 0) {
                    languages.Add(language);
                } else if (index >= 0) {
                    languages.RemoveAt(index);
                }
            }};
}

CThing DictionaryOf(const VObj::CUnicodeString& name, const VObj::CUnicodeString& wordsPath) {
    const auto find = [name](CBatch& document) {
        const IUserDictionaries& dictionaries = *document.GetOptions().GetUserDictionaries();
        const bool isThere = std::ranges::count(dictionaries.GetDictionaryNames(), name) > 0;
        return isThere ? dictionaries.GetDictionaryPath(name) : VObj::CUnicodeString();
    };
    return {"dictionary " + VObj::ToUtf8(name),
            [=](CBatch& document) {
                const VObj::CUnicodeString path = find(document);
                return path.empty() ? 0 : std::stoi(Tests::ReadText(path));
            },
            [=](CBatch& document, int number) {
                if (const VObj::CUnicodeString path = find(document); !path.empty()) {
                    VObj::FileSystem::Remove(path);
                }
                if (number != 0) {
                    Tests::WriteText(wordsPath, std::to_string(number));
                    document.GetOptions().GetUserDictionaries()->ImportDictionary(name, wordsPath);
                }
            }};
}

CThing PatternOf(const VObj::CUnicodeString& name) {
    return {"pattern " + VObj::ToUtf8(name),
            [=](CBatch& document) {
                const IUserPatterns& patterns = *document.GetOptions().GetUserPatterns();
                return patterns.Find(name) < 0 ? 0 : std::stoi(Tests::ReadText(patterns.GetFilePath(name)));
            },
            [=](CBatch& document, int number) {
                IUserPatterns& patterns = *document.GetOptions().GetUserPatterns();
                if (patterns.Find(name) >= 0) {
                    patterns.Delete(name);
                }
                if (number != 0) {
                    patterns.Add(name);
                    Tests::WriteText(patterns.GetFilePath(name), std::to_string(number));
                }
            }};
}

std::vector<CThing> MakeThings(const VObj::CUnicodeString& wordsPath) {
    const auto csvOf = [](CBatch& document) { return document.GetOptions().GetExportOptions()->GetCsvOptions(); };
    const auto metadataOf = [](CBatch& document) { return document.GetOptions().GetDocumentMetadata(); };
    std::vector<CThing> things{
        {"threads", [](CBatch& document) { return document.GetOptions().GetRecognizerThreadsCount(); },
         [](CBatch& document, int number) { document.GetOptions().SetRecognizerThreadsCount(number); }},
        {"separator", [=](CBatch& document) { return csvOf(document)->GetTabSeparator() - u'0'; },
         [=](CBatch& document, int number) { csvOf(document)->SetTabSeparator(static_cast<char16_t>(u'0' + number)); }},
        {"title", [=](CBatch& document) { return static_cast<int>(metadataOf(document)->GetTitle().size()); },
         [=](CBatch& document, int number) {
             metadataOf(document)->SetTitle(VObj::CUnicodeString(static_cast<std::size_t>(number), u'!'));
         }},
    };
    for (const VObj::CUnicodeString name : {u"a", u"b"}) {
        things.insert(
            things.end(),
            {PropertyOf(
                 "document's", [](CBatch& document) -> IPropertySet& { return document.GetUserProperties(); }, name),
             PropertyOf(
                 "options'",
                 [](CBatch& document) -> IPropertySet& { return dynamic_cast<IPropertySet&>(document.GetOptions()); },
                 name),
             LanguageOf(name), DictionaryOf(name, wordsPath), PatternOf(name)});
    }
    return things;
}

using CNumbers = std::vector<int>;

class CSessionsCopy : public Tests::CSequenceCopy {
public:
    virtual void Change(std::size_t session, std::size_t thing, int number) = 0;
    virtual void Store(std::size_t session) = 0;
    virtual void OpenAnew(std::size_t session) = 0;
};

/// What must come of it.
class CExpectedSessions final : public CSessionsCopy {
public:
    CExpectedSessions(const std::vector<CThing>& someThings, CNumbers numbers)
        : things(someThings), stored(std::move(numbers)), sessions(SessionCount, {stored, stored}) {}

    void Change(std::size_t session, std::size_t thing, int number) override { sessions[session].now[thing] = number; }
    void Store(std::size_t session) override {
        auto& [known, now] = sessions[session];
        for (std::size_t i = 0; i < stored.size(); ++i) {
            stored[i] = now[i] != known[i] ? now[i] : stored[i];
        }
        known = now;
    }
    void OpenAnew(std::size_t session) override {
        Store(session);
        sessions[session] = {stored, stored};
    }
    std::string GetState() override { return Describe(things, stored); }

    static std::string Describe(const std::vector<CThing>& things, const CNumbers& numbers) {
        std::string text;
        for (std::size_t i = 0; i < things.size(); ++i) {
            text += things[i].name + " " + std::to_string(numbers[i]) + "\n";
        }
        return text;
    }

private:
    struct CSession {
        CNumbers known;
        CNumbers now;
    };
    const std::vector<CThing>& things;
    CNumbers stored;
    std::vector<CSession> sessions;
};

class CRealSessions final : public CSessionsCopy {
public:
    explicit CRealSessions(const std::vector<CThing>& someThings) : things(someThings) {
        Tests::CreateDocument(path)->Close();
        for (std::size_t session = 0; session < SessionCount; ++session) {
            Open(session);
        }
    }

    void Change(std::size_t session, std::size_t thing, int number) override {
        things[thing].set(*sessions[session], number);
    }
    void Store(std::size_t session) override { sessions[session]->SaveOptions(); }
    void OpenAnew(std::size_t session) override {
        sessions[session]->Close();
        Open(session);
    }
    CNumbers GetNumbers() {
        const auto document = Tests::OpenDocument(path);
        CNumbers numbers;
        for (const CThing& thing : things) {
            numbers.push_back(thing.get(*document));
        }
        document->Close();
        return numbers;
    }
    std::string GetState() override { return CExpectedSessions::Describe(things, GetNumbers()); }

private:
    const Tests::CTestFolder folder{VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetVirtualRootDir())};
    const VObj::CUnicodeString path = folder / u"document";
    const std::vector<CThing>& things;
    std::array<VObj::CPtr<CBatch>, SessionCount> sessions;

    /// Each stores the options in another format.
    void Open(std::size_t session) {
        sessions[session] = Tests::OpenDocument(path);
        CDocumentSettings settings = sessions[session]->GetSettings();
        settings.optionsFileFormat = static_cast<TOptionsFileFormat>(session);
        sessions[session]->SetSettings(settings);
    }
};

TEST(SessionSequences, LoseNothingThatOneOfThemHasSet) {
    const Tests::CTestFolder folder;
    const std::vector<CThing> things = MakeThings(folder / u"words");
    const auto chooseSession = [](CChoices& choices) { return static_cast<std::size_t>(choices.Below(SessionCount)); };
    const std::vector<Tests::COperation<CSessionsCopy>> operations{
        {"set a thing",
         [&](CSessionsCopy& copy, CChoices& choices) {
             const std::size_t session = chooseSession(choices);
             const auto thing = static_cast<std::size_t>(choices.Below(things.size()));
             copy.Change(session, thing, choices.Below(4));
         },
         8},
        {"store", [&](CSessionsCopy& copy, CChoices& choices) { copy.Store(chooseSession(choices)); }},
        {"close and open", [&](CSessionsCopy& copy, CChoices& choices) { copy.OpenAnew(chooseSession(choices)); }, 3},
    };
    const CNumbers atFirst = CRealSessions(things).GetNumbers();
    const auto make = [&](bool isSecond) -> std::unique_ptr<CSessionsCopy> {
        if (isSecond) {
            return std::make_unique<CRealSessions>(things);
        }
        return std::make_unique<CExpectedSessions>(things, atFirst);
    };
    Tests::ExpectSameBothWays<CSessionsCopy>(operations, make, {.count = 5});
}

}  // namespace
}  // namespace Kavari
