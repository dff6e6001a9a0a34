#include "Document/Image/PageProcessingData.h"
#include "Document/Records/ImageModifications.h"
#include "Document/Storage/FolderCopy.h"
#include "Layout/Regions.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/KilledProcess.h"
#include "support/OtherProcess.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IImageDocumentSnapshot.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <TextLayout/ITextVariantsStorage.h>

#include <filesystem>

namespace {

using namespace Kavari;
using Tests::GetPictureSize;
using Tests::LockPages;
using Tests::MakePicture;
using Tests::MakeSample;
using Tests::UnlockPages;
using Change = TDocumentPageChange;
using Type = TDocumentPageDataType;

constexpr VObj::CSize Wide{70, 40};
constexpr VObj::CSize Tall{40, 70};

/// What an operation would make of a page's picture: `size` tells the picture, and the history that it was rotated.
CPreparedImageInfo Rotated(CBatchPage& page, VObj::CSize size) {
    const auto data = VObj::Make<CPageBasedProcessingData>(page);
    CPreparedImageInfo image;
    image.InitFromPreprocessing(*data, MakePicture(size), {}, 0, [](CBatchPageImageModifications& history) {
        history.Add(CRotateParameters{90}, true);
    });
    return image;
}

std::size_t CountSteps(const CBatchPage& page) {
    return page.GetAttributes().picture.history.GetEntries().size();
}

int32_t CountBlocks(CBatchPage& page) {
    return page.GetLayout()->GetRootContainer().GetCount();
}

class CPagePictures : public testing::Test {
protected:
    Tests::CTestFolder folder;
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    VObj::CPtr<CBatchPage> page = Tests::AddPicturePage(*document, MakeSample(Image::EColorType::Gray, Wide).Get());
    VObj::CPtr<Undo::CUndoManager> undo = VObj::Make<Undo::CUndoManager>();

    void CloseWithABlock() {
        LockPages({page});
        Tests::AddBlock(*page, 1);
        UnlockPages({page});
        page = nullptr;
        document->Close();
    }
    void Reopen() {
        page = nullptr;
        document->Close();
        document = Tests::OpenDocument(folder / u"document");
        page = document->Pages().GetPages().front();
    }
};

TEST_F(CPagePictures, FirstPictureComesFromTheSourceAndIsStored) {
    EXPECT_FALSE(page->GetAttributes().flags.Has(TPageFlag::HasImage));
    LockPages({page});
    const auto container = page->GetImageDocument();
    EXPECT_EQ(GetPictureSize(*page), Wide);
    EXPECT_EQ(page->GetAttributes().picture.format->size, Wide);
    EXPECT_EQ(page->GetAttributes().picture.sourceInfo->size, Wide);
    const VObj::CGuid id = container->GetImageDocument()->GetId();
    EXPECT_EQ(page->GetImageDocument(), container);
    UnlockPages({page});
    EXPECT_FALSE(page->FindLoadedImage());

    Reopen();
    LockPages({page});
    EXPECT_EQ(page->GetImageDocument()->GetImageDocument()->GetId(), id);
    EXPECT_TRUE(page->GetModifiedDataTypes().IsEmpty());
    UnlockPages({page});
}

TEST_F(CPagePictures, PageThatBringsItsPictureStoresIt) {
    const auto own = Tests::AddPicturePage(*document, nullptr, MakePicture(Tall));
    EXPECT_TRUE(own->GetAttributes().flags.Has(TPageFlag::HasImage));
    EXPECT_FALSE(own->FindLoadedImage());
    LockPages({own});
    EXPECT_EQ(GetPictureSize(*own), Tall);
    UnlockPages({own});
}

TEST_F(CPagePictures, EditIsUndoneThroughFolders) {
    LockPages({page});
    Tests::AddBlock(*page, 1);
    page->SetUndoManager(undo.Get());
    const auto* const container = page->GetImageDocument().Get();
    page->ApplyImageChange(Rotated(*page, Tall), false);
    EXPECT_EQ(GetPictureSize(*page), Tall);
    EXPECT_EQ(page->GetImageDocument().Get(), container);
    EXPECT_EQ(CountSteps(*page), 1u);
    EXPECT_FALSE(page->GetAttributes().flags.Has(TPageFlag::HasLayout));
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 40, 70}));
    EXPECT_TRUE(page->GetAttributes().sourceImage.IsEmpty());
    ASSERT_EQ(VObj::FileSystem::List(document->GetTempFolder(), u"Image.Undo.*").size(), 1u);

    for (int i = 0; i < 2; ++i) {
        undo->Undo();
        EXPECT_EQ(GetPictureSize(*page), Wide);
        EXPECT_EQ(CountSteps(*page), 0u);
        EXPECT_TRUE(page->GetAttributes().flags.Has(TPageFlag::HasLayout));
        EXPECT_EQ(CountBlocks(*page), 1);
        EXPECT_FALSE(page->GetAttributes().sourceImage.IsEmpty());
        undo->Redo();
        EXPECT_EQ(GetPictureSize(*page), Tall);
        EXPECT_EQ(CountSteps(*page), 1u);
        EXPECT_FALSE(page->GetAttributes().flags.Has(TPageFlag::HasLayout));
    }
    undo->Undo();
    UnlockPages({page});
    EXPECT_TRUE(VObj::FileSystem::List(document->GetTempFolder()).empty());

    Reopen();
    LockPages({page});
    EXPECT_EQ(GetPictureSize(*page), Wide);
    EXPECT_EQ(CountBlocks(*page), 1);
    UnlockPages({page});
}

