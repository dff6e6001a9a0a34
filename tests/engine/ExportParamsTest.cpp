#include "support/Expect.h"
#include "support/Files.h"

#include <Export/BookParams.h>
#include <Export/IParamsXmlSerializer.h>
#include <Export/PdfParams.h>
#include <Export/ScanParams.h>
#include <Export/SheetParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Export {
namespace {

template <class Record>
VObj::CPtr<VObj::TParams<Record>> MakeParams(const Record& record) {
    const auto params = VObj::CreateObject<VObj::TParams<Record>>(Record::ClassName);
    params->values = record;
    return params;
}

/// Through a parameters file and back.
template <class Record>
Record ThroughFile(const Record& record) {
    const Tests::CTestFolder folder;
    const auto serializer = VObj::CreateObject<IParamsXmlSerializer>(u"Export.ParamsXmlSerializer");
    serializer->Save(folder / u"params.xml", *MakeParams(record));
    const auto loaded = VObj::As<VObj::TParams<Record>>(serializer->Load(folder / u"params.xml"));
    EXPECT_TRUE(loaded);
    return loaded ? loaded->values : Record();
}

template <class Record>
void ExpectSurvives(void (*change)(Record& record)) {
    SCOPED_TRACE(VObj::ToUtf8(Record::ClassName));
    Record record;
    change(record);
    const auto copy = VObj::As<VObj::TParams<Record>>(VObj::DuplicateObject(*MakeParams(record)));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->values, record);
    EXPECT_EQ(ThroughFile(record), record);
}

TEST(ExportParams, SurviveBothForms) {
    ExpectSurvives<CWordParams>([](auto& params) {
        params.attributes = {Kavari::TRtfExportOptions::KeepLines};
        params.hyperlinksColor = Kavari::CColor{0xFF0000};
        params.pictures.reset();
        params.introPage = {{{u"Changes & <more>", 9, u"Arial", 24, true}}, {}};
    });
    ExpectSurvives<CSheetParams>([](auto& params) { params.paperSize = Kavari::TXLSXPaperSize::A4; });
    ExpectSurvives<CSlideParams>([](auto& params) { params.paper.size = {10, 20}; });
    ExpectSurvives<CHtmlParams>([](auto& params) { params.sideFolder = u"parts"; });
    ExpectSurvives<CBookParams>([](auto& params) { params.authors = {{u"A", u"", u"B", u""}}; });
    ExpectSurvives<CTextParams>([](auto& params) { params.separator = u"; "; });
    ExpectSurvives<CXmlParams>([](auto& params) { params.pictures.emplace().jpegQuality = 9; });
    ExpectSurvives<CJsonParams>([](auto& params) { params.fileVersion = u"2"; });
    ExpectSurvives<CAltoParams>([](auto& params) { params.version = Kavari::TAltoExportVersion::Ver20; });
    ExpectSurvives<CDjvuParams>([](auto& params) { params.mode = Kavari::TDjVuExportFileMode::ImageOnly; });
    ExpectSurvives<CXpsParams>([](auto& params) { params.paper.size = {1, 2}; });
    ExpectSurvives<CPdfParams>([](auto& params) {
        params.pdfAVersion = Kavari::TPdfExportPdfAVersion::Ver2u;
        params.information.creationDate.reset();
        CPdfOutlineNode& node = params.outline.nodes.emplace_back();
        node.caption = u"1";
        node.children.emplace_back().page = 3;
        params.attachments = {{u"/a.xml", u"a", u"", EPdfRelationship::Source}};
    });
}

TEST(ExportParams, FilesTellNoPasswords) {
    CPdfParams params;
    params.security.ownerPassword.text = u"swordfish";
    const Tests::CTestFolder folder;
    const auto serializer = VObj::CreateObject<IParamsXmlSerializer>(u"Export.ParamsXmlSerializer");
    serializer->Save(folder / u"params.xml", *MakeParams(params));
    EXPECT_THAT(Tests::ReadText(folder / u"params.xml"), testing::Not(testing::HasSubstr("swordfish")));

    // But they may set one.
    Tests::WriteText(folder / u"own.xml",
                     "<exportParams><Export.PdfExportParams><security><ownerPassword><text>tuna</text></ownerPassword>"
                     "</security></Export.PdfExportParams></exportParams>");
    const auto loaded = VObj::As<IPdfExportParams>(serializer->Load(folder / u"own.xml"));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->values.security.ownerPassword.text, u"tuna");

    Tests::WriteText(folder / u"other.xml", "<exportParams><Export.Unknown/></exportParams>");
    for (const char16_t* const name : {u"other.xml", u"missing.xml"}) {
        EXPECT_FALSE(serializer->Load(folder / name));
    }
}

TEST(ExportParams, OutlinesThatNestWithoutEndAreDamaged) {
    CPdfOutlineParams params;
    VObj::CArray<CPdfOutlineNode>* level = &params.nodes;
    for (int i = 0; i < 300; ++i) {
        level = &level->emplace_back().children;
    }
    VObj::CMemoryFile file;
    VObj::CArchive storing(file, VObj::CArchive::EDirection::Storing);
    EXPECT_RAISES(storing.Store(params), VObj::ERR_BAD_ARCHIVE);
}

}  // namespace
}  // namespace Export
