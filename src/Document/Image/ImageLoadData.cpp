/*
 * Finds the picture of a page, either in the page's storage or, while no edit is active, in its
 * source file. GetImageDocument keeps what it finds in `document`, so loading happens once, and on
 * the way it fills in the format and source information that `attributes` lacks. GetSourceImage
 * chooses between the file and the page's picture, and compares their pixels when the file lies
 * outside the document's folder. An object read from an archive has neither storage nor picture
 * and gets both again from its folder, page id and storage mode.
 */
#include "Document/Image/ImageLoadData.h"

#include "Document/Batch/BatchSourceImages.h"
#include "Document/Image/ImageDocumentContainer.h"
#include "Document/Image/PreparedImageInfo.h"
#include "Document/Image/SourceImageFile.h"
#include "Document/Page/BatchPage.h"
#include "Document/Records/PageImage.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

// Compares what can be seen, row by row: first the whole 32-bit words, then the bits that are left
// over. Padding after the last pixel of a row doesn't count, nor does the lowest byte of a color
// pixel.
bool ShowSame(const Image::IImage& one, const Image::IImage& other) {
    const Image::CPixels a = one.GetPixels();
    const Image::CPixels b = other.GetPixels();
    if (a.type != b.type || a.size != b.size) {
        return false;
    }
    constexpr int32_t wordBits = 32;
    const int32_t pixelBits = a.type == Image::EColorType::BlackAndWhite ? 1
                              : a.type == Image::EColorType::Gray        ? 8
                                                                         : wordBits;
    const uint32_t used = a.type == Image::EColorType::Color ? 0xFFFFFF00 : ~0U;
    // A black-and-white row of 70 pixels has 70 / 32 = 2 whole words and 70 - 64 = 6 bits left. A
    // gray row of 10 pixels has 10 / 4 = 2 words and 80 - 64 = 16 bits left. Color rows never
    // leave a rest.
    const int32_t wholeWords = a.size.width / (wordBits / pixelBits);
    const int32_t restBits = a.size.width * pixelBits - wholeWords * wordBits;
    const auto isSame = [used](uint32_t word, uint32_t otherWord) { return ((word ^ otherWord) & used) == 0; };
    for (int32_t y = 0; y < a.size.height; ++y) {
        const uint32_t* const row = a.Row(y);
        const uint32_t* const otherRow = b.Row(y);
        // The pixels of the last, partly used word sit in its high bits, so with 6 bits left the
        // shift by 26 drops the padding. The test for a rest comes first: without one there may be
        // no further word in the row, and a shift by 32 would be undefined.
        if (!std::equal(row, row + wholeWords, otherRow, isSame) ||
            (restBits > 0 && (row[wholeWords] ^ otherRow[wholeWords]) >> (wordBits - restBits) != 0)) {
            return false;
        }
    }
    return true;
}

/// As pages show it: the pixels of many faxes aren't square.
CImageLoadData::CSourceImage WithSquarePixels(const VObj::CPtr<Image::IImage>& image) {
    const VObj::CPtr<Image::IImageInfo> info = image->GetInfo();
    // Equal resolutions mean square pixels already. The null converter then tells the caller that
    // the image is the source page itself.
    if (info->GetHorizontalResolution() == info->GetVerticalResolution()) {
        return {image, nullptr};
    }
    const VObj::CPtr<CImageDocument> made = MakeImageDocument(image);
    return {made->GetImageDocument()->GetImage(), made->GetCoordinatesConverter()};
}

}  // namespace

// The initializer of `auxData` reads `attributes`, which works because that field is declared
// earlier in the class. Keep that order.
CImageLoadData::CImageLoadData(CBatchPage& page, bool forgetsPictureStorage)
    : folder(page.GetDocument().GetFolder()),
      pageId(page.GetId()),
      storageMode(page.GetStorageMode()),
      attributes(page.GetAttributes()),
      sourceImagePath(page.GetSourceImagePath()),
      forgetsStorage(forgetsPictureStorage),
      auxData(attributes.flags.Has(TPageFlag::HasAuxData) ? page.GetItemBuffered(TDocumentPageDataType::AuxData)
                                                          : nullptr),
      storage(&page.GetDataStorage()),
      document(page.FindLoadedImage()) {}

// Folder and storage aren't taken over: the picture is at hand, so GetImageDocument answers with
// it before it would need them. Only the facts about the picture change, the rest of the record
// stays that of the source.
CImageLoadData::CImageLoadData(const CImageLoadData& source, const CPreparedImageInfo& image)
    : pageId(source.pageId),
      storageMode(source.storageMode),
      attributes(source.attributes),
      sourceImagePath(source.sourceImagePath),
      auxData(source.auxData),
      document(image.imageDocument) {
    Verify(!document->IsEmpty());
    attributes.picture = image.facts;
}

bool CImageLoadData::HasImageWithoutSource() const {
    return document || attributes.flags.Has(TPageFlag::HasImage);
}

// Steps in the history that aren't active don't matter here; a single active one means that the
// file no longer shows what the page does.
bool CImageLoadData::CanUseSourceFileDirectly() const {
    const CBatchPageImageModifications& history = attributes.picture.history;
    return !attributes.sourceImage.IsEmpty() && !CBatchPageImageModificationsExpert(history).HasActiveModifications();
}