TEST_F(CPagePictures, UndoneStepsOfKilledSessionsTakeNoRoom) {
    document->Close();
    const auto edit = [this] {
        document = Tests::OpenDocument(folder / u"document");
        page = document->Pages().GetPages().front();
        LockPages({page});
        page->SetUndoManager(undo.Get());
        page->ApplyImageChange(Rotated(*page, Tall), false);
    };
    const auto countPictures = [this] {
        return VObj::FileSystem::List(document->GetTempFolder(), u"Image.Undo.*").size();
    };
    EXPECT_FALSE(Tests::COtherProcess([&] {
                     edit();
                     return raise(SIGKILL) == 0;
                 }).Wait());
    edit();
    EXPECT_EQ(countPictures(), 1u);
    Tests::OpenDocument(folder / u"document")->Close();  // leaves alone what is in use
    EXPECT_EQ(countPictures(), 1u);
    undo->Undo();
    EXPECT_EQ(GetPictureSize(*page), Wide);
    UnlockPages({page});
}

TEST_F(CPagePictures, EditIsUndoneAfterTheDocumentWentToDisk) {
    const auto moving = Tests::MakeDocument();
    moving->SetFlushingPolicy(TFlushingPolicy::InMemory);
    moving->Create(folder / u"moving");
    const auto edited = Tests::AddPicturePage(*moving, nullptr, MakePicture(Wide));
    LockPages({edited});
    edited->SetUndoManager(undo.Get());
    edited->ApplyImageChange(Rotated(*edited, Tall), false);
    moving->SetFlushingPolicy(TFlushingPolicy::OnDisk);
    undo->Undo();
    EXPECT_EQ(GetPictureSize(*edited), Wide);
    UnlockPages({edited});
    moving->Close();
}

TEST_F(CPagePictures, EditWithoutUndoEndsTheHistory) {
    LockPages({page});
    page->SetUndoManager(undo.Get());
    page->ApplyImageChange(Rotated(*page, Tall), false);
    page->ApplyImageChange(Rotated(*page, Wide), true);
    EXPECT_FALSE(undo->CanUndo());
    UnlockPages({page});
}

TEST_F(CPagePictures, SnapshotBringsThePictureBackWithoutAForeignLayout) {
    LockPages({page});
    const auto snapshots = VObj::CreateObject<IImageDocumentSnapshotCreator>(u"Kavari.ImageDocumentSnapshotCreator");
    const auto snapshot = snapshots->CreateSnapshot(*page);
    page->ApplyImageChange(Rotated(*page, Tall), false);
    Tests::AddBlock(*page, 1);
    snapshot->Restore(*page);
    EXPECT_EQ(GetPictureSize(*page), Wide);
    EXPECT_FALSE(page->GetAttributes().flags.Has(TPageFlag::HasLayout));

    const auto other = Tests::AddPage(*document);
    LockPages({other});
    EXPECT_INTERNAL_ERROR(snapshot->Restore(*other));
    UnlockPages({page, other});
}

