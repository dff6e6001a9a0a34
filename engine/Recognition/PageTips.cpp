#include "Recognition/PageTips.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Scripts.h"
#include "Recognition/Texts/WordColors.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <TextLayout/Letters.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <span>

namespace Recognition {

namespace {

using DocumentProcessing::ETip;
using TextLayout::CRecognizedText;

std::ptrdiff_t CountLetters(const CRecognizedText& text) {
    return std::ranges::count_if(text.text, [](char16_t unit) { return unit > u' '; });
}

/// Of all letters, how many have another reading that is nearly as likely.
double GetDoubtfulShare(std::span<const CRecognizedText* const> texts) {
    std::ptrdiff_t letters = 0;
    std::ptrdiff_t doubtful = 0;
    for (const CRecognizedText* const text : texts) {
        letters += CountLetters(*text);
        doubtful += std::ranges::count(text->chars, true, &TextLayout::CRecognizedChar::isDoubtful);
    }
    return static_cast<double>(doubtful) / static_cast<double>(std::max<std::ptrdiff_t>(letters, 1));
}

/// Pages with fewer are read well, whatever their pictures look like.
constexpr double ManyDoubts = 0.05;

/// Letters of another script become any signs and capitals.
constexpr double GarbledDoubts = 0.2;

/// Figures, too.
bool IsSign(char16_t unit) {
    return unit < u'A' || (unit > u'Z' && unit < u'a') || (unit > u'z' && unit < u'\u00C0') ||
           (unit >= u'\u2000' && unit < u'\u2C00');
}

/// Whether it is a letter of a script with capitals: Latin, Greek, Cyrillic, Armenian. The dictionaries of others have
/// next to no words.
bool HasCase(char16_t unit) {
    return unit < u'\u0590' && !IsSign(unit);
}

VObj::CUnicodeStringView WithoutMarks(VObj::CUnicodeStringView word) {
    constexpr VObj::CUnicodeStringView marks = u".,;:!?\"'()\u00AB\u00BB\u2018\u2019\u201C\u201D\u201E";
    const std::size_t begin = word.find_first_not_of(marks);
    return begin == word.npos ? word.substr(0, 0) : word.substr(begin, word.find_last_not_of(marks) + 1 - begin);
}

/// Names and abbreviations are in no dictionary, whatever the language.
bool MayBeName(VObj::CUnicodeStringView word) {
    const auto small = static_cast<std::size_t>(std::ranges::count_if(word.substr(1), TextLayout::IsSmallLetter));
    return small == 0 || (small == word.size() - 1 && !TextLayout::IsSmallLetter(word[0]));
}

/// Whether the dictionaries have few of the words. Short ones tell nothing, as most languages have them all.
bool IsOtherLanguage(const CReadTexts& texts, double doubtfulShare) {
    constexpr std::size_t longWord = 4;
    constexpr int32_t fewestWords = 15;
    const bool isGarbled = doubtfulShare >= GarbledDoubts;
    int32_t words = 0;
    int32_t wordsWithSigns = 0;
    int32_t wordsThatTell = 0;
    std::size_t letters = 0;
    std::size_t knownLetters = 0;
    for (const CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedWord& each : text->words) {
            const VObj::CUnicodeStringView all(text->text);
            const VObj::CUnicodeStringView word = WithoutMarks(
                all.substr(static_cast<std::size_t>(each.begin), static_cast<std::size_t>(each.end - each.begin)));
            if (word.size() < longWord) {
                continue;
            }
            const bool hasSigns = std::ranges::any_of(word, IsSign);
            ++words;
            wordsWithSigns += hasSigns ? 1 : 0;
            if (isGarbled ? std::ranges::any_of(word, HasCase) : !hasSigns && !MayBeName(word)) {
                ++wordsThatTell;
                letters += word.size();
                knownLetters += std::ranges::binary_search(text->knownWords, each.begin) ? word.size() : 0;
            }
        }
    }
    // Programs and tables have signs in four words of ten, other texts in three at most.
    if (wordsThatTell < fewestWords || (!isGarbled && wordsWithSigns * 3 > words)) {
        return false;
    }
    // In its own language a page has nine tenths. German, French and Spanish have up to half with English words, where
    // English has six tenths with German ones and yet is read well. The worst scans go down to half, too, but there
    // most letters are doubtful.
    constexpr double leastKnown = 0.55;
    return static_cast<double>(knownLetters) / static_cast<double>(letters) + doubtfulShare / 3 < leastKnown;
}

/// Whether the letters look like those of a script that none of the languages has. Its words tell that only where it
/// has capitals, too: what is made of others may happen to be in a dictionary, or stand among English words.
bool IsOtherScript(CPage& page, const Recognizer::CRecognizerParams& params) {
    const int32_t script = page.GetLikelyScript();
    const VObj::CArray<int32_t> own =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices")
            ->GetTextGraphicsTypes(params);
    const auto isAlike = [script](int32_t other) {
        return other == script || (HasSquareLetters(script) && HasSquareLetters(other));
    };
    return script >= 0 && !HasLettersApart(script) && std::ranges::none_of(own, isAlike);
}

/// Whether words are hardly darker or lighter than their ground.
bool IsFaint(const Image::IImage& picture, const CReadTexts& texts) {
    CRecognizedText longest = **std::ranges::max_element(texts, {}, &CRecognizedText::GetLength);
    MeasureColors(picture, false, false, longest);
    const auto faint = std::ranges::count_if(longest.words, [](const TextLayout::CRecognizedWord& word) {
        return word.look.colors == TextLayout::CWordColors();
    });
    return faint * 2 > std::ssize(longest.words);
}

/// Whether the paper's grain has become black. Dots that lead to page numbers are fewer.
bool IsFullOfSpecks(const Image::CPixels& blackAndWhite) {
    constexpr int32_t speck = 3;
    const VObj::CArray<VObj::CRect> shapes = FindShapes(CPixView(blackAndWhite));
    const auto specks = std::ranges::count_if(
        shapes, [](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) <= speck; });
    return specks > 5 * (std::ssize(shapes) - specks);
}

