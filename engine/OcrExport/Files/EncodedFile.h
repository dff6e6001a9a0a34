#pragma once

#include <Kavari/ExportEnums.h>

#include <VObj/Files/BaseFile.h>

namespace OcrExport {

/// What becomes of a character that a code page lacks.
enum class EMissing {
    /// With one warning.
    QuestionMark,
    /// As HTML and XML have it: "&#8364;".
    Reference,
};

/// A text file in one of the encodings that options offer: `Utf16` is little-endian, `Auto` is UTF-8, `Simple` the
/// given code page.
class CEncodedFile {
public:
    /// With a mark at the start, if it is wanted and the encoding has one. The text goes on behind an old one, which
    /// may be null; then the encoding is that of the old text's mark, if it has one.
    CEncodedFile(VObj::CBaseFile& target, Kavari::TExportTextEncodingType type, uint32_t simpleCodePage, bool hasMark,
                 VObj::CBaseFile* oldText = nullptr, EMissing whatIsMissing = EMissing::QuestionMark);

    void Write(VObj::CUnicodeStringView text);

private:
    VObj::CBaseFile& file;
    uint32_t codePage;
    const EMissing missing;
    bool hasWarned = false;

    void GoOnBehind(VObj::CBaseFile& oldText);
    VObj::CString Encode(VObj::CUnicodeStringView character);
};

}  // namespace OcrExport
