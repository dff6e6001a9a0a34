/*
 * Checks that text stored through one open batch is seen by another batch open on the same folder,
 * and that a damaged file raises an error until it is overwritten. `Set` writes under a lock and
 * `Get` reads under a lock of its own, so each call meets what the other batch left behind. One
 * test changes bytes in the stored file to reach the refusals and an older layout.
 */
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "support/Damage.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Text/ITextDocument.h>

#include <VObj/Archive/StoredObjects.h>

/// The structured text that a document keeps.
namespace {

using namespace Kavari;

class TextDocumentData : public testing::Test {
protected:
    // `folder` has to stay first: the batches and `file` are built from it, and members are
    // initialised in the order of their declaration.
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> first = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<CBatch> second = Tests::OpenDocument(folder / u"document");
    const VObj::CUnicodeString file = folder / u"document/docdata/textDocument.dat";
    const CTextDocumentData::CPageIds pages{CUniquePageId::Create(), {}};

    static VObj::CPtr<Text::ITextDocument> MakeText(VObj::CUnicodeString text) {
        Text::CTextDocumentContent content;
        // The length is read before `text` is moved from, as its content can't be relied on
        // afterwards.
        content.params.Append(static_cast<int32_t>(text.size()), {});
        content.text = std::move(text);
        auto document = VObj::CreateObject<Text::ITextDocument>(u"QMT.Text.TextDocument");
        document->SetContent(std::move(content));
        return document;
    }
    void Set(const VObj::CPtr<CBatch>& document, const Text::ITextDocument* text) const {
        CEntireDocumentData& data = document->EntireDocumentData();
        const CEntireDocumentDataLock lock(data, true, {TEntireDocumentDataPart::TextDocumentData});
        data.TextDocumentData().SetTextDocument(text, pages);
    }
    static VObj::CString Get(const VObj::CPtr<CBatch>& document) {
        CEntireDocumentData& data = document->EntireDocumentData();
        const CEntireDocumentDataLock lock(data, false, {});
        return VObj::ToUtf8(data.GetTextDocumentData()->GetTextDocument()->GetContent().text);
    }
};

TEST_F(TextDocumentData, GoesFromSessionToSession) {
    EXPECT_EQ(Get(first), "");
    EXPECT_FALSE(first->EntireDocumentData().TextDocumentData().HasTextDocument());
    Set(first, MakeText(u"one").Get());
    EXPECT_EQ(Get(second), "one");
    Set(second, MakeText(u"two").Get());
    EXPECT_EQ(Get(first), "two");
    // `Get` has given up its lock by now, and without one the text is out of reach.
    EXPECT_INTERNAL_ERROR(first->EntireDocumentData().GetTextDocumentData()->GetTextDocument());

    // Whoever works with something else leaves it alone.
    CEntireDocumentData& data = first->EntireDocumentData();
    data.Lock(false, {TEntireDocumentDataPart::SynthesisData});
    data.Lock(true, {});
    data.Unlock();
    data.Unlock();
    EXPECT_EQ(Get(second), "two");

    second->Close();
    VObj::CPtr<IDocument> copy;
    first->SaveCopyAs(folder / u"copy", nullptr, nullptr, &copy);
    copy->Close();
    const VObj::CPtr<CBatch> opened = Tests::OpenDocument(folder / u"copy");
    EXPECT_EQ(Get(opened), "two");
    data.Lock(false, {});
    EXPECT_EQ(data.TextDocumentData().GetPageIds(), pages);
    data.Unlock();

    // A null text removes the file, and reading then yields the empty text again instead of an
    // error.
    Set(first, nullptr);
    EXPECT_FALSE(VObj::FileSystem::AccessFile(file));
    EXPECT_EQ(Get(first), "");
}

TEST_F(TextDocumentData, DamagedFilesAreRefusedAndReplaced) {
    Set(first, MakeText(u"one").Get());
    const std::string stored = Tests::ReadText(file);
    const auto expectRefused = [&](const std::string& content, const auto& error) {
        Tests::WriteText(file, content);
        EXPECT_RAISES(Get(second), error);
    };
    Tests::WriteText(file, stored.substr(0, stored.size() - 1));
    EXPECT_THROW(Get(second), VObj::CFileException);
    expectRefused("\x04" + stored.substr(1), VObj::ERR_BAD_ARCHIVE_VERSION);
    std::string other = stored;
    // Both names have 21 characters, so nothing behind the name moves and just the kind of object
    // is wrong.
    expectRefused(other.replace(other.find("QMT.Text.TextDocument"), 21, "Kavari.DocumentOption"),
                  VObj::ERR_BAD_ARCHIVE);
    Set(second, MakeText(u"two").Get());
    EXPECT_EQ(Get(first), "two");

    // The oldest ones had something more.
    const std::size_t ids = stored.size() - 4 - 2 * 17;
    // The length of 10 is given because the zero bytes would otherwise end the string after five
    // characters. "Any" stands in a literal of its own, or its A would be read as a digit of the
    // hexadecimal escape.
    const std::string legacy(
        "\x03"
        "Any"
        "\x02\0\0\0"
        "xy",
        10);
    Tests::WriteText(file, "\x01" + stored.substr(1, ids - 1) + legacy + stored.substr(ids));
    EXPECT_EQ(Get(first), "one");
}

}  // namespace
