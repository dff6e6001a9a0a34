#pragma once

#include "TextDocument/PageTextWriter.h"

#include <NlpTokenizer/IAnalyser.h>

namespace Kavari {

/// Numbers the words of a structured text while it is written, from 1 through the whole document.
class CLexicalWords {
public:
    CLexicalWords(Text::CTextDocumentContent& usedContent, const CTextDocumentSettings& settings);

    /// Whether words are also looked up on their pages.
    bool HasGeometry() const noexcept { return hasGeometry; }
    /// Marks those in what was written last. Answers what the recognised texts of the page should know of them.
    VObj::CArray<TextLayout::CLexicalToken> MarkWords(const CReadPlaces& places);

private:
    Text::CTextDocumentContent& content;
    Text::CTextDocumentContent::CNumbers& words;
    /// Null when words are those that were recognised, or none are wanted.
    VObj::CPtr<NlpTokenizer::IAnalyser> analyser;
    const bool areRecognized;
    const bool hasGeometry;
    int32_t count = 0;
    VObj::CArray<TextLayout::CLexicalToken> tokens;

    void MarkByLanguage(const CReadPlaces& places);
    void MarkRecognized(const CReadPlaces& places);
    void Add(const CReadPlaces& places, int32_t begin, int32_t end);
    void AddGeometry(const CReadPlaces& places, int32_t begin, int32_t end);
};

}  // namespace Kavari