VObj::CPtr<CImageDocument> CImageLoadData::GetImageDocument(const IDocumentOptions& options) {
    if (document) {
        return document;
    }
    VObj::CPtr<CImageDocument> found;
    if (attributes.flags.Has(TPageFlag::HasImage)) {
        try {
            found = LoadStoredImage();
        } catch (const VObj::CException& exception) {
            // Only a lost picture is made good, and only if no edits are lost with it. Other
            // failures go on to the caller, since the stored picture may still be there.
            if (!IsPictureLost(exception) || !CanUseSourceFileDirectly()) {
                throw;
            }
            VObj::Warning(exception);
        }
    }
    // Reached without a picture in two cases: the page never had one, or the stored one is lost
    // and the source can stand in for it.
    if (!found) {
        found = MakeFirstImage(options);
    }
    // A format that the record already has is kept; only a missing one is taken from the loaded
    // picture.
    if (!attributes.picture.format) {
        attributes.picture.format = GetImageFormat(*found->GetImageDocument());
    }
    document = std::move(found);
    return document;
}

VObj::CPtr<CImageDocument> CImageLoadData::LoadStoredImage() {
    // Null after loading from an archive. The page's folder is then opened anew from the values
    // that were serialized.
    if (!storage) {
        storage = VObj::Make<CBatchPageFileDataStorage>(VObj::FileSystem::MergePath(folder, GetPageFolderName(pageId)),
                                                        pageId, storageMode, nullptr);
    }
    const CPageImage image = storage->LoadImage();
    if (forgetsStorage) {
        ReleaseImageDocumentStorage(image.document);
    }
    return VObj::Make<CImageDocument>(image.document, image.baseConverter.Get());
}

VObj::CPtr<CImageDocument> CImageLoadData::MakeFirstImage(const IDocumentOptions& options) {
    if (!CanUseSourceFileDirectly()) {
        VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, u"The page has no picture.");
    }
    VObj::CPtr<CImageDocument> made = MakeImageDocument(ReadSourceFile(options));
    // Set only after reading and making have succeeded. GetSourceImage also reads the file, but
    // leaves this flag alone when it does so directly, because that image doesn't become the
    // page's picture.
    isNew = true;
    return made;
}

VObj::CPtr<Image::IImage> CImageLoadData::ReadSourceFile(const IDocumentOptions& options) {
    const auto file = OpenSourceImageFile(sourceImagePath, attributes.sourceImage.password, options);
    // Page indexes start at 0: in a file of 3 pages, index 2 is the last that passes and 3 ends in
    // the error.
    if (attributes.sourceImage.pageIndex >= file->GetPageCount()) {  // somebody has replaced the file
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, sourceImagePath);
    }
    VObj::CPtr<Image::IImage> image = file->GetPageImage(attributes.sourceImage.pageIndex);
    // Filled by the first reading only, so later ones don't replace what the record says of the
    // source.
    if (!attributes.picture.sourceInfo) {
        attributes.picture.sourceInfo = MakeSourceImageInfo(*image, file.Get(), attributes.createEvent.creationKind);
    }
    return image;
}

CImageLoadData::CSourceImage CImageLoadData::GetSourceImage(const IDocumentOptions& options) {
    const bool canUseSource = CanUseSourceFileDirectly();
    // True for a source file that lies directly in the document's folder. Such a file is used
    // without comparing it.
    const bool isCopy = VObj::FileSystem::CmpNames(VObj::FileSystem::GetDrivePath(sourceImagePath), folder) == 0;
    // A page without a picture has nothing to compare the file with, so the file decides there
    // too.
    if (canUseSource && (isCopy || !HasImageWithoutSource())) {
        return WithSquarePixels(ReadSourceFile(options));
    }
    const VObj::CPtr<CImageDocument> picture = GetImageDocument(options);
    const VObj::CPtr<Image::IImage> shown = picture->GetImageDocument()->GetImage();
    // A file that the document only refers to may be gone by now, or hold the next scan. What the page has shown stays.
    CSourceImage source;
    // The file's page gets square pixels before the comparison, since the page's first picture was
    // made in the same way. A failed reading and a different picture both lead to the page's own
    // picture below.
    if (canUseSource && VObj::Swallow<VObj::CException>([&] { source = WithSquarePixels(ReadSourceFile(options)); }) &&
        ShowSame(*source.image, *shown)) {
        return source;
    }
    return {shown, picture->GetCoordinatesConverter()};
}

// The record has to go before the aux data, because its flag decides on loading whether they
// follow. `isNew` isn't written.
void CImageLoadData::Serialize(VObj::CArchive& archive) {
    archive.Serialize(folder, pageId, storageMode, attributes, sourceImagePath, forgetsStorage);
    if (attributes.flags.Has(TPageFlag::HasAuxData)) {
        archive.Serialize(auxData);
    }
    if (archive.IsLoading()) {
        storage = nullptr;
        document = nullptr;
    }
}

// One image has to give exactly one document; any other number stops here.
VObj::CPtr<CImageDocument> MakeImageDocument(const VObj::CPtr<Image::IImage>& image) {
    const auto creator =
        VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator");
    const auto documents = creator->Create(image, CreateImageCopyCreationParams(*image->GetInfo()).Get());
    Verify(documents.size() == 1);
    return VObj::Make<CImageDocument>(documents.front());
}

bool ShouldWriteImageToDisk(VObj::CSize size) {
    constexpr VObj::CSize paper{2480, 3507};  // A4 at 300 dots per inch
    // Both sides have to exceed the limit: 2481 x 3508 goes through the disk, but 2480 x 5000
    // doesn't, nor does 3508 x 2480. The option sends pictures of any size that way.
    return (size.width > paper.width && size.height > paper.height) ||
           GetKavariOptions()->GetAttributes().Has(TKavariOptions::BGProcessWriteImageToDisk);
}

}  // namespace Kavari
