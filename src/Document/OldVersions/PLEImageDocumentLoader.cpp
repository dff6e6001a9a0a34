#include "Document/OldVersions/PLEImageDocumentLoader.h"

#include "Document/Add/BatchImageAdder.h"
#include "Document/Batch/BatchLock.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Records/ImageModifications.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Kavari/IDocumentOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari::OldVersions::PLE {

using VObj::Verify;

namespace {

/// The product's number at the place of ours; -1 where it had none. Other numbers of its stand for PDF files.
constexpr int8_t FileFormats[] = {1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15, 16, 17, 18,
                                  19, 31, 34, 20, 21, 22, 26, 35, 32, -1, -1, 25, 27, -1, -1, 30, 28, 29,
                                  37, 38, 39, 40, 41, 42, 43, -1, 47, 44, 45, 46, 0,  69, 70, -1, 71};

TSourceFileFormat ConvertFileFormat(int32_t old) {
    const auto* const found = old >= 0 ? std::ranges::find(FileFormats, old) : std::end(FileFormats);
    return found != std::end(FileFormats) ? static_cast<TSourceFileFormat>(found - FileFormats)
                                          : TSourceFileFormat::Pdf;
}

/// The numbers of `AddCorrectOrientation`.
int32_t GetHistoryRotation(TRotationType rotation) {
    return static_cast<int32_t>(rotation) - static_cast<int32_t>(TRotationType::NoRotation);
}

/// Halves go up.
int64_t RoundToWholeDegrees(const VObj::rational& angle) {
    const int64_t denominator = angle.Denominator();
    const int64_t shifted = int64_t{angle.Numerator()} + denominator / 2;
    return shifted / denominator - (shifted % denominator < 0 ? 1 : 0);
}

/// What was done to the picture, in the order in which the product did it.
void RecordModifications(CBatchPageImageModifications& history, const CImageDocumentEmulator& old) {
    using Kind = TImageModificationKind;
    const CImageModificationInfo& done = old.modifications;
    if (done.isSplit) {
        history.Add(CSplitParameters{{}, TSplitKind::Manual}, true);
    }
    for (const auto& [isDone, kind] :
         {std::pair(done.isFlippedHorizontally, Kind::FlipHorizontalAxis),
          std::pair(done.isFlippedVertically, Kind::FlipVerticalAxis), std::pair(done.isInverted, Kind::Invert)}) {
        if (isDone) {
            history.Add(kind, true, true);
        }
    }
    if (old.skewAngle) {
        history.Add(CDeskewParameters{*old.skewAngle, {}}, true);
    }
    const TRotationType rotation = RotationTypeFromAngle(done.rotationAngle);
    history.AddCorrectOrientation(GetHistoryRotation(rotation), rotation != TRotationType::Unknown);
}

/// Has a document take pictures in with other options for a while.
class CPreprocessOptionsSwitch {
public:
    CPreprocessOptionsSwitch(IDocument& document, const IImagePreprocessOptions& options)
        : live(document.GetOptions().GetPreprocessOptions()), former(VObj::DuplicateObject(*live)) {
        VObj::CopyObject(options, *live);
    }
    CPreprocessOptionsSwitch(const CPreprocessOptionsSwitch&) = delete;
    CPreprocessOptionsSwitch& operator=(const CPreprocessOptionsSwitch&) = delete;
    ~CPreprocessOptionsSwitch() {
        VObj::WarnAndContinue([this] { VObj::CopyObject(*former, *live); });
    }

private:
    const VObj::CPtr<IImagePreprocessOptions> live;
    const VObj::CPtr<VObj::IObject> former;
};

void Describe(CBatchPage& page, const CImageDocumentEmulator& old) {
    CBatchPagesLock lock(page);
    page.Edit([&](CBatchPageAttributes& record) {
        record.createEvent.sourceFilePath = old.source.fileName;
        record.createEvent.sourceFileIndex = old.source.indexInFile;
        record.picture.sourceInfo = CBatchPageSourceImageInfo{.size = old.image->GetSize(),
                                                              .resolution = old.source.GetResolution(),
                                                              .fileFormat = ConvertFileFormat(old.source.fileFormat)};
        RecordModifications(record.picture.history, old);
    });
    if (const auto properties = old.image->GetProperties()) {
        page.GetShellData()->CopyFrom(*properties);
    }
    lock.Release();  // raises when it can't be stored
}

COldImageDocument ConvertToPage(const CImageDocumentEmulator& old, IDocument& document) {
    auto* const batch = dynamic_cast<CBatch*>(&document);
    Verify(batch != nullptr);
    const auto tools =
        VObj::CreateObject<ImageDocument::ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools");
    CAddedImageDocument added;
    added.document = tools->Make(old.image);
    const auto options = BuildPreprocessOptions(old.source.createMode.Get());

    const CPreprocessOptionsSwitch optionsSwitch(document, *options);
    CBatchLock lock(*batch);  // the page is stored with all that is known of it, or not at all
    const VObj::CPtr<CBatchPage> page = CBatchImageAdder(*batch, {}).AddImageDocument(added);
    VObj::CRollback removing([&] { document.GetPages().DeletePages({page}); });
    Describe(*page, old);
    lock.Unlock();
    removing.Commit();

    const CImageModificationInfo elsewhere = old.secondModifications.value_or(CImageModificationInfo());
    return {.page = page,
            .isFlippedVertically = elsewhere.isFlippedVertically,
            .isInverted = elsewhere.isInverted,
            .rotationAngle = elsewhere.rotationAngle,
            .value = old.passThroughValue,
            .fileFormat = old.source.fileFormat};
}

}  // namespace

