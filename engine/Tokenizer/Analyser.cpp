#include "Tokenizer/Analyser.h"

#include <VObj/Errors/Exceptions.h>

namespace NlpTokenizer {

static EToken GetKind(int32_t ruleStatus) {
    return ruleStatus < UBRK_WORD_NONE_LIMIT     ? EToken::Other
           : ruleStatus < UBRK_WORD_NUMBER_LIMIT ? EToken::Number
                                                 : EToken::Word;
}

/// One set of rules serves all languages.
CAnalyser::CAnalyser() {
    UErrorCode error = U_ZERO_ERROR;
    rules.reset(ubrk_open(UBRK_WORD, "", nullptr, 0, &error));
    VObj::Verify(U_SUCCESS(error));
}

VObj::CArray<CToken> CAnalyser::Analyse(VObj::CUnicodeStringView text) {
    UErrorCode error = U_ZERO_ERROR;
    ubrk_setText(rules.get(), text.data(), static_cast<int32_t>(text.size()), &error);
    VObj::Verify(U_SUCCESS(error));
    VObj::CArray<CToken> tokens;
    int32_t begin = ubrk_first(rules.get());
    for (int32_t end = ubrk_next(rules.get()); end != UBRK_DONE; end = ubrk_next(rules.get())) {
        tokens.push_back({GetKind(ubrk_getRuleStatus(rules.get())), begin, end});
        begin = end;
    }
    return tokens;
}

}  // namespace NlpTokenizer
