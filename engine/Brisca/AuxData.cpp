#include "Brisca/AuxData.h"

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Brisca {

namespace {

/// The bookmarks from one place to another that have one level.
class COutline : public virtual AuxInfo::IPdfSourceOutline {
public:
    COutline(std::shared_ptr<const CBookmarks> allBookmarks, std::size_t begin, std::size_t end, int32_t level)
        : bookmarks(std::move(allBookmarks)), endOfLast(end) {
        for (std::size_t i = begin; i < end; ++i) {
            if ((*bookmarks)[i].level == level) {
                items.push_back(i);
            }
        }
    }

    int32_t GetCount() const override { return static_cast<int32_t>(items.size()); }
    VObj::CPtr<AuxInfo::IPdfSourceOutlineItem> GetAt(int32_t index) const override;

protected:
    const std::shared_ptr<const CBookmarks> bookmarks;

private:
    const std::size_t endOfLast;
    std::vector<std::size_t> items;
};

class COutlineItem final : public COutline, public AuxInfo::IPdfSourceOutlineItem {
public:
    COutlineItem(const std::shared_ptr<const CBookmarks>& allBookmarks, std::size_t place, std::size_t end)
        : COutline(allBookmarks, place + 1, end, (*allBookmarks)[place].level + 1), own((*allBookmarks)[place]) {}

    const VObj::CUnicodeString& GetTitle() const override { return own.title; }
    bool IsBold() const override { return own.isBold; }
    bool IsItalic() const override { return own.isItalic; }
    uint32_t GetColor() const override { return own.color; }
    int32_t GetPageIndex() const override { return own.pageIndex; }

private:
    const CBookmark& own;
};

VObj::CPtr<AuxInfo::IPdfSourceOutlineItem> COutline::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    const auto place = static_cast<std::size_t>(index);
    const std::size_t end = place + 1 < items.size() ? items[place + 1] : endOfLast;
    return VObj::Make<COutlineItem>(bookmarks, items[place], end);
}

/// Whether each bookmark lies below the one before it, beside it or beside one above.
bool IsTree(const CBookmarks& bookmarks) {
    int32_t deepest = 0;
    return std::ranges::all_of(bookmarks, [&](const CBookmark& one) {
        const bool fits = one.level >= 0 && one.level <= deepest && one.pageIndex >= -1;
        deepest = one.level + 1;
        return fits;
    });
}

class CPdfTextLayer final : public AuxInfo::IPdfTextContent {
public:
    CPdfTextLayer(AuxInfo::CPdfText pageText, const CPageText& page)
        : text(std::move(pageText)), isReadable(page.isReadable), isHidden(page.isHidden), isStrange(page.isStrange) {}

    bool IsUntrusted() const override { return !isReadable || isStrange; }
    bool IsReadable() const override { return isReadable; }
    const AuxInfo::CPdfText& GetText() const override { return text; }
    bool IsHidden() const override { return isHidden; }
    bool IsStrange() const override { return isStrange; }

private:
    const AuxInfo::CPdfText text;
    const bool isReadable;
    const bool isHidden;
    const bool isStrange;
};

}  // namespace

VObj::CPtr<AuxInfo::IPdfTextLayer> CPageAuxData::GetTextLayer() const {
    const VObj::COptional<CPageText> page = source ? source->ReadText(pageIndex) : std::nullopt;
    if (!page || page->letters.empty()) {
        return nullptr;
    }
    const VObj::COptional<VObj::CSize> size = converter ? converter->GetSourceSize() : std::nullopt;
    const double width = size ? size->width : page->width * resolution;
    const double height = size ? size->height : page->height * resolution;
    AuxInfo::CPdfText text{page->fonts, {}};
    for (const CPageText::CLetter& letter : page->letters) {
        VObj::CRect place{static_cast<int32_t>(letter.left * width), static_cast<int32_t>(letter.top * height),
                          static_cast<int32_t>(letter.right * width + 1),
                          static_cast<int32_t>(letter.bottom * height + 1)};
        text.letters.push_back({letter.code, converter ? converter->FromSource(place) : place, letter.font,
                                letter.endsWord, letter.isBeforeBlank});
    }
    return VObj::Make<CPdfTextLayer>(std::move(text), *page);
}

void CPageAuxData::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(pageIndex, resolution);
    archive.Check(pageIndex >= 0 && resolution >= 1);
}

VObj::CPtr<AuxInfo::IPdfSourceOutline> CDocumentAuxData::GetDocumentOutline() const {
    return VObj::Make<COutline>(bookmarks, 0, bookmarks->size(), 0);
}

VObj::CPtr<AuxInfo::IPageAuxData> CDocumentAuxData::MakePageAuxData(
    int32_t pageIndex, int32_t resolution, const VObj::CPtr<Image::ICoordinatesConverter>& converter) {
    VObj::Verify(pageIndex >= 0 && resolution >= 1);
    return VObj::Make<CPageAuxData>(pageIndex, resolution, source, converter);
}

VObj::CPtr<AuxInfo::IPageAuxData> CDocumentAuxData::FindPage(int32_t pageIndex) const {
    const auto found = pages.find(pageIndex);
    return found != pages.end() ? found->second : nullptr;
}

void CDocumentAuxData::SetPage(int32_t pageIndex, VObj::CPtr<AuxInfo::IPageAuxData> part) {
    VObj::Verify(pageIndex >= 0 && part);
    pages[pageIndex] = std::move(part);
}

VObj::CPtr<TextLayout::ITextStorage> CDocumentAuxData::MakeText(int32_t, int32_t) {
    return VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
}

void CDocumentAuxData::SetBookmarks(CBookmarks newBookmarks) {
    VObj::Verify(IsTree(newBookmarks));
    bookmarks = std::make_shared<CBookmarks>(std::move(newBookmarks));
}

void CDocumentAuxData::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        archive.Store(*bookmarks);
        return;
    }
    auto loaded = archive.Load<CBookmarks>();
    archive.Check(IsTree(loaded));
    bookmarks = std::make_shared<CBookmarks>(std::move(loaded));
    pages.clear();
}

}  // namespace Brisca
