/*
 * Holds the options for where fonts are taken from: three plain values kept together in one
 * struct, and one filter object for each of three font sources. The filters are created with the
 * options object and get it as their parent to notify, so they live beside the values rather than
 * inside them.
 */
#pragma once

#include "Options/Fonts/FontsOptionsFilter.h"

namespace Kavari {

struct CFontsOptionsValues {
    VObj::CEnumSet<TFontsOptions> attributes{TFontsOptions::UseSystemFonts};
    VObj::CUnicodeString userFolderPath;
    VObj::CUnicodeString userCacheOnlyFolderPath;
};

/// "Kavari.FontsOptions"
class CFontsOptions final : public TOptions<IFontsOptions, CFontsOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    IFontsOptionsFilter* GetSystemFilter() const override { return systemFilter.Get(); }
    KAVARI_OPTION_FIELD(UserFolderPath, userFolderPath)
    IFontsOptionsFilter* GetUserFolderFilter() const override { return userFolderFilter.Get(); }
    KAVARI_OPTION_FIELD(UserCacheOnlyFolderPath, userCacheOnlyFolderPath)
    IFontsOptionsFilter* GetUserCacheOnlyFolderFilter() const override { return userCacheOnlyFolderFilter.Get(); }

private:
    // Each filter is told its source, by which it later finds its counterpart among the default
    // options; swapping two of them would give the wrong defaults.
    VObj::CPtr<CFontsOptionsFilter> systemFilter = VObj::Make<CFontsOptionsFilter>(this, EFontSource::System);
    VObj::CPtr<CFontsOptionsFilter> userFolderFilter = VObj::Make<CFontsOptionsFilter>(this, EFontSource::UserFolder);
    VObj::CPtr<CFontsOptionsFilter> userCacheOnlyFolderFilter =
        VObj::Make<CFontsOptionsFilter>(this, EFontSource::UserCacheOnlyFolder);

    const COptionTable& Table() const override;
    const IFontsOptions* Defaults() const override;
};

}  // namespace Kavari
