#pragma once

#include "ServiceCalls.h"

#include <Image/IImageServices.h>

namespace Image {

class CPdfImageFileFormat final : public IPdfImageFileFormat {
public:
    EFileFormat GetKind() const override { return EFileFormat::Pdf; }
    uint32_t GetCompatibilityFlags() const override { return compatibilityFlags; }
    void SetCompatibilityFlags(uint32_t flags) override {
        Kavari::NoteServiceCall(u"PdfImageFileFormat.SetCompatibilityFlags");
        compatibilityFlags = flags;
    }

private:
    uint32_t compatibilityFlags = 0;
};

class CFormatsRegistry final : public IFormatsRegistry {
public:
    VObj::CPtr<IImageFileFormat> FindFormat(EFileFormat kind) override {
        return kind == EFileFormat::Pdf ? VObj::CPtr<IImageFileFormat>(pdf) : nullptr;
    }

private:
    const VObj::CPtr<CPdfImageFileFormat> pdf = VObj::Make<CPdfImageFileFormat>();
};

class CImageServices final : public IImageServices {
public:
    VObj::CPtr<IFormatsRegistry> GetFormats() override { return formats; }

private:
    const VObj::CPtr<CFormatsRegistry> formats = VObj::Make<CFormatsRegistry>();
};

}  // namespace Image
