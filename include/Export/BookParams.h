#pragma once

#include <Export/PageParams.h>
#include <Export/PictureParams.h>
#include <Fonts/IFontServices.h>

/// HTML and electronic books.
namespace Export {

/// "Export.HTMLExportParams"
struct CHtmlParams {
    static constexpr const char16_t* ClassName = u"Export.HTMLExportParams";

    /// `AllowCss` only where the version has style sheets and the options ask for them.
    VObj::CEnumSet<Kavari::THtmlExportOptions> attributes{
        Kavari::THtmlExportOptions::KeepTextAndBackgroundColor, Kavari::THtmlExportOptions::KeepRunningTitles,
        Kavari::THtmlExportOptions::AllowCss, Kavari::THtmlExportOptions::UseDocumentStructure};
    Kavari::THtmlExportVersion version = Kavari::THtmlExportVersion::Ver40;
    Kavari::THtmlExportPageFormat layout = Kavari::THtmlExportPageFormat::FormattedStream;
    Kavari::THtmlExportPartitionMode partition = Kavari::THtmlExportPartitionMode::None;
    Kavari::THtmlExportFontSizeMode fontSizes = Kavari::THtmlExportFontSizeMode::Auto;
    Kavari::TExportTextEncodingType encoding = Kavari::TExportTextEncodingType::Auto;
    /// For the encoding `Simple`.
    uint32_t codePage = 0;
    /// The name of the folder beside the file, for pictures and further parts.
    VObj::CUnicodeString sideFolder;
    /// None: pictures are left out.
    VObj::COptional<CPictureParams> pictures = CPictureParams();
    CDocumentInformation information;
    bool writesLinks = true;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"version", version)(u"layout", layout)(u"partition", partition)(
            u"fontSizes", fontSizes)(u"encoding", encoding)(u"codePage", codePage)(u"sideFolder", sideFolder)(
            u"pictures", pictures)(u"information", information)(u"writesLinks", writesLinks);
    }
    friend bool operator==(const CHtmlParams&, const CHtmlParams&) = default;
};
using IHTMLExportParams = VObj::TParams<CHtmlParams>;

/// A nickname alone, or a first and a last name.
struct CBookAuthor {
    VObj::CUnicodeString firstName;
    VObj::CUnicodeString middleName;
    VObj::CUnicodeString lastName;
    VObj::CUnicodeString nickName;

    void Serialize(auto& archive) {
        Fields(archive)(u"firstName", firstName)(u"middleName", middleName)(u"lastName", lastName)(u"nickName",
                                                                                                   nickName);
    }
    friend bool operator==(const CBookAuthor&, const CBookAuthor&) = default;
};

/// "Export.EbookExportParams": for FB2 and EPUB.
struct CBookParams {
    static constexpr const char16_t* ClassName = u"Export.EbookExportParams";

    VObj::CEnumSet<Kavari::TEbookExportOptions> attributes;
    Kavari::TFontMode fonts = Kavari::TFontMode::Restricted;
    /// None: pictures are left out.
    VObj::COptional<CPictureParams> pictures = CPictureParams();
    /// In place of the one in `information`.
    VObj::CArray<CBookAuthor> authors;
    CDocumentInformation information;
    bool writesLinks = true;

    // EPUB
    Kavari::TEpubExportVersion version = Kavari::TEpubExportVersion::Ver3;
    Kavari::TEpubExportBookLayoutMode layout = Kavari::TEpubExportBookLayoutMode::Reflowable;
    /// The fonts that the book may bring along; null leaves them out. Has no stored form.
    VObj::CPtr<Fonts::IFontFactory> embeddedFonts;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"fonts", fonts)(u"pictures", pictures)(u"authors", authors)(
            u"information", information)(u"writesLinks", writesLinks)(u"version", version)(u"layout", layout);
    }
    friend bool operator==(const CBookParams&, const CBookParams&) = default;
};
using IEbookExportParams = VObj::TParams<CBookParams>;

}  // namespace Export