TEST_F(CPagePictures, SnapshotOfAClosedDocumentCostsNoOtherEdits) {
    LockPages({page});
    const auto snapshots = VObj::CreateObject<IImageDocumentSnapshotCreator>(u"Kavari.ImageDocumentSnapshotCreator");
    const auto snapshot = snapshots->CreateSnapshot(*page);
    UnlockPages({page});
    document->Close();
    document->Open(folder / u"document");
    page = document->Pages().GetPages().front();
    LockPages({page});
    page->SetLabel(u"edited");
    Tests::AddBlock(*page, 1);
    EXPECT_THROW(snapshot->Restore(*page), VObj::CException);
    UnlockPages({page});
    Reopen();
    EXPECT_EQ(page->GetLabel(), u"edited");
    LockPages({page});
    EXPECT_EQ(CountBlocks(*page), 1);
    EXPECT_EQ(GetPictureSize(*page), Wide);
    UnlockPages({page});
}

TEST_F(CPagePictures, PlaceholderFreesMemoryAndLosesNothing) {
    LockPages({page});
    const auto container = page->GetImageDocument();
    page->ApplyImageChange(Rotated(*page, Tall), true);
    page->ResetImageDocumentToPlaceholder();
    EXPECT_EQ(container->GetImageDocument()->GetSize(), (VObj::CSize{1, 1}));
    EXPECT_EQ(GetPictureSize(*page), Tall);
    EXPECT_EQ(container->GetImageDocument()->GetSize(), Tall);
    page->ResetImageDocumentToPlaceholder();
    UnlockPages({page});
    LockPages({page});
    EXPECT_EQ(GetPictureSize(*page), Tall);
    UnlockPages({page});
}

TEST_F(CPagePictures, PreviewsAreKeptUntilThePictureChanges) {
    const VObj::CSize size{35, 35};
    EXPECT_FALSE(page->GetPreview(size, true));
    const auto preview = page->GetPreview(size, false);
    ASSERT_TRUE(preview);
    EXPECT_EQ(VObj::As<Image::IImage>(preview->image)->GetSize(), (VObj::CSize{35, 20}));
    EXPECT_EQ(page->GetPreview(size, false)->image, preview->image);
    EXPECT_EQ(page->GetPreview({10, 10}, true)->image, preview->image);

    LockPages({page});
    page->ApplyImageChange(Rotated(*page, Tall), false);
    EXPECT_FALSE(page->GetPreview(size, true));
    EXPECT_EQ(VObj::As<Image::IImage>(page->GetPreview(size, false)->image)->GetSize(), (VObj::CSize{20, 35}));
    UnlockPages({page});
    page->InvalidatePreview();
    EXPECT_EQ(VObj::As<Image::IImage>(page->GetPreview(size, false)->image)->GetSize(), (VObj::CSize{20, 35}));

    const auto without = Tests::AddPage(*document);
    const Tests::CWarnings warnings;
    EXPECT_FALSE(without->GetPreview(size, false));
    EXPECT_THAT(warnings.texts, testing::IsEmpty());
}

TEST_F(CPagePictures, OtherSessionsNoticeAHistoryOfTheSameLength) {
    LockPages({page});
    const CPreparedImageInfo original = page->PrepareImage();
    page->ModifyImage(TImageOperation::Invert, nullptr);
    UnlockPages({page});
    const auto other = Tests::OpenDocument(folder / u"document");
    const auto seen = other->Pages().GetPages().front();
    EXPECT_TRUE(seen->GetPreview({35, 35}, false));

    LockPages({page});
    page->ApplyImageChange(original, false);
    page->ModifyImage(TImageOperation::RotateClockwise, nullptr);
    UnlockPages({page});
    other->Synchronize();
    EXPECT_EQ(CountSteps(*seen), 1u);
    EXPECT_FALSE(seen->GetPreview({35, 35}, true));
    other->Close();
}

