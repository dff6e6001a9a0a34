#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/FileFormats.h>
#include <Kavari/IExportPagesSplit.h>

namespace Export {
class IPaintedOverRegionsCallback;
}

namespace Kavari {

class IExportOptions;
class IIncrementalPdfExporter;
class ITrackChangesIntroPage;
class ITrackedChangesSource;

/// The host's, set as `IKavariOptions::SetAuxiliaryObject`: changes the options of an export that it is started with.
class IExportOptionsModificator : public virtual VObj::IObject {
public:
    /// The options are a copy; the text is what the export was started with.
    virtual void Modify(IExportOptions& options, VObj::CUnicodeStringView text) = 0;
};

/// Where an export goes.
struct CExportTarget {
    /// As the user has chosen it; the split may make several of it.
    VObj::CUnicodeString path;
    TExportPagesSplitKind splitKind = TExportPagesSplitKind::SingleFile;
    /// For `Custom` alone.
    VObj::CPtr<IExportPagesSplit> customSplit;
};

struct CExportFileName {
    VObj::CUnicodeString path;
    /// The folder with the pictures of an HTML file; empty for others.
    VObj::CUnicodeString sideFolder;
};

/// What became of an export. Hosts know the numbers.
///
///     Exported    all files are there
///     Stopped     by the user or by an error: everything is as it was before
///     Incomplete  some files could not be made, the others are there
VOBJ_ENUM(TExportResult, 3, Exported, Stopped, Incomplete);

/// The same for pages that are saved as images; empty when all files are there.
///
///     Cancelled    the user wanted to stop
///     Interrupted  not all pages were saved
VOBJ_ENUM(TImageExportResult, 2, Cancelled, Interrupted);

/// How recognised text gets into the PDF file that its pages come from.
struct CInjectTextLayerSettings {
    /// Raises ERR_EXPORT_NOT_POSSIBLE: nobody here turns a PDF file into PDF/A that was there before.
    VObj::COptional<TPdfExportPdfAVersion> pdfAVersion;
    /// Counts for `InjectTextLayerToFile` alone. The scan covers the whole page of the file, whatever their sizes.
    /// Otherwise its upper left corner lies in the page's, and texts keep their size.
    bool placesByImage = false;
    bool usesWorkers = false;
    /// Text of these pages that was there before and can't be seen stays. What can be seen stays always, and so does
    /// that of pages that were never recognised.
    bool keepsSourceText = false;
    /// Pages of the file that get no text go.
    bool deletesOtherPages = false;
    /// See `IDocumentExporter::Export`. What the host changes of the options for PDF files has no effect.
    VObj::CUnicodeString optionsText;
};

/// The host's: pages that were prepared for a PDF file before.
class IPreprocessedPageSource : public virtual VObj::IObject {
public:
    virtual CDocumentPagesArray GetPages() = 0;
    /// What `IExportPagePreprocessor` has made of the page.
    virtual VObj::CPtr<VObj::IObject> GetPreprocessedData(IDocumentPage& page) = 0;
};

/// "Kavari.DocumentExporter": writes a document's pages to files.
///
/// Files are made in temporary folders beside their targets and take their places when all are ready: whatever fails,
/// is cancelled or killed leaves the old files as they were. A link stays, and what it leads to is replaced. Two files
/// of one export never have the same name, whatever its case: the second gets " - 2". A file that pages were made from
/// is only replaced when the user has named it himself; the document gets a copy of it first.
///
/// Pages are exported in the order of their numbers, each once. No pages raise ERR_KV_NO_VALID_PAGES_SELECTED, deleted
/// ones ERR_KV_SOME_PAGES_ARE_DELETED, pages of several documents are an internal error. What can be told before the
/// work begins is always raised, as that a folder is missing; later errors only where there is no callback, which may
/// be null unless it is said. What `paintedOver` names can neither be seen in the files nor read (Export/IExporter.h).
class IDocumentExporter : public virtual VObj::IObject {
public:
    // Images. The formats are those of `IImageFormatsInfo`, which tells how images are saved.

