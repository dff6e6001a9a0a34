#pragma once

#include "OcrExport/PageDescription.h"

#include <Export/TextParams.h>

namespace OcrExport {

/// The same as an XML file with most of its switches set, for programs that read JSON.
class CJsonWriter final : public IFormatWriter {
public:
    using Params = Export::CJsonParams;
    static CReadingRules GetReadingRules(const Params& params) {
        return CPageDescription::GetReadingRules(GetDetails(params));
    }

    CJsonWriter(const Params& params, const CWriterTools& tools)
        : file(tools.file),
          notation(params.attributes.Has(Kavari::TJsonExportOptions::PrettyPrintFormatting)),
          description(notation, GetDetails(params), tools) {
        notation.BeginRecord();
        notation.Add("producer", params.fileProducer);
        notation.Add("version", params.fileVersion);
        notation.BeginList("pages");
    }

    void AddPage(const CPage& page) override {
        description.AddPage(page);
        Write(notation.Take());
    }
    void Finish() override {
        notation.EndList();
        notation.EndRecord();
        Write(notation.Take() + "\n");
    }

private:
    VObj::CBaseFile& file;
    CJsonNotation notation;
    CPageDescription description;

    static CPageDescription::CDetails GetDetails(const Params& params) {
        using enum Kavari::TXmlExportOptions;
        using Kavari::TJsonExportOptions;
        return CPageDescription::CDetails{WriteCharAttributes, WriteExtendedCharAttributes, WriteAsciiCharAttributes,
                                          WriteLogicalStructure, WriteOneCharForTab}
            .Set(WriteOriginalImageCoordinates,
                 params.attributes.Has(TJsonExportOptions::WriteOriginalImageCoordinates))
            .Set(WriteCharacterFormatting, params.attributes.Has(TJsonExportOptions::WriteSymbolFormatting));
    }
    void Write(std::string_view text) { file.Write(text.data(), text.size()); }
};

}  // namespace OcrExport
