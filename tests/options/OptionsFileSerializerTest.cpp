#include "Options/OptionsFileSerializer.h"

#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/PassingFault.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/ITextDocumentOptions.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/IUserPatterns.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <filesystem>

namespace Kavari {
namespace {

using enum TOptionsFileFormat;

class OptionsFileSerializer : public testing::Test {
protected:
    IDocumentOptions& defaults = Tests::ResetDefaultDocumentOptions();
    const VObj::CPtr<IDocumentOptions> options = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    const VObj::CPtr<IDocumentOptions> loaded = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    const Tests::CTestFolder folder;

    COptionsFileSerializer Files(TOptionsFileFormat format) const {
        return COptionsFileSerializer(format, folder.Path());
    }
    /// A value that tells one state of the options from another.
    static int32_t Quality(const IDocumentOptions& some) {
        return some.GetTextDocumentOptions()->GetAlternativesQuality();
    }
    std::vector<std::string> FileNames() const {
        std::vector<std::string> names;
        for (const auto& entry : VObj::FileSystem::List(folder.Path())) {
            names.push_back(VObj::ToUtf8(entry.name));
        }
        return names;
    }
};

TEST_F(OptionsFileSerializer, KeepsOneFileOfANameInAnyFormat) {
    EXPECT_FALSE(Files(Json).LoadByName(*loaded, u"options"));
    for (const TOptionsFileFormat format : {Binary, Xml, Json}) {
        options->GetTextDocumentOptions()->SetAlternativesQuality(70 + static_cast<int32_t>(format));
        Files(format).SaveByName(*options, u"options");
        EXPECT_EQ(FileNames().size(), 1u);
        EXPECT_TRUE(Files(Xml).LoadByName(*loaded, u"options"));
        EXPECT_EQ(Quality(*loaded), Quality(*options));
    }
    Files(Binary).Save(*options, folder / u"options.bin");
    EXPECT_EQ(Files(Json).FindFile(u"options")->format, Json);
    EXPECT_EQ(Files(Xml).FindFile(u"options")->format, Binary);
}

TEST_F(OptionsFileSerializer, GivesDefaultsToWhatATextDoesNotSay) {
    const auto path = folder / u"options.json";
    Tests::WriteText(path, R"({"recognizerThreadsCount": 3})");
    loaded->GetTextDocumentOptions()->SetAlternativesQuality(70);
    Files(Json).Load(*loaded, path, {TDocumentOptionsPart::ExportOptions});
    EXPECT_EQ(Quality(*loaded), 70);
    Files(Json).Load(*loaded, path);
    EXPECT_EQ(Quality(*loaded), 50);
    EXPECT_EQ(loaded->GetRecognizerThreadsCount(), 3);
}

TEST_F(OptionsFileSerializer, ChangesNothingWhenAFileIsDamaged) {
    const auto path = folder / u"options";
    const auto expectRefused = [&](TOptionsFileFormat format, const std::string& content) {
        Tests::WriteText(path, content);
        EXPECT_THROW(Files(format).Load(*loaded, path), VObj::CException);
        EXPECT_EQ(loaded->GetRecognizerThreadsCount(), 4);
    };
    options->SetRecognizerThreadsCount(3);
    loaded->SetRecognizerThreadsCount(4);
    Files(Binary).Save(*options, path);
    expectRefused(Binary, Tests::ReadText(path).substr(0, 5000));
    expectRefused(Json, R"({"recognizerThreadsCount": 3, "textDocumentOptions": {"alternativesQuality": "high"}})");
    expectRefused(Json, "\xFF");
    expectRefused(Xml, "<options><recognizerThreadsCount>3</recognizerThreadsCount>");
}

TEST_F(OptionsFileSerializer, LosesNothingWhenTheFilesOfTheOptionsCannotBeReplaced) {
    const auto path = folder / u"options.json";
    const auto words = folder / u"words";
    Tests::WriteText(words, "word");
    Files(Json).Save(*options, path);
    loaded->SetRecognizerThreadsCount(3);
    loaded->GetUserPatterns()->Add(u"trained");
    loaded->GetUserDictionaries()->ImportDictionary(u"words", words);
    const VObj::CBytes before = VObj::StoredBytes(*loaded);
    {
        const VObj::CFile inUse(loaded->GetUserDictionaries()->GetDictionaryPath(u"words"), VObj::EOpen::Read);
        const Tests::CWarnings warnings;
        EXPECT_THROW(Files(Json).Load(*loaded, path), VObj::CFileException);
    }
    EXPECT_EQ(VObj::StoredBytes(*loaded), before);
    Tests::ForEveryPassingFault(
        [&] { VObj::LoadStoredBytes(*loaded, before, u"before"); }, [&] { Files(Json).Load(*loaded, path); },
        [&](bool succeeded) {
            EXPECT_EQ(VObj::StoredBytes(*loaded), succeeded ? VObj::StoredBytes(*options) : before);
        });
}

TEST_F(OptionsFileSerializer, SavesWholeOrNotAtAll) {
    const auto files = Files(Xml);
    Tests::ForEveryFailure(
        [&] {
            options->GetTextDocumentOptions()->SetAlternativesQuality(70);
            Files(Binary).SaveByName(*options, u"options");
            options->GetTextDocumentOptions()->SetAlternativesQuality(80);
        },
        [&] { files.SaveByName(*options, u"options"); },
        [&](bool succeeded) {
            ASSERT_TRUE(files.LoadByName(*loaded, u"options"));
            EXPECT_TRUE(Quality(*loaded) == 80 || (Quality(*loaded) == 70 && !succeeded));
        });
}

TEST_F(OptionsFileSerializer, LetsOnlyTheOwnerReadPasswords) {
    const auto path = folder / u"options.xml";
    const auto rightsOfOthers = [&] {
        return std::filesystem::status(VObj::ToUtf8(path)).permissions() & std::filesystem::perms(077);
    };
    Files(Xml).Save(*options, path);
    EXPECT_NE(rightsOfOthers(), std::filesystem::perms::none);
    options->GetExportOptions()->GetPdfOptions()->GetSecuritySettings()->SetOwnerPassword(u"secret");
    Files(Xml).Save(*options, path, {TDocumentOptionsPart::OcrOptions});
    EXPECT_NE(rightsOfOthers(), std::filesystem::perms::none);
    Files(Xml).Save(*options, path);
    EXPECT_EQ(rightsOfOthers(), std::filesystem::perms::none);
}

}  // namespace
}  // namespace Kavari
