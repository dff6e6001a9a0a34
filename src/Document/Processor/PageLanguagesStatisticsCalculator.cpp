#include "Document/Processor/PageLanguagesStatisticsCalculator.h"

#include "Document/Page/BatchPage.h"
#include "Options/Merge/OptionsMerge.h"

#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/ITextLanguage.h>
#include <Kavari/Layout/ILayout.h>
#include <Kavari/Layout/ITextBlock.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

void CPageLanguagesStatisticsCalculator::AddPage(CBatchPage& page) {
    using enum TBlockSearchFlags;
    const VObj::CPtr<TextLayout::ITextStorage> texts = page.GetTextStorage();
    for (IBlock* const block :
         page.GetLayout()->GetRootContainer().FindBlocks({Text, IntoContainers, IntoTableCells})) {
        const auto blockOptions = MergeOptions(*options->GetOcrOptions(), block->AsTextBlock().GetOcrOptions());
        const bool isDetected = blockOptions->GetLanguageDetectionMode() != TOcrLanguageDetectionMode::DoNotDetect;
        const auto text = VObj::As<TextLayout::IText>(texts->FindElement(block->GetId().Guid()));
        if (!text || (countsOnlyDetected && !isDetected)) {
            continue;
        }
        UseLanguage(blockOptions->GetLanguage());
        for (const auto& paragraph : text->GetParagraphs()) {
            for (const auto& run : paragraph->places.GetRuns()) {
                AddWords(run.value, run.end - run.begin);
            }
        }
    }
}

/// Those that begin in a part of a recognised text.
void CPageLanguagesStatisticsCalculator::AddWords(const TextLayout::CRecognizedPlace& place, int32_t length) {
    if (place.text == nullptr) {
        return;
    }
    const TextLayout::CRecognizedText& text = *place.text;
    const auto first = std::ranges::lower_bound(text.words, place.position, {}, &TextLayout::CRecognizedWord::begin);
    for (auto word = first; word != text.words.end() && word->begin < place.position + length; ++word) {
        const VObj::CUnicodeString& language = text.languages[static_cast<std::size_t>(word->language)];
        const auto isLetter = [this](char16_t unit) { return alphabet[unit]; };
        if (!language.empty() &&
            std::any_of(text.text.begin() + word->begin, text.text.begin() + word->end, isLetter)) {
            ++counts[language];
        }
    }
}

void CPageLanguagesStatisticsCalculator::UseLanguage(const IOcrLanguage& language) {
    if (lastLanguage && lastLanguage->IsEqual(language)) {
        return;
    }
    const auto takeLetters = [this](const ITextLanguage& text) {
        alphabet.reset();
        for (const CRecognitionLanguage& one : text.GetLanguages()) {
            for (const char16_t letter : one.alphabet) {
                alphabet.set(letter);
            }
        }
    };
    if (language.IsLanguageDatabaseLanguage()) {
        takeLetters(*options->GetLanguageDatabase()->CreateTextLanguage(language.GetLanguageNames(), false));
    } else {
        takeLetters(language.AsTextLanguageLanguage().GetTextLanguage());
    }
    lastLanguage = language.Clone();
}

}  // namespace Kavari
