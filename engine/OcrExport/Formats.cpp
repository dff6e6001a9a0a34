#include "OcrExport/Formats.h"

#include "OcrExport/Books/EpubWriter.h"
#include "OcrExport/Books/FictionBookWriter.h"
#include "OcrExport/Books/HtmlWriter.h"
#include "OcrExport/Data/AltoWriter.h"
#include "OcrExport/Data/JsonWriter.h"
#include "OcrExport/Data/TextWriter.h"
#include "OcrExport/Data/XmlWriter.h"
#include "OcrExport/Scans/DjvuWriter.h"
#include "OcrExport/Scans/XpsWriter.h"
#include "OcrExport/Sheets/XlsWriter.h"
#include "OcrExport/Sheets/XlsxWriter.h"
#include "OcrExport/Slides/PptxWriter.h"
#include "OcrExport/Word/DocxWriter.h"
#include "OcrExport/Word/OdtWriter.h"
#include "OcrExport/Word/RtfWriter.h"

#include <VObj/Errors/ExportErrors.h>

namespace OcrExport {

namespace {

template <class Writer>
const typename Writer::Params& GetParams(const VObj::IObject& params) {
    const auto* const known = dynamic_cast<const VObj::TParams<typename Writer::Params>*>(&params);
    VObj::Verify(known != nullptr);
    return known->values;
}

template <class Writer>
constexpr int32_t GetMostPaper() {
    if constexpr (requires { Writer::MostPaper; }) {
        return Writer::MostPaper;
    } else {
        return 0;
    }
}

template <class Writer>
concept ShowsChanges = requires {
    Writer::ShowsChanges;
};

template <class Writer>
constexpr CFormat FormatOf(Export::EFormat format) {
    return {
        format,
        [](const VObj::IObject& params) { return Writer::GetReadingRules(GetParams<Writer>(params)); },
        []([[maybe_unused]] const VObj::IObject& params) {
            const Export::CPaper* paper = nullptr;
            if constexpr (requires(typename Writer::Params & values) { values.paper; }) {
                paper = &GetParams<Writer>(params).paper;
            }
            return paper;
        },
        GetMostPaper<Writer>(),
        ShowsChanges<Writer>,
        []([[maybe_unused]] const VObj::IObject& params) {
            if constexpr (requires(typename Writer::Params & values) { Writer::HasPlaces(values); }) {
                return Writer::HasPlaces(GetParams<Writer>(params));
            } else {
                return false;
            }
        },
        []([[maybe_unused]] const VObj::IObject& params) {
            VObj::CUnicodeString folder;
            if constexpr (requires(typename Writer::Params & values) { values.sideFolder; }) {
                folder = GetParams<Writer>(params).sideFolder;
            }
            return folder;
        },
        [](const VObj::IObject& params, const CWriterTools& tools) {
            return std::unique_ptr<IFormatWriter>(std::make_unique<Writer>(GetParams<Writer>(params), tools));
        },
    };
}

/// Every format that can be written, but PDF, which has an exporter of its own.
constexpr CFormat KnownFormats[] = {
    FormatOf<CAltoWriter>(Export::EFormat::Alto),
    FormatOf<CDjvuWriter>(Export::EFormat::DjVu),
    FormatOf<CDocxWriter>(Export::EFormat::Docx),
    FormatOf<CEpubWriter>(Export::EFormat::Epub),
    FormatOf<CFictionBookWriter>(Export::EFormat::FictionBook),
    FormatOf<CHtmlWriter>(Export::EFormat::Html),
    FormatOf<CJsonWriter>(Export::EFormat::Json),
    FormatOf<COdtWriter>(Export::EFormat::Odt),
    FormatOf<CPptxWriter>(Export::EFormat::Pptx),
    FormatOf<CRtfWriter>(Export::EFormat::Rtf),
    FormatOf<CTextWriter>(Export::EFormat::Text),
    FormatOf<CXlsWriter>(Export::EFormat::Xls),
    FormatOf<CXlsxWriter>(Export::EFormat::Xlsx),
    FormatOf<CXmlWriter>(Export::EFormat::Xml),
    FormatOf<CXpsWriter>(Export::EFormat::Xps),
};

}  // namespace

const CFormat& GetFormat(Export::EFormat format) {
    const auto* const found = std::ranges::find(KnownFormats, format, &CFormat::format);
    if (found == std::end(KnownFormats)) {
        VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, VObj::EnumValueToName(format),
                            u"there is no writer for this format.");
    }
    return *found;
}

}  // namespace OcrExport
