#include "Recognition/Texts/AlikeLetters.h"

#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/LetterPictures.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <bit>
#include <span>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;
using TextLayout::CRecognizedWord;

/// All but Latin, Greek and Cyrillic: their letters touch, run to the left or are too many to be compared.
constexpr bool IsOtherScript(char16_t letter) {
    return letter >= u'\u0530' && (letter < u'\u1E00' || letter >= u'\u2E80');
}

/// Points, quotation marks and the like are so small that their pictures tell little.
constexpr bool IsSmallMark(char16_t letter) {
    constexpr VObj::CUnicodeStringView large = u"$&%@#\u00A3\u20AC\u00A7";
    return TextLayout::IsMark(letter) && large.find(letter) == large.npos;
}

/// What else the recogniser finds possible.
auto GetOthers(auto& text, std::size_t letter) {
    return std::ranges::equal_range(text.readings.ofChars, static_cast<int32_t>(letter), {},
                                    &TextLayout::CReading::position);
}

bool IsInDoubt(const CRecognizedText& text, std::size_t letter) {
    constexpr uint8_t sure = 98;
    constexpr uint8_t leastDoubt = 10;
    return text.chars[letter].confidence < sure ||
           std::ranges::any_of(GetOthers(text, letter),
                               [](const TextLayout::CReading& other) { return other.quality >= leastDoubt; });
}

/// Where the letters of a word stand; nothing when none of them tells.
VObj::COptional<int32_t> FindBase(const CRecognizedText& text, const CRecognizedWord& word) {
    constexpr VObj::CUnicodeStringView descending = u"gjpqyQJ";
    VObj::CArray<int32_t> bottoms;
    for (auto i = static_cast<std::size_t>(word.begin); i < static_cast<std::size_t>(word.end); ++i) {
        const char16_t letter = text.text[i];
        if (!TextLayout::IsMark(letter) && descending.find(letter) == descending.npos &&
            !text.chars[i].rect.IsEmpty()) {
            bottoms.push_back(text.chars[i].rect.bottom);
        }
    }
    return bottoms.empty() ? VObj::COptional<int32_t>() : TextLayout::MedianOf(std::move(bottoms));
}

/// Whether the letter before or behind was found at the same place: then one of them is wrong.
bool IsCovered(const CRecognizedText& text, std::size_t letter) {
    const VObj::CRect& rect = text.chars[letter].rect;
    const auto covers = [&](const VObj::CRect& other) {
        return (std::min(other.right, rect.right) - std::max(other.left, rect.left)) * 2 >
               std::min(Width(other), Width(rect));
    };
    return (letter > 0 && covers(text.chars[letter - 1].rect)) ||
           (letter + 1 < text.chars.size() && covers(text.chars[letter + 1].rect));
}

/// What stands at a place of a word, as other letters of the page tell.
struct CPlace {
    VObj::CRect rect;
    /// All letters that look like that.
    VObj::CUnicodeString letters;
    /// The one that nearly all of those are; 0 if there is none.
    char16_t agreed = 0;
};
using CPlaces = VObj::CArray<CPlace>;

/// The sure letters of a page.
class CKnownLetters {
public:
    explicit CKnownLetters(PIX* pageInk) : ink(pageInk) {}

    void Add(const CRecognizedText& text);
    /// A picture that one letter has, while several have another one, may show a part of it, or two letters.
    void DropRare();
    /// Puts a word together from them. Nothing when that can't be done.
    CPlaces Read(const VObj::CRect& word, int32_t base) const;

private:
    /// What a word's ink holds from a column on.
    struct CWindow {
        int32_t x = 0;
        VObj::CArray<CPixelBits> all;
        /// What no letter before has covered.
        VObj::CArray<CPixelBits> open;
    };
    struct CFit {
        const CLetterPicture* picture = nullptr;
        int32_t x = 0;
        int32_t y = 0;
        /// How many pixels it explains.
        int32_t quality = 0;
    };

    PIX* const ink;
    VObj::CArray<CLetterPicture> pictures;

    static VObj::COptional<int32_t> Fit(const CLetterPicture& picture, const CWindow& window, int32_t y);
    VObj::CArray<CFit> FindFits(PIX* word, PIX* rest, int32_t base, int32_t begin, int32_t overlap) const;
    CPlace MakePlace(const CFit& fit) const;
    bool ReadRest(PIX* word, PIX* rest, int32_t base, int32_t& steps, CPlaces& places) const;
};

