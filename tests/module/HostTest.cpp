#include "support/Expect.h"
#include "support/Output.h"
#include "support/UserFolders.h"

namespace {

using testing::HasSubstr;
using Tests::OutputOf;

TEST(ExampleHost, KeepsSettingsBetweenRuns) {
    const Tests::CUserFolders folders;
    EXPECT_THAT(OutputOf("kavari-host Kavari.Library.UserName=Ann"), HasSubstr("Kavari.Library.UserName=Ann\n"));
    EXPECT_THAT(OutputOf("kavari-host"), HasSubstr("Kavari.Library.UserName=Ann\n"));
    EXPECT_THAT(OutputOf("kavari-host Kavari.Library.UserName="), testing::Not(HasSubstr("Ann")));
    EXPECT_THAT(OutputOf("kavari-host UserName=Ann Kavari.Library.Colour=red"),
                HasSubstr("unknown: UserName=Ann\nunknown: Kavari.Library.Colour=red\n"));
    EXPECT_THAT(OutputOf("kavari-host"), testing::Not(HasSubstr("unknown")));
}

/// Files are changed step by step and then compared.
TEST(ExampleHost, ChangesAndComparesOptionFiles) {
    const Tests::CUserFolders folders;
    const std::string json = VObj::ToUtf8(folders.folder / u"a.json");
    const std::string xml = VObj::ToUtf8(folders.folder / u"b.xml");
    OutputOf("kavari-host options " + json + " profile=SmallDrafts");
    const std::string tree = OutputOf("kavari-host options " + json + " Kavari.Options.RecognizerThreadsCount=3 A=1");
    EXPECT_THAT(tree, testing::StartsWith("unknown: A=1\n"));
    EXPECT_THAT(tree, HasSubstr("\n  recognizerThreadsCount: 3\n"));
    EXPECT_THAT(tree, HasSubstr("\n    speedQualityMode: Fast\n"));
    OutputOf("kavari-host options " + xml + " Kavari.Options.RecognizerThreadsCount=4");
    EXPECT_EQ(OutputOf("kavari-host compare " + json + " " + xml),
              "- Kavari.Options.OcrOptions.SpeedQualityMode=Fast\n"
              "- Kavari.Options.ObjectsExtractionOptions.Attributes[FastMode]=true\n"
              "- Kavari.Options.ExportOptions.Pdf.Profile=CompactSize\n"
              "- Kavari.Options.RecognizerThreadsCount=3\n"
              "+ Kavari.Options.RecognizerThreadsCount=4\n");
}

TEST(ExampleHost, WorksOnADocument) {
    const Tests::CUserFolders folders;
    const std::string scan = VObj::ToUtf8(folders.folder / u"scan.tif");
    Tests::WriteText(folders.folder / u"scan.tif", "pixels");
    const std::string document = "kavari-host document " + VObj::ToUtf8(folders.folder / u"document");
    EXPECT_EQ(OutputOf(document + " add " + scan + " " + scan), "1: " + scan + "\n2: " + scan + "\n");
    EXPECT_EQ(OutputOf(document + " delete 1"), "2: " + scan + "\n");
    EXPECT_EQ(OutputOf(document + " move 2 0"), "1: " + scan + "\n");
    EXPECT_THAT(OutputOf(document + " hold 1 < /dev/null"), testing::StartsWith("1: " + scan + ", held by "));
    EXPECT_EQ(OutputOf(document), "1: " + scan + "\n");
}

}  // namespace
