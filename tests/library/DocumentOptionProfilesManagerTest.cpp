/*
 * Checks a manager that reads option profiles from a JSON file and applies them to document
 * options. A profile names its parent and holds only its differences, and applying one starts from
 * the defaults and works through the chain of parents down to the profile itself. The helpers
 * write such files into a test folder, and the tests cover the order of application, the limits of
 * the chain, damaged profiles, user data that must survive, and files that hold no usable
 * profiles.
 */
#include "Library/DocumentOptionProfilesManager.h"

#include "Foundation/Messages.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Kavari/IDocumentMetadata.h>
#include <Kavari/ITextDocumentOptions.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/IUserPatterns.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using testing::ElementsAre;

class DocumentOptionProfilesManager : public testing::Test {
protected:
    // The defaults are reset before the options below are created, so changes made by other tests
    // do not reach them.
    IDocumentOptions& defaults = Tests::ResetDefaultDocumentOptions();
    const VObj::CPtr<IDocumentOptions> options = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    const Tests::CTestFolder folder;

    // The difference is itself JSON inside a JSON string, so callers must pass its quotes already
    // escaped.
    static std::string Profile(const std::string& name, const std::string& parent, const std::string& difference = "{}",
                               bool isHidden = false) {
        return R"({"profileName": ")" + name + R"(", "parentProfileName": ")" + parent + R"(", "optionsDiff": ")" +
               difference + R"(", "isHidden": )" + (isHidden ? "true}" : "false}");
    }
    // The file is written anew under the same name, and the manager is created after that.
    VObj::CPtr<CDocumentOptionProfilesManager> Read(const std::string& text) const {
        Tests::WriteText(folder / u"profiles", text);
        return VObj::Make<CDocumentOptionProfilesManager>(folder / u"profiles");
    }
    VObj::CPtr<CDocumentOptionProfilesManager> ReadProfiles(const std::string& profiles) const {
        return Read(R"({"profiles": [)" + profiles + "]}");
    }
};

TEST_F(DocumentOptionProfilesManager, AppliesAProfileOnTopOfThoseItBuildsOn) {
    // The child stands before its parent, so the order in the file must not matter. The second
    // profile named child has an unknown parent and would fail if it were used, but the first one
    // counts.
    const auto manager = ReadProfiles(
        Profile("child", "Base", R"({\"recognizerThreadsCount\": 3})") + "," +
        Profile("Base", "Default",
                R"({\"recognizerThreadsCount\": 2, \"textDocumentOptions\": {\"alternativesQuality\": 7}})", true) +
        "," + Profile("Zoo", "Default") + "," + Profile("child", "nobody"));
    // The hidden Base is missing, the repeated name appears once, and upper case sorts before
    // lower case.
    EXPECT_THAT(manager->GetProfileNames(), ElementsAre(u"Zoo", u"child"));
    options->SetAttributes({TDocumentOptions::UseMultithreadRecognizer});
    manager->ApplyProfile(u"child", *options);
    // The attribute set by hand is gone, because applying starts from the defaults.
    EXPECT_TRUE(options->GetAttributes().IsEmpty());
    // The child overrides the 2 of its parent with 3, while the 7 comes from the parent alone.
    EXPECT_EQ(options->GetRecognizerThreadsCount(), 3);
    EXPECT_EQ(options->GetTextDocumentOptions()->GetAlternativesQuality(), 7);
    // Being hidden affects only the list of names. The 3 of the earlier profile does not linger.
    manager->ApplyProfile(u"Base", *options);
    EXPECT_EQ(options->GetRecognizerThreadsCount(), 2);
}

