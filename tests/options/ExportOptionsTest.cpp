/*
 * Looks at the export options as a container of options for each format: how changes inside travel
 * up to listeners, how shorter old records are completed from the shared defaults, and how paper
 * and picture settings depend on the format. The objects under test start with built-in values, so
 * a value changed in the defaults shows where a result came from.
 */
#include "Options/Export/ExportOptions.h"

#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using enum TDocumentExportFormat;

class CNoticeCounter final : public IGenericNotifySink {
public:
    int changes = 0;

    void OnBeforeChange(VObj::IObject&) override {}
    void OnAfterChange(VObj::IObject&) override { ++changes; }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override {}
};

class ExportOptions : public testing::Test {
protected:
    const IExportOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetExportOptions();
    VObj::CPtr<CExportOptions> options = VObj::Make<CExportOptions>();
};

TEST_F(ExportOptions, HearOfMetadataBesideItsFormat) {
    CNoticeCounter all;
    CNoticeCounter pdf;
    options->AddListener(all, 0);
    // The interface of the options does not offer listeners, so the notifier is reached by a cast
    // that throws if it is not supported.
    auto& pdfSource = dynamic_cast<IGenericNotifySource&>(*options->GetPdfOptions());
    pdfSource.AddListener(pdf, 0);
    // Metadata lies inside the PDF options but reports to the container alone: the outer count
    // goes to 1 and that of PDF stays 0. The picture resolution below is announced at both levels.
    options->GetPdfOptions()->GetDocumentMetadataWritingOptions()->SetWriteCreationDate(
        TDocumentMetadataWriteDate::DontWrite);
    EXPECT_EQ(all.changes, 1);
    EXPECT_EQ(pdf.changes, 0);
    options->GetPdfOptions()->GetPictureOptions()->GetPictureOptions()->SetResolution(7);
    EXPECT_EQ(all.changes, 2);
    EXPECT_EQ(pdf.changes, 1);
    options->ResetToDefaults();
    EXPECT_EQ(all.changes, 2 + 14) << "one for each format";
    // The counters are locals and go before the options of the fixture do, so both must be
    // detached here or the options would keep listeners that no longer exist.
    pdfSource.RemoveListener(pdf);
    options->RemoveListener(all);
}

TEST_F(ExportOptions, LoadOldRecords) {
    const std::size_t jsonSize = VObj::StoredBytes(*options->GetJsonOptions()).size();
    const std::size_t jpegSize = VObj::StoredBytes(*options->GetJpegOptions()).size();
    // A length of 2 followed by two characters of two bytes each, as a text is stored.
    const VObj::CBytes retiredText{2, 'a', 0, 'b', 0};
    defaults.GetJsonOptions()->SetAttributes({TJsonExportOptions::PrettyPrintFormatting});
    defaults.GetJpegOptions()->SetJpegQuality(33);
    const VObj::CBytes stored = VObj::StoredBytes(*options);

    const auto load = [&](uint8_t version, std::size_t missingSize, const VObj::CBytes& more = {}) {
        // The JPEG options are the last in the record and the JSON options stand just before them,
        // so cutting bytes from the end gives what earlier versions stored.
        VObj::CBytes old(stored.begin(), stored.end() - static_cast<std::ptrdiff_t>(missingSize));
        old.front() = version;
        old.insert(old.end(), more.begin(), more.end());
        // A marker that is neither the stored 80 nor the default 33, so a load that leaves the
        // quality untouched is noticed.
        options->GetJpegOptions()->SetJpegQuality(1);
        VObj::LoadStoredBytes(*options, old, u"old");
        return options->GetJpegOptions()->GetJpegQuality();
    };
    EXPECT_EQ(load(6, 0), 80);
    EXPECT_EQ(load(5, jpegSize), 33);
    // A version 2 record ends with a text that is no longer kept but still has to be read past.
    // JSON is present in it and keeps its stored attributes, while JPEG comes from the defaults.
    EXPECT_EQ(load(2, jpegSize, retiredText), 33);
    EXPECT_FALSE(options->GetJsonOptions()->GetAttributes() == defaults.GetJsonOptions()->GetAttributes());
    // At version 0 both groups are missing and both are filled from the defaults.
    EXPECT_EQ(load(0, jsonSize + jpegSize), 33);
    EXPECT_EQ(options->GetJsonOptions()->GetAttributes(), defaults.GetJsonOptions()->GetAttributes());
}

TEST_F(ExportOptions, KnowThePaperOfEachFormat) {
    using enum TPaperSizeExportMode;
    struct CRow {
        TDocumentExportFormat format;
        TPaperSizeExportMode builtIn;
        TPaperSizeExportMode allowed;
        TPaperSizeExportMode refused;
    };
    // Each row gives the mode after a reset, one that the format accepts and one that it refuses.
    for (const CRow& row :
         {CRow{Rtf_A, SynthesisSize, ShadowRect, MaxImageSize}, CRow{Pdf, ImageSize, ShadowRect, MaxImageSize},
          CRow{Ppt, MaxImageSize, UserDefined, ImageSize}, CRow{Xps, ImageSize, AutoFixed, MaxImageSize}}) {
        const auto paper = VObj::Make<CPaperSizeExportOptions>(nullptr, row.format);
        EXPECT_EQ(paper->GetMode(), ImageSize);
        // For Ppt this is accepted because ImageSize is already the mode; the same value is
        // refused below, when the mode is UserDefined.
        paper->SetMode(ImageSize);
        paper->Reset();
        EXPECT_EQ(paper->GetMode(), row.builtIn);
        paper->SetMode(row.allowed);
        EXPECT_INTERNAL_ERROR(paper->SetMode(row.refused));
        EXPECT_EQ(paper->GetMode(), row.allowed);
    }
}

TEST_F(ExportOptions, LendPicturesTheirFormatsDefaults) {
    const auto creator = VObj::CreateObject<IExportPictureOptionsCreator>(u"Kavari.ExportPictureOptionsCreator");
    defaults.GetHtmlOptions()->GetPictureOptions()->SetResolution(7);
    // New picture options have the built-in resolution of their format, 150 for Html. A reset then
    // fetches the shared default of that format, so Html gets the 7 set above, and Pdf and Djvu
    // keep their own values.
    for (const auto& [format, first, afterReset] :
         {std::tuple{Html, 150, 7}, std::tuple{Djvu, -1, -1}, std::tuple{Pdf, 150, 150}}) {
        const auto pictures = creator->Create(format, TPdfExportProfile::Balanced);
        EXPECT_EQ(pictures->GetResolution(), first);
        pictures->ResetToDefaults();
        EXPECT_EQ(pictures->GetResolution(), afterReset);
    }
    EXPECT_INTERNAL_ERROR(creator->Create(Text, {})->ResetToDefaults());
}

}  // namespace
}  // namespace Kavari
