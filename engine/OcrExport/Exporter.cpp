#include "OcrExport/Exporter.h"

#include "OcrExport/Formats.h"
#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/DocumentPages.h"
#include "OcrExport/Page/Selection.h"
#include "OcrExport/Pdf/PdfExporter.h"

#include <Export/BookParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace OcrExport {

namespace {

/// The paper of all pages. Sizes are known without loading a picture.
class CPapers {
public:
    CPapers(const Export::CPaper& paper, TextLayout::IDocumentSupplier& document,
            const VObj::CArray<CExportedPage>& pages)
        : chooser(paper, MeasurePages(paper, document, pages)) {}

    VObj::CSize Choose(const CPage& page, int32_t most, Export::IExporterCallback& callback) const {
        const VObj::CSize size = chooser.Choose(page, false);
        const int32_t longest = std::max(size.width, size.height);
        if (most == 0 || longest <= most) {
            return size;
        }
        callback.OnEvent(Export::EExportEvent::RtfPageTooBig, VObj::UnicodeStr(page.number));
        const auto shrink = [&](int32_t length) {
            return std::max(static_cast<int32_t>(int64_t{length} * most / longest), 1);
        };
        return {shrink(size.width), shrink(size.height)};
    }

private:
    const CPaperChooser chooser;
};

/// What a selection is written as.
struct CClipboardWriting {
    Export::EFormat format;
    VObj::CPtr<VObj::IObject> params;
    /// How many bytes end the last line, which nobody has selected.
    int32_t lineEnd = 0;
};
CClipboardWriting GetClipboardWriting(Export::EClipboardFormat format) {
    if (format == Export::EClipboardFormat::Rtf) {
        Export::CWordParams params;
        params.layout = Kavari::TRtfExportPageFormat::FormattedStream;
        params.pictures = std::nullopt;
        return {Export::EFormat::Rtf, VObj::Make<Export::IRTFExportParams>(params)};
    }
    if (format == Export::EClipboardFormat::Html) {
        Export::CHtmlParams params;
        params.pictures = std::nullopt;
        return {Export::EFormat::Html, VObj::Make<Export::IHTMLExportParams>(params)};
    }
    const bool isUtf16 = format == Export::EClipboardFormat::UnicodeText;
    VObj::Verify(isUtf16 || format == Export::EClipboardFormat::Text);
    Export::CTextParams params;
    params.attributes.Set(Kavari::TTextExportOptions::WriteBomCharacter, isUtf16);
    params.attributes.Add(Kavari::TTextExportOptions::ExportParagraphAsOneLine);
    params.encoding = isUtf16 ? Kavari::TExportTextEncodingType::Utf16 : Kavari::TExportTextEncodingType::Utf8;
    return {Export::EFormat::Text, VObj::Make<Export::ITextExportParams>(params), isUtf16 ? 2 : 1};
}

/// A selection is written at once, so nobody needs to hear more than whether it may go on.
class CClipboardCallback final : public Export::IExporterCallback {
public:
    explicit CClipboardCallback(Kavari::IProcessingCallback& hostCallback) : callback(hostCallback) {}

    void OnProgress(uint32_t percent) override {
        callback.ProcessMessages();
        if (callback.IsCancelled()) {
            VObj::ThrowUserException();
        }
        callback.SetProgress(static_cast<int32_t>(percent));
    }
    void OnEvent(Export::EExportEvent, VObj::CUnicodeStringView) override {}

private:
    Kavari::IProcessingCallback& callback;
};

}  // namespace

void CExporter::Export(Export::EFormat format, TextLayout::IDocumentSupplier& document, VObj::CUnicodeStringView path,
                       const Export::CExportSources& sources) {
    VObj::Verify(params != nullptr);
    if (format == Export::EFormat::Pdf) {
        const auto pdfParams = VObj::As<Export::IPdfExportParams>(params);
        VObj::Verify(pdfParams != nullptr);
        ExportPdf(pdfParams->values, executor, document, path, sources);
        return;
    }
    const CFormat& writing = GetFormat(format);
    const CReadingRules rules = writing.getReadingRules(*params);
    sources.callback.OnProgress(0);

    const VObj::CArray<CExportedPage> pages = GetExportedPages(document);
    const bool replaces = VObj::FileSystem::AccessFile(path);
    VObj::CReplacedFile file(path);
    CSideFolder sideFolder(path, writing.getSideFolder(*params));
    const VObj::CPtr<TextLayout::IDocumentGlobalData> global = document.GetGlobalData();
    const VObj::CPtr<TextLayout::IStyleCollection> styles = global != nullptr ? global->GetStyles() : nullptr;
    const CWriterTools tools{file.Content(),
                             sideFolder,
                             sources.callback,
                             replaces ? &file.OldContent() : nullptr,
                             styles.Get(),
                             styleNames.Get(),
                             static_cast<int32_t>(pages.size())};

    const std::unique_ptr<IFormatWriter> writer = writing.makeWriter(*params, tools);
    const Export::CPaper* const paper = writing.getPaper(*params);
    const auto papers = paper != nullptr ? std::make_unique<CPapers>(*paper, document, pages) : nullptr;
    int32_t index = 0;
    for (const CExportedPage& exported : pages) {
        const CHiddenParts hidden = GetHiddenParts(sources.paintedOver, index);
        CSuppliedPage supplied(document, exported.id);
        CPage page = ReadPage(supplied.GetData(), exported.number, rules, styles.Get(), hidden,
                              {writing.showsChanges ? sources.changes : nullptr, exported.id});
        if (!rules.keepsBlocks) {
            SeparateBlocks(page);
        }
        if (papers != nullptr) {
            FitIntoPaper(page, papers->Choose(page, writing.mostPaper, sources.callback), writing.hasPlaces(*params));
        }
        writer->AddPage(page);
        ++index;
        sources.callback.OnProgress(static_cast<uint32_t>(99 * index / std::ssize(pages)));
    }
    writer->Finish();
    sources.callback.OnProgress(100);
    sideFolder.Commit();
    file.Commit();
}

void CExporter::ExportToClipboard(Export::EClipboardFormat format, VObj::CUnicodeStringView path,
                                  DocumentProcessing::ILayout& layout, Kavari::IProcessingCallback& callback,
                                  const VObj::CArray<Export::CClipboardItem>& items, uint32_t) {
    const CClipboardWriting selection = GetClipboardWriting(format);
    const CFormat& writing = GetFormat(selection.format);
    CClipboardCallback progress(callback);
    progress.OnProgress(0);
    const CPage page = ReadSelection(layout, items, writing.getReadingRules(*selection.params));
    VObj::CReplacedFile file(path);
    CSideFolder sideFolder(path, {});
    const auto writer = writing.makeWriter(*selection.params, {file.Content(), sideFolder, progress});
    writer->AddPage(page);
    writer->Finish();
    if (!page.blocks.empty()) {
        file.Content().SetLength(file.Content().GetLength() - selection.lineEnd);
    }
    progress.OnProgress(100);
    file.Commit();
}

}  // namespace OcrExport
