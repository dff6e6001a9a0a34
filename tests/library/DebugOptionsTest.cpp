/*
 * Checks how debug options are kept as named setups between runs, and how the options of a
 * document start from a template and load from older records. The fixture reads the setups into
 * one options object, and Stored and Store reach the same setups past that object, as another
 * process would. The tests therefore compare two places, the values in memory and the stored
 * texts, which agree only after the right read or write. Records are tried both as bytes and as a
 * tree of named values.
 */
#include "Library/DebugOptions.h"

#include "support/Expect.h"
#include "support/UserFolders.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>
#include <VObj/Setups/Setup.h>

namespace Kavari {
namespace {

using Flags = VObj::CEnumSet<TDebugOptions>;
using DocumentFlags = VObj::CEnumSet<TDocumentDebugOptions>;

class DebugOptions : public testing::Test {
protected:
    DebugOptions() {
        VObj::ReleaseModules();
        // Read once the modules are released, so the test starts from what the setups hold at this
        // moment.
        options->ReadSetups();
    }
    ~DebugOptions() override { VObj::ReleaseModules(); }

    /// What the library's next start would find.
    static std::string Stored(const char* name) {
        const auto text = VObj::CSetupBase(u"Kavari\\DebugOptions_Final", VObj::FromUtf8(name)).GetString();
        // The dash stands for a setup that does not exist, which is thereby told apart from one
        // that holds an empty text.
        return text ? VObj::ToUtf8(*text) : "-";
    }
    static void Store(VObj::CUnicodeStringView name, VObj::CUnicodeStringView text) {
        VObj::CSetupBase(u"Kavari\\DebugOptions_Final", name).SetString(text);
    }

