#pragma once

#include "OcrExport/Data/PageDescription.h"
#include "OcrExport/Files/Markup.h"

#include <Export/TextParams.h>

namespace OcrExport {

/// All that is known of the pages, for programs that read XML.
class CXmlWriter final : public TDescriptionWriter<CXmlNotation> {
public:
    using Params = Export::CXmlParams;
    static CReadingRules GetReadingRules(const Params& params) {
        return CPageDescription::GetReadingRules(params.attributes);
    }

    CXmlWriter(const Params& params, const CWriterTools& tools)
        : TDescriptionWriter(CXmlNotation(), params.attributes, tools, params.pictures) {
        Write(XmlHead);
        notation.BeginList("documents");
        notation.BeginRecord();
        notation.BeginList("pages");
    }
};

}  // namespace OcrExport
