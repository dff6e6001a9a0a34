#include "Brisca/AuxData.h"

#include "Brisca/PdfTextLayer.h"
#include "Text/PlacedText.h"

#include <Synthesis/Params.h>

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

/// The text that a page's part was loaded with.
class CStoredText final : public ITextSource {
public:
    explicit CStoredText(CPageText pageText) : text(std::move(pageText)) {}
    VObj::COptional<CPageText> ReadText(int32_t) override { return text; }

private:
    const CPageText text;
};

/// Of a picture that is painted over only in part one still sees the rest.
bool IsMostlyIn(const VObj::CRect& picture, const Image::IRegion& places) {
    const int64_t area = (int64_t{picture.right} - picture.left) * (int64_t{picture.bottom} - picture.top);
    return 5 * places.GetCommonArea(picture) >= 4 * area;
}

}  // namespace

VObj::COptional<CPageText> CPageAuxData::ReadText() const {
    VObj::COptional<CPageText> text = source ? source->ReadText(pageIndex) : std::nullopt;
    if (!text || !erased || erased->IsEmpty()) {
        return text;
    }
    const CPdfTextLayer layer(*text, resolution, converter.Get());
    const auto isErased = [&](const AuxInfo::CPdfLetter& letter) {
        return TextLayout::IsPaintedOver(letter.place, *erased);
    };
    const VObj::CArray<AuxInfo::CPdfLetter>& letters = layer.GetText().letters;
    VObj::CArray<CPageText::CLetter> left;
    for (const AuxInfo::CPdfWord& word :
         AuxInfo::DivideIntoWords(layer.GetText(), [&](std::size_t letter) { return letters[letter].place; })) {
        const auto begin = static_cast<std::ptrdiff_t>(word.begin);
        const auto end = static_cast<std::ptrdiff_t>(word.end);
        if (std::none_of(letters.begin() + begin, letters.begin() + end, isErased)) {
            left.insert(left.end(), text->letters.begin() + begin, text->letters.begin() + end);
        }
    }
    text->letters = std::move(left);
    if (text->pictures) {
        const VObj::CArray<AuxInfo::CPdfPicture>& places = *layer.GetText().pictures;
        VObj::CArray<CPageText::CPicture> seen;
        for (std::size_t i = 0; i < places.size(); ++i) {
            if (!IsMostlyIn(places[i].place, *erased)) {
                seen.push_back((*text->pictures)[i]);
            }
        }
        text->pictures = std::move(seen);
    }
    return text;
}

VObj::CPtr<AuxInfo::IPdfTextContent> CPageAuxData::ReadTextLayer() const {
    const VObj::COptional<CPageText> text = ReadText();
    return text && !text->letters.empty() ? VObj::Make<CPdfTextLayer>(*text, resolution, converter.Get()) : nullptr;
}

VObj::CPtr<TextLayout::ITextStorage> CPageAuxData::MakeText(int32_t textResolution) const {
    auto storage = VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
    if (const VObj::COptional<CPageText> known = ReadText(); known && !known->letters.empty()) {
        const CPdfTextLayer layer(*known, textResolution, nullptr);
        const AuxInfo::CPdfText& text = layer.GetText();
        layer.StoreText(layer.MakeText(AuxInfo::DivideIntoWords(
                            text, [&](std::size_t letter) { return text.letters[letter].place; })),
                        VObj::CGuid::Create(), Synthesis::TParagraphExtraction::Normal, *storage);
    }
    return storage;
}

void CPageAuxData::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(2);
    archive.Serialize(pageIndex, resolution);
    archive.Check(pageIndex >= 0 && resolution >= 1);
    VObj::COptional<CPageText> text = archive.IsStoring() ? ReadText() : std::nullopt;
    if (version >= 1) {
        archive.Serialize(text);
    }
    if (version >= 2 && text) {
        archive.Serialize(text->pictures);
    }
    if (archive.IsLoading()) {
        source = text ? VObj::Make<CStoredText>(std::move(*text)) : nullptr;
        converter = nullptr;
        erased = nullptr;
    }
}

VObj::CPtr<AuxInfo::IPdfSourceOutline> CDocumentAuxData::GetDocumentOutline() const {
    return VObj::Make<COutline>(bookmarks, 0, bookmarks->size(), 0);
}

void CDocumentAuxData::EditTitles(const std::function<void(VObj::CUnicodeString& title)>& edit) {
    auto edited = std::make_shared<CBookmarks>(*bookmarks);
    std::ranges::for_each(*edited, edit, &CBookmark::title);
    bookmarks = std::move(edited);
}

/// A part that was set may know the text of a file that is gone.
VObj::CPtr<AuxInfo::IPageAuxData> CDocumentAuxData::MakePageAuxData(
    int32_t pageIndex, int32_t resolution, const VObj::CPtr<Image::ICoordinatesConverter>& converter) {
    VObj::Verify(pageIndex >= 0 && resolution >= 1);
    const auto known = VObj::As<CPageAuxData>(FindPage(pageIndex));
    return VObj::Make<CPageAuxData>(pageIndex, resolution,
                                    known && known->GetTextSource() ? known->GetTextSource() : source, converter);
}

VObj::CPtr<AuxInfo::IPageAuxData> CDocumentAuxData::FindPage(int32_t pageIndex) const {
    const auto found = pages.find(pageIndex);
    return found != pages.end() ? found->second : nullptr;
}

void CDocumentAuxData::SetPage(int32_t pageIndex, VObj::CPtr<AuxInfo::IPageAuxData> part) {
    VObj::Verify(pageIndex >= 0 && part);
    pages[pageIndex] = std::move(part);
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
