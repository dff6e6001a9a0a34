#include "OcrExport/Slides/PptxWriter.h"

#include "OcrExport/Slides/PptxTemplate.h"

namespace OcrExport {

namespace {

using Kavari::TPptExportOptions;

constexpr std::string_view SlideType = "application/vnd.openxmlformats-officedocument.presentationml.";

}  // namespace

CReadingRules CPptxWriter::GetReadingRules(const Params& params) {
    CReadingRules rules;
    rules.keepsLines = params.attributes.Has(TPptExportOptions::KeepLines);
    rules.keepsPictures = rules.showsCodes = params.pictures.has_value();
    rules.keepsRunningTitles = params.attributes.Has(TPptExportOptions::KeepRunningTitles);
    rules.keepsColors = params.attributes.Has(TPptExportOptions::KeepTextColor);
    rules.backgroundColors = params.backgroundColors;
    rules.colorsCells = true;
    rules.findsLinks = params.writesLinks;
    rules.allowedFonts = Fonts::GetAllowedFonts(params.fonts);
    return rules;
}

CPptxWriter::CPptxWriter(const Params& slideParams, const CWriterTools& writerTools)
    : params(slideParams), fitter(params.fonts), zip(writerTools.file) {}

void CPptxWriter::AddPage(const CPage& page) {
    size = slideCount++ == 0 ? page.paper : size;
    const CSlide slide(page, params, fitter, [&](const CPackedPicture& picture) { return KeepPicture(picture); });
    const std::string name = Markup("slides/slide", slideCount, ".xml");
    const std::string ground = slide.GetGround() == Kavari::NoColor
                                   ? ""
                                   : Markup("<p:bg><p:bgPr><a:solidFill><a:srgbClr val='", MakeColor(slide.GetGround()),
                                            "'/></a:solidFill><a:effectLst/></p:bgPr></p:bg>");
    AddPart(name, "p:sld", "",
            Markup("<p:cSld>", ground, "<p:spTree>", ShapesHead, slide.GetShapes(), "</p:spTree></p:cSld>",
                   SlideLayoutEnd));
    AddRelations(name, slide.GetRelations());
}

std::string CPptxWriter::KeepPicture(const CPackedPicture& picture) {
    const std::string name = Markup("media/picture", ++pictureCount, ".", picture.type);
    zip.AddPlain("ppt/" + name, picture.GetText());
    return "../" + name;
}

void CPptxWriter::AddPart(const std::string& name, std::string_view element, std::string_view attributes,
                          std::string_view content) {
    zip.AddText("ppt/" + name,
                Markup(XmlHead, "<", element, SlideNamespaces, attributes, ">", content, "</", element, ">"));
}

void CPptxWriter::AddRelations(std::string_view part, const CRelations& relations) {
    const std::size_t nameBegin = part.rfind('/') + 1;
    zip.AddText(Markup("ppt/", part.substr(0, nameBegin), "_rels/", part.substr(nameBegin), ".rels"),
                relations.MakeFile());
}

void CPptxWriter::AddTemplate() {
    const std::string shapes = Markup("<p:spTree>", ShapesHead, TitlePlace, "</p:spTree></p:cSld>");
    AddPart("slideMasters/slideMaster1.xml", "p:sldMaster", "",
            Markup("<p:cSld>", SlideMasterLook, shapes, SlideMasterEnd));
    CRelations ofMaster;
    ofMaster.Add("slideLayout", "../slideLayouts/slideLayout1.xml");
    ofMaster.Add("theme", "../theme/theme1.xml");
    AddRelations("slideMasters/slideMaster1.xml", ofMaster);
    AddPart("slideLayouts/slideLayout1.xml", "p:sldLayout", " type='titleOnly'",
            Markup("<p:cSld name='Page'>", shapes, SlideLayoutEnd));
    CRelations ofLayout;
    ofLayout.Add("slideMaster", "../slideMasters/slideMaster1.xml");
    AddRelations("slideLayouts/slideLayout1.xml", ofLayout);
    zip.AddText("ppt/theme/theme1.xml", Markup(XmlHead, SlideTheme));
}

void CPptxWriter::Finish() {
    AddTemplate();
    std::string types =
        Markup("<Override PartName='/ppt/slideMasters/slideMaster1.xml' ContentType='", SlideType,
               "slideMaster+xml'/><Override PartName='/ppt/slideLayouts/slideLayout1.xml' ContentType='", SlideType,
               "slideLayout+xml'/><Override PartName='/ppt/theme/theme1.xml' "
               "ContentType='application/vnd.openxmlformats-officedocument.theme+xml'/>");
    CRelations relations;
    relations.Add("slideMaster", "slideMasters/slideMaster1.xml");
    relations.Add("theme", "theme/theme1.xml");
    std::string slides;
    for (int32_t i = 1; i <= slideCount; ++i) {
        constexpr int32_t leastSlideId = 256;
        const std::string name = Markup("slides/slide", i, ".xml");
        types += Markup("<Override PartName='/ppt/", name, "' ContentType='", SlideType, "slide+xml'/>");
        slides += Markup("<p:sldId id='", leastSlideId + i, "' r:id='r", relations.Add("slide", name), "'/>");
    }
    constexpr VObj::CSize a4{16838, 11906};
    const VObj::CSize written = slideCount > 0 ? size : a4;
    AddPart("presentation.xml", "p:presentation", "",
            Markup("<p:sldMasterIdLst><p:sldMasterId id='2147483648' r:id='r1'/></p:sldMasterIdLst>",
                   slides.empty() ? "" : "<p:sldIdLst>" + slides + "</p:sldIdLst>", "<p:sldSz cx='",
                   written.width * MeasuresPerTwip, "' cy='", written.height * MeasuresPerTwip,
                   "'/><p:notesSz cx='6858000' cy='9144000'/>"));
    AddRelations("presentation.xml", relations);
    AddOfficeFrame(zip, "ppt/presentation.xml", Markup(SlideType, "presentation.main+xml"), types, params.information);
    zip.Finish();
}

}  // namespace OcrExport
