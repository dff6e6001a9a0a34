#include "support/Expect.h"
#include "support/Output.h"
#include "support/UserFolders.h"

namespace {

using testing::HasSubstr;
using Tests::OutputOf;

TEST(ExampleHost, KeepsSettingsBetweenRuns) {
    const Tests::CUserFolders folders;
    EXPECT_THAT(OutputOf("kavari-host Kavari.Library.UserName=Ann"), HasSubstr("Kavari.Library.UserName=Ann\n"));
    EXPECT_THAT(OutputOf("kavari-host options"), HasSubstr("Kavari.Library.UserName=Ann\n"));
    const std::string document = "kavari-host document " + VObj::ToUtf8(folders.folder / u"document");
    const std::string scan =
        VObj::ToUtf8(VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"Kavari.WarmUp/English.png"));
    OutputOf(document + " add " + scan);
    EXPECT_THAT(OutputOf(document + " hold 1 < /dev/null"), HasSubstr(", held by Ann"));
    EXPECT_THAT(OutputOf("kavari-host Kavari.Library.UserName="), testing::Not(HasSubstr("Ann")));

    OutputOf("sh -c 'echo damaged > kavari-host.settings'");
    EXPECT_THAT(OutputOf("kavari-host options 2>&1"), HasSubstr("left out"));
    OutputOf("kavari-host Kavari.Library.UserName= 2> /dev/null");
    EXPECT_THAT(OutputOf("kavari-host options 2>&1"), testing::Not(HasSubstr("left out")));
}

/// Files are changed step by step and then compared.
TEST(ExampleHost, ChangesAndComparesOptionFiles) {
    const Tests::CUserFolders folders;
    const std::string json = VObj::ToUtf8(folders.folder / u"a.json");
    const std::string xml = VObj::ToUtf8(folders.folder / u"b.xml");
    OutputOf("kavari-host options " + json + " profile=SmallDrafts");
    EXPECT_EQ(OutputOf("kavari-host options " + json + " Kavari.Options.RecognizerThreadsCount=3"),
              "+ Kavari.Options.RecognizerThreadsCount=3\n");
    const std::string settings = OutputOf("kavari-host options " + json);
    EXPECT_THAT(settings, HasSubstr("\nKavari.Options.RecognizerThreadsCount=3  # -1: not set\n"));
    EXPECT_THAT(settings, HasSubstr("\nKavari.Options.OcrOptions.SpeedQualityMode=Fast  # Accurate, Normal, "));
    EXPECT_THAT(settings, HasSubstr("\nKavari.Options.TextBlockOptions.Attributes[*]=false  # "));
    EXPECT_THAT(settings, HasSubstr("\nKavari.Options.OcrOptions.HandwritingRecognizer=Auto  # without effect\n"));
    EXPECT_THAT(
        settings,
        HasSubstr("\nKavari.Options.LayoutOptions.Attributes[UseSynthesisBlockOrder]=true  # SaveUserBlocksOrder, "));
    EXPECT_THAT(settings, HasSubstr(".ResolutionOptions.Attributes[*]=false  # without effect\n"));
    EXPECT_THAT(settings, HasSubstr("  # DetectBold, DetectItalic, DetectUnderlineStrikeout, "));
    EXPECT_THAT(settings, HasSubstr(".Ppt.paperSizeOptions.Mode=MaxImageSize  # UserDefined, MaxImageSize\n"));
    OutputOf("kavari-host options " + xml + " Kavari.Options.RecognizerThreadsCount=4");
    EXPECT_EQ(OutputOf("kavari-host compare " + json + " " + xml),
              "- Kavari.Options.OcrOptions.SpeedQualityMode=Fast\n"
              "- Kavari.Options.ObjectsExtractionOptions.Attributes[FastMode]=true\n"
              "- Kavari.Options.ExportOptions.Pdf.Profile=CompactSize\n"
              "- Kavari.Options.RecognizerThreadsCount=3\n"
              "+ Kavari.Options.RecognizerThreadsCount=4\n");
}

