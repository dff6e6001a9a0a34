#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Kavari/IDocumentProcessor.h>

namespace {

using namespace Kavari;
using Tests::CTestFolder;

/// "1:a.tif 2:b.pdf"
std::string SourcesOf(CBatch& document) {
    auto pages = document.Pages().GetPages();
    SortPagesByNumber(pages);
    std::string text;
    for (const auto& page : pages) {
        const VObj::CUnicodeString source = page->GetCreateEvent()->GetSourceFilePath();
        text += (text.empty() ? "" : " ") + std::to_string(page->GetIndex()) + ":" +
                VObj::ToUtf8(VObj::FileSystem::GetNameExt(source));
    }
    return text;
}

TEST(BatchProcessor, MakesPagesFromFiles) {
    const CTestFolder folder;
    Tests::WriteText(folder / u"a.tif", "scan");
    Tests::WriteText(folder / u"b.pdf", "%PDF-1.7");
    const auto document = Tests::CreateDocument(folder / u"document");
    IDocumentProcessor& processor = document->GetProcessor();
    const auto pages = processor.AddImageFiles({folder / u"a.tif", folder / u"b.pdf"}, nullptr, nullptr);
    EXPECT_TRUE(pages.at(0)->HasSourceImage());
    EXPECT_FALSE(pages.at(1)->HasSourceImage());  // the document has a copy

    processor.AddImageFiles({folder / u"b.pdf", folder / u"a.tif"}, nullptr, pages.at(1).Get());
    EXPECT_EQ(SourcesOf(*document), "1:a.tif 2:b.pdf 3:a.tif 4:b.pdf");
    EXPECT_EQ(VObj::FileSystem::List(folder / u"document", u"*.source").size(), 1u);

    EXPECT_THROW(processor.AddImageFiles({folder / u"a.tif", folder / u"c.tif"}, nullptr, nullptr),
                 VObj::CFileException);
    EXPECT_EQ(document->GetPages().GetCount(), 4);
}

}  // namespace
