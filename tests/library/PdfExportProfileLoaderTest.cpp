#include "Library/PdfExportProfileLoader.h"

#include "Options/Export/ExportPictureOptions.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <VObj/Modules/ClassRegistry.h>

#include <functional>

namespace Kavari {
namespace {

using enum TPdfExportProfile;

class PdfExportProfileLoader : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    VObj::CPtr<CPdfExportProfileLoader> loader = VObj::Make<CPdfExportProfileLoader>();
    VObj::CPtr<IExportPictureOptions> options =
        VObj::Make<CExportPictureOptions>(nullptr, TDocumentExportFormat::Pdf, Balanced);

    PdfExportProfileLoader() { loader->GetProfilesFilePath(folder.Path()); }

    void WriteProfiles(std::string_view text) { Tests::WriteText(folder / u"DefaultProfiles.peps", text); }
};

TEST_F(PdfExportProfileLoader, AppliesWhatItMatches) {
    for (const TPdfExportProfile profile : {BestQuality, CompactSize, Balanced, MaxSpeed}) {
        loader->ApplyProfile(profile, *options);
        EXPECT_TRUE(loader->MatchesProfile(profile, *options));
        EXPECT_FALSE(loader->MatchesProfile(profile == Balanced ? MaxSpeed : Balanced, *options));
        EXPECT_EQ(options->GetResolution(), loader->GetProfileValue(profile));
    }
    const std::function<void()> changes[] = {
        [&] { options->SetResolution(7); },
        [&] { options->SetResolutionType(TResolutionType::Exact); },
        [&] { options->SetJpegQuality(7); },
        [&] { options->SetColourControlType(TPictureColourControlType::ColorToGray); },
        [&] { options->SetAttributes(VObj::CEnumSet<TExportPictureOptions>::All()); },
        [&] { options->SetProhibitedColorFormats({TColorPictureFormat::Jpeg}); },
        [&] { options->SetProhibitedGrayFormats({TGrayPictureFormat::Jpeg}); },
        [&] { options->SetProhibitedBlackAndWhiteFormats({TBlackAndWhitePictureFormat::JBIG2}); },
    };
    for (const auto& change : changes) {
        loader->ApplyProfile(Balanced, *options);
        change();
        EXPECT_FALSE(loader->MatchesProfile(Balanced, *options));
    }
    EXPECT_INTERNAL_ERROR(loader->ApplyProfile(static_cast<TPdfExportProfile>(4), *options));
}

TEST_F(PdfExportProfileLoader, TranslatesTheFilesValues) {
    WriteProfiles(R"({
        "MaxQuality": {"isColorAutomatic": false, "colorKind": "Gray", "resolutionKind": "Exact", "resolution": 400},
        "MinSize": {"isColorAutomatic": false, "colorKind": "BlackAndWhite", "isDithered": true,
                    "resolutionKind": "Proportional", "resolution": 50},
        "Balanced": {"isColorAutomatic": false, "colorKind": "BlackAndWhite", "resolutionKind": "Any"},
        "MaxSpeed": {"resolutionKind": "Source", "jpegQuality": 9}
    })");
    const auto expect = [&](TPdfExportProfile profile, TPictureColourControlType colour, TResolutionType type,
                            int32_t resolution, int32_t quality) {
        loader->ApplyProfile(profile, *options);
        EXPECT_EQ(options->GetColourControlType(), colour);
        EXPECT_EQ(options->GetResolutionType(), type);
        EXPECT_EQ(options->GetResolution(), resolution);
        EXPECT_EQ(options->GetJpegQuality(), quality);
    };
    expect(BestQuality, TPictureColourControlType::ColorToGray, TResolutionType::Exact, 400, 80);
    expect(CompactSize, TPictureColourControlType::ColorToBwDither, TResolutionType::Proportional, 50, 30);
    expect(Balanced, TPictureColourControlType::ColorToBwBinary, TResolutionType::Source, -1, 50);
    expect(MaxSpeed, TPictureColourControlType::SaveColoration, TResolutionType::Source, -1, 9);
}

TEST_F(PdfExportProfileLoader, ReadsEachProfileOnceItCan) {
    WriteProfiles("damaged");
    EXPECT_RAISES(loader->GetProfileValue(Balanced), VObj::ERR_BAD_ARCHIVE);
    WriteProfiles(R"({"Balanced": {"resolution": 77}})");
    EXPECT_EQ(loader->GetProfileValue(Balanced), 77);
    WriteProfiles(R"({"Balanced": {"resolution": 88}, "MinSize": {"resolution": 99}})");
    EXPECT_EQ(loader->GetProfileValue(Balanced), 77);
    EXPECT_EQ(loader->GetProfileValue(CompactSize), 99);
}

TEST_F(PdfExportProfileLoader, FillsParametersForTheExport) {
    const auto params = VObj::CreateObject<Export::IPdfPicturesParams>(u"Export.PdfPicturesParams");
    LoadNamedPdfExportProfile(u"MaxQuality", *params);
    EXPECT_EQ(params->values.pictures.jpegQuality, 80);
    LoadPdfExportProfile(CompactSize, *params);
    EXPECT_EQ(params->values.pictures.jpegQuality, 30);
    EXPECT_TRUE(GetPdfExportProfilePicturesFlag(*loader, CompactSize));
    EXPECT_FALSE(GetPdfExportProfilePicturesFlag(*loader, MaxSpeed));
}

}  // namespace
}  // namespace Kavari
