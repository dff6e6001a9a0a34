#include "OcrExport/Pdf/PdfMetadata.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Pdf/PdfObjects.h"

#include <chrono>
#include <ctime>

namespace OcrExport {

namespace {

using Kavari::TPdfExportTimeZone;

/// A date as PDF files write it, taken apart.
struct CDate {
    int64_t seconds = 0;
    int32_t offset = 0;
};

VObj::COptional<CDate> ParseDate(VObj::CUnicodeStringView text) {
    const std::string date = VObj::ToUtf8(text.substr(text.starts_with(u"D:") ? 2 : 0));
    std::size_t at = 0;
    bool isValid = date.size() >= 4;
    const auto take = [&](std::size_t digits, int usual, int least, int greatest) {
        if (at >= date.size() || date[at] < '0' || date[at] > '9') {
            return usual;
        }
        int number = 0;
        const std::size_t end = at + digits;
        for (; at < end; ++at) {
            isValid = isValid && at < date.size() && date[at] >= '0' && date[at] <= '9';
            number = isValid ? 10 * number + (date[at] - '0') : least;
        }
        isValid = isValid && number >= least && number <= greatest;
        return number;
    };
    const int year = take(4, -1, 1, 9999);
    const int month = take(2, 1, 1, 12);
    const int day = take(2, 1, 1, 31);
    const int hour = take(2, 0, 0, 23);
    const int minute = take(2, 0, 0, 59);
    const int second = take(2, 0, 0, 59);
    int32_t offset = 0;
    if (at < date.size() && (date[at] == '+' || date[at] == '-')) {
        const int sign = date[at++] == '-' ? -1 : 1;
        offset = 3600 * take(2, 0, 0, 23);
        at += at < date.size() && date[at] == '\'' ? 1 : 0;
        offset = sign * (offset + 60 * take(2, 0, 0, 59));
    }
    const std::chrono::year_month_day days{std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                                           std::chrono::day(static_cast<unsigned>(day))};
    if (!isValid || !days.ok()) {
        return std::nullopt;
    }
    const int64_t midnight = std::chrono::sys_days(days).time_since_epoch().count() * int64_t{86400};
    return CDate{midnight + hour * 3600 + minute * 60 + second - offset, offset};
}

/// Of this machine, in seconds.
int32_t GetLocalOffset(int64_t moment, bool withSummerTime) {
    const auto time = static_cast<std::time_t>(moment);
    std::tm local{};
    localtime_r(&time, &local);
    constexpr int32_t hour = 3600;
    return static_cast<int32_t>(local.tm_gmtoff) - (local.tm_isdst > 0 && !withSummerTime ? hour : 0);
}

std::string WriteDate(const CDate& date) {
    const auto time = static_cast<std::time_t>(date.seconds + date.offset);
    std::tm parts{};
    gmtime_r(&time, &parts);
    char text[32];
    std::string written(text, std::strftime(text, sizeof(text), "D:%Y%m%d%H%M%S", &parts));
    if (date.offset == 0) {
        return written + "Z";
    }
    const auto twoDigits = [](int32_t number) { return std::to_string(100 + number).substr(1); };
    const int32_t minutes = std::abs(date.offset) / 60;
    return written + (date.offset < 0 ? "-" : "+") + twoDigits(minutes / 60) + "'" + twoDigits(minutes % 60) + "'";
}

/// "D:20240131120000+01'00'" as XMP has it: "2024-01-31T12:00:00+01:00".
std::string ToXmpDate(const std::string& date) {
    const auto part = [&](std::size_t from, std::size_t count) { return date.substr(from, count); };
    const std::string zone = date[16] == 'Z' ? "Z" : part(16, 3) + ":" + part(20, 2);
    return part(2, 4) + "-" + part(6, 2) + "-" + part(8, 2) + "T" + part(10, 2) + ":" + part(12, 2) + ":" +
           part(14, 2) + zone;
}

struct CXmpProperty {
    const char* name;
    const char* type;
    const char* description;
};

/// PDF/A wants to be told of whatever it doesn't know itself.
std::string DescribeSchema(const char* name, const char* place, const char* prefix,
                           std::initializer_list<CXmpProperty> properties) {
    std::string text =
        Markup("<rdf:li rdf:parseType=\"Resource\"><pdfaSchema:schema>", name,
               "</pdfaSchema:schema><pdfaSchema:namespaceURI>", place, "</pdfaSchema:namespaceURI><pdfaSchema:prefix>",
               prefix, "</pdfaSchema:prefix><pdfaSchema:property><rdf:Seq>");
    for (const CXmpProperty& property : properties) {
        text += Markup("<rdf:li rdf:parseType=\"Resource\"><pdfaProperty:name>", property.name,
                       "</pdfaProperty:name><pdfaProperty:valueType>", property.type,
                       "</pdfaProperty:valueType><pdfaProperty:category>external</pdfaProperty:category>"
                       "<pdfaProperty:description>",
                       property.description, "</pdfaProperty:description></rdf:li>");
    }
    return text + "</rdf:Seq></pdfaSchema:property></rdf:li>";
}

constexpr const char* InvoiceSchema = "urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#";
constexpr const char* AccessSchema = "http://www.aiim.org/pdfua/ns/id/";

}  // namespace

std::string MakePdfDate(VObj::CUnicodeStringView given, TPdfExportTimeZone zone, int64_t now) {
    VObj::COptional<CDate> date = given.empty() ? CDate{now, 0} : ParseDate(given);
    if (!date) {
        return {};
    }
    if (zone == TPdfExportTimeZone::UTC) {
        date->offset = 0;
    } else if (zone != TPdfExportTimeZone::Source) {
        date->offset = GetLocalOffset(date->seconds, zone == TPdfExportTimeZone::Daylight);
    }
    return WriteDate(*date);
}

CPdfMetadata::CPdfMetadata(const CPdfRules& fileRules, VObj::CUnicodeStringView fallbackTitle, int64_t now)
    : rules(fileRules), title(rules.params.information.title) {
    const Export::CDocumentInformation& information = rules.params.information;
    if (title.empty() && rules.Has(Kavari::TPdfExportOptions::SaveToPdfUA)) {
        title = fallbackTitle;
    }
    if (information.creationDate) {
        creationDate = MakePdfDate(*information.creationDate, information.timeZone, now);
    }
    if (information.modificationDate) {
        modificationDate = MakePdfDate(*information.modificationDate, information.timeZone, now);
    }
}

std::string CPdfMetadata::MakeInformation() const {
    const Export::CDocumentInformation& information = rules.params.information;
    std::string entries;
    const auto add = [&](std::string_view name, VObj::CUnicodeStringView text) {
        entries += text.empty() ? "" : PdfText(name, PdfString(text));
    };
    add("/Title", title);
    add("/Author", information.author);
    add("/Subject", information.subject);
    add("/Keywords", information.keywords);
    add("/Creator", information.creator);
    add("/Producer", information.producer);
    entries += creationDate.empty() ? "" : PdfText("/CreationDate(", creationDate, ")");
    entries += modificationDate.empty() ? "" : PdfText("/ModDate(", modificationDate, ")");
    constexpr const char16_t* known[] = {u"Title",    u"Author",       u"Subject", u"Keywords", u"Creator",
                                         u"Producer", u"CreationDate", u"ModDate", u"Trapped",  u""};
    for (const auto& [name, text] : information.others) {
        if (std::ranges::find(known, VObj::CUnicodeStringView(name)) == std::end(known)) {
            add(PdfName(VObj::ToUtf8(name)), text);
        }
    }
    return PdfText("<<", entries, ">>");
}

std::string CPdfMetadata::MakeXmp() const {
    const Export::CDocumentInformation& information = rules.params.information;
    std::string xmp =
        "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?><x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
        "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"><rdf:Description rdf:about=\"\" "
        "xmlns:dc=\"http://purl.org/dc/elements/1.1/\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\" "
        "xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\">";
    const auto add = [&](std::string_view before, VObj::CUnicodeStringView text, std::string_view after) {
        xmp += text.empty() ? "" : Markup(before, text, after);
    };
    const auto addDate = [&](std::string_view name, const std::string& date) {
        xmp += date.empty() ? "" : Markup("<xmp:", name, ">", ToXmpDate(date), "</xmp:", name, ">");
    };
    add("<dc:title><rdf:Alt><rdf:li xml:lang=\"x-default\">", title, "</rdf:li></rdf:Alt></dc:title>");
    add("<dc:creator><rdf:Seq><rdf:li>", information.author, "</rdf:li></rdf:Seq></dc:creator>");
    add("<dc:description><rdf:Alt><rdf:li xml:lang=\"x-default\">", information.subject,
        "</rdf:li></rdf:Alt></dc:description>");
    add("<pdf:Keywords>", information.keywords, "</pdf:Keywords>");
    add("<pdf:Producer>", information.producer, "</pdf:Producer>");
    add("<xmp:CreatorTool>", information.creator, "</xmp:CreatorTool>");
    addDate("CreateDate", creationDate);
    addDate("ModifyDate", modificationDate);
    return xmp + "</rdf:Description>" + MakeStandards() + "</rdf:RDF></x:xmpmeta><?xpacket end=\"w\"?>";
}

std::string CPdfMetadata::MakeStandards() const {
    constexpr const char* begin = "<rdf:Description rdf:about=\"\" xmlns:";
    std::string text;
    std::string schemas;
    if (rules.Has(Kavari::TPdfExportOptions::SaveToPdfUA)) {
        text += Markup(begin, "pdfuaid=\"", AccessSchema, "\"><pdfuaid:part>1</pdfuaid:part></rdf:Description>");
        schemas += DescribeSchema("PDF/UA identification schema", AccessSchema, "pdfuaid",
                                  {{"part", "Integer", "Part of ISO 14289 that the file follows"}});
    }
    if (rules.Has(Kavari::TPdfExportOptions::SaveToPdfE)) {
        text += Markup(begin,
                       "pdfe=\"http://www.aiim.org/pdfe/ns/id/\"><pdfe:ISO_PDFEVersion>PDF/E-1"
                       "</pdfe:ISO_PDFEVersion></rdf:Description>");
    }
    if (rules.params.invoice) {
        const Export::CPdfInvoice& invoice = *rules.params.invoice;
        text += Markup(begin, "zf=\"", InvoiceSchema, "\"><zf:DocumentType>", invoice.documentType,
                       "</zf:DocumentType><zf:DocumentFileName>", invoice.fileName,
                       "</zf:DocumentFileName><zf:Version>", invoice.version, "</zf:Version><zf:ConformanceLevel>",
                       invoice.conformanceLevel, "</zf:ConformanceLevel></rdf:Description>");
        schemas += DescribeSchema("Electronic invoice schema", InvoiceSchema, "zf",
                                  {{"DocumentFileName", "Text", "Name of the embedded invoice file"},
                                   {"DocumentType", "Text", "INVOICE"},
                                   {"Version", "Text", "Version of the invoice's schema"},
                                   {"ConformanceLevel", "Text", "Conformance level of the invoice's data"}});
    }
    if (!rules.archivePart.empty()) {
        text += Markup(begin, "pdfaid=\"http://www.aiim.org/pdfa/ns/id/\"><pdfaid:part>", rules.archivePart,
                       "</pdfaid:part>", rules.archivePart == "4" ? "<pdfaid:rev>2020</pdfaid:rev>" : "");
        text += rules.archiveLevel.empty()
                    ? ""
                    : Markup("<pdfaid:conformance>", rules.archiveLevel, "</pdfaid:conformance>");
        text += "</rdf:Description>";
        if (!schemas.empty()) {
            text += Markup(begin,
                           "pdfaExtension=\"http://www.aiim.org/pdfa/ns/extension/\" "
                           "xmlns:pdfaSchema=\"http://www.aiim.org/pdfa/ns/schema#\" "
                           "xmlns:pdfaProperty=\"http://www.aiim.org/pdfa/ns/property#\"><pdfaExtension:schemas>"
                           "<rdf:Bag>",
                           schemas, "</rdf:Bag></pdfaExtension:schemas></rdf:Description>");
        }
    }
    return text;
}

}  // namespace OcrExport
