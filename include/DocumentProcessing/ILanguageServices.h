#pragma once

#include <Recognizer/Params.h>

namespace DocumentProcessing {

/// Whether a script's letters fill squares, and may run downwards.
constexpr bool HasSquareLetters(int32_t script) {
    using enum Kavari::TTextGraphicsType;
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Japanese || type == Chinese || type == Korean;
}

/// Whether a script has letters that stand beside each other from left to right, and blanks between words.
constexpr bool HasLettersApart(int32_t script) {
    using enum Kavari::TTextGraphicsType;
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Latin || type == Vietnamese || type == Cyrillic || type == Greek || type == Armenian ||
           type == Georgian;
}

constexpr bool RunsToLeft(int32_t script) {
    const auto type = static_cast<Kavari::TTextGraphicsType>(script);
    return type == Kavari::TTextGraphicsType::Hebrew || type == Kavari::TTextGraphicsType::Arabic;
}

/// "DocumentProcessing.LanguageServices": what follows from the languages that a text is read in. Scripts are numbered
/// from 0, Latin, to 14, any of them; -1 is unknown.
class ILanguageServices : public virtual VObj::IObject {
public:
    /// One for each language.
    virtual VObj::CArray<int32_t> GetTextGraphicsTypes(const Recognizer::CRecognizerParams& params) = 0;
    /// The one that all scripts of the list are, or else unknown.
    virtual int32_t ChooseTextGraphicsType(const VObj::CArray<int32_t>& types) = 0;
    virtual VObj::CEnumSet<Recognizer::TRecognizerTextType> GetTextTypes(
        const Recognizer::CRecognizerParams& params) = 0;
};

}  // namespace DocumentProcessing
