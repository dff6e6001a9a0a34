#include "Export/IncrementalPdfExporter.h"

#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/DocumentSynthesizer.h"
#include "Document/DocumentSynthesis/PageDataSupplier.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/PdfOutlineExtractor.h"
#include "Export/ExportPlan.h"
#include "Export/FileExporter.h"
#include "Foundation/Messages.h"
#include "Options/Translators/SynthesisOptionsTranslator.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using EState = TIncrementalExportState;
using EAccess = CDocumentSupplier::EAccess;

/// The file from its first pages on.
struct CIncrementalPdfExporter::CFile {
    CFile(CBatch& pagesDocument, VObj::CUnicodeStringView path, const CBatchPagesArray& pages,
          IProcessingCallback* callback)
        : document(pagesDocument),
          files{{VObj::CUnicodeString(path), pages}},
          work(document, files),
          isImageOnly(document.GetOptions().GetExportOptions()->GetPdfOptions()->GetExportMode() ==
                      TPdfExportMode::ImageOnly),
          firstOptions(WithoutErasedNames(document.GetOptions(), pages)),
          exporter(MakePdfExporter(document, pages, path, callback)) {
        exporter->SetStyleNameSupport(names);
        exporter->BeginDocument(work.GetWorkPath(files.front()));
    }

    /// In the order of their numbers.
    void Add(const CBatchPagesArray& pages, const IPdfAttachments& attachments, Export::IExporterCallback& callback) {
        const auto outline = VObj::Make<CPdfOutlineExtractor>(pages, attachments, outlines, written);
        const Export::CExportSources sources{callback, outline.Get()};
        IDocumentOptions& options = document.GetOptions();
        if (isImageOnly) {
            exporter->AddImagePages(*VObj::Make<CPageDataSupplier>(document, pages, options), sources);
        } else {
            const auto supplier = VObj::Make<CDocumentSupplier>(
                document, pages, EAccess::Read,
                options.GetExportOptions()->GetAttributes().Has(TExportOptions::KeepPagesInMemory));
            const CTextStyleNameToolStyles namedStyles(names, supplier->GetGlobalData()->GetStyles());
            exporter->AddPages(*supplier, sources);
        }
        written.insert(written.end(), pages.begin(), pages.end());
        std::ranges::copy(GetHistories(pages), std::back_inserter(histories));
    }

    /// Its title and its bookmarks name nothing that was painted over, either. Of deleted pages nobody can tell that
    /// any more.
    void Describe() {
        CBatchPagesArray pages = written;
        RemoveDeletedPages(pages);
        if (!pages.empty()) {
            IDocumentOptions& options = pages.size() < written.size() ? *firstOptions : document.GetOptions();
            exporter->SetParams(MakePdfParams(document, options, pages, files.front().path, nullptr));
        }
    }
    /// Whether something was painted over that a page still showed when it was written.
    bool ShowsErased() const { return AreErasedSince(histories, written); }
    /// Answers the pages that the file had.
    CDocumentPagesArray BeginAnew() {
        if (HasDeletedPages(written)) {
            VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_DELETED);
        }
        exporter->BeginDocument(work.GetWorkPath(files.front()));
        histories.clear();
        return MakeDocumentPagesArray(std::exchange(written, {}));
    }
    void End() {
        const VObj::CRollback releasingFonts(ReleaseCachedFonts);
        if (!written.empty()) {  // no page is in the file when the first ones could not be added
            exporter->EndDocument();
            work.SetReady(files.front());
            work.MoveIntoPlace();
        }
    }

    CBatch& document;
    const VObj::CArray<CExportFile> files;
    CFilesInWork work;
    /// As the options were at the beginning.
    const bool isImageOnly;
    /// Without the names that were painted over by then.
    const VObj::CPtr<IDocumentOptions> firstOptions;
    const VObj::CPtr<CTextStyleNameTool> names = VObj::Make<CTextStyleNameTool>();
    const VObj::CPtr<Export::IPdfExporter> exporter;
    /// For all pages, however few come at a time.
    const std::shared_ptr<CSourceOutlines> outlines = std::make_shared<CSourceOutlines>();
    CBatchPagesArray written;
    /// As these pages were written.
    VObj::CArray<CBatchPageImageModifications> histories;
};

CIncrementalPdfExporter::CIncrementalPdfExporter(CBatch& exportedDocument) : document(exportedDocument) {}

CIncrementalPdfExporter::~CIncrementalPdfExporter() {
    VObj::WarnAndContinue([this] {
        if (file && !lacksPages && !file->ShowsErased()) {
            file->End();
        }
    });
}

void CIncrementalPdfExporter::Start(VObj::CUnicodeStringView path) {
    VObj::Verify(state != EState::Started && !path.empty());
    targetPath = FindExportTarget(path);
    state = EState::Started;
    lacksPages = false;
}

/// Others may have edited pages, which are held now, since the host had them synthesised.
static void SynthesizeEditedPages(CBatch& document, const CBatchPagesArray& pages) {
    if (!std::ranges::all_of(pages, [](const auto& page) { return page->HasTexts(); })) {
        VObj::GenerateCheck(ERR_KV_EXPORT_PAGES_NOT_RECOGNIZED);
    }
    const CBatchPagesArray edited = FindPagesToSynthesize(document, pages);
    if (!edited.empty()) {
        CDocumentSynthesizer(document).Synthesize(MakeDocumentPagesArray(edited), nullptr);
    }
}

void CIncrementalPdfExporter::AddPages(const CDocumentPagesArray& pages, IProcessingCallback* callback) {
    if (pages.empty()) {
        return;
    }
    VObj::Verify(state == EState::Started);
    VObj::CRollback failing([this] { lacksPages = true; });
    const CBatchPagesArray added = MakeBatchPagesArray(pages);
    VObj::Verify(std::ranges::all_of(added, [&](const auto& page) { return &page->GetDocument() == &document; }));
    const CBatchPagesLock held(added);
    for (const auto& page : added) {
        page->EnsureEntireDocumentDataVersion();
    }
    const bool isImageOnly =
        file ? file->isImageOnly
             : document.GetOptions().GetExportOptions()->GetPdfOptions()->GetExportMode() == TPdfExportMode::ImageOnly;
    if (!isImageOnly) {
        SynthesizeEditedPages(document, added);
    }
    if (!file) {
        file = std::make_unique<CFile>(document, targetPath, added, callback);
    }

    CExporterCallbackImpl exporterCallback{VObj::CPtr(callback), 0};
    const IPdfAttachments& attachments = document.GetPdfAttachments(callback);
    const auto percent = [&](auto place) { return static_cast<int32_t>(100 * (place - added.begin()) / added.size()); };
    for (auto begin = added.begin(); begin != added.end();) {
        const auto last = std::adjacent_find(begin, added.end(), [](const auto& page, const auto& next) {
            return page->GetIndex() >= next->GetIndex();
        });
        const auto end = last != added.end() ? last + 1 : last;
        exporterCallback.BeginFile({}, percent(begin), percent(end));
        file->Add({begin, end}, attachments, exporterCallback);
        begin = end;
    }
    failing.Commit();
}

/// Whatever happens, a new file can be started afterwards.
void CIncrementalPdfExporter::Finish() {
    const VObj::CRollback ending([this] {
        state = EState::Finished;
        file = nullptr;
    });
    if (!file) {
        return;
    }
    CBatchLock(document).Unlock();  // others may have painted over something
    file->Describe();
    if (file->ShowsErased()) {
        AddPages(file->BeginAnew(), nullptr);
    }
    file->End();
}

}  // namespace Kavari
