#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/PicturePages.h"
#include "support/Sequences.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IPdfAttachments.h>

/// Pages and the files that they were made from: in one session, in one after the other, and in two by turns.
namespace Kavari {
namespace {

using Tests::CChoices;

class CSourcesCopy final : public Tests::CSequenceCopy {
public:
    enum class EWay { OneSession, OneAfterTheOther, TwoByTurns };

    explicit CSourcesCopy(EWay itsWay) : way(itsWay) {
        Tests::WriteImageFile(folder / u"a.png", Image::EFileFormat::Png);
        Tests::WriteImageFile(folder / u"b.tif", Image::EFileFormat::Tiff, 3);
        Tests::WriteText(folder / u"mine.txt", "mine");
        Tests::WriteText(folder / u"c.pdf", Tests::MakePdfWithFiles());
        auto options = document->GetOptions().GetPreprocessOptions()->GetAttributes();
        options.Add(TImagePreprocessOptions::ExtractPdfFontNames);
        options.Add(TImagePreprocessOptions::ExtractPdfAttachments);
        document->GetOptions().GetPreprocessOptions()->SetAttributes(options);
        OpenAnew();
    }

    CBatch& Document() { return *document; }
    CBatchPagesArray Pages() const {
        CBatchPagesArray pages = document->Pages().GetPages();
        SortPagesByNumber(pages);
        return pages;
    }
    void Add(VObj::CUnicodeStringView name) {
        document->GetProcessor().AddImageFiles({folder / name}, VObj::Make<Tests::CAddingHost>()->GetParams());
    }
    void SetMode(TSourceImageMode newMode) {
        mode = newMode;
        CDocumentSettings settings = document->GetSettings();
        settings.sourceImageMode = mode;
        document->SetSettings(settings);
    }
    void AddAttachment() { document->GetPdfAttachments(nullptr).AddUserAttachment(folder / u"mine.txt", {}, {}); }
    void TakeAttachmentBack() {
        IPdfAttachments& attachments = document->GetPdfAttachments(nullptr);
        if (!attachments.GetUserAttachments().empty()) {
            attachments.RemoveAt(attachments.GetCount() - 1);
        }
    }
    void GoOnWithCopy() {
        const VObj::CUnicodeString copy = path + u"+";
        document->SaveCopyAs(copy, nullptr, nullptr, nullptr);
        path = copy;
        OpenAnew();
    }
    static std::string LookAt(const CBatchPagesArray& pages) {
        std::string sizes;
        for (const auto& page : pages) {
            Tests::LockPages({page});
            sizes += std::to_string(Tests::GetPictureSize(*page).width) + " ";
            Tests::UnlockPages({page});
        }
        return sizes;
    }

