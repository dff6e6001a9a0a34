#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/OtherProcess.h"
#include "support/UserFolders.h"

#include <VObj/Setups/Setup.h>

namespace {

constinit const VObj::CSetupBase font{u"Test\\Fonts", u"Name"};
constinit const VObj::CSetupBase fontNameSuffix{u"Test\\Fonts", u"NameSuffix"};
constinit const VObj::CSetup<int32_t> size{u"Test\\Fonts", u"Size", -1};
constinit const VObj::CSetup<bool> isBold{u"Test\\Fonts", u"Bold", true};

class Setup : public testing::Test {
protected:
    const Tests::CUserFolders folders;
};

TEST_F(Setup, KeepsTextsAndValues) {
    EXPECT_EQ(font.GetString(), std::nullopt);
    EXPECT_EQ(size.Get(), -1);
    EXPECT_TRUE(isBold.Get());

    for (const VObj::CUnicodeString text : {u"", u"Aria=l", u"a\r\nb\\n\\\n", u"\u00E9\U0001F600", u"\xD800"}) {
        fontNameSuffix.SetString(u"other");
        font.SetString(text);
        EXPECT_EQ(font.GetString(), text);
        EXPECT_EQ(fontNameSuffix.GetString(), u"other");
    }
    size.Set(12);
    isBold.Set(false);
    EXPECT_EQ(size.Get(), 12);
    EXPECT_FALSE(isBold.Get());
}

TEST_F(Setup, IsEditedByHand) {
    size.Set(12);
    Tests::WriteText(VObj::GetSetupFileName(),
                     "# ours\r\nTest\\Fonts\\Size=14\r\nTest\\Fonts\\Bold=perhaps\nTest\\Fonts\\Name=C:\\fonts");
    EXPECT_EQ(size.Get(), 14);
    EXPECT_TRUE(isBold.Get());
    EXPECT_EQ(font.GetString(), u"C:\\fonts");

    isBold.Set(false);
    fontNameSuffix.SetString(u"x");
    EXPECT_EQ(Tests::ReadText(VObj::GetSetupFileName()),
              "# ours\r\nTest\\Fonts\\Size=14\r\nTest\\Fonts\\Bold=false\nTest\\Fonts\\Name=C:\\fonts\n"
              "Test\\Fonts\\NameSuffix=x\n");
}

TEST_F(Setup, LosesNoChangeOfAnotherProcess) {
    constexpr int32_t count = 50;
    const auto countUp = [](const VObj::CSetup<int32_t>& setup) {
        for (int32_t i = 1; i <= count; ++i) {
            setup.Set(i);
        }
        return true;
    };
    const VObj::CSetup<int32_t> other{u"Test\\Other", u"Size", -1};
    Tests::COtherProcess process([&] { return countUp(other); });
    countUp(size);
    EXPECT_TRUE(process.Wait());
    EXPECT_EQ(size.Get(), count);
    EXPECT_EQ(other.Get(), count);
}

TEST_F(Setup, SurvivesEveryFailureToWrite) {
    Tests::ForEveryFailure(
        [] {
            size.Set(1);
            font.SetString(u"kept");
        },
        [] { size.Set(2); },
        [](bool hasSucceeded) {
            EXPECT_TRUE(size.Get() == 2 || (!hasSucceeded && size.Get() == 1)) << size.Get();
            EXPECT_EQ(font.GetString(), u"kept");
        });
}

}  // namespace
