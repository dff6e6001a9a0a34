#include "OcrExport/Data/PageDescription.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Files/PackedPicture.h"

namespace OcrExport {

namespace {

using Kavari::TXmlExportOptions;

constexpr std::string_view BlockKinds[] = {"text", "table", "picture", "separator"};

template <VObj::CountedEnum T>
void AddUnless(INotation& notation, std::string_view name, T usual, T value) {
    if (value != usual) {
        notation.Add(name, VObj::EnumValueToName(value));
    }
}

/// Lengths of fonts and paragraphs.
void AddPoints(INotation& notation, std::string_view name, int32_t length, int32_t partsOfPoint) {
    if (length != 0) {
        notation.Add(name, static_cast<double>(length) / partsOfPoint);
    }
}

void AddColor(INotation& notation, std::string_view name, Kavari::CBlockColor color) {
    if (color != Kavari::NoColor) {
        notation.Add(name, u"#" + VObj::FromUtf8(MakeColor(color)));
    }
}

}  // namespace

CReadingRules CPageDescription::GetReadingRules(CDetails details) {
    CReadingRules rules;
    rules.keepsSeparators = true;
    rules.keepsBlocks = true;
    rules.takesLabels = true;
    rules.findsLinks = false;
    rules.usesScanPlaces = details.Has(TXmlExportOptions::WriteOriginalImageCoordinates);
    rules.takesReadings = details.Has(TXmlExportOptions::WriteWordRecognitionVariants) ||
                          details.Has(TXmlExportOptions::WriteCharRecognitionVariants);
    rules.defaultFont = {};  // what nobody knows isn't told
    return rules;
}

CPageDescription::CPageDescription(INotation& pageNotation, CDetails wantedDetails, const CWriterTools& writerTools,
                                   VObj::COptional<Export::CPictureParams> pictureParams)
    : notation(pageNotation), details(wantedDetails), tools(writerTools), pictures(std::move(pictureParams)) {}

void CPageDescription::AddPage(const CPage& page) {
    notation.BeginRecord();
    notation.Add("number", page.number);
    notation.Add("width", page.size.width);
    notation.Add("height", page.size.height);
    notation.Add("resolution", page.resolution);
    notation.AddList("blocks", page.blocks, [&](const CBlock& block) { AddBlock(page, block); });
    notation.EndRecord();
}

void CPageDescription::AddPlace(const VObj::CRect& rect) {
    notation.Add("left", rect.left);
    notation.Add("top", rect.top);
    notation.Add("right", rect.right);
    notation.Add("bottom", rect.bottom);
}

void CPageDescription::AddText(VObj::CUnicodeStringView text) {
    if (Has(TXmlExportOptions::WriteOneCharForTab) || text.find(u'\t') == text.npos) {
        notation.Add("text", text);
    } else {
        notation.Add("text", VObj::JoinStrings(VObj::SplitString(text, u"\t", VObj::EEmptyParts::Keep), u"    "));
    }
}

// Blocks

/// Also what a table's cell holds.
void CPageDescription::AddBlock(const CPage& page, const CBlock& block) {
    notation.Add("kind", VObj::FromUtf8(BlockKinds[static_cast<std::size_t>(block.content)]));
    if (Has(TXmlExportOptions::WriteNameOfBlock)) {
        notation.Add("name", block.id.UnicodeStr());
    }
    const bool hasPlace = !Has(TXmlExportOptions::DontWriteBlocksCoordinates);
    if (hasPlace) {
        AddPlace(block.rect);
    }
    if (Has(TXmlExportOptions::WriteLogicalStructure)) {
        notation.AddIf("isRunningTitle", block.isRunningTitle);
        notation.AddIf("isAside", block.isAside);
    }
    if (block.content == EContent::Picture) {
        AddPictureFile(page, block);
    }
    if (hasPlace && !block.outline.empty()) {
        notation.AddList("corners", block.outline, [&](const VObj::CPoint& corner) {
            notation.Add("x", corner.x);
            notation.Add("y", corner.y);
        });
    }
    if (block.content == EContent::Text || !block.paragraphs.empty()) {
        notation.AddList("paragraphs", block.paragraphs, [&](const CParagraph& paragraph) { AddParagraph(paragraph); });
    } else if (block.content == EContent::Table) {
        notation.AddList("cells", block.cells, [&](const CTableCell& cell) {
            notation.Add("column", cell.grid.left);
            notation.Add("row", cell.grid.top);
            notation.Add("columnCount", cell.GetColumnCount());
            notation.Add("rowCount", cell.GetRowCount());
            AddBlock(page, cell.content);
        });
    }
}

void CPageDescription::AddPictureFile(const CPage& page, const CBlock& block) {
    if (!pictures || page.picture == nullptr) {
        return;
    }
    const CPackedPicture picture = PackPicture(page, block.onPicture, *pictures);
    const VObj::CUnicodeString name = VObj::FromUtf8(Markup("picture", ++pictureCount, ".", picture.type));
    tools.sideFolder.Write(name, {reinterpret_cast<const char*>(picture.bytes.data()), picture.bytes.size()});
    notation.Add("file", tools.sideFolder.GetName() + u"/" + name);
}

// Texts

void CPageDescription::AddParagraph(const CParagraph& paragraph) {
    const TextLayout::CParagraphFormat& format = paragraph.format;
    if (Has(TXmlExportOptions::WriteLogicalStructure)) {
        AddUnless(notation, "role", TextLayout::EStyleRole::Text, paragraph.role);
        if (paragraph.level > 0) {
            notation.Add("level", paragraph.level);
        }
        if (format.listLevel) {
            notation.Add("listLevel", *format.listLevel);
        }
        notation.AddIf("goesOn", format.goesOn);
    }
    if (Has(TXmlExportOptions::WriteParagraphStyles)) {
        if (const VObj::CUnicodeString style = tools.GetStyleName(paragraph.style); !style.empty()) {
            notation.Add("style", style);
        }
        AddUnless(notation, "alignment", TextLayout::EAlignment::Left, format.alignment);
        AddUnless(notation, "justification", TextLayout::EJustification::None, format.justification);
        AddPoints(notation, "indent", format.indent, 100);
        AddPoints(notation, "firstLineIndent", format.firstLineIndent, 100);
        AddPoints(notation, "lineSpacing", format.lineSpacing.value_or(0), 100);
        AddPoints(notation, "spaceBefore", format.spaceBefore, 100);
    }
    notation.AddList("lines", paragraph.lines, [&](const CLine& line) { AddLine(line); });
}

void CPageDescription::AddLine(const CLine& line) {
    AddText(line.text);
    AddPlace(line.rect);
    notation.AddIf("breaksWord", line.breaksWord);
    if (Has(TXmlExportOptions::WriteCharacterFormatting) || Has(TXmlExportOptions::WriteFontStyles)) {
        AddRuns(line);
    }
    notation.AddList("words", line.words, [&](const CWord& word) { AddWord(line, word); });
}

/// Together their texts are that of the line.
void CPageDescription::AddRuns(const CLine& line) {
    notation.AddList("runs", line.params.GetRuns(), [&](const auto& run) {
        AddText(VObj::CUnicodeStringView(line.text).substr(static_cast<std::size_t>(run.begin),
                                                           static_cast<std::size_t>(run.end - run.begin)));
        if (Has(TXmlExportOptions::WriteFontStyles) && !run.value.style.IsNull()) {
            notation.Add("style", tools.styleNames != nullptr
                                      ? tools.styleNames->GetGeneratedStyleNameById(run.value.style)
                                      : run.value.style.UnicodeStr());
        }
        if (Has(TXmlExportOptions::WriteCharacterFormatting)) {
            AddLooks(run.value);
        }
    });
}

void CPageDescription::AddLooks(const TextLayout::CCharParams& looks) {
    if (!looks.fontName.empty()) {
        notation.Add("font", looks.fontName);
    }
    AddPoints(notation, "size", looks.size, 20);
    AddPoints(notation, "spacing", looks.spacing, 20);
    if (looks.scaling != 1000) {
        notation.Add("scaling", looks.scaling / 10.0);
    }
    notation.AddIf("isBold", looks.isBold);
    notation.AddIf("isItalic", looks.isItalic);
    notation.AddIf("isUnderlined", looks.isUnderlined);
    notation.AddIf("isStruckOut", looks.isStruckOut);
    notation.AddIf("isSmallCapitals", looks.isSmallCapitals);
    notation.AddIf("isSubscript", looks.isSubscript);
    notation.AddIf("isSuperscript", looks.isSuperscript);
    AddColor(notation, "color", looks.textColor);
    AddColor(notation, "backgroundColor", looks.backgroundColor);
}

void CPageDescription::AddWord(const CLine& line, const CWord& word) {
    notation.Add("text", line.GetText(word));
    AddPlace(word.rect);
    if (Has(TXmlExportOptions::WriteExtendedCharAttributes)) {
        notation.Add("baseline", word.baseline);
        if (!word.language.empty()) {
            notation.Add("language", word.language);
        }
        notation.Add("confidence", word.confidence);
        notation.AddIf("isDoubtful", word.isDoubtful);
    }
    if (Has(TXmlExportOptions::WriteWordRecognitionVariants)) {
        AddReadings(line.readings.ofWords, word.begin);
    }
    if (Has(TXmlExportOptions::WriteCharAttributes) || Has(TXmlExportOptions::WriteExtendedCharAttributes) ||
        Has(TXmlExportOptions::WriteCharRecognitionVariants)) {
        AddChars(line, word);
    }
}

void CPageDescription::AddChars(const CLine& line, const CWord& word) {
    const VObj::CUnicodeStringView text = line.text;
    notation.BeginList("chars");
    for (int32_t i = word.begin, next = i; i < word.end; i = next) {
        const auto at = static_cast<std::size_t>(i);
        const bool isPair = text[at] >= 0xD800 && text[at] < 0xDC00 && i + 1 < word.end;
        next = i + (isPair ? 2 : 1);
        if (text[at] < 0x80 && !Has(TXmlExportOptions::WriteAsciiCharAttributes)) {
            continue;
        }
        const TextLayout::CRecognizedChar& character = line.chars[at];
        notation.BeginRecord();
        notation.Add("text", text.substr(at, isPair ? 2 : 1));
        if (Has(TXmlExportOptions::WriteCharAttributes)) {
            AddPlace(character.rect);
        }
        if (Has(TXmlExportOptions::WriteExtendedCharAttributes)) {
            notation.Add("confidence", int32_t{character.confidence});
            notation.AddIf("isDoubtful", character.isDoubtful);
        }
        if (Has(TXmlExportOptions::WriteCharRecognitionVariants)) {
            AddReadings(line.readings.ofChars, i);
        }
        notation.EndRecord();
    }
    notation.EndList();
}

/// Of what begins there.
void CPageDescription::AddReadings(const VObj::CArray<TextLayout::CReading>& readings, int32_t position) {
    const auto own = std::ranges::equal_range(readings, position, {}, &TextLayout::CReading::position);
    if (!own.empty()) {
        notation.AddList("readings", own, [&](const TextLayout::CReading& reading) {
            notation.Add("text", reading.text);
            notation.Add("quality", int32_t{reading.quality});
        });
    }
}

}  // namespace OcrExport
