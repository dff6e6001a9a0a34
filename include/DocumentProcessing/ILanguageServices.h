#pragma once

#include <Recognizer/Params.h>

namespace DocumentProcessing {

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