/// What is misspelt, missing or out of range is an error, and changes nothing.
TEST(ExampleHost, SaysWhatItCannotDo) {
    const Tests::CUserFolders folders;
    const std::string document = VObj::ToUtf8(folders.folder / u"document");
    const std::string file = VObj::ToUtf8(folders.folder / u"a.json");
    const std::string noFiles = VObj::ToUtf8(folders.folder / u"empty");
    OutputOf("kavari-host document " + document + " new");
    OutputOf("mkdir " + noFiles);
    for (const std::string& arguments :
         {std::string("optoins a.json"), std::string("UserName=Ann"), std::string("Kavari.Library.Colour=red"),
          "options " + file + " Kavari.Options.RecognizerThreadsCount=3 Kavari.Options.Colour=red",
          "options " + file + " Kavari.Options.EmptyPageDetectionOptions.LeftMargin=1000",
          "options " + file + " profile=Draughts",
          "options " + file + " Kavari.Options.OcrOptions.Language.Names[german]=true", "compare " + file + " " + file,
          "document " + document + "s", "document " + document + " delte 1", "document " + document + " move 1",
          "document " + document + " hold 1", "document " + document + " text 2-1", "document " + document + " new",
          "document " + document + " add missing.tif", "document " + document + " add " + noFiles,
          "options " + document, "options " + document + " Kavari.Options.RecognizerThreadsCount=3"}) {
        EXPECT_THAT(OutputOf("kavari-host " + arguments + " 2>&1 && echo succeeded || true"),
                    testing::AllOf(HasSubstr("error: "), testing::Not(HasSubstr("succeeded"))))
            << arguments;
    }
    for (const auto& [change, reason] : std::initializer_list<std::pair<const char*, const char*>>{
             {"OcrOptions.Language.Names=Germann", "Perhaps you mean German"},
             {"OcrOptions.PaternName=a", "Perhaps you mean \"Kavari.Options.OcrOptions.PatternName\""},
             {"OcrOptions.Attributes[OneWordPerLin]=true", "can't be \"OneWordPerLin\". It may be: SaveChar"},
             {"ExportOptions.Ppt.paperSizeOptions.Mode=ImageSize", "It may be: UserDefined, MaxImageSize."}}) {
        EXPECT_THAT(OutputOf("kavari-host options " + file + " Kavari.Options." + change + " 2>&1 || true"),
                    HasSubstr(reason));
    }
    EXPECT_THAT(OutputOf("kavari-host options " + file + " languages"), HasSubstr("\nEnglish\n"));
    EXPECT_FALSE(VObj::FileSystem::AccessFile(folders.folder / u"a.json"));
    EXPECT_FALSE(VObj::FileSystem::AccessDir(folders.folder / u"documents"));
}

TEST(ExampleHost, WorksOnADocument) {
    const Tests::CUserFolders folders;
    const std::string scan = VObj::ToUtf8(folders.folder / u"scan.png");
    VObj::FileSystem::Copy(
        VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"Kavari.WarmUp/English.png"),
        folders.folder / u"scan.png");
    const std::string document = "kavari-host document " + VObj::ToUtf8(folders.folder / u"document");
    // A folder stands for its files. What can be added is, and is shown.
    EXPECT_EQ(OutputOf(document + " add " + VObj::ToUtf8(folders.folder / u"") + " missing.tif " + scan +
                       " 2>/dev/null || true"),
              "1: " + scan + "\n2: " + scan + "\n");
    EXPECT_THAT(OutputOf(document + " text 1 2>&1"), HasSubstr("Page 1 was not recognised yet."));
    EXPECT_EQ(OutputOf(document + " delete 1"), "2: " + scan + "\n");
    EXPECT_THAT(OutputOf(document + " move 2 99 2>&1 || true"), HasSubstr("error: There is no page 99."));
    EXPECT_EQ(OutputOf(document + " move 2 0"), "1: " + scan + "\n");
    EXPECT_THAT(OutputOf(document + " hold 1 < /dev/null"), testing::StartsWith("1: " + scan + ", held by "));
    EXPECT_EQ(OutputOf(document), "1: " + scan + "\n");

    // A page of which only a part was copied keeps no other from being shown.
    OutputOf("head -c 5000 " + scan + " > " + scan + ".part");
    OutputOf(document + "2 add " + scan + ".part " + scan);
    EXPECT_THAT(OutputOf(document + "2 text 2>&1 || true"),
                testing::AllOf(HasSubstr("is damaged"), HasSubstr("Page 2 was not recognised yet.")));

    VObj::FileSystem::Remove(folders.folder / u"scan.png");  // the document has a copy
    const std::string preview = VObj::ToUtf8(folders.folder / u"preview.png");
    OutputOf(document + " edit 1 rotate 90 invert undo");
    EXPECT_THAT(OutputOf(document + " history 1"),
                testing::AllOf(HasSubstr("turned by 90 degrees"), testing::Not(HasSubstr("inverted"))));
    EXPECT_EQ(OutputOf(document + " preview 1 " + preview), "");
    EXPECT_TRUE(VObj::FileSystem::AccessFile(folders.folder / u"preview.png"));
}

