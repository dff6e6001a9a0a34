#include "support/Documents.h"

#include "support/Expect.h"
#include "support/Files.h"
#include "support/OtherProcess.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include "Library/KavariOptions.h"

#include <Kavari/Export/ICsvExportOptions.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentOptionsSupport.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/IUserPatterns.h>
#include <Kavari/PropertySet.h>

#include <VObj/Files/FileSystem.h>

#include <cstring>
#include <filesystem>
#include <thread>

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CreateDocument;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::MakeDocument;
using Tests::NamesIn;
using Tests::OpenDocument;
using Tests::SetLabel;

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

TEST(Batch, SaysThatItHasToBeWritable) {
    const CTestFolder folder;
    CreateDocument(folder.Path())->Close();
    const std::string path = VObj::ToUtf8(folder.Path());
    ASSERT_EQ(chmod(path.c_str(), 0555), 0);
    EXPECT_TRUE(Tests::COtherProcess([&] {
                    const Tests::CWarnings warnings;  // that the tests' folder in memory can't be used
                    constexpr uid_t nobody = 65534;
                    EXPECT_TRUE(getuid() != 0 || setuid(nobody) == 0);  // to the administrator all is writable
                    EXPECT_RAISES(OpenDocument(folder.Path()), ERR_KV_BATCH_CANNOT_BE_WRITTEN);
                    return !testing::Test::HasFailure();
                }).Wait());
    ASSERT_EQ(chmod(path.c_str(), 0755), 0);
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

TEST(Batch, KeepsWhatTheHostLeaves) {
    const CTestFolder folder;
    const auto first = CreateDocument(folder.Path());
    const auto second = OpenDocument(folder.Path());
    const auto exportOf = [](CBatch& document) { return document.GetOptions().GetExportOptions(); };
    const auto setPdf = [&](CBatch& document, TPdfExportOptions attribute) {
        IPdfExportOptions& pdf = *exportOf(document)->GetPdfOptions();
        pdf.SetAttributes(pdf.GetAttributes().Add(attribute));
    };
    first->GetOptions().SetRecognizerThreadsCount(3);
    exportOf(*first)->GetPdfOptions()->SetExportMode(TPdfExportMode::ImageOnly);
    exportOf(*first)->GetPdfOptions()->GetSecuritySettings()->SetUserPassword(u"secret");
    setPdf(*first, TPdfExportOptions::SaveToPdfA);
    first->GetUserProperties().SetProperty(u"who", VObj::Make<Tests::CStoredNumber>(7));
    first->Close();
    second->GetOptions().GetDocumentMetadata()->SetTitle(u"Letters");
    exportOf(*second)->GetCsvOptions()->SetTabSeparator(u';');
    exportOf(*second)->GetPdfOptions()->GetSecuritySettings()->SetOwnerPassword(u"");
    setPdf(*second, TPdfExportOptions::EmbedFonts);
    second->Close();  // and doesn't take back what it has not changed
    const auto document = OpenDocument(folder.Path());
    EXPECT_EQ(document->GetOptions().GetDocumentMetadata()->GetTitle(), u"Letters");
    EXPECT_EQ(document->GetOptions().GetRecognizerThreadsCount(), 3);
    const IPdfExportOptions& pdf = *exportOf(*document)->GetPdfOptions();
    EXPECT_EQ(pdf.GetExportMode(), TPdfExportMode::ImageOnly);
    EXPECT_EQ(pdf.GetSecuritySettings()->GetUserPassword(), u"secret");
    EXPECT_TRUE(pdf.GetSecuritySettings()->HasOwnerPassword());
    EXPECT_TRUE(pdf.GetAttributes().Includes({TPdfExportOptions::SaveToPdfA, TPdfExportOptions::EmbedFonts}));
    EXPECT_EQ(exportOf(*document)->GetCsvOptions()->GetTabSeparator(), u';');
    EXPECT_TRUE(document->GetUserProperties().HasProperties());

    CDocumentSettings settings = document->GetSettings();
    settings.optionsFileFormat = TOptionsFileFormat::Xml;
    document->SetSettings(settings);
    document->GetUserProperties().RemoveAll();
    document->SaveOptions();
    document->Close();
    EXPECT_THAT(NamesIn(folder.Path()), testing::ElementsAre("header.bin", "header.copy", "options.xml"));
}

TEST(Batch, EachUserPropertyCountsByItself) {
    const CTestFolder folder;
    const auto set = [](CBatch& document, VObj::CUnicodeStringView name, int number) {
        document.GetUserProperties().SetProperty(name, VObj::Make<Tests::CStoredNumber>(number));
    };
    auto document = CreateDocument(folder.Path());
    for (const char16_t* name : {u"changed", u"kept", u"removed"}) {
        set(*document, name, 1);
    }
    document->Close();
    const auto first = OpenDocument(folder.Path());
    const auto second = OpenDocument(folder.Path());
    first->GetUserProperties().RemoveAll();
    set(*first, u"a", 2);
    set(*first, u"kept", 1);
    VObj::As<Tests::CStoredNumber>(second->GetUserProperties().GetProperty(u"changed"))->number = 3;
    set(*second, u"b", 4);
    first->Close();
    second->Close();
    document = OpenDocument(folder.Path());
    EXPECT_THAT(document->GetUserProperties().GetPropertyNames(),
                testing::ElementsAre(u"a", u"b", u"changed", u"kept"));

    // Sessions may close at the same time.
    document->GetUserProperties().RemoveAll();
    document->Close();
    VObj::CArray<VObj::CPtr<CBatch>> sessions;
    for (int i = 0; i < 8; ++i) {
        sessions.push_back(OpenDocument(folder.Path()));
        set(*sessions.back(), VObj::UnicodeStr(i), i);
    }
    {
        std::vector<std::jthread> threads;
        for (const auto& session : sessions) {
            threads.emplace_back([&] { session->Close(); });
        }
    }
    document = OpenDocument(folder.Path());
    EXPECT_EQ(document->GetUserProperties().GetPropertyNames().size(), sessions.size());
}

TEST(Batch, SessionsAddToWhatOthersSayOfIt) {
    const CTestFolder folder;
    Tests::WriteText(folder / u"words", "word");
    const auto path = folder / u"document";
    const auto describe = [&](CBatch& document, VObj::CUnicodeStringView name) {
        document.GetOptions().GetUserDictionaries()->ImportDictionary(name, folder / u"words");
        document.GetOptions().GetUserPatterns()->Add(name);
        document.GetOptions().GetDocumentMetadata()->GetDictionary()[VObj::ToUtf8(name)] = u"said";
    };
    auto document = CreateDocument(path);
    describe(*document, u"old");
    document->GetOptions().GetDocumentMetadata()->SetKeywords(u"old");
    document->Close();
    const auto first = OpenDocument(path);
    const auto second = OpenDocument(path);
    first->GetOptions().GetDocumentMetadata()->SetTitle(u"Letters");
    first->GetOptions().GetDocumentMetadata()->SetKeywords({});
    describe(*first, u"first");
    second->GetOptions().GetDocumentMetadata()->SetSubject(u"Trade");
    second->GetOptions().GetDocumentMetadata()->GetDictionary().clear();
    second->GetOptions().GetUserPatterns()->Delete(u"old");
    describe(*second, u"second");
    first->Close();
    second->Close();
    document = OpenDocument(path);
    const IDocumentMetadata& metadata = *document->GetOptions().GetDocumentMetadata();
    EXPECT_EQ(metadata.GetTitle() + metadata.GetSubject() + metadata.GetKeywords(), u"LettersTrade");
    EXPECT_THAT(metadata.GetDictionary(), testing::ElementsAre(testing::Key("first"), testing::Key("second")));
    EXPECT_THAT(document->GetOptions().GetUserDictionaries()->GetDictionaryNames(),
                testing::UnorderedElementsAre(u"old", u"first", u"second"));
    EXPECT_EQ(document->GetOptions().GetUserPatterns()->GetCount(), 2);
}

TEST(Batch, KeepsWhatItsOptionsDoNotAnnounce) {
    const CTestFolder folder;
    CreateDocument(folder.Path())->Close();
    auto document = OpenDocument(folder.Path());
    document->GetOptions().GetDocumentMetadata()->SetTitle(u"Letters");
    document->Close();
    document = OpenDocument(folder.Path());
    EXPECT_EQ(document->GetOptions().GetDocumentMetadata()->GetTitle(), u"Letters");
    document->GetOptions().GetUserPatterns()->Add(u"trained");
    document->Close();
    document = OpenDocument(folder.Path());
    EXPECT_EQ(document->GetOptions().GetUserPatterns()->GetCount(), 1);

    // Nor has the binary form these.
    const auto pictures = [&]() -> IPdfExportPictureOptions& {
        return *document->GetOptions().GetExportOptions()->GetPdfOptions()->GetPictureOptions();
    };
    const VObj::CEnumSet<TPdfExportPictureOptions> filtered{TPdfExportPictureOptions::FilterBackgroundTextures};
    pictures().SetAttributes(filtered);
    const CTestFolder copy;
    document->SaveCopyAs(copy / u"copy", nullptr, nullptr, nullptr);
    document->Close();
    document = OpenDocument(folder.Path());
    EXPECT_EQ(pictures().GetAttributes(), filtered);
    document = OpenDocument(copy / u"copy");
    EXPECT_EQ(pictures().GetAttributes(), filtered);
    document->Close();
}

/// Tries to use the document instead of waiting for it, and then gives it up.
class CImpatientHost final : public IWaitCallback {
public:
    explicit CImpatientHost(CBatch& usedDocument) : document(usedDocument) {}
    bool OnWait(int32_t) override {
        EXPECT_RAISES(document.Lock(), ERR_CANT_ACCEESS_BATCH_HEADER);
        return false;
    }

private:
    CBatch& document;
};

TEST(Batch, IsNotThereWhileItIsWaitedFor) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder.Path());
    const auto other = OpenDocument(folder.Path());
    const auto options = GetKavariOptions();
    options->SetWaitCallback(VObj::Make<CImpatientHost>(*document));
    {
        const CBatchLock held(*other);
        EXPECT_FALSE(document->Synchronize());
        EXPECT_RAISES(AddPage(*document), ERR_CANT_ACCEESS_BATCH_HEADER);
        EXPECT_TRUE(document->HasHeaderError());
    }
    options->SetWaitCallback(nullptr);
    AddPage(*document);
    EXPECT_FALSE(document->HasHeaderError());
}

