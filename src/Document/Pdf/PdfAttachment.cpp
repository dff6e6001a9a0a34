#include "Document/Pdf/PdfAttachment.h"

#include "Foundation/Core/TextFiles.h"

#include <ExportUtils/IFileFormatDetector.h>
#include <Image/IImageServices.h>

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <limits>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

using Format = TAttachmentFormat;

/// By the number of `ExportUtils::EDocumentFormat`.
constexpr Format DocumentFormats[] = {Format::Rtf,  Format::Doc,  Format::Docx, Format::Xls,  Format::Xlsx, Format::Ppt,
                                      Format::Pptx, Format::Html, Format::Csv,  Format::Text, Format::Other};
/// By the number of `Image::EFileFormat`.
constexpr Format ImageFormats[] = {Format::Other, Format::Bmp,  Format::Dcx,      Format::DjVu,
                                   Format::Gif,   Format::Jpeg, Format::Jpeg2000, Format::Pcx,
                                   Format::Pdf,   Format::Png,  Format::Tiff,     Format::Jbig2};

/// The name that a PDF file gives is only a name here, whatever folders it speaks of.
VObj::CUnicodeString MakePlainName(VObj::CUnicodeStringView name) {
    const VObj::CUnicodeStringView last = name.substr(name.find_last_of(u"/\\") + 1);
    VObj::CUnicodeString plain(last);
    std::erase_if(plain, [](char16_t character) { return character < u' '; });
    return FileSystem::IsPlainName(plain) ? plain : VObj::CUnicodeString(u"attachment");
}

VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>> GetFiles(PdfService::IPdfDocument& document, int32_t page) {
    return page >= 0 ? document.GetPage(page)->GetAttachedFiles() : document.GetEmbeddedFiles();
}

void CheckFile(VObj::CUnicodeStringView path) {
    if (!FileSystem::AccessFile(path)) {
        throw VObj::CFileException(VObj::EFileCause::FileNotFound, VObj::OsError::FileNotFound,
                                   VObj::CUnicodeString(path));
    }
}

}  // namespace

// Added by the user

CPdfAttachmentAddedByUser::CPdfAttachmentAddedByUser(VObj::CUnicodeStringView filePath,
                                                     VObj::CUnicodeStringView fileName,
                                                     VObj::CUnicodeStringView fileDescription)
    : path(FileSystem::CanonicalizePath(filePath)), name(fileName), description(fileDescription) {
    CheckFile(path);
    if (name.empty() && !FileSystem::IsVirtualObject(path)) {
        name = FileSystem::GetNameExt(path);
    }
    VObj::Verify(!name.empty());
}

void CPdfAttachmentAddedByUser::SaveToFile(VObj::CUnicodeStringView target) const {
    FileSystem::Copy(path, target);
}

void CPdfAttachmentAddedByUser::SaveToMemoryFile(VObj::CMemoryFile& file) const {
    VObj::CFile source(path, VObj::EOpen::Read);
    file.Attach({});
    Ravik::CopyFileContent(source, file);
}

// Found in a PDF file

CPdfAttachmentExtracted::CPdfAttachmentExtracted(CPdfAttachmentPlace filePlace, TPdfAttachmentKind fileKind,
                                                 const PdfService::IPdfEmbeddedFile& file)
    : place(std::move(filePlace)),
      kind(fileKind),
      name(MakePlainName(file.GetName())),
      description(file.GetDescription()) {}

void CPdfAttachmentExtracted::Write(VObj::CBaseFile& target) const {
    CheckFile(place.path);
    const auto holder = VObj::Make<CPdfDocumentHolder>();
    if (holder->OpenWithPassword(place.path, place.password, nullptr) &&
        place.page < holder->GetDocument()->GetPageCount()) {
        const auto files = GetFiles(*holder->GetDocument(), place.page);
        if (place.index < files.size()) {
            const auto data = files[place.index]->GetData();
            return Ravik::CopyFileContent(*data, target);
        }
    }
    VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, place.path);
}

void CPdfAttachmentExtracted::SaveToFile(VObj::CUnicodeStringView target) const {
    VObj::CReplacedFile file(target);
    Write(file.Content());
    file.Commit();
}

void CPdfAttachmentExtracted::SaveToMemoryFile(VObj::CMemoryFile& file) const {
    file.Attach({});
    Write(file);
}

TAttachmentFormat CPdfAttachmentExtracted::GetFileFormat() const {
    std::call_once(isFormatKnown, [this] { format = DetectFormat(); });
    return format;
}

TAttachmentFormat CPdfAttachmentExtracted::DetectFormat() const {
    VObj::CMemoryFile data(name);
    Write(data);
    data.Seek(0);
    if (VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices")->IsPdf(data)) {
        return TAttachmentFormat::Pdf;
    }
    const auto detector =
        VObj::CreateObject<ExportUtils::IFileFormatDetector>(u"ExportSupport.Utils.FileFormatDetector");
    const Format known = DocumentFormats[static_cast<std::size_t>(detector->Detect(data, name))];
    if (known != Format::Other) {
        return known;
    }
    const VObj::CUnicodeString copy = VObj::TempFile::NewInDir(FileSystem::GetVirtualRootDir(), u"attachment.", u"tmp");
    const VObj::CRollback removing([&] { VObj::TempFile::Delete(copy); });
    VObj::CFile(copy, VObj::EOpen::Create).Write(data.Bytes().data(), data.Bytes().size());
    auto imageFormat = Image::EFileFormat::Unknown;
    VObj::Swallow<VObj::CCheckException>([&] {
        imageFormat =
            VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->Open(copy, nullptr)->GetFormat();
    });
    const auto number = static_cast<std::size_t>(imageFormat);
    return number < std::size(ImageFormats) ? ImageFormats[number] : Format::Other;
}

CPdfAttachmentsList ExtractPdfAttachments(PdfService::IPdfDocument& document, const CPdfAttachmentPlace& place) {
    const auto kind = place.page >= 0          ? TPdfAttachmentKind::Page
                      : document.IsPortfolio() ? TPdfAttachmentKind::Portfolio
                                               : TPdfAttachmentKind::Document;
    CPdfAttachmentsList attachments;
    CPdfAttachmentPlace next = place;
    for (const auto& file : GetFiles(document, place.page)) {
        attachments.push_back(VObj::Make<CPdfAttachmentExtracted>(next, kind, *file));
        ++next.index;
    }
    return attachments;
}

}  // namespace Kavari
