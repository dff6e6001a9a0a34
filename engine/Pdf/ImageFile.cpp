#include "Pdf/ImageFile.h"

#include "Image/IImaging.h"
#include "Image/ImageInfo.h"
#include "Pdf/LastFile.h"
#include "Pdf/ShownFiles.h"

#include <Image/IImageTransformationServices.h>

#include <VObj/Modules/ClassRegistry.h>

#include <cmath>

namespace PdfService {

namespace {

constexpr int32_t UsualResolution = 300;
/// More than that becomes an image of a lower resolution.
constexpr double MostPixels = 100'000'000;

CPasswordSource AskCallback(const VObj::CPtr<Image::IImagePasswordCallback>& callback) {
    return [callback, attempt = 0]() mutable -> VObj::COptional<VObj::CUnicodeString> {
        VObj::CUnicodeString password;
        const bool isGiven = callback && (attempt == 0 || callback->CanRequestPassword()) &&
                             callback->GetPassword(password, attempt != 0, attempt);
        ++attempt;
        return isGiven ? VObj::COptional<VObj::CUnicodeString>(password) : std::nullopt;
    };
}

VObj::CPtr<Image::IImageInfo> MakeInfo(VObj::CSize size, int32_t resolution, bool isResolutionDecreased = false) {
    auto info = VObj::CreateObject<Image::IImageInfoData>(u"Image.ImageInfo");
    Image::IImageInfoData::CData data;
    data.size = size;
    data.horizontalResolution = data.verticalResolution = resolution;
    if (isResolutionDecreased) {
        data.metadata.emplace(u"wasPDFResolutionDecreased", 1);
    }
    info->SetData(std::move(data));
    return info;
}

int32_t ToPixels(double length) {
    return std::max(1, static_cast<int32_t>(std::lround(std::min(length, MostPixels))));
}

double GetScaleToFit(VObj::CSize whole, VObj::CSize limit) {
    VObj::Verify(limit.width > 0 && limit.height > 0);
    return std::min(double(limit.width) / whole.width, double(limit.height) / whole.height);
}

/// In inches, as shown.
struct CPageSize {
    double width = 0;
    double height = 0;
};
CPageSize GetPageSize(QPDFPageObjectHelper page) {
    const QPDFObjectHandle::Rectangle box = GetVisibleBox(page);
    const double inch = 72 / GetUserUnit(page);
    CPageSize size{(box.urx - box.llx) / inch, (box.ury - box.lly) / inch};
    if (GetQuarterTurns(page) % 2 != 0) {
        std::swap(size.width, size.height);
    }
    return size;
}

/// For a page that the reader shows.
VObj::CPtr<Image::IImageInfo> DescribePage(CPageSize size, int32_t wanted) {
    const double most = std::sqrt(MostPixels / std::max(size.width * size.height, 1e-6));
    const int32_t resolution = std::clamp(static_cast<int32_t>(most), 1, wanted);
    return MakeInfo({ToPixels(size.width * resolution), ToPixels(size.height * resolution)}, resolution,
                    resolution < wanted);
}

/// Besides the fields of forms.
bool HasOtherMarks(QPDFPageObjectHelper page) {
    return page.getAnnotations().size() > page.getAnnotations("/Widget").size();
}

VObj::CRect GetVisiblePart(const CPagePicture& picture) {
    const auto round = [](double place) { return static_cast<int32_t>(std::lround(place)); };
    return {round(picture.left), round(picture.top), round(picture.right), round(picture.bottom)};
}

/// For a page that is a picture. One whose pixels aren't square, as those of faxes, is stretched. Null for a picture
/// that cannot be an image.
VObj::CPtr<Image::IImageInfo> DescribePicture(const CPagePicture& picture) {
    const VObj::CRect part = GetVisiblePart(picture);
    const double across = picture.horizontalResolution;
    const double down = picture.verticalResolution;
    const double highest = std::max(across, down);
    constexpr double mostResolution = 10'000;
    if (part.IsEmpty() || !(highest >= 1 && highest <= mostResolution)) {
        return nullptr;
    }
    constexpr double rounding = 0.01;  // of the page's size, in the file
    const bool isSquare = std::abs(across - down) <= rounding * highest;
    const double width = part.right - part.left;
    const double height = part.bottom - part.top;
    VObj::CSize size{ToPixels(isSquare ? width : width * highest / across),
                     ToPixels(isSquare ? height : height * highest / down)};
    constexpr int32_t firstOnItsSide = 5;
    if (picture.exifOrientation >= firstOnItsSide) {
        std::swap(size.width, size.height);
    }
    if (static_cast<double>(size.width) * size.height > MostPixels) {
        return nullptr;
    }
    return MakeInfo(size, std::max(1, static_cast<int32_t>(std::lround(isSquare ? (across + down) / 2 : highest))));
}

}  // namespace

CPdfImageFile::CPdfImageFile(VObj::CUnicodeStringView path, const VObj::CPtr<Image::IImagePasswordCallback>& callback)
    : source(path, VObj::EOpen::Read), format(Image::EFileFormat::Pdf), content(CLastFile::Get().Take(source)) {
    if (!content) {
        content = std::make_unique<CShownPdf>(source, AskCallback(callback));
    }
}

CPdfImageFile::CPdfImageFile(VObj::CUnicodeStringView path, VObj::CBaseFile& asPdf, Image::EFileFormat fileFormat)
    : source(path, VObj::EOpen::Read),
      format(fileFormat),
      content(std::make_unique<CShownPdf>(asPdf, [] { return std::nullopt; })) {}

CPdfImageFile::~CPdfImageFile() {
    if (format == Image::EFileFormat::Pdf) {
        CLastFile::Get().Keep(std::move(content), source);
    }
}

void CPdfImageFile::SetWithoutAnnotations(bool areLeftOut) {
    marks = areLeftOut ? EMarks::OnlyFields : EMarks::All;
    lastView = {};
}

const CPdfImageFile::CPageView& CPdfImageFile::GetView(int32_t page) {
    if (lastView.index != page) {
        lastView = content->pdf.Read([&] { return MakeView(page); });
    }
    return lastView;
}

CPdfImageFile::CPageView CPdfImageFile::MakeView(int32_t page) {
    const QPDFPageObjectHelper helper(content->pdf.GetPage(page));
    CPageView view;
    view.index = page;
    view.isAlone = !HasVisibleBox(helper) || (marks == EMarks::OnlyFields && HasOtherMarks(helper));
    try {
        CPageContent read = ReadPageContent(helper, marks);
        view.isInColors = read.isInColors;
        view.info = read.picture ? DescribePicture(*read.picture) : nullptr;
        if (view.info) {
            view.picture = std::move(read.picture);
        }
    } catch (const std::exception&) {  // the reader may know better
    }
    if (!view.info) {
        view.info = DescribePage(GetPageSize(helper), UsualResolution);
    }
    return view;
}

VObj::CPtr<Image::IImageInfo> CPdfImageFile::GetPageInfo(int32_t page) {
    return GetView(page).info;
}

VObj::CPtr<Image::IImage> CPdfImageFile::GetPageImage(int32_t page) {
    const CPageView& view = GetView(page);
    VObj::CPtr<Image::IImage> image = view.picture ? TakePicture(view) : nullptr;
    return image ? image : Show(view, view.info);
}

/// Null for a picture that is damaged or said to be another than it is: then the page is shown like any other.
VObj::CPtr<Image::IImage> CPdfImageFile::TakePicture(const CPageView& view) {
    const CPagePicture& picture = *view.picture;
    QPDFObjectHandle dictionary = QPDFObjectHandle(picture.image).getDict();
    const VObj::CSize size{dictionary.getKey("/Width").getIntValueAsInt(),
                           dictionary.getKey("/Height").getIntValueAsInt()};
    const auto place = [&](VObj::CBytes bytes) {
        return VObj::CreateObject<Image::IImaging>(u"Image.Imaging")
            ->FromPlacedPicture(
                {std::move(bytes), GetPath(), size, GetVisiblePart(picture), picture.exifOrientation, view.info});
    };
    VObj::CPtr<Image::IImage> image;
    VObj::Swallow<VObj::CCheckException>([&] {
        if (auto file = content->pdf.Read([&] { return TakePictureFile(picture.image); })) {
            image = place(std::move(*file));
        }
    });
    if (image) {
        return image;
    }
    VObj::Swallow<VObj::CCheckException>([&] {
        const auto smallFile = content->pdf.Read([&] { return PutPictureOnPage(picture.image); });
        if (auto file = AskReader(0, size, view.isInColors, smallFile)) {
            image = place(std::move(*file));
        }
    });
    return image && IsBlackAndWhite(picture.image) ? image->ConvertTo(Image::EColorType::BlackAndWhite) : image;
}

/// Null stands for the whole file.
VObj::COptional<VObj::CBytes> CPdfImageFile::AskReader(int32_t page, VObj::CSize size, bool isInColors,
                                                       const std::shared_ptr<Buffer>& smallFile) {
    PdfReader::CRequest request{};
    request.task = PdfReader::ETask::ShowPage;
    request.isSmallFile = smallFile != nullptr;
    request.isInColors = isInColors;
    request.page = page;
    request.width = size.width;
    request.height = size.height;
    content->pdf.GetPassword().copy(request.password, sizeof(request.password) - 1);
    if (smallFile) {
        content->reader.SetSmallFile(smallFile->getBuffer(), smallFile->getSize());
    }
    return content->reader.Ask(request);
}

VObj::CPtr<Image::IImage> CPdfImageFile::Show(const CPageView& view, const VObj::CPtr<Image::IImageInfo>& info) {
    const VObj::CSize size = info->GetSize();
    std::shared_ptr<Buffer> smallFile;
    if (view.isAlone) {
        CPdfFile& pdf = content->pdf;
        smallFile = pdf.Read([&] { return TakePage(pdf.GetStructure(), pdf.GetPage(view.index), marks); });
    }
    auto file = AskReader(smallFile ? 0 : view.index, size, view.isInColors, smallFile);
    if (!file) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, GetPath());
    }
    return VObj::CreateObject<Image::IImaging>(u"Image.Imaging")
        ->FromPlacedPicture({std::move(*file), GetPath(), size, {0, 0, size.width, size.height}, 1, info});
}