/// An edited page has given up the file that it was made from, while others still have it.
TEST(ExampleHost, PacksTheFilesThatPagesWereMadeFrom) {
    const Tests::CUserFolders folders;
    const std::string folder = VObj::ToUtf8(folders.folder.Path()) + "/";
    const std::string scan =
        VObj::ToUtf8(VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"Kavari.WarmUp/English.png"));
    const std::string host = "kavari-host document " + folder;
    OutputOf(host + "scans add " + scan + " " + scan);
    OutputOf(host + "scans export " + folder + "both.tif");
    OutputOf(host + "document add " + folder + "both.tif");
    OutputOf(host + "document edit 1 invert");
    OutputOf(host + "document pack " + folder + "package");
    EXPECT_EQ(OutputOf(host + "copy unpack " + folder + "package"), OutputOf(host + "document"));
    EXPECT_EQ(VObj::FileSystem::List(folders.folder / u"copy", u"{*}.source").size(), 1u);

    // A damaged package, or a run that is killed, leaves no document that lacks pages.
    const std::string unpack = "kavari-host document " + folder + "half unpack " + folder;
    OutputOf("head -c -100 " + folder + "package > " + folder + "damaged");
    OutputOf("sh -c 'seq 99 > " + folder + "numbers'");
    for (const std::string& package : {std::string("damaged"), std::string("numbers")}) {
        EXPECT_THAT(OutputOf(unpack + package + " 2>&1 || true"), HasSubstr("is damaged."));
    }
    OutputOf("sh -c 'ulimit -f 40; " + unpack + "package' > /dev/null 2>&1 || true");
    EXPECT_FALSE(VObj::FileSystem::AccessDir(folders.folder / u"half"));
    EXPECT_EQ(OutputOf(unpack + "package"), OutputOf(host + "document"));

    // The next run removes what a killed one has left of its package.
    const std::string pack = host + "document pack " + folder + "package";
    OutputOf("sh -c 'ulimit -f 4; " + pack + "' > /dev/null 2>&1 || true");
    EXPECT_EQ(VObj::FileSystem::List(folders.folder.Path(), u"{*}.new").size(), 1u);
    OutputOf(pack);
    EXPECT_TRUE(VObj::FileSystem::List(folders.folder.Path(), u"{*}.new").empty());
}

TEST(ExampleHost, AddsTheFilesOfAFolderAsPeopleCount) {
    const Tests::CUserFolders folders;
    const std::string scans = VObj::ToUtf8(folders.folder / u"scans/");
    OutputOf("mkdir " + scans);
    for (const char* const name : {"page 10.png", "page 2.png", "page 02b.png", "page.png"}) {
        OutputOf("cp Kavari.WarmUp/English.png '" + scans + name + "'");
    }
    EXPECT_EQ(OutputOf("kavari-host document " + VObj::ToUtf8(folders.folder / u"document") + " add " + scans),
              "1: " + scans + "page.png\n2: " + scans + "page 2.png\n3: " + scans + "page 02b.png\n4: " + scans +
                  "page 10.png\n");
}