/// Before version 96 the records of pages were stored without their lengths.
std::string WithoutLengths(std::string header) {
    constexpr std::string_view firstOfRecord("\0\x17\x17", 3);  // not free, and two versions
    uint32_t length = 0;
    for (auto at = header.find(firstOfRecord); at != std::string::npos; at = header.find(firstOfRecord, at + length)) {
        std::memcpy(&length, &header.at(at - sizeof(length)), sizeof(length));
        std::memmove(&header.at(at - sizeof(length)), &header.at(at), length);
    }
    return header;
}

/// Opens a document whose header claims to be of that version.
void OpenVersion(const CTestFolder& folder, std::string header, char version) {
    constexpr std::size_t versionPlace = 7;
    header.at(versionPlace) = version;
    Tests::WriteText(folder / u"header.bin", header);
    Tests::WriteText(folder / u"header.copy", header);  // or the version would count as damaged
    OpenDocument(folder.Path())->Close();
}

TEST(Batch, IsConvertedFromOlderVersions) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder.Path());
    SetLabel(AddPage(*document), u"one");
    SetLabel(AddPage(*document), u"two");
    document->Close();
    const std::string header = Tests::ReadText(folder / u"header.bin");
    OpenVersion(folder, WithoutLengths(header), 95);
    EXPECT_EQ(Tests::ReadText(folder / u"header.bin").substr(0, 8), header.substr(0, 8));
    EXPECT_EQ(LabelsOf(*OpenDocument(folder.Path())), "1:one 2:two");
    EXPECT_RAISES(OpenVersion(folder, header, 97), ERR_KV_BATCH_CREATED_BY_NEWER_PL_VERSION);
    EXPECT_RAISES(OpenVersion(folder, header, 2), ERR_KV_BATCH_NOT_SUPPORTED);

    const auto options = GetKavariOptions();
    const auto attributes = options->GetAttributes();
    options->SetAttributes({});
    EXPECT_RAISES(OpenVersion(folder, header, 95), ERR_KV_CONVERT_FROM_OLD_VERSION);
    options->SetAttributes(attributes);
}