TEST_F(CPagePictures, LostPictureIsMadeAnewAsLongAsItShowedTheSource) {
    LockPages({page});
    page->GetImageDocument();
    UnlockPages({page});
    const VObj::CUnicodeString stored = page->GetDataStorage().GetImageFolderPath();
    const std::string content = Tests::ReadText(VObj::FileSystem::MergePath(stored, u"image.dat"));
    Tests::WriteText(VObj::FileSystem::MergePath(stored, u"image.dat"), '\x7F' + content.substr(1));
    {
        const Tests::CWarnings expected;
        LockPages({page});
        page->GetLayout();
        EXPECT_EQ(GetPictureSize(*page), Wide);
        UnlockPages({page});
    }
    VObj::FileSystem::DelTree(stored);
    {
        const Tests::CWarnings warnings;
        LockPages({page});
        EXPECT_EQ(GetPictureSize(*page), Wide);
        EXPECT_EQ(warnings.texts.size(), 1u);
    }
    page->ApplyImageChange(Rotated(*page, Tall), false);
    UnlockPages({page});
    EXPECT_TRUE(VObj::FileSystem::AccessDir(stored));

    VObj::FileSystem::DelTree(stored);
    const Tests::CWarnings warnings;
    LockPages({page});
    EXPECT_THROW(page->GetImageDocument(), VObj::CFileException);
    page->SetLabel(u"still there");
    page->SetUndoManager(undo.Get());
    page->ApplyImageChange(Rotated(*page, Wide), false);
    EXPECT_EQ(GetPictureSize(*page), Wide);
    EXPECT_FALSE(undo->CanUndo());

    page->ApplyImageChange(Rotated(*page, Tall), false);
    page->ResetImageDocumentToPlaceholder();
    VObj::FileSystem::DelTree(stored);
    EXPECT_THROW(undo->Undo(), VObj::CFileException);
    EXPECT_TRUE(undo->CanUndo());
    UnlockPages({page});
}

TEST_F(CPagePictures, OthersKeepTheSourceUntilTheNewPictureIsStored) {
    LockPages({page});
    page->ApplyImageChange(Rotated(*page, Tall), false);
    Tests::AddPage(*document);  // stores the header
    std::filesystem::copy(VObj::ToUtf8(folder / u"document"), VObj::ToUtf8(folder / u"killed"),
                          std::filesystem::copy_options::recursive);
    UnlockPages({page});

    const auto left = Tests::OpenDocument(folder / u"killed");
    const auto found = left->Pages().GetPages().front();
    LockPages({found});
    EXPECT_EQ(GetPictureSize(*found), Wide);
    UnlockPages({found});
    left->Close();
}

/// Whoever is killed while he stores a page leaves some files as they were.
TEST_F(CPagePictures, RecordFollowsThePictureOfAKilledProcess) {
    CloseWithABlock();
    const VObj::CUnicodeString older = folder / u"older";
    CopyFolder(folder / u"document", older);
    const auto edited = Tests::OpenDocument(folder / u"document");
    page = edited->Pages().GetPages().front();
    LockPages({page});
    page->ApplyImageChange(Rotated(*page, Tall), false);
    UnlockPages({page});
    page = nullptr;
    edited->Close();

    struct CCase {
        const char16_t* stored;
        VObj::CSize expected;
    };
    for (const auto& [stored, expected] :
         {CCase{u"0001/imageConverter.dat", Wide}, CCase{u"0001/Image/image.dat", Tall}}) {
        VObj::FileSystem::Copy(folder / (VObj::CUnicodeString(u"document/") + stored),
                               VObj::FileSystem::MergePath(older, stored));
        const auto left = Tests::OpenDocument(older);
        const auto found = left->Pages().GetPages().front();
        LockPages({found});
        EXPECT_EQ(CountBlocks(*found), expected == Wide ? 1 : 0);
        EXPECT_EQ(GetPictureSize(*found), expected);
        EXPECT_EQ(found->GetAttributes().picture.format->size, expected);
        EXPECT_EQ(CountSteps(*found), expected == Wide ? 0u : 1u);
        UnlockPages({found});
        left->Close();
    }
}

TEST_F(CPagePictures, LayoutOfAnEditedPictureOutlivesTheHeader) {
    Reopen();
    VObj::FileSystem::Copy(folder / u"document/header.bin", folder / u"older");
    LockPages({page});
    page->ApplyImageChange(Rotated(*page, Tall), false);
    UnlockPages({page});
    CloseWithABlock();
    const Tests::CWarnings warnings;
    for (const bool hasCopy : {true, false}) {
        SCOPED_TRACE(hasCopy);
        VObj::FileSystem::Remove(folder / u"document/header.bin");
        VObj::FileSystem::RemoveIgnoreErrors(folder / u"document/header.copy");
        if (hasCopy) {
            VObj::FileSystem::Copy(folder / u"older", folder / u"document/header.copy");
        }
        document = Tests::OpenDocument(folder / u"document");
        page = document->Pages().GetPages().front();
        LockPages({page});
        EXPECT_EQ(CountBlocks(*page), 1);
        EXPECT_EQ(CountSteps(*page), 1u);
        UnlockPages({page});
        page = nullptr;
        document->Close();
    }
}

