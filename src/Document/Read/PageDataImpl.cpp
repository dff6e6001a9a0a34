#include "Document/Read/PageDataImpl.h"

#include "Document/Pages/PageLocks.h"
#include "Document/Records/ImageModifications.h"

#include <AuxInfo/IDocumentAuxData.h>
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

VObj::CPtr<CImageDocument> CPageDataImpl::LoadPicture() const {
    IPageProcessingData& source = Translator().GetSource();
    CImageLoadData& image = source.GetImageLoadData();
    return image.HasImage() ? image.GetImageDocument(source.GetDocumentOptions()) : nullptr;
}

VObj::CPtr<ImageDocument::IImageDocument> CPageDataImpl::GetImageDocument() {
    const auto picture = LoadPicture();
    return picture ? picture->GetImageDocument() : nullptr;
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
        return nullptr;
    }
    Verify(!page->IsDeleted());
    CBatchPagesLock lock(*page);
    return page->GetSourceAuxData();
}

int32_t CPageDataImpl::GetSourceAuxDataPageIndex() {
    return Attributes().picture.auxData.pageIndex;
}

}  // namespace Kavari
