#include "Document/Read/PageDataImpl.h"

#include "Document/Records/ImageModifications.h"

#include <AuxInfo/IDocumentAuxData.h>

namespace Kavari {

using VObj::Verify;

CBatchPageDataTranslator& CPageDataImpl::Translator() const {
    Verify(translator != nullptr);
    return *translator;
}

VObj::CPtr<CImageDocument> CPageDataImpl::LoadPicture() const {
    IPageProcessingData& source = Translator().GetSource();
    auto picture = source.GetImageLoadData().GetImageDocument(source.GetDocumentOptions());
    Verify(static_cast<bool>(picture));
    return picture;
}

VObj::CPtr<ImageDocument::IImageDocument> CPageDataImpl::GetImageDocument() {
    return LoadPicture()->GetImageDocument();
}

VObj::CPtr<Image::ICoordinatesConverter> CPageDataImpl::GetCoordinatesConverter() {
    return LoadPicture()->GetCoordinatesConverter();
}

const CBatchPageImageFormat& CPageDataImpl::GetFormat() const {
    if (!Attributes().imageFormat) {
        LoadPicture();  // makes it known
    }
    Verify(Attributes().imageFormat.has_value());
    return *Attributes().imageFormat;
}

bool CPageDataImpl::HasForm(TImageContentForm form) const {
    return Attributes().imageContent && Attributes().imageContent->form == form;
}

bool CPageDataImpl::IsStretchedTwice() {
    return std::ranges::any_of(
        ImageModificationsOf(Attributes().imageModifications).GetEntries(),
        [](const auto& entry) { return entry.isActive && entry.kind == TImageModificationKind::StretchedTwice; });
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

int32_t CPageDataImpl::GetSourceAuxDataPageIndex() {
    return Attributes().auxData.pageIndex;
}

}  // namespace Kavari