TEST(Batch, EndsWorkWhenItsHeaderIsDamaged) {
    const CTestFolder folder;
    const auto document = CreateDocument(folder.Path());
    SetLabel(AddPage(*document), u"one");
    OpenDocument(folder.Path())->Close();
    Tests::WriteText(folder / u"header.bin", "not a header at all");
    EXPECT_RAISES(AddPage(*document), ERR_KV_BAD_BATCH_HEADER);
    EXPECT_RAISES(AddPage(*document), ERR_KV_BATCH_DAMAGED);
    document->Close();
    const Tests::CWarnings expected;
    EXPECT_EQ(LabelsOf(*OpenDocument(folder.Path())), "1:one");
}

TEST(Batch, BelongsToTheProcessThatOpenedIt) {
    const CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"document";
    const auto document = CreateDocument(path);
    const auto page = AddPage(*document);
    const auto inMemory = MakeDocument();
    inMemory->SetFlushingPolicy(TFlushingPolicy::InMemory);
    inMemory->Create(folder / u"in memory");
    const auto isRefused = [](auto&& call) {
        try {
            call();
        } catch (const VObj::CException& exception) {
            return std::string_view(exception.what()).find("forked") != std::string_view::npos;
        }
        return false;
    };
    EXPECT_TRUE(Tests::COtherProcess([&] {
                    const bool isTold = isRefused([&] { SetLabel(page, u"theirs"); }) &&
                                        isRefused([&] { document->Delete(); }) &&
                                        isRefused([&] { inMemory->Delete(); });
                    inMemory->Close();
                    document->Close();
                    document->Open(path);
                    SetLabel(document->Pages().GetPages().front(), u"theirs");
                    return isTold;
                }).Wait());
    EXPECT_TRUE(document->Synchronize());
    EXPECT_EQ(page->GetLabel(), u"theirs");
    SetLabel(AddPage(*inMemory), u"mine");
    EXPECT_EQ(inMemory->GetPages().GetCount(), 1);
    EXPECT_TRUE(VObj::FileSystem::AccessDir(inMemory->GetFolder()));
}

}  // namespace