VObj::CPtr<Image::IImage> CPdfImageFile::RenderToFit(int32_t page, VObj::CSize size) {
    const CPageView& view = GetView(page);
    if (view.picture) {
        const auto services =
            VObj::CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices");
        return services->Fit(GetPageImage(page), size).image;
    }
    const double scale = GetScaleToFit(view.info->GetSize(), size);
    return Show(view, MakeInfo(GetSizeToFit(page, size), ToPixels(scale * view.info->GetHorizontalResolution())));
}

VObj::CSize CPdfImageFile::GetSizeToFit(int32_t page, VObj::CSize size) {
    const CPageView& view = GetView(page);
    const VObj::CSize whole = view.info->GetSize();
    if (view.picture) {  // it is never enlarged
        return whole.width <= size.width && whole.height <= size.height ? whole : Image::FitSize(whole, size);
    }
    const double scale = GetScaleToFit(whole, size);
    return {std::min(size.width, ToPixels(scale * whole.width)), std::min(size.height, ToPixels(scale * whole.height))};
}

VObj::CPtr<Image::IImage> CPdfImageFile::Render(int32_t page, int32_t resolution) {
    VObj::Verify(resolution > 0);
    const CPageView& view = GetView(page);
    const QPDFPageObjectHelper helper(content->pdf.GetPage(page));
    return Show(view, content->pdf.Read([&] { return DescribePage(GetPageSize(helper), resolution); }));
}

VObj::CPtr<Image::IImageFile> CPdfFileOpener::Open(VObj::CUnicodeStringView path,
                                                   const VObj::CPtr<Image::IImagePasswordCallback>& callback) {
    const VObj::CPtr<Image::IImageFile> other = OpenShownFile(path);
    return other ? other : VObj::Make<CPdfImageFile>(path, callback);
}

void CPdfFileOpener::ReleaseMemory() {
    CLastFile::Get().Forget();
}

}  // namespace PdfService
