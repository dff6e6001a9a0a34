#include "Text/ParagraphStarts.h"

#include "Text/Colors.h"
#include "Text/LineLooks.h"
#include "Text/ProgramSigns.h"

#include <TextLayout/Letters.h>
#include <TextLayout/TickSigns.h>

#include <array>
#include <cmath>
#include <span>

namespace TextLayout {

namespace {

class CParagraphStarts {
public:
    explicit CParagraphStarts(const CRecognizedText& recognized) : text(recognized) {
        CLook look;
        look.Add(text, 0, text.GetLength());
        areLettersFull = !text.fonts.empty() || look.AreLettersFull();
        face = look.FindFace().value_or(EFace::Serif);
        for (const CRecognizedLine& line : text.lines) {
            lines.push_back(Measure(line));
        }
        for (std::size_t i = 0; i < text.fonts.size(); ++i) {
            const auto& [size, isBold, isItalic] = text.fonts[i];
            lines[i].size = size != 0 ? size : lines[i].size;
            lines[i].weight = !isBold ? 0 : *isBold ? 2 : 1;
            lines[i].isItalic = isItalic;
        }
        if (!lines.empty()) {
            CorrectSizes();
            edges = GetEdges();
            FindHeights();
            FindRooms();
            FindEntries();
            FindSpare();
            FindWayOfStarting();
            FindWayOfItems();
            isListing = IsListing();
            lines[0].isStart = true;
        }
        for (std::size_t i = 1; i < lines.size(); ++i) {
            lines[i].isStart = isListing || Begins(i);
            paragraph = lines[i].isStart ? i : paragraph;
        }
    }

    VObj::CArray<bool> Get() const {
        VObj::CArray<bool> starts;
        std::ranges::transform(lines, std::back_inserter(starts), &CLine::isStart);
        return starts;
    }

private:
    struct CEdges {
        int32_t left = 0;
        int32_t right = 0;
    };
    struct CLine {
        VObj::CUnicodeStringView letters;
        int32_t left = 0;
        int32_t right = 0;
        int32_t baseline = 0;
        int32_t firstWordWidth = 0;
        double size = 0;
        double weight = 0;
        /// As files tell it.
        VObj::COptional<bool> isItalic;
        /// That of most letters, as far as it was measured.
        VObj::COptional<Kavari::CBlockColor> ink;
        /// Ends with a hyphen.
        bool isBroken = false;
        bool isItem = false;
        /// One that can be nothing else.
        bool hasBullet = false;
        bool endsSentence = false;
        bool beginsSmall = false;
        bool hasDigit = false;
        /// As that of a town has.
        bool hasCode = false;
        /// That of a mailbox.
        bool hasAddress = false;
        /// That of a mailbox or a page, and nothing else.
        bool isAddress = false;
        /// It names what it tells: "Date: 4 July".
        bool hasName = false;
        bool beginsWithName = false;
        /// Dots that lead to a price or a page, which may stand in another column.
        bool hasLeader = false;
        /// One that refers to a note makes room for it above the line.
        bool hasRaised = false;
        /// How many stand behind its last gap, if it has one as wide as those in the rows of tables; else 0.
        int32_t wordsBehindGap = 0;
        /// Behind such a gap, as a dish does with its price.
        bool endsWithAmount = false;
        /// One to be filled in, as for a signature.
        bool hasBlank = false;
        int32_t wordCount = 0;
        /// A word that doesn't end a sentence or a name stands last.
        bool goesOn = false;
        /// Several words, the last of which ends no sentence.
        bool IsProse() const { return wordCount >= 5 && goesOn; }
        /// Like those of an address, which are short and end anywhere.
        bool isApart = false;
        /// What it begins with, if that is one.
        VObj::COptional<int32_t> number;
        /// Down to where its first letter reaches, which may be a large initial.
        int32_t initialBottom = 0;
        /// How much longer it could have been in its column.
        double room = 0;
        /// Whether it is as long as the lines that it is set together with, which may be narrower than the column.
        bool isFull = false;
        /// Whether it is a line of a program, or of what one reads or writes, in letters that all take the same room.
        bool isOfProgram = false;
        /// Whether all lines around it end together and begin anywhere.
        bool isFromRight = false;
        bool isCentred = false;
        bool isStart = false;
    };
    /// How far the first line of a paragraph stands from the others: to the right, to the left, or not at all.
    enum class EFirstLine { Unknown, Indented, Hanging, Flush };

    const CRecognizedText& text;
    /// How high small letters are against the size of all.
    static constexpr double SmallPart = 0.45;
    /// See `CLook`.
    bool areLettersFull = false;
    /// That of most letters: a few may look like those of another.
    EFace face = EFace::Serif;
    VObj::CArray<CLine> lines;
    /// That of small letters.
    double height = 0;
    /// From one baseline to the next.
    double distance = 0;
    /// Whether some lines surely belong to one paragraph, and so tell it.
    bool isDistanceSure = false;
    /// Those that most lines stand between.
    CEdges edges;
    bool isJustified = false;
    EFirstLine firstLine = EFirstLine::Unknown;
    /// How much more than the next word needs is left at the end of lines that surely go on: some texts are set with
    /// lines that differ as little as can be.
    double spare = 0;
    /// Whether items go on behind their markers.
    bool doItemsHang = false;
    /// Whether somebody has typed each line by itself, as in the text of a program.
    bool isListing = false;
    /// The first line of the paragraph above.
    std::size_t paragraph = 0;