    // Declared first, so that the folders are in place before the options are created and outlast
    // them.
    const Tests::CUserFolders folders;
    const VObj::CPtr<IDebugOptions> options = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");
    // A reference into the options object above, so it must be declared after it.
    IDocumentDebugOptions& documentTemplate = *options->GetDocumentDebugOptionsTemplate();
};

TEST_F(DebugOptions, BeginWithTheDefaultsOfTheirSetups) {
    EXPECT_TRUE(options->GetAttributes().IsEmpty());
    EXPECT_EQ(options->GetForceTextType(), std::nullopt);
    EXPECT_EQ(options->GetParallelProcessesNumber(), -1);
    EXPECT_EQ(options->GetTechFontSize(), -1);
    EXPECT_EQ(options->GetPageCountInExportSplit(), 0);
    // The one flag that is on without any setup.
    EXPECT_EQ(documentTemplate.GetAttributes(), DocumentFlags{TDocumentDebugOptions::DontSaveRestoreInfo});
}

TEST_F(DebugOptions, SurviveBetweenRuns) {
    // A flag given only by its number has to survive as well as one written by name.
    const Flags unnamed{static_cast<TDebugOptions>(5)};
    const Flags flags = unnamed | Flags{TDebugOptions::EnableLogs};
    using enum TDocumentDebugOptions;
    options->SetAttributes(flags);
    options->SetForceTextType(3);
    options->SetTechFontName(u"Tech");
    options->SetParallelSemaphoreNumber(4);
    documentTemplate.SetAttributes({DontDeleteExportResultsOnCancel, DontExportLinks});
    documentTemplate.SetXmlExportOptionsPath(u"/path");
    options->WriteSetups();
    EXPECT_EQ(Stored("DontDeleteExportResultsOnCancel"), "true");
    // This flag is on by default, so switching it off must be stored explicitly. Without an entry
    // the next start would turn it on again.
    EXPECT_EQ(Stored("DontSaveRestoreInfo"), "false");

    options->SetAttributes(unnamed);
    options->SetForceTextType({});
    options->SetTechFontName(u"");
    // The values changed above were not written. This call brings back the stored ones and not
    // those of a first start: the text type is 3 again, not empty.
    options->ResetToDefaults();
    EXPECT_EQ(options->GetAttributes(), flags);
    EXPECT_EQ(options->GetForceTextType(), 3);
    EXPECT_EQ(options->GetTechFontName(), u"Tech");
    EXPECT_EQ(options->GetParallelSemaphoreNumber(), 4);
    // The template does not get everything back: the other flag was stored as true but is not
    // among these, and the path is empty.
    EXPECT_EQ(documentTemplate.GetAttributes(), DocumentFlags{DontExportLinks});
    EXPECT_EQ(documentTemplate.GetXmlExportOptionsPath(), u"");
    options->SetAttributes({});
}

TEST_F(DebugOptions, KeepWhatAnotherProcessStored) {
    Store(u"EnableLogs", u"true");
    Store(u"TechFontSize", u"12");
    Store(u"PageCountInExportSplit", u"7");
    // This value is seen without another ReadSetups.
    EXPECT_EQ(options->GetPageCountInExportSplit(), 7);
    options->SetPdfExportProfile(u"MinSize");
    // The object read its setups before the three values were stored. Writing must put down the
    // profile and leave the values of the other process as they are.
    options->WriteSetups();
    EXPECT_EQ(Stored("EnableLogs"), "true");
    EXPECT_EQ(Stored("TechFontSize"), "12");
    EXPECT_EQ(Stored("PDFExportProfile"), "MinSize");

    options->SetForceTextType(1);
    options->WriteSetups();
    options->SetForceTextType({});
    options->WriteSetups();
    // Resetting an option that was written as 1 must replace the stored text, so the absence of a
    // value is written as -1.
    EXPECT_EQ(Stored("ForceTextType"), "-1");
}

TEST_F(DebugOptions, OfDocumentsBeginWithTheTemplate) {
    Store(u"CreateImagesOnAdd", u"true");
    // A record created through the registry takes over the template, including a flag stored just
    // before. One made directly, as in the last check, starts with no flags.
    const auto record = VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions");
    EXPECT_TRUE(record->GetAttributes().Has(TDocumentDebugOptions::CreateImagesOnAdd));
    EXPECT_TRUE(VObj::IsEqualBySerialization(*record, documentTemplate));
    EXPECT_TRUE(VObj::Make<CDocumentDebugOptions>()->GetAttributes().IsEmpty());
}

TEST_F(DebugOptions, OfDocumentsReadOlderRecords) {
    using enum TDocumentDebugOptions;
    // Gives the template a flag that shows up wherever a record has no set of its own and falls
    // back on it.
    documentTemplate.SetAttributes({DontExportLinks});
    const auto record = VObj::Make<CDocumentDebugOptions>();

    // The flags 0, 7 and 13 as a set, where there is one, and the path "x".
    const VObj::CBytes set{0, 4, 0x81, 0x20, 0, 0};
    const VObj::CBytes path{1, 'x', 0};
    const VObj::CBytes unused{1, 2, 3, 4};
    // Each case tells which parts a record of that version contains and which flags should result.
    struct {
        uint8_t version;
        bool hasSet;
        bool hasUnused;
        DocumentFlags flags;
    } const cases[] = {
        {0, false, false, {DontExportLinks}},
        {3, true, false, {DontUsePDFAuxInfo}},
        {5, true, true, {DontUsePDFAuxInfo}},
        {8, true, false, {DontUsePDFAuxInfo}},
    };
    for (const auto& [version, hasSet, hasUnused, flags] : cases) {
        // The parts follow in the order of reading, and an absent one is inserted as an empty
        // range. Version 0 comes to 1 + 3 = 4 bytes, version 3 to 1 + 6 + 3 = 10, and version 5
        // has 4 more for the unused part.
        VObj::CBytes bytes{version};
        bytes.insert(bytes.end(), set.begin(), hasSet ? set.end() : set.begin());
        bytes.insert(bytes.end(), path.begin(), path.end());
        bytes.insert(bytes.end(), unused.begin(), hasUnused ? unused.end() : unused.begin());
        VObj::CMemoryFile file(bytes, u"record");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        // The same object loads every case, so each load has to replace the flags of the one
        // before.
        record->Serialize(archive);
        // Nothing may be left over, which for version 5 means that the unused bytes were read too.
        EXPECT_EQ(archive.Remaining(), 0) << int{version};
        EXPECT_EQ(record->GetAttributes(), flags) << int{version};
        EXPECT_EQ(record->GetXmlExportOptionsPath(), u"x");
    }

    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    record->Serialize(writer);
    // The tree was just written in the present form and is made to look older by a lower version
    // and one more flag name. Reading must accept that name without setting a flag for it.
    tree.version = 4;
    tree.items[0].Add(u"item", VObj::CUnicodeString(u"UseMultithreadRecognizerSession"));
    // Cleared, so that the flag expected below can come only from the tree.
    record->SetAttributes({});
    CArchiveNode reader = CArchiveNode::Loading(tree);
    record->Serialize(reader);
    EXPECT_EQ(record->GetAttributes(), DocumentFlags{DontUsePDFAuxInfo});
}

}  // namespace
}  // namespace Kavari
