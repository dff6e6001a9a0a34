/*
 * Offers the merge of document and block options twice: as free overloads for C++ callers and as
 * COptionsMerge, which implements the IOptionsMerge interface. The class holds no state, and its
 * methods pass straight on to the overloads, so both ways give the same result.
 */
#pragma once

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/ILayoutOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IOptionsMerge.h>
#include <Kavari/ITextBlockOptions.h>

/// The options that a block or a layout is really processed with: its own where it specifies them, and else those of
/// its document. Whoever needs several fields merges once and reads them from the result.
namespace Kavari {

// The result is a new object and both arguments are const. Values set in the document or the block
// afterwards don't reach it, so a change there calls for another merge.
VObj::CPtr<IOcrOptions> MergeOptions(const IOcrOptions& document, const INullableOcrOptions& block);
VObj::CPtr<IBarcodeBlockOptions> MergeOptions(const IBarcodeBlockOptions& document,
                                              const INullableBarcodeBlockOptions& block);
// The second argument comes from a layout here, not from a block.
VObj::CPtr<ILayoutOptions> MergeOptions(const ILayoutOptions& document, const INullableLayoutOptions& layout);
VObj::CPtr<IObjectsExtractionOptions> MergeOptions(const IObjectsExtractionOptions& document,
                                                   const INullableObjectsExtractionOptions& block);
VObj::CPtr<ITextBlockOptions> MergeOptions(const ITextBlockOptions& document, const INullableTextBlockOptions& block);

/// "Kavari.OptionsMerge"
class COptionsMerge final : public IOptionsMerge {
public:
    VObj::CPtr<IOcrOptions> MergeOcrOptions(const IOcrOptions& document, const INullableOcrOptions& block) override {
        // The types of the arguments choose the overload. The methods have names of their own, as
        // a member called MergeOptions would hide the free functions inside this class.
        return MergeOptions(document, block);
    }
    VObj::CPtr<IBarcodeBlockOptions> MergeBarcodeBlockOptions(const IBarcodeBlockOptions& document,
                                                              const INullableBarcodeBlockOptions& block) override {
        return MergeOptions(document, block);
    }
    VObj::CPtr<ILayoutOptions> MergeLayoutOptions(const ILayoutOptions& document,
                                                  const INullableLayoutOptions& layout) override {
        return MergeOptions(document, layout);
    }
    VObj::CPtr<IObjectsExtractionOptions> MergeObjectsExtractionOptions(
        const IObjectsExtractionOptions& document, const INullableObjectsExtractionOptions& block) override {
        return MergeOptions(document, block);
    }
    VObj::CPtr<ITextBlockOptions> MergeTextBlockOptions(const ITextBlockOptions& document,
                                                        const INullableTextBlockOptions& block) override {
        return MergeOptions(document, block);
    }
};

}  // namespace Kavari
