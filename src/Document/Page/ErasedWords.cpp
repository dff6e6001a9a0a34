#include "Document/Page/ErasedWords.h"

#include "Layout/Regions.h"

#include <Kavari/Layout/IBarcodeBlock.h>

#include <map>
#include <span>

namespace Kavari {

namespace {

using TextLayout::CParagraph;
using TextLayout::CRecognizedPlace;
using TextLayout::CRecognizedText;
using TextLayout::CRecognizedWord;
using Kind = TImageModificationKind;

/// Where nothing can be read any more. Letters in another colour still can.
void AddPainted(const Image::CImageModification& changes, Image::IRegion& region) {
    const auto add = [&region](const VObj::CArray<Image::CRegionFill>& fills, auto&& isHiding) {
        for (const Image::CRegionFill& fill : fills) {
            if (isHiding(fill)) {
                region.Unite(*fill.region);
            }
        }
    };
    const auto always = [](const Image::CRegionFill&) { return true; };
    add(changes.fills, always);
    add(changes.blackAndWhiteFills, always);
    add(changes.inkFills, [&](const Image::CRegionFill& fill) { return fill.color == changes.ground; });
}

VObj::CPtr<Image::IRegion> GetPainted(const CBatchPageImageModifications& history,
                                      const CBatchPageImageModification& change) {
    auto painted = CreateRegion();
    if (!change.isActive) {
        return painted;
    }
    if (change.kind == Kind::Erase) {
        painted->SetRect(history.GetParameters<CEraseParameters>(change).rect);
    } else if (change.kind == Kind::PaintRegion) {
        if (const auto& region = history.GetParameters<CPaintParameters>(change).region.object) {
            painted->Unite(*region);
        }
    } else if (change.kind == Kind::ModifyRegions) {
        if (const auto& changes = history.GetParameters<CModifyRegionsParameters>(change).modification.object) {
            AddPainted(changes->values, *painted);
        }
    }
    return painted;
}

int64_t GetCoveredArea(const VObj::CRect& rect, const Image::IRegion& region) {
    int64_t covered = 0;
    for (const VObj::CRect& part : region.GetRects()) {
        const VObj::CRect common{std::max(rect.left, part.left), std::max(rect.top, part.top),
                                 std::min(rect.right, part.right), std::min(rect.bottom, part.bottom)};
        covered += common.IsEmpty() ? 0 : GetArea(common);
    }
    return covered;
}

/// A brush hides a letter stroke by stroke. One that was hidden before and read all the same stays.
bool IsHidden(const VObj::CRect& rect, const CErasedAreas& erased) {
    return GetCoveredArea(rect, *erased.added) > 0 && 2 * GetCoveredArea(rect, *erased.all) >= GetArea(rect);
}

class CWordEraser {
public:
    explicit CWordEraser(const CErasedAreas& erasedAreas) : areas(erasedAreas) {}

    void Erase(TextLayout::IText& text) {
        const TextLayout::CParagraphs old = text.GetParagraphs();
        TextLayout::CParagraphs left;
        for (const auto& paragraph : old) {
            left.push_back(IsTouched(*paragraph) ? std::make_shared<const CParagraph>(Erase(*paragraph)) : paragraph);
        }
        if (left != old) {
            text.SetParagraphs(std::move(left));
        }
    }

private:
    using CTextPtr = std::shared_ptr<const CRecognizedText>;

    const CErasedAreas& areas;
    /// The recognised texts as if the erased words had never been read; the same object where none is erased.
    std::map<CTextPtr, CTextPtr> cleanTexts;

    /// All other letters keep their positions.
    const CTextPtr& GetClean(const CTextPtr& text) {
        CTextPtr& clean = cleanTexts[text];
        if (clean == nullptr) {
            auto changed = std::make_shared<CRecognizedText>(*text);
            std::erase_if(changed->words, [&](const CRecognizedWord& word) {
                const auto letters =
                    std::span(changed->chars)
                        .subspan(static_cast<std::size_t>(word.begin), static_cast<std::size_t>(word.end - word.begin));
                if (std::ranges::none_of(letters, [&](const auto& letter) { return IsHidden(letter.rect, areas); })) {
                    return false;
                }
                std::ranges::fill(letters, TextLayout::CRecognizedChar());
                std::fill(changed->text.begin() + word.begin, changed->text.begin() + word.end, u' ');
                return true;
            });
            clean = changed->words.size() < text->words.size() ? changed : text;
        }
        return clean;
    }

    bool IsTouched(const CParagraph& paragraph) {
        return std::ranges::any_of(paragraph.places.GetRuns(), [&](const auto& run) {
            return run.value.text != nullptr && GetClean(run.value.text) != run.value.text;
        });
    }
    bool IsErased(const CTextPtr& text, int32_t position) {
        return text->FindWord(position) != nullptr && GetClean(text)->FindWord(position) == nullptr;
    }
    bool IsErased(const CParagraph& paragraph, int32_t index) {
        const CRecognizedPlace place = paragraph.places.At(index);
        return place.text != nullptr ? IsErased(place.text, place.position)
                                     : !IsBlank(paragraph, index) && StandsForErased(paragraph, index);
    }