    /// Other than a sign before an item, a word that can't be read is long, and its sentence goes on behind it.
    bool BeginsWithPicturedWord(const CRecognizedLine& line, VObj::CUnicodeStringView letters) const {
        const VObj::CRect& picture = text.chars[static_cast<std::size_t>(line.begin)].rect;
        return letters.size() > 2 && IsSmallLetter(letters[2]) &&
               (picture.right - picture.left) * 2 > 3 * (picture.bottom - picture.top);
    }

    CLine Measure(const CRecognizedLine& found) const {
        const VObj::CUnicodeStringView letters = VObj::CUnicodeStringView(text.text).substr(
            static_cast<std::size_t>(found.begin), static_cast<std::size_t>(found.end - found.begin));
        const VObj::CUnicodeStringView name = letters.substr(0, letters.find(u": "));
        CLine line;
        line.hasName = name.size() < letters.size();
        line.beginsWithName = line.hasName && std::ranges::count(name, u' ') < 3 && !name.empty() &&
                              name.find_first_of(u".,;!?") == name.npos && !IsSmallLetter(name.front());
        constexpr std::size_t enoughToTell = 10;  // where the name looks otherwise than the text behind it
        const bool hasText = line.beginsWithName && letters.size() > name.size() + enoughToTell;
        CLook look;
        look.Add(text, found.begin + (hasText ? static_cast<int32_t>(name.size()) + 1 : 0), found.end);
        line.left = found.rect.left;
        line.right = found.rect.right;
        line.baseline = look.GetBaseline() != 0 ? look.GetBaseline() : found.rect.bottom;
        line.size = areLettersFull ? std::max(look.GetHeights().small, look.GetHeights().tall) / 1.15
                                   : look.GetHeights().GetSize(face);
        line.weight = look.GetWeight();
        line.ink = FindInk(found);
        line.letters = letters;
        if (!letters.empty()) {
            const VObj::CRect& last = text.chars[static_cast<std::size_t>(found.end) - 1].rect;
            line.initialBottom =
                IsLetter(letters.front()) ? text.chars[static_cast<std::size_t>(found.begin)].rect.bottom : 0;
            line.right = std::max(line.right, GetRoomEnd(letters.back(), last, line.size));
            line.isBroken = EndsWithHyphen(letters);
            const bool hasBox = IsTickSign(letters.front()) ||
                                (letters.front() == SmallPicture && !BeginsWithPicturedWord(found, letters));
            line.isItem = hasBox || GetMarkerLength(letters) > 0;
            line.hasBullet = line.isItem && letters.front() >= u'\u2020';
            line.endsSentence = VObj::CUnicodeStringView(u".!?:").find(letters.back()) != letters.npos;
            line.beginsSmall = IsSmallLetter(letters.front());
            line.hasDigit = letters.find_first_of(u"0123456789") != letters.npos;
            line.hasCode = HasCode(letters);
            line.hasAddress = letters.find(u'@') != letters.npos;
            const bool isLink = letters.starts_with(u"www.") || letters.starts_with(u"http");
            line.isAddress = (line.hasAddress || isLink) && letters.find(u' ') == letters.npos && !line.endsSentence;
            line.hasBlank = letters.find(u"____") != letters.npos;
            const auto leader = FindLeaderToCell(letters);  // before a bracket, dots stand for what was left out
            line.hasLeader = leader && !letters.substr(leader->second).starts_with(u'[');
            line.wordsBehindGap = CountWordsBehindGap(text, found.begin, found.end, line.size);
            line.endsWithAmount = line.wordsBehindGap > 0 && HasAmount(GetLastWords(letters, line.wordsBehindGap));
            line.wordCount = static_cast<int32_t>(std::ranges::count(letters, u' ')) + 1;
            line.goesOn = IsSmallLetter(letters.back()) || letters.back() == u',';
            line.number = ReadNumber(letters);
            line.isOfProgram = HasSignOfProgram(letters) && CanBeTyped(look);
            for (auto i = static_cast<std::size_t>(found.begin); i < static_cast<std::size_t>(found.end); ++i) {
                line.hasRaised |= IsDigit(text.text[i]) && text.chars[i].rect.bottom < line.baseline - 0.2 * line.size;
            }
        }
        const CRecognizedWord* const word = text.FindWord(found.begin);
        if (word != nullptr && word->end > word->begin) {
            // Lines end behind any of these letters.
            const bool isSquare = IsSquareLetter(text.text[static_cast<std::size_t>(word->begin)]);
            const int32_t last = isSquare ? word->begin : word->end - 1;
            line.firstWordWidth = text.chars[static_cast<std::size_t>(last)].rect.right - line.left;
        }
        return line;
    }

    /// A few letters don't tell it.
    bool CanBeTyped(const CLook& look) const {
        constexpr int32_t few = 8;
        return face == EFace::Monospaced || look.GetLetterCount() < few || look.FindFace() == EFace::Monospaced;
    }

    /// Up to two: more of them are no price.
    static VObj::CUnicodeStringView GetLastWords(VObj::CUnicodeStringView letters, int32_t count) {
        const std::size_t last = letters.rfind(u' ');
        const std::size_t begin = count == 2 && last != letters.npos && last > 0 ? letters.rfind(u' ', last - 1) : last;
        return count <= 2 && begin != letters.npos ? letters.substr(begin + 1) : VObj::CUnicodeStringView();
    }

