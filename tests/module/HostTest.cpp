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
}

}  // namespace
