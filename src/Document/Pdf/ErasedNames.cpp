#include "Document/Pdf/ErasedNames.h"

#include "Document/Batch/Batch.h"
#include "Document/Image/ImageLoadData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Read/PageSessionHolder.h"
#include "Layout/Regions.h"
#include "Text/PlacedText.h"

#include <TextLayout/Letters.h>

namespace Kavari {

namespace {

using CRegionPtr = VObj::CPtr<Image::IRegion>;
using CWords = std::set<VObj::CUnicodeString>;
using Item = TDocumentPageDataType;

constexpr int32_t AnyResolution = 300;

/// Where no blanks stand between words, each two letters side by side count as one.
void AddWord(VObj::CUnicodeString word, CWords& words) {
    if (word.size() < 3 || std::ranges::none_of(word, TextLayout::IsWithoutBlanks)) {
        words.insert(std::move(word));
        return;
    }
    for (std::size_t i = 1; i < word.size(); ++i) {
        words.insert(word.substr(i - 1, 2));
    }
}

/// Of any script.
bool IsInWord(char16_t unit) {
    constexpr VObj::CUnicodeStringView signs = u"\u05BE\u060C\u061B\u061F\u06D4\u0964";
    return TextLayout::IsDigit(unit) || (TextLayout::IsLetter(unit) && signs.find(unit) == signs.npos);
}

/// In small letters. One that a line's end has broken is whole.
CWords FindWords(VObj::CUnicodeStringView text) {
    CWords words;
    VObj::CUnicodeString word;
    for (std::size_t i = 0; i <= text.size(); ++i) {
        const char16_t unit = i < text.size() ? text[i] : u' ';
        const bool isHyphen = unit == u'-' || unit == TextLayout::LineHyphen;
        if (IsInWord(unit)) {
            word += TextLayout::ToSmallLetter(unit);
        } else if (isHyphen && i + 1 < text.size() && TextLayout::IsLineEnd(text[i + 1])) {
            ++i;
        } else if (unit != TextLayout::LineHyphen && !word.empty()) {
            AddWord(std::exchange(word, {}), words);
        }
    }
    return words;
}

/// Whether a word is among these, or has another ending there: "Smith" and "Smiths".
bool HasForm(const CWords& words, const VObj::CUnicodeString& word) {
    constexpr std::size_t shortestStem = 4;
    const auto next = words.lower_bound(word);
    bool isFound = next != words.end() && next->starts_with(word) && (word.size() >= shortestStem || *next == word);
    for (std::size_t size = shortestStem; !isFound && size < word.size(); ++size) {
        isFound = words.contains(word.substr(0, size));
    }
    return isFound;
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

/// Without those below the cover, which may be null. A page that was never read says what its file does.
CWords FindReadableWords(CBatchPage& page, const CRegionPtr& cover) {
    if (page.HasTexts()) {
        const auto texts = page.CopyItem<TextLayout::ITextStorage>(Item::TextStorage);
        const auto layout = cover ? page.CopyItem<ILayout>(Item::Layout) : nullptr;
        if (layout) {
            RemoveErasedWords(*layout, *texts, nullptr, {cover, cover});
        }
        return FindWords(*texts);
    }
    CBatch& document = dynamic_cast<CBatch&>(page.GetDocument());
    auto file = document.GetPageSessionHolder().FindSourceAuxData(CImageLoadData(page, false), document.GetOptions());
    if (file && cover) {
        const CRegionPtr all = FindErasedPlaces(page.GetAttributes().picture.history)->Copy();
        all->Unite(*cover);
        file = file->WithoutTextIn(all);
    }
    return file ? FindWords(*file->MakeText(AnyResolution)) : CWords();
}

/// What the page's PDF file says, whatever was painted over since.
CWords FindWordsOfFile(CBatchPage& page) {
    CBatch& document = dynamic_cast<CBatch&>(page.GetDocument());
    const auto file = document.GetPageSessionHolder().FindAuxData(CImageLoadData(page, false));
    return file ? FindWords(*file->MakePageAuxData(page.GetAuxDataPageIndex(), AnyResolution, nullptr)
                                 ->MakeText(AnyResolution))
                : CWords();
}

/// Null for a page whose text stays.
CRegionPtr FindCover(Export::IPaintedOverRegionsCallback* covers, int32_t place) {
    const auto regions = covers != nullptr ? covers->GetRegions(place) : VObj::CArray<CRegionPtr>();
    if (regions.empty() || covers->KeepsText(place)) {
        return nullptr;
    }
    CRegionPtr all = CreateRegion();
    std::ranges::for_each(regions, [&](const CRegionPtr& region) { all->Unite(*region); });
    return all;
}

}  // namespace

CErasedNames::CErasedNames(const CBatchPagesArray& shownPages, VObj::CUnicodeStringView text,
                           Export::IPaintedOverRegionsCallback* covers, EUnknown unknown) {
    const CWords named = FindWords(text);
    if (shownPages.empty() || named.empty()) {
        return;
    }
    // Of the words that a page has had, those that went may be named.
    const auto add = [&](CWords words, CBatchPage& page, const CRegionPtr& cover) {
        if (words.empty() && unknown == EUnknown::AnyWord) {
            names = named;
            return;
        }
        std::erase_if(words, [&](const VObj::CUnicodeString& word) { return !HasForm(named, word); });
        if (!words.empty()) {
            const CWords left = FindReadableWords(page, cover);
            std::erase_if(words, [&](const VObj::CUnicodeString& word) { return left.contains(word); });
            std::ranges::copy_if(named, std::inserter(names, names.end()),
                                 [&](const VObj::CUnicodeString& word) { return HasForm(words, word); });
        }
    };
    for (const auto& page : dynamic_cast<CBatch&>(shownPages.front()->GetDocument()).Pages().GetPages()) {
        const CBatchPageImageModifications& history = page->GetAttributes().picture.history;
        if (FindErasedPlaces(history)->IsEmpty()) {
            continue;
        }
        CWords words;
        if (page->HasAuxData()) {
            VObj::WarnAndContinue([&] { words = FindWordsOfFile(*page); });
        }
        if (!words.empty() || IsBlackedOut(history)) {
            VObj::WarnAndContinue([&] { add(std::move(words), *page, nullptr); });
        }
    }
    VObj::CArray<CRegionPtr> coverOfPage;
    for (const auto& page : shownPages) {
        coverOfPage.push_back(FindCover(covers, static_cast<int32_t>(coverOfPage.size())));
        if (const CRegionPtr& cover = coverOfPage.back()) {
            VObj::WarnAndContinue([&] { add(FindReadableWords(*page, nullptr), *page, cover); });
        }
    }
    for (std::size_t i = 0; i < shownPages.size() && !names.empty(); ++i) {
        VObj::WarnAndContinue([&] {
            for (const VObj::CUnicodeString& word : FindReadableWords(*shownPages[i], coverOfPage[i])) {
                names.erase(word);
            }
        });
    }
}

bool CErasedNames::AreIn(VObj::CUnicodeStringView text) const {
    return std::ranges::any_of(FindWords(text), [this](const auto& word) { return names.contains(word); });
}

}  // namespace Kavari
