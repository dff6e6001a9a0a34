#include "Imaging/Imaging.h"

#include "Imaging/Geometry.h"
#include "Imaging/Image.h"
#include "Imaging/ImageFile.h"
#include "Imaging/Painting.h"

#include <ImageDocument/IImageDocument.h>

#include <VObj/Errors/ImageErrors.h>

#include <algorithm>
#include <bit>

namespace Image {

namespace {

/// Collects rows until all have come.
class CRowMarks {
public:
    explicit CRowMarks(int32_t height) : isThere(static_cast<std::size_t>(height)) {}

    void Mark(int32_t row) {
        VObj::Verify(row >= 0 && row < std::ssize(isThere));
        isThere[static_cast<std::size_t>(row)] = true;
    }
    /// Asks for each row that has not come with an earlier one.
    template <class Fetch>
    void FetchAll(Fetch&& fetch) {
        for (std::size_t row = 0; row < isThere.size(); ++row) {
            if (!isThere[row]) {
                fetch(static_cast<int32_t>(row));
                VObj::Verify(isThere[row]);
            }
        }
    }

private:
    std::vector<bool> isThere;
};

CPix CreateFor(const IImageInfo& info, EColorType type) {
    const VObj::CSize size = info.GetSize();
    CheckSize(type, size.width, size.height, {});
    CPix pix = CreatePix(type, size);
    pixSetResolution(pix.get(), info.GetHorizontalResolution(), info.GetVerticalResolution());
    return pix;
}

VObj::CPtr<IImage> Finish(CPix pix, const IImageInfo& info) {
    return VObj::Make<CImage>(
        MakeInfo(info.GetSize(), info.GetHorizontalResolution(), info.GetVerticalResolution(), info.GetAllMetadata()),
        std::move(pix));
}

class CRunsSink final : public IRLEImageFetcher::ISink {
public:
    CRunsSink(PIX* target, CRowMarks& rowMarks) : pix(target), marks(rowMarks) {}

    void PutRow(int32_t row, std::span<const uint16_t> runs) override {
        marks.Mark(row);
        const int32_t width = pixGetWidth(pix);
        for (std::size_t i = 0; i + 1 < runs.size() && runs[i] != Kavari::RowEnd; i += 2) {
            VObj::Verify(runs[i] <= runs[i + 1] && runs[i + 1] <= width);
            pixRasterop(pix, runs[i], row, runs[i + 1] - runs[i], 1, PIX_SET, nullptr, 0, 0);
        }
    }

private:
    PIX* pix;
    CRowMarks& marks;
};

/// Rows of bytes, which become pixels when the next one is asked for.
class CBytesSink final : public IByteRowsSink {
public:
    CBytesSink(PIX* target, CRowMarks& rowMarks)
        : pix(target),
          marks(rowMarks),
          buffer(static_cast<std::size_t>(pixGetWidth(target)) * (pixGetDepth(target) == 8 ? 1 : 3)) {}

    std::span<uint8_t> GetRowBuffer(int32_t row) override {
        Flush();
        marks.Mark(row);
        current = row;
        return buffer;
    }
    void Flush() {
        if (current < 0) {
            return;
        }
        uint32_t* const words = pixGetData(pix) + std::ptrdiff_t{current} * pixGetWpl(pix);
        if (pixGetDepth(pix) == 8) {
            for (int32_t x = 0; x < pixGetWidth(pix); ++x) {
                SET_DATA_BYTE(words, x, 255 - buffer[static_cast<std::size_t>(x)]);  // rows tell the darkness
            }
        } else {
            PackColors(buffer.data(), pixGetWidth(pix), words);
        }
        current = -1;
    }

private:
    PIX* pix;
    CRowMarks& marks;
    VObj::CBytes buffer;
    int32_t current = -1;
};

template <class Fetcher>
VObj::CPtr<IImage> FromBytes(const IImageInfo& info, EColorType type, Fetcher& fetcher) {
    CPix pix = CreateFor(info, type);
    CRowMarks marks(info.GetSize().height);
    CBytesSink sink(pix.get(), marks);
    marks.FetchAll([&](int32_t row) { fetcher.Fetch(row, sink); });
    sink.Flush();
    return Finish(std::move(pix), info);
}

}  // namespace

VObj::CPtr<IImageFileWriter> CImaging::OpenWriter(EFileFormat format, VObj::CUnicodeStringView path) {
    return OpenImageFileWriter(format, path);
}

VObj::CPtr<IImage> CImaging::FromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                     int32_t verticalResolution) {
    CPix pix = DecodeDib(dib, 0, {});
    pixSetResolution(pix.get(), horizontalResolution > 0 ? horizontalResolution : pixGetXRes(pix.get()),
                     verticalResolution > 0 ? verticalResolution : pixGetYRes(pix.get()));
    return MakeImage(std::move(pix));
}

VObj::CPtr<IImage> CImaging::FromRows(const IImageInfo& info, IRLEImageFetcher& fetcher) {
    CPix pix = CreateFor(info, EColorType::BlackAndWhite);
    CRowMarks marks(info.GetSize().height);
    CRunsSink sink(pix.get(), marks);
    marks.FetchAll([&](int32_t row) { fetcher.Fetch(row, sink); });
    return Finish(std::move(pix), info);
}

