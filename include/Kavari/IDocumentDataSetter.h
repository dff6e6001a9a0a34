#pragma once

#include <Kavari/PageIds.h>

/// How the readers of older programs' documents fill what a document has beside its pages: each document object has
/// both interfaces. See also IDocumentPageDataSetter.h.
namespace TextLayout {
class IDocumentGlobalData;
}

namespace Kavari {

/// The file that a page was made from.
struct COldSourceImage {
    int32_t pageNumber = 0;
    /// Whether the file stays where it is. Otherwise the document gets a copy.
    bool isReference = false;
    VObj::CUnicodeString path;
    /// Opens a PDF file. It must reach no message or trace.
    VObj::CUnicodeString password;
    int32_t indexInFile = 0;
};

}  // namespace Kavari

namespace ZAZariruz {

class IDocumentDataSetter {
public:
    virtual ~IDocumentDataSetter() = default;

    /// The data are copied. With `areCurrent` they are those of the pages as they are now.
    virtual void SetDocumentGlobalData(const TextLayout::IDocumentGlobalData& data, bool areCurrent) = 0;
    /// A page that is not there is an internal error.
    virtual void SetSourceImages(const VObj::CArray<Kavari::COldSourceImage>& images) = 0;
};

}  // namespace ZAZariruz

namespace DAVovuvo {

class IDocumentDataSetter {
public:
    virtual ~IDocumentDataSetter() = default;

    /// The value is kept with the data (`IDocumentGlobalData::GetLegacyValue`).
    virtual void SetDocumentGlobalData(const TextLayout::IDocumentGlobalData& data, bool areCurrent,
                                       int64_t legacyValue) = 0;
    /// The fonts of the PDF files that the pages come from.
    virtual void SetPdfFontNames(const VObj::CMap<Kavari::CPageId, VObj::CArray<VObj::CUnicodeString>>& names) = 0;
};

}  // namespace DAVovuvo
