/// An ALTO file, as far as it is written here. Texts stand line by line; what has no place of its own has that of the
/// piece around it:
///
///     <alto xmlns='http://www.loc.gov/standards/alto/ns-v4#' SCHEMAVERSION='4.2'>
///       <Description><MeasurementUnit>pixel</MeasurementUnit></Description>
///       <Styles>
///         <TextStyle ID='T1' FONTFAMILY='Times New Roman' FONTSIZE='10' FONTSTYLE='bold'/>
///         <ParagraphStyle ID='P1' ALIGN='Left'/>
///       </Styles>
///       <Layout>
///         <Page ID='page1' PHYSICAL_IMG_NR='1' WIDTH='2480' HEIGHT='3508'>
///           <PrintSpace HPOS='0' VPOS='0' WIDTH='2480' HEIGHT='3508'>
///             <TextBlock ID='block1' ...>
///               <Shape><Polygon POINTS='100,90 900,100 900,220 100,210'/></Shape>
///               <TextLine ... STYLEREFS='P1'>
///                 <String ... CONTENT='to' STYLEREFS='T1' WC='0.9'/>
///                 <SP .../>
///                 <String ... CONTENT='encour' SUBS_TYPE='HypPart1' SUBS_CONTENT='encourage'/>
///                 <HYP ... CONTENT='-'/>
///               </TextLine>
///             </TextBlock>
///             <ComposedBlock ID='block2' TYPE='table' ...>its cells</ComposedBlock>
///             <Illustration ID='block3' .../>
///             <GraphicalElement ID='block4' .../>

#include "OcrExport/Data/AltoWriter.h"

#include "OcrExport/Files/Markup.h"

