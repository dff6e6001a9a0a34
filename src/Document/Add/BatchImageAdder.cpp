/*
 * Turns files, bitmaps and image documents into pages of one document. AddImageFiles works in two
 * passes: OpenFiles fills `files` and the page count, then AddPages takes one file at a time,
 * prepares a CSource for it and calls AddPage for its selected pages. Prepare does the slow
 * copying without the document's lock and has to run before Register, which AddPage calls under
 * the lock. The passes share `progress`, whose counts go to the host and also tell the page
 * creator how many pages are still to come. AddBitmap and AddImageDocument make a single page on a
 * shorter path that leaves `files` and `progress` alone.
 */
#include "Document/Add/BatchImageAdder.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchSourceImageLock.h"
#include "Document/Image/SourceImageFile.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Document/Records/ImageModifications.h"
#include "Document/Storage/FolderDocumentStorage.h"
#include "Library/ProcessingStepScope.h"
#include "Options/DocumentMetadata.h"
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

namespace Kavari {

using VObj::Verify;

namespace {

TPageCreationKind GetCreationKind(TAddedFileKind kind) {
    switch (kind) {
        case TAddedFileKind::SinglePageTiff:
            return TPageCreationKind::SinglePageTiff;
        case TAddedFileKind::ImageDocumentFolder:
            return TPageCreationKind::ImageDocument;
        case TAddedFileKind::ConvertedSvg:
            return TPageCreationKind::ConvertedSvg;
        // PDF files end up here too, as TAddedFileKind::Pdf has no case of its own.
        default:
            return TPageCreationKind::File;
    }
}

bool HasOption(CBatch& document, TImagePreprocessOptions option) {
    return document.GetOptions().GetPreprocessOptions()->GetAttributes().Has(option);
}

/// What will hinder the next files too.
bool ConcernsAllFiles(const CBatch& document, const VObj::CException& exception) {
    // The cast gives null for an exception of another type, which then counts only if the document
    // has a header error.
    const auto* const file = dynamic_cast<const VObj::CFileException*>(&exception);
    return document.HasHeaderError() || (file != nullptr && file->Cause() == VObj::EFileCause::DiskFull);
}

// Reads format, content and source facts from the picture itself. A caller that knows better has
// to overwrite them afterwards, as AddImageDocument does.
CPreparedImageInfo PreparePicture(const VObj::CPtr<ImageDocument::IImageDocument>& picture) {
    CPreparedImageInfo image;
    image.imageDocument = VObj::Make<CImageDocument>(picture);
    image.facts.format = GetImageFormat(*picture);
    image.facts.content = GetImageContent(*picture);
    image.facts.sourceInfo = MakeSourceImageInfo(*picture->GetImage(), nullptr, TPageCreationKind::ImageDocument);
    image.facts.history.Add(TImageModificationKind::Preprocess, true, true);
    return image;
}

}  // namespace

/// A file as the source image of its pages. All that takes long is done before the document is locked.
class CBatchImageAdder::CSource {
public:
    // Loading an image document folder can throw, so AddPages makes this object inside its try
    // block. It keeps references to the document and the file and must not outlive either.
    CSource(CBatch& pagesDocument, const CFile& sourceFile) : document(pagesDocument), file(sourceFile) {
        if (file.GetKind() == TAddedFileKind::ImageDocumentFolder) {
            picture = PreparePicture(GetDocumentSaver()->Load(OpenFolderDocumentStorage(file.GetPath())));
        }
    }

