#include "support/Expect.h"
#include "support/Output.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using Tests::OutputOf;

TEST(ExampleHost, KeepsTextsBetweenRuns) {
    OutputOf("kavari-host greeting=hello other=");
    EXPECT_THAT(OutputOf("kavari-host"), EndsWith("\ngreeting=hello\n"));
    OutputOf("kavari-host greeting=");
    EXPECT_THAT(OutputOf("kavari-host"), HasSubstr("\nNothing is kept"));
}

TEST(ExampleHost, ChangesTheEngineOptions) {
    const auto output = OutputOf(
        "kavari-host Kavari.Library.UserName=Anna 'Kavari.Library.Attributes[BarcodesProhibited]=true' "
        "Kavari.Library.Colour=red");
    EXPECT_THAT(output, HasSubstr("no such option or value: Kavari.Library.Colour=red\n"));
    EXPECT_THAT(output,
                HasSubstr("\nKavari.Library.Attributes[BarcodesProhibited]=true\nKavari.Library.UserName=Anna\n"));
}

}  // namespace
