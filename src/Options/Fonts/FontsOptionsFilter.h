/*
 * Declares one font filter of the fonts options, with its values in a struct and a fixed source
 * that says which of the three filters it is. The values start from the struct's initializers; the
 * source serves to look up the defaults.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"
#include "Options/Fonts/DefaultFonts.h"

#include <Kavari/IFontsOptions.h>

namespace Kavari {

enum class EFontSource : uint8_t { System, UserFolder, UserCacheOnlyFolder };

struct CFontsOptionsFilterValues {
    VObj::CEnumSet<TFontsOptionsFilter> attributes{TFontsOptionsFilter::Enabled};
    VObj::CEnumSet<TPredefinedFontFilter> predefinedFilter{TPredefinedFontFilter::Default};
    VObj::CArray<VObj::CUnicodeString> customFonts;
};

/// A filter of the fonts options. A new one has no custom fonts; `Reset` gives it the default ones.
class CFontsOptionsFilter final : public TOptions<IFontsOptionsFilter, CFontsOptionsFilterValues> {
public:
    CFontsOptionsFilter(COptionsNotify* notifyParent, EFontSource fontSource)
        : TOptions(notifyParent), source(fontSource) {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(PredefinedFilter, predefinedFilter)
    KAVARI_OPTION_FIELD(CustomFonts, customFonts)

    VObj::CArray<VObj::CUnicodeString> CollectFontNames(
        const VObj::CArray<VObj::CUnicodeString>& pdfFontNames,
        const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages) const override;

private:
    // Set once at construction and kept apart from the values, so it isn't among the options in
    // the table.
    const EFontSource source;

    const COptionTable& Table() const override;
    const IFontsOptionsFilter* Defaults() const override;
    CValues BuiltIn() const override;
};

}  // namespace Kavari
