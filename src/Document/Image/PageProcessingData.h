#pragma once

#include "Document/Image/ImageLoadData.h"
#include "Document/Pdf/PdfDocumentHolder.h"

#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentOptions.h>

#include <map>

namespace Kavari {

class CBatchPage;

/// What analysis, recognition and edits of pictures need to know of a page: a live one, or one whose data a task has
/// taken along. Whatever it gives out is the caller's to change; the page stays as it is.
class IPageProcessingData : public virtual VObj::IObject {
public:
    /// The document's own, which are not to be changed.
    virtual IDocumentOptions& GetDocumentOptions() const = 0;
    virtual const IDocumentDebugOptions& GetDocumentDebugOptions() const = 0;

    virtual CPageId GetPageId() const = 0;
    /// By which the document-wide data find the page.
    virtual CStoredPageId GetStoredPageId() const = 0;
    /// The picture, and the page's record as it was at first.
    virtual CImageLoadData& GetImageLoadData() = 0;
    const CBatchPageAttributesBase& GetAttributes() { return GetImageLoadData().GetAttributes(); }
    virtual bool HasSignificantBlocks() = 0;
    /// Through which the page's source is read when it is a PDF file; the document's own for a live page.
    virtual const VObj::CPtr<CPdfDocumentHolder>& GetPdfDocumentHolder() const = 0;

    /// One of the page's objects; null when it has none. Later calls answer the same object.
    template <class T>
    VObj::CPtr<T> GetItem(TDocumentPageDataType type) {
        return VObj::As<T>(FindItem(type));
    }
    virtual VObj::CPtr<VObj::IObject> FindItem(TDocumentPageDataType type) = 0;

    /// For whoever processes the page; nothing until it is set.
    virtual VObj::COptional<int32_t> GetProcessingValue() const = 0;
    virtual void SetProcessingValue(int32_t value) = 0;
};

/// A page's objects by their kinds, as those of `LayoutDataTypes`.
using CPageItemObjects = std::map<TDocumentPageDataType, VObj::CPtr<VObj::IObject>>;

/// Knows what it was given.
class CDataBasedProcessingData : public IPageProcessingData {
public:
    struct CValues {
        VObj::CPtr<IDocumentOptions> options;
        VObj::CPtr<const IDocumentDebugOptions> debugOptions;
        CPageId pageId;
        CStoredPageId storedPageId;
        CImageLoadData image;
        CPageItemObjects items;
        VObj::COptional<int32_t> processingValue;
        VObj::CPtr<CPdfDocumentHolder> pdfDocument = VObj::Make<CPdfDocumentHolder>();
    };

    explicit CDataBasedProcessingData(CValues pageValues) : values(std::move(pageValues)) {}

    IDocumentOptions& GetDocumentOptions() const override { return *values.options; }
    const IDocumentDebugOptions& GetDocumentDebugOptions() const override { return *values.debugOptions; }
    CPageId GetPageId() const override { return values.pageId; }
    CStoredPageId GetStoredPageId() const override { return values.storedPageId; }
    CImageLoadData& GetImageLoadData() override { return values.image; }
    bool HasSignificantBlocks() override;
    const VObj::CPtr<CPdfDocumentHolder>& GetPdfDocumentHolder() const override { return values.pdfDocument; }
    VObj::CPtr<VObj::IObject> FindItem(TDocumentPageDataType type) override;
    VObj::COptional<int32_t> GetProcessingValue() const override { return values.processingValue; }
    void SetProcessingValue(int32_t value) override { values.processingValue = value; }

protected:
    CValues values;
};

/// Copies the objects of a live page when they are first asked for. The page must be held as long as this is used.
class CPageBasedProcessingData final : public CDataBasedProcessingData {
public:
    explicit CPageBasedProcessingData(CBatchPage& processedPage);

    bool HasSignificantBlocks() override;
    VObj::CPtr<VObj::IObject> FindItem(TDocumentPageDataType type) override;

private:
    const VObj::CPtr<CBatchPage> page;
};

/// The same page with another picture, for a task, or for the next one of several edits. The page's objects come along,
/// shared, unless the picture has changed so that they may no longer fit.
VObj::CPtr<CDataBasedProcessingData> CreateDataBasedProcessingDataCopy(IPageProcessingData& source,
                                                                       const CPreparedImageInfo& image);

/// Tells whether what was found in a picture still fits it: the place of the last step that had an effect; -1 without
/// one.
int32_t GetImageKey(IPageProcessingData& page);

}  // namespace Kavari
