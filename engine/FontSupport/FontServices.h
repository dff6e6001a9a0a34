#pragma once

#include "FontSupport/IFontReading.h"

#include <VObj/Base/Values.h>

#include <mutex>

/// The factories know where their fonts lie, no more: the library makes some at its start. The module that reads fonts
/// is opened when they are first asked for one.
namespace Fonts {

/// The fonts of a folder, which is opened when it is first needed. Factories share it.
class CLateFontFolder final : public VObj::IObject {
public:
    CLateFontFolder(VObj::CUnicodeStringView folderPath, VObj::CUnicodeStringView cachePath)
        : path(folderPath), cacheFolder(cachePath) {}

    bool IsOfSystem() const noexcept { return path.empty(); }
    VObj::CPtr<IFontFolder> Open();
    /// Fonts that were given out stay usable, and so does this object.
    void Close();

private:
    const VObj::CUnicodeString path;
    const VObj::CUnicodeString cacheFolder;
    std::mutex guard;
    VObj::CPtr<IFontFolder> opened;
};

/// A folder's fonts and, for those it lacks, the ones of another factory.
class CFontFactory final : public IFontFactory {
public:
    CFontFactory(VObj::CPtr<CLateFontFolder> fontFolder, VObj::CPtr<IFontFactory> otherFonts)
        : folder(std::move(fontFolder)), base(std::move(otherFonts)) {}

    /// Whoever may use the system's fonts may use any: they are known by their names elsewhere.
    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override;
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, CFontStyle style) override;
    VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) override;
    void CloseFonts() override;

private:
    VObj::CPtr<CLateFontFolder> folder;
    VObj::CPtr<IFontFactory> base;
};

/// The fonts that every PDF reader has, by those that stand in for them. Nothing stands in for the two without letters.
class CPdfStandardFonts final : public IFontFactory {
public:
    explicit CPdfStandardFonts(VObj::CPtr<CLateFontFolder> systemFonts) : folder(std::move(systemFonts)) {}

    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override;
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, CFontStyle style) override;
    VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) override;
    void CloseFonts() override { folder = nullptr; }

private:
    VObj::CPtr<CLateFontFolder> folder;
};

/// When none of its names can be had, it gives its source's fonts: better another font than none.
class CFilteredFontFactory final : public IFilteredFontFactory {
public:
    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override;
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, CFontStyle style) override;
    VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) override;
    void CloseFonts() override;
    void SetSource(VObj::CPtr<IFontFactory> factory) override;
    VObj::CUnicodeString GetComparedName(VObj::CUnicodeStringView name) const override;
    /// Without any names, all fonts are let through.
    void SetFontNames(VObj::CArray<VObj::CUnicodeString> names) override;

private:
    using CFonts = VObj::CArray<VObj::CPtr<IFont>>;

    std::mutex guard;
    VObj::CPtr<IFontFactory> source;
    VObj::CArray<VObj::CUnicodeString> fontNames;
    VObj::CMap<CFontStyle, CFonts> allowedFonts;

    /// Those of its names that can be had.
    const CFonts& GetAllowed(CFontStyle style);
};

class CCompositeFontFactory final : public ICompositFontFactory {
public:
    std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override;
    /// A font that has the name itself, wherever it comes from, goes before one that stands in for it.
    VObj::CPtr<IFont> FindFont(VObj::CUnicodeStringView name, CFontStyle style) override;
    VObj::CPtr<IFont> FindFontFor(char32_t character, CFontStyle style) override;
    void CloseFonts() override { factories.clear(); }
    void AddFactory(VObj::CPtr<IFontFactory> factory) override { factories.push_back(std::move(factory)); }

private:
    VObj::CArray<VObj::CPtr<IFontFactory>> factories;
};

class CFontServices final : public IFontServices {
public:
    VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder) override;
};

class CCachedFontServices final : public ICachedFontServices {
public:
    VObj::CUnicodeString GetCacheFolder() const override;
    void SetCacheFolder(VObj::CUnicodeStringView folder) override;
    void ReleaseCache() override;
    VObj::CPtr<IFontFactory> CreateFactory(VObj::CUnicodeStringView folder, VObj::CPtr<IFontFactory> base) override;
    VObj::CPtr<IFontFactory> GetFactory(EBuiltInFonts fonts) override;
    /// Its fonts must be written into files, so the folder itself is read after all.
    VObj::CPtr<IFontFactory> CreateCacheOnlyFactory(VObj::CUnicodeStringView folder) override;

    /// The fonts below a folder; without one, those of the system.
    VObj::CPtr<CLateFontFolder> GetFolder(VObj::CUnicodeStringView path);

private:
    mutable std::mutex guard;
    VObj::CUnicodeString cacheFolder;
    VObj::CMap<VObj::CUnicodeString, VObj::CPtr<CLateFontFolder>> folders;
};

}  // namespace Fonts