void CKnownLetters::Add(const CRecognizedText& text) {
    for (const CRecognizedWord& word : text.words) {
        if (IsOtherScript(text.text[static_cast<std::size_t>(word.begin)])) {
            continue;
        }
        const VObj::COptional<int32_t> base = FindBase(text, word);
        for (auto i = static_cast<std::size_t>(word.begin); base && i < static_cast<std::size_t>(word.end); ++i) {
            const VObj::CRect& rect = text.chars[i].rect;
            VObj::COptional<CLetterPicture> picture =
                IsInDoubt(text, i) || IsCovered(text, i) ? std::nullopt : TakePicture(ink, rect);
            if (!picture) {
                continue;
            }
            picture->letter = text.text[i];
            picture->top = rect.top - *base;
            const auto known = std::ranges::find_if(pictures, [&](const CLetterPicture& other) {
                return other.letter == picture->letter && AreAlike(other, *picture);
            });
            if (known != pictures.end()) {
                ++known->count;
            } else {
                pictures.push_back(std::move(*picture));
            }
        }
    }
}

void CKnownLetters::DropRare() {
    constexpr int32_t several = 3;
    VObj::CUnicodeString frequent;
    for (const CLetterPicture& picture : pictures) {
        if (picture.count >= several) {
            frequent += picture.letter;
        }
    }
    std::erase_if(pictures, [&](const CLetterPicture& picture) {
        return picture.count == 1 && frequent.find(picture.letter) != frequent.npos;
    });
}

/// How many pixels a letter explains where it may have been printed. Only above its end another one may begin.
VObj::COptional<int32_t> CKnownLetters::Fit(const CLetterPicture& picture, const CWindow& window, int32_t y) {
    const auto height = static_cast<int32_t>(window.all.size());
    CSpots missing;
    for (int32_t row = 0; row < picture.GetHeight(); ++row) {
        const int32_t line = y + row;
        const CPixelBits found = line >= 0 && line < height ? window.all[static_cast<std::size_t>(line)] : 0;
        missing.Add(picture.rows[static_cast<std::size_t>(row)] >> 1 & ~found);
        if (missing.Get() != 0) {
            return std::nullopt;
        }
    }
    const CPixelBits own = FirstPixels(picture.width + 1 - picture.width / 4);
    CSpots left;
    int32_t explained = 0;
    for (int32_t line = 0; line < height; ++line) {
        const CPixelBits pixels = picture.GetRow(line - y) >> 1;
        const CPixelBits open = window.open[static_cast<std::size_t>(line)];
        left.Add(open & ~pixels & own);
        if (left.Get() != 0) {
            return std::nullopt;
        }
        explained += std::popcount(open & pixels) - std::popcount((open ^ pixels) & own);
    }
    return explained;
}

/// The best first.
VObj::CArray<CKnownLetters::CFit> CKnownLetters::FindFits(PIX* word, PIX* rest, int32_t base, int32_t begin,
                                                          int32_t overlap) const {
    VObj::CArray<CWindow> windows;
    for (int32_t x = begin - overlap; x <= begin + 1; ++x) {
        CWindow& window = windows.emplace_back();
        window.x = x;
        for (int32_t y = 0; y < static_cast<int32_t>(pixGetHeight(word)); ++y) {
            window.all.push_back(GetPixelBits(word, x - 1, y));
            window.open.push_back(GetPixelBits(rest, x - 1, y));
        }
    }
    VObj::CArray<CFit> fits;
    for (const CLetterPicture& picture : pictures) {
        CFit best;
        for (const CWindow& window : windows) {
            for (int32_t y = base + picture.top - 1; y <= base + picture.top + 1; ++y) {
                const VObj::COptional<int32_t> quality = Fit(picture, window, y);
                if (quality && (best.picture == nullptr || *quality > best.quality)) {
                    best = {&picture, window.x, y, *quality};
                }
            }
        }
        if (best.picture != nullptr) {
            fits.push_back(best);
        }
    }
    std::ranges::stable_sort(fits, std::ranges::greater(), &CFit::quality);
    return fits;
}

CPlace CKnownLetters::MakePlace(const CFit& fit) const {
    CPlace place{{fit.x, fit.y, fit.x + fit.picture->width, fit.y + fit.picture->GetHeight()}, {}, 0};
    VObj::CMap<char16_t, int32_t> counts;
    int32_t all = 0;
    for (const CLetterPicture& other : pictures) {
        if (AreAlike(other, *fit.picture)) {
            counts[other.letter] += other.count;
            all += other.count;
        }
    }
    for (const auto& [letter, count] : counts) {
        place.letters += letter;
        if (count * 4 >= all * 3) {
            place.agreed = letter;
        }
    }
    return place;
}

