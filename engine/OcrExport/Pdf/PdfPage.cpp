#include "OcrExport/Pdf/PdfPage.h"

#include "OcrExport/Page/Addresses.h"
#include "OcrExport/Page/SmallCapitals.h"
#include "OcrExport/Pdf/PdfObjects.h"
#include "OcrExport/Pdf/PdfPictures.h"
#include "OcrExport/Pdf/PdfScan.h"

#include <unicode/ubidi.h>
#include <unicode/utf16.h>

#include <map>

namespace OcrExport {

namespace {

using DocumentProcessing::ETurn;
using Kavari::TPdfExportMode;
using Kavari::TPdfExportOptions;

class CPageMaker {
public:
    CPageMaker(const CPage& sourcePage, const CPdfPageRules& pageRules) : page(sourcePage), rules(pageRules) {
        made.number = page.number;
        made.pixelSize = page.ToPoints(1);
        made.width = page.ToPoints(page.size.width);
        made.height = page.ToPoints(page.size.height);
        if (rules.Has(TPdfExportOptions::PrepareForInject) && page.converter && page.converter->GetSourceSize()) {
            scan.emplace(page);
            made.pixelSize = scan->GetPixelSize();
            made.width = scan->GetWidth();
            made.height = scan->GetHeight();
        }
    }

    CPdfPage Make() {
        if (page.picture != nullptr && !rules.Has(TPdfExportOptions::PrepareForInject)) {
            drawer.emplace(page, rules, content, made.pictures);
            AddPictures();
        }
        if (rules.mode != TPdfExportMode::ImageOnly) {
            for (const CBlock& block : page.blocks) {
                AddBlock(block, -1);
            }
        }
        made.language = FindLanguage();
        made.blocks = FindBlocks();
        const std::string packed = Deflate(content);
        made.content.assign(packed.begin(), packed.end());
        return std::move(made);
    }

private:
    const CPage& page;
    const CPdfPageRules& rules;
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order{ubidi_open(), &ubidi_close};
    std::optional<CPdfPictureDrawer> drawer;
    /// Which the text is to lie on.
    std::optional<CPdfScan> scan;
    CPdfPage made;
    std::string content;
    int32_t markCount = 0;

    std::array<double, 4> FindBlocks() const {
        VObj::CRect all;
        for (const CBlock& block : page.blocks) {
            const VObj::CRect& rect = block.rect;
            all = all.IsEmpty() ? rect
                                : VObj::CRect{std::min(all.left, rect.left), std::min(all.top, rect.top),
                                              std::max(all.right, rect.right), std::max(all.bottom, rect.bottom)};
        }
        return {page.ToPoints(all.left), page.ToPoints(all.top), page.ToPoints(all.right), page.ToPoints(all.bottom)};
    }