    /// Whether a number of four to six digits stands before or behind other words.
    static bool HasCode(VObj::CUnicodeStringView letters) {
        const auto isCode = [](VObj::CUnicodeStringView word) {
            return word.size() >= 4 && word.size() <= 6 && std::ranges::all_of(word, IsDigit);
        };
        const std::size_t blank = letters.find(u' ');
        return blank != letters.npos &&
               (isCode(letters.substr(0, blank)) || isCode(letters.substr(letters.rfind(u' ') + 1)));
    }

    VObj::COptional<Kavari::CBlockColor> FindInk(const CRecognizedLine& line) const {
        CColorCounts inks;
        auto word = std::ranges::lower_bound(text.words, line.begin, {}, &CRecognizedWord::begin);
        for (; word != text.words.end() && word->begin < line.end; ++word) {
            if (word->look.colors.ink != Kavari::NoColor) {
                inks.Add(word->look.colors.ink, word->end - word->begin);
            }
        }
        return inks.GetCount() > 0 ? VObj::COptional<Kavari::CBlockColor>(inks.Get()) : std::nullopt;
    }

    static VObj::COptional<int32_t> ReadNumber(VObj::CUnicodeStringView letters) {
        constexpr std::size_t longest = 3;
        const std::size_t end = letters.find_first_not_of(u"0123456789");
        return end <= longest ? VObj::Value<int32_t>(letters.substr(0, end)) : std::nullopt;
    }

    /// How wide letters are against those of a usual font.
    static double GetWidth(const CLine& line) {
        return (line.right - line.left) / std::max(GetUsualWidth(line.letters), 0.1);
    }
    /// The heights of a few letters tell their size badly. The rest of a sentence has that of the line above if it is
    /// as wide as it would then be.
    void CorrectSizes() {
        constexpr std::size_t few = 16;
        constexpr double nearly = 1.2;
        for (std::size_t i = 1; i < lines.size() && text.fonts.empty(); ++i) {
            const CLine& above = lines[i - 1];
            CLine& line = lines[i];
            const auto [least, most] = std::minmax({GetWidth(above), GetWidth(line)});
            if (line.letters.size() < few && line.baseline > above.baseline + above.size / 2 &&
                IsInSentence(above, line) && most < nearly * least) {
                line.size = above.size;
            }
        }
    }

    void FindHeights() {
        VObj::CArray<double> sizes;
        std::ranges::transform(lines, std::back_inserter(sizes), &CLine::size);
        height = std::max(SmallPart * MedianOf(std::move(sizes)), 1.0);
        VObj::CArray<double> distances;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            distances.push_back(GetDistance(lines[i - 1], lines[i]));
        }
        std::erase_if(distances, [this](double each) { return each < height; });
        // The usual distance is the smallest one that occurs often.
        std::ranges::sort(distances);
        const std::size_t often = std::max<std::size_t>(distances.size() / 5, 1);
        for (std::size_t i = often; i < distances.size() && distance == 0; ++i) {
            distance = distances[i] < 1.1 * distances[i - often] ? distances[i] : 0;
        }
        distance = distance == 0 && !distances.empty() ? distances.front() : distance;
        const double inSentences = FindDistanceInSentences();
        isDistanceSure = inSentences > height;
        distance = isDistanceSure ? std::min(distance, inSentences) : distance;
    }
    /// Smaller letters, as those of notes, stand closer together.
    double GetNarrowing(double size) const {
        const double ratio = SmallPart * size / height;
        return ratio > 0 && ratio < 0.9 ? ratio : 1;
    }
    /// From one baseline to the next, as far as it would be between the usual letters.
    double GetDistance(const CLine& above, const CLine& line) const {
        return (line.baseline - above.baseline) / GetNarrowing(line.size);
    }
    /// Whether the next word had no room before the edge of most lines.
    bool ReachesEdge(const CLine& line, const CLine& next) const {
        return edges.right - line.right < next.firstWordWidth;
    }
    /// Where most paragraphs have one line, only those that go on within a sentence stand as close as lines do, also
    /// with a name or a number that didn't fit any more. 0 if there are none.
    double FindDistanceInSentences() const {
        VObj::CArray<double> distances;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const bool isFull = !lines[i].isItem && ReachesEdge(lines[i - 1], lines[i]);
            if (lines[i - 1].IsProse() && (lines[i].beginsSmall || isFull) && !LooksDifferent(lines[i - 1], lines[i])) {
                distances.push_back(GetDistance(lines[i - 1], lines[i]));
            }
        }
        return distances.empty() ? 0 : MedianOf(std::move(distances));
    }

