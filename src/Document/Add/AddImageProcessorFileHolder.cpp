#include "Document/Add/AddImageProcessorFileHolder.h"

#include "Document/Add/SvgToPdf.h"
#include "Document/Pdf/PasswordCallbacks.h"
#include "Document/Storage/FolderDocumentStorage.h"

#include <Image/IImageServices.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <numeric>

namespace Kavari {

CAddImageProcessorFileHolder::~CAddImageProcessorFileHolder() {
    if (VObj::TempFile::IsTempFile(convertedPath)) {  // or else it was moved into the document
        VObj::WarnAndContinue([this] { VObj::TempFile::Delete(convertedPath); });
    }
}

void CAddImageProcessorFileHolder::Open(CAddImagesHost& host) {
    VObj::Verify(!path.empty() && sourceGroupId.IsNull());
    if (IsSvgFile(path)) {
        convertedPath = ConvertSvgToPdf(path);
    }
    pages.resize(static_cast<std::size_t>(OpenImageFile(host)));
    std::iota(pages.begin(), pages.end(), 0);
}

void CAddImageProcessorFileHolder::AskForPages(CAddImagesHost& host) {
    host.SelectPages(path, password, pages);
    sourceGroupId = host.CreateSourceGroup(path);
    if (IsPdfSource()) {
        documentId = host.GetDocumentId(path);
    }
}

/// Answers the number of pages.
int32_t CAddImageProcessorFileHolder::OpenImageFile(CAddImagesHost& host) {
    if (VObj::FileSystem::AccessDir(path) && GetDocumentSaver()->Holds(*OpenFolderDocumentStorage(path))) {
        kind = TAddedFileKind::ImageDocumentFolder;
        return 1;
    }
    const auto passwords = VObj::Make<CImagePasswordCallback>(path, host.GetAddImagesCallback());
    VObj::CPtr<Image::IImageFile> file;
    try {
        file = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->Open(GetOpenedPath(), passwords);
    } catch (const VObj::CCheckException&) {
        if (passwords->HasGivenUp() && host.IsCancelled()) {
            VObj::ThrowUserException();
        }
        throw;
    }
    password = passwords->GetLastPassword();
    format = file->GetFormat();
    if (const auto tiff = VObj::As<Image::ITiffImageFile>(file); tiff && tiff->IsSinglePage()) {
        kind = TAddedFileKind::SinglePageTiff;
        return 1;
    }
    if (format == Image::EFileFormat::Pdf) {
        kind = TAddedFileKind::Pdf;
    }
    if (!convertedPath.empty()) {
        kind = TAddedFileKind::ConvertedSvg;
        format = Image::EFileFormat::Svg;
    }
    return file->GetPageCount();
}

}  // namespace Kavari
