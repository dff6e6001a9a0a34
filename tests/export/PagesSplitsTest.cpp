#include "support/Documents.h"
#include "support/Files.h"
#include "support/PageTexts.h"

#include <Kavari/IExportPagesSplit.h>

#include <VObj/Modules/ClassRegistry.h>

#include <gtest/gtest.h>

namespace Kavari {
namespace {

class PagesSplits : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    CDocumentPagesArray pages;

    void AddPages(std::initializer_list<const char16_t*> sources) {
        for (const char16_t* const source : sources) {
            pages.push_back(Tests::AddPage(*document, source));
        }
    }
    /// As recognition leaves a page with a text, or a blank one.
    void SetRecognized(std::size_t index, bool hasText) {
        const auto page = VObj::As<CBatchPage>(pages.at(index));
        Tests::LockPages({page});
        if (hasText) {
            Tests::AddTextBlock(*page, 1, u"text");
        }
        CPageRecognitionResult result;
        result.isRecognized = true;
        result.firstValue = {1};
        result.blockTypes.Set(TBlockType::Text, hasText);
        page->ApplyRecognitionResult(result, false);
        Tests::UnlockPages({page});
    }
    /// "a.pdf:1,2 b.pdf:3", then the warnings.
    std::string Split(VObj::CUnicodeStringView kind, VObj::CUnicodeStringView path) const {
        const auto split =
            VObj::CreateObject<IExportPagesSplit>(u"Kavari." + VObj::CUnicodeString(kind))->Split(pages, path);
        std::string text;
        for (const CSplitFile& file : split.files) {
            const auto getNumber = [](const auto& page) { return VObj::UnicodeStr(page->GetIndex()); };
            text += VObj::ToUtf8(file.path + u":" + VObj::JoinStrings(file.pages, u",", getNumber)) + "|";
        }
        for (const CProcessingMessage& warning : split.warnings) {
            text += VObj::ToUtf8(warning.text);
        }
        return text;
    }
};

TEST_F(PagesSplits, NameFilesAfterPages) {
    EXPECT_EQ(Split(u"SingleFileSplit", u"/a/b.pdf"), "");
    AddPages({u"1", u"2"});
    document->GetPages().RenumberPages({{pages[1], 12345}});
    EXPECT_EQ(Split(u"SingleFileSplit", u"/a/b.pdf"), "/a/b.pdf:1,12345|");
    EXPECT_EQ(Split(u"FilePerPageSplit", u"/a/b.c.pdf"), "/a/b.c - 0001.pdf:1|/a/b.c - 12345.pdf:12345|");
    pages.pop_back();
    EXPECT_EQ(Split(u"FilePerPageSplit", u"b.pdf"), "b.pdf:1|");
}

TEST_F(PagesSplits, BeginAFileAfterBlankPages) {
    AddPages({u"1", u"2", u"3", u"4", u"5", u"6", u"7", u"8"});
    for (const std::size_t index : {0, 2, 3, 6}) {
        SetRecognized(index, true);
    }
    SetRecognized(1, false);
    Tests::LockPages({VObj::As<CBatchPage>(pages[7])});
    Tests::AddTextBlock(*pages[7], 1, u"a host's own text");
    Tests::UnlockPages({VObj::As<CBatchPage>(pages[7])});
    EXPECT_EQ(Split(u"FileOnBlankPageSplit", u"b.pdf"),
              "b - 1.pdf:1|b - 2.pdf:3,4|b - 3.pdf:7,8|These pages were never "
              "recognised and are in no file: 5, 6.");
}

TEST_F(PagesSplits, NameFilesAfterSources) {
    Tests::WriteText(folder / u"here.tif", "");
    const VObj::CUnicodeString here = folder / u"here.tif";
    AddPages({here.c_str(), u"C:\\scans\\gone.tif", u"", here.c_str()});
    EXPECT_EQ(Split(u"WithImageFileNamesSplit", u"x.pdf"),
              VObj::ToUtf8(folder / u"here.pdf") +
                  ":1,4|gone.pdf:2|Screenshot 3.pdf:3|"
                  "These pages do not come from a file, so their files have "
                  "names of their own: 3.");
    pages.pop_back();
    pages.pop_back();
    EXPECT_EQ(Split(u"WithImageFileNamesSplit", u"/out/x.pdf"), "/out/here.pdf:1|/out/gone.pdf:2|");
}

}  // namespace
}  // namespace Kavari
