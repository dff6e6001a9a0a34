#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

/// Texts taken apart.
namespace NlpTokenizer {

enum class EToken : int32_t { Word = 0, Other = 1, Number = 2 };

struct CToken {
    EToken kind{};
    int32_t begin = 0;
    int32_t end = 0;

    friend bool operator==(const CToken&, const CToken&) = default;
};

/// "NLPTokenizer.Analyser": finds words as people know them, in all languages, also where no blanks stand between them.
/// One thread at a time.
class IAnalyser : public virtual VObj::IObject {
public:
    /// The tokens follow each other without a gap: blanks and punctuation are others.
    virtual VObj::CArray<CToken> Analyse(VObj::CUnicodeStringView text) = 0;
};

}  // namespace NlpTokenizer
