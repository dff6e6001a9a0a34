#include "Imaging/Document.h"

#include "Imaging/Geometry.h"

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace ImageDocument {

using Image::EColorType;

void CDescription::Serialize(VObj::CArchive& archive) {
    archive.Serialize(id, size, resolution, converter, report, contentForm, contentType, isUnchanged);
    archive.Check(size.width > 0 && size.height > 0 && resolution > 0 && converter);
}

VObj::CPtr<IDocumentStorage> CStorageLink::GetStorage() const {
    const std::lock_guard lock(guard);
    return storage;
}

void CStorageLink::Forget() {
    VObj::CPtr<IDocumentStorage> last;  // may delete a folder, which takes time
    const std::lock_guard lock(guard);
    last = std::move(storage);
}

CDocument::CDocument(CDescription documentDescription, VObj::CPtr<Image::IImage> documentImage,
                     VObj::CPtr<CStorageLink> storageLink)
    : description(std::move(documentDescription)), image(std::move(documentImage)), link(std::move(storageLink)) {
    VObj::Verify(description.size == image->GetSize());
}

VObj::CPtr<Image::IImage> CDocument::GetImage(EColorType type) const {
    if (type == image->GetColorType()) {
        return image;
    }
    const std::lock_guard lock(guard);
    VObj::CPtr<Image::IImage>& wanted = derived[static_cast<std::size_t>(type)];
    if (!wanted) {
        VObj::CPtr<Image::IImage>& gray = derived[static_cast<std::size_t>(EColorType::Gray)];
        if (type == EColorType::BlackAndWhite && image->GetColorType() == EColorType::Color && !gray) {
            gray = image->ConvertTo(EColorType::Gray);
        }
        wanted = (type == EColorType::BlackAndWhite && gray ? gray : image)->ConvertTo(type);
    }
    return wanted;
}

VObj::CPtr<Image::IRegion> CDocument::GetWholeRegion() const {
    auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRect({0, 0, description.size.width, description.size.height});
    return region;
}

VObj::CRect CDocument::GetSourceRect() const {
    const VObj::CRect rect = description.converter->ToSource({0, 0, description.size.width, description.size.height});
    return Image::Clip(rect, description.converter->GetSourceSize().value_or(description.size));
}

VObj::CPtr<IStorageLink> CDocument::GetStorageLink() const {
    return link && link->GetStorage() ? VObj::CPtr<IStorageLink>(link) : nullptr;
}

CDescription Describe(const IImageDocument& document) {
    return {
        document.GetId(),     document.GetSize(),        document.GetResolution(),  document.GetCoordinatesConverter(),
        document.GetReport(), document.GetContentForm(), document.GetContentType(), document.IsUnchanged()};
}

VObj::CPtr<IImageDocument> MakeDocument(const VObj::CPtr<Image::IImage>& image) {
    const VObj::CPtr<Image::IImageInfo> info = image->GetInfo();
    const int32_t horizontal = info->GetHorizontalResolution();
    const int32_t vertical = info->GetVerticalResolution();
    const int32_t finer = std::max(horizontal, vertical);
    CDescription description;
    description.id = VObj::CGuid::Create();
    description.resolution = finer;
    if (horizontal == vertical) {
        description.size = info->GetSize();
        description.converter = Image::MakeConverter(description.size, Image::Identity);
        return VObj::Make<CDocument>(std::move(description), image);
    }
    const auto stretch = [finer](int32_t length, int32_t resolution) {
        return std::max(static_cast<int32_t>(int64_t{length} * finer / resolution), 1);
    };
    description.size = {stretch(info->GetSize().width, horizontal), stretch(info->GetSize().height, vertical)};
    Image::CMoved stretched = Image::Stretch(Image::GetPix(*image).get(), description.size);
    description.converter = Image::MakeConverter(info->GetSize(), stretched.fromSource);
    const auto newInfo = Image::MakeInfo(description.size, finer, finer, info->GetAllMetadata());
    return VObj::Make<CDocument>(std::move(description), VObj::Make<Image::CImage>(newInfo, std::move(stretched.pix)));
}

CDescription DescribeEdited(const IImageDocument& document, const Image::IImage& image,
                            const Image::ICoordinatesConverter* fromOld) {
    CDescription description = Describe(document);
    description.id = VObj::CGuid::Create();
    description.size = image.GetSize();
    description.isUnchanged = false;
    if (fromOld != nullptr && !fromOld->KeepsCoordinates()) {
        description.report.isUpright = false;
        const auto chain =
            VObj::CreateObject<Image::ICompoundCoordinatesConverter>(u"Image.CompoundCoordinatesConverter");
        chain->Append(*description.converter);
        chain->Append(*fromOld);
        description.converter = chain;
    }
    return description;
}

VObj::CPtr<IImageDocument> MakeMoved(const IImageDocument& document, Image::CMoved moved) {
    const auto converter = Image::MakeConverter(document.GetSize(), moved.fromSource);
    const auto image = Image::MakeImage(std::move(moved.pix), document.GetResolution());
    return VObj::Make<CDocument>(DescribeEdited(document, *image, converter.Get()), image);
}

VObj::CPtr<IImageDocument> MakeRecolored(const IImageDocument& document, const VObj::CPtr<Image::IImage>& image) {
    VObj::Verify(image->GetSize() == document.GetSize());
    return VObj::Make<CDocument>(DescribeEdited(document, *image, nullptr), image);
}

}  // namespace ImageDocument
