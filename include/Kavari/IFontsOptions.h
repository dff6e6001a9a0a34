#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class IDocumentPage;

/// Which fonts of one source may be used. A filter counts only while it is enabled.
class IFontsOptionsFilter : public IOptionsBase<TFontsOptionsFilter> {
public:
    KAVARI_OPTION(VObj::CEnumSet<TPredefinedFontFilter>, PredefinedFilter);
    KAVARI_OPTION(VObj::CArray<VObj::CUnicodeString>, CustomFonts);

    /// The names that the predefined filters stand for, each once. `Pdf` stands for the given names, and
    /// `AutoByLanguage` looks at the languages of the pages, whose locks the caller holds.
    virtual VObj::CArray<VObj::CUnicodeString> CollectFontNames(
        const VObj::CArray<VObj::CUnicodeString>& pdfFontNames,
        const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages) const = 0;
};

/// Where the fonts for synthesis and export come from: the system, a folder of the user's, and a
/// second one whose fonts are only read from the font cache.
class IFontsOptions : public IOptionsBase<TFontsOptions> {
public:
    virtual IFontsOptionsFilter* GetSystemFilter() const = 0;
    KAVARI_OPTION(VObj::CUnicodeString, UserFolderPath);
    virtual IFontsOptionsFilter* GetUserFolderFilter() const = 0;
    KAVARI_OPTION(VObj::CUnicodeString, UserCacheOnlyFolderPath);
    virtual IFontsOptionsFilter* GetUserCacheOnlyFolderFilter() const = 0;
};

}  // namespace Kavari