/// The number of the format stands behind the version and the id.
TEST_F(CPagePictures, RestoredPageGoesOnStoringThemItsOwnWay) {
    const auto findFormat = [this] { return int{Tests::ReadText(folder / u"document/0002/Image/image.dat").at(17)}; };
    const_cast<IDocumentDebugOptions&>(document->GetDocumentDebugOptions()).SetAttributes({});  // folders tell all
    CPageCreateData data;
    data.creationKind = TPageCreationKind::File;
    data.storageMode = 3;
    const auto picture = MakePicture(Wide);
    data.preparedImage.facts.format = GetImageFormat(*picture->GetImageDocument());
    data.preparedImage.imageDocument = picture;
    CBatchLock lock(*document);
    document->Pages().CreatePage({}, data);
    lock.Unlock();
    EXPECT_EQ(findFormat(), 3);
    page = nullptr;
    document->Close();
    VObj::FileSystem::Remove(folder / u"document/header.bin");
    VObj::FileSystem::Remove(folder / u"document/header.copy");
    const Tests::CWarnings warnings;
    document = Tests::OpenDocument(folder / u"document");
    page = document->Pages().GetPages().back();
    LockPages({page});
    page->ApplyImageChange(Rotated(*page, Tall), false);
    UnlockPages({page});
    EXPECT_EQ(findFormat(), 3);
}

TEST_F(CPagePictures, LayoutStaysWhenOnlyTonesWereChangedByAKilledProcess) {
    CloseWithABlock();
    const VObj::CUnicodeString older = folder / u"older";
    const auto change = [&] {
        const auto opened = Tests::OpenDocument(older);
        const auto changed = opened->Pages().GetPages().front();
        LockPages({changed});
        changed->ModifyImage(TImageOperation::Invert, nullptr);
        UnlockPages({changed});
    };
    const auto prepare = [&] {
        VObj::FileSystem::DelTree(older);
        CopyFolder(folder / u"document", older);
    };
    Tests::ForEveryKill(prepare, change, [&](bool) {
        const auto left = Tests::OpenDocument(older);
        const auto found = left->Pages().GetPages().front();
        LockPages({found});
        EXPECT_EQ(GetPictureSize(*found), Wide);
        EXPECT_EQ(CountBlocks(*found), 1);
        UnlockPages({found});
        left->Close();
    });
}

TEST_F(CPagePictures, FullDiskLeavesOnePictureWithItsRecord) {
    Tests::ForEveryFailure(
        [&] {
            page = Tests::AddPicturePage(*document, MakeSample(Image::EColorType::Gray, Wide).Get());
            LockPages({page});
            Tests::AddBlock(*page, 1);
            page->Save();
            page->SetUndoManager(undo.Get());
        },
        [&] { page->ApplyImageChange(Rotated(*page, Tall), false); },
        [&](bool hasSucceeded) {
            EXPECT_EQ(GetPictureSize(*page), hasSucceeded ? Tall : Wide);
            EXPECT_EQ(CountSteps(*page), hasSucceeded ? 1u : 0u);
            EXPECT_EQ(page->GetAttributes().flags.Has(TPageFlag::HasLayout), !hasSucceeded);
            UnlockPages({page});
        });
}

