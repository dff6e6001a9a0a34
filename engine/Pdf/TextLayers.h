#pragma once

#include <PdfService/IPdfTextLayers.h>

namespace PdfService {

class CPdfTextLayers final : public IPdfTextLayers {
public:
    void Inject(IPdfDocument& source, IPdfDocument& texts, const CTextLayerRules& rules, VObj::CBaseFile& target,
                const CProgress& progress) override;
};

}  // namespace PdfService