    /// Copies the file unless the document refers to it, or has a copy already.
    void Prepare(VObj::CBytes pdfIdentity) {
        const CBatchSourceImagesCollection& images = document.GetSourceImages();
        // A picture needs no source, a file that is referred to stays where it lies, and a temp
        // file is moved by Register, so none of these is copied here.
        if (picture || IsReferredTo() || IsMoved()) {
            return;
        }
        // A temporary file is copied without a search, and its id stays null until Register. For
        // other files the search sets the id, and only a null result leads to a copy.
        if (file.IsTemporary() || (id = images.FindExisting(file.GetOpenedPath(), pdfIdentity)).IsNull()) {
            copy.emplace(images.MakeNewCopy(file.GetOpenedPath(), file.GetPassword(), file.IsPdfSource(),
                                            std::move(pdfIdentity)));
        }
    }
    /// Called under the document's lock. The id stays null for a picture, which needs no source.
    void Register() {
        CBatchSourceImagesCollection& images = document.ChangeSourceImages();
        // Register runs for every page of the file, but once the document has the id there is
        // nothing left to add.
        if (!picture && !images.Has(id)) {
            // A copy from Prepare goes first. The last branch is also the regular way for a temp
            // file that is to be moved, which Prepare left alone.
            id = copy             ? images.AddNewCopy(std::move(*copy))
                 : IsReferredTo() ? images.AddFileReference(file.GetPath(), file.GetPassword(), file.IsPdfSource())
                                  // or what was found has gone meanwhile
                                  : images.AddFileCopy(file.GetOpenedPath(), file.GetPassword(), file.IsPdfSource(),
                                                       IsMoved() ? ESourceFile::Move : ESourceFile::Copy);
        }
        // Set only when the source is in, so a failed first registration leaves it false and
        // AddPages can still pass over the file.
        wasRegistered = true;
    }
    bool WasRegistered() const noexcept { return wasRegistered; }
    /// While there are pages to come, the file stays even when somebody deletes those that are there.
    void Hold() {
        // A file with one page has none to come. The hold ends with this object, when AddPages is
        // through with the file.
        if (!held && file.GetPages().size() > 1) {
            held.emplace(document, id);
        }
    }

    const VObj::CGuid& GetId() const noexcept { return id; }
    /// Nothing for a file whose pictures are made later.
    const std::optional<CPreparedImageInfo>& GetPicture() const noexcept { return picture; }

    /// Of a PDF file, when they are wanted.
    VObj::CArray<VObj::CUnicodeString> fontNames;

private:
    CBatch& document;
    const CFile& file;
    std::optional<CPreparedImageInfo> picture;
    std::optional<CBatchSourceImagesCollection::CNewCopy> copy;
    std::optional<CBatchSourceImageLock> held;
    VObj::CGuid id;
    bool wasRegistered = false;

    /// What is temporary would be gone some day.
    bool IsReferredTo() const {
        const TSourceImageMode mode = document.GetSettings().sourceImageMode;
        const bool isCopied = mode == TSourceImageMode::CopyAll ||
                              (mode == TSourceImageMode::CopyPdfOnly && file.GetKind() == TAddedFileKind::Pdf);
        // With CopyPdfOnly, a PDF file is copied and a single-page TIFF is referred to, but the
        // same TIFF is not referred to if it is temporary. A converted SVG is never referred to,
        // whatever the mode.
        return !isCopied && !file.IsTemporary() && file.GetKind() != TAddedFileKind::ConvertedSvg;
    }
    // Being temporary is not enough: a file that TempFile does not recognise is copied and stays
    // where it is.
    bool IsMoved() const { return file.IsTemporary() && VObj::TempFile::IsTempFile(file.GetOpenedPath()); }
};

CBatchImageAdder::CBatchImageAdder(CBatch& pagesDocument, const CAddImagesParams& params, const CNamedSource* source)
    : document(pagesDocument),
      host(params),
      sourceImageParams(params.sourceImageParams),
      namedSource(source != nullptr ? std::make_unique<const CNamedSource>(*source) : nullptr),
      creator(document) {
    // `source` is read only when namedSource is set, so a null pointer passes the check, while a
    // source with an empty name or a null id does not.
    Verify(document.IsOpen() && (!namedSource || (!source->name.empty() && !source->id.IsNull())));
    creator.SetInsertBefore(params.before);
}

// Files

CDocumentPagesArray CBatchImageAdder::AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths) {
    const CProcessingStepScope step(host.GetCallback());
    // Cancelling while the files are opened gives an empty result, as no page has been made by
    // then.
    if (!VObj::Swallow<VObj::CUserException>([&] { OpenFiles(paths); })) {
        return {};
    }
    // Counts only the files that were opened; those that failed are not in `files`.
    progress.fileCount = static_cast<int32_t>(files.size());
    for (std::unique_ptr<CFile>& file : files) {
        if (host.IsCancelled()) {
            // Pages made before the cancellation stay in the document and are returned.
            break;
        }
        AddPages(*file);
        // Destroys the holder as soon as its pages are made instead of keeping all to the end. The
        // entry stays behind as null, so the list can't be gone through again.
        file.reset();
        ++progress.filesDone;
        host.ReportProgress(progress);
    }
    return std::move(pages);
}

