/*
 * Builds complete options from those of a document and the partly unset ones of a block or layout.
 * The overloads differ just in the override record and the result class they give to one template,
 * which takes the list of fields from the record.
 */
#include "Options/Merge/OptionsMerge.h"

#include "Options/BarcodeBlockOptions.h"
#include "Options/LayoutOptions.h"
#include "Options/Nullable/NullableBlockOptions.h"
#include "Options/Nullable/NullableOcrOptions.h"
#include "Options/ObjectsExtractionOptions.h"
#include "Options/OcrOptions.h"
#include "Options/TextBlockOptions.h"

namespace Kavari {

namespace {

template <class Override, class Options>
VObj::CPtr<Options> Merge(const typename Override::IComplete& document, const typename Override::INullable& own) {
    const auto merged = VObj::Make<Options>();
    // Attributes are merged switch set against switch set and so stand outside the list of fields.
    merged->SetAttributes(own.GetAttributes().MergedInto(document.GetAttributes()));
    // The visitor gets the fields in one call and sets them one by one. An unset field takes the
    // document's value, while a field set to 0 or to an empty set counts as the block's own
    // choice. Layouts have no such fields, so the pack is empty and nothing happens here.
    Override::Fields(
        [&](auto... field) { (field.Set(*merged, field.GetNullable(own).value_or(field.Get(document))), ...); });
    return merged;
}

}  // namespace

VObj::CPtr<IOcrOptions> MergeOptions(const IOcrOptions& document, const INullableOcrOptions& block) {
    return Merge<COcrOverride, COcrOptions>(document, block);
}
VObj::CPtr<IBarcodeBlockOptions> MergeOptions(const IBarcodeBlockOptions& document,
                                              const INullableBarcodeBlockOptions& block) {
    return Merge<CBarcodeBlockOverride, CBarcodeBlockOptions>(document, block);
}
VObj::CPtr<ILayoutOptions> MergeOptions(const ILayoutOptions& document, const INullableLayoutOptions& layout) {
    return Merge<CLayoutOverride, CLayoutOptions>(document, layout);
}
VObj::CPtr<IObjectsExtractionOptions> MergeOptions(const IObjectsExtractionOptions& document,
                                                   const INullableObjectsExtractionOptions& block) {
    return Merge<CObjectsExtractionOverride, CObjectsExtractionOptions>(document, block);
}
VObj::CPtr<ITextBlockOptions> MergeOptions(const ITextBlockOptions& document, const INullableTextBlockOptions& block) {
    return Merge<CTextBlockOverride, CTextBlockOptions>(document, block);
}

}  // namespace Kavari