/// Whoever blacks out a name sends it nowhere, whatever he makes of the page next.
TEST_F(CPagePictures, WordsThatArePaintedOverLeaveTheTexts) {
    const auto painted = [](auto list, CBlockColor color) {
        CModifyRegionsImageOperationData record;
        record.modification = VObj::CreateObject<Image::IImageModification>(u"Image.ImageModification");
        (record.modification->values.*list).push_back({CreateRegion({55, 20, 90, 40}), color});
        return record;
    };
    const auto erased = [](const VObj::CRect& rect) {
        CEraseImageOperationData record;
        record.rect = rect;
        return record;
    };
    const CEraseImageOperationData name = erased({55, 20, 90, 40});
    const CEraseImageOperationData line = erased({0, 28, 300, 31});
    const CModifyRegionsImageOperationData bar = painted(&Image::CImageModification::fills, BlackColor);
    const CModifyRegionsImageOperationData paper = painted(&Image::CImageModification::inkFills, WhiteColor);
    const CModifyRegionsImageOperationData red = painted(&Image::CImageModification::inkFills, CBlockColor{0x0000FF});
    const struct {
        const IImageOperationData& edit;
        const char* text;
    } cases[] = {{name, "Ms liked it+Smith"},
                 {bar, "Ms liked it+Smith"},
                 {paper, "Ms liked it+Smith"},
                 {red, "Ms Smyth liked it+Smith"},
                 {line, "Ms Smyth liked it+Smith"}};
    for (const auto& [edit, text] : cases) {
        const auto letter =
            Tests::AddPicturePage(*document, nullptr, MakePicture({400, 100}, Image::EColorType::Color));
        LockPages({letter});
        letter->SetUndoManager(undo.Get());
        Tests::AddTextBlock(*letter, 1, u"Ms Smith likes it");
        Tests::AddTextBlock(*letter, 2, u"Smith");
        const auto corrected = VObj::As<TextLayout::IText>(letter->GetTextStorage()->FindElement(Tests::IdOf(1)));
        corrected->Replace(0, 5, 6, u"y");
        corrected->Replace(0, 12, 14, u"ed");
        const auto countReadings = [&] {
            return letter->GetTextVariantsStorage()->GetReadings(Tests::IdOf(1)).ofWords.size();
        };
        letter->GetTextVariantsStorage()->SetReadings(Tests::IdOf(1), {{}, {{0, u"Mr", 50}, {3, u"Smlth", 50}}});

        letter->ModifyImage(edit.GetOperationType(), &edit);
        EXPECT_EQ(Tests::TextsOf(*letter), text);
        const bool isHidden = std::string_view(text).find("Smyth") == std::string_view::npos;
        EXPECT_EQ(letter->GetTextStorage()->GetRecognizedText(Tests::IdOf(1))->text,
                  isHidden ? u"Ms       likes it" : u"Ms Smith likes it");
        EXPECT_EQ(countReadings(), isHidden ? 1u : 2u);
        undo->Undo();
        EXPECT_EQ(countReadings(), 2u);
        EXPECT_EQ(Tests::TextsOf(*letter), "Ms Smyth liked it+Smith");
        undo->Redo();
        UnlockPages({letter});
        EXPECT_EQ(Tests::TextsOf(*letter), text);
    }
}

/// A brush needs several strokes for a name, each of which leaves most of it to be seen. This one was typed anew.
TEST_F(CPagePictures, WordsLeaveTheTextsWhenAllStrokesTogetherHideThem) {
    page = Tests::AddPicturePage(*document, nullptr, MakePicture({400, 100}));
    LockPages({page});
    Tests::AddTextBlock(*page, 1, u"Ms Smiht and Smith");
    const auto text = VObj::As<TextLayout::IText>(page->GetTextStorage()->FindElement(Tests::IdOf(1)));
    text->Replace(0, 3, 8, u"");
    text->Replace(0, 3, 3, u"Smith");
    page->SetUndoManager(undo.Get());
    const auto paint = [&](int32_t top, int32_t bottom) {
        CEraseImageOperationData stroke;
        stroke.rect = {40, top, 90, bottom};
        page->ModifyImage(TImageOperation::Erase, &stroke);
        return Tests::TextsOf(*page);
    };
    EXPECT_EQ(paint(20, 28), "Ms Smith and Smith");
    EXPECT_EQ(paint(28, 36), "Ms and Smith");
    undo->Undo();
    undo->Undo();
    EXPECT_EQ(paint(32, 40), "Ms Smith and Smith");
    page->ModifyImage(TImageOperation::Invert, nullptr);
    EXPECT_EQ(paint(20, 28), "Ms and Smith");
    UnlockPages({page});
}

