#pragma once

#include <ImageDocument/IImageDocument.h>

#include <VObj/Errors/ImageErrors.h>

/// Filled forms without their print.
namespace ImageDocument {

class CFixedFormsTemplateFilter final : public IFixedFormsTemplateFilter {
public:
    VObj::CPtr<IImageDocument> Filter(const IImageDocument& document, const CRegions& regions,
                                      const IImageDocument& formTemplate, const CRegions& templateRegions) override;
};

class CFixedFormsVariableFilter final : public IFixedFormsVariableFilter {
public:
    VObj::CPtr<IImageDocument> Filter(const IImageDocument&, const VObj::CArray<VObj::CRect>&,
                                      const VObj::IObject*) override {
        VObj::GenerateCheck(VObj::ERR_IMAGE_CHANGE_NOT_AVAILABLE);
    }
};

}  // namespace ImageDocument
