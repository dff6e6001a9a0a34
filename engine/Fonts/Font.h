#pragma once

#include "FontSupport/IFontReading.h"

#include <hb-ot.h>
#include <hb-subset.h>

#include <functional>
#include <memory>

namespace Fonts {

template <auto Destroy>
struct TDestroyer {
    void operator()(auto* object) const { Destroy(object); }
};
template <class T, auto Destroy>
using THarfBuzz = std::unique_ptr<T, TDestroyer<Destroy>>;

/// A font from a file.
class CFont final : public IFoundFont {
public:
    /// Null for what is no font with outlines.
    static VObj::CPtr<CFont> Open(const std::string& path, unsigned index, VObj::CUnicodeStringView name,
                                  bool isStandIn);
    CFont(THarfBuzz<hb_face_t, hb_face_destroy> openFace, VObj::CUnicodeStringView askedName, bool hasOtherName);

    VObj::CUnicodeString GetName() const override { return name; }
    bool IsStandIn() const override { return standsIn; }
    std::string GetPostScriptName() const override;
    bool HasCharacter(char32_t character) const override;
    CFontMetrics GetMetrics() const override;
    double GetWidth(uint32_t glyph) const override;
    VObj::CArray<CGlyph> Shape(VObj::CUnicodeStringView text) const override;
    EEmbedding GetEmbedding() const override;
    CFontPart TakePart(const std::set<uint32_t>& glyphs) const override;
    std::string TakeTextPart(const std::set<char32_t>& characters) const override;

private:
    using CFace = THarfBuzz<hb_face_t, hb_face_destroy>;

    const VObj::CUnicodeString name;
    const bool standsIn;
    const CFace face;
    const THarfBuzz<hb_font_t, hb_font_destroy> font;
    const double scale;

    /// As far as its maker allows; `choose` says what stays.
    CFace CutDown(const std::function<void(hb_subset_input_t*)>& choose) const;
    /// All tables, also of a font that shares its file with others.
    CFace CopyWhole() const;
};

}  // namespace Fonts