    /// Raises ERR_KV_FILE_FORMAT_IS_NOT_AVAILABLE for a format that can't be written, and
    /// ERR_KV_FILE_FORMAT_HOLDS_ONE_PAGE for several pages in one file of a format for single ones.
    virtual VObj::CEnumSet<TImageExportResult> ExportPagesAsImages(
        const CDocumentPagesArray& pages, TImageSaveFormat saveFormat, const CExportTarget& target,
        IProcessingCallback* callback, Export::IPaintedOverRegionsCallback* paintedOver) = 0;
    /// Touches no file.
    virtual VObj::CArray<VObj::CUnicodeString> GetImageExportFileNames(const CDocumentPagesArray& pages,
                                                                       const CExportTarget& target) = 0;
    /// Saves a small image of the page, as large as fits into the size.
    virtual void WritePreview(IDocumentPage& page, const VObj::CSize& size, TImageSaveFormat saveFormat,
                              VObj::CUnicodeStringView path) = 0;

    // Documents

    /// The options text, when there is one, is for the host's `IExportOptionsModificator`.
    virtual TExportResult Export(const CDocumentPagesArray& pages, TDocumentExportFormat format,
                                 VObj::CUnicodeStringView optionsText, const CExportTarget& target, bool usesWorkers,
                                 IProcessingCallback* callback, Export::IPaintedOverRegionsCallback* paintedOver) = 0;
    /// Makes one file of format `Rtf_C`. The page before the text may be null.
    virtual TExportResult ExportWithTrackedChanges(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                                   IProcessingCallback* callback, ITrackedChangesSource& changes,
                                                   ITrackChangesIntroPage* introPage) = 0;
    /// Touches no file.
    virtual VObj::CArray<CExportFileName> GetExportFileNames(const CDocumentPagesArray& pages,
                                                             TDocumentExportFormat format,
                                                             const CExportTarget& target) = 0;
    /// Whether such an export needs no texts. Null options stand for the document's own.
    virtual bool IsImageOnlyPdfExport(TDocumentExportFormat format, VObj::CUnicodeStringView optionsText,
                                      const IExportOptions* options) = 0;

    // PDF files

    /// The same one at each call.
    virtual IIncrementalPdfExporter& GetIncrementalPdfExporter() = 0;
    /// Pages that were changed since they were prepared are prepared anew, which takes its time.
    virtual void ExportPreprocessedPdf(VObj::CUnicodeStringView path, IPreprocessedPageSource& source,
                                       IProcessingCallback* callback) = 0;
    /// Puts the text of the pages into a copy of the PDF file that they come from; with that file's own path, into the
    /// file itself. What its pages show as text already, letters that can be copied, is left out, or it would be found
    /// twice. All else in it stays: pictures, bookmarks, passwords and permissions. It still shows what was painted over
    /// on the pages, and a signature no longer holds, which are warnings. No pages are no error here, and no file is
    /// made. ERR_KV_INJECTTEXTPROC_* say what can't be done, before anything is written.
    virtual TExportResult InjectTextLayer(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                          const CInjectTextLayerSettings& settings, IProcessingCallback* callback) = 0;
    /// The same for any PDF file that opens without a password: the text of each page gets onto the page with its
    /// index, from 0. The file itself, and those that the pages come from, can't be replaced.
    virtual TExportResult InjectTextLayerToFile(const CDocumentPagesArray& pages,
                                                const VObj::CArray<int32_t>& sourceIndexes,
                                                VObj::CUnicodeStringView sourcePath, VObj::CUnicodeStringView path,
                                                const CInjectTextLayerSettings& settings,
                                                IProcessingCallback* callback) = 0;

    /// For an exporter that was made by name; a second document is an internal error. It must outlive the exporter.
    virtual void SetDocument(IDocument& document) = 0;
};

}  // namespace Kavari
