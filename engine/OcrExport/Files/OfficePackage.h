#pragma once

#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Files/ZipWriter.h"

#include <Export/PageParams.h>

/// The frame of all files that ISO/IEC 29500 describes: parts in a ZIP file, with their types and relations.
namespace OcrExport {

constexpr std::string_view RelationsHead =
    "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'>";
constexpr std::string_view RelationKinds = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

/// What a part of the package refers to. Ids are "r1", "r2" and so on.
class CRelations {
public:
    /// Answers the number of its id.
    int32_t Add(std::string_view kind, std::string_view target, bool isOutside = false) {
        ++count;
        entries += Markup("<Relationship Id='r", count, "' Type='", RelationKinds, kind, "' Target='", target,
                          isOutside ? "' TargetMode='External'/>" : "'/>");
        return count;
    }
    int32_t GetCount() const noexcept { return count; }
    std::string MakeFile() const { return Markup(XmlHead, RelationsHead, entries, "</Relationships>"); }

private:
    std::string entries;
    int32_t count = 0;
};

/// Drawings count 914,400 an inch.
constexpr int64_t MeasuresPerTwip = 635;

/// "docProps/core.xml" says what the document is.
inline std::string MakeCoreProperties(const Export::CDocumentInformation& information) {
    const auto date = [](std::string_view element, const VObj::COptional<VObj::CUnicodeString>& value) {
        return !value ? std::string()
                      : Markup("<dcterms:", element, " xsi:type='dcterms:W3CDTF'>", MakeIsoDate(*value),
                               "</dcterms:", element, ">");
    };
    return Markup(XmlHead,
                  "<cp:coreProperties "
                  "xmlns:cp='http://schemas.openxmlformats.org/package/2006/metadata/core-properties' "
                  "xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:dcterms='http://purl.org/dc/terms/' "
                  "xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'>",
                  MakeOptional("dc:title", information.title), MakeOptional("dc:subject", information.subject),
                  MakeOptional("dc:creator", information.author), MakeOptional("cp:keywords", information.keywords),
                  date("created", information.creationDate), date("modified", information.modificationDate),
                  "</cp:coreProperties>");
}
constexpr std::string_view CorePropertiesRelation =
    "http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties";
constexpr std::string_view CorePropertiesType = "application/vnd.openxmlformats-package.core-properties+xml";

/// The document's own part comes with its type; `overrides` tells those of others: "<Override .../>".
inline void AddOfficeFrame(CZipWriter& zip, std::string_view mainPart, std::string_view mainType,
                           std::string_view overrides, const Export::CDocumentInformation& information) {
    zip.AddText("docProps/core.xml", MakeCoreProperties(information));
    zip.AddText("docProps/app.xml",
                Markup(XmlHead,
                       "<Properties xmlns='http://schemas.openxmlformats.org/officeDocument/2006/extended-properties'>",
                       MakeOptional("Application", information.producer), "</Properties>"));
    zip.AddText("_rels/.rels",
                Markup(XmlHead, RelationsHead, "<Relationship Id='r1' Type='", RelationKinds,
                       "officeDocument' Target='", mainPart, "'/><Relationship Id='r2' Type='", CorePropertiesRelation,
                       "' Target='docProps/core.xml'/><Relationship Id='r3' Type='", RelationKinds,
                       "extended-properties' Target='docProps/app.xml'/></Relationships>"));
    zip.AddText(
        "[Content_Types].xml",
        Markup(XmlHead,
               "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>"
               "<Default Extension='rels' "
               "ContentType='application/vnd.openxmlformats-package.relationships+xml'/>"
               "<Default Extension='xml' ContentType='application/xml'/>"
               "<Default Extension='jpeg' ContentType='image/jpeg'/>"
               "<Default Extension='png' ContentType='image/png'/><Override PartName='/",
               mainPart, "' ContentType='", mainType, "'/>", overrides,
               "<Override PartName='/docProps/core.xml' ContentType='", CorePropertiesType,
               "'/><Override PartName='/docProps/app.xml' "
               "ContentType='application/vnd.openxmlformats-officedocument.extended-properties+xml'/></Types>"));
}

}  // namespace OcrExport