    VObj::CUnicodeString FindLanguage() const {
        std::map<VObj::CUnicodeStringView, int32_t> counts;
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
            std::ranges::for_each(line.words, [&](const CWord& word) { ++counts[word.language]; });
        });
        counts.erase(u"");
        const auto most = std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; });
        return VObj::CUnicodeString(most != counts.end() ? most->first : u"");
    }

    void AddPictures() {
        content += rules.isTagged ? "/Artifact BMC\n" : "";
        if (rules.mode == TPdfExportMode::TextOnImage) {
            drawer->DrawGround();
        } else if (rules.mode != TPdfExportMode::TextAndPictures) {
            drawer->DrawPage();
        } else if (rules.Has(TPdfExportOptions::KeepPictures)) {
            for (const CBlock& block : page.blocks) {
                if (block.content == EContent::Picture) {
                    drawer->DrawPart(block.onPicture);
                }
            }
        }
        content += rules.isTagged ? "EMC\n" : "";
    }

    int32_t AddPart(std::string tag, int32_t parent, int32_t mark = -1, std::string entries = {}) {
        made.parts.push_back({std::move(tag), parent, mark, std::move(entries)});
        return static_cast<int32_t>(made.parts.size()) - 1;
    }

    void AddBlock(const CBlock& block, int32_t parent) {
        AddParagraphs(block, block.content == EContent::Picture ? AddFigure(block, parent) : parent);
        if (block.cells.empty()) {
            return;
        }
        const int32_t table = AddPart("Table", parent);
        int32_t row = -1;
        int32_t top = -1;
        for (const CTableCell& cell : block.cells) {
            row = cell.grid.top == top ? row : AddPart("TR", table);
            top = cell.grid.top;
            const bool isHeading = !cell.content.paragraphs.empty() &&
                                   std::ranges::all_of(cell.content.paragraphs, [](const CParagraph& paragraph) {
                                       return paragraph.role == TextLayout::EStyleRole::TableHeading;
                                   });
            const std::string looks = PdfText("/A<</O/Table/ColSpan ", cell.GetColumnCount(), "/RowSpan ",
                                              cell.GetRowCount(), isHeading ? "/Scope/Column>>" : ">>");
            DrawCell(cell, block.hasLines);
            AddBlock(cell.content, AddPart(isHeading ? "TH" : "TD", row, -1, looks));
        }
    }

    /// What belongs to an item of a list stands in its part, and so do inner lists.
    void AddParagraphs(const CBlock& block, int32_t parent) {
        struct CList {
            int32_t level = 0;
            int32_t part = -1;
            /// The last one.
            int32_t item = -1;
        };
        VObj::CArray<CList> open;
        for (const CParagraph& paragraph : block.paragraphs) {
            const bool isHeading = paragraph.role == TextLayout::EStyleRole::Heading;
            const VObj::COptional<int32_t> level = isHeading ? -1 : paragraph.format.listLevel;
            while (level && !open.empty() && open.back().level > *level) {
                open.pop_back();
            }
            const int32_t outer = open.empty() ? parent : open.back().item;
            if (!rules.isTagged || level.value_or(-1) < 0) {
                AddParagraph(paragraph, block, outer, "P");
                continue;
            }
            if (open.empty() || open.back().level < *level) {
                open.push_back({*level, AddPart("L", outer)});
            }
            open.back().item = AddParagraph(paragraph, block, AddPart("LI", open.back().part), "LBody");
        }
    }

    void DrawCell(const CTableCell& cell, bool hasLines) {
        if (rules.mode != TPdfExportMode::TextAndPictures) {
            return;
        }
        const VObj::CRect& rect = cell.content.rect;
        const std::string place =
            PdfText(page.ToPoints(rect.left), " ", page.ToPoints(page.size.height - rect.bottom), " ",
                    page.ToPoints(rect.right - rect.left), " ", page.ToPoints(rect.bottom - rect.top), " re ");
        if (cell.ground != Kavari::NoColor) {
            AddArtifact(PdfText(PdfColor(cell.ground), "rg ", place, "f"));
        }
        if (hasLines) {
            AddArtifact(PdfText(PdfColor(Kavari::BlackColor), "RG 0.5 w ", place, "S"));
        }
    }
    /// What no tag tells of.
    void AddArtifact(std::string_view operators) {
        content += PdfText(rules.isTagged ? "/Artifact BMC " : "", operators, rules.isTagged ? " EMC\n" : "\n");
    }

    /// Its pixels were drawn with the page's. An empty path marks where it stands. Answers which part it is.
    int32_t AddFigure(const CBlock& block, int32_t parent) {
        if (!rules.isTagged || block.rect.IsEmpty()) {
            return parent;
        }
        const std::string place = GetPlace(block.rect, " ");
        const VObj::CUnicodeString caption = FindCaption(block);
        content += PdfText("/Figure<</MCID ", markCount, ">>BDC ", page.ToPoints(block.rect.left), " ",
                           page.ToPoints(page.size.height - block.rect.bottom), " ",
                           page.ToPoints(block.rect.right - block.rect.left), " ",
                           page.ToPoints(block.rect.bottom - block.rect.top), " re n EMC\n");
        return AddPart("Figure", parent, markCount++,
                       PdfText("/Alt", PdfString(caption), "/A<</O/Layout/Placement/Block/BBox[", place, "]>>"));
    }
    /// What is said of a picture beside it stands for it where it can't be seen.
    VObj::CUnicodeString FindCaption(const CBlock& picture) const {
        const CParagraph* nearest = nullptr;
        int32_t least = page.resolution / 2;
        ForEachText(page.blocks, [&](const CBlock& block) {
            for (const CParagraph& paragraph : block.paragraphs) {
                const VObj::CRect& rect = paragraph.lines.front().rect;
                const int32_t distance = rect.top > picture.rect.top ? std::abs(rect.top - picture.rect.bottom)
                                                                     : std::abs(picture.rect.top - rect.bottom);
                if (paragraph.role == TextLayout::EStyleRole::PictureCaption && distance < least) {
                    nearest = &paragraph;
                    least = distance;
                }
            }
        });
        return nearest != nullptr ? GetText(*nearest) : VObj::CUnicodeString(u"Picture");
    }
    static VObj::CUnicodeString GetText(const CParagraph& paragraph) {
        return VObj::JoinStrings(paragraph.runs, u"", [](const CRun& run) { return run.text; });
    }
    /// The corners, in points.
    std::string GetPlace(const VObj::CRect& rect, std::string_view between) const {
        return PdfText(page.ToPoints(rect.left), between, page.ToPoints(page.size.height - rect.bottom), between,
                       page.ToPoints(rect.right), between, page.ToPoints(page.size.height - rect.top));
    }

    /// What stands in a picture is seen there.
    bool IsShown(const CBlock& block) const { return rules.ShowsText() && block.content != EContent::Picture; }

    /// Answers which part it is.
    int32_t AddParagraph(const CParagraph& paragraph, const CBlock& block, int32_t parent, std::string_view usualTag) {
        const bool isHeading = paragraph.role == TextLayout::EStyleRole::Heading;
        const int32_t level = std::clamp(paragraph.level, 1, 6);
        if (isHeading) {
            made.headings.push_back(
                {level, page.ToPoints(page.size.height - paragraph.lines.front().rect.top), GetText(paragraph)});
        }
        int32_t mark = -1;
        int32_t part = -1;
        if (rules.isTagged) {
            const std::string tag = isHeading ? PdfText("H", level) : std::string(usualTag);
            mark = markCount++;
            part = AddPart(tag, parent, mark);
            content += IsShown(block) ? "" : PdfText("/", tag, "<</MCID ", mark, ">>BDC\n");
        }
        content += IsShown(block) ? "" : "BT 3 Tr\n";
        for (const CLine& line : paragraph.lines) {
            AddLine(line, block, mark);
        }
        content += IsShown(block) ? "" : rules.isTagged ? "ET EMC\n" : "ET\n";
        return part;
    }

    /// Readers expect a line as it is seen: its words from left to right, each with the blank after it, the characters
    /// of a word in the order that is seen, brackets mirrored. They turn right-to-left text back themselves.
    void AddLine(const CLine& line, const CBlock& block, int32_t mark) {
        const UBiDiLevel direction = GetDirection(line.text);
        const ETurn turn = block.turn;
        VObj::CArray<CWord> words = line.words;
        std::ranges::sort(words, {}, [&](const CWord& word) {
            const VObj::CRect& rect = word.rect;
            return turn == ETurn::Clockwise          ? -rect.bottom
                   : turn == ETurn::CounterClockwise ? rect.top
                   : turn == ETurn::UpsideDown       ? -rect.right
                                                     : rect.left;
        });
        const double size = std::max(std::round(line.size / 2.0) / 10, 1.0);
        content += IsShown(block) ? "" : PdfText("/F ", size, " Tf\n");
        for (const CWord& word : words) {
            const auto text = line.GetText(word);
            const CPdfWordPlace place = FindPlace(word, turn);
            if (IsShown(block)) {
                ShowWord(line, word, place, turn, mark);
            } else {
                const bool goesOn = line.breaksWord && word.end == line.words.back().end;
                AddHiddenWord(Reorder(text, direction) + (goesOn ? u"" : u" "), size, place);
            }
            if (const auto address = rules.Has(TPdfExportOptions::DontExportLink) ? std::nullopt : FindAddress(text)) {
                made.links.push_back(
                    {{page.ToPoints(word.rect.left), page.ToPoints(page.size.height - word.rect.bottom),
                      page.ToPoints(word.rect.right), page.ToPoints(page.size.height - word.rect.top)},
                     address->target,
                     rules.isTagged ? static_cast<int32_t>(made.parts.size()) - 1 : -1});
            }
        }
    }

    static UBiDiLevel GetDirection(VObj::CUnicodeStringView text) {
        return ubidi_getBaseDirection(text.data(), static_cast<int32_t>(text.size())) == UBIDI_RTL ? 1 : 0;
    }
    VObj::CUnicodeString Reorder(VObj::CUnicodeStringView text, UBiDiLevel direction) const {
        const auto length = static_cast<int32_t>(text.size());
        VObj::CUnicodeString seen(text.size(), u'\0');
        UErrorCode error = U_ZERO_ERROR;
        ubidi_setPara(order.get(), text.data(), length, direction, nullptr, &error);
        ubidi_writeReordered(order.get(), seen.data(), length, UBIDI_DO_MIRRORING, &error);
        return U_SUCCESS(error) != 0 ? seen : VObj::CUnicodeString(text);
    }

    CPdfWordPlace FindPlace(const CWord& word, ETurn turn) const {
        return scan ? scan->Find(FindWordRun(word, turn))
                    : CPdfWordPlace{FindWordPlace(page, word, turn), std::string(PdfDirection(turn))};
    }

    void AddHiddenWord(VObj::CUnicodeStringView seen, double size, const CPdfWordPlace& place) {
        // The fonts' one glyph is half as wide as it is high; the scaling makes the word as wide as its picture.
        const auto count =
            std::ranges::count_if(seen, [](char16_t unit) { return unit != u' ' && !U16_IS_TRAIL(unit); });
        const double scale = 200 * place.width / (size * static_cast<double>(std::max<std::ptrdiff_t>(count, 1)));
        made.hasHiddenText = true;
        content += PdfText(std::round(10 * scale) / 10, " Tz ", place.direction, " ", place.x, " ", place.y, " Tm");
        AddCodes(seen, size);
    }

    void AddCodes(VObj::CUnicodeStringView seen, double size) {
        bool isRare = false;
        content += "<";
        for (std::size_t i = 0; i < seen.size();) {
            UChar32 character = 0;
            U16_NEXT(seen.data(), i, seen.size(), character);
            character = U_IS_SURROGATE(character) ? 0xFFFD : character;  // half of one that is damaged
            if ((character > 0xFFFF) != isRare) {
                isRare = !isRare;
                content += PdfText(">Tj/", isRare ? "R " : "F ", size, " Tf<");
            }
            content +=
                PdfHex(isRare ? GetRareCode(static_cast<uint32_t>(character)) : static_cast<uint32_t>(character));
        }
        content += isRare ? PdfText(">Tj/F ", size, " Tf\n") : ">Tj\n";
    }
    uint32_t GetRareCode(uint32_t character) {
        const auto known = std::ranges::find(made.rareCharacters, character);
        const auto code = static_cast<uint32_t>(known - made.rareCharacters.begin()) + 1;
        if (known == made.rareCharacters.end()) {
            made.rareCharacters.push_back(character);
        }
        return code;
    }

    /// One piece for each part of the word that looks alike.
    void ShowWord(const CLine& line, const CWord& word, const CWordPlace& place, ETurn turn, int32_t mark) {
        const auto text = line.GetText(word);
        const bool isCutOut = word.isDoubtful && rules.Has(TPdfExportOptions::ReplaceUncertainWordsWithImage) && drawer;
        if (isCutOut) {
            content += rules.isTagged ? "/Artifact BMC\n" : "";
            drawer->DrawWord(word.rect);
            content += rules.isTagged ? "EMC\n" : "";
        }
        const bool canCut = turn == ETurn::None && GetDirection(line.text) == 0;
        const bool isLink = rules.hyperlinksColor && FindAddress(text);
        for (int32_t from = word.begin; from < word.end;) {
            const auto& run = line.params.GetRun(from);
            int32_t to = canCut ? std::min(run.end, word.end) : word.end;
            CPdfPage::CText shown = MakeText(run.value);
            shown.text = line.text.substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
            if (run.value.isSmallCapitals && canCut) {
                const CShownCapitals capitals = ShowSmallCapitals(shown.text);
                shown.text = capitals.text;
                shown.size *= capitals.scale;
                to = from + static_cast<int32_t>(shown.text.size());
            }
            shown.color = isLink ? Kavari::CBlockColor{rules.hyperlinksColor->value} : GetColor(run.value, word);
            const bool isWhole = from == word.begin && to == word.end;
            const auto rectOf = [&](int32_t i) { return line.chars[static_cast<std::size_t>(i)].rect; };
            shown.x = isWhole ? place.x : page.ToPoints(rectOf(from).left);
            shown.y = place.y;
            shown.width = isWhole ? place.width : page.ToPoints(rectOf(to - 1).right - rectOf(from).left);
            shown.turn = turn;
            shown.mark = mark;
            shown.isHidden = isCutOut;
            if (turn == ETurn::None) {
                // A ground goes on up to the next word, if that has it, too.
                const bool goesOn = canCut && to == word.end && to + 1 < std::ssize(line.text) &&
                                    line.params.GetRun(to).value.backgroundColor == run.value.backgroundColor &&
                                    rectOf(to + 1).left > rectOf(from).left;
                DrawLooks(run.value, shown,
                          goesOn ? page.ToPoints(rectOf(to + 1).left - rectOf(from).left) : shown.width);
                // A word that was raised on the page has its place up there.
                const bool wasRaised =
                    isWhole && run.value.isSuperscript &&
                    (line.rect.bottom - word.rect.bottom) * 10 > 3 * (line.rect.bottom - line.rect.top);
                shown.y = wasRaised ? place.y : shown.y;
            }
            made.texts.push_back(std::move(shown));
            from = to;
        }
    }
    static CPdfPage::CText MakeText(const TextLayout::CCharParams& params) {
        CPdfPage::CText text;
        text.font = params.fontName;
        text.isBold = params.isBold;
        text.isItalic = params.isItalic;
        text.size = params.size / 20.0;
        return text;
    }
    /// What a font doesn't show: the ground, lines, and whether letters stand higher or lower.
    void DrawLooks(const TextLayout::CCharParams& params, CPdfPage::CText& shown, double groundWidth) {
        const auto fill = [&](Kavari::CBlockColor color, double from, double to, double width) {
            AddArtifact(PdfText(PdfColor(color), "rg ", shown.x, " ", shown.y + from * shown.size, " ", width, " ",
                                (to - from) * shown.size, " re f"));
        };
        // Over its picture, a text has the ground that is there.
        if (params.backgroundColor != Kavari::NoColor && rules.mode == TPdfExportMode::TextAndPictures) {
            fill(params.backgroundColor, -0.25, 0.95, groundWidth);
        }
        if (params.isUnderlined) {
            fill(shown.color, -0.15, -0.1, shown.width);
        }
        if (params.isStruckOut) {
            fill(shown.color, 0.25, 0.3, shown.width);
        }
        if (params.isSuperscript || params.isSubscript) {
            shown.y += (params.isSuperscript ? 0.33 : -0.14) * shown.size;
            shown.size *= 0.6;
        }
    }
    Kavari::CBlockColor GetColor(const TextLayout::CCharParams& params, const CWord& word) {
        if (params.textColor != Kavari::NoColor) {
            return params.textColor;
        }
        const bool isFromPicture = rules.mode == TPdfExportMode::TextOnImage && drawer &&
                                   rules.Has(TPdfExportOptions::KeepTextAndBackgroundColor);
        return isFromPicture ? drawer->GetLetterColor(word.rect) : Kavari::BlackColor;
    }
};

}  // namespace

