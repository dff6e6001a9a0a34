#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "engine/TextSamples.h"
#include "support/Documents.h"
#include "support/Files.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/Sequences.h"
#include "support/StoredNumber.h"

#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/PropertySet.h>
#include <TextLayout/IDocumentGlobalData.h>

/// A document that one session changes, and one that several change by turns and that is closed and opened meanwhile.
namespace Kavari {
namespace {

using Tests::CChoices;

class CDocumentCopy : public Tests::CSequenceCopy {
public:
    /// For the next operation on pages.
    virtual CBatch& Document() { return *sessions.front(); }
    /// For the next change of what sessions keep to themselves until they store it.
    virtual void ChangeOwn(const std::function<void(CBatch&)>& change) { change(Document()); }

    /// Copies the document, and goes on with the copy. It has the options that the copying session knows.
    void GoOnWithCopy() {
        const VObj::CUnicodeString copy = path + u"+";
        ChangeOwn(
            [&](CBatch& document) { EXPECT_TRUE(document.SaveCopyAs(copy, nullptr, nullptr, nullptr).IsEmpty()); });
        path = copy;
        OpenAnew();
    }
    CBatchPagesArray SomePages(CChoices& choices) {
        CBatchPagesArray pages = Document().Pages().GetPages();
        SortPagesByNumber(pages);
        return choices.Some(pages);
    }

    std::string GetState() override {
        std::string state;
        CBatchPagesArray pages = Document().Pages().GetPages();
        SortPagesByNumber(pages);
        for (const auto& page : pages) {
            state += std::to_string(page->GetIndex()) + " " + VObj::ToUtf8(page->GetLabel()) +
                     (page->GetMarkEvent() ? " marked" : "") + (page->GetExportEvent() ? " exported" : "") +
                     (page->IsLocked() ? " locked " : " ") + Tests::TextsOf(*page) + "\n";
        }
        const CEntireDocumentDataLock lock(Document().GetEntireDocumentData(), false, CEntireDocumentDataParts::All());
        const auto styles = Document().EntireDocumentData().SynthesisData().GetGlobalData()->GetStyles();
        for (int32_t i = 0; i < styles->GetCount(); ++i) {
            state += "style " + VObj::ToUtf8(styles->GetAt(i).name) + "\n";
        }
        return state + GetOwnState();
    }
    /// Closed by all, the document has what everybody left in it, and nothing else.
    void Finish() override {
        OpenAnew();
        const std::ptrdiff_t pageFolders = std::ranges::count_if(VObj::FileSystem::List(path), [](const auto& entry) {
            return entry.name.find_first_not_of(u"0123456789") == entry.name.npos;
        });
        if (pageFolders > std::ssize(Document().Pages().GetPages())) {
            Tests::Fail("folders of deleted pages are left");
        }
    }

protected:
    const Tests::CTestFolder folder{VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetVirtualRootDir())};
    VObj::CUnicodeString path = folder / u"document";
    VObj::CArray<VObj::CPtr<CBatch>> sessions{Tests::CreateDocument(path)};

    void OpenAnew() {
        for (const auto& session : sessions) {
            session->Close();
        }
        for (auto& session : sessions) {
            session = Tests::OpenDocument(path);
        }
    }
    virtual std::string GetOwnState() { return OwnStateOf(Document()); }
    static std::string OwnStateOf(CBatch& document) {
        std::string state = "threads " + std::to_string(document.GetOptions().GetRecognizerThreadsCount()) +
                            "\ntitle " + VObj::ToUtf8(document.GetOptions().GetDocumentMetadata()->GetTitle()) + "\n";
        for (const auto& name : document.GetOptions().GetUserDictionaries()->GetDictionaryNames()) {
            state += "dictionary " + VObj::ToUtf8(name) + "\n";
        }
        for (const auto& name : document.GetUserProperties().GetPropertyNames()) {
            const auto value = document.GetUserProperties().GetProperty(name);
            state += "property " + VObj::ToUtf8(name) + " " +
                     std::to_string(VObj::As<Tests::CStoredNumber>(value)->number) + "\n";
        }
        return state;
    }
};

/// Two sessions change the pages by turns, and each is closed and opened now and then. What sessions keep to themselves
/// is changed and read in others, while those two know only what was there when they were opened.
class CSharedDocumentCopy final : public CDocumentCopy {
public:
    CSharedDocumentCopy() { sessions.push_back(Tests::OpenDocument(path)); }

