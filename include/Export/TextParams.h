#pragma once

#include <Export/PictureParams.h>

/// Plain text, and the formats that programs read.
namespace Export {

/// "Export.TextExportParams": for texts and CSV.
struct CTextParams {
    static constexpr const char16_t* ClassName = u"Export.TextExportParams";

    VObj::CEnumSet<Kavari::TTextExportOptions> attributes{Kavari::TTextExportOptions::KeepRunningTitles,
                                                          Kavari::TTextExportOptions::WriteBomCharacter};
    Kavari::TTextExportFormat format = Kavari::TTextExportFormat::Text;
    /// Sets off headings by empty lines.
    bool showsStructure = false;
    Kavari::TExportTextEncodingType encoding = Kavari::TExportTextEncodingType::Auto;
    /// For the encoding `Simple`.
    uint32_t codePage = 0;
    /// Between the cells of a table.
    VObj::CUnicodeString separator = u"\t";

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"format", format)(u"showsStructure", showsStructure)(
            u"encoding", encoding)(u"codePage", codePage)(u"separator", separator);
    }
    friend bool operator==(const CTextParams&, const CTextParams&) = default;
};
using ITextExportParams = VObj::TParams<CTextParams>;

/// "Export.XMLExportParams"
struct CXmlParams {
    static constexpr const char16_t* ClassName = u"Export.XMLExportParams";

    VObj::CEnumSet<Kavari::TXmlExportOptions> attributes;
    /// The name of the folder beside the file, for pictures.
    VObj::CUnicodeString sideFolder;
    /// None: pictures are left out.
    VObj::COptional<CPictureParams> pictures;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"sideFolder", sideFolder)(u"pictures", pictures);
    }
    friend bool operator==(const CXmlParams&, const CXmlParams&) = default;
};
using IXMLExportParams = VObj::TParams<CXmlParams>;

/// "Export.JsonExportParams"
struct CJsonParams {
    static constexpr const char16_t* ClassName = u"Export.JsonExportParams";

    VObj::CEnumSet<Kavari::TJsonExportOptions> attributes;
    // What the file says of itself.
    VObj::CUnicodeString fileProducer;
    VObj::CUnicodeString fileVersion;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"fileProducer", fileProducer)(u"fileVersion", fileVersion);
    }
    friend bool operator==(const CJsonParams&, const CJsonParams&) = default;
};
using IJsonExportParams = VObj::TParams<CJsonParams>;

/// "Export.AltoExportParams"
struct CAltoParams {
    static constexpr const char16_t* ClassName = u"Export.AltoExportParams";

    VObj::CEnumSet<Kavari::TAltoExportOptions> attributes;
    Kavari::TAltoExportVersion version = Kavari::TAltoExportVersion::Ver42;
    /// The smallest pieces of text whose places are written; those of characters since version 4.0.
    Kavari::TAltoExportCoordinatesParticularity particularity = Kavari::TAltoExportCoordinatesParticularity::Words;
    Kavari::TAltoMeasurementUnit unit = Kavari::TAltoMeasurementUnit::Pixel;
    Kavari::TFontMode fonts = Kavari::TFontMode::Full;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"version", version)(u"particularity", particularity)(u"unit", unit)(
            u"fonts", fonts);
    }
    friend bool operator==(const CAltoParams&, const CAltoParams&) = default;
};
using IAltoExportParams = VObj::TParams<CAltoParams>;

}  // namespace Export
