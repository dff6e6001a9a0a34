#pragma once

#include "Document/Page/BatchPageAttributes.h"

#include <Image/IImageFile.h>

namespace Kavari {

class IDocumentOptions;

/// The file of a page's source image, opened as the document's options want it. The password opens a protected file
/// and may be empty.
VObj::CPtr<Image::IImageFile> OpenSourceImageFile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                  const IDocumentOptions& options);

/// What pages keep of the image that they were made from. The file may be null.
CBatchPageSourceImageInfo MakeSourceImageInfo(const Image::IImage& image, const Image::IImageFile* file);

/// Gives a password that is known already. It is asked once: a wrong one is not tried again.
class COpenPDFPasswordCallback final : public Image::IImagePasswordCallback {
public:
    explicit COpenPDFPasswordCallback(VObj::CUnicodeStringView knownPassword) : known(knownPassword) {}

    bool GetPassword(VObj::CUnicodeString& password, bool isRetry, int32_t) override {
        password = known;
        return !isRetry && !known.empty();
    }

private:
    const VObj::CUnicodeString known;
};

}  // namespace Kavari