/// It stands between the lines that were read, or fills its block.
TEST_F(CPagePictures, LinesThatWereTypedGoWhenTheirPlaceIsPaintedOver) {
    const auto form = Tests::AddPicturePage(*document, nullptr, MakePicture({400, 200}));
    LockPages({form});
    form->SetUndoManager(undo.Get());
    const auto type = [&](int number, int32_t paragraph, const char16_t* name) {
        const auto text = VObj::As<TextLayout::IText>(form->GetTextStorage()->FindElement(Tests::IdOf(number)));
        text->Replace(paragraph, 0, 1, u"");
        text->Replace(paragraph, 0, 0, name);
    };
    for (const auto& [number, name] : {std::pair(1, u"Smith"), {2, u"Jones"}}) {
        Tests::AddTextBlock(*form, number, u"S");
        type(number, 0, name);
    }
    Tests::AddTextBlock(*form, 3, u"");
    form->GetTextStorage()->SetRecognizedText(Tests::IdOf(3),
                                              Tests::Recognized({{u"To", 10, 60}, {u"S", 10, 90}, {u"Dover", 10, 120}}),
                                              Synthesis::TParagraphExtraction::SingleLines);
    type(3, 1, u"Smith");
    const auto paint = [&](const VObj::CRect& rect) {
        CEraseImageOperationData bar;
        bar.rect = rect;
        form->ModifyImage(TImageOperation::Erase, &bar);
        return Tests::TextsOf(*form);
    };
    EXPECT_EQ(paint({5, 22, 250, 45}), "Jones+To|Smith|Dover");
    EXPECT_EQ(paint({5, 88, 250, 112}), "Jones+To||Dover");
    undo->Undo();
    undo->Undo();
    EXPECT_EQ(Tests::TextsOf(*form), "Smith+Jones+To|Smith|Dover");
    UnlockPages({form});
}

TEST_F(CPagePictures, BarcodesAndCheckmarksThatArePaintedOverSayNothing) {
    const auto letter = Tests::AddPicturePage(*document, nullptr, MakePicture({400, 100}));
    LockPages({letter});
    letter->SetUndoManager(undo.Get());
    for (const int number : {1, 3}) {
        IBarcodeBlock& barcode = Tests::AddBlock(*letter, number, TBlockType::Barcode).AsBarcodeBlock();
        barcode.GetBarcodeText().AddNew().SetCharacter(u'7');
        letter->GetTextStorage()->SetBarcodeText(Tests::IdOf(number), u"7");
    }
    ICheckmarkBlock& mark = Tests::AddBlock(*letter, 2, TBlockType::Checkmark).AsCheckmarkBlock();
    mark.SetCheckmarkState(TCheckmarkState::Checked);
    const auto read = [&] {
        std::string texts;
        for (const int number : {1, 3}) {
            const auto element = letter->GetTextStorage()->FindElement(Tests::IdOf(number));
            texts += VObj::ToUtf8(Tests::BlockOf(*letter, number).AsBarcodeBlock().GetText()) + "/" +
                     VObj::ToUtf8(VObj::As<TextLayout::ITextBarcode>(element)->GetText()) + " ";
        }
        return texts;
    };
    CEraseImageOperationData bar;
    bar.rect = {0, 15, 400, 55};
    letter->ModifyImage(TImageOperation::Erase, &bar);
    EXPECT_EQ(read(), "/ 7/7 ");
    EXPECT_EQ(mark.GetCheckmarkState(), TCheckmarkState::NotRecognized);
    undo->Undo();
    EXPECT_EQ(read(), "7/7 7/7 ");
    EXPECT_EQ(mark.GetCheckmarkState(), TCheckmarkState::Checked);
    UnlockPages({letter});
}

/// The picture is stored before the texts.
TEST_F(CPagePictures, NameStaysBlackedOutAfterAKill) {
    page = Tests::AddPicturePage(*document, nullptr, MakePicture({400, 100}));
    LockPages({page});
    Tests::AddTextBlock(*page, 1, u"Ms Smith likes it");
    UnlockPages({page});
    page = nullptr;
    document->Close();
    const VObj::CUnicodeString older = folder / u"older";
    CopyFolder(folder / u"document", older);
    document = Tests::OpenDocument(folder / u"document");
    page = document->Pages().GetPages().back();
    LockPages({page});
    CEraseImageOperationData name;
    name.rect = {40, 20, 90, 40};
    page->ModifyImage(TImageOperation::Erase, &name);
    UnlockPages({page});
    constexpr VObj::CUnicodeStringView picture = u"0002/Image/image.dat";
    VObj::FileSystem::Copy(VObj::FileSystem::MergePath(folder / u"document", picture),
                           VObj::FileSystem::MergePath(older, picture));

    const auto left = Tests::OpenDocument(older);
    const auto found = left->Pages().GetPages().back();
    LockPages({found});
    found->GetTextStorage();
    EXPECT_EQ(Tests::TextsOf(*found), "Ms likes it");
    UnlockPages({found});
    left->Close();
}

}  // namespace
