/*
 * Declares the maker of previews, which holds at most one open image file at a time; previews of a
 * document at hand don't need it.
 */
#pragma once

#include <Image/IImageFile.h>
#include <Kavari/IImagePreviewCreator.h>

namespace Kavari {

class CImagePreviewCreator final : public IImagePreviewCreator {
public:
    CPagePreview CreatePreviewOf(const ImageDocument::IImageDocument& document, const VObj::CSize& size) override;
    void Open(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, bool isGrayWanted) override;
    void Close() override { file = nullptr; }
    int32_t GetPageCount() override;
    CPagePreview CreatePagePreview(int32_t page, const VObj::CSize& size) override;
    VObj::CSize GetPagePreviewSize(int32_t page, const VObj::CSize& size) override;

private:
    /// Null while none is open.
    VObj::CPtr<Image::IImageFile> file;
    // Set by Open and looked at for PDF pages only.
    bool isGray = false;

    // Stops with a failed check unless the file has that page.
    void CheckPage(int32_t page);
};

}  // namespace Kavari
