/*
 * Turns the letters of a PDF page, whose places are fractions of the page, into lines of text in
 * reading order with their fonts. The constructor scales the places to pixels of the picture;
 * words are ranges of indices into that list of letters. MakeText divides words into lines by
 * their middles, and AddLine orders a line, decides on blanks and notes one font index per UTF-16
 * unit, -1 where no letter of the file stands. StoreText looks up the fonts of lines and
 * paragraphs by these indices, so text and indices must stay equally long.
 */
#include "Brisca/PdfTextLayer.h"

#include "Drawings/PicturesInLines.h"
#include "FontSupport/FontFaces.h"
#include "FontSupport/FontNames.h"

#include <algorithm>
#include <map>
#include <span>

namespace Brisca {

namespace {

using AuxInfo::CPdfBlockText;
using AuxInfo::CPdfLetter;
using TextLayout::CParagraph;

// The ends of the ranges are not part of them. Arabic-Indic digits, such as U+0661, are in here
// and in IsLeftToRight: Order asks this one first when it weighs the direction of a line, but the
// other one first when it turns letters, so that such numbers still run to the right.
bool IsRightToLeft(char32_t code) {
    return (code >= 0x590 && code < 0x900) || (code >= 0xFB1D && code < 0xFF00) || (code >= 0x10800 && code < 0x11000);
}

/// Letters and digits that run to the right, also inside a text that runs to the left.
bool IsLeftToRight(char32_t code) {
    return (code >= U'0' && code <= U'9') || (code >= U'A' && code <= U'Z') || (code >= U'a' && code <= U'z') ||
           (code >= 0xC0 && code < 0x590) || (code >= 0x660 && code < 0x66A) || (code >= 0x900 && code < 0x2000);
}

// 0xD7C0 is 0xD800 less the 0x40 that 0x10000 leaves after the shift. U+1F600 gives 0xD7C0 + 0x7D
// = 0xD83D and 0xDC00 + 0x200 = 0xDE00: two units for one letter, so AddLine counts units, not
// letters.
VObj::CUnicodeString ToUnits(char32_t code) {
    if (code < 0x10000) {
        return VObj::CUnicodeString(1, static_cast<char16_t>(code));
    }
    return {static_cast<char16_t>(0xD7C0 + (code >> 10)), static_cast<char16_t>(0xDC00 + (code & 0x3FF))};
}

int32_t HeightOf(const VObj::CRect& rect) {
    return rect.bottom - rect.top;
}

int32_t MiddleOf(const VObj::CRect& rect) {
    return (rect.top + rect.bottom) / 2;
}

/// A letter that is as high as several lines stands in the first of those that it begins. The number of a step or of a
/// bus does so, too, but with room behind it.
void PutInitialIntoLine(VObj::CArray<AuxInfo::CPdfWord>& words) {
    VObj::CArray<int32_t> heights;
    std::ranges::transform(words, std::back_inserter(heights), [](const auto& word) { return HeightOf(word.rect); });
    // The middle one of the heights, which a few high letters hardly move, as they would a mean.
    // It needs at least one word, so the caller leaves out an empty list.
    std::ranges::nth_element(heights, heights.begin() + std::ssize(heights) / 2);
    const int32_t usual = heights[heights.size() / 2];
    for (AuxInfo::CPdfWord& initial : words) {
        if (initial.end - initial.begin > 2 || HeightOf(initial.rect) < 2 * usual) {
            continue;
        }
        int32_t first = INT32_MAX;
        int32_t last = INT32_MIN;
        int32_t left = INT32_MAX;
        for (const AuxInfo::CPdfWord& word : words) {
            const int32_t middle = MiddleOf(word.rect);
            if (HeightOf(word.rect) < 2 * usual && word.rect.left >= initial.rect.left && middle > initial.rect.top &&
                middle < initial.rect.bottom) {
                first = std::min(first, middle);
                last = std::max(last, middle);
                left = std::min(left, word.rect.left);
            }
        }
        // Only a letter beside two lines or more is moved. With a usual height of 20 and lines
        // whose middles are at 110 and 140, one that reached from 100 to 150 now reaches from 100
        // to 120. If no word was found, first is greater than last, and the difference, which
        // would overflow, isn't taken.
        if (first < last && last - first > usual / 2) {
            // Close to the text, the frame is stretched up to the nearest word, so that IsApart
            // doesn't take the room between them for a blank. An initial with half a usual height
            // or more behind it keeps its room.
            const bool isOfWord = 2 * (left - initial.rect.right) < usual;
            initial.rect = {initial.rect.left, first - usual / 2,
                            isOfWord ? std::max(initial.rect.right, left) : initial.rect.right, first + usual / 2};
        }
    }
}

/// That of its word, for a small mark that the file has right behind one, as in a measure: some stand so high that
/// another line would be as near.
int32_t FindMiddleOfLine(const AuxInfo::CPdfWord& mark, const VObj::CArray<AuxInfo::CPdfWord>& words) {
    const VObj::CRect& own = mark.rect;
    // The word before the mark is known by its end in the list of letters, as the words aren't
    // sorted by place yet.
    const auto word = std::ranges::find(words, mark.begin, &AuxInfo::CPdfWord::end);
    if (word == words.end()) {
        return MiddleOf(own);
    }
    const VObj::CRect& rect = word->rect;
    const int32_t height = HeightOf(rect);
    const int32_t common = std::min(rect.bottom, own.bottom) - std::max(rect.top, own.top);
    // The mark must be lower than nine tenths of the word, nearer than a fifth of the word's
    // height, and beside it at least in part: behind a word 30 high, one of 20 counts if it is
    // less than 6 away.
    const bool isRaised = HeightOf(own) * 10 < height * 9 && std::abs(own.left - rect.right) * 5 < height && common > 0;
    return MiddleOf(isRaised ? rect : own);
}

/// Letters reach from the highest to the lowest of their font, so those of two lines may overlap. Raised and lowered
/// ones stand less than half a letter away from the middle of their line.
VObj::CArray<VObj::CArray<AuxInfo::CPdfWord>> DivideIntoLines(VObj::CArray<AuxInfo::CPdfWord> words) {
    if (!words.empty()) {
        PutInitialIntoLine(words);
    }
    VObj::CArray<std::pair<int32_t, AuxInfo::CPdfWord>> byMiddle;
    for (const AuxInfo::CPdfWord& word : words) {
        byMiddle.emplace_back(FindMiddleOfLine(word, words), word);
    }
    std::ranges::stable_sort(byMiddle, {}, [](const auto& entry) { return entry.first; });
    VObj::CArray<VObj::CArray<AuxInfo::CPdfWord>> lines;
    VObj::CRect widest;
    for (const auto& [middle, word] : byMiddle) {
        // Measured from the widest word of the line and not from the last one, so that the line
        // doesn't slip down with each word that joins it. The limit is 0.45 of the greater height:
        // at 40, a word 18 lower still belongs to the line, one 19 lower begins the next.
        const int32_t distance = middle - MiddleOf(widest);
        if (lines.empty() || distance * 20 > 9 * std::max(HeightOf(widest), HeightOf(word.rect))) {
            lines.emplace_back();
            widest = {};
        }
        widest = word.rect.right - word.rect.left > widest.right - widest.left ? word.rect : widest;
        lines.back().push_back(word);
    }
    for (auto& line : lines) {
        std::ranges::stable_sort(line, {}, [](const AuxInfo::CPdfWord& word) { return word.rect.left; });
    }
    return lines;
}

/// Whether a picture stands on a line between two of its words, as that of a button does in a sentence, though it may
/// be higher than they are.
bool StandsBetweenWords(const CPageText& page, const CPageText::CPicture& picture) {
    constexpr float highest = 2;  // times its line
    bool isBehindWord = false;
    bool isBeforeWord = false;
    for (const CPageText::CLetter& letter : page.letters) {
        const float height = letter.bottom - letter.top;
        const bool isOnLine = picture.top < letter.bottom && picture.bottom > letter.bottom - height / 2 &&
                              picture.bottom < letter.bottom + height / 2 &&
                              picture.bottom - picture.top < highest * height;
        // A height is a fraction of the page's height and room to the side one of its width, so
        // the height is converted before the two are compared. The picture may overlap a letter by
        // a fifth of it and be up to half of it away.
        const auto blank = height * static_cast<float>(page.height / page.width);
        const auto isRoom = [=](float room) { return room > -blank / 5 && 2 * room < blank; };
        if (isOnLine && letter.left >= picture.left && letter.right <= picture.right) {
            return false;  // that is written on it
        }
        isBehindWord |= isOnLine && isRoom(picture.left - letter.right);
        isBeforeWord |= isOnLine && isRoom(letter.left - picture.right);
    }
    // Both sides may be found early, but the answer has to wait for the last letter, since any one
    // that lies on the picture rules it out.
    return isBehindWord && isBeforeWord;
}

}  // namespace

CPdfTextLayer::CPdfTextLayer(const CPageText& page, int32_t pictureResolution,
                             const Image::ICoordinatesConverter* converter)
    : resolution(pictureResolution),
      isReadable(page.isReadable),
      isHidden(page.isHidden),
      isStrange(page.isStrange),
      file{page.fonts, {}} {
    // The source size of the converter comes first, as its FromSource starts from there; without
    // it, the page's size in inches times the resolution has to do.
    const VObj::COptional<VObj::CSize> size = converter != nullptr ? converter->GetSourceSize() : std::nullopt;
    const double width = size ? size->width : page.width * resolution;
    const double height = size ? size->height : page.height * resolution;
    const auto placeOf = [&](const auto& item) {
        // One is added after the cut to whole pixels, so that right and bottom stand behind the
        // letter and even one without any width gets a pixel: 0.25 to 0.5 of 1000 pixels becomes
        // 250 to 501.
        const VObj::CRect place{static_cast<int32_t>(item.left * width), static_cast<int32_t>(item.top * height),
                                static_cast<int32_t>(item.right * width + 1),
                                static_cast<int32_t>(item.bottom * height + 1)};
        return converter != nullptr ? converter->FromSource(place) : place;
    };
    // The order of the page must be kept, because words refer to letters by their index and the
    // parts of a word follow each other in it.
    for (const CPageText::CLetter& letter : page.letters) {
        file.letters.push_back({letter.code, placeOf(letter), letter.font, letter.endsWord, letter.isBeforeBlank});
    }
    // A page without a list of pictures leaves file.pictures unset, which is something else than
    // an empty list. Only a raster picture can be marked as part of a line, and the letters are
    // searched only if it isn't small enough anyway.
    if (page.pictures) {
        file.pictures.emplace();
        constexpr double points = 72;
        std::ranges::transform(*page.pictures, std::back_inserter(*file.pictures), [&](const auto& picture) {
            // Measured in points, so that the answer doesn't depend on the resolution.
            const bool isSmall = Drawings::FitsIntoLine({0, 0, (picture.right - picture.left) * page.width * points,
                                                         (picture.bottom - picture.top) * page.height * points});
            return AuxInfo::CPdfPicture{placeOf(picture), picture.isRaster,
                                        picture.isRaster && (isSmall || StandsBetweenWords(page, picture))};
        });
    }
}

VObj::CArray<VObj::CRect> CPdfTextLayer::GetShownLetters() const {
    VObj::CArray<VObj::CRect> places;
    if (isReadable && !isHidden) {
        std::ranges::transform(file.letters, std::back_inserter(places), &CPdfLetter::place);
    }
    return places;
}

// Words that aren't in the region are dropped whole, before lines are made, so that they have no
// influence on how the others are divided. The MakeText without languages is used, which also
// reads text on its side. An unreadable page gives no words and so no lines.
VObj::CArray<VObj::CUnicodeString> CPdfTextLayer::GetLinesIn(const Image::IRegion& place) const {
    VObj::CArray<CWord> words;
    if (isReadable) {
        words = AuxInfo::DivideIntoWords(file, [&](std::size_t letter) { return file.letters[letter].place; });
        std::erase_if(words, [&](const CWord& word) { return !AuxInfo::IsIn(word, place); });
    }
    const TextLayout::CRecognizedText text = MakeText(std::move(words)).text;
    VObj::CArray<VObj::CUnicodeString> lines;
    std::ranges::transform(text.lines, std::back_inserter(lines), [&](const TextLayout::CRecognizedLine& line) {
        return text.text.substr(static_cast<std::size_t>(line.begin), static_cast<std::size_t>(line.end - line.begin));
    });
    return lines;
}

// Changes all fonts of the same family, not just the given one. The family is taken before the
// loop, since the loop replaces the name that it comes from. Text made earlier refers to fonts by
// index, so StoreText gives it the new name, too; size, boldness and slant stay as they were.
void CPdfTextLayer::SetFace(std::size_t font, TextLayout::EFace face) {
    const VObj::CUnicodeString family = Fonts::GetFamilyName(file.fonts[font].name);
    for (AuxInfo::CPdfFont& each : file.fonts) {
        if (Fonts::GetFamilyName(each.name) == family) {
            each.name = Fonts::GetUsualFont(face);
        }
    }
}

CPdfBlockText CPdfTextLayer::MakeText(VObj::CArray<CWord> words,
                                      const VObj::CArray<Kavari::CRecognitionLanguage>& languages) const {
    CPdfBlockText block;
    for (const CLine& line : DivideIntoLines(std::move(words))) {
        AddLine(line, languages, block);
    }
    return block;
}

// Turns words that stand on their side, then divides all as usual. A word counts as such if its
// last letter is more than eight times as far from the first one in height as to the side, so a
// single letter is not turned. Only the rects of words change: the letters keep their places on
// the page, which AddLine passes on.
CPdfBlockText CPdfTextLayer::MakeText(VObj::CArray<CWord> words) const {
    constexpr int32_t beyond = 1'000'000;  // all that runs to the side
    int64_t middles = 0;
    for (const CWord& word : words) {
        // Summed up before the next loop changes the rects. Comparing a word's sum times the count
        // with it tells the side of the mean without a division.
        middles += word.rect.left + word.rect.right;
    }
    for (CWord& word : words) {
        const auto& [left, top, right, bottom] = file.letters[word.begin].place;
        const VObj::CRect& last = file.letters[word.end - 1].place;
        const int32_t x = last.left + last.right - left - right;
        const int32_t y = last.top + last.bottom - top - bottom;
        if (std::abs(y) > 8 * std::abs(x)) {
            const VObj::CRect rect = word.rect;
            // Such text is moved far above or below the upright lines, by whether it stands left
            // or right of the mean, so that they don't mix. A word {100, 400, 120, 500} at the
            // left that runs upwards becomes {-500, -999900, -400, -999880}: its lower end is now
            // its left one.
            const int32_t away = (rect.left + rect.right) * std::ssize(words) < middles ? -beyond : beyond;
            word.rect = y < 0 ? VObj::CRect{-rect.bottom, away + rect.left, -rect.top, away + rect.right}
                              : VObj::CRect{rect.top, away - rect.right, rect.bottom, away - rect.left};
        }
    }
    return MakeText(std::move(words), {});
}

void CPdfTextLayer::AddLine(const CLine& line, const VObj::CArray<Kavari::CRecognitionLanguage>& languages,
                            CPdfBlockText& block) const {
    const VObj::CArray<std::size_t> order = Order(line);
    // Starts from the last word, because an initial stands in front of the text and its height
    // must not become that of the line. DivideIntoLines gives no empty lines, so there is a last
    // word.
    VObj::CRect rect = file.letters[line.back().begin].place;
    for (const CWord& word : line) {
        for (std::size_t letter = word.begin; letter < word.end; ++letter) {
            const VObj::CRect& place = file.letters[letter].place;
            // PutInitialIntoLine has cut the rect of the word but not the place of its letter, and
            // the difference tells an initial here. It makes the line wider, but not higher.
            const bool isInitial = HeightOf(place) >= 2 * HeightOf(word.rect);
            rect = {std::min(rect.left, place.left), isInitial ? rect.top : std::min(rect.top, place.top),
                    std::max(rect.right, place.right), isInitial ? rect.bottom : std::max(rect.bottom, place.bottom)};
        }
    }
    block.text.AddLine(rect);
    const CWord* last = nullptr;
    for (const std::size_t letter : order) {
        const VObj::CUnicodeString units = ToUnits(file.letters[letter].code);
        // Order gives only letters of this line, so a word is found for each of them.
        const CWord& word =
            *std::ranges::find_if(line, [&](const CWord& each) { return letter >= each.begin && letter < each.end; });
        if (&word != last) {
            // Punctuation comes as a word of its own where the direction changes.
            const bool isAfterBlank =
                last != nullptr && (IsApart(*last, word) || (last == &line.front() && IsMarkOfNote(*last, word)));
            // The first letter in reading order decides for the whole word: the first language
            // whose alphabet has it is taken, or the first of all if none has.
            const auto own = std::ranges::find_if(languages, [&](const Kavari::CRecognitionLanguage& language) {
                return language.alphabet.find(units) != VObj::CUnicodeString::npos;
            });
            block.text.AddWord(languages.empty() ? u"" : (own != languages.end() ? *own : languages[0]).name,
                               isAfterBlank);
            last = &word;
        }
        constexpr uint8_t certain = 100;
        block.text.AddChar(units, {file.letters[letter].place, certain, false});
        // Units that were added without a letter, such as the blank before a word, get -1; then
        // those of this letter get its font. For a in font 0, a blank and b in font 2, the list is
        // 0, -1, 2.
        block.fonts.resize(block.text.text.size() - units.size(), -1);
        block.fonts.resize(block.text.text.size(), file.letters[letter].font);
    }
}

/// The file has letters as one sees them, from left to right. A line that runs to the left is turned round, but for
/// what runs to the right in it.
VObj::CArray<std::size_t> CPdfTextLayer::Order(const CLine& line) const {
    VObj::CArray<std::size_t> order;
    int32_t balance = 0;
    for (const CWord& word : line) {
        for (std::size_t i = word.begin; i < word.end; ++i) {
            order.push_back(i);
            const char32_t code = file.letters[i].code;
            // The digits 0 to 9 have no say, as they occur in lines of both directions, nor have
            // signs. At a tie, as in a line of such digits alone, the line runs to the right.
            balance += IsRightToLeft(code) ? 1 : IsLeftToRight(code) && code > U'9' ? -1 : 0;
        }
    }
    const bool isToLeft = balance > 0;
    // A sign belongs to the number beside it.
    const auto isOfNumber = [&](std::size_t place) {
        const auto isDigit = [&](std::size_t other) {
            const char32_t code = other < order.size() ? file.letters[order[other]].code : U' ';
            return code >= U'0' && code <= U'9';
        };
        // Before the first letter the index wraps round to the greatest one, and behind the last
        // it is the size; isDigit takes both for a blank.
        return std::u32string_view(U"%#$£€°").find(file.letters[order[place]].code) != std::u32string_view::npos &&
               (isDigit(place + 1) || isDigit(place - 1));
    };
    enum class EWay { Neutral, AsTheLine, Against };
    VObj::CArray<std::pair<std::size_t, EWay>> letters;
    for (std::size_t i = 0; i < order.size(); ++i) {
        const char32_t code = file.letters[order[i]].code;
        const bool isToRight = IsLeftToRight(code) || (isToLeft && isOfNumber(i));
        letters.emplace_back(order[i], !isToRight && !IsRightToLeft(code) ? EWay::Neutral
                                       : isToRight == isToLeft            ? EWay::Against
                                                                          : EWay::AsTheLine);
    }
    if (isToLeft) {
        std::ranges::reverse(letters);
    }
    const auto isAgainst = [](const auto& letter) { return letter.second == EWay::Against; };
    // Each stretch from a letter against the line up to the last such one before a letter that
    // goes with the line is turned back, with the neutral ones inside it. Where CBA runs to the
    // left, 1.5CBA was reversed to ABC5.1 and now becomes ABC1.5. As end lies at least one behind
    // begin, the loop always moves on.
    for (auto begin = std::ranges::find_if(letters, isAgainst); begin != letters.end();) {
        auto end = begin;
        for (auto next = begin; next != letters.end() && next->second != EWay::AsTheLine; ++next) {
            end = isAgainst(*next) ? next + 1 : end;
        }
        std::reverse(begin, end);
        begin = std::find_if(end, letters.end(), isAgainst);
    }
    std::ranges::transform(letters, order.begin(), &std::pair<std::size_t, EWay>::first);
    return order;
}

/// Whether there is a blank between two words. Others change their font or their direction. On pages that lie on their
/// side the reader doesn't tell all blanks, but one sees them; behind raised figures it tells some that aren't there.
/// Behind a comma there may be hardly any room, unless it stands in a number.
bool CPdfTextLayer::IsApart(const CWord& one, const CWord& other) const {
    // In a line that runs to the left the words come from the right, so they are put in order
    // first. If they overlap, the gap is negative and there is no blank.
    const auto& [left, right] =
        std::minmax(one, other, [](const CWord& a, const CWord& b) { return a.rect.left < b.rect.left; });
    const int32_t gap = right.rect.left - left.rect.right;
    const int32_t height = std::max(HeightOf(left.rect), HeightOf(right.rect));
    const CPdfLetter& last = file.letters[left.end - 1];
    const bool isAfterStop =
        (last.code == U',' || last.code == U'.') && left.end - left.begin > 1 && file.letters[left.end - 2].code > U'9';
    // At a height of 24, a gap of 4 is a blank by itself. One of 3 needs the reader's word for it,
    // and one of 1 also a comma or full stop behind something other than a digit.
    return gap * 8 > height || (last.isBeforeBlank && gap * (isAfterStop ? 30 : 12) > height);
}

/// Whether a line begins with a raised number before its first word. Hardly any room is left between them, but for more
/// than there is inside a word.
bool CPdfTextLayer::IsMarkOfNote(const CWord& mark, const CWord& word) const {
    const int32_t height = HeightOf(word.rect);
    const auto isDigit = [](const CPdfLetter& letter) { return letter.code >= U'0' && letter.code <= U'9'; };
    const std::span letters = std::span(file.letters).subspan(mark.begin, mark.end - mark.begin);
    // Beside a word 40 high, the number must be lower than 36, have its middle above that of the
    // word and be at least 2 away, where IsApart alone would ask for 6.
    return std::ranges::all_of(letters, isDigit) && HeightOf(mark.rect) * 10 < height * 9 &&
           MiddleOf(mark.rect) < MiddleOf(word.rect) && (word.rect.left - mark.rect.right) * 40 > height;
}

void CPdfTextLayer::StoreText(const CPdfBlockText& text, const VObj::CGuid& id,
                              Synthesis::TParagraphExtraction extraction, TextLayout::ITextStorage& storage) const {
    TextLayout::CRecognizedText recognized = text.text;
    const std::set<int32_t> untrueSizes = FindUntrueSizes(text);
    for (const TextLayout::CRecognizedLine& line : recognized.lines) {
        // One entry for each line, in the same order as the lines.
        recognized.fonts.push_back(FindFont(text, line, untrueSizes));
    }
    storage.SetRecognizedText(id, std::move(recognized), extraction);
    // The paragraphs come from the stored text, so it has to be stored before they can get their
    // fonts. They are constant and shared, so each is replaced by a changed copy.
    const auto stored = VObj::As<TextLayout::IText>(storage.FindElement(id));
    TextLayout::CParagraphs paragraphs = stored->GetParagraphs();
    for (auto& paragraph : paragraphs) {
        paragraph = std::make_shared<const CParagraph>(WithFonts(*paragraph, text.fonts));
    }
    stored->SetHasFileFonts(true);
    stored->SetParagraphs(std::move(paragraphs));
}

/// Those whose letters don't look so: some fonts say that theirs are lower, and the frame of a bullet may be much
/// higher. All lines of a text are asked together, so that a size holds for all or none.
std::set<int32_t> CPdfTextLayer::FindUntrueSizes(const CPdfBlockText& block) const {
    struct CLetters {
        int32_t count = 0;
        int32_t heights = 0;
    };
    std::map<int32_t, CLetters> bySize;
    for (std::size_t i = 0; i < block.fonts.size(); ++i) {
        if (block.fonts[i] >= 0) {
            CLetters& own = bySize[file.fonts[static_cast<std::size_t>(block.fonts[i])].size];
            ++own.count;
            own.heights += HeightOf(block.text.chars[i].rect);
        }
    }
    std::set<int32_t> untrue;
    for (const auto& [size, letters] : bySize) {
        // Sizes are in twentieths of a point, 1440 to the inch: 240 at a resolution of 300 is 50
        // pixels. Such a size is believed if its letters are 40 to 100 pixels high on average. A
        // size is in the map only with at least one letter, so the count isn't zero.
        const double pixels = size * resolution / 1440.0;
        const int32_t height = letters.heights / letters.count;
        if (4 * pixels > 5 * height || height > 2 * pixels) {
            untrue.insert(size);
        }
    }
    return untrue;
}

/// The size is that of most letters.
TextLayout::CLineFont CPdfTextLayer::FindFont(const CPdfBlockText& block, const TextLayout::CRecognizedLine& line,
                                              const std::set<int32_t>& untrueSizes) const {
    std::map<int32_t, int32_t> bySize;
    int32_t letters = 0;
    int32_t bold = 0;
    int32_t italic = 0;
    for (int32_t i = line.begin; i < line.end; ++i) {
        const int32_t font = block.fonts[static_cast<std::size_t>(i)];
        if (font >= 0) {
            const AuxInfo::CPdfFont& look = file.fonts[static_cast<std::size_t>(font)];
            ++bySize[look.size];
            ++letters;
            bold += look.isBold ? 1 : 0;
            italic += look.isItalic ? 1 : 0;
        }
    }
    // At a tie the smallest size wins, because the map is sorted and the first greatest count is
    // taken. A line without any letter of the file has no entry at all and gets the size 0, as one
    // with an untrue size does.
    const auto most = std::ranges::max_element(bySize, {}, [](const auto& entry) { return entry.second; });
    const bool isTrue = most != bySize.end() && !untrueSizes.contains(most->first);
    // Bold or italic is told only if all letters agree: 0 of 10 gives false, 10 of 10 true, and 3
    // of 10 nothing.
    const auto areAlike = [=](int32_t count) {
        return count == 0 || count == letters ? VObj::COptional<bool>(count > 0) : std::nullopt;
    };
    return {isTrue ? most->first * resolution / 1440.0 : 0, areAlike(bold), areAlike(italic)};
}

CParagraph CPdfTextLayer::WithFonts(const CParagraph& paragraph, const VObj::CArray<int32_t>& fontOfUnit) const {
    CParagraph changed = paragraph;
    changed.params = {};
    const auto fontAt = [&](int32_t index) {
        // Units of the paragraph that don't come from the recognised text have no place in it and
        // so no font; for the others, the position is also the index into the fonts.
        const TextLayout::CRecognizedPlace place = paragraph.places.At(index);
        return place.text != nullptr ? fontOfUnit[static_cast<std::size_t>(place.position)] : -1;
    };
    for (int32_t begin = 0, end = 0; begin < paragraph.GetLength(); begin = end) {
        const int32_t font = fontAt(begin);
        // Fonts 0, 0, -1, 0, 1 make two stretches, of four units and of one. The first unit is
        // taken without a test, so that each round moves on.
        do {  // a blank looks like what comes before it
            ++end;
        } while (end < paragraph.GetLength() && (fontAt(end) == font || fontAt(end) < 0));
        const auto old = paragraph.params.Part(begin, end);
        // The old runs are kept apart, so that whatever else differs between them survives; only
        // the fields of the font are replaced. A stretch without a font, as at the start of a
        // paragraph, keeps its old ones. The lengths add up to that of the stretch, so the new
        // params cover the whole paragraph.
        for (const auto& run : old.GetRuns()) {
            TextLayout::CCharParams params = run.value;
            if (font >= 0) {
                const AuxInfo::CPdfFont& look = file.fonts[static_cast<std::size_t>(font)];
                params.fontName = look.name;
                params.size = look.size;
                params.isBold = look.isBold;
                params.isItalic = look.isItalic;
                params.isSmallCapitals = Fonts::HasSmallCapitals(look.name);
            }
            changed.params.Append(run.end - run.begin, params);
        }
    }
    return changed;
}

}  // namespace Brisca
