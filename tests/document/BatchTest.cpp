#include "support/Documents.h"

#include "support/Expect.h"
#include "support/Files.h"

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CreateDocument;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::OpenDocument;
using Tests::SetLabel;

TEST(Batch, KeepsItsPages) {
    const CTestFolder folder;
    {
        const auto document = CreateDocument(folder / u"new");
        for (const char16_t* label : {u"one", u"two", u"three"}) {
            SetLabel(*document, *AddPage(*document), label);
        }
        document->Close();
    }
    const auto document = OpenDocument(folder / u"new");
    EXPECT_EQ(LabelsOf(*document), "1:one 2:two 3:three");
    document->Close();
}

TEST(Batch, SessionsSeeEachOthersChanges) {
    const CTestFolder folder;
    const auto first = CreateDocument(folder.Path());
    const auto second = OpenDocument(folder.Path());
    SetLabel(*first, *AddPage(*first), u"one");
    SetLabel(*second, *AddPage(*second), u"two");
    EXPECT_TRUE(first->Synchronize());
    EXPECT_EQ(LabelsOf(*first), "1:one 2:two");
    first->GetPages().DeletePages({first->GetPages().FindPage(1)});
    EXPECT_TRUE(second->Synchronize());
    EXPECT_EQ(LabelsOf(*second), "2:two");
    first->Close();
    second->Close();
}

}  // namespace
