#include "Document/Pages/PageLocks.h"
#include "Document/Records/ImageModifications.h"
#include "Foundation/Serialization/ArchivedFolder.h"
#include "Portable/PortableDocumentData.h"
#include "Portable/PortableImages.h"
#include "Portable/PortablePageAttributes.h"
#include "Portable/PortablePageContent.h"
#include "Portable/PortablePart.h"
#include "engine/PdfSamples.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/KilledProcess.h"
#include "support/OldRecord.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IPdfAttachments.h>
#include <VObj/Archive/StoredObjects.h>

namespace {

using namespace Kavari;
using namespace Tests;
using Item = TDocumentPageDataType;
using Flag = TPortableDataFlag;

VObj::CPtr<IPortableDocumentManager> GetManager() {
    return VObj::CreateObject<IPortableDocumentManager>(u"Kavari.PortableDocumentManager");
}

/// With a turned picture that has a source, two texts, a label and properties of the host.
VObj::CPtr<CBatchPage> AddFullPage(CBatch& document, const char16_t* label) {
    const auto source = MakeSample(Image::EColorType::Gray, {700, 400}, 300);
    auto page = AddPicturePage(document, source.Get());
    const CBatchPagesLock lock(*page);
    const CBatchPageSourceImageRef reference = page->GetAttributes().sourceImage;
    page->ModifyImage(TImageOperation::RotateClockwise, nullptr);
    page->SetSourceImageRef(reference);  // as documents keep it that are told to
    AddTextBlock(*page, 1, u"first");
    AddTextBlock(*page, 2, u"second");
    page->SetLabel(label);
    page->GetShellData()->SetProperty(u"colour", VObj::Make<CCreatablePropertySet>());
    page->SetMarkEvent(true);
    return page;
}

struct CPageState {
    CBatchPageAttributes record;
    std::map<Item, VObj::CPtr<CBufferedObject>> items;
    VObj::CPoint corner;
    VObj::CSize size;
};

CPageState GetState(CBatchPage& page) {
    const CBatchPagesLock lock(page);
    CPageState state{page.GetAttributes(), {}, {}, GetPictureSize(page)};
    for (const Item type :
         {Item::Layout, Item::TextStorage, Item::TextVariantsStorage, Item::PageStructure, Item::LayoutProperties,
          Item::PageObjects, Item::OcrLanguagesStorage, Item::PageStoredData, Item::ShellData}) {
        state.items[type] = page.GetItemBuffered(type);
    }
    state.corner = page.GetImageDocument()->GetCoordinatesConverter()->ToSource(VObj::CPoint{1, 2});
    return state;
}

/// What a page has in another document, but for its ids there.
void ExpectSamePage(CBatchPage& page, CBatchPage& original) {
    CPageState state = GetState(page);
    const CPageState expected = GetState(original);
    EXPECT_EQ(state.record.sourceImage.pageIndex, expected.record.sourceImage.pageIndex);
    EXPECT_EQ(state.record.sourceImage.password, expected.record.sourceImage.password);
    EXPECT_EQ(state.record.flags, expected.record.flags);
    state.record.pageId = expected.record.pageId;
    state.record.storedId = expected.record.storedId;
    state.record.sourceImage.id = expected.record.sourceImage.id;
    state.record.documentDataVersion = expected.record.documentDataVersion;
    EXPECT_TRUE(state.record == expected.record);
    EXPECT_EQ(state.corner, expected.corner);
    EXPECT_EQ(state.size, expected.size);
    for (const auto& [type, item] : expected.items) {
        const auto& other = state.items[type];
        EXPECT_TRUE(item && item->HasObject() ? other && item->IsEqual(*other) : !other || !other->HasObject())
            << static_cast<int>(type);
    }
}

class PortableDocument : public testing::Test {
protected:
    const CTestFolder folder;
    const VObj::CPtr<CBatch> original = CreateDocument(folder / u"original");
    const VObj::CPtr<CBatch> target = CreateDocument(folder / u"target");
    const VObj::CPtr<IPortableDocumentManager> manager = GetManager();

