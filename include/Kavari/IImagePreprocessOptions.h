#pragma once

#include <Kavari/IImagePreprocessOperations.h>

#include <functional>

namespace Kavari {

/// How page images are taken into a document. `RasterizeFreeTextAnnotations` has no effect.
class IImagePreprocessOptions : public IOptionsBase<TImagePreprocessOptions> {
public:
    using Forms = VObj::CEnumSet<TImageContentForm>;
    using Types = VObj::CEnumSet<TImageContentType>;

    // The kinds of images that are told apart.
    KAVARI_OPTION(Forms, ImageForms);
    KAVARI_OPTION(Types, ImageTypes);

    /// The operations for one kind of images; always the same object for the same kind.
    virtual IImagePreprocessOperations* GetOperations(CImageContent content) const = 0;
    /// Copies the operations to all kinds of those forms and types.
    virtual void SetOperations(const IImagePreprocessOperations& source, Forms forms, Types types) = 0;
    /// Calls the function for each kind, type by type.
    virtual void ModifyOperations(const std::function<void(IImagePreprocessOperations&, CImageContent)>& change,
                                  Forms forms, Types types) = 0;

    /// At least 1 pixel each way; less is an internal error.
    KAVARI_OPTION(VObj::CSize, PreviewSize);
    /// Has no effect. At least 0; less is an internal error.
    KAVARI_OPTION(int32_t, AdditionalThreadsCount);
    /// How many lines may be missing at the end of a TIFF image.
    KAVARI_OPTION(int32_t, TiffMaxBrokenLastLines);

    /// Compares what is stored: options that came to the same settings in another order may differ.
    virtual bool IsEqual(const IImagePreprocessOptions& other) const = 0;

    // Kept for callers written for older versions: always null, and setting it does nothing.
    virtual VObj::IObject* GetObsoleteObject() const = 0;
    virtual void SetObsoleteObject(VObj::IObject* object) = 0;
};

}  // namespace Kavari
