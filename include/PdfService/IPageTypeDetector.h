#pragma once

#include <PdfService/IPdfDocument.h>

namespace PdfService {

/// What a page consists of. Callers know the numbers.
enum class EPdfPageType : int32_t {
    Unknown = 0,         ///< Also an empty page.
    Drawing = 1,         ///< Drawings and pictures without any text.
    Scan = 2,            ///< One picture covers the page.
    UnreadableText = 3,  ///< Text whose characters the file doesn't tell.
    Text = 4,
    ScanWithText = 5,  ///< A scan, with its text hidden in or below the picture.
};

/// "PdfService.IPageTypeDetector". It draws nothing, so a page takes less than a millisecond.
class IPageTypeDetector : public virtual VObj::IObject {
public:
    virtual EPdfPageType Classify(IPdfPage& page) = 0;
    /// How far most of the text is turned clockwise on the page as shown: 0, 90, 180 or 270; -1 without any.
    virtual int32_t GetRotation(IPdfPage& page) = 0;
};

}  // namespace PdfService
