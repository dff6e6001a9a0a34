#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/PageLocks.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/PageItems.h"
#include "support/PassingFault.h"

#include <VObj/Modules/ClassRegistry.h>

#include <filesystem>

namespace {

using namespace Kavari;
using Tests::LabelsOf;
using Tests::OpenDocument;
using Tests::SetLabel;
using Type = TDocumentPageDataType;

/// Cancels with the page of the given number.
class CCancellingListener final : public IPageProcessingListener {
public:
    explicit CCancellingListener(int32_t lastPage) : last(lastPage) {}

    void OnProgress(int32_t, int32_t) override {}
    void OnPageStarted(IDocumentPage& page) override { isCancelled = page.GetIndex() == last; }
    void OnPageFinished(IDocumentPage&) override {}
    void OnPageMessage(IDocumentPage&, const CProcessingMessage&) override {}

    bool isCancelled = false;

private:
    const int32_t last;
};

class CCallback final : public IProcessingCallback {
public:
    explicit CCallback(const CCancellingListener& asked) : listener(asked) {}

    void ProcessMessages() override {}
    bool IsCancelled() override { return listener.isCancelled; }
    void SetProgress(int32_t) override {}
    void ReportMessage(const CProcessingMessage&) override {}
    void BeginStage() override {}
    void EndStage() override {}

private:
    const CCancellingListener& listener;
};

class BatchCopy : public testing::Test {
protected:
    const Tests::CTestFolder folder{
        VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetVirtualRootDir())};  // much is tried
    const VObj::CUnicodeString target = folder / u"copy";
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");

    /// Two pages with a text, made from one scan.
    void SetUp() override {
        Tests::WriteText(folder / u"scan", "a scan");
        CBatchLock lock(*document);
        const VObj::CGuid scan =
            document->ChangeSourceImages().AddFileCopy(folder / u"scan", {}, false, ESourceFile::Copy);
        for (const char16_t* const label : {u"one", u"two"}) {
            CPageCreateData data;
            data.sourceImage = {.id = scan, .pageIndex = 0, .password = {}};
            const auto page = document->Pages().CreatePage({}, data);
            CBatchPagesLock pageLock(*page);
            page->SetLabel(label);
            Tests::SetPageContent(*page, "content");
            page->SetBufferedData({{Type::Layout, MakeLayout()},
                                   {Type::TextStorage, Tests::MakeItem(Type::TextStorage, VObj::ToUtf8(label))}});
            pageLock.Release();
        }
        lock.Unlock();
        VObj::FileSystem::MakeDir(folder / u"document/docdata");
        Tests::WriteText(folder / u"document/docdata/styles", "styles");
    }
    /// Texts lie in one.
    static VObj::CPtr<CBufferedObject> MakeLayout() {
        return VObj::Make<CBufferedObject>(VObj::DoCreateObject(GetPageItem(Type::Layout).className).Get());
    }
    const VObj::CPtr<CBatchPage>& Page(std::size_t index) { return document->Pages().GetPages().at(index); }

    /// Labels, texts and scans, and the styles.
    static std::string Content(CBatch& some) {
        std::string text = LabelsOf(some) + " |";
        for (const auto& page : some.Pages().GetPages()) {
            const VObj::CGuid& scan = page->GetAttributes().sourceImage.id;
            text += " " + Tests::GetPageContent(*page) + "+" +
                    Tests::ContentOf(page->GetItemBuffered(Type::TextStorage)) + "+" +
                    Tests::ReadText(some.GetSourceImages().GetFilePath(scan));
        }
        const VObj::CUnicodeString styles = some.GetFolder() + u"/docdata/styles";
        return text + " | " + (VObj::FileSystem::AccessFile(styles) ? Tests::ReadText(styles) : "no styles");
    }
};

TEST_F(BatchCopy, IsADocumentOfItsOwn) {
    const std::string whole = "1:one 2:two | content+one+a scan content+two+a scan | styles";
    EXPECT_EQ(document->SaveCopyAs(target, nullptr, nullptr, nullptr), CPageSetResult());
    EXPECT_EQ(Content(*OpenDocument(target)), whole);

    // The same pages, one of them twice; and what is not saved yet.
    CBatchPagesLock lock(*Page(0));
    Tests::SetPageContent(*Page(0), "unsaved");
    Page(0)->SetBufferedData({{Type::Layout, MakeLayout()}});
    VObj::CPtr<IDocument> copy;
    EXPECT_EQ(document->SavePagesAs(folder / u"second", {Page(1), Page(0), Page(1)}, nullptr, nullptr, &copy),
              CPageSetResult());
    lock.Release();
    document->Delete();
    EXPECT_EQ(Content(dynamic_cast<CBatch&>(*copy)), "1:one 2:two | unsaved+none+a scan content+two+a scan | styles");
}