TEST(ExampleHost, ReadsPages) {
    const Tests::CUserFolders folders;
    EXPECT_THAT(OutputOf("kavari-host 2>/dev/null"),
                testing::AllOf(testing::StartsWith("A page to begin with\n"), HasSubstr("/sample.\n")));
    EXPECT_THAT(OutputOf("env -u XDG_DATA_HOME HOME=/proc kavari-host 2>/dev/null"),  // where nobody can write
                testing::AllOf(testing::StartsWith("A page to begin with\n"), testing::Not(HasSubstr("/sample.\n"))));
    const std::string scan =
        VObj::ToUtf8(VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"Kavari.WarmUp/English.png"));
    const std::string document = "kavari-host document " + VObj::ToUtf8(folders.folder / u"document");
    OutputOf(document + " add " + scan + " " + scan);
    EXPECT_THAT(OutputOf(document + " recognize 2>&1"), HasSubstr("2 of 2 pages, "));
    EXPECT_THAT(OutputOf(document + " text 2"), testing::StartsWith("A page to begin with\n"));
    const std::string exported = VObj::ToUtf8(folders.folder / u"letters.txt");
    EXPECT_EQ(OutputOf(document + " export " + exported + " 1-2"), exported + "\n");
    EXPECT_THAT(OutputOf("cat " + exported), HasSubstr("A page to begin with"));
    EXPECT_THAT(OutputOf(document + " export a.nothing 2>&1 || true"), HasSubstr(".docx"));
    const std::string picture = VObj::ToUtf8(folders.folder / u"letters");
    EXPECT_EQ(OutputOf(document + " export " + picture + ".png"),
              picture + " - 0001.png\n" + picture + " - 0002.png\n");
    EXPECT_EQ(OutputOf(document + " export " + picture + ".tif"), picture + ".tif\n");
    EXPECT_THAT(OutputOf(document + " text > /dev/full 2>&1 || echo failed"), HasSubstr("failed"));
    EXPECT_THAT(OutputOf(document + " words 1"), testing::ContainsRegex("\n  [0-9 ]+[0-9]+%  begin\n"));

    // Somebody else is busy with the first page until the second one has been shown.
    const std::string done = VObj::ToUtf8(folders.folder / u"done");
    EXPECT_THAT(OutputOf("; until [ -e " + done + " ]; do sleep 0.1; done | " + document + " hold 1 2>/dev/null | " +
                         "{ read held; " + document + " text 2>&1 || true; touch " + done + "; }"),
                testing::AllOf(HasSubstr("A page to begin with\n"), HasSubstr("which aren't shown: 1.")));

    const auto isAnnounced = HasSubstr("recognise the page again");
    EXPECT_THAT(OutputOf(document + " edit 2 rotate 90 undo 2>&1"), testing::Not(isAnnounced));
    EXPECT_THAT(OutputOf(document + " edit 2 rotate 90 2>&1"), isAnnounced);
}

/// What the library needs lies beside it: the networks that read blurred letters, for one.
TEST(ExampleHost, ReadsAlikeWhereverItLies) {
    const Tests::CUserFolders folders;
    const std::string folder = VObj::ToUtf8(folders.folder.Path()) + "/";
    Tests::WriteText(folders.folder / u"drawn.svg",
                     "<svg xmlns='http://www.w3.org/2000/svg' width='1400' height='300'><text x='20' y='40' "
                     "font-size='16'>Small print tells who pays, when and why: 1,250.00 in 30 days.</text></svg>");
    OutputOf("kavari-host document " + folder + "drawn add " + folder + "drawn.svg");
    OutputOf("kavari-host document " + folder + "drawn preview 1 " + folder + "blurred.png");
    OutputOf("cp kavari-host " + folder);
    OutputOf("ln -s \"$PWD/Kavari.Document.so\" " + folder);
    const auto read = [&](const std::string& host, const std::string& name) {
        const std::string document = "LD_LIBRARY_PATH=. " + host + " document " + folder + name;
        OutputOf(document + " add " + folder + "blurred.png");
        OutputOf(document + " recognise 2>&1");
        return OutputOf(document + " words");
    };
    EXPECT_EQ(read(folder + "kavari-host", "there"), read("kavari-host", "here"));
}

}  // namespace
