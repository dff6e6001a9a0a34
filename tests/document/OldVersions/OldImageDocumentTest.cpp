#include "Document/OldVersions/PLEImageDocumentLoader.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Records/ImageModifications.h"
#include "Document/Storage/FolderDocumentStorage.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/PicturePages.h"
#include "support/RecordWriter.h"
#include "support/RegisteredClass.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Image/ICreateDocumentMode.h>
#include <Kavari/IDocumentPageImageInfo.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/File.h>

/// Image documents of the older SDK product, which the tests write themselves.
namespace Kavari::OldVersions::PLE {
namespace {

using Kind = TImageModificationKind;
using testing::ElementsAre;
using Tests::CRecordWriter;
using VObj::CBytes;

/// As a host that still has the old product's class would provide it.
class CMode final : public Image::ICreateDocumentMode {
public:
    void Serialize(VObj::CArchive& archive) override {
        archive.Serialize(flags, resolution, rotationAngle);
        previewSize = {40, 50};
    }
};

CBytes WriteSource(int version, const Image::ICreateDocumentMode* mode = nullptr) {
    CRecordWriter record;
    record.Small(version);
    if (version >= 4) {
        record.Put(0, 200);
    }
    version == 3 ? record.Put(*mode) : record.Object(mode);
    if (version <= 3) {
        record.Put(*Tests::GetImageServices()->MakeInfo({10, 20}, 150, 200)).Small(1);
    }
    record.Small(23).Text(u"/old/scan.tif");
    if (version != 0 && version != 4) {
        record.Put(true);
    }
    if (version >= 6) {
        record.Put(3);
    }
    return record.Finish();
}

CBytes WriteModifications(int32_t angle) {
    return CRecordWriter().Small(3).Put(true, true, angle, true, true).Finish();
}

/// With its version, or without.
CBytes WriteDocument(int version, bool hasVersion, int32_t angle = 90) {
    CRecordWriter record;
    if (hasVersion) {
        record.Small(version);
    }
    VObj::CMemoryFile image;
    VObj::CArchive archive(image, VObj::CArchive::EDirection::Storing);
    VObj::CreateObject<Image::IImageSerializationTools>(u"Image.ImageSerializationTools")
        ->StoreImage(*Tests::MakeSample(Image::EColorType::Gray), archive);
    archive.Close();
    record.Add(image.Detach());
    if (version != 1) {
        record.Add(WriteSource(6)).Add(WriteModifications(angle)).Put(true).Add(WriteModifications(180)).Put(77);
    }
    if (hasVersion && version >= 2) {
        record.Put(true);
    }
    for (int left = !hasVersion && version >= 3 ? 9 : 0; left > 0; --left) {
        record.NoObject();
    }
    return record.Finish();
}

class OldImageDocument : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<IPalomirEngineImageDocumentLoader> loader =
        VObj::CreateObject<IPalomirEngineImageDocumentLoader>(u"Kavari.PalomirEngineImageDocumentLoader");