std::string_view PdfDirection(ETurn turn) {
    switch (turn) {
        case ETurn::Clockwise:
            return "0 1 -1 0";
        case ETurn::CounterClockwise:
            return "0 -1 1 0";
        case ETurn::UpsideDown:
            return "-1 0 0 -1";
        default:
            return "1 0 0 1";
    }
}

CReadingRules MakeReadingRules(const CPdfPageRules& rules) {
    CReadingRules reading;
    reading.keepsLines = false;
    reading.keepsRunningTitles = rules.Has(TPdfExportOptions::KeepRunningTitles) || !rules.ShowsText();
    reading.keepsColors = rules.Has(TPdfExportOptions::KeepTextAndBackgroundColor);
    reading.colorsCells = true;
    reading.findsLinks = false;  // words are looked at one by one
    reading.takesLabels = rules.mode != TPdfExportMode::TextAndPictures || rules.Has(TPdfExportOptions::KeepPictures);
    reading.recreatesPicture = rules.Has(TPdfExportOptions::RecreateImageWithoutForbiddenPreprocessings);
    return reading;
}

void CPdfPage::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(number, width, height, blocks[0], blocks[1], blocks[2], blocks[3], pixelSize, language,
                      hasHiddenText, content, pictures, parts, rareCharacters, texts, links, headings);
    int32_t marks = 0;
    for (int32_t i = 0; i < static_cast<int32_t>(parts.size()); ++i) {
        const CPart& part = parts[static_cast<std::size_t>(i)];
        archive.Check(part.parent >= -1 && part.parent < i && (part.mark == -1 || part.mark == marks));
        marks += part.mark >= 0 ? 1 : 0;
    }
    for (const CText& text : texts) {
        archive.Check(text.mark >= -1 && text.mark < marks);
    }
    for (const CLink& link : links) {
        archive.Check(link.part >= -1 && link.part < std::ssize(parts));
    }
}

CPdfPage PreparePage(const CPage& page, const CPdfPageRules& rules) {
    return CPageMaker(page, rules).Make();
}

}  // namespace OcrExport
