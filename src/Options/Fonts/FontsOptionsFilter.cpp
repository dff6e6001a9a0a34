/*
 * Turns a font filter's settings into one list of font names without repeats, and supplies the
 * filter's defaults. CollectFontNames goes through the chosen predefined filters and feeds a
 * collector with names from the PDF, the custom list, the predefined lists or the languages of the
 * pages. Defaults come from the matching filter of the default document options, while the
 * built-in values are made here from the default font names.
 */
#include "Options/Fonts/FontsOptionsFilter.h"

#include "Library/DefaultOptions.h"
#include "Options/PageForOptions.h"

#include <unordered_set>

namespace Kavari {

namespace {

using EFilter = TPredefinedFontFilter;

/// The languages whose letters the European fonts lack.
constexpr VObj::CEnumName<EFilter> languageFilters[] = {
    {EFilter::Chinese, u"ChinesePRC"},
    {EFilter::Chinese, u"ChineseTaiwan"},
    {EFilter::Japanese, u"Japanese"},
    {EFilter::Korean, u"Korean"},
    {EFilter::Thai, u"Thai"},
    {EFilter::Armenian, u"ArmenianEastern"},
    {EFilter::Armenian, u"ArmenianGrabar"},
    {EFilter::Armenian, u"ArmenianWestern"},
    {EFilter::Arabic, u"Arabic"},
    {EFilter::Hebrew, u"Hebrew"},
};

/// Names in the order in which they are added, each once. The added lists must outlive it.
class CFontNames {
public:
    // The set holds views of the caller's strings, not of the copies in `names`, because a growing
    // array may move its strings and leave such views dangling.
    void Add(const auto& list) {
        for (const VObj::CUnicodeStringView name : list) {
            if (known.insert(name).second) {
                names.emplace_back(name);
            }
        }
    }
    // The caller must hold the page's lock. A language without an entry in the table adds nothing,
    // and two pages in Japanese add the Japanese fonts once.
    void AddForPage(const IDocumentPage& page) {
        VObj::Verify(page.IsLockHeld());
        for (const VObj::CUnicodeString& language : ForOptions(page).GetOcrLanguageNames()) {
            const auto* const found = std::ranges::find(languageFilters, language, &VObj::CEnumName<EFilter>::name);
            if (found != std::end(languageFilters)) {
                Add(GetPredefinedFontNames(found->value));
            }
        }
    }
    VObj::CArray<VObj::CUnicodeString> Take() && { return std::move(names); }

private:
    VObj::CArray<VObj::CUnicodeString> names;
    std::unordered_set<VObj::CUnicodeStringView> known;
};

}  // namespace

const COptionTable& CFontsOptionsFilter::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(PredefinedFilter, predefinedFilter).Item(u"filter"),
        KAVARI_FIELD(CustomFonts, customFonts),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IFontsOptionsFilter* CFontsOptionsFilter::Defaults() const {
    const IFontsOptions* const defaults = DefaultDocumentOptions().GetFontsOptions();
    VObj::Verify(defaults != nullptr);
    switch (source) {
        case EFontSource::System:
            return defaults->GetSystemFilter();
        case EFontSource::UserFolder:
            return defaults->GetUserFolderFilter();
        case EFontSource::UserCacheOnlyFolder:
            return defaults->GetUserCacheOnlyFolderFilter();
    }
    VObj::GenerateInternalError();
}

CFontsOptionsFilterValues CFontsOptionsFilter::BuiltIn() const {
    const auto names = GetDefaultFontNames();
    // Only the custom fonts are filled in; the attributes and the predefined filter keep the
    // initial values of the struct.
    CValues builtIn;
    builtIn.customFonts.assign(names.begin(), names.end());
    return builtIn;
}

VObj::CArray<VObj::CUnicodeString> CFontsOptionsFilter::CollectFontNames(
    const VObj::CArray<VObj::CUnicodeString>& pdfFontNames,
    const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages) const {
    CFontNames names;
    // The order of the result follows the set's own order of filters. With the PDF fonts A, B and
    // the custom fonts B, C, choosing both filters gives A, B and C once each.
    values.predefinedFilter.ForEach([&](EFilter filter) {
        switch (filter) {
            case EFilter::Pdf:
                names.Add(pdfFontNames);
                break;
            case EFilter::CustomFonts:
                names.Add(values.customFonts);
                break;
            case EFilter::AutoByLanguage:
                // European fonts are added even without pages; the pages then only add fonts for
                // letters that these lack.
                names.Add(GetPredefinedFontNames(EFilter::European));
                for (const auto& page : pages) {
                    names.AddForPage(*page);
                }
                break;
            default:
                names.Add(GetPredefinedFontNames(filter));
        }
    });
    return std::move(names).Take();
}

}  // namespace Kavari
