#pragma once

#include "ServiceCalls.h"

#include <Fonts/IFontServices.h>

namespace Fonts {

/// Knows where its fonts lie; nothing in this engine draws with them yet.
class CFontFactory final : public IFontFactory {
public:
    CFontFactory(VObj::CUnicodeStringView fontsFolder, VObj::CPtr<IFontFactory> otherFonts)
        : folder(fontsFolder), base(std::move(otherFonts)) {}

    void CloseFonts() override {
        Kavari::NoteServiceCall(u"FontFactory.CloseFonts");
        base = nullptr;
    }

private:
    VObj::CUnicodeString folder;
    VObj::CPtr<IFontFactory> base;
};

class CFontServices final : public IFontServices {
public:
    VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder) override {
        Kavari::NoteServiceCall(u"FontServices.CreateFactory");
        return VObj::Make<CFontFactory>(folder, nullptr);
    }
};

class CCachedFontServices final : public ICachedFontServices {
public:
    VObj::CUnicodeString GetCacheFolder() const override { return cacheFolder; }
    void SetCacheFolder(VObj::CUnicodeStringView folder) override {
        Kavari::NoteServiceCall(u"CacheFontServices.SetCacheFolder");
        cacheFolder = folder;
    }
    void ReleaseCache() override { Kavari::NoteServiceCall(u"CacheFontServices.ReleaseCache"); }
    VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder, VObj::CPtr<IFontFactory> base) override {
        Kavari::NoteServiceCall(base ? u"CacheFontServices.CreateFactory over another"
                                     : u"CacheFontServices.CreateFactory");
        return VObj::Make<CFontFactory>(folder, std::move(base));
    }

private:
    VObj::CUnicodeString cacheFolder;
};

}  // namespace Fonts