TEST_F(BatchCopy, OfSomePagesHasNoTexts) {
    document->GetOptions().SetRecognizerThreadsCount(3);
    VObj::CPtr<IDocument> copy;
    EXPECT_EQ(document->SavePagesAs(target, {Page(1)}, nullptr, nullptr, &copy), CPageSetResult());
    EXPECT_EQ(Content(dynamic_cast<CBatch&>(*copy)), "2:two | content+none+a scan | no styles");
    EXPECT_EQ(copy->GetOptions().GetRecognizerThreadsCount(), 3);
    EXPECT_EQ(Content(*document), "1:one 2:two | content+one+a scan content+two+a scan | styles");
}

TEST_F(BatchCopy, OfADocumentInMemoryStaysThere) {
    const auto source = Tests::MakeDocument();
    source->SetFlushingPolicy(TFlushingPolicy::InMemory);
    source->Create(folder / u"memory");
    SetLabel(Tests::AddPage(*source), u"one");
    EXPECT_INTERNAL_ERROR(source->SaveCopyAs(target, nullptr, nullptr, nullptr));
    VObj::CPtr<IDocument> copy;
    EXPECT_EQ(source->SaveCopyAs(target, nullptr, nullptr, &copy), CPageSetResult());
    EXPECT_EQ(LabelsOf(dynamic_cast<CBatch&>(*copy)), "1:one");
    EXPECT_FALSE(VObj::FileSystem::AccessDir(target));
    copy->SetFlushingPolicy(TFlushingPolicy::OnDisk);
    copy->Close();
    EXPECT_EQ(LabelsOf(*OpenDocument(target)), "1:one");
}

TEST_F(BatchCopy, NeedsAFolderOfItsOwn) {
    std::filesystem::create_directory_symlink(VObj::ToUtf8(document->GetFolder()), VObj::ToUtf8(folder / u"link"));
    const auto copyTo = [&](VObj::CUnicodeStringView path) { document->SaveCopyAs(path, nullptr, nullptr, nullptr); };
    EXPECT_INTERNAL_ERROR(copyTo(document->GetFolder()));
    EXPECT_INTERNAL_ERROR(copyTo(folder / u"link"));
    EXPECT_THROW(copyTo(folder.Path()), VObj::CFileException);
    EXPECT_THROW(copyTo(folder / u"scan"), VObj::CFileException);
    EXPECT_EQ(Tests::ReadText(folder / u"scan"), "a scan");
    EXPECT_EQ(LabelsOf(*document), "1:one 2:two");
}

TEST_F(BatchCopy, LeavesNoTraceWhenItIsCancelled) {
    const auto listener = VObj::Make<CCancellingListener>(2);
    const auto callback = VObj::Make<CCallback>(*listener);
    VObj::CPtr<IDocument> copy;
    const CPageSetResult result = document->SaveCopyAs(target, callback.Get(), listener.Get(), &copy);
    EXPECT_TRUE(result.Has(TPageSetResult::Cancelled));
    EXPECT_FALSE(copy);
    EXPECT_FALSE(VObj::FileSystem::AccessDir(target));

    VObj::FileSystem::MakeDir(target);
    document->SaveCopyAs(target, callback.Get(), listener.Get(), nullptr);
    EXPECT_TRUE(VObj::FileSystem::List(target).empty());

    const auto other = OpenDocument(document->GetFolder());
    const CBatchPagesLock lock(*other->Pages().GetPages().front());
    EXPECT_RAISES(document->SaveCopyAs(target, nullptr, nullptr, nullptr), ERR_KV_SOME_PAGES_ARE_LOCKED);
    EXPECT_TRUE(VObj::FileSystem::List(target).empty());
}

TEST_F(BatchCopy, CopiesNoPageInVain) {
    const auto other = OpenDocument(document->GetFolder());
    const CEntireDocumentDataLock lock(other->GetEntireDocumentData(), false, {});
    const auto listener = VObj::Make<CCancellingListener>(2);
    EXPECT_RAISES(document->SaveCopyAs(target, nullptr, listener.Get(), nullptr),
                  ERR_KV_DOCUMENT_GLOBAL_DATA_STORAGE_IS_LOCKED);
    EXPECT_FALSE(listener->isCancelled);  // as it is once the last page was begun
}

TEST_F(BatchCopy, IsWholeOrNotThere) {
    const std::string whole = Content(*document);
    CPageSetResult result;
    Tests::ForEveryPassingFault([this] { VObj::FileSystem::DelTree(target); },
                                [&] { result = document->SaveCopyAs(target, nullptr, nullptr, nullptr); },
                                [&](bool hasSucceeded) {
                                    const bool isThere = VObj::FileSystem::AccessDir(target);
                                    EXPECT_EQ(isThere, hasSucceeded && result.IsEmpty());
                                    if (isThere) {
                                        EXPECT_EQ(Content(*OpenDocument(target)), whole);
                                    }
                                    EXPECT_EQ(Content(*document), whole);
                                });
}

}  // namespace