void CBatchImageAdder::OpenFiles(const VObj::CArray<VObj::CUnicodeString>& paths) {
    for (const VObj::CUnicodeString& path : paths) {
        if (host.IsCancelled()) {
            VObj::ThrowUserException();
        }
        auto file = std::make_unique<CFile>(VObj::FileSystem::CanonicalizePath(path), namedSource != nullptr);
        try {
            file->Open(host);
        } catch (const VObj::CUserException&) {
            // Cancelling is no failure of the file, so it goes up to AddImageFiles without a
            // report.
            throw;
        } catch (const VObj::CException&) {
            // When nobody listens this throws, which ends the call before any page is made.
            host.ReportFileError(path, file->IsTemporary(), file->GetOpenedPath());
            continue;
        }
        // Stands outside the try block, so a failure while asking ends the call and is not
        // reported as a file that can't be opened.
        file->AskForPages(host);
        progress.pageCount += static_cast<int32_t>(file->GetPages().size());
        files.push_back(std::move(file));
    }
}

void CBatchImageAdder::AddPages(const CFile& file) {
    if (file.GetPages().empty()) {
        return;
    }
    std::optional<CSource> source;
    try {
        source.emplace(document, file);
        VObj::CBytes pdfIdentity;
        const auto holder = VObj::Make<CPdfDocumentHolder>();
        // When OpenWithPassword returns false the file is still added, but with an empty identity
        // and without metadata or font names.
        if (file.IsPdfSource() &&
            holder->OpenWithPassword(file.GetOpenedPath(), file.GetPassword(), host.GetCallback())) {
            PdfService::IPdfDocument& pdf = *holder->GetDocument();
            pdfIdentity = pdf.GetIdentifiers().current;
            TakeMetadata(pdf);
            if (HasOption(document, TImagePreprocessOptions::ExtractPdfFontNames)) {
                source->fontNames = pdf.GetFontNames();
            }
        }
        // Closed before Prepare copies the file and before Register may move it.
        holder->Close();
        source->Prepare(std::move(pdfIdentity));
    } catch (const VObj::CException& exception) {
        if (ConcernsAllFiles(document, exception)) {
            throw;
        }
        return PassOver(file);
    }
    AddPages(file, *source);
}

/// Called while the file's failure is being handled.
void CBatchImageAdder::PassOver(const CFile& file) {
    // Takes off all pages of the file, which is right only while none of them has been made. With
    // 10 pages expected and a failed file of 4, the count falls to 6.
    progress.pageCount -= static_cast<int32_t>(file.GetPages().size());
    host.ReportFileError(file.GetPath(), file.IsTemporary(), file.GetOpenedPath());
}

void CBatchImageAdder::AddPages(const CFile& file, CSource& source) {
    for (const int32_t index : file.GetPages()) {
        if (host.IsCancelled()) {
            // AddImageFiles still counts this file as done and reports it, then its own check ends
            // the loop.
            return;
        }
        // Asks the host for names and storage mode before AddPage takes the lock, so others need
        // not wait for the answers.
        CPageCreateData data = Describe(file, index, source);
        try {
            pages.push_back(AddPage(file, source, std::move(data)));
        } catch (const VObj::CException& exception) {
            // Once the source is registered, pages of this file may exist, so it can't be passed
            // over and the failure ends the call. Before that there are none, and PassOver can
            // take back the whole page count.
            if (source.WasRegistered() || ConcernsAllFiles(document, exception)) {
                throw;
            }
            return PassOver(file);  // it has gone meanwhile
        }
        ++progress.pagesDone;
        // The report for the last page is left to AddImageFiles, which sends it together with the
        // new file count.
        if (index != file.GetPages().back()) {
            host.ReportProgress(progress);
        }
    }
}

