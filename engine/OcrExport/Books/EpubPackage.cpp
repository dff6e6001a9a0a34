#include "OcrExport/Books/EpubPackage.h"

#include "OcrExport/Books/BookId.h"
#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"

namespace OcrExport {

namespace {

constexpr std::string_view SheetName = "looks.css";
constexpr std::string_view ChapterType = "application/xhtml+xml";

VObj::CUnicodeString MakeAuthorText(const Export::CBookAuthor& author) {
    VObj::CUnicodeString name;
    for (const VObj::CUnicodeString& part : {author.firstName, author.middleName, author.lastName}) {
        name += name.empty() || part.empty() ? u"" : u" ";
        name += part;
    }
    return name.empty() ? author.nickName : name;
}

}  // namespace

CEpubPackage::CEpubPackage(VObj::CBaseFile& file, const Export::CBookParams& bookParams)
    : params(bookParams), zip(file) {
    zip.AddPlain("mimetype", "application/epub+zip");
    zip.AddText("META-INF/container.xml",
                "<?xml version='1.0' encoding='UTF-8'?>\n"
                "<container version='1.0' xmlns='urn:oasis:names:tc:opendocument:xmlns:container'><rootfiles>"
                "<rootfile full-path='book.opf' media-type='application/oebps-package+xml'/></rootfiles></container>");
}

std::string CEpubPackage::MakeHead(VObj::CUnicodeStringView title, std::string_view ownHead) const {
    const VObj::CUnicodeString ownTitle(VObj::Trim(CleanText(title)));
    return Markup("<?xml version='1.0' encoding='UTF-8'?>\n",
                  IsNew() ? "<!DOCTYPE html>\n<html xmlns='http://www.w3.org/1999/xhtml' "
                            "xmlns:epub='http://www.idpf.org/2007/ops'>\n"
                          : "<!DOCTYPE html PUBLIC '-//W3C//DTD XHTML 1.1//EN' "
                            "'http://www.w3.org/TR/xhtml11/DTD/xhtml11.dtd'>\n"
                            "<html xmlns='http://www.w3.org/1999/xhtml'>\n",
                  "<head>\n<title>", VObj::CUnicodeStringView(ownTitle.empty() ? GetTitle() : ownTitle), "</title>\n",
                  ownHead, "<link rel='stylesheet' type='text/css' href='", SheetName, "'/>\n</head>\n<body>\n");
}

std::string CEpubPackage::Name(std::string_view name, std::string_view type, std::string_view properties) {
    const std::string id = Markup("file", ++fileCount);
    manifest += Markup("<item id='", id, "' href='", name, "' media-type='", type, "'",
                       properties.empty() || !IsNew() ? "" : Markup(" properties='", properties, "'"), "/>\n");
    return id;
}

void CEpubPackage::AddChapter(std::string_view name, CZipText& text, bool hasDrawing) {
    spine += Markup("<itemref idref='", Name(name, ChapterType, hasDrawing ? "svg" : ""), "'/>\n");
    firstChapter = firstChapter.empty() ? name : firstChapter;
    zip.Add(name, text);
}

std::string CEpubPackage::AddPicture(const CPackedPicture& picture, bool isCover) {
    std::string name = Markup("picture", ++pictureCount, ".", picture.type);
    const std::string id = Name(name, "image/" + picture.type, isCover ? "cover-image" : "");
    coverId = isCover ? id : coverId;
    zip.AddPlain(name, picture.GetText());
    return name;
}

void CEpubPackage::AddFile(std::string_view name, std::string_view type, std::string_view bytes) {
    Name(name, type);
    zip.AddText(name, bytes);
}

void CEpubPackage::AddHeading(int32_t level, std::string place, VObj::CUnicodeString text) {
    text = CleanText(text);
    if (!VObj::Trim(text).empty()) {
        headings.push_back({level, std::move(place), std::move(text)});
    }
}

/// Every book must have one.
VObj::CUnicodeString CEpubPackage::GetTitle() const {
    const VObj::CUnicodeString title(VObj::Trim(CleanText(params.information.title)));
    return !title.empty() ? title : !headings.empty() ? headings.front().text : u"-";
}

void CEpubPackage::Finish(std::string language, std::string_view styleSheet) {
    language = language.empty() ? "und" : language;
    AddFile(SheetName, "text/css", styleSheet);
    if (headings.empty()) {
        AddHeading(1, firstChapter, GetTitle());
    }
    CBookId id;
    id.Add(zip.GetDirectory());
    const std::string_view contents = IsNew() ? "contents.xhtml" : "contents.ncx";
    const std::string contentsId = Name(contents, IsNew() ? ChapterType : "application/x-dtbncx+xml", "nav");
    zip.AddText(contents, MakeContents(id.Get()));
    zip.AddText(
        "book.opf",
        Markup("<?xml version='1.0' encoding='UTF-8'?>\n<package xmlns='http://www.idpf.org/2007/opf' version='",
               IsNew() ? "3.0" : "2.0", "' unique-identifier='id'>\n", MakeMetadata(id.Get(), language), "<manifest>\n",
               manifest, "</manifest>\n<spine", IsNew() ? "" : Markup(" toc='", contentsId, "'"), ">\n", spine,
               "</spine>\n</package>\n"));
    zip.Finish();
}

std::string CEpubPackage::MakeMetadata(const std::string& id, const std::string& language) const {
    const Export::CDocumentInformation& information = params.information;
    std::string metadata;
    const auto add = [&](std::string_view element, VObj::CUnicodeStringView text) {
        if (!VObj::Trim(text).empty()) {
            metadata += Markup("<dc:", element, ">", text, "</dc:", element, ">\n");
        }
    };
    add("title", GetTitle());
    for (const Export::CBookAuthor& author : params.authors) {
        add("creator", MakeAuthorText(author));
    }
    add("description", information.subject);
    add("subject", information.keywords);
    const std::string date = MakeIsoDate(information.modificationDate.value_or(u""));
    return Markup("<metadata xmlns:dc='http://purl.org/dc/elements/1.1/'>\n<dc:identifier id='id'>", id,
                  "</dc:identifier>\n<dc:language>", language, "</dc:language>\n", metadata,
                  IsNew() ? Markup("<meta property='dcterms:modified'>", date, "</meta>\n")
                          : Markup("<dc:date>", date, "</dc:date>\n"),
                  IsFixed() ? "<meta property='rendition:layout'>pre-paginated</meta>\n" : "",
                  information.producer.empty() ? ""
                                               : Markup("<meta name='generator' content='",
                                                        VObj::CUnicodeStringView(information.producer), "'/>\n"),
                  coverId.empty() ? "" : Markup("<meta name='cover' content='", coverId, "'/>\n"), "</metadata>\n");
}

/// For readers, and in the older version for their programs.
std::string CEpubPackage::MakeContents(const std::string& id) const {
    std::size_t next = 0;
    const std::string items = MakeItems(next, 0);
    return IsNew() ? Markup(MakeHead(u""), "<nav epub:type='toc'>\n<ol>\n", items, "</ol>\n</nav>\n", ChapterEnd)
                   : Markup(
                         "<?xml version='1.0' encoding='UTF-8'?>\n"
                         "<ncx xmlns='http://www.daisy.org/z3986/2005/ncx/' version='2005-1'>\n"
                         "<head><meta name='dtb:uid' content='",
                         id, "'/></head>\n<docTitle><text>", VObj::CUnicodeStringView(GetTitle()),
                         "</text></docTitle>\n<navMap>\n", items, "</navMap>\n</ncx>\n");
}

/// The headings from the next one on that lie below a level, each with its own.
std::string CEpubPackage::MakeItems(std::size_t& next, int32_t above) const {
    std::string items;
    while (next < headings.size() && headings[next].level > above) {
        const CHeading& heading = headings[next++];
        const std::size_t number = next;
        const std::string own = MakeItems(next, heading.level);
        const VObj::CUnicodeStringView text = heading.text;
        items += IsNew() ? Markup("<li><a href='", heading.place, "'>", text, "</a>",
                                  own.empty() ? "" : "\n<ol>\n" + own + "</ol>\n", "</li>\n")
                         : Markup("<navPoint id='heading", number, "' playOrder='", number, "'><navLabel><text>", text,
                                  "</text></navLabel><content src='", heading.place, "'/>", own, "</navPoint>\n");
    }
    return items;
}

}  // namespace OcrExport
