#pragma once

#include <NlpTokenizer/IAnalyser.h>

#include <unicode/ubrk.h>

#include <memory>

namespace NlpTokenizer {

class CAnalyser final : public IAnalyser {
public:
    CAnalyser();

    VObj::CArray<CToken> Analyse(VObj::CUnicodeStringView text) override;

private:
    struct CClosing {
        void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
    };
    std::unique_ptr<UBreakIterator, CClosing> rules;
};

}  // namespace NlpTokenizer