VObj::CPtr<CBatchPage> CBatchImageAdder::AddPage(const CFile& file, CSource& source, CPageCreateData data) {
    CBatchLock lock(document);
    // Declared after the lock and so destroyed before it: if anything below throws, the unused
    // source images are removed while the document is still locked.
    VObj::CRollback forgetting([this] { document.RemoveUnusedSourceImages(); });
    source.Register();
    if (!source.GetId().IsNull()) {
        data.sourceImage = {source.GetId(), data.indexInSource, file.GetPassword()};
        // Has to happen before the lock is released, as from then on others can delete the page
        // just made.
        source.Hold();
    }
    // The page being made is counted too: with 10 in all and 3 done, 7 are expected. Files that
    // were passed over are already taken off.
    creator.ExpectPages(progress.pageCount - progress.pagesDone);
    VObj::CPtr<CBatchPage> page = creator.CreatePage(data);
    if (file.IsPdfSource()) {
        CSourcePdfs& pdfs = document.ChangeSourcePdfs();
        pdfs.fontNames.AddPageFontNames(page->GetId(), source.fontNames);
        if (HasOption(document, TImagePreprocessOptions::ExtractPdfAttachments)) {
            pdfs.attachments->ExtractPageAttachments(*page);
        }
    }
    forgetting.Commit();
    lock.Unlock();
    return page;
}

CPageCreateData CBatchImageAdder::Describe(const CFile& file, int32_t page, const CSource& source) {
    CPageCreateData data;
    // All pages of temporary files share the one given name and group, so the host is not asked
    // for a name that would show the temporary path.
    if (namedSource) {
        data.creationKind = TPageCreationKind::NamedFile;
        data.sourceName = namedSource->name;
        data.sourceGroupId = namedSource->id;
    } else {
        data.creationKind = GetCreationKind(file.GetKind());
        data.sourceName = host.GetSourceName(file.GetPath());
        data.sourceGroupId = file.GetSourceGroupId();
    }
    data.indexInSource = page;
    data.sourceImageParams = sourceImageParams;
    // Each page gets a copy of the prepared picture, since the source is used again for the next
    // page.
    data.preparedImage = source.GetPicture().value_or(CPreparedImageInfo());
    if (file.IsPdfSource()) {
        data.preparedImage.textLayerType = static_cast<int32_t>(ETextLayerType::Unknown);
        if (!HasOption(document, TImagePreprocessOptions::IgnorePdfAuxData)) {
            data.preparedImage.facts.auxData = {CGuidBasedIdentifier(file.GetDocumentId()), page};
        }
    }
    data.storageMode = host.GetStorageMode({file.GetPath(), page, sourceImageParams, file.GetImageFormat()});
    return data;
}

/// A document that says nothing of itself yet takes over what the PDF file says.
void CBatchImageAdder::TakeMetadata(PdfService::IPdfDocument& pdf) {
    IDocumentMetadata& metadata = *document.GetOptions().GetDocumentMetadata();
    // Looked at without the lock first, and once more under it below, because somebody else may
    // fill the metadata in between. The first PDF file with something to say therefore wins.
    if (!metadata.IsEmpty()) {
        return;
    }
    const PdfService::CPdfInformation information = pdf.GetInformation();
    IDocumentMetadata::Dictionary dictionary;
    for (const auto& [key, value] : information.others) {
        dictionary.emplace(VObj::ToUtf8(key), value);
    }
    const std::pair<const char*, const VObj::CUnicodeString&> entries[] = {{"Author", information.author},
                                                                           {"Keywords", information.keywords},
                                                                           {"Subject", information.subject},
                                                                           {"Title", information.title},
                                                                           {"Producer", information.producer},
                                                                           {"Creator", information.creator},
                                                                           {"CreationDate", information.creationDate},
                                                                           {"ModDate", information.modificationDate}};
    for (const auto& [key, value] : entries) {
        if (!value.empty()) {
            // A named entry replaces one with the same key among the others: with "Title" as
            // "Draft" there and "Report" here, "Report" is kept. An empty value is skipped and
            // leaves "Draft" in place.
            dictionary.insert_or_assign(key, value);
        }
    }
    if (dictionary.empty()) {
        return;
    }
    CBatchLock lock(document);
    // Comes before the second check, so that it judges the stored metadata and not what was known
    // before the lock.
    document.FollowStoredMetadata();
    if (metadata.IsEmpty()) {
        CDocumentMetadata::FillFromPdfInfo(metadata, dictionary);
        document.SaveOptions();
    }
    lock.Unlock();
}

