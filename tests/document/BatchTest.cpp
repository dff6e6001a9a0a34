#include "support/Documents.h"

#include "support/Expect.h"
#include "support/Files.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <Kavari/PropertySet.h>

#include <VObj/Files/FileSystem.h>

#include <filesystem>

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CreateDocument;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::MakeDocument;
using Tests::OpenDocument;
using Tests::SetLabel;

std::vector<std::string> NamesIn(VObj::CUnicodeStringView folder) {
    std::vector<std::string> names;
    for (const auto& entry : VObj::FileSystem::List(folder)) {
        names.push_back(VObj::ToUtf8(entry.name));
    }
    return names;
}

TEST(Batch, KeepsItsPages) {
    const CTestFolder folder;
    {
        const auto document = CreateDocument(folder / u"new");
        for (const char16_t* label : {u"one", u"two", u"three"}) {
            SetLabel(AddPage(*document), label);
        }
        document->Close();
        EXPECT_FALSE(document->IsOpen());
    }
    const auto document = OpenDocument(folder / u"new");
    EXPECT_EQ(LabelsOf(*document), "1:one 2:two 3:three");
    document->Close();
    // Without an open document the folder holds neither lock files nor a log.
    EXPECT_THAT(NamesIn(folder / u"new"), testing::ElementsAre("header.bin", "header.copy", "options.json"));
}

TEST(Batch, SessionsSeeEachOthersChanges) {
    const CTestFolder folder;
    const auto first = CreateDocument(folder.Path());
    const auto second = OpenDocument(folder.Path());
    SetLabel(AddPage(*first), u"one");
    SetLabel(AddPage(*second), u"two");
    EXPECT_TRUE(first->Synchronize());
    EXPECT_EQ(LabelsOf(*first), "1:one 2:two");
    first->GetPages().DeletePages({first->GetPages().FindPage(1)});
    EXPECT_TRUE(second->Synchronize());
    EXPECT_EQ(LabelsOf(*second), "2:two");
    first->Close();
    second->Close();
}

TEST(Batch, ANewDocumentReplacesAnOldOne) {
    const CTestFolder folder;
    Tests::WriteText(folder / u"notes.txt", "the user's");
    VObj::FileSystem::MakeDir(folder / u"2019");
    {
        const auto old = CreateDocument(folder.Path());
        SetLabel(AddPage(*old), u"old");
        old->GetUserProperties().SetProperty(u"who", VObj::Make<Tests::CStoredNumber>(1));
        old->Close();
    }
    const auto document = CreateDocument(folder.Path());
    EXPECT_EQ(LabelsOf(*document), "");
    document->Close();
    EXPECT_THAT(NamesIn(folder.Path()),
                testing::ElementsAre("2019", "header.bin", "header.copy", "notes.txt", "options.json"));
}

TEST(Batch, OpensOnlyDocuments) {
    const CTestFolder folder;
    Tests::WriteText(folder / u"notes.txt", "the user's");
    const auto document = MakeDocument();
    EXPECT_THROW(document->Open(folder.Path()), VObj::CFileException);
    EXPECT_THROW(document->Open(folder / u"missing"), VObj::CFileException);
    EXPECT_FALSE(document->IsOpen());
    EXPECT_THAT(NamesIn(folder.Path()), testing::ElementsAre("notes.txt"));
}

TEST(Batch, DeletesItsFolder) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder / u"gone");
    const auto other = OpenDocument(folder / u"gone");
    EXPECT_RAISES(document->Delete(), ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED);
    other->Close();
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(VObj::ToUtf8(document->GetTempFolder()));
    document->Delete();
    EXPECT_EQ(std::filesystem::current_path(), VObj::ToUtf8(folder.Path()));
    std::filesystem::current_path(before);
    EXPECT_THAT(NamesIn(folder.Path()), testing::IsEmpty());
}

}  // namespace
