/*
 * Looks up fonts by name or by character through factories that can be chained: a folder's fonts
 * with another factory behind them, the PDF families, a filter by names, and a composite of
 * several. Opening is put off until a lookup needs it: CLateFontFolder::Open creates the reading
 * module and lets it open the folder. CCachedFontServices hands out one such object per path, so
 * factories made for the same path share what was opened. A missing result of GetFamilies means
 * that the families aren't limited to a list, while an empty list names none.
 */
#include "FontSupport/FontServices.h"

#include "FontSupport/FontNames.h"
#include "ServiceCalls.h"

#include <VObj/Modules/ModuleClasses.h>

#include <algorithm>

namespace Fonts {

namespace {

/// "Symbol" and "ZapfDingbats" are the other two.
constexpr VObj::CUnicodeStringView pdfFamilies[] = {u"Courier", u"Helvetica", u"Times"};

/// The first font that has its name itself, else the first one that stands in for it.
VObj::CPtr<IFont> FindBest(const VObj::CArray<VObj::CPtr<IFontFactory>>& factories, VObj::CUnicodeStringView name,
                           CFontStyle style) {
    VObj::CPtr<IFont> best;
    for (const auto& factory : factories) {
        VObj::CPtr<IFont> font = factory->FindFont(name, style);
        // A font that isn't an IFoundFont can't tell, so it counts as having the name itself.
        const auto found = VObj::As<IFoundFont>(font);
        if (font && !(found && found->IsStandIn())) {
            return font;
        }
        best = best ? best : std::move(font);
    }
    return best;
}

}  // namespace

VObj::CPtr<IFontFolder> CLateFontFolder::Open() {
    // Held while the folder is opened, so that threads asking at once get the same IFontFolder. If
    // opening throws, `opened` stays null and the next call tries again.
    const std::lock_guard lock(guard);
    if (!opened) {
        opened = VObj::CreateObject<IFontReading>(u"FontSupport.FontReading")->OpenFolder(path, cacheFolder);
    }
    return opened;
}

void CLateFontFolder::Close() {
    const std::lock_guard lock(guard);
    // Gives up this object's own reference; the next Open reads the folder anew, with the same
    // path and cache folder.
    opened = nullptr;
}

std::optional<VObj::CArray<VObj::CUnicodeString>> CFontFactory::GetFamilies() {
    if (folder && folder->IsOfSystem()) {
        return std::nullopt;
    }
    auto families = folder ? folder->Open()->GetFamilies() : VObj::CArray<VObj::CUnicodeString>();
    if (base) {
        // If the base has no limit, neither has the whole. Otherwise the two lists are joined, and
        // a family in both is named twice.
        const auto others = base->GetFamilies();
        if (!others) {
            return std::nullopt;
        }
        families.insert(families.end(), others->begin(), others->end());
    }
    return families;
}

VObj::CPtr<IFont> CFontFactory::FindFont(VObj::CUnicodeStringView name, CFontStyle style) {
    VObj::CPtr<IFont> font = folder ? folder->Open()->FindFont(name, GetFamilyName(name), style) : nullptr;
    return !font && base ? base->FindFont(name, style) : font;
}

VObj::CPtr<IFont> CFontFactory::FindFontFor(char32_t character, CFontStyle style) {
    VObj::CPtr<IFont> font = folder ? folder->Open()->FindFontFor(character, style) : nullptr;
    return !font && base ? base->FindFontFor(character, style) : font;
}

void CFontFactory::CloseFonts() {
    Kavari::NoteServiceCall(u"FontFactory.CloseFonts");
    folder = nullptr;
    base = nullptr;
}

std::optional<VObj::CArray<VObj::CUnicodeString>> CPdfStandardFonts::GetFamilies() {
    return VObj::CArray<VObj::CUnicodeString>(std::begin(pdfFamilies), std::end(pdfFamilies));
}

VObj::CPtr<IFont> CPdfStandardFonts::FindFont(VObj::CUnicodeStringView name, CFontStyle style) {
    const VObj::CUnicodeString family = GetFamilyName(name);
    const bool isStandard =
        std::ranges::any_of(pdfFamilies, [&](const auto& standard) { return IsSameFamily(family, standard); });
    return folder && isStandard ? folder->Open()->FindFont(name, family, style) : nullptr;
}

VObj::CPtr<IFont> CPdfStandardFonts::FindFontFor(char32_t character, CFontStyle style) {
    for (const auto& family : pdfFamilies) {
        // The order of pdfFamilies decides: a character that the fonts for both Courier and Times
        // have comes from the one for Courier.
        if (const auto font = FindFont(family, style); font && font->HasCharacter(character)) {
            return font;
        }
    }
    return nullptr;
}

std::optional<VObj::CArray<VObj::CUnicodeString>> CFilteredFontFactory::GetFamilies() {
    const std::lock_guard lock(guard);
    if (fontNames.empty()) {
        return source ? source->GetFamilies() : VObj::CArray<VObj::CUnicodeString>();
    }
    auto families = fontNames;
    std::erase(families, VObj::CUnicodeString());
    return families;
}

VObj::CPtr<IFont> CFilteredFontFactory::FindFont(VObj::CUnicodeStringView name, CFontStyle style) {
    const VObj::CUnicodeString compared = GetFamilyName(name);
    const std::lock_guard lock(guard);
    const bool isAllowed = fontNames.empty() || std::ranges::any_of(fontNames, [&](const auto& allowed) {
                               return IsSameFamily(compared, allowed);
                           });
    // With "Arial" as the one allowed name, asking for "Courier" gives null if the source has
    // Arial. If it hasn't, the list of allowed fonts is empty and the source's Courier is given.
    return source && (isAllowed || GetAllowed(style).empty()) ? source->FindFont(name, style) : nullptr;
}

VObj::CPtr<IFont> CFilteredFontFactory::FindFontFor(char32_t character, CFontStyle style) {
    const std::lock_guard lock(guard);
    // These stand in the order of fontNames, so an earlier name is preferred.
    for (const auto& font : GetAllowed(style)) {
        if (font->HasCharacter(character)) {
            return font;
        }
    }
    return source ? source->FindFontFor(character, style) : nullptr;
}

// Call it with the guard held, and use the reference before letting go: SetSource and SetFontNames
// clear the map it points into. The entry is made even if no font is found, so the source isn't
// searched again for the same style until then.
const CFilteredFontFactory::CFonts& CFilteredFontFactory::GetAllowed(CFontStyle style) {
    const auto [place, isNew] = allowedFonts.try_emplace(style);
    if (isNew && source) {
        for (const auto& name : fontNames) {
            if (auto font = name.empty() ? nullptr : source->FindFont(name, style)) {
                place->second.push_back(std::move(font));
            }
        }
    }
    return place->second;
}

void CFilteredFontFactory::CloseFonts() {
    // SetSource takes the guard, and a thread can't lock a std::mutex twice, so it isn't taken
    // here.
    SetSource(nullptr);
}

void CFilteredFontFactory::SetSource(VObj::CPtr<IFontFactory> factory) {
    const std::lock_guard lock(guard);
    source = std::move(factory);
    // The remembered fonts came from the former source.
    allowedFonts.clear();
}

VObj::CUnicodeString CFilteredFontFactory::GetComparedName(VObj::CUnicodeStringView name) const {
    return GetFamilyName(name);
}

void CFilteredFontFactory::SetFontNames(VObj::CArray<VObj::CUnicodeString> names) {
    const std::lock_guard lock(guard);
    fontNames = std::move(names);
    allowedFonts.clear();
}

std::optional<VObj::CArray<VObj::CUnicodeString>> CCompositeFontFactory::GetFamilies() {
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

VObj::CPtr<IFont> CCompositeFontFactory::FindFont(VObj::CUnicodeStringView name, CFontStyle style) {
    return FindBest(factories, name, style);
}

VObj::CPtr<IFont> CCompositeFontFactory::FindFontFor(char32_t character, CFontStyle style) {
    for (const auto& factory : factories) {
        if (auto font = factory->FindFontFor(character, style)) {
            return font;
        }
    }
    return nullptr;
}

VObj::CPtr<IFontFactory> CFontServices::CreateFactory(VObj::CUnicodeStringView folder) {
    Kavari::NoteServiceCall(u"FontServices.CreateFactory");
    const auto services = VObj::TSingleton<CCachedFontServices>::GetInstance();
    // Goes straight to GetFolder, so that the call is noted once, under this service's name, and
    // the folder is still shared with CCachedFontServices.
    return VObj::Make<CFontFactory>(folder.empty() ? nullptr : services->GetFolder(folder), nullptr);
}

VObj::CUnicodeString CCachedFontServices::GetCacheFolder() const {
    const std::lock_guard lock(guard);
    return cacheFolder;
}

void CCachedFontServices::SetCacheFolder(VObj::CUnicodeStringView folder) {
    Kavari::NoteServiceCall(u"CacheFontServices.SetCacheFolder");
    const std::lock_guard lock(guard);
    cacheFolder = folder;
    // A folder object keeps the cache folder it was made with. Factories made earlier go on with
    // theirs; GetFolder makes new objects for later ones.
    folders.clear();
}

void CCachedFontServices::ReleaseCache() {
    Kavari::NoteServiceCall(u"CacheFontServices.ReleaseCache");
    const std::lock_guard lock(guard);
    for (const auto& [path, folder] : folders) {
        // The entries stay in the map, for factories hold the same objects, which open again at
        // the next lookup.
        folder->Close();
    }
}

VObj::CPtr<IFontFactory> CCachedFontServices::CreateFactory(VObj::CUnicodeStringView folder,
                                                            VObj::CPtr<IFontFactory> base) {
    Kavari::NoteServiceCall(base ? u"CacheFontServices.CreateFactory over another"
                                 : u"CacheFontServices.CreateFactory");
    return VObj::Make<CFontFactory>(folder.empty() ? nullptr : GetFolder(folder), std::move(base));
}

VObj::CPtr<IFontFactory> CCachedFontServices::GetFactory(EBuiltInFonts fonts) {
    if (fonts == EBuiltInFonts::PdfStandard) {
        return VObj::Make<CPdfStandardFonts>(GetFolder({}));
    }
    return VObj::Make<CFontFactory>(GetFolder({}), nullptr);
}

VObj::CPtr<IFontFactory> CCachedFontServices::CreateCacheOnlyFactory(VObj::CUnicodeStringView folder) {
    return CreateFactory(folder, nullptr);
}

VObj::CPtr<CLateFontFolder> CCachedFontServices::GetFolder(VObj::CUnicodeStringView path) {
    const std::lock_guard lock(guard);
    // A new path gets a null entry that is filled under the same lock, so two threads can't make
    // two objects for one path. The empty path is a key like others.
    auto& folder = folders[VObj::CUnicodeString(path)];
    if (!folder) {
        folder = VObj::Make<CLateFontFolder>(path, cacheFolder);
    }
    return folder;
}

}  // namespace Fonts
