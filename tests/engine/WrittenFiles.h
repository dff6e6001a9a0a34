/*
 * Builds small documents in memory, runs the exporter over them and hands back what it wrote as
 * strings that a test can compare. The parameter makers fill a record and wrap it as an object.
 * That object goes with a document through the writing functions, which export into a test folder
 * and split the result into named parts. The document makers at the end supply input with known
 * paragraph numbers, styles and positions.
 */
#pragma once

#include "engine/ExportedFiles.h"
#include "engine/ExportedPages.h"
#include "engine/Images.h"
#include "support/Files.h"

#include <Export/BookParams.h>
#include <Export/ScanParams.h>
#include <Export/SheetParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>
#include <ImageDocument/IImageDocument.h>

/// Small documents and what the exporter makes of them.
namespace Tests {

using Export::EFormat;
using Word = Kavari::TRtfExportPageFormat;

// The record starts with its own defaults, and the callback edits it before it is wrapped. The
// callback is called unchecked, so an empty std::function would throw here.
template <class Record>
VObj::CPtr<VObj::IObject> MakeParams(const std::function<void(Record&)>& change = [](Record&) {}) {
    Record record;
    change(record);
    return VObj::Make<VObj::TParams<Record>>(record);
}

// Parameters are set before the export. Afterwards the document's held count must be back at 0; a
// mismatch fails the test but lets it run on.
inline void WriteAs(EFormat format, VObj::CPtr<VObj::IObject> params, CExportedDocument& document,
                    VObj::CUnicodeStringView path, CExportHost& host,
                    Export::IPaintedOverRegionsCallback* paintedOver = nullptr) {
    const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
    exporter->SetParams(std::move(params));
    exporter->Export(format, document, path, {host, nullptr, paintedOver});
    EXPECT_EQ(document.held, 0);
}

/// A file that was just written, its parts by name; one that is no ZIP file is a part itself.
inline std::map<std::string, std::string> Write(EFormat format, VObj::CPtr<VObj::IObject> params,
                                                CExportedDocument& document,
                                                Export::IPaintedOverRegionsCallback* paintedOver = nullptr) {
    // The folder object lives only until the return, so all output is read into strings before
    // that.
    const CTestFolder folder;
    CExportHost host;
    WriteAs(format, std::move(params), document, folder / u"file", host, paintedOver);
    std::map<std::string, std::string> parts{{"file", ReadText(folder / u"file")}};
    // For a ZIP file the map is replaced, so the "file" entry is gone and only the names inside
    // the archive remain.
    if (parts["file"].starts_with("PK")) {
        parts = ReadZip(folder / u"file");
    } else if (parts["file"].starts_with("\xD0\xCF")) {
        // An XLS file keeps its raw bytes under "file" and gains its cells and pictures as further
        // parts.
        parts["cells"] = ReadXls(parts["file"]);
        parts["pictures"] = ReadXlsPictures(parts["file"]);
    }
    // Files in the companion folder are added under their bare names, so one named like an
    // existing part would replace it.
    if (VObj::FileSystem::AccessDir(folder / u"file_files")) {
        for (const auto& entry : VObj::FileSystem::List(folder / u"file_files")) {
            parts[VObj::ToUtf8(entry.name)] = ReadText((folder / u"file_files/") + entry.name);
        }
    }
    return parts;
}

inline VObj::CPtr<VObj::IObject> MakeWordParams(Word layout) {
    return MakeParams<Export::CWordParams>([&](auto& params) {
        params.layout = layout;
        // Fixed dates keep the clock of the test run out of these fields.
        params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
    });
}

/// The text of a DOCX file that was just written.
inline CXmlElement WriteDocx(CExportedDocument& document,
                             VObj::CPtr<VObj::IObject> params = MakeWordParams(Word::Columns)) {
    // If the output has no such part, the map's operator[] yields an empty string, and that is
    // what gets parsed.
    return ReadXml(Write(EFormat::Docx, std::move(params), document)["word/document.xml"]);
}

// The change runs after the defaults below, so it can override them. It may be empty, hence the
// check before the call.
inline VObj::CPtr<VObj::IObject> MakeBookParams(const std::function<void(Export::CBookParams&)>& change = {}) {
    return MakeParams<Export::CBookParams>([&](auto& params) {
        params.information.modificationDate = u"D:20240131120000Z";
        params.authors = {{u"Ann", u"", u"Other", u""}};
        if (change) {
            change(params);
        }
    });
}

// Returns the first document the creator makes; front() needs the list to hold at least one.
inline VObj::CPtr<ImageDocument::IImageDocument> MakePicture(VObj::CSize size) {
    return VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
        ->Create(MakeSample(Image::EColorType::Color, size, 300), nullptr)
        .front();
}

/// Three chapters of a heading and a text; the second one is called "Two & more".
inline VObj::CPtr<CExportedDocument> MakeChapters() {
    auto document = VObj::Make<CExportedDocument>();
    TextLayout::CParagraphStyle heading;
    heading.id = IdOf(99);
    heading.name = u"Chapter";
    heading.role = TextLayout::EStyleRole::Heading;
    heading.level = 1;
    heading.params.size = 360;
    heading.params.isBold = true;
    document->global->GetStyles()->AddParagraphStyle(heading);
    auto& page = document->AddPage();
    for (int i = 0; i < 3; ++i) {
        // Headings get the odd numbers and texts the even ones: i = 1 gives heading 3 at 400 and
        // text 4 at 500.
        page.AddParagraph(2 * i + 1,
                          {{i == 0   ? u"One"
                            : i == 1 ? u"Two & more"
                                     : u"Three",
                            100, 300 * i + 100}},
                          [&](auto& paragraph) { SetStyle(paragraph, heading.id); });
        page.AddParagraph(2 * i + 2, {{u"text", 100, 300 * i + 200}});
    }
    return document;
}

// Keeps the order of the elements, which must be pointer-like; no elements give an empty vector.
inline std::vector<std::string> GetTexts(const auto& elements) {
    std::vector<std::string> texts;
    std::ranges::transform(elements, std::back_inserter(texts), [](const auto& element) { return element->text; });
    return texts;
}

/// A running title, a list that begins with 3, and a note.
inline VObj::CPtr<CExportedDocument> MakeBook() {
    auto document = VObj::Make<CExportedDocument>();
    TextLayout::CParagraphStyle note;
    note.id = IdOf(90);
    note.role = TextLayout::EStyleRole::Footnote;
    document->global->GetStyles()->AddParagraphStyle(note);
    auto& page = document->AddPage();
    // Two titles in one line of text, 3 + 87 + 7 = 97 characters, parted only by spaces.
    const VObj::CUnicodeString title = u"One" + VObj::CUnicodeString(87, u' ') + u"My book";
    page.AddText(1, {{title.c_str(), 300, 50}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    page.AddText(2, {{u"41", 2200, 50}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const auto makeItem = [](TextLayout::CParagraph& paragraph) { paragraph.format.listLevel = 0; };
    page.AddParagraph(3, {{u"3. three", 200, 300}}, makeItem);
    page.AddParagraph(4, {{u"4. four", 200, 350}}, makeItem);
    page.AddParagraph(5, {{u"known7 facts", 200, 500}}, [](TextLayout::CParagraph& paragraph) {
        // Copied before the params are cleared, since both new runs are built from it. The run
        // lengths must cover the text: "known" is 5, the raised "7" is 1 and " facts" is 6, 12 in
        // all.
        const TextLayout::CCharParams looks = paragraph.params.At(0);
        TextLayout::CCharParams raised = looks;
        raised.isSuperscript = true;
        paragraph.params = {};
        paragraph.params.Append(5, looks);
        paragraph.params.Append(1, raised);
        paragraph.params.Append(6, looks);
    });
    // Starts with the same 7 that is raised in paragraph 5 and carries the footnote style.
    page.AddParagraph(6, {{u"7 to few", 200, 3000}}, [&](auto& paragraph) { SetStyle(paragraph, note.id); });
    page.structure = VObj::CreateObject<TextLayout::IPageStructure>(u"Text::PageStructure");
    // Refers to the note by its number, so the 6 here must match the one given to AddParagraph
    // above.
    page.structure->SetContent({{{{{{IdOf(6), {}}}}}}, {}, {}});
    return document;
}

}  // namespace Tests
