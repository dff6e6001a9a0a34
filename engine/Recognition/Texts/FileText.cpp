#include "Recognition/Texts/FileText.h"

#include "FontSupport/FontFaces.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/DrawnSigns.h"
#include "Recognition/Texts/FileFaces.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>
#include <TextLayout/TickSigns.h>

#include <algorithm>
#include <array>
#include <span>

namespace Recognition {

namespace {

bool Holds(const VObj::CRect& rect, VObj::CPoint point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

/// Bold letters in light colours may be missing where the page is black and white.
bool HasInk(const CPagePix& page, const VObj::CRect& rect) {
    constexpr l_int32 leastContrast = 40;
    const CPix part = Cut(page.binary.get(), rect);
    const CPix gray = Cut(page.gray.get(), rect);
    l_int32 isBlank = 1;
    l_int32 darkest = 0;
    l_int32 lightest = 0;
    return part != nullptr && ((pixZero(part.get(), &isBlank) == 0 && isBlank == 0) ||
                               (pixGetRangeValues(gray.get(), 1, L_SELECT_RED, &darkest, &lightest) == 0 &&
                                lightest - darkest >= leastContrast));
}

int32_t GapBetween(const VObj::CRect& one, const VObj::CRect& other) {
    return std::max(one.left - other.right, other.left - one.right);
}

/// Whether a shape is a dot in the middle of small letters, not far before or behind a word.
bool IsBulletOf(const VObj::CRect& word, const VObj::CRect& shape) {
    const int32_t size = Height(word);
    const int32_t gap = GapBetween(word, shape);
    return Height(shape) * 8 > size && Height(shape) * 2 < size && Width(shape) * 3 > Height(shape) * 2 &&
           Height(shape) * 3 > Width(shape) * 2 && std::abs(MiddleOf(shape).y - MiddleOf(word).y) * 6 < size &&
           gap * 8 > size && gap < 2 * size;
}

/// Whether these are the spots of a tiled ground, which are alike. Letters are of many sizes.
bool AreTiles(const VObj::CArray<VObj::CRect>& shapes) {
    constexpr std::ptrdiff_t fewest = 100;
    VObj::CArray<int32_t> widths;
    VObj::CArray<int32_t> heights;
    std::ranges::transform(shapes, std::back_inserter(widths), Width);
    std::ranges::transform(shapes, std::back_inserter(heights), Height);
    const auto isUsual = [width = TextLayout::MedianOf(widths),
                          height = TextLayout::MedianOf(heights)](const VObj::CRect& shape) {
        return std::abs(Width(shape) - width) <= 1 && std::abs(Height(shape) - height) <= 1;
    };
    return std::ssize(shapes) >= fewest && std::ranges::count_if(shapes, isUsual) * 2 > std::ssize(shapes);
}

/// Whether a word only has the dashes that typewriters made lines of, which are seen as such.
bool IsTypedLine(const AuxInfo::CPdfText& text, const AuxInfo::CPdfWord& word) {
    constexpr std::size_t fewest = 20;
    return word.end - word.begin >= fewest &&
           std::all_of(text.letters.begin() + static_cast<std::ptrdiff_t>(word.begin),
                       text.letters.begin() + static_cast<std::ptrdiff_t>(word.end),
                       [](const AuxInfo::CPdfLetter& letter) { return letter.code == U'-'; });
}

}  // namespace

VObj::COptional<int32_t> FindQuartersOfFile(const AuxInfo::IPdfTextContent& layer, int32_t seenLetters) {
    const VObj::CArray<AuxInfo::CPdfLetter>& letters = layer.GetText().letters;
    if (!layer.IsReadable() || layer.IsHidden()) {
        return std::nullopt;
    }
    std::array<int32_t, 4> counts{};
    int32_t all = 0;
    constexpr char32_t firstEastAsian = 0x2E80;  // these may stand upright below each other
    for (std::size_t i = 1; i < letters.size(); ++i) {
        if (!letters[i - 1].endsWord && letters[i].code < firstEastAsian) {
            const VObj::CPoint from = MiddleOf(letters[i - 1].place);
            const VObj::CPoint to = MiddleOf(letters[i].place);
            const bool isAcross = std::abs(to.x - from.x) >= std::abs(to.y - from.y);
            ++counts[isAcross ? (to.x >= from.x ? 0 : 2) : (to.y < from.y ? 1 : 3)];
            ++all;
        }
    }
    const auto* const most = std::ranges::max_element(counts);
    return all > 0 && *most * 2 > std::max(all, seenLetters) ? VObj::COptional<int32_t>(most - counts.begin())
                                                             : std::nullopt;
}

CFileText::CFileText(VObj::CPtr<AuxInfo::IPdfTextContent> fileLayer, const CStraightPage& straightPage)
    : layer(std::move(fileLayer)), page(straightPage) {
    const AuxInfo::CPdfText& text = layer->GetText();
    std::ranges::transform(text.letters, std::back_inserter(places),
                           [&](const AuxInfo::CPdfLetter& letter) { return page.placement.FromPicture(letter.place); });
    words = AuxInfo::DivideIntoWords(text, [this](std::size_t letter) { return places[letter]; });
    std::erase_if(words, [this](const AuxInfo::CPdfWord& word) { return !HasInk(page.pix, word.rect); });
    FindStrays();
    std::erase_if(words, [&](const AuxInfo::CPdfWord& word) { return IsTypedLine(text, word); });
    TakeTurnedTexts();
    NameFontsByLook(*layer, places, page.pix.binary.get());
}

bool CFileText::IsWanted(const Recognizer::CRecognizerParams& params) const {
    using enum Recognizer::TRecognizerFlag;
    const bool isTrusted = layer->IsReadable() && !layer->IsHidden();
    return !params.flags.Has(IgnorePdfData) && (isTrusted || params.flags.Has(UseOnlyPdfText));
}

VObj::COptional<int32_t> CFileText::FindQuarters(const AuxInfo::CPdfWord& word) const {
    const VObj::CPoint first = MiddleOf(places[word.begin]);
    const VObj::CPoint last = MiddleOf(places[word.end - 1]);
    const int32_t x = last.x - first.x;
    const int32_t y = last.y - first.y;
    if (x >= std::abs(y)) {
        return 0;
    }
    return std::abs(y) < 8 * std::abs(x) ? std::nullopt : VObj::COptional<int32_t>(y < 0 ? 1 : 3);
}

void CFileText::TakeTurnedTexts() {
    for (const AuxInfo::CPdfWord& word : words) {
        const int32_t quarters = FindQuarters(word).value_or(0);
        if (quarters == 0) {
            continue;
        }
        const VObj::CRect around = Widened(word.rect, Width(word.rect), Width(word.rect));
        CTurnedText own{word.rect, quarters, {}};
        std::erase_if(turnedTexts, [&](const CTurnedText& each) {  // a column may stand beside two parts of another
            const bool isNear = each.quarters == quarters && !Common(each.rect, around).IsEmpty();
            if (isNear) {
                own.rect = Joined(own.rect, each.rect);
                own.words.insert(own.words.end(), each.words.begin(), each.words.end());
            }
            return isNear;
        });
        own.words.push_back(word);
        turnedTexts.push_back(std::move(own));
    }
    std::erase_if(words, [this](const AuxInfo::CPdfWord& word) {
        if (word.end - word.begin > 1) {
            return FindQuarters(word) != 0;
        }
        // One letter tells nothing of its line.
        const auto text = std::ranges::find_if(
            turnedTexts, [&](const CTurnedText& each) { return Holds(each.rect, MiddleOf(word.rect)); });
        if (text != turnedTexts.end()) {
            text->words.push_back(word);
        }
        return text != turnedTexts.end();
    });
}

void CFileText::FindStrays() {
    constexpr int32_t rowHeight = 64;
    VObj::CArray<VObj::CArray<const AuxInfo::CPdfWord*>> rows(
        static_cast<std::size_t>(Height(BoundsOf(page.pix.binary.get())) / rowHeight + 1));
    const auto rowOf = [&](int32_t y) {
        return std::min(static_cast<std::size_t>(std::max(y, 0) / rowHeight), rows.size() - 1);
    };
    for (const AuxInfo::CPdfWord& word : words) {
        for (std::size_t row = rowOf(word.rect.top); row <= rowOf(word.rect.bottom); ++row) {
            rows[row].push_back(&word);
        }
    }
    const int32_t least = std::max(page.resolution / 50, 4);
    const auto pictures = GetPictures().value_or(VObj::CArray<AuxInfo::CPdfPicture>());
    const auto isInPicture = [&](const VObj::CRect& shape) {
        const auto isAround = [&](const VObj::CRect& place) { return Holds(place, MiddleOf(shape)); };
        return std::ranges::any_of(pictures, isAround, &AuxInfo::CPdfPicture::place) ||
               std::ranges::any_of(page.codes, isAround);
    };
    const auto inLines = FindPicturesInLines({page.placement.ToPicture(BoundsOf(page.pix.binary.get()))});
    const auto isInLine = [&](const VObj::CRect& shape) {
        const VObj::CPoint middle = MiddleOf(page.placement.ToPicture(shape));
        return std::ranges::any_of(inLines, [=](const VObj::CRect& picture) { return Holds(picture, middle); });
    };
    for (const VObj::CRect& shape : FindShapes(page.pix.binary.get())) {
        if (Height(shape) < least || Height(shape) > page.resolution / 2 || Width(shape) > page.resolution) {
            continue;
        }
        int64_t covered = 0;
        bool isInWord = false;
        bool isGround = false;  // a dark cell, or a ball with a number on it
        const AuxInfo::CPdfWord* item = nullptr;
        for (const AuxInfo::CPdfWord* const word : rows[rowOf(MiddleOf(shape).y)]) {
            if (Common(word->rect, shape).IsEmpty()) {
                const bool isNext = item == nullptr || GapBetween(word->rect, shape) < GapBetween(item->rect, shape);
                item = isNext && IsBulletOf(word->rect, shape) ? word : item;
                continue;
            }
            isInWord |= Holds(word->rect, MiddleOf(shape));
            for (std::size_t i = word->begin; i < word->end; ++i) {
                covered += Area(Common(places[i], shape));
                // Frames of letters may be higher than a cell.
                isGround |=
                    shape.left <= places[i].left && shape.right >= places[i].right && Area(places[i]) * 2 < Area(shape);
            }
        }
        const bool isOfPicture = isInLine(shape);
        if (covered == 0 && item != nullptr && !isInPicture(shape) && !isOfPicture) {
            bullets.push_back({shape, shape.left < item->rect.left ? item->begin : item->end - 1});
        } else if (covered * 3 < Area(shape) && !isGround) {
            strays.push_back({shape, isInWord, isOfPicture});
        }
    }
    VObj::CArray<VObj::CRect> shapes;
    std::ranges::transform(strays, std::back_inserter(shapes), &CStray::rect);
    if (AreTiles(shapes)) {
        strays.clear();
    }
}

VObj::CArray<VObj::CRect> CFileText::FindWordsOutside(const VObj::CArray<VObj::CRect>& regions) const {
    VObj::CArray<VObj::CRect> outside;
    for (const AuxInfo::CPdfWord& word : words) {
        const VObj::CRect place = page.placement.ToPicture(word.rect);
        if (std::ranges::none_of(regions, [&](const VObj::CRect& rect) { return Holds(rect, MiddleOf(place)); })) {
            outside.push_back(place);
        }
    }
    return outside;
}

CFileText::CBlockText CFileText::Read(const VObj::CArray<VObj::CRect>& region,
                                      const Recognizer::CRecognizerParams& params,
                                      const VObj::CArray<VObj::CRect>& pictures) const {
    const auto toPage = [&](const VObj::CRect& rect) { return page.placement.FromPicture(rect); };
    VObj::CArray<VObj::CRect> rects;
    std::ranges::transform(region, std::back_inserter(rects), toPage);
    VObj::CArray<VObj::CRect> taken;
    std::ranges::transform(pictures, std::back_inserter(taken), toPage);
    const auto isInside = [&](const VObj::CRect& place) {
        const auto isAround = [&](const VObj::CRect& rect) { return Holds(rect, MiddleOf(place)); };
        return std::ranges::any_of(rects, isAround) && std::ranges::none_of(taken, isAround);
    };
    VObj::CArray<AuxInfo::CPdfWord> own;
    std::ranges::copy_if(words, std::back_inserter(own), isInside, &AuxInfo::CPdfWord::rect);
    if (own.empty()) {
        for (const CTurnedText& text : turnedTexts) {
            for (AuxInfo::CPdfWord word : text.words) {
                if (isInside(word.rect)) {
                    const VObj::CRect rect = word.rect;
                    word.rect = text.quarters == 1 ? VObj::CRect{-rect.bottom, rect.left, -rect.top, rect.right}
                                                   : VObj::CRect{rect.top, -rect.right, rect.bottom, -rect.left};
                    own.push_back(word);
                }
            }
        }
    }
    CBlockText block{layer->MakeText(std::move(own), params.languages), false};
    FitPictures(block.content.text);
    AddBullets(block.content);
    // Inside a word a letter is missing; beside the words there may be a bullet, or a sign in brackets.
    constexpr int32_t mostMarks = 3;
    int32_t inWords = 0;
    int32_t beside = 0;
    for (const CStray& stray : strays) {
        if (isInside(stray.rect) && !stray.isOfPicture) {
            ++(stray.isInWord ? inWords : beside);
        }
    }
    const int32_t length = block.content.text.GetLength();
    // A cell may hold nothing but the end of a word that belongs to the next one.
    const bool isOfOthers = length == 0 && std::ranges::any_of(words, [&](const AuxInfo::CPdfWord& word) {
                                return std::ranges::any_of(
                                    rects, [&](const VObj::CRect& rect) { return !Common(rect, word.rect).IsEmpty(); });
                            });
    block.isWhole =
        (length > 0 || isOfOthers) && inWords * 200 <= length && (beside <= mostMarks || beside * 10 <= length);
    return block;
}

/// Frames of letters are larger than what one sees.
void CFileText::FitPictures(TextLayout::CRecognizedText& text) const {
    for (std::size_t i = 0; i < text.text.size(); ++i) {
        const VObj::CRect ink = text.text[i] == TextLayout::SmallPicture
                                    ? FindInked(page.pix.binary.get(), page.placement.FromPicture(text.chars[i].rect))
                                    : VObj::CRect();
        if (!ink.IsEmpty()) {
            text.chars[i].rect = page.placement.ToPicture(Widened(ink, 1, 1));
        }
    }
}

/// A bullet becomes the first letter of its line, which may run to the left.
void CFileText::AddBullets(AuxInfo::CPdfBlockText& block) const {
    const TextLayout::CRecognizedText& text = block.text;
    const VObj::CArray<AuxInfo::CPdfLetter>& letters = layer->GetText().letters;
    for (std::size_t i = 0; i < text.lines.size(); ++i) {
        const TextLayout::CRecognizedLine& line = text.lines[i];
        const auto bullet = std::ranges::find_if(bullets, [&](const CBullet& each) {
            return line.end > line.begin &&
                   letters[each.letter].place == text.chars[static_cast<std::size_t>(line.begin)].rect;
        });
        if (bullet != bullets.end()) {
            InsertWord(i, line.begin, u"\u2022", page.placement.ToPicture(bullet->rect), block);
        }
    }
}

VObj::CArray<VObj::CRect> CFileText::FindDrawnSigns(const VObj::CArray<VObj::CRect>& region) const {
    VObj::CArray<VObj::CRect> shapes;
    for (const CStray& stray : strays) {
        const VObj::CPoint middle = MiddleOf(stray.rect);
        const auto isBeside = [&](const AuxInfo::CPdfWord& word) {
            const int32_t height = Height(word.rect);
            return middle.y > word.rect.top && middle.y < word.rect.bottom &&
                   GapBetween(word.rect, stray.rect) < 2 * height && 3 * Height(stray.rect) > height &&
                   Height(stray.rect) < height && Width(stray.rect) < 2 * height;
        };
        const auto isInside = [&](const VObj::CRect& rect) { return Holds(page.placement.FromPicture(rect), middle); };
        if (!stray.isInWord && std::ranges::any_of(region, isInside) && std::ranges::any_of(words, isBeside)) {
            shapes.push_back(stray.rect);
        }
    }
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    VObj::CArray<VObj::CRect> signs;
    for (const VObj::CRect& shape : shapes) {  // with the brackets around them
        const int32_t y = MiddleOf(shape).y;
        const auto near = std::ranges::find_if(signs, [&](const VObj::CRect& sign) {
            return GapBetween(sign, shape) * 2 < Height(sign) && y > sign.top && y < sign.bottom;
        });
        if (near != signs.end()) {
            *near = Joined(*near, shape);
        } else {
            signs.push_back(shape);
        }
    }
    return signs;
}

VObj::CArray<VObj::CRect> CFileText::FindPicturesInLines(const VObj::CArray<VObj::CRect>& region) const {
    VObj::CArray<VObj::CRect> found;
    const auto& pictures = layer->GetText().pictures;
    for (const AuxInfo::CPdfPicture& picture :
         pictures ? std::span(*pictures) : std::span<const AuxInfo::CPdfPicture>()) {
        const auto isInside = [&](const VObj::CRect& rect) { return Holds(rect, MiddleOf(picture.place)); };
        if (picture.isInLine && std::ranges::any_of(region, isInside)) {
            found.push_back(picture.place);
        }
    }
    return found;
}

VObj::CArray<VObj::CRect> CFileText::FindPicturesInCell(const VObj::CArray<VObj::CRect>& cell) const {
    const auto& pictures = layer->GetText().pictures;
    if (!pictures || pictures->empty()) {
        return {};
    }
    VObj::CArray<VObj::CRect> own;
    for (const AuxInfo::CPdfWord& word : words) {
        const VObj::CRect place = page.placement.ToPicture(word.rect);
        if (std::ranges::any_of(cell, [&](const VObj::CRect& rect) { return Holds(rect, MiddleOf(place)); })) {
            own.push_back(place);
        }
    }
    VObj::CArray<VObj::CRect> found;
    for (const AuxInfo::CPdfPicture& picture : *pictures) {
        const VObj::CRect& place = picture.place;
        const auto isInside = [&](const VObj::CRect& rect) {
            return CoversMost(rect, place) && !CoversMost(place, rect);
        };
        VObj::CArray<VObj::CRect> beside;
        std::ranges::copy_if(own, std::back_inserter(beside), [&](const VObj::CRect& word) {
            const VObj::CPoint middle = MiddleOf(word);
            return middle.y > place.top && middle.y < place.bottom && !Holds(place, middle);
        });
        const bool areOneLine =
            beside.empty() || Height(FrameOf(beside)) * 2 < 3 * Height(std::ranges::max(beside, {}, Height));
        if (!picture.isInLine && areOneLine && std::ranges::any_of(cell, isInside)) {
            found.push_back(Widened(place, 1, 1));  // thin lines may be shown a pixel further out
        }
    }
    return found;
}

bool CFileText::Knows(const VObj::CRect& place, const VObj::CArray<VObj::CRect>& covered) const {
    const auto isSeen = [&](const VObj::CRect& rect) {
        const VObj::CPoint middle = MiddleOf(rect);
        return Holds(place, middle) &&
               std::ranges::none_of(covered, [&](const VObj::CRect& cover) { return Holds(cover, middle); });
    };
    std::size_t known = 0;
    const auto count = [&](const AuxInfo::CPdfWord& word) {
        known +=
            static_cast<std::size_t>(std::count_if(places.begin() + static_cast<std::ptrdiff_t>(word.begin),
                                                   places.begin() + static_cast<std::ptrdiff_t>(word.end), isSeen));
    };
    std::ranges::for_each(words, count);
    for (const CTurnedText& text : turnedTexts) {
        std::ranges::for_each(text.words, count);
    }
    return known > 2 * static_cast<std::size_t>(std::ranges::count_if(strays, isSeen, &CStray::rect));
}

VObj::COptional<VObj::CArray<AuxInfo::CPdfPicture>> CFileText::GetPictures() const {
    auto pictures = layer->GetText().pictures;
    if (pictures) {
        std::erase_if(*pictures, &AuxInfo::CPdfPicture::isInLine);
        for (AuxInfo::CPdfPicture& picture : *pictures) {
            picture.place = Common(page.placement.FromPicture(picture.place), BoundsOf(page.pix.binary.get()));
        }
    }
    return pictures;
}

VObj::CArray<VObj::CRect> CFileText::GetWordPlaces() const {
    VObj::CArray<VObj::CRect> rects;
    std::ranges::transform(words, std::back_inserter(rects), &AuxInfo::CPdfWord::rect);
    for (const CTurnedText& text : turnedTexts) {
        std::ranges::transform(text.words, std::back_inserter(rects), &AuxInfo::CPdfWord::rect);
    }
    std::ranges::transform(bullets, std::back_inserter(rects), &CBullet::rect);
    return rects;
}

/// 0 where the file's own figure can't be true.
double CFileText::GetFontSize(const AuxInfo::CPdfWord& word) const {
    constexpr double mostFrame = 2;
    const AuxInfo::CPdfText& text = layer->GetText();
    const auto font = static_cast<std::size_t>(text.letters[word.begin].font);
    const double size = font < text.fonts.size() ? text.fonts[font].size * page.resolution / 1440.0 : 0;
    const int32_t height = Height(GetFrame(word));
    return size <= height && size * mostFrame >= height ? size : 0;
}

/// As high as its largest letter: others may be raised or lowered.
VObj::CRect CFileText::GetFrame(const AuxInfo::CPdfWord& word) const {
    const std::span letters = std::span(places).subspan(word.begin, word.end - word.begin);
    const VObj::CRect& largest = *std::ranges::max_element(letters, {}, Height);
    return {word.rect.left, largest.top, word.rect.right, largest.bottom};
}

/// For each font, how much room each letter takes if all take the same; 0 if not.
VObj::CArray<double> CFileText::MeasurePitches() const {
    const AuxInfo::CPdfText& file = layer->GetText();
    VObj::CArray<double> pitches(file.fonts.size());
    VObj::CArray<std::size_t> counts(file.fonts.size());
    for (const AuxInfo::CPdfWord& word : words) {
        const auto font = static_cast<std::size_t>(file.letters[word.begin].font);
        pitches[font] += places[word.end - 1].left - places[word.begin].left;
        counts[font] += word.end - word.begin - 1;
    }
    for (std::size_t i = 0; i < pitches.size(); ++i) {
        const bool isTyped = counts[i] > 0 && Fonts::FindFaceOf(file.fonts[i].name) == TextLayout::EFace::Monospaced;
        pitches[i] = isTyped ? pitches[i] / static_cast<double>(counts[i]) : 0;
    }
    return pitches;
}

/// Whether a word is only the bullet of an item that begins with the next one, or a small picture before that. Fonts of
/// signs have other frames than those of texts, so that it seems to stand higher or lower.
bool CFileText::IsBulletBefore(const AuxInfo::CPdfWord& word, const AuxInfo::CPdfWord& next) const {
    const auto code = static_cast<char16_t>(layer->GetText().letters[word.begin].code);
    const int32_t y = MiddleOf(word.rect).y;
    const bool isSign =
        code == TextLayout::SmallPicture || TextLayout::GetMarkerLength(VObj::CUnicodeString{code, u' '}) > 0;
    return word.end - word.begin == 1 && isSign && next.rect.left > word.rect.right && y > next.rect.top &&
           y < next.rect.bottom;
}

/// Whether a word in the frame of a picture ends or begins a line beside it: texts run around what pictures show, and
/// into the empty corners of their frames.
bool CFileText::RunsIntoPicture(std::size_t index, const VObj::CRect& picture) const {
    const auto doFollow = [&](std::size_t first) {
        const VObj::CRect& one = words[first].rect;
        const VObj::CRect& next = words[first + 1].rect;
        const int32_t gap = next.left - one.right;
        return gap > 0 && gap < Height(one) && MiddleOf(next).y > one.top && MiddleOf(next).y < one.bottom;
    };
    const auto leadsOut = [&](bool isForwards) {
        std::size_t outside = 0;
        for (std::size_t i = index; outside < 2; i = isForwards ? i + 1 : i - 1) {
            if (isForwards ? i + 1 == words.size() || !doFollow(i) : i == 0 || !doFollow(i - 1)) {
                return false;
            }
            outside += Holds(picture, MiddleOf(words[isForwards ? i + 1 : i - 1].rect)) ? 0 : 1;
        }
        return true;
    };
    const int32_t middle = MiddleOf(picture).x;
    const VObj::CRect& word = words[index].rect;
    return (word.right < middle && leadsOut(false)) || (word.left > middle && leadsOut(true));
}

/// Whether clauses may have this number: "(ii)", "III", "IV.A.2.". A single letter may be a word.
static bool IsRomanNumber(VObj::CUnicodeStringView text) {
    text.remove_prefix(text.starts_with(u'(') ? 1 : 0);
    text.remove_suffix(text.ends_with(u')') ? 1 : 0);
    const std::size_t small = std::min(text.find_first_not_of(u"ivx"), text.size());
    const std::size_t capital = std::min(text.find_first_not_of(u"IVX"), text.size());
    const VObj::CUnicodeStringView rest = text.substr(std::max(small, capital));
    return std::max(small, capital) > 1 &&
           (rest.empty() || (rest.front() == u'.' && rest.find_first_not_of(u".0123456789ABCDEFGH") == rest.npos));
}

/// There may be blanks between the dots.
static bool EndsInDots(VObj::CUnicodeStringView text) {
    constexpr std::ptrdiff_t fewest = 3;
    const std::size_t letters = text.find_last_not_of(u" .\u2026") + 1;
    text.remove_prefix(letters);
    return letters == 0 || std::ranges::count(text, u'.') >= fewest || text.find(u'\u2026') != text.npos;
}

VObj::CArray<CPageItem> CFileText::GetItemsBeside(const VObj::CArray<CPageItem>& others,
                                                  const VObj::CRect& part) const {
    const AuxInfo::CPdfText& file = layer->GetText();
    const VObj::CArray<double> pitches = MeasurePitches();
    VObj::CArray<CPageItem> items;
    const auto add = [&](std::size_t index, const VObj::CRect& rect, VObj::CUnicodeString text, double size,
                         double pitch) {
        const auto isOver = [&](const CPageItem& other) {
            return other.kind == CPageItem::EKind::Thing && Holds(other.rect, MiddleOf(rect)) &&
                   !(other.isPicture && RunsIntoPicture(index, other.rect));
        };
        if (Holds(part, MiddleOf(rect)) && std::ranges::none_of(others, isOver)) {
            CPageItem& word = items.emplace_back(CPageItem{rect});
            word.size = size;
            word.letterCount = static_cast<int32_t>(text.size());
            word.pitch = pitch;
            const bool isReference = text.front() == u'[' && text.back() == u']';
            const bool isTickBox = text.size() == 1 && TextLayout::IsTickSign(text.front());
            word.beginsItem =
                isReference || isTickBox || IsRomanNumber(text) || TextLayout::GetMarkerLength(text + u" ") > 0;
            word.digitCount = static_cast<int32_t>(std::ranges::count_if(text, TextLayout::IsDigit));
            word.endsSentence = VObj::CUnicodeStringView(u".!?:").find(text.back()) != VObj::CUnicodeStringView::npos;
            word.endsInDots = EndsInDots(text);
            word.goesOn = text.front() == u'(' || TextLayout::IsSmallLetter(text.front());
            word.isLeader = text.find_first_not_of(u".\u2026") == VObj::CUnicodeString::npos;
            const bool isCurrency =
                text.size() == 1 &&
                VObj::CUnicodeStringView(u"$\u20AC\u00A3\u00A5").find(text[0]) != VObj::CUnicodeStringView::npos;
            word.isLabel = text.back() == u':' || (text.size() > 1 && text.front() == u'-') || isCurrency;
        }
    };
    for (std::size_t i = 0; i < words.size(); ++i) {
        const AuxInfo::CPdfWord& word = words[i];
        for (const CBullet& bullet : bullets) {
            if (bullet.letter >= word.begin && bullet.letter < word.end) {
                add(i, {bullet.rect.left, word.rect.top, bullet.rect.right, word.rect.bottom}, u"\u2022",
                    GetFontSize(word), 0);
            }
        }
        VObj::CUnicodeString text;
        for (std::size_t letter = word.begin; letter < word.end; ++letter) {
            text += static_cast<char16_t>(file.letters[letter].code);
        }
        const AuxInfo::CPdfWord& level =
            i + 1 < words.size() && IsBulletBefore(word, words[i + 1]) ? words[i + 1] : word;
        const VObj::CRect frame = GetFrame(level);
        add(i, {word.rect.left, frame.top, word.rect.right, frame.bottom}, std::move(text), GetFontSize(level),
            pitches[static_cast<std::size_t>(file.letters[word.begin].font)]);
    }
    // Without wide pictures that stand there like words, sentences would have gaps as wide as those between columns.
    for (const VObj::CRect& picture : FindPicturesInLines({page.placement.ToPicture(part)})) {
        const VObj::CRect place = page.placement.FromPicture(picture);
        const auto before = std::ranges::find_if(words, [&](const AuxInfo::CPdfWord& word) {
            const int32_t room = place.left - word.rect.right;
            return Width(place) > 2 * Height(word.rect) && MiddleOf(word.rect).x < place.left &&
                   room < Height(word.rect) && place.top < word.rect.bottom && place.bottom > MiddleOf(word.rect).y &&
                   place.bottom < word.rect.bottom + Height(word.rect) / 2;
        });
        if (before != words.end()) {
            const VObj::CRect frame = GetFrame(*before);
            add(static_cast<std::size_t>(before - words.begin()), {place.left, frame.top, place.right, frame.bottom},
                {TextLayout::SmallPicture}, GetFontSize(*before), 0);
        }
    }
    return items;
}

bool CFileText::IsRightToLeft() const {
    VObj::CUnicodeString text;
    for (const AuxInfo::CPdfLetter& letter : layer->GetText().letters) {
        text += static_cast<char16_t>(letter.code);
    }
    return TextLayout::IsMostlyRightToLeft(text);
}

}  // namespace Recognition
