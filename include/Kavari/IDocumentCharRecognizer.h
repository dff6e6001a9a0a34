#pragma once

#include <Image/IImage.h>

namespace Kavari {

/// Reads single characters, in a selection on a page say, as the document's options want it.
class IDocumentCharRecognizer : public virtual VObj::IObject {
public:
    /// What the only character of an image may be, the likeliest first. `languages` are names in the language database;
    /// with `onlyLikely`, readings that aren't worth showing on their own are left out.
    virtual VObj::CArray<VObj::CUnicodeString> RecognizeCharacters(const Image::IImage& image,
                                                                   const VObj::CArray<VObj::CUnicodeString>& languages,
                                                                   int32_t resolution, bool onlyLikely) = 0;
};

}  // namespace Kavari
