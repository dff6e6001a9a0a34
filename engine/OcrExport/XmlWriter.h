#pragma once

#include "OcrExport/OfficeFiles.h"
#include "OcrExport/PageDescription.h"

#include <Export/TextParams.h>

namespace OcrExport {

/// All that is known of the pages, for programs that read XML.
class CXmlWriter final : public IFormatWriter {
public:
    using Params = Export::CXmlParams;
    static CReadingRules GetReadingRules(const Params& params) {
        return CPageDescription::GetReadingRules(params.attributes);
    }

    CXmlWriter(const Params& params, const CWriterTools& tools)
        : file(tools.file), description(notation, params.attributes, tools, params.pictures) {
        notation.BeginList("documents");
        notation.BeginRecord();
        notation.BeginList("pages");
        Write(VObj::CString(XmlHead) + notation.Take());
    }

    void AddPage(const CPage& page) override {
        description.AddPage(page);
        Write(notation.Take());
    }
    void Finish() override {
        notation.EndList();
        notation.EndRecord();
        Write(notation.Take());
    }

private:
    VObj::CBaseFile& file;
    CXmlNotation notation;
    CPageDescription description;

    void Write(std::string_view text) { file.Write(text.data(), text.size()); }
};

}  // namespace OcrExport