    CBatch& Document() override {
        CBatch& document = *sessions[static_cast<std::size_t>(turn % 2)];
        document.Synchronize();
        return document;
    }
    void ChangeOwn(const std::function<void(CBatch&)>& change) override {
        const auto document = Tests::OpenDocument(path);
        change(*document);
        document->Close();
    }
    void AfterStep() override {
        ++turn;
        if (turn % 3 == 0) {
            VObj::CPtr<CBatch>& session = sessions[static_cast<std::size_t>(turn / 3 % 2)];
            session->Close();
            session = Tests::OpenDocument(path);
        }
    }

protected:
    std::string GetOwnState() override {
        const auto document = Tests::OpenDocument(path);
        std::string state = OwnStateOf(*document);
        document->Close();
        return state;
    }

private:
    int turn = 0;
};

void Mark(CDocumentCopy& copy, CChoices& choices) {
    const CDocumentPagesArray pages = MakeDocumentPagesArray(copy.SomePages(choices));
    copy.Document().GetPages().SetPagesMarkEvent(pages, choices.Maybe());
}

void Move(CDocumentCopy& copy, CChoices& choices) {
    const CBatchPagesArray pages = copy.SomePages(choices);
    const CBatchPagesArray behind = copy.SomePages(choices);
    copy.Document().GetPages().MovePages(MakeDocumentPagesArray(pages), behind.empty() ? nullptr : behind[0].Get());
}

void Renumber(CDocumentCopy& copy, CChoices& choices) {
    VObj::CArray<CPageNewNumber> numbers;
    for (const auto& page : copy.SomePages(choices)) {
        numbers.push_back({page, 1 + choices.Below(10)});
    }
    copy.Document().GetPages().RenumberPages(numbers);
}

void Write(CDocumentCopy& copy, CChoices& choices) {
    static constexpr const char16_t* texts[] = {u"first", u"second", u"third"};
    for (const auto& page : copy.SomePages(choices)) {
        Tests::LockPages({page});
        const int block = 1 + choices.Below(3);
        if (page->GetLayout()->GetBlockById(CGuidBasedIdentifier(Tests::IdOf(block))) == nullptr) {
            Tests::AddTextBlock(*page, block, texts[choices.Below(3)]);
        }
        Tests::UnlockPages({page});
    }
}

void AddStyle(CDocumentCopy& copy, CChoices& choices) {
    CBatchDocumentData& data = copy.Document().EntireDocumentData().SynthesisData();
    data.LockDocumentData(true);
    const auto styles = data.GetGlobalData()->GetStyles();
    const int id = 1 + choices.Below(5);
    if (!styles->FindParagraphStyle(Tests::IdOf(id))) {
        styles->AddParagraphStyle({Tests::IdOf(id), u"", TextLayout::EStyleRole::Text, -1, {}});
    }
    data.UnlockDocumentData();
}

void SetProperty(CDocumentCopy& copy, CChoices& choices) {
    const VObj::CUnicodeString name(1, static_cast<char16_t>(u'a' + choices.Below(3)));
    const int value = choices.Below(3);
    copy.ChangeOwn([&](CBatch& document) {
        document.GetUserProperties().SetProperty(name, value == 0 ? nullptr : VObj::Make<Tests::CStoredNumber>(value));
    });
}

TEST(DocumentSequences, AreTheSameInSeveralSessions) {
    const Tests::CTestFolder folder;
    Tests::WriteText(folder / u"words", "word");
    const std::vector<Tests::COperation<CDocumentCopy>> operations{
        {"add a page",
         [](CDocumentCopy& copy, CChoices& choices) {
             const auto page = Tests::AddPage(copy.Document());
             Tests::SetLabel(page, VObj::UnicodeStr(static_cast<int64_t>(choices.Below(100))));
         },
         4},
        {"add a page with a picture",
         [](CDocumentCopy& copy, CChoices&) { Tests::AddPicturePage(copy.Document(), nullptr, Tests::MakePicture()); }},
        {"copy the document", [](CDocumentCopy& copy, CChoices&) { copy.GoOnWithCopy(); }},
        {"delete pages",
         [](CDocumentCopy& copy, CChoices& choices) {
             copy.Document().GetPages().DeletePages(MakeDocumentPagesArray(copy.SomePages(choices)));
         }},
        {"mark pages", Mark},
        {"move pages", Move, 2},
        {"renumber pages", Renumber, 2},
        {"close gaps", [](CDocumentCopy& copy, CChoices&) { copy.Document().GetPages().RenumberSequentially(); }},
        {"write", Write, 3},
        {"add a style", AddStyle},
        {"set a property", SetProperty, 2},
        {"set the title",
         [](CDocumentCopy& copy, CChoices& choices) {
             const VObj::CUnicodeString title = choices.Maybe() ? u"A title" : u"";
             copy.ChangeOwn([&](CBatch& document) { document.GetOptions().GetDocumentMetadata()->SetTitle(title); });
         }},
        {"set an option",
         [](CDocumentCopy& copy, CChoices& choices) {
             const int32_t count = choices.Below(4);
             copy.ChangeOwn([&](CBatch& document) { document.GetOptions().SetRecognizerThreadsCount(count); });
         }},
        {"add a dictionary",
         [&](CDocumentCopy& copy, CChoices&) {
             copy.ChangeOwn([&](CBatch& document) {
                 document.GetOptions().GetUserDictionaries()->ImportDictionary(u"words", folder / u"words");
             });
         }},
    };
    Tests::ExpectSameBothWays<CDocumentCopy>(operations,
                                             [](bool isSecond) -> std::unique_ptr<CDocumentCopy> {
                                                 return isSecond ? std::make_unique<CSharedDocumentCopy>()
                                                                 : std::make_unique<CDocumentCopy>();
                                             },
                                             {.count = 4, .steps = 12});
}

}  // namespace
}  // namespace Kavari