/// How many letters are doubtful and too small to be read.
std::ptrdiff_t CountTinyLetters(CPage& page, const CReadTexts& texts) {
    constexpr int32_t readable = 5;  // pixels of the picture
    const CStraightPage prepared = page.GetPrepared();
    const int32_t parts = page.GetClean().scale.parts;
    std::ptrdiff_t count = 0;
    for (const CRecognizedText* const text : texts) {
        if (GetDoubtfulShare({&text, 1}) < ManyDoubts) {
            continue;
        }
        VObj::CRect place;
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            place = place.IsEmpty() ? line.rect : Joined(place, line.rect);
        }
        const CPix part = Cut(prepared.pix.binary.get(), prepared.placement.FromPicture(place));
        const VObj::CArray<VObj::CRect> shapes = part ? FindShapes(part.get()) : VObj::CArray<VObj::CRect>();
        const int32_t usual = MeasureUsualLetters(shapes, 2);
        // The pieces of broken letters have all sizes.
        const bool areWhole = MeasureLetters(shapes) * 2 < usual * 3;
        count += areWhole && usual < readable * parts ? CountLetters(*text) : 0;
    }
    return count;
}

/// What in the picture makes letters doubtful; nothing when it looks fine.
VObj::COptional<ETip> FindPictureFault(CPage& page, const CReadTexts& texts) {
    const ImageDocument::IImageDocument& document = page.GetDocument();
    if (document.GetColorType() == Image::EColorType::BlackAndWhite) {
        if (!page.GetClean().isInverted && IsFullOfSpecks(document.GetImage()->GetPixels())) {
            return ETip::TooDark;
        }
    } else if (IsFaint(*document.GetImage(), texts)) {
        const VObj::CPtr<Image::IImage> gray = document.GetImage(Image::EColorType::Gray);
        return MeasurePaper(CPixView(gray->GetPixels())) < 128 ? ETip::TooDark : ETip::TooLight;
    }
    std::ptrdiff_t letters = 0;
    for (const CRecognizedText* const text : texts) {
        letters += CountLetters(*text);
    }
    if (const std::ptrdiff_t tiny = CountTinyLetters(page, texts); tiny * 10 > letters) {
        // Photos have no resolution that somebody could choose.
        const bool isForAll = tiny * 2 > letters && document.GetContentForm() != ImageDocument::EContentForm::Photo;
        return isForAll ? ETip::ResolutionTooLow : ETip::ResolutionLowForTinyText;
    }
    return page.GetClean().isInverted ? VObj::COptional<ETip>(ETip::ImageInverted) : std::nullopt;
}

}  // namespace

void GiveTips(CPage& page, DocumentProcessing::ITextBlock& block, const CReadTexts& texts, CReport& report) {
    constexpr double fewestDoubts = 0.005;  // a page with less is read well, even in a wrong language
    const double doubtfulShare = GetDoubtfulShare(texts);
    if (doubtfulShare < fewestDoubts) {
        return;
    }
    const Recognizer::CRecognizerParams& params = block.recognizerParams;
    const VObj::COptional<ETip> fault =
        doubtfulShare >= ManyDoubts ? FindPictureFault(page, texts) : VObj::COptional<ETip>();
    if (IsOtherLanguage(texts, doubtfulShare) || (doubtfulShare >= GarbledDoubts && IsOtherScript(page, params))) {
        const bool isDetected =
            params.languages.size() > 1 && params.flags.Has(Recognizer::TRecognizerFlag::DetectLanguage);
        report.Tip(isDetected ? ETip::LanguageUncertain : ETip::WrongLanguage);
    }
    if (fault) {
        report.Tip(*fault, &block, VObj::UnicodeStr(page.GetDocument().GetResolution()));
    }
}

}  // namespace Recognition
