/*
 * Checks how the locale variables of the environment decide the language of the interface, given
 * as a numeric language id. The tests set variables for a limited scope and read the id afresh
 * each time.
 */
#include "support/Expect.h"
#include "support/UserFolders.h"

#include <VObj/Base/InterfaceLanguage.h>

namespace VObj {
namespace {

uint16_t CurrentLanguageId() {
    return GetSystemLanguageIdFromInterfaceCode(GetCurrentLanguageCode());
}

TEST(InterfaceLanguage, IsThatOfTheSystemsMessages) {
    // The encoding after the dot has no influence, but @latin selects another Serbian. es_MX falls
    // back to the id of es_ES, and C, POSIX or an unknown language give 0.
    const struct {
        const char16_t* locale;
        uint16_t id;
    } cases[] = {
        {u"es_ES.UTF-8", 0x0C0A}, {u"es_MX", 0x0C0A},      {u"pt_PT", 0x0816},
        {u"pt_BR.UTF-8", 0x0416}, {u"de_AT@euro", 0x0407}, {u"sr_RS.UTF-8@latin", 0x081A},
        {u"sr_RS", 0x0C1A},       {u"zh_TW", 0x0404},      {u"en", 0x0409},
        {u"C.UTF-8", 0},          {u"POSIX", 0},           {u"xx_YY", 0},
    };
    for (const auto& [locale, id] : cases) {
        const Tests::CVariable all("LC_ALL", locale);
        EXPECT_EQ(CurrentLanguageId(), id) << ToUtf8(locale);
    }
    EXPECT_EQ(GetSystemLanguageIdFromInterfaceCode(-1), 0);
    EXPECT_EQ(GetSystemLanguageIdFromInterfaceCode(INT32_MAX), 0);
}

TEST(InterfaceLanguage, IsTakenFromTheFirstVariableThatIsSet) {
    // An empty variable counts as not set. LC_MESSAGES therefore decides before LANG, and LANG
    // once that is empty too.
    const Tests::CVariable all("LC_ALL", u"");
    const Tests::CVariable language("LANG", u"fr_FR.UTF-8");
    {
        const Tests::CVariable messages("LC_MESSAGES", u"it_IT.UTF-8");
        EXPECT_EQ(CurrentLanguageId(), 0x0410);
    }
    const Tests::CVariable messages("LC_MESSAGES", u"");
    EXPECT_EQ(CurrentLanguageId(), 0x040C);
}

}  // namespace
}  // namespace VObj
