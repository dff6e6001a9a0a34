#include "Synthesis/PageReader.h"

#include "Synthesis/Notes.h"
#include "Synthesis/ParagraphMeasure.h"
#include "Synthesis/WordLooks.h"
#include "Text/Colors.h"

namespace Synthesis {

using DocumentProcessing::IBlock;
using DocumentProcessing::ITextBlock;
using TextLayout::ECharParam;

/// Scans give a tint to black ink, too.
static bool IsColored(const TextLayout::CWordColors& colors) {
    constexpr int32_t leastTint = 45;
    const bool isLight = colors.ground != Kavari::NoColor && colors.ink.Luminance() > colors.ground.Luminance();
    return colors.ink != Kavari::NoColor && (isLight || TextLayout::GetTint(colors.ink) >= leastTint);
}

CPageReader::CPageReader(Kavari::CPageId id, TextLayout::IPageData& data, CDocumentFacts& documentFacts)
    : page(data), storage(data.GetTextStorage()), facts(documentFacts) {
    pageFacts.id = id;
}

void CPageReader::Read() {
    pageFacts.beginParagraph = facts.paragraphs.size();
    pageFacts.beginText = facts.texts.size();
    if (!storage->GetElements().empty()) {
        ReadMeasures();
        Read(page.GetLayout()->root->children);
        pageFacts.light = FindLight(seenWords);
    }
    pageFacts.endParagraph = facts.paragraphs.size();
    pageFacts.endText = facts.texts.size();
    facts.pages.push_back(pageFacts);
}

void CPageReader::ReadMeasures() {
    constexpr int32_t usualResolution = 300;
    const int32_t resolution = page.GetImageResolution();
    size = page.GetImageSize();
    pageFacts.isScaleKnown = resolution > 0;
    pageFacts.scale = 72.0 / (pageFacts.isScaleKnown ? resolution : usualResolution);
    pageFacts.width = size.width * pageFacts.scale;
    pageFacts.height = size.height * pageFacts.scale;
    pageFacts.colorType = page.GetImageColorType();
}

void CPageReader::Read(const VObj::CArray<VObj::CPtr<IBlock>>& blocks) {
    for (const VObj::CPtr<IBlock>& block : blocks) {
        if (const auto group = VObj::As<DocumentProcessing::IBlockGroup>(block)) {
            Read(group->children);
            continue;
        }
        if (block->GetKind() != DocumentProcessing::EBlockKind::Text &&
            block->GetKind() != DocumentProcessing::EBlockKind::Separator) {
            const VObj::CRect rect = block->region->GetBoundingRect();
            const double scale = pageFacts.scale;
            pageFacts.others.push_back({rect.left * scale, rect.top * scale, rect.right * scale, rect.bottom * scale});
        }
        if (const auto table = VObj::As<DocumentProcessing::ITableBlock>(block)) {
            ReadTable(*table);
        } else if (const auto text = VObj::As<ITextBlock>(block)) {
            const bool isTurned = text->graphic.turn > DocumentProcessing::ETurn::None;
            ReadText(*text, isTurned ? ETextPlace::Turned : ETextPlace::Flow,
                     TextLayout::IsMostlyRightToLeft(GetLetters(*text)));
        }
    }
}

/// Its numbers stand as its words do.
void CPageReader::ReadTable(DocumentProcessing::ITableBlock& table) {
    VObj::CUnicodeString letters;
    for (const DocumentProcessing::CTableCell& cell : table.GetCells()) {
        letters += GetLetters(*cell.content);
    }
    const bool isMirrored = TextLayout::IsMostlyRightToLeft(letters);
    for (const DocumentProcessing::CTableCell& cell : table.GetCells()) {
        if (const auto text = VObj::As<ITextBlock>(cell.content)) {
            ReadText(*text, cell.place.top == 0 ? ETextPlace::FirstRow : ETextPlace::Cell, isMirrored);
        }
    }
}

VObj::CUnicodeString CPageReader::GetLetters(const IBlock& block) const {
    const auto text = VObj::As<TextLayout::IText>(storage->FindElement(block.id));
    return text ? VObj::JoinStrings(text->GetParagraphs(), u"", [](const auto& paragraph) { return paragraph->text; })
                : VObj::CUnicodeString();
}

void CPageReader::ReadText(const ITextBlock& block, ETextPlace place, bool isMirrored) {
    using enum Recognizer::TRecognizerFlag;
    const auto text = VObj::As<TextLayout::IText>(storage->FindElement(block.id));
    if (!text) {
        return;
    }
    const TextLayout::CParagraphs paragraphs = text->GetParagraphs();
    const auto& flags = block.recognizerParams.flags;
    CUprightTexts texts(block.graphic.turn, isMirrored, size);
    const VObj::CRect rect = texts.Turn(block.region->GetBoundingRect());
    facts.texts.push_back({block.id, place, rect.left * pageFacts.scale, (rect.right - rect.left) * pageFacts.scale,
                           block.paragraphTypes, flags.Has(ProhibitItalic), flags.Has(ProhibitHyphenation),
                           flags.Has(ProhibitSuperscript), flags.Has(ProhibitSubscript),
                           flags.Has(ProhibitInterblockHyphenation)});
    const CParagraphMeasure measure(texts, pageFacts.scale);
    for (std::size_t i = 0; i < paragraphs.size(); ++i) {
        const TextLayout::CParagraph& paragraph = *paragraphs[i];
        std::array<int32_t, 2> inkCounts{};  // plain, coloured
        ForEachWord(paragraph, [&](const auto& owner, const TextLayout::CRecognizedWord& word, int32_t begin,
                                   int32_t end) {
            // Dots that lead to numbers are too fine to tell the ink.
            const auto letters = VObj::CUnicodeStringView(paragraph.text)
                                     .substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin));
            if (word.look.colors != TextLayout::CWordColors() && !std::ranges::all_of(letters, TextLayout::IsMark)) {
                seenWords.push_back({word.look.colors, end - begin, TextLayout::GetStroke(owner, word)});
                inkCounts[IsColored(word.look.colors) ? 1 : 0] += end - begin;
            }
        });
        auto found = measure.Measure(paragraph, text->HasFileFonts());
        GatherStyles(paragraph, !found);
        if (found) {
            found->page = static_cast<int32_t>(facts.pages.size());
            found->text = static_cast<int32_t>(facts.texts.size()) - 1;
            found->index = static_cast<int32_t>(i);
            found->isMirrored = isMirrored;
            found->letters.isColored = inkCounts[1] > inkCounts[0];
            found->letters.hasTwoInks = 4 * std::ranges::min(inkCounts) > inkCounts[0] + inkCounts[1];
            const TextLayout::CCharParams first = paragraph.params.At(0);
            found->style = first.byHand.Has(ECharParam::Style) ? first.style : VObj::CGuid();
            facts.words.Add(paragraph.text);
            if (place == ETextPlace::Flow) {
                FindNoteSigns(paragraph, pageFacts.noteSigns);
            }
            facts.paragraphs.push_back(std::move(*found));
        }
    }
}

void CPageReader::GatherStyles(const TextLayout::CParagraph& paragraph, bool isTyped) {
    for (const auto& run : paragraph.params.GetRuns()) {
        const bool isByHand = isTyped || run.value.byHand.Has(ECharParam::Style);
        (isByHand ? facts.stylesByHand : facts.stylesFound).insert(run.value.style);
    }
}

}  // namespace Synthesis
