#pragma once

#include "TextDocument/FlowingText.h"
#include "TextDocument/TextDocumentWriter.h"

#include <Image/ICoordinatesConverter.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/OptionEnums.h>
#include <TextLayout/ITextStorage.h>

#include <functional>

namespace Kavari {

/// What a structured text is to hold (ITextDocumentOptions.h).
struct CTextDocumentSettings {
    VObj::CEnumSet<TTextDocumentOptions> attributes;
    int32_t alternativesQuality = 0;
};

/// The page whose texts are being written.
struct CWrittenPage {
    /// Its place among those of the structured text, from 0.
    int32_t number = 0;
    TextLayout::ITextStorage& texts;
    /// To the image that the page was made from. Null where `SaveSourceSymbolRects` isn't set.
    VObj::CPtr<Image::ICoordinatesConverter> converter;
};

/// Where the last characters of the structured text were read, from one of them on.
struct CReadPlaces {
    int32_t begin = 0;
    TextLayout::TRuns<TextLayout::CRecognizedPlace> runs;

    int32_t GetEnd() const { return begin + runs.GetLength(); }
    TextLayout::CRecognizedPlace At(int32_t position) const { return runs.At(position - begin); }
};

/// Writes the texts and tables of pages, with what is known of their characters.
class CPageTextWriter {
public:
    /// Tells which paragraphs of a text are wanted.
    using CFilter = std::function<bool(const TextLayout::CParagraph& paragraph)>;

    CPageTextWriter(CTextDocumentWriter& usedWriter, const CTextDocumentSettings& textSettings,
                    const ILanguageDatabase& languageDatabase);

    /// Does nothing for an element that is gone, or neither a text nor a table. Tables are written whole.
    void Write(const CWrittenPage& page, const VObj::CGuid& element, const CFilter& isWanted);

    /// Those of what was written since the last call. They keep the recognised texts of their page.
    CReadPlaces TakePlaces();

private:
    using CLetters = VObj::CArray<CFlowingChar>;
    using CNumbers = Text::CTextDocumentContent::CNumbers;

    CTextDocumentWriter& writer;
    const CTextDocumentSettings settings;
    const ILanguageDatabase& languages;
    // A look-up by name for each character would take longer than all the rest.
    CNumbers& pageNumbers;
    CNumbers& lineBreaks;
    CNumbers& languageIds;
    VObj::CMap<VObj::CUnicodeString, int32_t> knownLanguages;
    /// Of the last word that was read on a page; 0 before the first one.
    int32_t languageId = 0;
    CFlowingText flow;
    CReadPlaces places;

    void WriteTable(const CWrittenPage& page, const TextLayout::ITextTable& table);
    void WriteParagraph(const CWrittenPage& page, const TextLayout::IText& text, int32_t index,
                        const TextLayout::CParagraph& paragraph);
    void MarkLooks(const TextLayout::CParagraph& paragraph, const CLetters& letters, int32_t begin);
    void MarkPlaces(const CWrittenPage& page, const TextLayout::CParagraph& paragraph, const CLetters& letters,
                    int32_t begin);
    void MarkReadings(const TextLayout::IText& text, int32_t index, const TextLayout::CParagraph& paragraph,
                      const CLetters& letters, int32_t begin);
    int32_t GetLanguageId(const VObj::CUnicodeString& name);
};

}  // namespace Kavari
