#pragma once

#include <Image/ICoordinatesConverter.h>
#include <Image/IImage.h>

#include <VObj/Archive/Params.h>
#include <VObj/Archive/StoredObjects.h>

namespace Image {

/// A way to change images that options can name.
struct CAlgorithm {
    /// The registered name of an `IImageTransformer`.
    VObj::CUnicodeString transformer;
    /// Null for a transformer that needs none.
    VObj::CPtr<VObj::IObject> parameters;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(transformer, parameters);
    }
    friend bool operator==(const CAlgorithm& a, const CAlgorithm& b) {
        return a.transformer == b.transformer &&
               (a.parameters == b.parameters ||
                (a.parameters && b.parameters && VObj::IsEqualBySerialization(*a.parameters, *b.parameters)));
    }
};
/// "Image.AlgorithmClass"
using IAlgorithm = VObj::TParams<CAlgorithm>;

/// What became of an image. No image: nothing was changed, or this engine can't do it.
struct CChangedImage {
    VObj::CPtr<IImage> image;
    /// From the image that was given to the new one; never null beside an image.
    VObj::CPtr<ICoordinatesConverter> converter;
};

/// "Image.…Transformer", "Image.DitheringBinarizer", "Image.FastBinarizer", "Image.TextureSmoother".
class IImageTransformer : public virtual VObj::IObject {
public:
    /// Parameters of another transformer are an internal error. Null ones stand for the usual ones.
    virtual CChangedImage Transform(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) = 0;
};

}  // namespace Image