    /// A word that was deleted and typed anew stands for what was read there, between its neighbours in the line.
    bool StandsForErased(const CParagraph& paragraph, int32_t index) {
        const auto& typed = paragraph.places.GetRun(index);
        const auto before = typed.begin > 0 ? paragraph.places.At(typed.begin - 1) : CRecognizedPlace();
        const auto after = typed.end < paragraph.GetLength() ? paragraph.places.At(typed.end) : CRecognizedPlace();
        const CRecognizedPlace& known = before.text != nullptr ? before : after;
        if (known.text == nullptr) {
            return false;
        }
        const auto line =
            std::ranges::upper_bound(known.text->lines, known.position, {}, &TextLayout::CRecognizedLine::end);
        const int32_t begin = before.text != nullptr ? before.position + 1 : line->begin;
        const int32_t end = after.text == known.text ? after.position : line->end;
        return std::ranges::any_of(known.text->words, [&](const CRecognizedWord& word) {
            return word.begin >= begin && word.end <= end && IsErased(known.text, word.begin);
        });
    }

    static bool IsBlank(const CParagraph& paragraph, int32_t index) {
        const char16_t unit = paragraph.text[static_cast<std::size_t>(index)];
        return unit == u' ' || unit == u'\t' || TextLayout::IsLineEnd(unit);
    }
    /// Whether two neighbours belong to one word. What somebody has typed belongs to the letters beside it.
    static bool AreTogether(const CParagraph& paragraph, int32_t left) {
        const CRecognizedPlace a = paragraph.places.At(left);
        const CRecognizedPlace b = paragraph.places.At(left + 1);
        return !IsBlank(paragraph, left) && !IsBlank(paragraph, left + 1) &&
               (a.text == nullptr || b.text == nullptr ||
                (a.text == b.text && a.text->FindWord(a.position) == b.text->FindWord(b.position)));
    }

    /// One blank goes with a word.
    CParagraph Erase(const CParagraph& paragraph) {
        CParagraph left;
        left.format = paragraph.format;
        for (int32_t begin = 0, end = 0; begin < paragraph.GetLength(); begin = end) {
            bool isErased = IsErased(paragraph, begin);
            for (end = begin + 1; end < paragraph.GetLength() && AreTogether(paragraph, end - 1); ++end) {
                isErased = isErased || IsErased(paragraph, end);
            }
            if (!isErased) {
                left.Append(paragraph.Part(begin, end));
            } else if (end < paragraph.GetLength() && paragraph.text[static_cast<std::size_t>(end)] == u' ') {
                ++end;
            } else if (left.text.ends_with(u' ')) {
                left = left.Part(0, left.GetLength() - 1);
            }
        }
        TextLayout::TRuns<CRecognizedPlace> places;
        for (const auto& run : left.places.GetRuns()) {
            const CTextPtr& text = run.value.text;
            places.Append(run.end - run.begin, {text != nullptr ? GetClean(text) : nullptr, run.value.position});
        }
        left.places = std::move(places);
        return left;
    }
};

}  // namespace

CErasedAreas FindErased(const CBatchPageImageModifications& older, const CBatchPageImageModifications& newer) {
    CErasedAreas erased{CreateRegion(), CreateRegion()};
    const std::size_t known = older.GetEntries().size();
    if (newer.GetEntries().size() <= known || !CBatchPageImageModifications::IsPrefixOf(older, newer, known)) {
        return erased;
    }
    for (std::size_t i = 0; i < newer.GetEntries().size(); ++i) {
        const CBatchPageImageModification& change = newer.GetEntries()[i];
        const auto painted = GetPainted(newer, change);
        if (change.isActive && (!change.keepsLayout || change.kind == Kind::Rotate)) {
            erased.all = CreateRegion();  // it lies elsewhere now
        }
        erased.all->Unite(*painted);
        if (i >= known) {
            erased.added->Unite(*painted);
        }
    }
    return erased;
}

void RemoveErasedWords(ILayout& layout, TextLayout::ITextStorage& texts, const CErasedAreas& erased) {
    CWordEraser eraser(erased);
    for (const auto& element : texts.GetElements()) {
        if (const auto text = VObj::As<TextLayout::IText>(element)) {
            eraser.Erase(*text);
        }
    }
    const CBlockSearchMask barcodes = GetBlockSearchFlags().Add(TBlockSearchFlags::Barcode);
    for (IBlock* const block : layout.GetRootContainer().FindBlocks(barcodes)) {
        if (IsHidden(block->GetRegion().GetBoundingRect(), erased)) {
            block->AsBarcodeBlock().GetBarcodeText().DeleteAll();
            texts.SetBarcodeText(block->GetId().Guid(), {});
        }
    }
}

}  // namespace Kavari