    /// Passages that look alike and stand close together are set in one way.
    void FindRooms() {
        const std::span all(lines);
        const CEdges column = FindColumn();
        for (std::size_t begin = 0, end = 0; begin < lines.size(); begin = end) {
            end = begin + 1;
            while (end < lines.size() && !LooksDifferent(lines[end - 1], lines[end]) &&
                   !IsFarBelow(lines[end - 1], lines[end]) && !IsSetElsewhere(begin, end)) {
                ++end;
            }
            const std::span passage = all.subspan(begin, end - begin);
            FindRoom(passage, GetExtremes(passage));
            const bool areFull = CountEnds(passage) * 3 <= std::ssize(passage);
            for (std::size_t i = 1; i < passage.size(); ++i) {
                passage[i - 1].isFull = areFull && !HadRoom(passage[i - 1], passage[i]);
            }
            if (!IsFull(passage)) {
                FindRoom(passage, column);
                const bool areApart = AreApart(passage);
                std::ranges::for_each(passage, [&](CLine& line) { line.isApart = areApart; });
            }
        }
        FindInnerColumns();
    }
    /// Lines that begin together, further in than others, may have a column of their own, as the speeches of a play do.
    void FindInnerColumns() {
        for (std::size_t first = 0; first < lines.size(); ++first) {
            const auto isInColumn = [this, left = lines[first].left](const CLine& line) {
                return std::abs(line.left - left) < 0.2 * height;
            };
            const bool isKnown =
                std::any_of(lines.begin(), lines.begin() + static_cast<std::ptrdiff_t>(first), isInColumn);
            const auto end =
                isKnown || lines[first].left < edges.left + 3 * height ? std::nullopt : FindEnd(isInColumn);
            for (std::size_t i = first; end && i < lines.size(); ++i) {
                if (isInColumn(lines[i])) {
                    lines[i].room = std::min<double>(lines[i].room, *end - lines[i].right);
                    lines[i].isApart = lines[i].isApart && (i == first || !isInColumn(lines[i - 1]));
                }
            }
        }
    }
    /// Where such a column ends: several sentences go on in it, nearly all for want of room. Nothing if it is none.
    template <class TCondition>
    VObj::COptional<int32_t> FindEnd(const TCondition& isInColumn) const {
        constexpr std::ptrdiff_t several = 3;
        int32_t end = edges.left;
        for (const CLine& line : lines) {
            end = isInColumn(line) ? std::max(end, line.right) : end;
        }
        std::ptrdiff_t goingOn = 0;
        std::ptrdiff_t withoutRoom = 0;
        int32_t wordCount = 0;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const CLine& above = lines[i - 1];
            if (isInColumn(above) && isInColumn(lines[i]) && IsInSentence(above, lines[i])) {
                ++goingOn;
                wordCount += above.wordCount;
                withoutRoom += end - above.right < lines[i].firstWordWidth + height ? 1 : 0;
            }
        }
        // Nobody makes a column for two words: so short are the fields of a record in a program.
        return withoutRoom >= several && withoutRoom * 4 >= goingOn * 3 && wordCount > 2 * goingOn
                   ? VObj::COptional<int32_t>(end)
                   : std::nullopt;
    }
    /// As far as any line goes, or others above and below. Where several lines of sentences end together, it ends
    /// there, and where several go on in the next line, most for want of room.
    CEdges FindColumn() {
        constexpr std::ptrdiff_t several = 3;
        const auto endsLate = [this](const CLine& line) { return std::abs(line.right - edges.right) < 0.7 * height; };
        isJustified = lines.size() > 3 && std::ranges::count_if(lines, endsLate) * 2 > std::ssize(lines);
        const auto ends =
            std::ranges::count_if(lines, [&](const CLine& line) { return line.IsProse() && endsLate(line); });
        std::ptrdiff_t goingOn = 0;
        std::ptrdiff_t withoutRoom = 0;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            if (lines[i - 1].IsProse() && lines[i].beginsSmall) {
                ++goingOn;
                withoutRoom += ReachesEdge(lines[i - 1], lines[i]) ? 1 : 0;
            }
        }
        const CEdges own = GetExtremes(lines);
        return text.room.IsEmpty() || ends >= several || (withoutRoom >= several && withoutRoom * 4 >= goingOn * 3)
                   ? own
                   : CEdges{std::min(own.left, text.room.left), std::max(own.right, text.room.right)};
    }
    /// Lines that end together and begin anywhere have it before them, and centred ones on both sides.
    void FindRoom(std::span<CLine> passage, const CEdges& column) const {
        const auto countBeside = [&](int32_t edge, int32_t CLine::*side) {
            return std::ranges::count_if(passage,
                                         [&](const CLine& line) { return std::abs(line.*side - edge) < 0.2 * height; });
        };
        const CLine& first = passage.front();
        std::ptrdiff_t atLeft = 0;  // the first line of a paragraph may begin elsewhere
        for (const CLine& line : passage) {
            atLeft = std::max(atLeft, countBeside(line.left, &CLine::left));
        }
        const auto atRight = countBeside(std::ranges::max(passage, {}, &CLine::right).right, &CLine::right);
        const bool areCentred =
            atLeft * 3 <= std::ssize(passage) * 2 && std::ranges::all_of(passage, [&](const CLine& line) {
                return std::abs(line.left + line.right - first.left - first.right) < 0.7 * height;
            });
        const bool areFromRight = passage.size() > 2 && atRight == std::ssize(passage) && atLeft * 2 <= atRight;
        for (CLine& line : passage) {
            line.isFromRight = areFromRight;
            line.isCentred = areCentred;
            const int32_t before = atRight > atLeft || areCentred ? line.left - column.left : 0;
            line.room = before + (atRight > atLeft ? 0 : column.right - line.right);
        }
    }
    /// Those of an index end with their pages, and stand below the letter that they begin with.
    void FindEntries() {
        constexpr std::ptrdiff_t fewest = 3;
        const auto endsWithPage = [](const CLine& line) {
            return !line.letters.empty() && IsDigit(line.letters.back());
        };
        const auto count = std::ranges::count_if(lines, endsWithPage);
        const bool areShort = HaveFewWords(lines);
        const bool havePages = count >= fewest && count * 3 >= std::ssize(lines) * 2 && areShort;
        char16_t initial = 0;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const CLine& above = lines[i - 1];
            CLine& line = lines[i];
            const char16_t first = line.letters.empty() ? u'\0' : ToSmallLetter(line.letters.front());
            const bool isBelowLetter = above.letters.size() == 1 && IsCapital(above.letters.front());
            if (isBelowLetter) {
                const bool isBelow = std::abs(line.left - above.left) < height && line.letters.size() > 1;
                initial = isBelow ? ToSmallLetter(above.letters.front()) : u'\0';
            }
            line.isApart = line.isApart || (initial != 0 && first == initial && areShort) ||
                           (havePages && (isBelowLetter || endsWithPage(above)) && !IsDigit(first));
        }
    }
    void FindSpare() {
        constexpr std::size_t several = 3;
        VObj::CArray<double> rooms;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const CLine& above = lines[i - 1];
            if (above.IsProse() && lines[i].beginsSmall && !LooksDifferent(above, lines[i]) &&
                !IsFarBelow(above, lines[i])) {
                rooms.push_back(above.room - lines[i].firstWordWidth - height);
            }
        }
        if (rooms.size() >= several) {
            std::ranges::sort(rooms);
            spare = std::max(rooms[rooms.size() - 1 - rooms.size() / 8], 0.0);
        }
    }
    /// As the lines of addresses do.
    static bool HaveFewWords(std::span<const CLine> passage) {
        std::ptrdiff_t wordCount = 0;
        std::ranges::for_each(passage, [&](const CLine& line) { wordCount += line.wordCount; });
        return wordCount < 5 * std::ssize(passage);
    }
    /// Beside a picture several lines end together, or stretched ones begin together, but not where those above in
    /// their passage did.
    bool IsSetElsewhere(std::size_t begin, std::size_t index) const {
        constexpr std::size_t proving = 3;
        if (index + proving > lines.size()) {
            return false;
        }
        const std::span own = std::span(lines).subspan(index, proving);
        const std::size_t first = index - std::min(index - begin, proving);
        const CEdges above = GetExtremes(std::span(lines).subspan(first, index - first));
        const auto isMoved = [&](int32_t edge, int32_t CLine::*side) {
            return std::abs(own.front().*side - edge) > 3 * height && std::ranges::all_of(own, [&](const CLine& line) {
                       return std::abs(line.*side - own.front().*side) < 0.7 * height;
                   });
        };
        const CLine& last = lines[index - 1];
        const bool canBeginElsewhere = index - begin > 1 && !last.isItem && IsInSentence(last, own.front()) &&
                                       std::abs(last.right - own.front().right) < 0.7 * height &&
                                       std::abs(last.left - own.front().left) > 3 * height;
        return isMoved(above.right, &CLine::right) || (canBeginElsewhere && isMoved(above.left, &CLine::left));
    }
    static CEdges GetExtremes(std::span<const CLine> passage) {
        return {std::ranges::min(passage, {}, &CLine::left).left, std::ranges::max(passage, {}, &CLine::right).right};
    }
    /// One line that reaches further than all others does not count.
    CEdges GetEdges() const {
        VObj::CArray<int32_t> lefts;
        VObj::CArray<int32_t> rights;
        for (const CLine& line : lines) {
            lefts.push_back(line.left);
            rights.push_back(line.right);
        }
        std::ranges::sort(lefts);
        std::ranges::sort(rights, std::ranges::greater());
        const std::size_t index = lines.size() > 4 ? 1 : 0;
        return {lefts[index], rights[index]};
    }
    /// Not before the next name of a list, as in "Agency: ..." and "Action: ...".
    std::ptrdiff_t CountEnds(std::span<const CLine> passage) const {
        std::ptrdiff_t count = 0;
        for (std::size_t i = 1; i < passage.size(); ++i) {
            const bool isListed = passage[i - 1].endsSentence && passage[i].beginsWithName;
            count += !isListed && HadRoom(passage[i - 1], passage[i]) ? 1 : 0;
        }
        return count;
    }
    static std::ptrdiff_t CountInSentences(std::span<const CLine> passage) {
        std::ptrdiff_t count = 0;
        for (std::size_t i = 1; i < passage.size(); ++i) {
            count += IsInSentence(passage[i - 1], passage[i]) ? 1 : 0;
        }
        return count;
    }
    /// Whether sentences go on from line to line, and nearly every line ends where the next word doesn't fit: the
    /// passage is set narrower than its column.
    bool IsFull(std::span<const CLine> passage) const {
        return passage.size() > 3 && CountEnds(passage) * 4 < std::ssize(passage) &&
               CountInSentences(passage) * 2 >= std::ssize(passage);
    }
    /// None of an address's short lines goes on in the next one, though some begin with a small letter, as that of a
    /// mailbox does. One that had room for the next word proves it, or a number in each, or a name with a colon, or a
    /// street above its town. Narrow columns have short lines too, but most of their sentences go on, and hardly any
    /// had room.
    bool AreApart(std::span<const CLine> passage) const {
        const auto hasNumber = [](const CLine& line) { return line.hasDigit || line.hasAddress; };
        return passage.size() > 1 && HaveFewWords(passage) &&
               (CountInSentences(passage) <= std::max<std::ptrdiff_t>(1, std::ssize(passage) / 4) ||
                CountEnds(passage) * 2 >= std::ssize(passage)) &&
               (CountEnds(passage) > 0 || std::ranges::all_of(passage.subspan(1), hasNumber) ||
                std::ranges::all_of(passage, &CLine::hasName) || HasTown(passage));
    }

    /// With its code, below a street with the number of a house.
    static bool HasTown(std::span<const CLine> passage) {
        return CountInSentences(passage) == 0 &&
               std::ranges::adjacent_find(passage, [](const CLine& above, const CLine& line) {
                   return above.hasDigit && !above.hasCode && line.hasCode;
               }) != passage.end();
    }

    /// Asks the lines behind those that surely end a paragraph.
    void FindWayOfStarting() {
        std::array<int32_t, 4> votes{};
        for (std::size_t i = 1; i + 1 < lines.size(); ++i) {
            const CLine& above = lines[i - 1];
            if (!above.isBroken && (IsFarBelow(above, lines[i]) || IsShort(above, lines[i])) &&
                !IsShort(lines[i], lines[i + 1])) {
                const double step = lines[i].left - lines[i + 1].left;
                const EFirstLine way = step > 0.6 * height    ? EFirstLine::Indented
                                       : step < -0.6 * height ? EFirstLine::Hanging
                                                              : EFirstLine::Flush;
                ++votes[static_cast<std::size_t>(way)];
            }
        }
        firstLine = static_cast<EFirstLine>(std::ranges::max_element(votes) - votes.begin());
    }

    void FindWayOfItems() {
        doItemsHang = std::ranges::adjacent_find(lines, [this](const CLine& above, const CLine& line) {
                          const double step = line.left - above.left;
                          return above.isItem && !line.isItem && step > 0.8 * height && step < 12 * height &&
                                 !IsFarBelow(above, line);
                      }) != lines.end();
    }

    /// Most lines are those of a program, have columns that are made of blanks, or end early, which on scans may mean
    /// other things. The last one before a gap does so in any text.
    bool IsListing() const {
        std::ptrdiff_t count = 0;
        std::ptrdiff_t all = 0;
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const CLine& above = lines[i - 1];
            if (IsFarBelow(above, lines[i])) {
                continue;
            }
            ++all;
            const bool hasColumns = above.wordsBehindGap > 0 || lines[i].wordsBehindGap > 0;
            count += hasColumns || above.isOfProgram || (!text.fonts.empty() && HadRoom(above, lines[i])) ? 1 : 0;
        }
        return face == EFace::Monospaced && 3 * count > 2 * all;
    }

    bool Begins(std::size_t index) const {
        const CLine& above = lines[index - 1];
        const CLine& line = lines[index];
        const CLine& first = lines[paragraph];
        if (first.initialBottom > line.baseline - 0.5 * height && line.baseline > first.baseline + 0.5 * height &&
            line.left > first.left + height) {
            return false;
        }
        if (above.isOfProgram && line.isOfProgram) {
            return true;
        }
        if (GoesOnInWord(above, line)) {
            return false;
        }
        const bool isInSentence = IsInSentence(above, line);
        const VObj::COptional<int32_t>& number = lines[paragraph].number;
        if (number && line.number == *number + 1) {  // notes have no other marks
            return true;
        }
        if (lines[paragraph].beginsWithName && line.beginsWithName && EndsEntry(index)) {
            return true;
        }
        constexpr std::size_t longestValue = 16;
        if (line.letters == above.letters && line.letters.size() <= longestValue) {  // as "none" in a form
            return true;
        }
        if (LooksDifferent(above, line) || IsFarBelow(above, line) || IsFarBelowWhereUnsure(above, line) ||
            IsFurtherRight(above, line) || IsDisplayed(above, line) || IsBeside(above, line) || BeginsItem(index)) {
            return true;
        }
        if (above.isBroken || GoesOnInBrackets(above, line) || GoesOnInItem(index)) {
            return false;
        }
        const bool isRow = above.hasBlank || line.hasBlank || AreRows(above, line);
        const bool isAddressBelow = line.isAddress && (!above.goesOn || above.isAddress || IsOtherWeight(above, line));
        return above.hasLeader || AreTwoRows(above, line) || isAddressBelow || (line.isApart && !StaysInItem(index)) ||
               LeavesItem(index) || HadRoomForMore(above, line) || (!isInSentence && (isRow || IsShort(above, line))) ||
               StartsLikeOthers(index);
    }
    /// Whether what is told of a name may end before the next one, as in "Present: ..." and "Apologies: ...": with a
    /// sentence, or where the next line begins below the name and isn't the rest of one.
    bool EndsEntry(std::size_t index) const {
        const CLine& above = lines[index - 1];
        return above.endsSentence || (!IsInSentence(above, lines[index]) && !above.letters.ends_with(u',') &&
                                      std::abs(lines[index].left - lines[paragraph].left) < 0.5 * height);
    }
    /// However far apart the lines of a heading stand.
    static bool GoesOnInWord(const CLine& above, const CLine& line) {
        const auto [smaller, larger] = std::minmax(above.size, line.size);
        const double distance = line.baseline - above.baseline;
        return above.isBroken && line.beginsSmall && larger < 1.2 * smaller && distance > 0.8 * larger &&
               distance < 2.2 * larger;
    }
    /// A sentence may stand far behind its marker of one or two words, but only its first line does, and it has more
    /// than a few words.
    static bool AreRows(const CLine& above, const CLine& line) {
        constexpr int32_t few = 3;
        const CLine& row = above.wordsBehindGap > 0 ? above : line;
        return (above.wordsBehindGap > 0 && line.wordsBehindGap > 0) ||
               (row.wordsBehindGap > 0 && (row.wordsBehindGap <= few || row.wordCount - row.wordsBehindGap >= few));
    }
    /// Whether no sentence goes on from one to the other, also where the lower one begins with a small letter: a line
    /// to fill in, a price behind its dish, or names above their values.
    static bool AreTwoRows(const CLine& above, const CLine& line) {
        return (above.hasBlank && above.wordCount == 1) || above.endsWithAmount ||
               (above.wordsBehindGap > 0 && line.wordsBehindGap > 0);
    }
    /// A number, a letter or a dash may stand first in any line. It begins an item where the line above ended, or below
    /// another item, or further to the left than a bullet, as no line of its item does.
    bool BeginsItem(std::size_t index) const {
        const CLine& above = lines[index - 1];
        const CLine& line = lines[index];
        const CLine& first = lines[paragraph];
        const bool isEnd = line.hasBullet || above.endsSentence || (!IsInSentence(above, line) && HadRoom(above, line));
        const bool isSure = line.hasBullet && above.endsSentence;  // however far in
        return line.isItem && ((isEnd && (isSure || line.left <= edges.left + 6 * height)) ||
                               (first.isItem && std::abs(line.left - first.left) < 0.5 * height) ||
                               (first.hasBullet && line.left < first.left - height));
    }
    /// Where lines of items stand behind their markers, others belong to none, unless the item's sentence goes on there
    /// for want of room.
    bool LeavesItem(std::size_t index) const {
        const auto isBehindMarker = [&](const CLine& line) {
            return line.left >= lines[paragraph].left + 0.8 * height;
        };
        const CLine& above = lines[index - 1];
        const bool canLeave = index - 1 == paragraph || isBehindMarker(above);
        const bool goesOn = IsInSentence(above, lines[index]) && !HadRoom(above, lines[index]);
        return doItemsHang && lines[paragraph].isItem && canLeave && !goesOn && !isBehindMarker(lines[index]);
    }
    /// What stands behind an item's marker belongs to it, however few words its lines have.
    bool StaysInItem(std::size_t index) const {
        return lines[paragraph].isItem && lines[index].left >= lines[paragraph].left + 0.8 * height;
    }
    /// Where the item's sentence had no room any more. Other items of its list may all be shorter.
    bool GoesOnInItem(std::size_t index) const {
        const CLine& above = lines[index - 1];
        const CLine& line = lines[index];
        return StaysInItem(index) && above.IsProse() && line.beginsSmall && ReachesEdge(above, line);
    }
    /// What one line opens, the next one closes.
    static bool GoesOnInBrackets(const CLine& above, const CLine& line) {
        const std::size_t open = above.letters.find_last_of(u"()");
        const std::size_t close = line.letters.find_first_of(u"()");
        return open != above.letters.npos && above.letters[open] == u'(' && close != line.letters.npos &&
               line.letters[close] == u')' && line.beginsSmall;
    }
    static bool IsInSentence(const CLine& above, const CLine& line) {
        const bool goesOn = !line.isItem && (line.letters.starts_with(u'(') || above.letters.ends_with(u','));
        return above.isBroken || (!above.endsSentence && (line.beginsSmall || (above.IsProse() && goesOn)));
    }
    bool LooksDifferent(const CLine& above, const CLine& line) const {
        const auto differ = [](double a, double b, double ratio) {
            return a != 0 && b != 0 && std::max(a, b) > ratio * std::min(a, b);
        };
        // A dish may stand right above what it is made of, which begins with a small letter. Its line isn't full.
        const bool hasOtherSlant = above.isItalic && line.isItalic && *above.isItalic != *line.isItalic;
        const bool isFullProse = above.IsProse() && !HadRoom(above, line);
        return IsInSentence(above, line) && !hasOtherSlant
                   ? differ(above.size, line.size, text.fonts.empty() || isFullProse ? 1.4 : 1.2)
                   : differ(above.size, line.size, text.fonts.empty() ? 1.2 : 1.07) ||
                         differ(above.weight, line.weight, 1.35) || IsOtherInk(above, line);
    }
    /// As files tell it: a heading may stand right above a text that begins with a small letter.
    bool IsOtherWeight(const CLine& above, const CLine& line) const {
        return !text.fonts.empty() && above.weight * line.weight == 2;
    }
    /// Black and a colour: thin strokes of one ink look paler, but none of a scan has such a tint.
    static bool IsOtherInk(const CLine& above, const CLine& line) {
        constexpr int32_t colored = 80;
        constexpr int32_t black = 30;
        const auto [least, most] =
            std::minmax({above.ink ? GetTint(*above.ink) : 0, line.ink ? GetTint(*line.ink) : 0});
        return above.ink && line.ink && least < black && most > colored;
    }
    /// Than usual, as those of headings are.
    bool HasLargeLetters(const CLine& line) const { return SmallPart * line.size > 1.2 * height; }
    /// No line goes on so far to the left of where it began: a date at the right edge has a salutation below it.
    bool IsFurtherRight(const CLine& above, const CLine& line) const {
        return 2 * (above.left - edges.left) > edges.right - edges.left &&
               3 * (above.left - line.left) > edges.right - edges.left;
    }
    /// In the middle of its column, below one that begins at the left and ends early: as a formula or an example does.
    bool IsDisplayed(const CLine& above, const CLine& line) const {
        const double far = 6 * height;
        const double before = line.left - edges.left;
        const double behind = edges.right - line.right;
        return above.left < edges.left + far && edges.right - above.right > far && before > far && behind > far &&
               line.left > above.left + far && std::abs(before - behind) < 3 * height;
    }
    /// As the texts of two cells that became one do.
    bool IsBeside(const CLine& above, const CLine& line) const {
        return line.left > above.right && line.baseline - above.baseline < 0.5 * height;
    }
    /// Larger letters stand further apart. Those of one sentence are equally large, though worn ones may seem smaller.
    bool IsFarBelow(const CLine& above, const CLine& line) const {
        const double size = IsInSentence(above, line) && above.IsProse() ? std::max(above.size, line.size) : line.size;
        const double ratio = std::max(GetNarrowing(size), SmallPart * line.size / height);
        const double usual = std::max(distance * ratio, HasLargeLetters(line) ? 1.2 * line.size : 0.0);
        return distance != 0 && line.baseline - above.baseline >
                                    usual + std::max(0.5 * height, 0.14 * usual) + (line.hasRaised ? 0.5 * height : 0);
    }
    /// Where no sentence goes on in a second line, nothing tells what is usual. Few lines are set so far apart.
    bool IsFarBelowWhereUnsure(const CLine& above, const CLine& line) const {
        const bool isExample = !above.goesOn && above.left > line.left + 10 * height;  // further in than any first line
        const bool mayEnd = above.wordCount < 3 || above.letters.ends_with(u')') || isExample;
        return !isDistanceSure && (above.endsSentence || (mayEnd && !line.beginsSmall)) &&
               line.baseline - above.baseline > 1.8 * line.size;
    }
    /// The column had room for the next word.
    bool HadRoom(const CLine& line, const CLine& next) const {
        return line.room > next.firstWordWidth + height + (line.endsSentence ? 0 : spare);
    }
    /// Somebody may end a line early within a sentence, but not that early. Sentences that are set narrower than the
    /// column go on, but those in the middle were broken there on purpose.
    bool HadRoomForMore(const CLine& line, const CLine& next) const {
        const bool isRow = line.wordsBehindGap > 0 && next.left < line.left + height;
        const bool goesOn = line.isFull && line.IsProse() && next.beginsSmall && !line.isCentred && !isRow &&
                            !IsOtherWeight(line, next);
        return !goesOn && line.room > (line.isCentred ? 1 : 2) * next.firstWordWidth + 6 * height;
    }
    /// The line had room for the next word. Where lines are stretched, as those of headings are not, it ends before the
    /// edge, which for a passage set narrower is where a neighbour ends too.
    bool IsShort(const CLine& line, const CLine& next) const {
        const double earliest = face == EFace::Monospaced ? 3 : 1.5;  // blanks may end a line, too
        const auto endsWith = [&](const CLine& other) { return std::abs(line.right - other.right) < 0.5 * height; };
        const bool isFull = endsWith(next) || (&line != lines.data() && endsWith(*(&line - 1)));
        return HadRoom(line, next) ||
               (isJustified && !HasLargeLetters(line) && edges.right - line.right > earliest * height &&
                !(isFull && std::abs(line.left - next.left) < 0.7 * height));
    }
    bool StartsLikeOthers(std::size_t index) const {
        const CLine& above = lines[index - 1];
        const CLine& line = lines[index];
        const double step = line.left - above.left;
        const bool canHang = firstLine == EFirstLine::Hanging;
        if (IsInSentence(above, line) || line.isFromRight || (above.isStart && (canHang || above.isItem))) {
            return false;
        }
        if (canHang && step < -0.8 * height) {
            return line.left <= edges.left + 0.8 * height;
        }
        const bool isAlone = index + 1 == lines.size() || lines[index + 1].left < line.left - 0.6 * height ||
                             IsShort(line, lines[index + 1]);
        return step > 0.8 * height && step < 12 * height && isAlone;
    }
};

}  // namespace

/// Lines that run to the left are seen in a mirror.
VObj::CArray<bool> FindParagraphStarts(const CRecognizedText& text) {
    if (!IsMostlyRightToLeft(text.text)) {
        return CParagraphStarts(text).Get();
    }
    const auto turn = [](const VObj::CRect& rect) {
        return rect.IsEmpty() ? rect : VObj::CRect{-rect.right, rect.top, -rect.left, rect.bottom};
    };
    CRecognizedText mirrored = text;
    mirrored.room = turn(text.room);
    std::ranges::for_each(mirrored.lines, [&](CRecognizedLine& line) { line.rect = turn(line.rect); });
    std::ranges::for_each(mirrored.chars, [&](CRecognizedChar& character) { character.rect = turn(character.rect); });
    return CParagraphStarts(mirrored).Get();
}

}  // namespace TextLayout
