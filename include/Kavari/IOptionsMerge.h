#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

class IBarcodeBlockOptions;
class ILayoutOptions;
class INullableBarcodeBlockOptions;
class INullableLayoutOptions;
class INullableObjectsExtractionOptions;
class INullableOcrOptions;
class INullableTextBlockOptions;
class IObjectsExtractionOptions;
class IOcrOptions;
class ITextBlockOptions;

/// "Kavari.OptionsMerge": the options that a block is really processed with, which are its own where
/// it specifies them and else those of the document. Each result is a new object of the caller, apart
/// from both sources.
class IOptionsMerge : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IOcrOptions> MergeOcrOptions(const IOcrOptions& document, const INullableOcrOptions& block) = 0;
    virtual VObj::CPtr<IBarcodeBlockOptions> MergeBarcodeBlockOptions(const IBarcodeBlockOptions& document,
                                                                      const INullableBarcodeBlockOptions& block) = 0;
    virtual VObj::CPtr<ILayoutOptions> MergeLayoutOptions(const ILayoutOptions& document,
                                                          const INullableLayoutOptions& layout) = 0;
    virtual VObj::CPtr<IObjectsExtractionOptions> MergeObjectsExtractionOptions(
        const IObjectsExtractionOptions& document, const INullableObjectsExtractionOptions& block) = 0;
    virtual VObj::CPtr<ITextBlockOptions> MergeTextBlockOptions(const ITextBlockOptions& document,
                                                                const INullableTextBlockOptions& block) = 0;
};

}  // namespace Kavari
