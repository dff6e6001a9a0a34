/// What is left of a document when its disk is full, its files are damaged, its processes are killed or the power
/// fails.

#include "Document/Storage/FolderCopy.h"
#include "support/Documents.h"

#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/KilledProcess.h"
#include "support/LostPower.h"
#include "support/OtherProcess.h"
#include "support/PageItems.h"
#include "support/PageTexts.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <Kavari/PropertySet.h>

#include <sys/mman.h>

#include <atomic>
#include <random>
#include <thread>

namespace {

using namespace Kavari;
using testing::AnyOf;
using Tests::AddPage;
using Tests::CreateDocument;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::MakeDocument;
using Tests::OpenDocument;
using Tests::SetLabel;

/// As somebody finds them who opens the document now.
std::string StoredLabels(VObj::CUnicodeStringView folder) {
    const Tests::CWarnings expected;
    const auto document = OpenDocument(folder);
    std::string labels = LabelsOf(*document);
    document->Close();
    return labels;
}

class BatchFaults : public testing::Test {
protected:
    const CTestFolder folder{VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetVirtualRootDir())};  // much is tried
    VObj::CPtr<CBatch> document;

    /// Opens a document with two pages.
    void MakeTwoPages() {
        if (document && document->IsOpen()) {
            document->Close();
        }
        document = CreateDocument(folder / u"document");
        SetLabel(AddPage(*document), u"one");
        SetLabel(AddPage(*document), u"two");
    }
    const VObj::CPtr<CBatchPage>& Page(std::size_t index) { return document->Pages().GetPages().at(index); }

    void TryOnFullDisk(const std::function<void()>& operation, const char* before, const char* after) {
        Tests::ForEveryFailure([this] { MakeTwoPages(); }, operation,
                               [&](bool hasSucceeded) {
                                   const std::string labels = StoredLabels(folder / u"document");
                                   EXPECT_THAT(labels, AnyOf(after, hasSucceeded ? after : before));
                               });
    }
};

TEST_F(BatchFaults, AFullDiskLeavesTheOldStateOrTheNew) {
    TryOnFullDisk([this] { SetLabel(Page(0), u"changed"); }, "1:one 2:two", "1:changed 2:two");
    TryOnFullDisk([this] { AddPage(*document); }, "1:one 2:two", "1:one 2:two 3:");
    TryOnFullDisk([this] { document->GetPages().DeletePages({Page(0)}); }, "1:one 2:two", "2:two");
    TryOnFullDisk([this] { document->GetPages().RenumberPages({{Page(0), 7}}); }, "1:one 2:two", "2:two 7:one");
    TryOnFullDisk([this] { document->Close(); }, "1:one 2:two", "1:one 2:two");
}

TEST_F(BatchFaults, AFullDiskAtCreation) {
    const VObj::CUnicodeString path = folder / u"document";
    Tests::ForEveryFailure([&] { VObj::FileSystem::DelTree(path); }, [&] { CreateDocument(path)->Close(); },
                           [&](bool hasSucceeded) {
                               if (hasSucceeded || VObj::FileSystem::AccessFile(path + u"/header.bin")) {
                                   EXPECT_EQ(StoredLabels(path), "");
                               }
                           });
}

TEST_F(BatchFaults, ANewDocumentReplacesTheOldOneAsAWhole) {
    const VObj::CUnicodeString path = folder / u"document";
    const auto prepare = [this] {
        MakeTwoPages();
        document->GetUserProperties().SetProperty(u"who", VObj::Make<Tests::CStoredNumber>(1));
        document->Close();
    };
    const auto create = [&] { CreateDocument(path); };
    const auto check = [&](bool hasSucceeded) {
        const Tests::CWarnings expected;
        const auto found = OpenDocument(path);
        const std::string labels = LabelsOf(*found);
        EXPECT_THAT(labels, AnyOf("", hasSucceeded ? "" : "1:one 2:two"));
        EXPECT_EQ(found->GetUserProperties().HasProperties(), !labels.empty());
        found->Close();
    };
    Tests::ForEveryKill(prepare, create, check);
    Tests::ForEveryFailure(prepare, create, [&](bool hasSucceeded) {
        check(hasSucceeded);
        EXPECT_EQ(StoredLabels(path), hasSucceeded ? "" : "1:one 2:two");
    });
}

