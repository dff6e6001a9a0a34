#pragma once

#include "OcrExport/Pdf/PdfPage.h"

namespace OcrExport {

/// What the parameters of a PDF file come to. All that they ask for and can't be had raises ERR_EXPORT_NOT_POSSIBLE
/// here, before there is a file.
struct CPdfRules {
    explicit CPdfRules(const Export::CPdfParams& wanted);

    Export::CPdfParams params;
    CPdfPageRules pages;
    /// "1.7", say.
    std::string version;
    /// Of PDF/A, "2" and "B" for instance; empty without.
    std::string archivePart;
    std::string archiveLevel;
    bool hasMetadata = false;
    /// Whether the file is written anew when it is finished.
    bool isLinearized = true;
    bool isProtected = false;

    bool Has(Kavari::TPdfExportOptions attribute) const { return params.attributes.Has(attribute); }

private:
    int32_t TakeStandards();
    void CheckAttachments();
    void CheckProtection(int32_t versionNumber) const;
};

/// Whether the document is open to everybody although a protected one was asked for: PDF/A allows no protection.
bool IsProtectionDropped(const Export::CPdfParams& params);

}  // namespace OcrExport
