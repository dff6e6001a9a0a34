#include "OcrExport/Scans/XpsWriter.h"

#include "OcrExport/Files/InvisibleFont.h"
#include "OcrExport/Files/OfficePackage.h"
#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/WordPlaces.h"

#include <unicode/utf16.h>

namespace OcrExport {

namespace {

using DocumentProcessing::ETurn;

constexpr std::string_view Namespace = "xmlns='http://schemas.microsoft.com/xps/2005/06'";
constexpr std::string_view FixedRelation = "http://schemas.microsoft.com/xps/2005/06/fixedrepresentation";
constexpr std::string_view ResourceRelation = "http://schemas.microsoft.com/xps/2005/06/required-resource";
constexpr std::string_view FontPart = "/Resources/Hidden.ttf";

/// How the format counts: 96 to an inch.
double ToUnits(double points) {
    return points * 96 / 72;
}

/// The first four numbers of a matrix; places count downwards.
std::string_view GetDirection(ETurn turn) {
    switch (turn) {
        case ETurn::Clockwise:
            return "0,-1,1,0";
        case ETurn::CounterClockwise:
            return "0,1,-1,0";
        case ETurn::UpsideDown:
            return "-1,0,0,-1";
        default:
            return "1,0,0,1";
    }
}

/// A word with a blank behind it. Each character takes an equal part of the word's width, counted in hundredths of the
/// font's size.
std::string MakeWord(const CPage& page, const CLine& line, const CWord& word, ETurn turn) {
    const VObj::CUnicodeString text = CleanText(line.GetText(word));
    if (text.empty()) {
        return {};
    }
    const CWordPlace place = FindWordPlace(page, word, turn);
    const double size = std::max(ToUnits(line.size / 20.0), 1.0);
    const auto pairs = std::ranges::count_if(text, [](char16_t unit) { return U16_IS_LEAD(unit); });
    const double advance = 100 * ToUnits(place.width) / size / static_cast<double>(std::ssize(text) - pairs);
    std::string glyphs;
    for (const char16_t unit : text) {
        if (!U16_IS_TRAIL(unit)) {
            glyphs += Markup(U16_IS_LEAD(unit) ? "(2:1)1," : "1,", advance, ";");
        }
    }
    const bool isRightToLeft = IsRightToLeft(text);
    const double x = ToUnits(isRightToLeft && turn == ETurn::None ? place.x + place.width : place.x);
    const double y = ToUnits(page.ToPoints(page.size.height) - place.y);
    return Markup("<Glyphs Fill='#000000' FontUri='", FontPart, "' FontRenderingEmSize='", size, "' ",
                  isRightToLeft ? "BidiLevel='1' " : "",
                  turn == ETurn::None
                      ? Markup("OriginX='", x, "' OriginY='", y, "'")
                      : Markup("OriginX='0' OriginY='0' RenderTransform='", GetDirection(turn), ",", x, ",", y, "'"),
                  // A brace at the beginning would mean something.
                  " UnicodeString='", text.front() == u'{' ? "{}" : "", text, " ' Indices='", glyphs, "1,25'/>\n");
}

std::string MakeTexts(const CPage& page) {
    std::string texts;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock& block) {
        for (const CWord& word : line.words) {
            texts += MakeWord(page, line, word, block.turn);
        }
    });
    return texts;
}

std::string MakeRelation(std::string_view id, std::string_view type, std::string_view target) {
    return Markup("<Relationship Id='", id, "' Type='", type, "' Target='", target, "'/>");
}

}  // namespace

CReadingRules CXpsWriter::GetReadingRules(const Params&) {
    CReadingRules rules;
    rules.findsLinks = false;
    return rules;
}

CXpsWriter::CXpsWriter(const Params& xpsParams, const CWriterTools& tools) : params(xpsParams), zip(tools.file) {
    document << XmlHead << Markup("<FixedDocument ", Namespace, ">");
}

