#pragma once

#include "ServiceCalls.h"

#include <Fonts/IFontServices.h>

namespace Fonts {

/// Knows where its fonts lie; nothing in this engine draws with them yet.
class CFontFactory final : public IFontFactory {
public:
    CFontFactory(VObj::CUnicodeStringView fontsFolder, VObj::CPtr<IFontFactory> otherFonts)
        : folder(fontsFolder), base(std::move(otherFonts)) {}

    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override { return std::nullopt; }
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView, CFontStyle) override { return nullptr; }
    VObj::CPtr<IFont> FindFontFor(char32_t, CFontStyle) override { return nullptr; }
    void CloseFonts() override {
        Kavari::NoteServiceCall(u"FontFactory.CloseFonts");
        base = nullptr;
    }

private:
    VObj::CUnicodeString folder;
    VObj::CPtr<IFontFactory> base;
};

class CFilteredFontFactory final : public IFilteredFontFactory {
public:
    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override { return fontNames; }
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView, CFontStyle) override { return nullptr; }
    VObj::CPtr<IFont> FindFontFor(char32_t, CFontStyle) override { return nullptr; }
    void CloseFonts() override { source = nullptr; }
    void SetSource(VObj::CPtr<IFontFactory> factory) override { source = std::move(factory); }
    VObj::CUnicodeString GetComparedName(VObj::CUnicodeStringView name) const override {
        return VObj::CUnicodeString(name);
    }
    void SetFontNames(VObj::CArray<VObj::CUnicodeString> names) override { fontNames = std::move(names); }

private:
    VObj::CPtr<IFontFactory> source;
    VObj::CArray<VObj::CUnicodeString> fontNames;
};

class CCompositeFontFactory final : public ICompositFontFactory {
public:
    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override {
        VObj::CArray<VObj::CUnicodeString> names;
        for (const auto& factory : factories) {
            const auto families = factory->GetFamilies();
            if (!families) {
                return std::nullopt;
            }
            names.insert(names.end(), families->begin(), families->end());
        }
        return names;
    }
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView, CFontStyle) override { return nullptr; }
    VObj::CPtr<IFont> FindFontFor(char32_t, CFontStyle) override { return nullptr; }
    void CloseFonts() override { factories.clear(); }
    void AddFactory(VObj::CPtr<IFontFactory> factory) override { factories.push_back(std::move(factory)); }

private:
    VObj::CArray<VObj::CPtr<IFontFactory>> factories;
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
    VObj::CPtr<IFontFactory> GetFactory(EBuiltInFonts) override { return VObj::Make<CFontFactory>(u"", nullptr); }
    VObj::CPtr<IFontFactory> CreateCacheOnlyFactory(VObj::CUnicodeStringView folder) override {
        return VObj::Make<CFontFactory>(folder, nullptr);
    }

private:
    VObj::CUnicodeString cacheFolder;
};

}  // namespace Fonts
