/*
 * Checks which font names a filter collects and from where the filters take their defaults. The
 * fixture resets the shared default document options, then works on the system filter of a
 * separate options object. Collect replaces the predefined filters and then gathers names, while
 * custom fonts set before it stay in force.
 */
#include "Options/Fonts/FontsOptions.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/FakePage.h"

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Names = VObj::CArray<VObj::CUnicodeString>;

class FontsOptions : public testing::Test {
protected:
    // Must stay above options, so that the reset is done before the object under test is made.
    IFontsOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetFontsOptions();
    VObj::CPtr<CFontsOptions> options = VObj::Make<CFontsOptions>();
    IFontsOptionsFilter& filter = *options->GetSystemFilter();

    Names Collect(VObj::CEnumSet<TPredefinedFontFilter> filters, const Names& pdfFontNames = {},
                  const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages = {}) const {
        filter.SetPredefinedFilter(filters);
        return filter.CollectFontNames(pdfFontNames, pages);
    }
};

TEST_F(FontsOptions, CollectEachNameOnceInTheOrderOfTheFilters) {
    using enum TPredefinedFontFilter;
    EXPECT_THAT(Collect({}), IsEmpty());
    EXPECT_THAT(Collect({Default}), SizeIs(54));
    EXPECT_THAT(Collect({Pdf}, {u"Mine", u"mine", u"Mine"}), ElementsAre(u"Mine", u"mine"));
    filter.SetCustomFonts({u"Verdana", u"Arial", u"Verdana"});
    // The filters' own order counts, not that in the braces: three European fonts, then Mine from
    // the PDF, then the custom Verdana. Custom Arial is already listed and the second Verdana is a
    // repeat.
    EXPECT_THAT(Collect({CustomFonts, Pdf, European}, {u"Mine"}),
                ElementsAre(u"Arial", u"Courier New", u"Times New Roman", u"Mine", u"Verdana"));
    EXPECT_INTERNAL_ERROR(Collect({static_cast<TPredefinedFontFilter>(12)}));
}

TEST_F(FontsOptions, FindFontsForTheLanguagesOfPages) {
    const auto page = VObj::Make<Tests::CFakePage>();
    // Languages can be collected only under the page's lock; the last check drops it and expects
    // an error.
    page->isLockHeld = true;
    page->ocrLanguageNames = {u"English", u"Japanese", u"korean", u"ArmenianGrabar"};
    EXPECT_THAT(Collect({TPredefinedFontFilter::AutoByLanguage}, {}, {page}),
                ElementsAre(u"Arial", u"Courier New", u"Times New Roman", u"Arial Unicode MS", u"MS Mincho",
                            u"MS PMincho", u"Sylfaen"));
    page->isLockHeld = false;
    EXPECT_INTERNAL_ERROR(Collect({TPredefinedFontFilter::AutoByLanguage}, {}, {page}));
}

TEST_F(FontsOptions, TakeEachFilterFromItsOwnDefault) {
    const auto getters = {&IFontsOptions::GetSystemFilter, &IFontsOptions::GetUserFolderFilter,
                          &IFontsOptions::GetUserCacheOnlyFolderFilter};
    // The letters a, b and c keep the three defaults distinct, so a mixed-up filter shows.
    char16_t letter = u'a';
    for (const auto getter : getters) {
        (defaults.*getter)()->SetCustomFonts({VObj::CUnicodeString(1, letter++)});
    }
    options->ResetToDefaults();
    EXPECT_TRUE(options->IsDefault());
    for (const auto getter : getters) {
        EXPECT_EQ((*options.*getter)()->GetCustomFonts(), (defaults.*getter)()->GetCustomFonts());
    }
    filter.SetCustomFonts({u"b", u"a"});
    filter.SetCustomFonts({u"a", u"b"});
    EXPECT_THAT(filter.GetCustomFonts(), ElementsAre(u"a", u"b"));
}

}  // namespace
}  // namespace Kavari
