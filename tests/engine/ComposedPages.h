#pragma once

#include "FakePageData.h"
#include "TextSamples.h"

#include <DocumentProcessing/Blocks.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IDocumentSupplier.h>
#include <TextLayout/Letters.h>
#include <TextLayout/StyleNames.h>

#include <span>

/// Pages that were printed with known fonts and read without a fault, and documents of them in memory.
namespace Tests {

/// In points.
struct CSetting {
    double size = 11;
    bool isBold = false;
    TextLayout::EAlignment alignment = TextLayout::EAlignment::Left;
    double left = 72;
    double right = 520;
    TextLayout::CWordColors colors = {};
    /// Of slanted words, where they have others.
    TextLayout::CWordColors slantedColors = {};
    /// Of slanted letters, in degrees.
    int32_t slant = 14;
    bool hasSerifs = true;
    /// Of the letters, against usual ones.
    double width = 1;
    /// How much room each letter from "a" to "z" takes, in thousandths of the size, as in a real font.
    std::span<const int32_t> widths = {};
    /// How high small letters are, in parts of the size.
    double smallHeight = 0.455;
    /// How much room each letter takes, in parts of the size, where all take the same; 0 elsewhere.
    double pitch = 0;
    /// Of the strokes, against usual ones.
    double weight = 1;
    /// How much thicker or thinner than usual the strokes of words on a worn paper may be.
    double wear = 0;
    /// Of the strokes of bold letters with serifs, in parts of a capital's height.
    double boldWeight = 0.2;
    /// Letters are as high as their font, which is more than their lines are apart, as files may have them.
    bool isFontHigh = false;
    /// Small "l" ends in a bow, as in some faces without serifs.
    bool hasBows = false;
    /// Whether the feet of its letters were measured.
    bool hasFeet = false;
    /// Whether a network has told the looks of its words, whose strokes are all alike.
    bool isTold = false;
    /// Small letters are capitals, too, which are lower.
    bool hasSmallCapitals = false;
    /// Those that were read as small letters.
    VObj::CUnicodeStringView readAsSmall = {};
};

/// A page of 595 by 842 points at 300 dots per inch. Blocks are set from above to below.
class CComposedPage final : public CFakePageData {
public:
    static constexpr int32_t Resolution = 300;
    int32_t resolution = Resolution;
    int32_t colorType = 2;
    /// Whether somebody has asked for the size.
    bool isMeasured = false;

    /// Goes on at a height.
    void MoveTo(double newTop) { top = newTop; }
    /// Begins a block; paragraphs go into it. Its number is its id.
    void BeginBlock(int number);
    /// Lines that end with a "\n" are stretched to the right edge. Words between stars are bold,
    /// those between underscores slanted, and those between "`" underlined. What stands between "^" is small and
    /// raised, between "~" small and lowered.
    void AddParagraph(VObj::CUnicodeStringView text, const CSetting& setting = {});
    /// Puts the block's text into the storage.
    void EndBlock();
    void AddBlock(int number, VObj::CUnicodeStringView text, const CSetting& setting = {}) {
        BeginBlock(number);
        AddParagraph(text, setting);
        EndBlock();
    }

    void AddPicture(double left, double upper, double right, double lower) {
        const auto picture = VObj::CreateObject<DocumentProcessing::IBlock>(u"DocumentProcessing.RasterPictureBlock");
        picture->region->SetRect({Pixels(left), Pixels(upper), Pixels(right), Pixels(lower)});
        layout->root->children.push_back(picture);
    }

    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override { return structure; }
    int32_t GetImageResolution() override { return resolution; }
    int32_t GetImageColorType() override { return colorType; }
    VObj::CSize GetImageSize() override {
        isMeasured = true;
        return {Pixels(595), Pixels(842)};
    }

    const VObj::CPtr<TextLayout::IPageStructure> structure =
        VObj::CreateObject<TextLayout::IPageStructure>(u"Text::PageStructure");

private:
    double top = 100;
    VObj::CPtr<DocumentProcessing::ITextBlock> block;
    TextLayout::CRecognizedText recognized;
    /// How many lines each paragraph has.
    VObj::CArray<std::size_t> lineCounts;

    static int32_t Pixels(double points) { return static_cast<int32_t>(points * Resolution / 72); }
    void AddLine(VObj::CUnicodeStringView line, const CSetting& setting, bool isStretched);
};

/// The room that a letter takes, in parts of its size.
inline double WidthOf(char16_t letter) {
    constexpr VObj::CUnicodeStringView narrow = u"iljtf.,:;'";
    return narrow.find(letter) != narrow.npos ? 0.28 : 0.42 + letter % 7 * 0.03;
}

inline double GetRoom(char16_t letter, const CSetting& setting) {
    const bool isOfFont = !setting.widths.empty() && letter >= u'a' && letter <= u'z';
    return setting.pitch != 0 ? setting.pitch
           : isOfFont         ? setting.widths[static_cast<std::size_t>(letter - u'a')] / 1000.0 * setting.width
                              : WidthOf(letter) * setting.width;
}

inline void CComposedPage::BeginBlock(int number) {
    block = VObj::CreateObject<DocumentProcessing::ITextBlock>(u"DocumentProcessing.TextBlock");
    block->id = IdOf(number);
    recognized = {};
    lineCounts.clear();
}

inline void CComposedPage::AddParagraph(VObj::CUnicodeStringView text, const CSetting& setting) {
    const std::size_t before = recognized.lines.size();
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(u'\n'), text.size());
        AddLine(text.substr(0, end), setting, end < text.size() && setting.alignment == TextLayout::EAlignment::Left);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    lineCounts.push_back(recognized.lines.size() - before);
}

