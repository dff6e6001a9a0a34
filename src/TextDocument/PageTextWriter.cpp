#include "TextDocument/PageTextWriter.h"

#include "Wendeq/Languages.h"

namespace Kavari {

using TextLayout::CParagraph;
using TextLayout::CRecognizedPlace;
using EOption = TTextDocumentOptions;

CPageTextWriter::CPageTextWriter(CTextDocumentWriter& usedWriter, const CTextDocumentSettings& textSettings,
                                 const ILanguageDatabase& languageDatabase)
    : writer(usedWriter),
      settings(textSettings),
      languages(languageDatabase),
      pageNumbers(writer.content.numbers[u"Page"]),
      lineBreaks(writer.content.numbers[u"LineBreak"]),
      languageIds(writer.content.numbers[u"Language"]) {}

void CPageTextWriter::Write(const CWrittenPage& page, const VObj::CGuid& element, const CFilter& isWanted) {
    const VObj::CPtr<TextLayout::IPageElement> found = page.texts.FindElement(element);
    if (const auto table = VObj::As<TextLayout::ITextTable>(found)) {
        return WriteTable(page, *table);
    }
    const auto text = VObj::As<TextLayout::IText>(found);
    if (!text) {
        return;
    }
    int32_t index = 0;
    for (const auto& paragraph : text->GetParagraphs()) {
        if (isWanted(*paragraph)) {
            WriteParagraph(page, *text, index, *paragraph);
        }
        ++index;
    }
}

void CPageTextWriter::WriteTable(const CWrittenPage& page, const TextLayout::ITextTable& table) {
    const TextLayout::CTextTableGrid grid = table.GetGrid();
    auto cell = grid.cells.begin();
    writer.BeginTable();
    for (int32_t row = 0; row + 1 < std::ssize(grid.rows); ++row) {
        writer.BeginRow();
        for (; cell != grid.cells.end() && cell->grid.top == row; ++cell) {
            const auto edge = [&grid](int32_t column) { return grid.columns[static_cast<std::size_t>(column)]; };
            writer.AddCell({cell->grid, edge(cell->grid.right) - edge(cell->grid.left)});
            Write(page, cell->content, [](const CParagraph&) { return true; });
        }
    }
    writer.EndTable();
}

void CPageTextWriter::WriteParagraph(const CWrittenPage& page, const TextLayout::IText& text, int32_t index,
                                     const CParagraph& paragraph) {
    if (const auto level = paragraph.format.listLevel) {
        *level < 0 ? writer.EndList() : writer.BeginListItem(*level);
    }
    writer.BeginParagraph(paragraph.format);
    const CLetters letters = flow.Join(paragraph.text);
    if (letters.empty()) {
        return;
    }
    VObj::CUnicodeString joined;
    std::ranges::transform(letters, std::back_inserter(joined), &CFlowingChar::letter);
    const int32_t begin = writer.Write(joined);
    Mark(pageNumbers, begin, begin + static_cast<int32_t>(letters.size()), page.number + 1);
    for (int32_t i = 0; i < std::ssize(letters); ++i) {
        if (letters[static_cast<std::size_t>(i)].endsLine) {
            Mark(lineBreaks, begin + i, begin + i + 1, 1);
        }
    }
    MarkLooks(paragraph, letters, begin);
    MarkPlaces(page, paragraph, letters, begin);
    if (settings.attributes.Has(EOption::SaveCharVariants) || settings.attributes.Has(EOption::SaveWordVariants)) {
        MarkReadings(text, index, paragraph, letters, begin);
    }
}

void CPageTextWriter::MarkLooks(const CParagraph& paragraph, const CLetters& letters, int32_t begin) {
    auto& params = writer.content.params;
    TextLayout::CCharParams look;
    int32_t end = 0;
    for (const auto& run : paragraph.params.GetRuns()) {
        const int32_t from = end;
        while (end < std::ssize(letters) && letters[static_cast<std::size_t>(end)].source < run.end) {
            ++end;
        }
        if (end > from) {
            look = run.value;
            look.style = {};
            look.byHand = {};
            look.isSuspicious = false;
            Mark(params, begin + from, begin + end, look);
        }
    }
    params.Append(1, look);  // the paragraph's end
}

void CPageTextWriter::MarkPlaces(const CWrittenPage& page, const CParagraph& paragraph, const CLetters& letters,
                                 int32_t begin) {
    const bool hasRects = settings.attributes.Has(EOption::SaveSymbolRects);
    const bool hasSourceRects = settings.attributes.Has(EOption::SaveSourceSymbolRects);
    const TextLayout::CRecognizedWord* word = nullptr;
    // What somebody has typed is in the language of the words around it: words without one would be cut or lost.
    const auto firstRead =
        std::ranges::find_if(paragraph.places.GetRuns(), [](const auto& run) { return run.value.text != nullptr; });
    if (firstRead != paragraph.places.GetRuns().end()) {
        const TextLayout::CRecognizedText& text = *firstRead->value.text;
        const auto next =
            std::ranges::upper_bound(text.words, firstRead->value.position, {}, &TextLayout::CRecognizedWord::end);
        languageId = next != text.words.end() ? GetLanguageId(text.languages[static_cast<std::size_t>(next->language)])
                                              : languageId;
    }
    if (places.runs.GetRuns().empty()) {
        places.begin = begin;  // perhaps in an empty paragraph of the page before
    }
    for (int32_t i = 0; i < std::ssize(letters); ++i) {
        const CRecognizedPlace place = paragraph.places.At(letters[static_cast<std::size_t>(i)].source);
        Mark(places.runs, begin + i - places.begin, begin + i + 1 - places.begin, place);
        const auto* const found = place.text != nullptr ? place.text->FindWord(place.position) : nullptr;
        if (found != nullptr && found != word) {
            word = found;
            languageId = GetLanguageId(place.text->languages[static_cast<std::size_t>(word->language)]);
        }
        Mark(languageIds, begin + i, begin + i + 1, languageId);  // blanks have that of the word before
        if (hasRects || hasSourceRects) {
            const VObj::CRect rect = place.text != nullptr
                                         ? place.text->chars[static_cast<std::size_t>(place.position)].rect
                                         : VObj::CRect();
            writer.content.rects.resize(static_cast<std::size_t>(begin + i));
            writer.content.rects.push_back(rect);
            if (hasSourceRects) {
                writer.content.sourceRects.resize(static_cast<std::size_t>(begin + i));
                writer.content.sourceRects.push_back(rect.IsEmpty() ? rect : page.converter->ToSource(rect));
            }
        }
    }
}

void CPageTextWriter::MarkReadings(const TextLayout::IText& text, int32_t index, const CParagraph& paragraph,
                                   const CLetters& letters, int32_t begin) {
    const auto add = [&](const char16_t* name, int32_t position, const VObj::CUnicodeString& reading) {
        writer.content.variants[name].push_back({position, position + 1, reading});
    };
    for (int32_t i = 0; i < std::ssize(letters); ++i) {
        const auto [letter, source, endsLine] = letters[static_cast<std::size_t>(i)];
        const TextLayout::CRecognizedCharInfo info = text.GetRecognized(index, source);
        if (settings.attributes.Has(EOption::SaveWordVariants) && info.isWordStart) {
            for (const TextLayout::CReading& reading : info.wordReadings) {
                if (paragraph.text.compare(static_cast<std::size_t>(source), reading.text.size(), reading.text) != 0) {
                    add(u"WordVariant", begin + i, reading.text);
                }
            }
        }
        const auto languageId = static_cast<uint16_t>(languageIds.At(begin + i));
        if (settings.attributes.Has(EOption::SaveCharVariants) &&
            Wendeq::Languages::GetInterwordPunctuators(languageId).Has(letter)) {
            for (const TextLayout::CReading& reading : info.charReadings) {
                if (reading.text != VObj::CUnicodeStringView(&letter, 1) &&
                    reading.quality >= settings.alternativesQuality) {
                    add(u"SymbolVariant", begin + i, reading.text);
                }
            }
        }
    }
}

/// For a language that a user made, that of the one it is based on; 0 for none.
int32_t CPageTextWriter::GetLanguageId(const VObj::CUnicodeString& name) {
    const auto [known, isNew] = knownLanguages.try_emplace(name, 0);
    if (isNew) {
        const IStdLanguages& all = *languages.GetStdLanguages();
        const int32_t index = all.Find(name);
        const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(index >= 0 ? all.GetAt(index) : nullptr);
        known->second = simple != nullptr ? simple->GetLanguageId() : 0;
    }
    return known->second;
}

CReadPlaces CPageTextWriter::TakePlaces() {
    CReadPlaces taken = std::move(places);
    places = {writer.content.GetLength(), {}};
    return taken;
}

}  // namespace Kavari
