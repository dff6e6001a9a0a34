#include "Document/Pdf/PdfDocumentHolder.h"

#include "Document/Pdf/PasswordCallbacks.h"
#include "Foundation/Tools/BusyFiles.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

CPdfDocumentHolder::~CPdfDocumentHolder() {
    VObj::WarnAndContinue([this] { Close(); });
}

bool CPdfDocumentHolder::Open(VObj::CUnicodeStringView newPath,
                              const VObj::CPtr<PdfService::IPdfProcessingCallback>& callback) {
    if (document && path == newPath) {
        return true;
    }
    Close();
    if (!VObj::FileSystem::AccessFile(newPath)) {
        return false;
    }
    VObj::CRollback closing([this] { Close(); });
    VeskTools::CBusyFileAccessSettings settings(1000);
    VeskTools::OpenBusyFile(settings, file, newPath, VObj::EOpen::Read);
    const auto services = VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices");
    if (services->IsPdf(file)) {
        document = services->OpenDocument(file, callback);
    }
    if (!document) {
        return false;
    }
    path = newPath;
    closing.Commit();
    return true;
}

bool CPdfDocumentHolder::OpenWithPassword(VObj::CUnicodeStringView newPath, VObj::CUnicodeStringView password,
                                          const VObj::CPtr<IProcessingCallback>& callback,
                                          const CBatchPageErrorTranslator& translator) {
    return Open(newPath, VObj::Make<COpenPDFPasswordCallback>(password, callback, translator));
}

void CPdfDocumentHolder::Close() {
    document = nullptr;  // it reads the file
    path.clear();
    if (file.IsOpen()) {
        file.Close();
    }
}

}  // namespace Kavari