    std::string GetState() override {
        std::string state = Tests::SourcesOf(*document);
        for (const auto& page : Pages()) {
            state += "\n" + std::to_string(page->GetIndex()) + (page->HasAuxData() ? " aux" : "") +
                     (page->GetAttributes().sourceImage.IsEmpty() ? "" : " source") + " " +
                     std::to_string(page->GetTextLayerType()) + " " +
                     std::to_string(page->GetAttributes().picture.history.GetEntries().size());
        }
        const IPdfAttachments& attachments = document->GetPdfAttachments(nullptr);
        std::vector<std::string> files;  // those of several PDF files stand in any order
        for (int32_t i = 0; i < attachments.GetCount(); ++i) {
            VObj::CMemoryFile content;
            attachments.GetAt(i)->SaveToMemoryFile(content);
            files.push_back("\nattachment " + VObj::ToUtf8(attachments.GetAt(i)->GetName()) + " " +
                            std::to_string(content.GetLength()));
        }
        std::ranges::sort(files);
        for (const std::string& file : files) {
            state += file;
        }
        for (const auto& font : document->GetPdfFontNames()) {
            state += "\nfont " + VObj::ToUtf8(font);
        }
        return state;
    }
    void AfterStep() override {
        if (way == EWay::OneAfterTheOther) {
            OpenAnew();
        } else if (way == EWay::TwoByTurns) {
            std::swap(document, other);
            document->Synchronize();
            SetMode(mode);
        }
    }
    /// The pictures are there, and no file that no page comes from.
    void Finish() override {
        const std::string sizes = LookAt(Pages());
        OpenAnew();
        if (const std::string stored = LookAt(Pages()); stored != sizes) {
            Tests::Fail("pictures were " + sizes + "and are " + stored);
        }
        OpenAnew();
        std::set<VObj::CGuid> used;
        for (const auto& page : Pages()) {
            used.insert(page->GetAttributes().sourceImage.id);
        }
        if (VObj::FileSystem::List(path, u"*.source").size() > used.size()) {
            Tests::Fail("files are left that no page comes from");
        }
    }

private:
    const EWay way;
    TSourceImageMode mode = TSourceImageMode::CopyPdfOnly;
    const Tests::CTestFolder folder;
    VObj::CUnicodeString path = folder / u"document";
    VObj::CPtr<CBatch> document = Tests::CreateDocument(path);
    /// Of the session whose turn is next, if there are two.
    VObj::CPtr<CBatch> other;

    /// How sources are kept is no part of the document.
    void OpenAnew() {
        if (other) {
            other->Close();
        }
        document->Close();
        document = Tests::OpenDocument(path);
        SetMode(mode);
        if (way == EWay::TwoByTurns) {
            other = Tests::OpenDocument(path);
        }
    }
};

TEST(SourceSequences, AreTheSameInOneSessionAndInMany) {
    const std::vector<Tests::COperation<CSourcesCopy>> operations{
        {"add a file",
         [](CSourcesCopy& copy, CChoices& choices) {
             static constexpr const char16_t* names[] = {u"a.png", u"b.tif", u"c.pdf"};
             copy.Add(names[choices.Below(3)]);
         },
         4},
        {"delete pages",
         [](CSourcesCopy& copy, CChoices& choices) {
             copy.Document().GetPages().DeletePages(MakeDocumentPagesArray(choices.Some(copy.Pages())));
         }},
        {"look at pictures",
         [](CSourcesCopy& copy, CChoices& choices) { CSourcesCopy::LookAt(choices.Some(copy.Pages())); }, 2},
        {"invert pictures",
         [](CSourcesCopy& copy, CChoices& choices) {
             for (const auto& page : choices.Some(copy.Pages())) {
                 Tests::LockPages({page});
                 page->ModifyImage(TImageOperation::Invert, nullptr);
                 Tests::UnlockPages({page});
             }
         }},
        {"keep sources another way",
         [](CSourcesCopy& copy, CChoices& choices) { copy.SetMode(TSourceImageMode{choices.Below(5)}); }, 2},
        {"attach a file", [](CSourcesCopy& copy, CChoices&) { copy.AddAttachment(); }},
        {"take it back", [](CSourcesCopy& copy, CChoices&) { copy.TakeAttachmentBack(); }},
        {"copy the document", [](CSourcesCopy& copy, CChoices&) { copy.GoOnWithCopy(); }},
        {"copy sources", [](CSourcesCopy& copy, CChoices&) { copy.Document().CopyReferencedSourceImages(); }},
        {"move pages",
         [](CSourcesCopy& copy, CChoices& choices) {
             copy.Document().GetPages().MovePages(MakeDocumentPagesArray(choices.Some(copy.Pages())), nullptr);
         }},
    };
    using enum CSourcesCopy::EWay;
    for (const auto way : {OneAfterTheOther, TwoByTurns}) {
        Tests::ExpectSameBothWays<CSourcesCopy>(
            operations, [way](bool isSecond) { return std::make_unique<CSourcesCopy>(isSecond ? way : OneSession); },
            {.count = 2, .steps = 10});
    }
}

}  // namespace
}  // namespace Kavari
