#include "engine/ExportedFiles.h"
#include "engine/ExportedScans.h"
#include "support/Expect.h"

#include <Export/ScanParams.h>

#include <VObj/Errors/ExportErrors.h>

namespace OcrExport {
namespace {

using Export::EFormat;
using Tests::CExportedDocument;
using Tests::CTestFolder;
using ELayers = Kavari::TDjVuExportMultiLayerMode;

VObj::CPtr<VObj::IObject> MakeDjvu(const std::function<void(Export::CDjvuParams&)>& change = {}) {
    Export::CDjvuParams params;
    params.pictures.jpegQuality = 80;
    if (change) {
        change(params);
    }
    return VObj::Make<Export::IDjvuExportParams>(params);
}
VObj::CPtr<VObj::IObject> MakeXps(const std::function<void(Export::CXpsParams&)>& change = {}) {
    Export::CXpsParams params;
    params.pictures.jpegQuality = 80;
    params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
    if (change) {
        change(params);
    }
    return VObj::Make<Export::IXpsExportParams>(params);
}

void WriteAs(EFormat format, VObj::CPtr<VObj::IObject> params, CExportedDocument& document,
             VObj::CUnicodeStringView path) {
    Tests::CExportHost host;
    const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
    exporter->SetParams(std::move(params));
    exporter->Export(format, document, path, {host});
}
std::string WriteScans(EFormat format, VObj::CPtr<VObj::IObject> params, CExportedDocument& document) {
    const CTestFolder folder;
    WriteAs(format, std::move(params), document, folder / u"file");
    EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 1u);
    return Tests::ReadText(folder / u"file");
}

constexpr uint32_t Paper = 0xF8F0E0;
constexpr uint32_t Dark = 0x101010;
constexpr uint32_t Red = 0xC01010;

VObj::CPtr<CExportedDocument> MakeColored() {
    auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage(Tests::PageSize);
    page.AddText(1, {{u"The first line has a word", 100, 100}});
    page.AddText(2, {{u"and the second another", 400, 500}});
    page.picture = Tests::MakeScan(Image::EColorType::Color, {{100, 100, 25, Dark}, {400, 500, 22, Red}}, Paper);
    return document;
}

TEST(ExportedScans, LookAsTheyDid) {
    const auto document = MakeColored();
    const CTestFolder folder;
    const auto withLayers = [](ELayers layers) {
        return MakeDjvu([&](Export::CDjvuParams& params) { params.layers = layers; });
    };
    const struct {
        const char* name;
        EFormat format;
        VObj::CPtr<VObj::IObject> params;
        int32_t tolerance;
    } cases[] = {
        {"XPS", EFormat::Xps, MakeXps(), 24},
        {"DjVu", EFormat::DjVu, MakeDjvu(), 24},
        {"DjVu, one picture", EFormat::DjVu, withLayers(ELayers::None), 40},
        // The others are blurred with the ground.
        {"DjVu, letters of one colour", EFormat::DjVu, withLayers(ELayers::TwoLayers), 80},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const VObj::CUnicodeString path = folder / (test.format == EFormat::Xps ? u"a.xps" : u"a.djvu");
        WriteAs(test.format, test.params, *document, path);
        const auto seen =
            Tests::GetImageServices()->Open(path, nullptr)->GetPageImage(0)->ConvertTo(Image::EColorType::Color);
        const VObj::CSize size = seen->GetSize();
        const auto expectNear = [&](VObj::CPoint at, uint32_t wanted) {
            const uint32_t found = Tests::GetPixel(*seen, at.x * size.width / Tests::PageSize.width,
                                                   at.y * size.height / Tests::PageSize.height);
            for (int shift = 0; shift < 24; shift += 8) {
                EXPECT_NEAR(static_cast<int>(found >> shift & 0xFF), static_cast<int>(wanted >> shift & 0xFF),
                            test.tolerance)
                    << at.x << ", " << at.y;
            }
        };
        expectNear({103, 110}, Dark);
        expectNear({403, 510}, Red);
        expectNear({50, 50}, Paper);
        expectNear({1100, 700}, Paper);
    }
}

/// Each option that has an effect changes the file.
TEST(ExportedScans, FollowTheirOptions) {
    const auto document = MakeColored();
    const std::string djvu = WriteScans(EFormat::DjVu, MakeDjvu(), *document);
    const std::string xps = WriteScans(EFormat::Xps, MakeXps(), *document);
    const auto expectChange = [&](const char* name, const auto& change) {
        if constexpr (std::is_invocable_v<decltype(change), Export::CDjvuParams&>) {
            EXPECT_NE(WriteScans(EFormat::DjVu, MakeDjvu(change), *document), djvu) << name;
        }
        if constexpr (std::is_invocable_v<decltype(change), Export::CXpsParams&>) {
            EXPECT_NE(WriteScans(EFormat::Xps, MakeXps(change), *document), xps) << name;
        }
    };
    using Attribute = Kavari::TExportPictureOptions;
    const auto pictures = [&](const char* name, const std::function<void(Export::CPictureParams&)>& change) {
        expectChange(name, [&](Export::CDjvuParams& params) { change(params.pictures); });
        expectChange(name, [&](Export::CXpsParams& params) { change(params.pictures); });
    };
    pictures("quality", [](auto& own) { own.jpegQuality = 10; });
    pictures("exact", [](auto& own) { own.attributes.Remove(Attribute::AllowLossQuality); });
    pictures("colours", [](auto& own) { own.processing.colors = Kavari::TPictureColourControlType::ColorToGray; });
    pictures("resolution", [](auto& own) { own.resolution = {Kavari::TResolutionType::Exact, 60}; });
    expectChange("no text", [](Export::CDjvuParams& own) { own.mode = Kavari::TDjVuExportFileMode::ImageOnly; });
    expectChange("no text", [](Export::CXpsParams& own) { own.mode = Kavari::TXpsExportFileMode::ImageOnly; });
    expectChange("paper", [](Export::CXpsParams& own) {
        own.paper.mode = Kavari::TPaperSizeExportMode::UserDefined;
        own.paper.size = {2880, 2880};
    });
    expectChange("title", [](Export::CXpsParams& own) { own.information.title = u"A title"; });
}

/// A page of 4 by 2.67 inches on paper of one inch: at a quarter of its size, in the middle.
TEST(ExportedScans, FitOntoPaper) {
    const CTestFolder folder;
    WriteAs(EFormat::Xps, MakeXps([](Export::CXpsParams& params) {
                params.paper.mode = Kavari::TPaperSizeExportMode::UserDefined;
                params.paper.size = {1440, 1440};
            }),
            *MakeColored(), folder / u"a");
    const auto page = Tests::ReadXml(Tests::ReadZip(folder / u"a").at("Pages/1.fpage"));
    EXPECT_EQ(page.children.front().Get("Width"), "96");
    EXPECT_NEAR(std::stod(page.FindAll("Glyphs").front()->Get("OriginX")), 8, 0.1);
    EXPECT_NEAR(std::stod(page.FindAll("Glyphs").front()->Get("OriginY")), 16 + 9.6, 0.1);
    EXPECT_EQ(page.FindAll("ImageBrush").front()->Get("Viewport"), "0,16,96,64");
}

TEST(ExportedScans, NameThePackageThatIsMissing) {
    const std::string path = std::getenv("PATH");
    setenv("PATH", "/nowhere", 1);
    const VObj::CRollback restoring([&] { setenv("PATH", path.c_str(), 1); });
    const CTestFolder folder;
    EXPECT_RAISES(WriteAs(EFormat::DjVu, MakeDjvu(), *MakeColored(), folder / u"a"), VObj::ERR_EXPORT_NO_PROGRAM);
    EXPECT_TRUE(VObj::FileSystem::List(folder.Path()).empty());
}

}  // namespace
}  // namespace OcrExport
