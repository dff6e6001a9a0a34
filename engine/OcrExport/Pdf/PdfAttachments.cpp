/*
 * Writes files into the PDF as embedded streams and remembers their names and object numbers for
 * the catalogue. Both ways of adding choose a free name first, then let Write put the stream and
 * the file specification that points to it. The list of what was added serves three ends: new
 * names are compared with it, Finish lists it, and ReturnTo shortens it to undo the latest
 * additions. Finish therefore covers only what was added before it is called.
 */
#include "OcrExport/Pdf/PdfAttachments.h"

#include <VObj/Files/FileSystem.h>

#include <algorithm>

namespace OcrExport {

namespace {

/// The kinds of content that readers are told.
std::string_view FindContentType(VObj::CUnicodeStringView name) {
    constexpr std::pair<VObj::CUnicodeStringView, std::string_view> types[] = {
        {u".xml", "text/xml"},        {u".txt", "text/plain"}, {u".csv", "text/csv"},   {u".html", "text/html"},
        {u".pdf", "application/pdf"}, {u".png", "image/png"},  {u".jpg", "image/jpeg"}, {u".tif", "image/tiff"},
    };
    const auto* const found = std::ranges::find_if(types, [&](const auto& type) {
        // The name has to be longer than the ending, so a file called just ".xml" gets the general
        // type, while "A.PDF" is found whatever its case.
        return name.size() > type.first.size() &&
               VObj::EqualsNoCase(name.substr(name.size() - type.first.size()), type.first);
    });
    return found != std::end(types) ? found->second : "application/octet-stream";
}

}  // namespace

VObj::CUnicodeString CPdfAttachments::MakeUnique(VObj::CUnicodeStringView path) const {
    const std::size_t folderEnd = path.find_last_of(u"/\\");
    const VObj::CUnicodeString name(folderEnd == path.npos ? path : path.substr(folderEnd + 1));
    // Without a point rfind gives npos, which min turns into the full length, so the number goes
    // to the end. With "a.txt" already added, "in/a.txt" becomes "a - 2.txt" and the next one "a -
    // 3.txt".
    const std::size_t point = std::min(name.rfind(u'.'), name.size());
    VObj::CUnicodeString unique = name;
    for (int32_t number = 2; std::ranges::find(added, unique, &CAdded::name) != added.end(); ++number) {
        unique = name.substr(0, point) + u" - " + VObj::UnicodeStr(number) + name.substr(point);
    }
    return unique.empty() ? VObj::CUnicodeString(u"file") : unique;
}

int32_t CPdfAttachments::Write(VObj::CUnicodeStringView name, VObj::CUnicodeStringView description,
                               Export::EPdfRelationship relationship, VObj::CBaseFile& content, std::string_view date) {
    const auto bytes = content.ReadToEnd<std::string>();
    // The stream goes first because the file specification below needs its object number. Size is
    // the length before packing, and an empty date leaves ModDate out.
    const int32_t stream =
        objects.PutPacked(PdfText("/Type/EmbeddedFile/Subtype", PdfName(FindContentType(name)), "/Params<</Size ",
                                  bytes.size(), date.empty() ? "" : PdfText("/ModDate(", date, ")"), ">>"),
                          bytes);
    const std::string title = PdfString(name);
    return objects.Put(PdfText("<</Type/Filespec/F", title, "/UF", title,
                               description.empty() ? "" : PdfText("/Desc", PdfString(description)), "/AFRelationship/",
                               VObj::ToUtf8(VObj::EnumValueToName(relationship)), "/EF<</F ", stream, " 0 R/UF ",
                               stream, " 0 R>>>>"));
}

int32_t CPdfAttachments::Add(const Export::CPdfAttachment& attachment, VObj::CBaseFile& content,
                             std::string_view date) {
    const VObj::CUnicodeString name = MakeUnique(attachment.name.empty() ? attachment.path : attachment.name);
    added.push_back({name, Write(name, attachment.description, attachment.relationship, content, date)});
    return added.back().id;
}

int32_t CPdfAttachments::Add(const PdfService::IPdfEmbeddedFile& file, bool belongsToDocument) {
    const VObj::CUnicodeString name = MakeUnique(file.GetName());
    const std::unique_ptr<VObj::CBaseFile> content = file.GetData();
    const int32_t id = Write(name, file.GetDescription(), Export::EPdfRelationship::Unspecified, *content, {});
    // A file of a mark is not remembered, so Finish does not list it and its name stays free for
    // others. The number returned is then the only way to it.
    if (belongsToDocument) {
        added.push_back({name, id});
    }
    return id;
}

std::string CPdfAttachments::Finish(bool hasRelationships) const {
    if (added.empty()) {
        return {};
    }
    // Sorting a copy keeps the order of adding in `added`, on which ReturnTo depends when it cuts
    // off the end.
    VObj::CArray<CAdded> sorted = added;  // readers search the names
    std::ranges::sort(sorted, {}, &CAdded::name);
    std::string names;
    std::string references;
    for (const CAdded& file : sorted) {
        names += PdfText(PdfString(file.name), file.id, " 0 R ");
        references += PdfText(file.id, " 0 R ");
    }
    return PdfText("/Names<</EmbeddedFiles<</Names[", names, "]>>>>",
                   hasRelationships ? PdfText("/AF[", references, "]") : "");
}

}  // namespace OcrExport
