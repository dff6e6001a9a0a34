#pragma once

#include "OcrExport/Data/PageDescription.h"

#include <Export/TextParams.h>

namespace OcrExport {

/// The same as an XML file with most of its switches set, for programs that read JSON.
class CJsonWriter final : public TDescriptionWriter<CJsonNotation> {
public:
    using Params = Export::CJsonParams;
    static CReadingRules GetReadingRules(const Params& params) {
        return CPageDescription::GetReadingRules(GetDetails(params));
    }

    CJsonWriter(const Params& params, const CWriterTools& tools)
        : TDescriptionWriter(CJsonNotation(params.attributes.Has(Kavari::TJsonExportOptions::PrettyPrintFormatting)),
                             GetDetails(params), tools) {
        notation.BeginRecord();
        notation.Add("producer", params.fileProducer);
        notation.Add("version", params.fileVersion);
        notation.BeginList("pages");
    }

private:
    static CPageDescription::CDetails GetDetails(const Params& params) {
        using enum Kavari::TXmlExportOptions;
        using Kavari::TJsonExportOptions;
        return CPageDescription::CDetails{WriteCharAttributes, WriteExtendedCharAttributes, WriteAsciiCharAttributes,
                                          WriteLogicalStructure, WriteOneCharForTab}
            .Set(WriteOriginalImageCoordinates,
                 params.attributes.Has(TJsonExportOptions::WriteOriginalImageCoordinates))
            .Set(WriteCharacterFormatting, params.attributes.Has(TJsonExportOptions::WriteSymbolFormatting));
    }
};

}  // namespace OcrExport