void CXpsWriter::AddPage(const CPage& page) {
    ++pageCount;
    std::string content = Markup(XmlHead, "<FixedPage ", Namespace, " xml:lang='und' Width='", page.paper.width / 15.0,
                                 "' Height='", page.paper.height / 15.0, "'>\n");
    std::string relations = Markup(XmlHead, RelationsHead);
    if (params.mode == Kavari::TXpsExportFileMode::ImageOnText) {
        if (const std::string texts = MakeTexts(page); !texts.empty()) {
            hasTexts = true;
            content += texts;
            relations += MakeRelation("f", ResourceRelation, FontPart);
        }
    }
    if (page.picture != nullptr) {
        const VObj::CSize pixels = page.picture->GetSize();
        const CPackedPicture picture = PackPicture(page, {0, 0, pixels.width, pixels.height}, params.pictures);
        const std::string part = Markup("/Resources/", pageCount, ".", std::string_view(picture.type));
        zip.AddPlain(part.substr(1), picture.GetText());
        relations += MakeRelation("p", ResourceRelation, part);
        const auto units = [&](int32_t place) { return ToUnits(page.ToPoints(place)); };
        const VObj::CRect& rect = page.pictureRect;
        // A picture is as large as its own resolution says.
        const double inPicture = 96.0 / (picture.resolution > 0 ? picture.resolution : 96);
        content += Markup("<Path Data='M ", units(rect.left), ",", units(rect.top), " L ", units(rect.right), ",",
                          units(rect.top), " ", units(rect.right), ",", units(rect.bottom), " ", units(rect.left), ",",
                          units(rect.bottom), " Z'><Path.Fill><ImageBrush ImageSource='", std::string_view(part),
                          "' Viewbox='0,0,", picture.size.width * inPicture, ",", picture.size.height * inPicture,
                          "' ViewboxUnits='Absolute' Viewport='", units(rect.left), ",", units(rect.top), ",",
                          units(rect.right - rect.left), ",", units(rect.bottom - rect.top),
                          "' ViewportUnits='Absolute' TileMode='None'/></Path.Fill></Path>\n");
    }
    const std::string name = Markup(pageCount, ".fpage");
    zip.AddText("Pages/" + name, content + "</FixedPage>");
    zip.AddText("Pages/_rels/" + name + ".rels", relations + "</Relationships>");
    document << Markup("<PageContent Source='/Pages/", std::string_view(name), "'/>");
}

void CXpsWriter::Finish() {
    document << "</FixedDocument>";
    zip.Add("Document.fdoc", document);
    zip.AddText("Sequence.fdseq", Markup(XmlHead, "<FixedDocumentSequence ", Namespace,
                                         "><DocumentReference Source='/Document.fdoc'/></FixedDocumentSequence>"));
    if (hasTexts) {
        zip.AddText(FontPart.substr(1), MakeInvisibleFont(true));
    }
    zip.AddText("docProps/core.xml", MakeCoreProperties(params.information));
    zip.AddText("_rels/.rels",
                Markup(XmlHead, RelationsHead, MakeRelation("d", FixedRelation, "/Sequence.fdseq"),
                       MakeRelation("c", CorePropertiesRelation, "/docProps/core.xml"), "</Relationships>"));
    std::string types;
    for (const auto& [extension, type] : {
             std::pair("rels", "application/vnd.openxmlformats-package.relationships+xml"),
             std::pair("fdseq", "application/vnd.ms-package.xps-fixeddocumentsequence+xml"),
             std::pair("fdoc", "application/vnd.ms-package.xps-fixeddocument+xml"),
             std::pair("fpage", "application/vnd.ms-package.xps-fixedpage+xml"),
             std::pair("ttf", "application/vnd.ms-opentype"),
             std::pair("jpeg", "image/jpeg"),
             std::pair("png", "image/png"),
         }) {
        types += Markup("<Default Extension='", extension, "' ContentType='", type, "'/>");
    }
    zip.AddText("[Content_Types].xml",
                Markup(XmlHead, "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>", types,
                       "<Override PartName='/docProps/core.xml' ContentType='", CorePropertiesType, "'/></Types>"));
    zip.Finish();
}

}  // namespace OcrExport