TRotationType RotationTypeFromAngle(int64_t degrees) {
    switch ((degrees % 360 + 360) % 360) {
        case 0:
            return TRotationType::NoRotation;
        case 90:
            return TRotationType::Clockwise;
        case 180:
            return TRotationType::UpsideDown;
        case 270:
            return TRotationType::CounterClockwise;
        default:
            return TRotationType::Unknown;
    }
}

VObj::CPtr<IImagePreprocessOptions> BuildPreprocessOptions(const Image::ICreateDocumentMode* mode) {
    auto options = VObj::CreateObject<IImagePreprocessOptions>(u"Kavari.ImagePreprocessOptions");
    if (mode == nullptr) {
        return options;
    }
    const auto has = [mode](int bit) { return (mode->flags >> bit & 1) != 0; };
    IImagePreprocessOperations& operations = *options->GetOperations({});
    using enum TImagePreprocessOperations;
    operations.SetAttributes(operations.GetAttributes()
                                 .Specify(Invert, has(8))
                                 .Specify(MirrorImage, has(9))
                                 .Specify(ConvertToBlackAndWhite, has(16))
                                 .Specify(OverrideResolution, has(17))
                                 .Specify(CorrectResolution, has(20))
                                 .Specify(UseFastBinarization, has(30))
                                 .Specify(StretchLowResolution, has(22))
                                 .Specify(BackgroundWhitening, static_cast<bool>(mode->localContrastTransformer))
                                 .Specify(DetectBackgroundFillingColor, has(11)));
    operations.SetRotationType(RotationTypeFromAngle(RoundToWholeDegrees(mode->rotationAngle)));
    constexpr uint32_t knownSkewModes = (1u << (static_cast<int>(TSkewSearchMode::ByFFT) + 1)) - 1;
    operations.SetSkewSearchMode(VObj::CEnumSet<TSkewSearchMode>::FromWords({mode->skewModes & knownSkewModes}));
    operations.SetBackgroundFillingColor(CColor{mode->backgroundColor});
    if (mode->binarizationThreshold != -1) {
        operations.GetBinarizationOptions()->SetBinarizationThreshold(
            static_cast<uint8_t>(mode->binarizationThreshold));
    }

    options->SetAttributes(options->GetAttributes().Set(TImagePreprocessOptions::CreatePreview, has(18)));
    if (mode->previewSize.width >= 1 && mode->previewSize.height >= 1) {
        options->SetPreviewSize(mode->previewSize);
    }
    using CForms = IImagePreprocessOptions::Forms;
    options->SetImageForms(has(24)   ? CForms{TImageContentForm::Photo}
                           : has(25) ? CForms::All().Remove(TImageContentForm::Photo)
                                     : CForms{TImageContentForm::Unknown});
    return options;
}

COldImageDocument CImageDocumentLoader::LoadFromArchive(VObj::CArchive& archive, VObj::COptional<int32_t> version,
                                                        IDocument& document) {
    return ConvertToPage(CImageDocumentEmulator::Load(archive, version), document);
}

COldImageDocument CImageDocumentLoader::LoadFromFolder(VObj::CUnicodeStringView folder, IDocument& document) {
    return ConvertToPage(CImageDocumentEmulator::LoadFromFolder(folder), document);
}

VObj::CUnicodeString CImageDocumentLoader::GetSourceImageInfo(VObj::CArchive& archive) {
    return archive.Load<CSourceImageInfo>().fileName;
}

}  // namespace Kavari::OldVersions::PLE
