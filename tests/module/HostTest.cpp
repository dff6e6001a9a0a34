#include "support/Expect.h"
#include "support/Output.h"

namespace {

using Tests::OutputOf;

TEST(ExampleHost, KeepsTextsBetweenRuns) {
    OutputOf("kavari-host greeting=hello other=");
    EXPECT_EQ(OutputOf("kavari-host"), "greeting=hello\n");
    OutputOf("kavari-host greeting=");
    EXPECT_THAT(OutputOf("kavari-host"), testing::StartsWith("Nothing is kept"));
}

}  // namespace
