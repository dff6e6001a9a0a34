#include "Document/Page/ErasedWords.h"

#include "Document/Page/BatchPage.h"
#include "Layout/Regions.h"
#include "Text/PlacedText.h"

#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>

#include <map>
#include <span>

namespace Kavari {

namespace {

using TextLayout::CParagraph;
using TextLayout::CPlacedText;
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

/// A brush hides a letter stroke by stroke. One that was hidden before and read all the same stays.
bool IsHidden(const VObj::CRect& rect, const CErasedAreas& erased) {
    return erased.added->GetCommonArea(rect) > 0 && TextLayout::IsPaintedOver(rect, *erased.all);
}

class CWordEraser {
public:
    explicit CWordEraser(const CErasedAreas& erasedAreas) : areas(erasedAreas) {}

    /// Answers whether anything went.
    bool Erase(TextLayout::IText& text, const VObj::CRect& room) {
        const TextLayout::CParagraphs old = text.GetParagraphs();
        CParagraph whole;
        for (const auto& paragraph : old) {
            whole.Append(*paragraph);
            whole.Append(u"\n", {});
        }
        const CPlacedText placed = PlaceText(whole, room);
        TextLayout::CParagraphs left;
        int32_t begin = 0;
        for (const auto& paragraph : old) {
            CPlacedText own;
            own.Append(placed, begin, begin + paragraph->GetLength());
            own.paragraph.format = paragraph->format;
            begin += paragraph->GetLength() + 1;
            CParagraph visible = Erase(std::move(own));
            left.push_back(visible == *paragraph ? paragraph : std::make_shared<const CParagraph>(std::move(visible)));
        }
        const bool isChanged = left != old;
        if (isChanged) {
            text.SetParagraphs(std::move(left));
        }
        return isChanged;
    }

    /// After the texts.
    void EraseReadings(TextLayout::ITextVariantsStorage& readings) const {
        for (const auto& [text, clean] : cleanTexts) {
            TextLayout::CReadings left = readings.GetReadings(text->id);
            const auto isErased = [&words = *clean](const TextLayout::CReading& reading) {
                return words.FindWord(reading.position) == nullptr;
            };
            std::erase_if(left.ofChars, isErased);
            std::erase_if(left.ofWords, isErased);
            readings.SetReadings(text->id, std::move(left));
        }
    }

private:
    using CTextPtr = std::shared_ptr<const CRecognizedText>;

    const CErasedAreas& areas;
    /// The recognised texts as if the erased words had never been read; the same object where none is erased.
    std::map<CTextPtr, CTextPtr> cleanTexts;

    CParagraph Erase(CPlacedText text) {
        TextLayout::TRuns<CRecognizedPlace> places;
        for (const auto& run : text.paragraph.places.GetRuns()) {
            const CTextPtr& source = run.value.text;
            places.Append(run.end - run.begin, {source != nullptr ? GetClean(source) : nullptr, run.value.position});
        }
        text.paragraph.places = std::move(places);
        return RemoveHidden(text, [this](const VObj::CRect& letter) { return IsHidden(letter, areas); }).paragraph;
    }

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
        if (CBatchPageImageModificationsExpert::BreaksLayout(newer, change)) {
            erased.all = CreateRegion();  // it lies elsewhere now
        }
        const auto painted = GetPainted(newer, change);
        erased.all->Unite(*painted);
        if (i >= known) {
            erased.added->Unite(*painted);
        }
    }
    return erased;
}

VObj::CPtr<Image::IRegion> FindErasedPlaces(const CBatchPageImageModifications& history) {
    const CErasedAreas erased = FindErased({}, history);
    constexpr int32_t far = 1 << 30;
    return erased.all->IsEqual(*erased.added) ? erased.all : CreateRegion({-far, -far, far, far});
}

bool IsBlackedOut(const CBatchPageImageModifications& history) {
    return std::ranges::any_of(history.GetEntries(), [&](const CBatchPageImageModification& change) {
        if (!change.isActive || change.kind != Kind::ModifyRegions) {
            return change.isActive && change.kind == Kind::PaintRegion;
        }
        const auto& changes = history.GetParameters<CModifyRegionsParameters>(change).modification.object;
        return changes && std::ranges::any_of(changes->values.fills, [&](const Image::CRegionFill& fill) {
                   return fill.color != changes->values.ground;
               });
    });
}

VObj::CArray<CBatchPageImageModifications> GetHistories(const CBatchPagesArray& pages) {
    VObj::CArray<CBatchPageImageModifications> histories;
    std::ranges::transform(pages, std::back_inserter(histories),
                           [](const auto& page) { return page->GetAttributes().picture.history; });
    return histories;
}

bool AreErasedSince(const VObj::CArray<CBatchPageImageModifications>& histories, const CBatchPagesArray& pages) {
    return !std::ranges::equal(histories, pages, [](const auto& known, const auto& page) {
        return FindErased(known, page->GetAttributes().picture.history).IsEmpty();
    });
}

bool RemoveErasedWords(ILayout& layout, TextLayout::ITextStorage& texts, TextLayout::ITextVariantsStorage* readings,
                       const CErasedAreas& erased) {
    CWordEraser eraser(erased);
    bool isChanged = false;
    for (const auto& element : texts.GetElements()) {
        if (const auto text = VObj::As<TextLayout::IText>(element)) {
            const IBlock* const block = layout.GetBlockById(CGuidBasedIdentifier(text->GetId()));
            isChanged |= eraser.Erase(*text, block != nullptr ? block->GetRegion().GetBoundingRect() : VObj::CRect());
        }
    }
    if (readings != nullptr) {
        eraser.EraseReadings(*readings);
    }
    const auto others = GetBlockSearchFlags().Add(TBlockSearchFlags::Barcode).Add(TBlockSearchFlags::Checkmark);
    for (IBlock* const block : layout.GetRootContainer().FindBlocks(others)) {
        if (!IsHidden(block->GetRegion().GetBoundingRect(), erased)) {
            continue;
        }
        if (block->GetType() == TBlockType::Checkmark) {
            block->AsCheckmarkBlock().SetCheckmarkState(TCheckmarkState::NotRecognized);
        } else {
            block->AsBarcodeBlock().GetBarcodeText().DeleteAll();
            texts.SetBarcodeText(block->GetId().Guid(), {});
            isChanged = true;
        }
    }
    return isChanged;
}

}  // namespace Kavari
