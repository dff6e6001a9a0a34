/// The stored form:
///
///     picture             ImageDocument.cpp
///     what is known       PictureFacts.cpp
///     preview             version 1; bool, true when there is one, then the image as the engine writes it; its
///                         coordinates converter as an object, which may be null
///     text layer type     int32

#include "Document/Image/PreparedImageInfo.h"

#include "Document/Image/PageProcessingData.h"
#include "Options/Translators/ImageValues.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

// An empty recorder is allowed and leaves the history as it is.
void Record(CBatchPageImageModifications& history, const CImageModificationRecorder& record) {
    if (record) {
        record(history);
    }
}

// Storing and loading share the first lines: the flag is written from the preview in one case and
// overwritten from the archive in the other. The size isn't stored and is reset on loading.
void SerializePreview(VObj::CArchive& archive, CPagePreview& preview) {
    archive.SerializeVersion(1, 1);
    bool hasImage = static_cast<bool>(preview.image);
    archive.Serialize(hasImage);
    // A function, so that the tools are created only when there is an image to read or write.
    const auto tools = [] {
        return VObj::CreateObject<Image::IImageSerializationTools>(u"Image.ImageSerializationTools");
    };
    if (archive.IsLoading()) {
        preview.image = hasImage ? tools()->LoadImage(archive) : nullptr;
        preview.companion = archive.ReadObject(VObj::IsKindOf<Image::ICompoundCoordinatesConverter>);
        preview.size = {};
    } else {
        if (hasImage) {
            tools()->StoreImage(*VObj::As<Image::IImage>(preview.image), archive);
        }
        archive.WriteObject(preview.companion.Get());
    }
}

}  // namespace

// Copies what the record knows, so later changes to these facts don't reach the page. The preview
// isn't touched.
void CPreparedImageInfo::InitFromAttributes(VObj::CPtr<CImageDocument> document,
                                            const CBatchPageAttributesBase& attributes) {
    Verify(static_cast<bool>(document));
    imageDocument = std::move(document);
    facts = attributes.picture;
    textLayerType = attributes.createEvent.textLayerType;
}

void CPreparedImageInfo::InitFromPage(IPageProcessingData& page, const CImageModificationRecorder& record) {
    // Has to come before the record is copied: loading may add the picture's format and source
    // information to those same attributes.
    VObj::CPtr<CImageDocument> document = page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions());
    InitFromAttributes(std::move(document), page.GetAttributes());
    Record(facts.history, record);
}

// Starts from the page's old facts and then replaces what the new picture changes. The new text
// layer type takes the place of the recorded one.
void CPreparedImageInfo::InitFromPreprocessing(IPageProcessingData& page, VObj::CPtr<CImageDocument> newDocument,
                                               CPagePreview newPreview, int32_t newTextLayerType,
                                               const CImageModificationRecorder& record) {
    using Expert = CBatchPageImageModificationsExpert;
    // Taken before the document is moved away below; it is still needed for the format and the
    // content.
    const VObj::CPtr<ImageDocument::IImageDocument> image = newDocument->GetImageDocument();
    // Refers to the page's own record. The recorder below changes only the copy in `facts`, so the
    // old history stays available for the comparison at the end.
    const CBatchPageAttributesBase& old = page.GetAttributes();
    InitFromAttributes(std::move(newDocument), old);
    facts.format = GetImageFormat(*image);
    preview = std::move(newPreview);
    textLayerType = newTextLayerType;
    Record(facts.history, record);

    // Known content is kept. The history must be recorded by now, because the Preprocess step
    // looked for here may be the one just added.
    if (!facts.content && Expert(facts.history).HasActiveModification(TImageModificationKind::Preprocess)) {
        facts.content = GetImageContent(*image);
    }
    // Where the texts of a PDF file stand is known for its own picture only.
    if (textLayerType == 0 || Expert::HasNewGeometryChanges(old.picture.history, facts.history)) {
        // Dropped for text layer type 0 whatever the history says, and for other types once the
        // new history has changed the geometry, as the positions would no longer match the
        // picture.
        facts.auxData = {};
    }
}

// Loading reads into an existing document, so an empty one is made first. For storing, one of the
// Init methods must have set it. The order of the fields is the stored form.
void CPreparedImageInfo::Serialize(VObj::CArchive& archive) {
    if (archive.IsLoading()) {
        imageDocument = VObj::Make<CImageDocument>();
    }
    archive.Serialize(*imageDocument, facts);
    SerializePreview(archive, preview);
    archive.Serialize(textLayerType);
}

// Read from the document itself, so it holds for a picture just made as well as for a loaded one.
// The color type is kept as a plain number.
CBatchPageImageFormat GetImageFormat(const ImageDocument::IImageDocument& document) {
    return {document.GetSize(), document.GetResolution(), static_cast<int32_t>(document.GetColorType())};
}

// The engine's values are translated into the library's own through the pair tables.
CImageContent GetImageContent(const ImageDocument::IImageDocument& document) {
    return {ImageTypePairs.ToOwn(document.GetContentType()), ImageFormPairs.ToOwn(document.GetContentForm())};
}

}  // namespace Kavari