bool CKnownLetters::ReadRest(PIX* word, PIX* rest, int32_t base, int32_t& steps, CPlaces& places) const {
    constexpr int32_t mostOverlap = 5;
    const int32_t begin = FindFirstSpot(rest);
    if (begin < 0 || --steps < 0) {
        return begin < 0;
    }
    VObj::CUnicodeString tried;
    for (const CFit& fit : FindFits(word, rest, base, begin, places.empty() ? 1 : mostOverlap)) {
        if (tried.find(fit.picture->letter) != tried.npos) {
            continue;
        }
        places.push_back(MakePlace(fit));
        tried += places.back().letters;
        const CPix next = Checked(pixCopy(nullptr, rest));
        TakeOut(*fit.picture, fit.x, fit.y, next.get());
        const int32_t end = FindFirstSpot(next.get());
        if ((end < 0 || end > begin) && ReadRest(word, next.get(), base, steps, places)) {
            return true;
        }
        places.pop_back();
    }
    return false;
}

CPlaces CKnownLetters::Read(const VObj::CRect& word, int32_t base) const {
    const CPix all = Cut(ink, word);
    CPlaces places;
    if (all == nullptr) {
        return places;
    }
    const int32_t left = std::max(word.left, 0);
    const int32_t top = std::max(word.top, 0);
    int32_t steps = 40;
    const CPix rest = Checked(pixCopy(nullptr, all.get()));
    if (!ReadRest(all.get(), rest.get(), base - top, steps, places)) {
        places.clear();
    }
    for (CPlace& place : places) {
        place.rect = Moved(place.rect, left, top);
    }
    return places;
}

/// Many fonts have one form for some letters: then only a number tells that it has no letters, nor gets any. And a
/// small letter looks like the capital of a smaller font.
bool MayReplace(char16_t read, char16_t other, VObj::CUnicodeStringView word) {
    constexpr VObj::CUnicodeStringView twins[] = {u"1Il|\u0131", u"0Oo"};
    const bool areTwins = std::ranges::any_of(twins, [&](VObj::CUnicodeStringView each) {
        return each.find(read) != each.npos && each.find(other) != each.npos;
    });
    const auto isOfNumber = [&](char16_t letter) {
        return letter == read || TextLayout::IsMark(letter) || TextLayout::IsDigit(letter);
    };
    const bool isNumber = word.size() > 1 && std::ranges::all_of(word, isOfNumber);
    const bool fits =
        TextLayout::IsDigit(other) ? isNumber || !areTwins : !areTwins && !(isNumber && TextLayout::IsDigit(read));
    constexpr char16_t caseBit = 0x20;
    return fits && !IsSmallMark(read) && !IsSmallMark(other) && (read ^ other) != caseBit;
}

/// Where each letter has its place, those are replaced that the recogniser itself finds possible.
void ReplaceLetters(const CPlaces& places, const CRecognizedWord& word, CRecognizedText& text) {
    const auto begin = static_cast<std::size_t>(word.begin);
    const VObj::CUnicodeString old = text.text.substr(begin, places.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
        const CPlace& place = places[i];
        const bool looksRight = place.letters.find(old[i]) != place.letters.npos;
        if (place.agreed == 0 || place.agreed == old[i] || (looksRight && !IsInDoubt(text, begin + i)) ||
            !MayReplace(old[i], place.agreed, old)) {
            continue;
        }
        const auto others = GetOthers(text, begin + i);
        const auto other =
            std::ranges::find(others, VObj::CUnicodeStringView(&place.agreed, 1), &TextLayout::CReading::text);
        if (other != others.end()) {
            other->text = text.text[begin + i];
            text.text[begin + i] = place.agreed;
        }
    }
}

/// Whether each letter has room of its own. In a "1" one may see an "I", too.
bool StandApart(const CPlaces& places) {
    return std::ranges::adjacent_find(places, [](const CPlace& place, const CPlace& next) {
               return (place.rect.right - next.rect.left) * 2 > std::min(Width(place.rect), Width(next.rect));
           }) == places.end();
}