VObj::CPtr<IImage> CImaging::FromRows(const IImageInfo& info, IGrayImageFetcher& fetcher) {
    return FromBytes(info, EColorType::Gray, fetcher);
}

VObj::CPtr<IImage> CImaging::FromRows(const IImageInfo& info, IRGBImageFetcher& fetcher) {
    return FromBytes(info, EColorType::Color, fetcher);
}

VObj::CPtr<IImage> CImaging::FromPlacedPicture(CPlacedPicture picture) {
    const VObj::CPtr<IImage> whole = ReadImage(std::move(picture.bytes), picture.name);
    if (whole->GetSize() != picture.size) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, picture.name);
    }
    const VObj::CRect everything{0, 0, picture.size.width, picture.size.height};
    if (picture.visiblePart == everything && picture.exifOrientation == 1 && picture.info->GetSize() == picture.size) {
        return Redescribe(whole, picture.info);
    }
    CPix pix = Cut(GetPix(*whole).get(), picture.visiblePart, {}).pix;
    pix = Turn(pix.get(), GetTurnOfExif(picture.exifOrientation)).pix;
    if (GetSize(pix.get()) != picture.info->GetSize()) {
        pix = Stretch(pix.get(), picture.info->GetSize()).pix;
    }
    return VObj::Make<CImage>(picture.info, std::move(pix));
}

VObj::CPtr<Kavari::CRLEImageData> CImaging::ToRuns(const IImage& image) {
    VObj::Verify(image.GetColorType() == EColorType::BlackAndWhite && image.GetSize().width < Kavari::RowEnd);
    const CPixels pixels = image.GetPixels();
    Kavari::CRunRows rows;
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        uint32_t previous = 0;
        const std::size_t start = rows.size();
        for (int32_t x = 0; x < pixels.size.width; x += 32) {
            const uint32_t word = pixels.Row(y)[x / 32];
            uint32_t changes = word ^ (word >> 1 | previous << 31);
            while (changes != 0) {
                const int32_t bit = std::countl_zero(changes);
                changes &= ~(0x80000000U >> bit);
                if (x + bit < pixels.size.width) {
                    rows.push_back(static_cast<uint16_t>(x + bit));
                }
            }
            previous = word;
        }
        if ((rows.size() - start) % 2 != 0) {
            rows.push_back(static_cast<uint16_t>(pixels.size.width));
        }
        rows.insert(rows.end(), {Kavari::RowEnd, 65535});
    }
    return VObj::Make<Kavari::CRLEImageData>(pixels.size.width, pixels.size.height, std::move(rows));
}

VObj::CPtr<IImage> CImaging::FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) {
    const auto info = MakeInfo({runs.GetWidth(), runs.GetHeight()}, resolution, resolution);
    CPix pix = CreateFor(*info, EColorType::BlackAndWhite);
    CRowMarks marks(runs.GetHeight());
    CRunsSink sink(pix.get(), marks);
    std::span<const uint16_t> rest = runs.GetRows();
    for (int32_t y = 0; y < runs.GetHeight(); ++y) {
        const auto length = static_cast<std::size_t>(std::ranges::find(rest, Kavari::RowEnd) - rest.begin());
        sink.PutRow(y, rest.first(length));
        rest = rest.subspan(length + 2);
    }
    return Finish(std::move(pix), *info);
}

VObj::CArray<Kavari::CBlockColor> CImaging::GetRegionColors(const ImageDocument::IImageDocument& document,
                                                            const VObj::CArray<VObj::CPtr<IRegion>>& regions) {
    const CSharedPix pix = GetPix(*document.GetImage());
    VObj::CArray<Kavari::CBlockColor> colors;
    for (const auto& region : regions) {
        colors.push_back(GetBorderColor(pix.get(), region->GetBoundingRect()));
    }
    return colors;
}

CChangedImage CImaging::Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                               const IImageModification& modification) {
    const CImageModification& changes = modification.values;
    const CSharedPix source = GetPix(*image);
    CPix changed = Copy(source.get());
    for (const CRegionFill& fill : changes.fills) {
        Paint(changed.get(), fill);
    }
    if (!changes.inkFills.empty() || !changes.groundFills.empty()) {
        const CSharedPix ink = GetPix(*blackAndWhite);
        VObj::Verify(blackAndWhite->GetColorType() == EColorType::BlackAndWhite &&
                     blackAndWhite->GetSize() == image->GetSize());
        const CPix ground = Checked(pixInvert(nullptr, CPixView(ink.get())));
        for (const CRegionFill& fill : changes.inkFills) {
            Paint(changed.get(), fill, ink.get());
        }
        for (const CRegionFill& fill : changes.groundFills) {
            Paint(changed.get(), fill, ground.get());
        }
    }
    if (image->GetColorType() == EColorType::BlackAndWhite) {
        for (const CRegionFill& fill : changes.blackAndWhiteFills) {
            Paint(changed.get(), fill);
        }
    }
    return {MakeImage(std::move(changed), *image), MakeConverter(image->GetSize(), Identity)};
}

}  // namespace Image
