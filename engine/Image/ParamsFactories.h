#pragma once

#include <Image/TransformationParams.h>

namespace Image {

class CProjectiveTransformationParamsFactory final : public IProjectiveTransformationParamsFactory {
public:
    VObj::CPtr<IProjectiveTransformationParams> CreateParams(VObj::CSize, const CQuad& quad) override {
        return VObj::Make<IProjectiveTransformationParams>(CProjectiveTransformationParams{quad});
    }
};

class CDenoiseParamsCreator final : public IDenoiseParamsCreator {
public:
    VObj::CPtr<IDenoiseParams> CreateForSmallCharacters(const IImage&, EDenoising mode) override {
        return VObj::Make<IDenoiseParams>(CDenoiseParams{mode, false});
    }
    VObj::CPtr<IDenoiseParams> CreateForLargeCharacters(const IImage&, EDenoising mode) override {
        return VObj::Make<IDenoiseParams>(CDenoiseParams{mode, true});
    }
};

class CMultiscaleLocalContrastParamsCreator final : public IMultiscaleLocalContrastParamsCreator {
public:
    VObj::CPtr<IMultiscaleLocalContrastParams> CreateParams(int32_t first, int32_t second, int32_t third) override {
        return VObj::Make<IMultiscaleLocalContrastParams>(CMultiscaleLocalContrastParams{{first, second, third}});
    }
};

}  // namespace Image