inline void CComposedPage::AddLine(VObj::CUnicodeStringView line, const CSetting& setting, bool isStretched) {
    constexpr VObj::CUnicodeStringView marks = u"*_^~`";
    double width = 0;
    for (const char16_t letter : line) {
        width += marks.find(letter) == marks.npos ? GetRoom(letter, setting) * setting.size : 0;
    }
    const double room = setting.right - setting.left - width;
    const auto blanks = std::max<std::ptrdiff_t>(std::ranges::count(line, u' '), 1);
    double x = setting.left + (setting.alignment == TextLayout::EAlignment::Center  ? room / 2
                               : setting.alignment == TextLayout::EAlignment::Right ? room
                                                                                    : 0);
    const double baseline = top + setting.size;
    top += 1.2 * setting.size;
    recognized.AddLine({Pixels(x), Pixels(baseline - setting.size), Pixels(x + width), Pixels(baseline)});
    bool isBold = setting.isBold;
    bool isItalic = false;
    bool isRaised = false;
    bool isLowered = false;
    bool isUnderlined = false;
    bool isInWord = false;
    for (const char16_t letter : line) {
        isBold ^= letter == u'*';
        isItalic ^= letter == u'_';
        isRaised ^= letter == u'^';
        isLowered ^= letter == u'~';
        isUnderlined ^= letter == u'`';
        if (marks.find(letter) != marks.npos) {
            continue;
        }
        if (letter != u' ' && !isInWord) {
            recognized.AddWord(u"English");
        }
        isInWord = letter != u' ';
        const double advance =
            GetRoom(letter, setting) * setting.size + (isStretched && !isInWord ? room / double(blanks) : 0);
        if (isInWord) {
            constexpr VObj::CUnicodeStringView small = u"acemnorsuvwxz";
            constexpr VObj::CUnicodeStringView low = u"gjpqy,;";
            const double size = isRaised || isLowered ? 0.6 * setting.size : setting.size;
            const double below = isRaised                                                       ? -0.33 * setting.size
                                 : isLowered                                                    ? 0.16 * setting.size
                                 : setting.hasSmallCapitals                                     ? 0
                                 : low.find(letter) != low.npos || (isItalic && letter == u'f') ? 0.2 * setting.size
                                                                                                : 0;
            const bool isSmallCapital = setting.hasSmallCapitals && TextLayout::IsSmallLetter(letter);
            const bool isReadAsSmall = setting.readAsSmall.find(letter) != setting.readAsSmall.npos;
            const char16_t seen = isSmallCapital && !isReadAsSmall ? TextLayout::ToCapital(letter) : letter;
            const double height = (isSmallCapital                     ? 0.53
                                   : small.find(letter) != small.npos ? setting.smallHeight
                                                                      : 0.668) *
                                      size -
                                  (isLowered ? below : std::min(below, 0.0));
            const double filled = !setting.hasSerifs && (letter == u'i' || (letter == u'l' && !setting.hasBows))
                                      ? (isBold ? 0.54 : 0.3)
                                      : 0.9;
            const double highest = setting.isFontHigh ? 1.1 * size : height;
            const double lowest = setting.isFontHigh ? 0.5 * size : below;
            recognized.AddChar({&seen, 1}, {{Pixels(x), Pixels(baseline - highest), Pixels(x + filled * advance),
                                             Pixels(baseline + lowest)},
                                            90,
                                            false});
            // Words with letters below the line are higher, which makes the share of their strokes smaller.
            const auto& word = recognized.words.back();
            int32_t wordTop = INT32_MAX;
            int32_t wordBottom = 0;
            for (int32_t i = word.begin; i < word.end; ++i) {
                wordTop = std::min(wordTop, recognized.chars[static_cast<std::size_t>(i)].rect.top);
                wordBottom = std::max(wordBottom, recognized.chars[static_cast<std::size_t>(i)].rect.bottom);
            }
            // Those of some bold faces without serifs are hardly wider.
            const double weight = !isBold || setting.isTold ? 0.13 : setting.hasSerifs ? setting.boldWeight : 0.165;
            const double worn = 1 + setting.wear * (static_cast<double>(recognized.words.size() % 4) / 1.5 - 1);
            const double stroke = worn * setting.weight * weight * 0.668 * setting.size;
            recognized.words.back().look = {
                Pixels(1000 * stroke) / (wordBottom - wordTop), isItalic ? setting.slant : 0,
                isItalic && setting.slantedColors != TextLayout::CWordColors() ? setting.slantedColors : setting.colors,
                isUnderlined, setting.hasFeet ? (setting.hasSerifs ? 160 : 100) : 0};
            if (setting.isTold) {
                const auto tell = [](bool is) { return is ? 99 : 1; };
                const bool isTyped = setting.pitch != 0;
                recognized.words.back().look.slant = isItalic ? 10 : 5;
                recognized.words.back().look.seen = {tell(isBold), tell(isItalic), tell(!setting.hasSerifs && !isTyped),
                                                     tell(isTyped)};
            }
        }
        x += advance;
    }
}

