#pragma once

#include <Export/PageParams.h>
#include <Export/PictureParams.h>
#include <Fonts/IFontServices.h>

/// DjVu and XPS: pictures of pages with their texts behind them.
namespace Export {

/// "Export.DjvuExportParams"
struct CDjvuParams {
    static constexpr const char16_t* ClassName = u"Export.DjvuExportParams";

    Kavari::TDjVuExportFileMode mode = Kavari::TDjVuExportFileMode::ImageOnText;
    Kavari::TDjVuExportMultiLayerMode layers = Kavari::TDjVuExportMultiLayerMode::Auto;
    CPictureParams pictures;

    void Serialize(auto& archive) { Fields(archive)(u"mode", mode)(u"layers", layers)(u"pictures", pictures); }
    friend bool operator==(const CDjvuParams&, const CDjvuParams&) = default;
};
using IDjvuExportParams = VObj::TParams<CDjvuParams>;

/// "Export.XpsExportParams"
struct CXpsParams {
    static constexpr const char16_t* ClassName = u"Export.XpsExportParams";

    Kavari::TXpsExportFileMode mode = Kavari::TXpsExportFileMode::ImageOnText;
    CPictureParams pictures;
    CPaper paper;
    CDocumentInformation information;
    /// Has no effect, since texts stand unseen in a font of their own; and no stored form.
    VObj::CPtr<Fonts::IFontFactory> fonts;

    void Serialize(auto& archive) {
        Fields(archive)(u"mode", mode)(u"pictures", pictures)(u"paper", paper)(u"information", information);
    }
    friend bool operator==(const CXpsParams&, const CXpsParams&) = default;
};
using IXpsExportParams = VObj::TParams<CXpsParams>;

}  // namespace Export
