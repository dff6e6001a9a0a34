#pragma once

#include "Brisca/PdfText.h"

namespace Brisca {

/// A page's text as its file holds it. Places are shares of the page's width and height, as it is shown.
struct CPageText {
    struct CLetter {
        char32_t code = 0;
        float left = 0;
        float top = 0;
        float right = 0;
        float bottom = 0;
        int32_t font = 0;
        bool endsWord = false;
        bool isBeforeBlank = false;
    };
    struct CPicture {
        float left = 0;
        float top = 0;
        float right = 0;
        float bottom = 0;
        bool isRaster = false;

        void Serialize(VObj::CArchive& archive);
    };
    bool isReadable = true;
    bool isHidden = false;
    bool isStrange = false;
    /// In inches.
    double width = 0;
    double height = 0;
    VObj::CArray<AuxInfo::CPdfFont> fonts;
    VObj::CArray<CLetter> letters;
    /// Nothing when nobody has looked for them.
    VObj::COptional<VObj::CArray<CPicture>> pictures;

    /// But for the pictures, which older records don't have.
    void Serialize(VObj::CArchive& archive);
};

class ITextSource : public virtual VObj::IObject {
public:
    virtual VObj::COptional<CPageText> ReadText(int32_t pageIndex) = 0;
};

}  // namespace Brisca