TEST_F(DocumentOptionProfilesManager, FollowsTenProfilesInARow) {
    std::string profiles = Profile("1", "Default") + "," + Profile("ring", "ring") + "," + Profile("lost", "default");
    for (int i = 2; i <= 11; ++i) {
        // Each profile builds on the one numbered before it, so applying "10" passes through ten
        // profiles and "11" through eleven, one more than allowed.
        profiles += "," + Profile(std::to_string(i), std::to_string(i - 1));
    }
    const auto manager = ReadProfiles(profiles);
    manager->ApplyProfile(u"10", *options);
    EXPECT_RAISES(manager->ApplyProfile(u"11", *options), ERR_KV_TOO_DEEP_PROFILES_HIERARCHY);
    // A profile that is its own parent never reaches the defaults and ends at the same limit.
    EXPECT_RAISES(manager->ApplyProfile(u"ring", *options), ERR_KV_TOO_DEEP_PROFILES_HIERARCHY);
    // Names are compared with regard to case: "default" is neither the built-in start nor a
    // profile in the file.
    EXPECT_RAISES(manager->ApplyProfile(u"lost", *options), ERR_KV_INVALID_PROFILES_HIERARCHY);
    options->SetRecognizerThreadsCount(3);
    EXPECT_RAISES(manager->ApplyProfile(u"12", *options), ERR_KV_INVALID_PROFILE_NAME);
    // The 3 set before has gave way to the default -1, so the options are reset even when the name
    // is unknown.
    EXPECT_EQ(options->GetRecognizerThreadsCount(), -1);
}

TEST_F(DocumentOptionProfilesManager, LeavesTheDefaultsWhereAProfileIsDamaged) {
    // One difference is cut off in the middle, the other is complete JSON with a text that the
    // option cannot take. Both build on an intact parent.
    const auto manager = ReadProfiles(Profile("Base", "Default", R"({\"recognizerThreadsCount\": 2})") + "," +
                                      Profile("cut", "Base", "{") + "," +
                                      Profile("wrong", "Base", R"({\"ocrOptions\": {\"speedQualityMode\": \"x\"}})"));
    for (const char16_t* const name : {u"cut", u"wrong"}) {
        EXPECT_RAISES(manager->ApplyProfile(name, *options), VObj::ERR_BAD_ARCHIVE);
        // Not the 2 of the parent: a failure further down the chain undoes what was already
        // applied.
        EXPECT_EQ(options->GetRecognizerThreadsCount(), -1);
    }
}

TEST_F(DocumentOptionProfilesManager, LeavesWhatUsersHaveMade) {
    const auto manager =
        ReadProfiles(Profile("Base", "Default", R"({\"documentMetadata\": {\"subject\": \"Drafts\"}})"));
    // Four things that belong to the user, of which the profile touches only the metadata, and
    // there another field than the title.
    options->GetDocumentMetadata()->SetTitle(u"A title");
    options->GetUserPatterns()->Add(u"trained");
    Tests::WriteText(folder / u"words", "word");
    options->GetUserDictionaries()->ImportDictionary(u"words", folder / u"words");
    // Differs from the profile only in case and is refused. The user data checked below has to
    // survive this failure too.
    EXPECT_RAISES(manager->ApplyProfile(u"base", *options), ERR_KV_INVALID_PROFILE_NAME);
    manager->ApplyProfile(u"Base", *options);
    EXPECT_EQ(options->GetDocumentMetadata()->GetTitle(), u"A title");
    // The subject from the profile joins the title set by hand, so the metadata is merged and not
    // replaced.
    EXPECT_EQ(options->GetDocumentMetadata()->GetSubject(), u"Drafts");
    EXPECT_EQ(options->GetUserPatterns()->GetCount(), 1);
    EXPECT_TRUE(options->GetUserDictionaries()->HasDictionaries());
}

TEST_F(DocumentOptionProfilesManager, RefusesFilesWithoutProfiles) {
    EXPECT_RAISES(VObj::Make<CDocumentOptionProfilesManager>(folder / u"missing"),
                  ERR_KV_INVALID_OPTION_PROFILES_FILE_PATH);
    // An empty list, a missing list and a profile with nothing but a name are told apart from a
    // missing file, and the empty list has an error of its own.
    EXPECT_RAISES(ReadProfiles("")->GetProfileNames(), ERR_KV_NO_PROFILES);
    EXPECT_RAISES(Read("{}")->GetProfileNames(), ERR_KV_INVALID_PROFILES_ELEMENT);
    EXPECT_RAISES(ReadProfiles(R"({"profileName": "a"})")->GetProfileNames(), ERR_KV_INVALID_PROFILES_ELEMENT);
}

}  // namespace
}  // namespace Kavari