    CPortableDocument TakeApart() {
        return manager->CreatePortablePages(*original, TPortableImageMode::Folder, {Flag::SourceImages}, {});
    }
    void Reopen() {
        target->Close();
        target->Open(folder / u"target");
    }
};

TEST_F(PortableDocument, PageTravelsWhole) {
    const auto page = AddFullPage(*original, u"letter");
    for (const bool isStream : {false, true}) {
        SCOPED_TRACE(isStream);
        LockPages({page});
        if (isStream) {
            VObj::CMemoryFile file;
            VObj::CArchive storing(file, VObj::CArchive::EDirection::Storing);
            manager->CreatePortablePage(*page, storing, {Flag::SourceImages});
            storing.Close();
            file.Seek(0);
            VObj::CArchive loading(file, VObj::CArchive::EDirection::Loading);
            EXPECT_TRUE(manager->InsertStoredPortablePage(*target, loading, 0));
        } else {
            const auto parts =
                manager->CreatePortablePageParts(*page, TPortableImageMode::Stream, {Flag::SourceImages});
            EXPECT_TRUE(manager->InsertPortablePage(*target, parts.page, parts.sources, -1));
        }
        UnlockPages({page});
    }
    Reopen();
    ASSERT_EQ(LabelsOf(*target), "1:letter 2:letter");
    auto pages = target->Pages().GetPages();
    SortPagesByNumber(pages);
    ExpectSamePage(*pages.back(), *page);
    EXPECT_NE(pages.front()->GetUniquePageId(), pages.back()->GetUniquePageId());
    EXPECT_EQ(TextsOf(*pages.front()), "first+second");
}

/// Of what doesn't come, a page keeps its own.
TEST_F(PortableDocument, PartsMayComeAlone) {
    const auto page = AddFullPage(*original, u"letter");
    const auto other = AddPicturePage(*target, nullptr, MakePicture({300, 200}));
    LockPages({page});
    page->SetDocumentSynthesisHash(ComputeSynthesisHash(target->GetOptions()));
    const CPortableDocumentPage parts = manager->CreatePortablePageParts(*page, TPortableImageMode::Stream, {}).page;
    UnlockPages({page});
    const CBatchPagesLock lock(*other);
    AddTextBlock(*other, 3, u"own");
    CPortableDocumentPage part;
    part.attributes = parts.attributes;
    manager->ApplyPortablePageData(*other, part, nullptr);
    EXPECT_EQ(other->GetLabel(), u"letter");
    EXPECT_EQ(other->GetImageInfo()->GetImageSize(), (VObj::CSize{300, 200}));
    EXPECT_EQ(TextsOf(*other), "own");
    EXPECT_TRUE(other->IsDocumentSynthesisRequired());
    part = {};
    part.imageDocument = parts.imageDocument;
    manager->ApplyPortablePageData(*other, part, nullptr);
    EXPECT_EQ(other->GetImageInfo()->GetImageSize(), (VObj::CSize{400, 700}));
    EXPECT_EQ(GetPictureSize(*other), (VObj::CSize{400, 700}));
    EXPECT_EQ(TextsOf(*other), "no layout");
}

/// Styles belong to documents, so a page is synthesised anew in another one.
TEST_F(PortableDocument, PagesLeaveTheirStylesBehind) {
    const auto page = AddFullPage(*original, u"letter");
    CBatchDocumentData& data = original->EntireDocumentData().SynthesisData();
    data.LockDocumentData(true);
    data.GetGlobalData()->GetStyles()->AddParagraphStyle({IdOf(9), u"Mine", TextLayout::EStyleRole::Heading, 1, {}});
    data.UnlockDocumentData();
    const CBatchPagesLock lock(*page);
    TextLayout::CCharParams params;
    params.style = IdOf(9);
    FindText(*page->GetTextStorage(), 1)->SetCharParams(0, 0, 5, params, {TextLayout::ECharParam::Style});
    page->SetDocumentSynthesisHash(ComputeSynthesisHash(original->GetOptions()));
    const auto parts = manager->CreatePortablePageParts(*page, TPortableImageMode::Stream, {});
    EXPECT_FALSE(manager->InsertPortablePage(*original, parts.page, parts.sources, -1)->IsDocumentSynthesisRequired());
    const auto inserted = manager->InsertPortablePage(*target, parts.page, parts.sources, -1);
    EXPECT_TRUE(inserted->IsDocumentSynthesisRequired());
    LockPages({VObj::CPtr<CBatchPage>(&AsBatchPage(*inserted))});
    manager->ApplyPortablePageData(*inserted, parts.page, nullptr);
    EXPECT_TRUE(inserted->IsDocumentSynthesisRequired());
    UnlockPages({VObj::CPtr<CBatchPage>(&AsBatchPage(*inserted))});
}

TEST_F(PortableDocument, DocumentTravelsWhole) {
    const auto first = AddFullPage(*original, u"a");
    const auto second = AddFullPage(*original, u"b");
    LockPages({second});
    second->SetSourceImageRef(first->GetAttributes().sourceImage);
    UnlockPages({second});
    const CPortableDocument parts = TakeApart();
    EXPECT_EQ(parts.sourceImages.size(), 1u);

    /// Has what is left out below.
    class CProvider final : public IPortableDocumentPartsProvider {
    public:
        explicit CProvider(const CPortableDocument& wholeDocument) : document(wholeDocument) {}
        CPortablePart GetPortablePart(int32_t pageIndex, TPortablePagePartKind kind) override {
            const CPortableDocumentPage& page = document.pages[static_cast<std::size_t>(pageIndex)];
            switch (kind) {
                case TPortablePagePartKind::Attributes:
                    return page.attributes;
                case TPortablePagePartKind::ImageDocument:
                    return page.imageDocument;
                case TPortablePagePartKind::OcrData:
                    return page.ocrData;
                case TPortablePagePartKind::PropertySet:
                    return page.propertySet;
                case TPortablePagePartKind::SourceImage:
                    ++filesAsked;
                    return document.sourceImages.front();
                default:
                    return nullptr;
            }
        }
        const CPortableDocument& document;
        int filesAsked = 0;
    };
    CPortableDocument frame = parts;
    frame.sourceImages = {nullptr};
    for (auto& page : frame.pages) {
        const int32_t sourceImage = page.sourceImageIndex;
        page = {};
        page.sourceImageIndex = sourceImage;
    }
    const auto provider = VObj::Make<CProvider>(parts);
    manager->ImportDocument(*target, frame, provider.Get());
    EXPECT_EQ(provider->filesAsked, 1);
    EXPECT_INTERNAL_ERROR(manager->ImportDocument(*target, frame, provider.Get()));
    Reopen();
    ASSERT_EQ(LabelsOf(*target), "1:a 2:b");
    auto pages = target->Pages().GetPages();
    SortPagesByNumber(pages);
    ExpectSamePage(*pages.front(), *first);
    ExpectSamePage(*pages.back(), *second);
    EXPECT_EQ(pages.front()->GetAttributes().sourceImage, pages.back()->GetAttributes().sourceImage);
}

TEST_F(PortableDocument, PdfFilesKeepTheirFontsAndAttachments) {
    WriteText(
        folder / u"a.pdf",
        MakePdf({{"BT /F 12 Tf (text) Tj ET"}}, "/Names << /EmbeddedFiles << /Names [(b.txt) 3 0 R] >> >>",
                {"<< /Type /Filespec /F (b.txt) /EF << /F 4 0 R >> >>", "<< /Length 1 >>\nstream\na\nendstream"}));
    original->GetOptions().GetPreprocessOptions()->SetAttributes(
        {TImagePreprocessOptions::ExtractPdfFontNames, TImagePreprocessOptions::ExtractPdfAttachments});
    original->GetProcessor().AddImageFiles({folder / u"a.pdf"}, {});
    const CPortableDocument parts = TakeApart();
    manager->ImportDocument(*target, parts, nullptr);
    manager->InsertPortablePage(*target, parts.pages.front(),
                                {parts.documentAuxData.front(), parts.sourceImages.front()}, -1);
    EXPECT_EQ(target->GetPdfFontNames(), (VObj::CArray<VObj::CUnicodeString>{u"Helvetica"}));
    EXPECT_EQ(target->GetPdfAttachments(nullptr).GetCount(), 2);
}

/// Wherever it arrives, nobody knows what was painted over.
TEST_F(PortableDocument, TitlesThatNameWhatWasPaintedOverStayBehind) {
    WriteText(folder / u"a.pdf", MakePdf({{"BT /F 12 Tf 9 30 Td (Smith) Tj ET"}}, "/Outlines 3 0 R",
                                         {"<< /First 4 0 R /Last 4 0 R >>", "<< /Title (Smith) /Parent 3 0 R >>"}));
    const auto pages = original->GetProcessor().AddImageFiles({folder / u"a.pdf"}, {});
    original->GetOptions().GetDocumentMetadata()->SetTitle(u"To Smith");
    {
        const CDocumentPageLock lock(pages);
        CEraseImageOperationData bar;
        bar.rect = pages[0]->GetSourceAuxData()->GetTextLayer()->GetShownLetters().front();
        pages[0]->ModifyImage(TImageOperation::Erase, &bar);
    }
    const CWarnings warnings;  // of the PDF file, which still has it
    manager->ImportDocument(*target, TakeApart(), nullptr);
    EXPECT_THAT(warnings.texts, testing::ElementsAre(testing::HasSubstr("painted over on these: 1.")));
    EXPECT_EQ(target->GetOptions().GetDocumentMetadata()->GetTitle(), u"");
    CDocumentPageLock lock(pages);
    const auto parts = manager->CreatePortablePageParts(*pages[0], TPortableImageMode::Folder, {});
    manager->InsertPortablePage(*target, parts.page, parts.sources, -1);
    for (const auto& page : target->Pages().GetPages()) {
        const CBatchPagesLock held(*page);
        EXPECT_EQ(page->GetStorageAuxData()->GetDocumentOutline()->GetAt(0)->GetTitle(), u"\u2026");
    }
}

TEST_F(PortableDocument, HostileParts) {
    AddFullPage(*original, u"a");
    AddFullPage(*original, u"b");
    const CPortableDocument good = TakeApart();
    const VObj::CBytes optionsBefore = VObj::StoredBytes(dynamic_cast<VObj::IObject&>(target->GetOptions()));

    const auto makeForeign = [](VObj::CUnicodeStringView className) {
        VObj::CMemoryFile file(VObj::CBytes(40));
        auto part = VObj::Make<CBufferedObject>();
        part->AttachData(file, className);
        return part;
    };
    /// Version 3, the item, and nothing after it.
    const auto makeItems = [&](const VObj::CPtr<CBufferedObject>& first) {
        VObj::CMemoryFile file;
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        archive.SerializeVersion(3);
        archive.Serialize(*first);
        CBufferedObject nothing;
        for (int i = 0; i < 8; ++i) {
            archive.Serialize(nothing);
        }
        archive.Close();
        auto part = VObj::Make<CBufferedObject>();
        part->AttachData(file, CPortablePageOcrData::ClassName);
        return part;
    };
    const auto layout = OpenPart<CPortablePageOcrData>(good.pages.back().ocrData)->GetItems().at(Item::Layout);
    VObj::CMemoryFile half(VObj::CBytes(layout->GetData()->begin(), layout->GetData()->end() - 20));
    const auto cutLayout = VObj::Make<CBufferedObject>();
    cutLayout->AttachData(half, layout->GetClassName());
    const std::function<void(CPortableDocument&)> changes[] = {
        [&](auto& document) { document.pages.back().ocrData = makeItems(makeForeign(u"Kavari.KavariOptions")); },
        [&](auto& document) { document.pages.back().ocrData = makeItems(cutLayout); },
        [&](auto& document) { document.pages.back().attributes = makeForeign(u"Kavari.KavariOptions"); },
        [&](auto& document) { document.pages.back().attributes = makeForeign(CPortablePageAttributes::ClassName); },
        [&](auto& document) { document.pages.back().imageDocument = nullptr; },
        [&](auto& document) {  // many are there already by then
            document.pages.insert(document.pages.begin(), 70, document.pages.front());
            document.pages.back().imageDocument = nullptr;
        },
        [&](auto& document) { document.pages.back().sourceImageIndex = 2; },
        [&](auto& document) { document.pages.back().documentAuxDataIndex = -2; },
        [&](auto& document) { document.sourceImages.back() = document.options; },
        [&](auto& document) { document.options = document.ocrData; },
        [&](auto& document) { document.ocrData = nullptr; },
    };
    int number = 0;
    for (const auto& change : changes) {
        SCOPED_TRACE(number++);
        CPortableDocument bad = good;
        change(bad);
        EXPECT_RAISES(manager->ImportDocument(*target, bad, nullptr), VObj::ERR_BAD_ARCHIVE);
        EXPECT_EQ(target->Pages().GetCount(), 0);
        EXPECT_EQ(VObj::StoredBytes(dynamic_cast<VObj::IObject&>(target->GetOptions())), optionsBefore);
    }
    manager->ImportDocument(*target, good, nullptr);
    EXPECT_EQ(LabelsOf(*target), "1:a 2:b");
}

/// The attributes say which file a page came from; without its bytes the new page has no source image.
TEST_F(PortableDocument, OpensNoFileByItsName) {
    const auto page = AddFullPage(*original, u"a");
    WriteText(folder / u"secret.png", "secret");
    LockPages({page});
    page->Edit([&](auto& record) {
        record.createEvent.sourceFilePath = folder / u"secret.png";
        record.sourceImage.password = u"1234";
    });
    const auto parts = manager->CreatePortablePageParts(*page, TPortableImageMode::Folder, {Flag::SourcePassword});
    const auto plain = manager->CreatePortablePageParts(*page, TPortableImageMode::Folder, {});
    UnlockPages({page});
    manager->InsertPortablePage(*target, parts.page, parts.sources, -1);
    EXPECT_TRUE(target->Pages().GetPages().front()->GetAttributes().sourceImage.IsEmpty());
    EXPECT_EQ(OpenPart<CPortablePageAttributes>(parts.page.attributes)->GetSourcePassword(), u"1234");
    EXPECT_FALSE(OpenPart<CPortablePageAttributes>(plain.page.attributes)->GetSourcePassword());
}

TEST_F(PortableDocument, Budget) {
    AddFullPage(*original, u"a");
    EXPECT_RAISES(manager->CreatePortablePages(*original, TPortableImageMode::Folder, {}, 0),
                  ERR_KV_PORTABLE_DOCUMENT_REACHED_LIMIT);
    const CPortableDocument parts = manager->CreatePortablePages(*original, TPortableImageMode::None, {}, 1);
    EXPECT_FALSE(parts.pages.front().imageDocument);
    EXPECT_TRUE(parts.sourceImages.empty());
    EXPECT_EQ(parts.pages.front().sourceImageIndex, -1);
}

TEST_F(PortableDocument, APageThatCannotBeInsertedLeavesNothing) {
    const auto page = AddFullPage(*original, u"a");
    LockPages({page});
    const auto parts = manager->CreatePortablePageParts(*page, TPortableImageMode::Folder, {});
    UnlockPages({page});
    const CTestFolder inMemory(VObj::FileSystem::GetVirtualRootDir());  // it takes many attempts
    static std::atomic<int> changesLeft;
    changesLeft = 0;
    for (int changes = 0; changesLeft <= 0 && !HasFailure(); ++changes) {
        SCOPED_TRACE("one failure after " + std::to_string(changes) + " changes");
        const CWarnings ignored;
        const auto document = CreateDocument(inMemory / VObj::UnicodeStr(changes));
        changesLeft = changes;
        VObj::SystemCalls::SetFaults([](std::size_t&) { return changesLeft-- == 0 ? ENOSPC : 0; });
        const bool isThere = VObj::Swallow<VObj::CException>(
            [&] { manager->InsertPortablePage(*document, parts.page, parts.sources, -1); });
        VObj::SystemCalls::SetFaults(nullptr);
        EXPECT_EQ(document->GetPages().GetCount(), isThere ? 1 : 0);
        document->Delete();
    }
}

TEST_F(PortableDocument, AKilledImportLeavesNoHalfPage) {
    const CBatchPagesArray expected{AddFullPage(*original, u"a"), AddFullPage(*original, u"b")};
    const CPortableDocument parts = TakeApart();
    const CTestFolder inMemory(VObj::FileSystem::GetVirtualRootDir());  // it takes many attempts
    const VObj::CUnicodeString path = inMemory / u"killed";
    ForEveryKill(
        [&] {
            if (VObj::FileSystem::AccessDir(path)) {
                VObj::FileSystem::DelTree(path);
            }
            CreateDocument(path)->Close();
        },
        [&] {
            const auto document = OpenDocument(path);
            manager->ImportDocument(*document, parts, nullptr);
            document->Close();
        },
        [&](bool isThrough) {
            const CWarnings ignored;
            const auto document = OpenDocument(path);
            const CBatchPagesArray pages = document->Pages().GetPages();
            EXPECT_TRUE(pages.size() == expected.size() || (pages.empty() && !isThrough));
            for (std::size_t i = 0; i < pages.size(); ++i) {
                ExpectSamePage(*pages[i], *expected[i]);
            }
            document->Close();
            EXPECT_TRUE(VObj::FileSystem::List(path, u"{*}.new").empty());
        });
}

/// Each class has forms that older programs wrote.
TEST_F(PortableDocument, OldStoredFormsAreRead) {
    using VObj::CArchive;
    const auto write = [](int32_t version, const auto& step) {
        VObj::CMemoryFile file;
        CArchive archive(file, CArchive::EDirection::Storing);
        archive.SerializeVersion(version);
        step(archive);
        archive.Close();
        return file.Detach();
    };
    const auto page = AddFullPage(*original, u"a");
    const CBatchPagesLock lock(*page);

    page->Edit([](CBatchPageAttributes& changed) { changed.guid = VObj::CGuid::Create(); });
    const CBatchPageAttributes& record = page->GetAttributes();
    const auto sizeOf = [&](const auto& value) {
        return write(0, [&](CArchive& archive) { archive.Store(VObj::COptional(value)); }).size() - 1;
    };
    const std::size_t missing[] = {sizeOf(record.blockTypes), sizeOf(record.storedId) + sizeOf(record.uniqueId), 0,
                                   sizeOf(record.guid), 0};
    std::size_t missingSize = 0;
    for (uint8_t version = 10; version > 5; --version) {
        missingSize += missing[10 - version];
        CPortablePageAttributes data;
        LoadAsOld(data, VObj::StoredBytes(CPortablePageAttributes(record, true)), version, missingSize);
        CBatchPageAttributes loaded;
        data.ApplyTo(loaded);
        EXPECT_EQ(loaded.label, u"a");
        EXPECT_TRUE(loaded.createEvent == record.createEvent && loaded.picture.format == record.picture.format);
        EXPECT_EQ(loaded.guid == record.guid, version >= 8);
    }

    for (int32_t version = 0; version < 3; ++version) {
        const VObj::CBytes stored = write(version, [&](CArchive& archive) {
            constexpr Item items[] = {
                Item::Layout,        Item::LayoutProperties,      Item::TextStorage, Item::TextVariantsStorage,
                Item::PageStructure, Item::DocumentSynthesisData, Item::PageObjects, Item::OcrLanguagesStorage,
                Item::PageStoredData};
            for (const Item type : std::span(items).first(7 + static_cast<std::size_t>(version))) {
                const auto item = page->CopyItem<VObj::IObject>(type);
                archive.Serialize(item ? *item : *VObj::DoCreateObject(GetObjectItem(type).className));
            }
        });
        CPortablePageOcrData data;
        VObj::LoadStoredBytes(data, stored, u"old");
        EXPECT_EQ(TextOf(*data.GetTextStorage(), 2), "second");
        EXPECT_TRUE(data.GetLayout()->GetBlockById(CGuidBasedIdentifier(IdOf(2))));
    }

    const auto picture = page->GetImageDocument();
    for (int32_t version = 1; version < 5; ++version) {
        const VObj::CBytes stored = write(version, [&](CArchive& archive) {
            if (version == 1) {
                return GetDocumentSaver()->Store(*picture->GetImageDocument(), archive);
            }
            if (version >= 3) {
                archive.Store(TPortableImageMode::Folder);
            }
            const auto storage = VObj::Make<CFolderOwnerDocumentStorage>(
                VObj::TempFile::NewDirInDir(VObj::FileSystem::GetVirtualRootDir(), u"old."));
            GetDocumentSaver()->Save(*picture->GetImageDocument(), storage, 0);
            SerializeFolder(storage->GetFolder(), archive, u"*");
            if (version == 4) {
                archive.Store(VObj::CPtr<Image::ICoordinatesConverter>());
            }
        });
        CPortableImageDocument data;
        VObj::LoadStoredBytes(data, stored, u"old");
        EXPECT_EQ(data.MakePicture()->GetImageDocument()->GetSize(), picture->GetImageDocument()->GetSize());
    }

    const auto global = VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    for (int32_t version = 0; version < 5; ++version) {
        const VObj::CBytes stored = write(version, [&](CArchive& archive) {
            const CBufferedObject nothing;
            const VObj::CArray<CUniquePageId> pages(1);
            if (version < 3) {
                archive.Serialize(*global);
            } else {
                archive.Store(CBufferedObject(global.Get()));
                archive.Store(nothing);
            }
            if (version == 1) {
                archive.Store(true);
            } else if (version >= 2) {
                archive.Store(pages);
            }
            if (version >= 3) {
                archive.Store(pages);
            }
            if (version == 3) {
                archive.Store(nothing);
            }
        });
        CPortableDocumentOcrData data;
        VObj::LoadStoredBytes(data, stored, u"old");
        EXPECT_EQ(data.GetDocumentGlobalData()->GetStyles()->GetCount(), global->GetStyles()->GetCount());
        EXPECT_EQ(data.NeedsPages(), version == 1);
    }
}

TEST_F(PortableDocument, PartsSurviveDamage) {
    AddFullPage(*original, u"a");
    const CPortableDocument parts = TakeApart();
    const CPortableDocumentPage& page = parts.pages.front();
    ExpectSurvivesDamage(*OpenPart<CPortablePageAttributes>(page.attributes));
    ExpectSurvivesDamage(*OpenPart<CPortablePropertySet>(page.propertySet));
    constexpr std::size_t start = 300;  // the items have tests of their own
    ExpectSurvivesDamage(*OpenPart<CPortablePageOcrData>(page.ocrData), start);
    ExpectSurvivesDamage(*OpenPart<CPortableDocumentOcrData>(parts.ocrData), start);
    ExpectSurvivesDamage(CPortablePageAuxData());
    ExpectSurvivesDamage(CPortableDocumentAuxData());
}

}  // namespace
