#pragma once

#include "OcrExport/Page/PageReading.h"
#include "OcrExport/Page/Paper.h"

#include <Export/IExporter.h>
#include <TextLayout/IDocumentSupplier.h>

/// The pages that a library hands over for an export.
namespace OcrExport {

/// A page while it is in use.
class CSuppliedPage {
public:
    CSuppliedPage(TextLayout::IDocumentSupplier& supplier, Kavari::CPageId pageId) : document(supplier), id(pageId) {
        document.SupplyPage(id);
    }
    CSuppliedPage(const CSuppliedPage&) = delete;
    CSuppliedPage& operator=(const CSuppliedPage&) = delete;
    ~CSuppliedPage() {
        data = nullptr;
        VObj::WarnAndContinue([&] { document.ReleasePage(id); });
    }

    TextLayout::IPageData& GetData() {
        data = document.GetSuppliedPageData(id);
        return *data;
    }

private:
    TextLayout::IDocumentSupplier& document;
    const Kavari::CPageId id;
    VObj::CPtr<TextLayout::IPageData> data;
};

struct CExportedPage {
    Kavari::CPageId id;
    /// As users count, from 1.
    int32_t number = 1;
};

/// In the order of their numbers.
inline VObj::CArray<CExportedPage> GetExportedPages(TextLayout::IDocumentSupplier& document) {
    const std::set<Kavari::CPageId> exported = document.GetPageIds();
    VObj::CArray<CExportedPage> pages;
    int32_t number = 0;
    for (const Kavari::CPageId id : document.GetAllPageIds()) {
        ++number;
        if (exported.contains(id)) {
            pages.push_back({id, number});
        }
    }
    return pages;
}

/// The paper that they have themselves, for a choice that needs all of them; else nothing. No picture is loaded.
inline VObj::CArray<VObj::CSize> MeasurePages(const Export::CPaper& paper, TextLayout::IDocumentSupplier& document,
                                              const VObj::CArray<CExportedPage>& pages) {
    VObj::CArray<VObj::CSize> sizes;
    if (CPaperChooser::NeedsAllPages(paper)) {
        for (const CExportedPage& page : pages) {
            CSuppliedPage supplied(document, page.id);
            TextLayout::IPageData& data = supplied.GetData();
            constexpr int32_t usual = 300;
            const int32_t known = data.GetImageResolution();
            sizes.push_back(GetOwnPaper(data.GetImageSize(), known > 0 ? known : usual));
        }
    }
    return sizes;
}

/// To be asked once for each page, in their order. The callback may be null.
inline CHiddenParts GetHiddenParts(Export::IPaintedOverRegionsCallback* callback, int32_t index) {
    CHiddenParts hidden;
    if (callback != nullptr) {
        const VObj::CArray<VObj::CPtr<Image::IRegion>> regions = callback->GetRegions(index);
        if (!regions.empty()) {
            const Kavari::CBlockColor color = callback->GetColor(index);
            for (const VObj::CPtr<Image::IRegion>& region : regions) {
                hidden.regions.fills.push_back({region, color});
            }
            hidden.keepsText = callback->KeepsText(index);
        }
    }
    return hidden;
}

}  // namespace OcrExport
