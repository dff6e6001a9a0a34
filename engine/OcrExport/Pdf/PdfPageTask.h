#pragma once

#include "OcrExport/Pdf/PdfPage.h"

#include <Export/IExporter.h>

namespace OcrExport {

/// "OCRExport.PdfPageTask": a page on its way into a PDF file. It is told all that the page's own data don't know, may
/// be run anywhere, and then has the prepared page. Hosts keep such pages for years.
class CPdfPageTask final : public Export::IExportPageTask {
public:
    CPdfPageTask() = default;
    /// Of the styles it needs those that say what a text is; they may be null.
    CPdfPageTask(Kavari::CPageId pageId, int32_t pageNumber, CPdfPageRules pageRules, CHiddenParts hiddenParts,
                 const TextLayout::IStyleCollection* documentStyles);

    Kavari::CPageId GetPageId() const override { return id; }
    bool NeedsImage() const override { return true; }
    bool NeedsLayoutAndText() const override { return rules.mode != Kavari::TPdfExportMode::ImageOnly; }
    bool IsRunBlocked() const override { return isPrepared; }
    void SetTaskError(const Kavari::CErrorText& taskError) override { error = taskError.text; }
    void OnTaskEnded(Export::ETaskOutcome taskOutcome) override { outcome = taskOutcome; }
    void ProcessPage(TextLayout::IPageData& page, Export::IExportPageTaskCallback& callback) override;
    VObj::CPtr<Export::IExportPageTask> MakeFor(Kavari::CPageId page, int32_t pageNumber) const override;

    /// False until its outcome is known.
    bool HasEnded() const { return outcome.has_value(); }
    /// Raises what went wrong. The page is gone afterwards.
    CPdfPage TakePage();
    /// Leaves the page.
    const CPdfPage& GetPage() const;

    /// Version 0: the page's id, its number, the rules, the hidden parts, the styles, whether it is prepared, and the
    /// prepared page. How the task ended is no part of it.
    void Serialize(VObj::CArchive& archive) override;

private:
    Kavari::CPageId id;
    int32_t number = 0;
    CPdfPageRules rules;
    CHiddenParts hidden;
    VObj::CArray<TextLayout::CParagraphStyle> styles;
    bool isPrepared = false;
    CPdfPage prepared;

    VObj::COptional<Export::ETaskOutcome> outcome;
    VObj::CUnicodeString error;
};

}  // namespace OcrExport
