#include "Document/Pdf/ErasedNames.h"

#include "Document/Batch/Batch.h"
#include "Document/Image/ImageLoadData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Read/PageSessionHolder.h"
#include "Text/PlacedText.h"

#include <cwctype>

namespace Kavari {

namespace {

using CWords = std::set<VObj::CUnicodeString>;

constexpr int32_t AnyResolution = 300;

/// In small letters. One that a line's end has broken is whole.
CWords FindWords(VObj::CUnicodeStringView text) {
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);  // lives as long as the process
    CWords words;
    VObj::CUnicodeString word;
    for (std::size_t i = 0; i <= text.size(); ++i) {
        const char16_t unit = i < text.size() ? text[i] : u' ';
        if (iswalnum_l(unit, unicode) != 0) {
            word += static_cast<char16_t>(towlower_l(unit, unicode));
        } else if (unit == u'-' && i + 1 < text.size() && TextLayout::IsLineEnd(text[i + 1])) {
            ++i;
        } else if (unit != TextLayout::LineHyphen && !word.empty()) {
            words.insert(std::exchange(word, {}));
        }
    }
    return words;
}

CWords FindWords(TextLayout::ITextStorage& texts) {
    VObj::CUnicodeString all;
    for (const auto& element : texts.GetElements()) {
        if (const auto text = VObj::As<TextLayout::IText>(element)) {
            for (const auto& paragraph : text->GetParagraphs()) {
                all.append(paragraph->text).append(u"\n");
            }
        }
    }
    return FindWords(all);
}

/// Of a page that was never read, what its file says.
CWords FindReadableWords(CBatchPage& page) {
    if (page.HasTexts()) {
        return FindWords(*page.CopyItem<TextLayout::ITextStorage>(TDocumentPageDataType::TextStorage));
    }
    CBatch& document = dynamic_cast<CBatch&>(page.GetDocument());
    const auto file =
        document.GetPageSessionHolder().FindSourceAuxData(CImageLoadData(page, false), document.GetOptions());
    return file ? FindWords(*file->MakeText(AnyResolution)) : CWords();
}

}  // namespace

CErasedNames::CErasedNames(const CBatchPagesArray& shownPages, VObj::CUnicodeStringView text) {
    if (shownPages.empty()) {
        return;
    }
    CBatch& document = dynamic_cast<CBatch&>(shownPages.front()->GetDocument());
    CBatchPagesArray painted;
    std::ranges::copy_if(document.Pages().GetPages(), std::back_inserter(painted), [](const auto& page) {
        return page->HasAuxData() && !FindErasedPlaces(page->GetAttributes().picture.history)->IsEmpty();
    });
    const CWords words = painted.empty() ? CWords() : FindWords(text);
    const auto addNames = [&](CBatchPage& page) {
        const auto file = document.GetPageSessionHolder().FindAuxData(CImageLoadData(page, false));
        CWords found;
        if (file) {
            std::ranges::set_intersection(
                words,
                FindWords(*file->MakePageAuxData(page.GetAuxDataPageIndex(), AnyResolution, nullptr)
                               ->MakeText(AnyResolution)),
                std::inserter(found, found.end()));
        }
        if (!found.empty()) {
            std::ranges::set_difference(found, FindReadableWords(page), std::inserter(names, names.end()));
        }
    };
    for (auto page = painted.begin(); page != painted.end() && !words.empty(); ++page) {
        VObj::WarnAndContinue([&] { addNames(**page); });
    }
    for (auto page = shownPages.begin(); page != shownPages.end() && !names.empty(); ++page) {
        VObj::WarnAndContinue([&] {
            for (const VObj::CUnicodeString& word : FindReadableWords(**page)) {
                names.erase(word);
            }
        });
    }
}

bool CErasedNames::AreIn(VObj::CUnicodeStringView text) const {
    return std::ranges::any_of(FindWords(text), [this](const auto& word) { return names.contains(word); });
}

}  // namespace Kavari
