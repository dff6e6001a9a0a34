/*
 * Hands out the auxiliary data of a PDF file and keeps that of the last one, so that a second call
 * for the same path and change time opens no new document. The password goes to the service
 * through a callback, whose flag tells afterwards whether a document that couldn't be opened had
 * asked for one.
 */
#include "Brisca/PdfDocumentsCache.h"

#include <PdfService/IPdfServices.h>

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Brisca {

/// Gives a known password, and remembers whether one was needed.
class CKnownPassword final : public PdfService::IPdfProcessingCallback {
public:
    explicit CKnownPassword(VObj::CUnicodeStringView knownPassword) : password(knownPassword) {}

    VObj::COptional<VObj::CUnicodeString> GetPassword() override {
        wasAsked = true;
        return password;
    }
    bool ReportWarning(int32_t, VObj::CUnicodeStringView) override { return false; }
    bool WasAsked() const { return wasAsked; }

private:
    const VObj::CUnicodeString password;
    bool wasAsked = false;
};

VObj::CPtr<AuxInfo::IDocumentAuxData> CPdfDocumentsCache::GetDocumentAuxData(VObj::CUnicodeStringView path,
                                                                             VObj::CUnicodeStringView password) {
    // The file is opened even on a hit, since its change time decides whether the entry still
    // holds.
    VObj::CFile file(path, VObj::EOpen::Read);
    if (last.path == path && last.changeTime == file.GetChangeTime()) {
        return last.auxData;
    }
    // The old entry goes first, so that the cache doesn't hold on to two documents at once and
    // stays empty if the new one can't be opened.
    Clear();
    const auto services = VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices");
    const auto callback = VObj::Make<CKnownPassword>(password);
    const VObj::CPtr<PdfService::IPdfDocument> document = services->OpenDocument(file, callback);
    if (!document) {
        VObj::GenerateCheck(callback->WasAsked() ? VObj::ERR_IMAGE_PASSWORD_NEEDED : VObj::ERR_IMAGE_NOT_READABLE,
                            path);
    }
    last = {VObj::CUnicodeString(path), file.GetChangeTime(), document->GetAuxData()};
    return last.auxData;
}

void CPdfDocumentsCache::ReleaseFile(VObj::CUnicodeStringView path) {
    if (last.path == path) {
        Clear();
    }
}

}  // namespace Brisca