/// A number or a code with the letter that was lost, or without the one that was invented: all sure ones stay. Words
/// need no such help, as the recogniser knows how they are written. Empty where nothing can be restored.
VObj::CUnicodeString RestoreCode(const CPlaces& places, const CRecognizedWord& word, const CRecognizedText& text) {
    const auto begin = static_cast<std::size_t>(word.begin);
    const auto end = static_cast<std::size_t>(word.end);
    const auto mayGo = [&](std::size_t letter) { return !IsSmallMark(text.text[letter]) && IsInDoubt(text, letter); };
    VObj::CUnicodeString code;
    std::size_t next = begin;
    for (const CPlace& place : places) {
        const auto stands = [&](std::size_t letter) {
            return place.letters.find(text.text[letter]) != place.letters.npos;
        };
        std::size_t same = next;
        while (same < end && !stands(same) && mayGo(same)) {
            ++same;
        }
        const bool isKnown = same < end && stands(same);
        if (!isKnown && (place.agreed == 0 || IsSmallMark(place.agreed))) {
            return {};
        }
        code += isKnown ? text.text[same] : place.agreed;
        next = isKnown ? same + 1 : next;
    }
    for (; next < end; ++next) {
        if (!mayGo(next)) {
            return {};
        }
    }
    const bool isCode =
        std::ranges::any_of(code, TextLayout::IsDigit) && std::ranges::none_of(code, TextLayout::IsSmallLetter);
    return isCode ? code : VObj::CUnicodeString();
}

/// Gives a word other letters, each at its place.
void Replace(std::size_t index, VObj::CUnicodeStringView letters, const CPlaces& places, CRecognizedText& text) {
    const CRecognizedWord word = text.words[index];
    const int32_t more = static_cast<int32_t>(letters.size()) - (word.end - word.begin);
    text.text.replace(static_cast<std::size_t>(word.begin), static_cast<std::size_t>(word.end - word.begin), letters);
    VObj::CArray<TextLayout::CRecognizedChar> chars;
    std::ranges::transform(places, std::back_inserter(chars), [](const CPlace& place) {
        return TextLayout::CRecognizedChar{place.rect, SeenConfidence, false};
    });
    const auto next = text.chars.erase(text.chars.begin() + word.begin, text.chars.begin() + word.end);
    text.chars.insert(next, chars.begin(), chars.end());
    std::erase_if(text.readings.ofChars, [&](const TextLayout::CReading& reading) {
        return reading.position >= word.begin && reading.position < word.end;
    });
    const auto move = [&](int32_t& position) { position += position >= word.end ? more : 0; };
    for (CRecognizedWord& each : text.words) {
        move(each.begin);
        move(each.end);
    }
    for (TextLayout::CRecognizedLine& line : text.lines) {
        move(line.begin);
        move(line.end);
    }
    std::ranges::for_each(text.knownWords, move);
    std::ranges::for_each(text.readings.ofChars, move, &TextLayout::CReading::position);
    std::ranges::for_each(text.readings.ofWords, move, &TextLayout::CReading::position);
}

void Correct(CRecognizedText& text, const CKnownLetters& known) {
    for (std::size_t i = 0; i < text.words.size(); ++i) {
        const CRecognizedWord& word = text.words[i];
        const auto letters = std::span(text.text).subspan(static_cast<std::size_t>(word.begin),
                                                          static_cast<std::size_t>(word.end - word.begin));
        if (std::ranges::any_of(letters, TextLayout::IsSmallLetter)) {
            continue;  // the recogniser knows how words are written, better than small or faint pictures tell
        }
        const VObj::COptional<int32_t> base = FindBase(text, word);
        bool isInDoubt = false;
        VObj::CRect rect = text.chars[static_cast<std::size_t>(word.begin)].rect;
        for (auto letter = static_cast<std::size_t>(word.begin); letter < static_cast<std::size_t>(word.end);
             ++letter) {
            isInDoubt |= IsInDoubt(text, letter);
            rect = Joined(rect, text.chars[letter].rect);
        }
        const CPlaces places = base && isInDoubt ? known.Read(rect, *base) : CPlaces();
        if (std::ssize(places) == word.end - word.begin) {
            ReplaceLetters(places, word, text);
        } else if (std::abs(std::ssize(places) - (word.end - word.begin)) == 1 && StandApart(places)) {
            if (const VObj::CUnicodeString code = RestoreCode(places, word, text); !code.empty()) {
                Replace(i, code, places, text);
            }
        }
    }
}

}  // namespace

void CompareLetters(const VObj::CArray<CRecognizedText*>& texts, PIX* ink) {
    CKnownLetters known(ink);
    for (const CRecognizedText* const text : texts) {
        known.Add(*text);
    }
    known.DropRare();
    for (CRecognizedText* const text : texts) {
        Correct(*text, known);
    }
}

}  // namespace Recognition