    COldImageDocument Load(const CBytes& bytes, VObj::COptional<int32_t> version = {}) {
        VObj::CMemoryFile file(bytes, u"old");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        auto loaded = loader->LoadFromArchive(archive, version, *document);
        EXPECT_EQ(archive.Remaining(), 0);
        return loaded;
    }
    static CBatchPage& PageOf(const COldImageDocument& old) { return dynamic_cast<CBatchPage&>(*old.page); }
    static std::vector<Kind> HistoryOf(const COldImageDocument& old) {
        std::vector<Kind> kinds;
        for (const auto& entry : PageOf(old).GetAttributes().picture.history.GetEntries()) {
            kinds.push_back(entry.kind);
        }
        return kinds;
    }
};

TEST_F(OldImageDocument, BecomesAPageWithItsHistory) {
    const auto old = Load(WriteDocument(2, true));
    EXPECT_TRUE(old.isFlippedVertically && old.isInverted);
    EXPECT_EQ(old.rotationAngle, 180);
    EXPECT_EQ(old.value, 77);
    EXPECT_EQ(old.fileFormat, 23);
    const CBatchPageAttributes& record = PageOf(old).GetAttributes();
    EXPECT_EQ(record.createEvent.sourceFilePath, u"/old/scan.tif");
    EXPECT_EQ(record.createEvent.sourceFileIndex, 3);
    EXPECT_EQ(record.picture.sourceInfo->size, VObj::CSize({70, 40}));
    EXPECT_EQ(record.picture.sourceInfo->resolution, VObj::CSize({0, 200}));
    EXPECT_EQ(record.picture.sourceInfo->fileFormat, TSourceFileFormat::Pdf);
    EXPECT_THAT(HistoryOf(old), ElementsAre(Kind::Preprocess, Kind::Split, Kind::FlipHorizontalAxis,
                                            Kind::FlipVerticalAxis, Kind::Invert, Kind::CorrectOrientation));
    EXPECT_EQ(old.page->GetImageInfo()->GetOrientation(), 1);
    const CBatchPagesLock lock(PageOf(old));
    EXPECT_EQ(Tests::GetPictureSize(PageOf(old)), VObj::CSize({70, 40}));
}

TEST_F(OldImageDocument, IsReadInAllItsForms) {
    EXPECT_EQ(Load(WriteDocument(0, true)).value, 77);
    EXPECT_EQ(Load(WriteDocument(1, true)).value, -1);
    EXPECT_EQ(Load(WriteDocument(2, false), 2).value, 77);
    EXPECT_EQ(Load(WriteDocument(3, false), 3).value, 77);
    // Nobody knows what such a page looked like, but its picture is there.
    const auto odd = Load(WriteDocument(2, true, 45));
    EXPECT_EQ(odd.page->GetImageInfo()->GetOrientation(), 0);
    EXPECT_EQ(document->Pages().GetCount(), 5);

    EXPECT_ANY_THROW(Load(CBytes(30, 1)));
    EXPECT_EQ(document->Pages().GetCount(), 5);
}

/// Also what stands beside its picture.
TEST_F(OldImageDocument, IsInTheDocumentWholeOrNotAtAll) {
    const CBytes record = WriteDocument(2, true);
    const VObj::CUnicodeString path = folder / u"copy";
    VObj::CPtr<CBatch> copy;
    Tests::ForEveryFailure(
        [&] {
            copy = nullptr;
            VObj::FileSystem::DelTree(path);
            copy = Tests::CreateDocument(path);
        },
        [&] {
            VObj::CMemoryFile file(record, u"old");
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            loader->LoadFromArchive(archive, {}, *copy);
        },
        [&](bool succeeded) {
            const auto opened = Tests::OpenDocument(path);
            const auto pages = opened->Pages().GetPages();
            ASSERT_EQ(pages.size(), succeeded ? 1u : 0u);
            if (succeeded) {
                EXPECT_EQ(pages.front()->GetAttributes().createEvent.sourceFilePath, u"/old/scan.tif");
            }
            opened->Close();
        });
}

TEST_F(OldImageDocument, IsReadFromAFolder) {
    const VObj::CUnicodeString old = folder / u"old";
    VObj::FileSystem::MakeDir(old);
    SaveImageDocumentToFolder(*Tests::MakePicture()->GetImageDocument(), 0, OpenFolderDocumentStorage(old));
    EXPECT_EQ(loader->LoadFromFolder(old, *document).value, -1);

    VObj::CFile file(VObj::FileSystem::MergePath(old, u"emulator.pledat"), VObj::EOpen::Create);
    const CBytes data = CRecordWriter().Add(WriteSource(6)).Add(WriteModifications(-90)).Put(5).Finish();
    file.Write(data.data(), data.size());
    file.Close();
    const auto loaded = loader->LoadFromFolder(old, *document);
    EXPECT_EQ(loaded.value, 5);
    EXPECT_EQ(loaded.page->GetImageInfo()->GetOrientation(), 3);
    EXPECT_ANY_THROW(loader->LoadFromFolder(folder / u"nowhere", *document));
}

TEST_F(OldImageDocument, TellsItsSource) {
    const Tests::CRegisteredClass registered(VObj::Creatable<CMode>(u"Image.CreateDocumentMode"));
    CMode mode;
    mode.flags = 0x20000;
    mode.resolution = {600, 600};
    for (int version = 0; version <= 6; ++version) {
        VObj::CMemoryFile file(WriteSource(version, &mode));
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        const auto source = archive.Load<CSourceImageInfo>();
        EXPECT_EQ(archive.Remaining(), 0) << version;
        EXPECT_EQ(source.fileName, u"/old/scan.tif");
        EXPECT_EQ(source.GetResolution(), version <= 3 ? VObj::CSize({150, 200}) : VObj::CSize({600, 200}));
    }
    VObj::CMemoryFile file(WriteSource(6));
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    EXPECT_EQ(loader->GetSourceImageInfo(archive), u"/old/scan.tif");
}

TEST_F(OldImageDocument, NamesWhatNobodyCanRead) {
    CBytes record;
    {
        const Tests::CRegisteredClass registered(VObj::Creatable<CMode>(u"Image.CreateDocumentMode"));
        record = WriteSource(6, VObj::Make<CMode>().Get());
    }
    VObj::CMemoryFile file(record, u"old");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    try {
        loader->GetSourceImageInfo(archive);
        ADD_FAILURE();
    } catch (const VObj::CCheckException& refusal) {
        EXPECT_NE(std::string(refusal.what()).find("Image.CreateDocumentMode"), std::string::npos) << refusal.what();
    }
}

TEST_F(OldImageDocument, WasMadeWithOptions) {
    CMode mode;
    mode.flags = 1u << 8 | 1u << 18 | 1u << 24 | 1u << 25;
    mode.rotationAngle = {179, 2};
    mode.previewSize = {40, 50};
    const auto options = BuildPreprocessOptions(&mode);
    EXPECT_TRUE(options->GetAttributes().Has(TImagePreprocessOptions::CreatePreview));
    EXPECT_EQ(options->GetPreviewSize(), VObj::CSize({40, 50}));
    EXPECT_EQ(options->GetImageForms(), IImagePreprocessOptions::Forms{TImageContentForm::Photo});
    const IImagePreprocessOperations& operations = *options->GetOperations({});
    EXPECT_EQ(operations.GetAttributes().Get(TImagePreprocessOperations::Invert), true);
    EXPECT_EQ(operations.GetAttributes().Get(TImagePreprocessOperations::BackgroundWhitening), false);
    EXPECT_EQ(operations.GetRotationType(), TRotationType::Clockwise);

    // Halves of degrees go up, whole turns are none.
    mode.rotationAngle = {-181, 2};
    EXPECT_EQ(BuildPreprocessOptions(&mode)->GetOperations({})->GetRotationType(), TRotationType::CounterClockwise);
    EXPECT_EQ(RotationTypeFromAngle(270), TRotationType::CounterClockwise);
    EXPECT_EQ(RotationTypeFromAngle(-180), TRotationType::UpsideDown);
    EXPECT_EQ(RotationTypeFromAngle(540), TRotationType::UpsideDown);
    EXPECT_EQ(RotationTypeFromAngle(45), TRotationType::Unknown);

    // They hold for the one page only.
    const CBytes before = VObj::StoredBytes(*document->GetOptions().GetPreprocessOptions());
    Load(WriteDocument(2, true));
    EXPECT_EQ(VObj::StoredBytes(*document->GetOptions().GetPreprocessOptions()), before);
}

}  // namespace
}  // namespace Kavari::OldVersions::PLE
