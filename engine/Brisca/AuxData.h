#pragma once

#include "Brisca/PageText.h"

/// What is kept of PDF files. Stored forms:
///
///     "Brisca.PageAuxData"      version 2, page index and resolution as int32; since version 1 the page's text as a
///                               COptional, and since version 2 its pictures, if there is one
///                               (PageText.cpp)
///     "Brisca.DocumentAuxData"  version 0, the bookmarks as a CArray: level as a small value, title, bold, italic,
///                               colour as uint32, page index as int32
namespace Brisca {

/// One line of a table of contents. Those below it follow it with a higher level; the highest is 0.
struct CBookmark {
    int32_t level = 0;
    VObj::CUnicodeString title;
    bool isBold = false;
    bool isItalic = false;
    /// As `AuxInfo::IPdfSourceOutlineItem` has it.
    uint32_t color = 0;
    int32_t pageIndex = -1;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeSmallValue(level);
        archive.Serialize(title, isBold, isItalic, color, pageIndex);
    }
};
using CBookmarks = VObj::CArray<CBookmark>;

/// Made by name, so that the module that reads PDF files can fill one.
class IDocumentAuxDataContent : public virtual AuxInfo::IDocumentAuxData {
public:
    virtual void SetTextSource(VObj::CPtr<ITextSource> source) = 0;
    /// To be called by the maker only. A bookmark whose level leaves one out is an internal error.
    virtual void SetBookmarks(CBookmarks bookmarks) = 0;
};

class CPageAuxData final : public AuxInfo::IPageAuxData {
public:
    CPageAuxData() = default;
    CPageAuxData(int32_t index, int32_t pictureResolution, VObj::CPtr<ITextSource> textSource = nullptr,
                 VObj::CPtr<Image::ICoordinatesConverter> pictureConverter = nullptr,
                 VObj::CPtr<const Image::IRegion> placesWithoutText = nullptr)
        : pageIndex(index),
          resolution(pictureResolution),
          source(std::move(textSource)),
          converter(std::move(pictureConverter)),
          erased(std::move(placesWithoutText)) {}

    int32_t GetPageIndex() const override { return pageIndex; }
    VObj::CPtr<AuxInfo::IPdfTextLayer> GetTextLayer() const override { return ReadTextLayer(); }
    VObj::CPtr<AuxInfo::IPageAuxData> WithoutTextIn(VObj::CPtr<const Image::IRegion> places) const override {
        return VObj::Make<CPageAuxData>(pageIndex, resolution, source, converter, std::move(places));
    }
    VObj::CPtr<TextLayout::ITextStorage> MakeText(int32_t textResolution) const override;
    /// Null for a page without letters.
    VObj::CPtr<AuxInfo::IPdfTextContent> ReadTextLayer() const;
    /// Where the text comes from: the file, or what was stored of it. May be null.
    const VObj::CPtr<ITextSource>& GetTextSource() const { return source; }
    /// Stores the text, too, so that the page does without its file.
    void Serialize(VObj::CArchive& archive) override;

private:
    int32_t pageIndex = 0;
    int32_t resolution = 300;
    VObj::CPtr<ITextSource> source;
    VObj::CPtr<Image::ICoordinatesConverter> converter;
    /// May be null.
    VObj::CPtr<const Image::IRegion> erased;

    VObj::COptional<CPageText> ReadText() const;
};

class CDocumentAuxData final : public IDocumentAuxDataContent {
public:
    VObj::CPtr<AuxInfo::IPdfSourceOutline> GetDocumentOutline() const override;
    void EditTitles(const std::function<void(VObj::CUnicodeString& title)>& edit) override;
    VObj::CPtr<AuxInfo::IPageAuxData> MakePageAuxData(
        int32_t pageIndex, int32_t resolution, const VObj::CPtr<Image::ICoordinatesConverter>& converter) override;
    void SetTextSource(VObj::CPtr<ITextSource> newSource) override { source = std::move(newSource); }
    VObj::CPtr<AuxInfo::IPageAuxData> FindPage(int32_t pageIndex) const override;
    void SetPage(int32_t pageIndex, VObj::CPtr<AuxInfo::IPageAuxData> part) override;
    void ReleasePage(int32_t pageIndex) override { pages.erase(pageIndex); }

    void SetBookmarks(CBookmarks newBookmarks) override;
    void Serialize(VObj::CArchive& archive) override;

private:
    /// Shared with the outlines that were given out; never changed.
    std::shared_ptr<const CBookmarks> bookmarks = std::make_shared<CBookmarks>();
    VObj::CMap<int32_t, VObj::CPtr<AuxInfo::IPageAuxData>> pages;
    VObj::CPtr<ITextSource> source;
};

}  // namespace Brisca
