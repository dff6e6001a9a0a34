#pragma once

#include "OcrExport/Pdf/PdfRules.h"

namespace OcrExport {

/// What a PDF file says of itself, twice: in its information dictionary and as XMP. Both must agree, or the file breaks
/// the standards that it names.
class CPdfMetadata {
public:
    /// `fallbackTitle` is for standards that need one. `now` counts seconds since 1970 UTC.
    CPdfMetadata(const CPdfRules& fileRules, VObj::CUnicodeStringView fallbackTitle, int64_t now);

    std::string MakeInformation() const;
    std::string MakeXmp() const;
    /// Empty for none.
    const std::string& GetModificationDate() const { return modificationDate; }

private:
    const CPdfRules& rules;
    VObj::CUnicodeString title;
    /// As PDF files have them; empty for none.
    std::string creationDate;
    std::string modificationDate;

    std::string MakeStandards() const;
};

/// The date of a moment, or a given one, in the zone that is wanted: "D:20240131120000Z". A given text that is no date
/// gives an empty one.
std::string MakePdfDate(VObj::CUnicodeStringView given, Kavari::TPdfExportTimeZone zone, int64_t now);

}  // namespace OcrExport