// Pictures from memory

CPageCreateData CBatchImageAdder::DescribePicture(TPageCreationKind kind) {
    CPageCreateData data;
    data.creationKind = kind;
    // A picture from memory has no path, so the host gets an empty one in each of these calls.
    data.sourceGroupId = host.CreateSourceGroup({});
    data.sourceName = host.GetSourceName({});
    data.indexInSource = 0;
    data.sourceImageParams = sourceImageParams;
    data.storageMode = host.GetStorageMode({.path = {}, .sourceImageParams = sourceImageParams});
    return data;
}

VObj::CPtr<CBatchPage> CBatchImageAdder::AddBitmap(const Image::IImage& image) {
    const CProcessingStepScope step(host.GetCallback());
    CPageCreateData data = DescribePicture(TPageCreationKind::Bitmap);
    data.preparedImage.facts.sourceInfo = MakeSourceImageInfo(image, nullptr, data.creationKind);
    // Made before the lock is taken, as Prepare does for files.
    auto copy = document.GetSourceImages().MakeNewCopy(image);
    CBatchLock lock(document);
    VObj::CRollback forgetting([this] { document.RemoveUnusedSourceImages(); });
    // The rollback is already in place, so a failure in CreatePage does not leave this copy behind
    // without a page.
    data.sourceImage = {document.ChangeSourceImages().AddNewCopy(std::move(copy)), data.indexInSource, {}};
    VObj::CPtr<CBatchPage> page = creator.CreatePage(data);
    forgetting.Commit();
    lock.Unlock();
    return page;
}

VObj::CPtr<CBatchPage> CBatchImageAdder::AddImageDocument(const CAddedImageDocument& added) {
    const CProcessingStepScope step(host.GetCallback());
    CPageCreateData data = DescribePicture(TPageCreationKind::ImageDocument);
    // Replaces the whole of preparedImage, so it has to come before the facts from elsewhere are
    // filled in below.
    data.preparedImage = PreparePicture(added.document);
    if (added.auxData) {
        data.preparedImage.facts.auxData = {CGuidBasedIdentifier(host.GetDocumentId({})), added.auxPageIndex};
        data.auxData = added.auxData;
    }
    // The user, workstation, session and time are those of the given event and not of this call.
    if (const auto& event = added.createEvent) {
        data.createEvent = CBatchPageCreateEvent{
            .creationKind = event->GetCreationKind(),
            .sourceFilePath = event->GetSourceFilePath(),
            .sourceFileIndex = event->GetSourceFileIndex(),
            .sourceImageParams = event->GetSourceImageParams(),
            .textLayerType = event->GetTextLayerType(),
            .event = {std::make_shared<const CBatchUser>(CBatchUser{.userName = event->GetUserName(),
                                                                    .workstationName = event->GetWorkstationName(),
                                                                    .sessionId = event->GetSessionId()}),
                      event->GetTime()},
            .storageMode = event->GetStorageMode()};
    }
    if (const auto& info = added.sourceImageInfo) {
        // Takes the place of the source facts that PreparePicture read from the picture.
        data.preparedImage.facts.sourceInfo = CBatchPageSourceImageInfo{.size = info->GetSize(),
                                                                        .resolution = info->GetResolution(),
                                                                        .fileFormat = info->GetFileFormat(),
                                                                        .flagA = info->GetFlagA(),
                                                                        .flagB = info->GetFlagB()};
    }
    // No rollback is needed here, as the picture adds no source image to the document.
    CBatchLock lock(document);
    VObj::CPtr<CBatchPage> page = creator.CreatePage(data);
    lock.Unlock();
    return page;
}

}  // namespace Kavari
