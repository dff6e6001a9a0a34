#include "TextDocument/LexicalWords.h"

#include "Layout/Regions.h"

namespace Kavari {

using EOption = TTextDocumentOptions;
using TextLayout::CRecognizedPlace;

namespace {

/// Letters that stand side by side in a line of a recognised text.
struct CWordPart {
    std::shared_ptr<const TextLayout::CRecognizedText> text;
    const TextLayout::CRecognizedLine* line = nullptr;
    int32_t begin = 0;
    int32_t end = 0;
};

VObj::CArray<CWordPart> FindParts(const CReadPlaces& places, int32_t begin, int32_t end) {
    VObj::CArray<CWordPart> parts;
    for (int32_t i = begin; i < end; ++i) {
        const CRecognizedPlace place = places.At(i);
        if (place.text == nullptr) {
            continue;
        }
        const auto line =
            std::ranges::upper_bound(place.text->lines, place.position, {}, &TextLayout::CRecognizedLine::end);
        VObj::Verify(line != place.text->lines.end());
        if (parts.empty() || parts.back().line != &*line || parts.back().end != place.position) {
            parts.push_back({place.text, &*line, place.position, place.position});
        }
        ++parts.back().end;
    }
    return parts;
}

/// The middle of an area, weighted by its parts and rounded.
VObj::CPoint FindCenter(const VObj::CArray<VObj::CRect>& rects) {
    int64_t area = 0;
    int64_t x = 0;
    int64_t y = 0;
    for (const VObj::CRect& rect : rects) {
        area += GetArea(rect);
        x += (int64_t{rect.left} + rect.right) / 2 * GetArea(rect);
        y += (int64_t{rect.top} + rect.bottom) / 2 * GetArea(rect);
    }
    const auto divide = [area](int64_t sum) {
        return static_cast<int32_t>((sum + (sum > 0 ? area / 2 : -area / 2)) / area);
    };
    return {divide(x), divide(y)};
}

/// Without rectangles when none of the letters has a place.
Text::CWordGeometry FindGeometry(const CWordPart& part) {
    VObj::CArray<VObj::CRect> letters;
    for (int32_t i = part.begin; i < part.end; ++i) {
        letters.push_back(part.text->chars[static_cast<std::size_t>(i)].rect);
    }
    const auto region = CreateRegion();
    region->SetRects(letters);
    const VObj::CArray<VObj::CRect>& rects = region->GetRects();
    return rects.empty() ? Text::CWordGeometry() : Text::CWordGeometry{FindCenter(rects), rects};
}

}  // namespace

CLexicalWords::CLexicalWords(Text::CTextDocumentContent& usedContent, const CTextDocumentSettings& settings)
    : content(usedContent),
      words(content.numbers[u"LexicalWord"]),
      areRecognized(settings.attributes.Has(EOption::CreateLexicalTokensByRecognizeWords)),
      hasGeometry(settings.attributes.Has(EOption::CreateGeometricDataForLexicalTokens)) {
    if (settings.attributes.Has(EOption::RunLexicalAnalysis)) {
        VObj::Verify(!areRecognized);
        analyser = VObj::CreateObject<NlpTokenizer::IAnalyser>(u"NLPTokenizer.Analyser");
    }
}

VObj::CArray<TextLayout::CLexicalToken> CLexicalWords::MarkWords(const CReadPlaces& places) {
    if (analyser) {
        MarkByLanguage(places);
    } else if (areRecognized) {
        MarkRecognized(places);
    }
    return std::exchange(tokens, {});
}

void CLexicalWords::MarkByLanguage(const CReadPlaces& places) {
    const auto& stretches = content.numbers[u"Language"].GetRuns();
    using CRun = Text::CTextDocumentContent::CNumbers::CRun;
    for (auto stretch = std::ranges::upper_bound(stretches, places.begin, {}, &CRun::end); stretch != stretches.end();
         ++stretch) {
        const int32_t begin = std::max(stretch->begin, places.begin);
        if (stretch->value == 0) {
            continue;
        }
        const auto letters =
            VObj::CUnicodeStringView(content.text)
                .substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(stretch->end - begin));
        for (const NlpTokenizer::CToken& token : analyser->Analyse(letters)) {
            if (token.kind != NlpTokenizer::EToken::Other) {
                Add(places, begin + token.begin, begin + token.end);
            }
        }
    }
}

void CLexicalWords::MarkRecognized(const CReadPlaces& places) {
    const TextLayout::CRecognizedWord* word = nullptr;
    int32_t begin = 0;
    int32_t next = 0;
    for (int32_t i = places.begin; i <= places.GetEnd(); ++i) {
        const CRecognizedPlace place = i < places.GetEnd() ? places.At(i) : CRecognizedPlace();
        const auto* const found = place.text != nullptr ? place.text->FindWord(place.position) : nullptr;
        if (found != word || place.position != next) {
            if (word != nullptr) {
                Add(places, begin, i);
            }
            word = found;
            begin = i;
        }
        next = place.position + 1;
    }
}

void CLexicalWords::Add(const CReadPlaces& places, int32_t begin, int32_t end) {
    Mark(words, begin, end, ++count);
    if (hasGeometry) {
        AddGeometry(places, begin, end);
    }
}

void CLexicalWords::AddGeometry(const CReadPlaces& places, int32_t begin, int32_t end) {
    const VObj::CArray<CWordPart> parts = FindParts(places, begin, end);
    TextLayout::CLexicalToken token;
    int32_t known = 0;
    for (const CWordPart& part : parts) {
        Text::CWordGeometry geometry = FindGeometry(part);
        if (geometry.rects.empty()) {
            continue;
        }
        token.parts.push_back({part.begin, geometry.rects, geometry.center});
        content.geometry.push_back({begin, end, std::move(geometry)});
        known += part.end - part.begin;
    }
    // A word that somebody has written into, or that is made of two texts, is none of the page's.
    const bool isOne =
        std::ranges::all_of(parts, [&](const CWordPart& part) { return part.text == parts.front().text; });
    if (known == end - begin && isOne) {
        token.text = parts.front().text->id;
        token.end = parts.back().end;
        tokens.push_back(std::move(token));
    }
}

}  // namespace Kavari