namespace OcrExport {

namespace {

using Kavari::TAltoExportCoordinatesParticularity;
using Kavari::TAltoExportOptions;
using Kavari::TAltoExportVersion;
using Kavari::TAltoMeasurementUnit;

/// In the order of the options. Only later versions say which one they are.
constexpr struct {
    std::string_view nameSpace;
    std::string_view version;
} Versions[] = {{"ns-v2#", ""},    {"ns-v2#", ""},    {"ns-v3#", ""},   {"ns-v3#", "3.1"},
                {"ns-v4#", "4.0"}, {"ns-v4#", "4.1"}, {"ns-v4#", "4.2"}};

double GetUnitsPerPixel(TAltoMeasurementUnit unit, int32_t resolution) {
    constexpr double tenthsOfMillimetre = 254;
    constexpr double parts = 1200;
    return unit == TAltoMeasurementUnit::Pixel  ? 1
           : unit == TAltoMeasurementUnit::Mm10 ? tenthsOfMillimetre / resolution
                                                : parts / resolution;
}

/// What lies between two words, whichever comes first.
VObj::CRect GetGap(const VObj::CRect& before, const VObj::CRect& next) {
    const int32_t left = std::min(before.right, next.right);
    return {left, std::min(before.top, next.top), std::max({before.left, next.left, left}),
            std::max(before.bottom, next.bottom)};
}

std::string MakeFontStyle(const TextLayout::CCharParams& looks) {
    std::string style;
    for (const auto& [isSet, name] :
         {std::pair(looks.isBold, " bold"), std::pair(looks.isItalic, " italics"),
          std::pair(looks.isSubscript, " subscript"), std::pair(looks.isSuperscript, " superscript"),
          std::pair(looks.isSmallCapitals, " smallcaps"), std::pair(looks.isUnderlined, " underline")}) {
        style += isSet ? name : "";
    }
    return style.empty() ? style : style.substr(1);
}

/// The word without the hyphen at the end of its line.
CWord CutHyphen(const CLine& line, CWord word) {
    --word.end;
    word.rect = {};
    for (int32_t i = word.begin; i < word.end; ++i) {
        Unite(word.rect, line.chars[static_cast<std::size_t>(i)].rect);
    }
    return word;
}

}  // namespace

CReadingRules CAltoWriter::GetReadingRules(const Params& params) {
    CReadingRules rules;
    rules.keepsSeparators = true;
    rules.keepsBlocks = true;
    rules.takesLabels = true;
    rules.findsLinks = false;
    rules.usesScanPlaces = params.attributes.Has(TAltoExportOptions::WriteOriginalImageCoordinates);
    return rules;
}

CAltoWriter::CAltoWriter(const Params& altoParams, const CWriterTools& tools)
    : params(altoParams), file(tools.file), pages(tools.file) {
    VObj::Verify(static_cast<std::size_t>(params.version) < std::size(Versions));
}

CAltoWriter::EPiece CAltoWriter::GetSmallestPiece() const {
    switch (params.particularity) {
        case TAltoExportCoordinatesParticularity::Page:
            return EPiece::Page;
        case TAltoExportCoordinatesParticularity::Lines:
            return EPiece::Line;
        case TAltoExportCoordinatesParticularity::Chars:
            return params.version >= TAltoExportVersion::Ver40 ? EPiece::Char : EPiece::Word;
        default:
            return EPiece::Word;
    }
}

void CAltoWriter::AddPage(const CPage& page) {
    xml.clear();
    unitsPerPixel = GetUnitsPerPixel(params.unit, page.resolution);
    const VObj::CRect whole{0, 0, page.size.width, page.size.height};
    AddMarkup(xml, "<Page ID='page", page.number, "' PHYSICAL_IMG_NR='", page.number, "' WIDTH='", ToUnits(whole.right),
              "' HEIGHT='", ToUnits(whole.bottom), "'>\n<PrintSpace");
    AddPlace(whole);
    xml += ">\n";
    for (const CBlock& block : page.blocks) {
        AddBlock(page, block, whole);
    }
    xml += "</PrintSpace>\n</Page>\n";
    pages.Write(xml);
}

void CAltoWriter::AddPlace(const VObj::CRect& place, bool hasHeight) {
    const int32_t left = ToUnits(place.left);
    const int32_t top = ToUnits(place.top);
    AddMarkup(xml, " HPOS='", left, "' VPOS='", top, "' WIDTH='", ToUnits(place.right) - left);
    if (hasHeight) {
        AddMarkup(xml, "' HEIGHT='", ToUnits(place.bottom) - top);
    }
    xml += "'";
}

void CAltoWriter::AddShape(const CBlock& block) {
    if (block.outline.empty() || !Has(TAltoExportOptions::AllowNonrectangularPolygons) ||
        GetSmallestPiece() < EPiece::Block) {
        return;
    }
    xml += "<Shape><Polygon POINTS='";
    for (const VObj::CPoint& point : block.outline) {
        AddMarkup(xml, &point != &block.outline.front() ? " " : "", ToUnits(point.x), ",", ToUnits(point.y));
    }
    xml += "'/></Shape>\n";
}

void CAltoWriter::AddBlock(const CPage& page, const CBlock& block, const VObj::CRect& around) {
    const VObj::CRect place = ChoosePlace(EPiece::Block, block.rect, around);
    if (block.content == EContent::Text) {
        AddText(page, block, place);
        return;
    }
    const std::string_view element = block.content == EContent::Table     ? "ComposedBlock"
                                     : block.content == EContent::Picture ? "Illustration"
                                                                          : "GraphicalElement";
    AddMarkup(xml, "<", element, " ID='block", ++blockCount, "'",
              block.content == EContent::Table ? " TYPE='table'" : "");
    AddPlace(place);
    xml += ">";
    AddShape(block);
    for (const CTableCell& cell : block.cells) {
        AddBlock(page, cell.content, place);
    }
    AddMarkup(xml, "</", element, ">\n");
    AddText(page, block, place);  // the labels of a drawing
}

// Texts

void CAltoWriter::AddText(const CPage& page, const CBlock& block, const VObj::CRect& place) {
    if (block.paragraphs.empty()) {
        return;
    }
    VObj::CRect letters;
    for (const CParagraph& paragraph : block.paragraphs) {
        std::ranges::for_each(paragraph.lines, [&](const CLine& line) { Unite(letters, line.rect); });
    }
    AddMarkup(xml, "<TextBlock ID='block", ++blockCount, "'");
    AddPlace(Has(TAltoExportOptions::ShrinkNestedRects) ? ChoosePlace(EPiece::Block, letters, place) : place);
    xml += ">\n";
    AddShape(block);
    for (const CParagraph& paragraph : block.paragraphs) {
        const std::string style = MakeParagraphStyle(page, paragraph.format);
        for (std::size_t i = 0; i < paragraph.lines.size(); ++i) {
            AddLine(paragraph, i, style, place);
        }
    }
    xml += "</TextBlock>\n";
}

void CAltoWriter::AddLine(const CParagraph& paragraph, std::size_t index, const std::string& style,
                          const VObj::CRect& around) {
    const CLine& line = paragraph.lines[index];
    const CLine* const before = index > 0 ? &paragraph.lines[index - 1] : nullptr;
    const CLine* const next = index + 1 < paragraph.lines.size() ? &paragraph.lines[index + 1] : nullptr;
    /// Both halves tell the whole word.
    const auto divide = [](std::string_view part, const CLine& first, const CLine& second) {
        return Markup(" SUBS_TYPE='", part, "' SUBS_CONTENT='", first.GetText(CutHyphen(first, first.words.back())),
                      second.GetText(second.words.front()), "'");
    };
    const VObj::CRect place = ChoosePlace(EPiece::Line, line.rect, around);
    xml += "<TextLine";
    AddPlace(place);
    AddMarkup(xml, style, ">\n");
    VObj::CRect last;
    for (const CWord& word : line.words) {
        const bool isFirst = &word == &line.words.front();
        const bool hasHyphen = line.breaksWord && &word == &line.words.back() && word.end - word.begin > 1;
        const CWord written = hasHyphen ? CutHyphen(line, word) : word;
        const VObj::CRect wordPlace = ChoosePlace(EPiece::Word, written.rect, place);
        if (!isFirst) {
            xml += "<SP";
            AddPlace(GetGap(last, wordPlace), false);
            xml += "/>\n";
        }
        const std::string division = hasHyphen && next != nullptr ? divide("HypPart1", line, *next)
                                     : isFirst && before != nullptr && before->breaksWord
                                         ? divide("HypPart2", *before, line)
                                         : "";
        AddWord(line, written, division, wordPlace);
        last = wordPlace;
        if (hasHyphen) {
            xml += "<HYP";
            AddPlace(ChoosePlace(EPiece::Word, line.chars[static_cast<std::size_t>(written.end)].rect, place), false);
            xml += " CONTENT='-'/>\n";
        }
    }
    xml += "</TextLine>\n";
}

void CAltoWriter::AddWord(const CLine& line, const CWord& word, const std::string& division, const VObj::CRect& place) {
    xml += "<String";
    AddPlace(place);
    AddMarkup(xml, " CONTENT='", line.GetText(word), "'", MakeTextStyle(line.params.GetRun(word.begin).value),
              division);
    if (Has(TAltoExportOptions::WriteWordConfidence)) {
        AddMarkup(xml, " WC='", word.confidence / 100.0, "'");
    }
    if (GetSmallestPiece() == EPiece::Char) {
        xml += ">\n";
        AddGlyphs(line, word);
        xml += "</String>\n";
    } else {
        xml += "/>\n";
    }
}

void CAltoWriter::AddGlyphs(const CLine& line, const CWord& word) {
    const VObj::CUnicodeStringView text = line.text;
    for (auto i = static_cast<std::size_t>(word.begin); i < static_cast<std::size_t>(word.end);) {
        const bool isPair = text[i] >= 0xD800 && text[i] < 0xDC00 && i + 1 < static_cast<std::size_t>(word.end);
        const VObj::CUnicodeString character = CleanText(text.substr(i, isPair ? 2 : 1));
        if (!character.empty()) {
            xml += "<Glyph";
            AddPlace(line.chars[i].rect);
            AddMarkup(xml, " CONTENT='", character, "'");
            if (Has(TAltoExportOptions::WriteWordConfidence)) {
                AddMarkup(xml, " GC='", line.chars[i].confidence / 100.0, "'");
            }
            xml += "/>\n";
        }
        i += isPair ? 2 : 1;
    }
}

// Styles

static std::string ReferTo(std::map<std::string, std::size_t>& styles, char kind, std::string attributes) {
    const std::size_t number = styles.try_emplace(std::move(attributes), styles.size() + 1).first->second;
    return Markup(" STYLEREFS='", std::string_view(&kind, 1), number, "'");
}

std::string CAltoWriter::MakeTextStyle(const TextLayout::CCharParams& looks) {
    if (params.fonts == Kavari::TFontMode::Plain) {
        return {};
    }
    std::string style = MakeFontStyle(looks);
    if (params.fonts == Kavari::TFontMode::Restricted) {
        return style.empty() ? style : Markup(" STYLE='", style, "'");
    }
    style = style.empty() ? style : Markup(" FONTSTYLE='", style, "'");
    if (looks.textColor != Kavari::NoColor) {
        AddMarkup(style, " FONTCOLOR='", MakeColor(looks.textColor), "'");
    }
    return ReferTo(textStyles, 'T',
                   Markup(" FONTFAMILY='", looks.fontName, "' FONTSIZE='", looks.size / 20.0, "'", style));
}

std::string CAltoWriter::MakeParagraphStyle(const CPage& page, const TextLayout::CParagraphFormat& format) {
    if (!Has(TAltoExportOptions::RetainParagraphProperties)) {
        return {};
    }
    const auto toUnits = [&](int32_t hundredthsOfPoint) {
        return ToUnits(static_cast<int32_t>(int64_t{hundredthsOfPoint} * page.resolution / 7200));
    };
    const std::string_view alignment = format.justification != TextLayout::EJustification::None ? "Block"
                                       : format.alignment == TextLayout::EAlignment::Center     ? "Center"
                                       : format.alignment == TextLayout::EAlignment::Right      ? "Right"
                                                                                                : "Left";
    std::string style = Markup(" ALIGN='", alignment, "' LEFT='", toUnits(format.indent), "' FIRSTLINE='",
                               toUnits(format.firstLineIndent), "'");
    if (format.lineSpacing) {
        AddMarkup(style, " LINESPACE='", toUnits(*format.lineSpacing), "'");
    }
    return ReferTo(paragraphStyles, 'P', std::move(style));
}

void CAltoWriter::WriteHead() {
    const auto& [nameSpace, version] = Versions[static_cast<std::size_t>(params.version)];
    const std::string_view unit = params.unit == TAltoMeasurementUnit::Pixel  ? "pixel"
                                  : params.unit == TAltoMeasurementUnit::Mm10 ? "mm10"
                                                                              : "inch1200";
    xml = Markup(XmlHead, "<alto xmlns='http://www.loc.gov/standards/alto/", nameSpace, "'",
                 version.empty() ? "" : Markup(" SCHEMAVERSION='", version, "'"), ">\n<Description><MeasurementUnit>",
                 unit, "</MeasurementUnit></Description>\n");
    const auto addStyles = [&](std::string_view element, char kind, const CStyles& styles) {
        for (const auto& [attributes, number] : styles) {
            AddMarkup(xml, "<", element, " ID='", std::string_view(&kind, 1), number, "'", attributes, "/>\n");
        }
    };
    if (!textStyles.empty() || !paragraphStyles.empty()) {
        xml += "<Styles>\n";
        addStyles("TextStyle", 'T', textStyles);
        addStyles("ParagraphStyle", 'P', paragraphStyles);
        xml += "</Styles>\n";
    }
    xml += "<Layout>\n";
    file.Write(xml.data(), xml.size());
}

void CAltoWriter::Finish() {
    WriteHead();
    pages.Read([&](std::string_view part) { file.Write(part.data(), part.size()); });
    constexpr std::string_view end = "</Layout>\n</alto>\n";
    file.Write(end.data(), end.size());
}

}  // namespace OcrExport