/// Reading a page again gives it other blocks, and the texts are known by them.
TEST_F(BatchFaults, ALayoutAndItsTextsAreStoredTogether) {
    using Type = TDocumentPageDataType;
    const VObj::CUnicodeString path = folder / u"document";
    const auto read = [](const VObj::CPtr<CBatchPage>& page, int block, const char16_t* text) {
        Tests::LockPages({page});
        page->DeleteLayout();
        Tests::AddTextBlock(*page, block, text);
        Tests::UnlockPages({page});
    };
    const auto prepare = [&] {
        MakeTwoPages();
        Tests::LockPages({Page(0)});
        Page(0)
            ->GetItem<IPropertySet>(Type::LayoutProperties)
            ->SetProperty(u"old", VObj::Make<Tests::CStoredNumber>(1));
        Page(0)->MarkItemChanged(Type::LayoutProperties);
        Tests::UnlockPages({Page(0)});
        read(Page(0), 1, u"old");
        document->Close();
    };
    const auto readAgain = [&] { read(OpenDocument(path)->Pages().GetPages().front(), 2, u"new"); };
    const auto check = [&](bool hasSucceeded) {
        const auto found = OpenDocument(path);
        const VObj::CPtr<CBatchPage> page = found->Pages().GetPages().front();
        EXPECT_THAT(Tests::TextsOf(*page), AnyOf("new", hasSucceeded ? "new" : "old"));
        read(page, 3, u"later");
        EXPECT_EQ(Tests::TextsOf(*page), "later");
        found->Close();
        EXPECT_EQ(Tests::TextsOf(*OpenDocument(path)->Pages().GetPages().front()), "later");
    };
    Tests::ForEveryKill(prepare, readAgain, check);
    Tests::ForEveryFailure(prepare, readAgain, check);
}

TEST_F(BatchFaults, ADamagedHeaderIsReplacedByItsCopy) {
    MakeTwoPages();
    document->Close();
    Tests::WriteText(folder / u"document/{00000000-0000-0000-0000-000000000001}.source", "a scan");
    const std::string header = Tests::ReadText(folder / u"document/header.bin");
    const auto open = [&](const std::string& damaged) {
        Tests::WriteText(folder / u"document/header.bin", damaged);
        EXPECT_EQ(StoredLabels(folder / u"document"), "1:one 2:two");
        EXPECT_TRUE(
            VObj::FileSystem::AccessFile(folder / u"document/restore/{00000000-0000-0000-0000-000000000001}.source"));
    };
    open("");
    open(header.substr(0, 10));
    open(header.substr(0, header.size() - 1));
    open("KVHDR17" + header.substr(7));
    VObj::FileSystem::Remove(folder / u"document/header.bin");
    EXPECT_EQ(StoredLabels(folder / u"document"), "1:one 2:two");
}

TEST_F(BatchFaults, NoChangedByteCostsAPage) {
    const CTestFolder memory(VObj::FileSystem::GetVirtualRootDir());  // there is much to open
    {
        const auto whole = CreateDocument(memory.Path());
        SetLabel(AddPage(*whole), u"one");
        SetLabel(AddPage(*whole), u"two");
        whole->Close();
    }
    const std::string header = Tests::ReadText(memory / u"header.bin");
    for (std::size_t i = 0; i < header.size() && !HasFailure(); ++i) {
        if (header[i] == 0 && i % 512 != 0) {
            continue;  // most of it is room for locks
        }
        SCOPED_TRACE("byte " + std::to_string(i));
        std::string damaged = header;
        damaged[i] = static_cast<char>(damaged[i] ^ 0x11);
        Tests::WriteText(memory / u"header.bin", damaged);
        const Tests::CWarnings expected;
        const auto opened = OpenDocument(memory.Path());
        EXPECT_EQ(opened->GetPages().GetCount(), 2);
        opened->Close();
    }
}

/// The files in a folder and below it, by their paths from there.
VObj::CArray<VObj::CUnicodeString> FilesIn(const VObj::CUnicodeString& folder) {
    VObj::CArray<VObj::CUnicodeString> files;
    for (const auto& [name, isFolder] : VObj::FileSystem::List(folder)) {
        if (!isFolder) {
            files.push_back(name);
            continue;
        }
        for (const VObj::CUnicodeString& below : FilesIn(VObj::FileSystem::MergePath(folder, name))) {
            files.push_back(name + u"/" + below);
        }
    }
    return files;
}

TEST_F(BatchFaults, AFileCostsAtMostWhatItHeld) {
    using Type = TDocumentPageDataType;
    const CTestFolder memory(VObj::FileSystem::GetVirtualRootDir());
    const VObj::CUnicodeString whole = memory / u"whole";
    {
        const auto made = CreateDocument(whole);
        made->GetUserProperties().SetProperty(u"who", VObj::Make<Tests::CStoredNumber>(1));
        for (const char* text : {"one", "two"}) {
            const auto page = AddPage(*made);
            Tests::LockPages({page});
            page->SetLabel(VObj::FromUtf8(text));
            page->SetBufferedData({{Type::Layout, Tests::MakeItem(Type::Layout, text)}});
            Tests::UnlockPages({page});
        }
        made->Close();
    }
    const VObj::CArray<VObj::CUnicodeString> files = FilesIn(whole);
    EXPECT_GE(files.size(), 6u);
    for (const VObj::CUnicodeString& name : files) {
        const std::string content = Tests::ReadText(VObj::FileSystem::MergePath(whole, name));
        for (const std::string& damaged :
             {std::string(), content.substr(0, content.size() / 2), std::string(99, 'x')}) {
            SCOPED_TRACE(VObj::ToUtf8(name) + " with " + std::to_string(damaged.size()) + " bytes");
            const VObj::CUnicodeString copy = memory / u"copy";
            VObj::FileSystem::DelTree(copy);
            CopyFolder(whole, copy);
            Tests::WriteText(VObj::FileSystem::MergePath(copy, name), damaged);
            const Tests::CWarnings expected;
            const auto opened = OpenDocument(copy);
            EXPECT_EQ(LabelsOf(*opened), "1:one 2:two");
            for (const auto& page : opened->Pages().GetPages()) {
                VObj::Swallow<VObj::CException>([&] {
                    const std::string foreign = page->GetLabel() == u"one" ? "two" : "one";
                    EXPECT_NE(Tests::ContentOf(page->GetItemBuffered(Type::Layout)), foreign);
                });
            }
            opened->Close();
        }
    }
}

