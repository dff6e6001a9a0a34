#pragma once

#include <Image/ICoordinatesConverter.h>
#include <Image/IRegion.h>
#include <TextLayout/ITextStorage.h>

#include <functional>

/// What is kept of a PDF file for the pages that were made from it.
namespace AuxInfo {

class IPdfSourceOutlineItem;

/// Bookmarks in their order.
class IPdfSourceOutline : public virtual VObj::IObject {
public:
    virtual int32_t GetCount() const = 0;
    /// An index outside is an internal error.
    virtual VObj::CPtr<IPdfSourceOutlineItem> GetAt(int32_t index) const = 0;
};

/// A bookmark, and the list of those below it.
class IPdfSourceOutlineItem : public virtual IPdfSourceOutline {
public:
    virtual const VObj::CUnicodeString& GetTitle() const = 0;
    virtual bool IsBold() const = 0;
    virtual bool IsItalic() const = 0;
    /// Red in the lowest byte, then green and blue, from 0 to 255 each.
    virtual uint32_t GetColor() const = 0;
    /// From 0 in the file; -1 when the bookmark leads to no page of it.
    virtual int32_t GetPageIndex() const = 0;
};

/// The text that a PDF page holds besides what one sees.
class IPdfTextLayer : public virtual VObj::IObject {
public:
    /// Whether its characters may be wrong, so that the page is better recognised.
    virtual bool IsUntrusted() const = 0;
    /// Where the page shows letters, on the picture; none when the file doesn't say which they are.
    virtual VObj::CArray<VObj::CRect> GetShownLetters() const = 0;
    /// Lines that stand in some place of the picture, from above to below, as the labels of a chart do.
    virtual VObj::CArray<VObj::CUnicodeString> GetLinesIn(const Image::IRegion& place) const = 0;
};

/// "Brisca.PageAuxData": one page's part. Storable; never changes.
class IPageAuxData : public virtual VObj::IObject {
public:
    /// In the PDF file, from 0.
    virtual int32_t GetPageIndex() const = 0;
    /// Null while the engine doesn't read it: such a page is recognised like any other.
    virtual VObj::CPtr<IPdfTextLayer> GetTextLayer() const = 0;
    /// The same without the words that stand in some places of the picture, be it with half a letter.
    virtual VObj::CPtr<IPageAuxData> WithoutTextIn(VObj::CPtr<const Image::IRegion> places) const = 0;
    /// The page's text as the file writes it, on a page of that resolution. Empty while the engine doesn't read it.
    virtual VObj::CPtr<TextLayout::ITextStorage> MakeText(int32_t resolution) const = 0;
};

/// "Brisca.DocumentAuxData": what the pages of one file share. Used by one thread at a time.
///
/// It stores what it has of the file, not the parts of pages that were set, which their pages store.
class IDocumentAuxData : public virtual VObj::IObject {
public:
    /// Never null.
    virtual VObj::CPtr<IPdfSourceOutline> GetDocumentOutline() const = 0;
    /// Calls the function with the title of each bookmark. Outlines that were given out stay as they are.
    virtual void EditTitles(const std::function<void(VObj::CUnicodeString& title)>& edit) = 0;

    /// A page's part for a picture of that resolution; the converter leads from the picture to the one that was taken
    /// from the file, and may be null. New at each call, never null.
    virtual VObj::CPtr<IPageAuxData> MakePageAuxData(int32_t pageIndex, int32_t resolution,
                                                     const VObj::CPtr<Image::ICoordinatesConverter>& converter) = 0;
    /// The part that was set; null when there is none.
    virtual VObj::CPtr<IPageAuxData> FindPage(int32_t pageIndex) const = 0;
    bool HasPage(int32_t pageIndex) const { return static_cast<bool>(FindPage(pageIndex)); }
    virtual void SetPage(int32_t pageIndex, VObj::CPtr<IPageAuxData> part) = 0;
    /// Lets go of the part, if there is one.
    virtual void ReleasePage(int32_t pageIndex) = 0;
};

}  // namespace AuxInfo