inline void CComposedPage::EndBlock() {
    using namespace TextLayout;
    VObj::CRect frame{INT32_MAX, INT32_MAX, 0, 0};
    for (const CRecognizedLine& line : recognized.lines) {
        frame = {std::min(frame.left, line.rect.left), std::min(frame.top, line.rect.top),
                 std::max(frame.right, line.rect.right), std::max(frame.bottom, line.rect.bottom)};
    }
    block->region->SetRect(frame);
    layout->root->children.push_back(block);
    texts->SetRecognizedText(block->id, recognized, Synthesis::TParagraphExtraction::SingleLines);
    const auto text = VObj::As<IText>(texts->FindElement(block->id));
    const CParagraphs lines = text->GetParagraphs();
    CParagraphs paragraphs;
    std::size_t next = 0;
    for (const std::size_t count : lineCounts) {
        CParagraph paragraph = *lines[next++];
        const std::shared_ptr<const CRecognizedText> source = paragraph.places.At(0).text;
        for (std::size_t i = 1; i < count; ++i, ++next) {
            paragraph.Append(u"\n", paragraph.params.At(0), {source, source->lines[next].begin - 1});
            paragraph.Append(*lines[next]);
        }
        paragraphs.push_back(std::make_shared<const CParagraph>(std::move(paragraph)));
    }
    text->SetParagraphs(std::move(paragraphs));
}

/// A document of composed pages, which stand in the order of their numbers.
class CComposedDocument final : public TextLayout::IDocumentSupplier {
public:
    const VObj::CPtr<TextLayout::IDocumentGlobalData> data =
        VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    std::map<Kavari::CPageId, VObj::CPtr<CComposedPage>> pages;
    /// Those that can be supplied.
    std::set<Kavari::CPageId> served;
    VObj::CArray<Kavari::CPageId> writtenBack;
    /// One page at most is ever needed.
    std::set<Kavari::CPageId> supplied;

    CComposedPage& AddPage() {
        const Kavari::CPageId id{static_cast<uint32_t>(pages.size()) + 1};
        served.insert(id);
        return *pages.emplace(id, VObj::Make<CComposedPage>()).first->second;
    }

    bool IsReadOnly() const override { return false; }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalDataForWrite() override { return data; }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override { return data; }
    VObj::CArray<Kavari::CPageId> GetAllPageIds() override {
        VObj::CArray<Kavari::CPageId> ids;
        std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page.first; });
        return ids;
    }
    std::set<Kavari::CPageId> GetPageIds() override { return served; }
    void SupplyPage(Kavari::CPageId id) override {
        VObj::Verify(supplied.empty() && served.contains(id));
        supplied.insert(id);
    }
    VObj::CPtr<TextLayout::IPageData> GetSuppliedPageData(Kavari::CPageId id) override {
        VObj::Verify(supplied.contains(id));
        return pages.at(id);
    }
    VObj::CPtr<TextLayout::IPageData> GetPageData(Kavari::CPageId id) override { return pages.at(id); }
    void WriteBackPage(Kavari::CPageId id) override {
        // Another session may look for them at once.
        for (const auto& element : pages.at(id)->texts->GetElements()) {
            for (const auto& paragraph : VObj::As<TextLayout::IText>(element)->GetParagraphs()) {
                for (const auto& run : paragraph->params.GetRuns()) {
                    VObj::Verify(committed.contains(run.value.style));
                }
            }
        }
        writtenBack.push_back(id);
    }
    void CommitGlobalData() override {
        const auto styles = data->GetStyles();
        committed.clear();
        for (int32_t i = 0; i < styles->GetCount(); ++i) {
            if (styles->GetAt(i).name.empty()) {
                styles->SetStyleName(i, TextLayout::MakeStyleName(i));
            }
            committed.insert(styles->GetAt(i).id);
        }
        std::ranges::transform(styles->GetCharacterStyles(), std::inserter(committed, committed.end()),
                               &TextLayout::CCharacterStyle::id);
    }
    void ReleasePage(Kavari::CPageId id) override { VObj::Verify(supplied.erase(id) == 1); }

private:
    std::set<VObj::CGuid> committed;
};

}  // namespace Tests
