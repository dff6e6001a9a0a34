#pragma once

#include <Image/IImageFileFormat.h>

#include <span>

namespace Image {

/// One row of the table of formats. Names and numbers are enough to tell what can be read and written; no codec is
/// loaded for that.
struct CFormatRow {
    EFileFormat kind;
    /// Without points, between blanks.
    VObj::CUnicodeStringView extensions;
    bool severalPages;
    /// What can be saved; none for a format that is only read.
    std::span<const int32_t> variants;
};

class CImageFileFormat final : public IImageFileFormat {
public:
    explicit CImageFileFormat(const CFormatRow& formatRow);

    EFileFormat GetKind() const override { return row.kind; }
    const VObj::CArray<VObj::CUnicodeString>& GetExtensions() const override { return extensions; }
    bool CanOpen() const override { return true; }
    bool CanSave() const override { return !row.variants.empty(); }
    bool CanSaveSeveralPages() const override { return row.severalPages; }
    bool IsVariantSupported(int32_t variant) const override;
    VObj::CPtr<IImageSaveParams> CreateSaveParams(int32_t variant) override;
    VObj::CPtr<IImageFileWriter> OpenWriter(VObj::CUnicodeStringView path) override;

private:
    const CFormatRow& row;
    const VObj::CArray<VObj::CUnicodeString> extensions;
};

/// PDF files can be opened when there is a module that shows them, and saved when there is one that writes them.
class CPdfImageFileFormat final : public IPdfImageFileFormat {
public:
    EFileFormat GetKind() const override { return EFileFormat::Pdf; }
    const VObj::CArray<VObj::CUnicodeString>& GetExtensions() const override { return extensions; }
    bool CanOpen() const override;
    bool CanSave() const override;
    bool CanSaveSeveralPages() const override { return true; }
    bool IsVariantSupported(int32_t variant) const override { return variant == OnlyVariant; }
    VObj::CPtr<IImageSaveParams> CreateSaveParams(int32_t variant) override;
    VObj::CPtr<IImageFileWriter> OpenWriter(VObj::CUnicodeStringView path) override;
    VObj::CPtr<IImageFileWriter> OpenWriter(VObj::CUnicodeStringView path, const CPdfImageMetadata& metadata) override;
    uint32_t GetCompatibilityFlags() const override { return compatibilityFlags; }
    void SetCompatibilityFlags(uint32_t flags) override;

private:
    static constexpr int32_t OnlyVariant = 1;

    const VObj::CArray<VObj::CUnicodeString> extensions{u"pdf"};
    uint32_t compatibilityFlags = 0;
};

class CFormatsRegistry final : public IFormatsRegistry {
public:
    CFormatsRegistry();

    VObj::CPtr<IImageFileFormat> FindFormat(EFileFormat kind) override;

private:
    VObj::CArray<VObj::CPtr<IImageFileFormat>> formats;
};

}  // namespace Image