/// What several processes know.
template <class T>
class CSharedValue {
public:
    CSharedValue()
        : value(new (mmap(nullptr, sizeof(T), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) T()) {}
    CSharedValue(const CSharedValue&) = delete;
    CSharedValue& operator=(const CSharedValue&) = delete;
    ~CSharedValue() { munmap(value, sizeof(T)); }

    T& operator*() const noexcept { return *value; }

private:
    T* value;
};

TEST_F(BatchFaults, KilledWritersLoseNothingThatTheyStored) {
    MakeTwoPages();
    const CSharedValue<std::atomic<int>> stored;
    std::minstd_rand random;
    for (int round = 0; round < 30 && !HasFailure(); ++round) {
        {
            const Tests::COtherProcess writer([&] {
                const auto opened = OpenDocument(folder / u"document");
                const VObj::CPtr<CBatchPage> page = opened->Pages().GetPages().front();
                for (;;) {
                    SetLabel(page, VObj::UnicodeStr(*stored + 1));
                    ++*stored;
                }
                return true;
            });
            // Every other writer gets to work, however busy the machine is.
            const int begun = *stored;
            while (round % 2 == 0 && *stored == begun && writer.IsRunning()) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
            std::this_thread::sleep_for(std::chrono::microseconds(random() % 60'000));
        }
        const int before = *stored;
        while (!document->Synchronize()) {
        }
        const std::string label = VObj::ToUtf8(Page(0)->GetLabel());
        EXPECT_THAT(label, AnyOf(std::to_string(before), std::to_string(before + 1), before == 0 ? "one" : ""));
        SetLabel(Page(0), VObj::UnicodeStr(before));  // nobody holds the page any more
    }
    EXPECT_GE(*stored, 15);
}

TEST_F(BatchFaults, EditorsLoseNoEdit) {
    MakeTwoPages();
    constexpr int edits = 200;
    std::vector<std::unique_ptr<Tests::COtherProcess>> editors;
    for (std::size_t i = 0; i < 2; ++i) {
        editors.push_back(std::make_unique<Tests::COtherProcess>([&, i] {
            const auto opened = OpenDocument(folder / u"document");
            for (int32_t edit = 1; edit <= edits; ++edit) {
                SetLabel(opened->Pages().GetPages().at(i), VObj::UnicodeStr(edit));
                AddPage(*opened);
            }
            opened->Close();
            return true;
        }));
    }
    for (const auto& editor : editors) {
        EXPECT_TRUE(editor->Wait());
    }
    EXPECT_TRUE(document->Synchronize());
    EXPECT_EQ(document->GetPages().GetCount(), 2 + 2 * edits);
    EXPECT_EQ(Page(0)->GetLabel(), u"200");
    EXPECT_EQ(Page(1)->GetLabel(), u"200");
}

TEST_F(BatchFaults, AClosedDocumentSurvivesTheLossOfPower) {
    std::vector<std::string> states{""};
    std::size_t lasting = 0;
    const Tests::CLostPower power(folder, 1, 3, [&](const CTestFolder& left) {
        const Tests::CWarnings expected;
        const auto found = MakeDocument(left.Path());
        if (!VObj::Swallow<VObj::CFileException>([&] { found->Open(left.Path()); })) {
            EXPECT_EQ(lasting, 0);  // the document was never finished
            return;
        }
        const auto state =
            std::find(states.begin() + static_cast<std::ptrdiff_t>(lasting), states.end(), LabelsOf(*found));
        EXPECT_TRUE(state != states.end()) << LabelsOf(*found);
        found->Close();
    });
    for (int round = 0; round < 3 && !HasFailure(); ++round) {
        const auto opened = round == 0 ? CreateDocument(folder.Path()) : OpenDocument(folder.Path());
        for (int i = 0; i < 3; ++i) {
            states.push_back(LabelsOf(*opened) + (states.size() == 1 ? "" : " ") + std::to_string(states.size()) + ":");
            AddPage(*opened);
        }
        opened->Close();
        lasting = states.size() - 1;
    }
}

}  // namespace
