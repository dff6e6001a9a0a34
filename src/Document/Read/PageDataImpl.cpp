#include "Document/Read/PageDataImpl.h"

#include "Document/Batch/Batch.h"
#include "Document/Image/PreprocessingHistory.h"
#include "Document/Image/SafeImageDocumentCreationParams.h"
#include "Document/Image/SourceImageFile.h"
#include "Document/Read/PageSessionHolder.h"

#include <AuxInfo/IDocumentAuxData.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

CBatchPageDataTranslator& CPageDataImpl::Translator() const {
    Verify(translator != nullptr);
    return *translator;
}

void CPageDataImpl::Attach(CBatchPageDataTranslator& pageTranslator) {
    Verify(isInSet && translator == nullptr);
    translator = &pageTranslator;
}

void CPageDataImpl::Detach() noexcept {
    translator = nullptr;
    sourcePicture.reset();
    creationParams = nullptr;
}

VObj::CPtr<CImageDocument> CPageDataImpl::LoadPicture() const {
    IPageProcessingData& source = Translator().GetSource();
    CImageLoadData& image = source.GetImageLoadData();
    return image.HasImage() ? image.GetImageDocument(source.GetDocumentOptions()) : nullptr;
}

VObj::CPtr<ImageDocument::IImageDocument> CPageDataImpl::GetImageDocument() {
    const auto picture = LoadPicture();
    return picture ? picture->GetImageDocument() : nullptr;
}

VObj::CPtr<ImageDocument::IImageDocument> CPageDataImpl::ReadSourcePicture() const {
    const auto picture = LoadPicture();
    if (!picture || !IsAsPreprocessed(Attributes().picture.history, *picture->GetImageDocument())) {
        return nullptr;
    }
    if (readSource) {
        return readSource();
    }
    IPageProcessingData& source = Translator().GetSource();
    const VObj::CUnicodeString& path = source.GetImageLoadData().GetSourceImagePath();
    if (!VObj::FileSystem::AccessFile(path)) {
        return nullptr;
    }
    const CBatchPageSourceImageRef& place = Attributes().sourceImage;
    const auto file = OpenSourceImageFile(path, place.password, source.GetDocumentOptions());
    return place.pageIndex < file->GetPageCount()
               ? MakeImageDocument(file->GetPageImage(place.pageIndex))->GetImageDocument()
               : nullptr;
}

VObj::CPtr<ImageDocument::IImageDocument> CPageDataImpl::GetSourceImageDocument() {
    if (!sourcePicture) {
        sourcePicture = ReadSourcePicture();
    }
    return *sourcePicture;
}

const ImageDocument::CDocumentCreationParams* CPageDataImpl::GetImageDocumentCreationParams() {
    if (!creationParams) {
        if (const auto picture = GetImageDocument()) {
            const CBatchPageAttributesBase& record = Attributes();
            CKnownImageContent content;
            if (record.picture.content) {
                content = {record.picture.content->form, record.picture.content->type};
            }
            creationParams = CreateSafeImageDocumentCreationParams(
                VObj::CPtr<IDocumentOptions>(&Translator().GetSource().GetDocumentOptions()), *picture, content,
                static_cast<ETextLayerType>(record.createEvent.textLayerType),
                record.picture.sourceInfo ? static_cast<TRotationType>(record.picture.sourceInfo->value)
                                          : TRotationType::Unknown);
        }
    }
    return creationParams ? &creationParams->values : nullptr;
}

VObj::CPtr<Image::ICoordinatesConverter> CPageDataImpl::GetCoordinatesConverter() {
    const auto picture = LoadPicture();
    return picture ? picture->GetCoordinatesConverter() : nullptr;
}

const CBatchPageImageFormat& CPageDataImpl::GetFormat() const {
    if (!Attributes().picture.format) {
        LoadPicture();  // makes it known
    }
    static constexpr CBatchPageImageFormat unknown{};
    return Attributes().picture.format ? *Attributes().picture.format : unknown;
}

bool CPageDataImpl::HasForm(TImageContentForm form) const {
    return Attributes().picture.content && Attributes().picture.content->form == form;
}

bool CPageDataImpl::IsStretchedTwice() {
    return std::ranges::any_of(Attributes().picture.history.GetEntries(), [](const auto& entry) {
        return entry.isActive && entry.kind == TImageModificationKind::StretchedTwice;
    });
}

VObj::CPtr<TextLayout::ITextStorage> CPageDataImpl::GetTextStorage() {
    return Translator().GetItem<TextLayout::ITextStorage>(TDocumentPageDataType::TextStorage);
}

VObj::CPtr<TextLayout::ITextVariantsStorage> CPageDataImpl::GetTextVariantsStorage() {
    return Translator().GetItem<TextLayout::ITextVariantsStorage>(TDocumentPageDataType::TextVariantsStorage);
}

VObj::CPtr<IPropertySet> CPageDataImpl::GetLayoutProperties() {
    return Translator().GetItem<IPropertySet>(TDocumentPageDataType::LayoutProperties);
}

VObj::CPtr<TextLayout::IPageStructure> CPageDataImpl::GetPageStructure() {
    return Translator().GetItem<TextLayout::IPageStructure>(TDocumentPageDataType::PageStructure);
}

VObj::CPtr<TextLayout::IPageStructure> CPageDataImpl::GetPageStructureForRead() {
    if (translator != nullptr) {
        return GetPageStructure();
    }
    Verify(static_cast<bool>(page));
    auto copy = page->CopyItem<TextLayout::IPageStructure>(TDocumentPageDataType::PageStructure);
    return copy ? copy : VObj::CreateObject<TextLayout::IPageStructure>(u"Text::PageStructure");
}

VObj::CPtr<AuxInfo::IPageAuxData> CPageDataImpl::GetSourceAuxData() {
    if (!page) {
        IPageProcessingData& source = Translator().GetSource();
        return fileSessions != nullptr
                   ? fileSessions->FindSourceAuxData(source.GetImageLoadData(), source.GetDocumentOptions())
                   : nullptr;
    }
    Verify(!page->IsDeleted());
    if (page->IsLockHeld()) {
        return page->GetSourceAuxData();
    }
    CBatch& document = dynamic_cast<CBatch&>(page->GetDocument());
    return document.GetPageSessionHolder().FindSourceAuxData(CImageLoadData(*page, false), document.GetOptions());
}

int32_t CPageDataImpl::GetSourceAuxDataPageIndex() {
    return Attributes().picture.auxData.pageIndex;
}

}  // namespace Kavari
