#include "Layout/BlockFactory.h"
#include "Layout/BlockSignatureCalculator.h"
#include "Layout/Layout.h"
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "Options/DocumentOptions.h"
#include "options/DescribedSettings.h"
#include "support/DocumentOptions.h"
#include "support/Files.h"
#include "support/Sequences.h"

#include <Kavari/IDocumentOptionsSupport.h>
#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <numeric>
#include <set>

/// What hosts set in any order is there when the options were stored, loaded or merged in between.
namespace Kavari {
namespace {

VObj::CPtr<CDocumentOptions> MakeOptions() {
    auto options = VObj::Make<CDocumentOptions>();
    options->ResetToDefaults();
    return options;
}

/// Without the one that the binary form never had.
const VObj::CArray<Tests::CDescribedSetting>& AllSettings() {
    static const auto& settings = *new auto([] {
        auto described = Tests::DescribeSettings(*MakeOptions());
        std::erase_if(described,
                      [](const auto& setting) { return setting.key.ends_with(u"Pdf.PictureOptions.Attributes"); });
        return described;
    }());
    return settings;
}

class COptionsCopy : public Tests::CSequenceCopy {
public:
    VObj::CPtr<CDocumentOptions> options = MakeOptions();

    std::string GetState() override {
        std::string state = "blocks are signed";
        CBlockSignatureCalculator calculator(*layout, options.Get());
        for (const uint8_t byte : calculator.Calculate(block, EBlockSignature::Secondary).bytes) {
            state += " " + std::to_string(byte);
        }
        state += "\n";
        for (const auto& [key, value] : options->GetChangedKeyValues()) {
            state += VObj::ToUtf8(key) + " = " + VObj::ToUtf8(value) + "\n";
        }
        for (const auto& name : options->GetUserDictionaries()->GetDictionaryNames()) {
            state += "dictionary " + VObj::ToUtf8(name) + "\n";
        }
        std::set<std::string> patterns;  // listed in the order in which they came, until they are read again
        for (int32_t i = 0; i < options->GetUserPatterns()->GetCount(); ++i) {
            patterns.insert("pattern " + VObj::ToUtf8(options->GetUserPatterns()->GetName(i)) + "\n");
        }
        state = std::accumulate(patterns.begin(), patterns.end(), state);
        const IDocumentMetadata& metadata = *options->GetDocumentMetadata();
        return state + "title " + VObj::ToUtf8(metadata.GetTitle()) + "\n" + "authors " +
               std::to_string(metadata.GetAuthors()->GetCount()) + "\n" +
               (options->IsDefault() ? "as by default\n" : "");
    }

private:
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    IBlock& block = layout->GetRootContainer().Add(*CreateBlockImpl(TBlockType::Text, CGuidBasedIdentifier::Create()));
};

/// Goes through one form after the other.
class CStoredOptionsCopy final : public COptionsCopy {
public:
    void AfterStep() override {
        const VObj::CPtr<CDocumentOptions> loaded = MakeOptions();
        switch (turn++ % 6) {
            case 0:
                VObj::CopyObject(*options, *loaded);
                break;
            case 1:
                options->CopyTo(*loaded, CDocumentOptionsParts::All(), COcrOptionsParts::All());
                break;
            case 2:
                loaded->CopyChanges(*MakeOptions(), *options);
                break;
            default:
                const auto format = static_cast<TOptionsFileFormat>(turn % 3);
                const auto support = VObj::CreateObject<IDocumentOptionsSupport>(u"Kavari.DocumentOptionsSupport");
                support->SaveOptions(*options, folder / u"options", format);
                support->LoadOptions(*loaded, folder / u"options", format);
        }
        options = loaded;
    }

private:
    const Tests::CTestFolder folder;
    int turn = 0;
};

/// Sets what a key says. A setter may find fault with a value that no user would choose.
void SetSome(COptionsCopy& copy, Tests::CChoices& choices) {
    const Tests::CDescribedSetting& setting = choices.Of(AllSettings());
    const VObj::CUnicodeString text = choices.Of(setting.texts);
    const VObj::CUnicodeString action = choices.Of(std::vector<VObj::CUnicodeString>{u"true", u"false", u"null"});
    const CKeyValues pairs{choices.Maybe() ? CKeyValue{setting.key, text}
                                           : CKeyValue{setting.key + u"[" + text + u"]", action}};
    VObj::Swallow<VObj::CInternalError>([&] { CDebugOptionParser(*copy.options, u"Tested").ApplyKeyValues(pairs); });
}

void MergeOthers(COptionsCopy& copy, Tests::CChoices& choices) {
    COptionsCopy other;
    for (int i = 0; i < 5; ++i) {
        SetSome(other, choices);
    }
    CDocumentOptionsParts parts;
    CDocumentOptionsParts::All().ForEach([&](TDocumentOptionsPart part) { parts.Set(part, choices.Maybe()); });
    other.options->CopyTo(*copy.options, parts, COcrOptionsParts::All());
}

TEST(OptionSequences, AreTheSameStoredAndLoaded) {
    Tests::ResetDefaultDocumentOptions();
    const Tests::CTestFolder folder;
    Tests::WriteText(folder / u"words", "word");
    const std::vector<Tests::COperation<COptionsCopy>> operations{
        {"set one by its key", SetSome, 8},
        {"merge parts of others", MergeOthers},
        {"set the title",
         [](COptionsCopy& copy, Tests::CChoices& choices) {
             copy.options->GetDocumentMetadata()->SetTitle(choices.Maybe() ? u"A title" : u"");
         }},
        {"name an author", [](COptionsCopy& copy,
                              Tests::CChoices&) { copy.options->GetDocumentMetadata()->SetAuthorText(u"A. Writer"); }},
        {"add a dictionary",
         [&](COptionsCopy& copy, Tests::CChoices&) {
             copy.options->GetUserDictionaries()->ImportDictionary(u"words", folder / u"words");
         }},
        {"add a pattern",
         [](COptionsCopy& copy, Tests::CChoices& choices) {
             IUserPatterns& patterns = *copy.options->GetUserPatterns();
             const VObj::CUnicodeString name(1, static_cast<char16_t>(u'a' + choices.Below(5)));
             if (patterns.Find(name) < 0) {
                 patterns.Add(name);
             }
         }},
        {"reset parts",
         [](COptionsCopy& copy, Tests::CChoices& choices) {
             copy.options->ResetPartsToDefaults({static_cast<TDocumentOptionsPart>(choices.Below(18))},
                                                COcrOptionsParts::All());
         }},
    };
    Tests::ExpectSameBothWays<COptionsCopy>(operations,
                                            [](bool isSecond) -> std::unique_ptr<COptionsCopy> {
                                                return isSecond ? std::make_unique<CStoredOptionsCopy>()
                                                                : std::make_unique<COptionsCopy>();
                                            },
                                            {.count = 10});
}

}  // namespace
}  // namespace Kavari
