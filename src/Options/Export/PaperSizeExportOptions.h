#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IPaperSizeExportOptions.h>

namespace Kavari {

struct CPaperSizeExportOptionsValues {
    /// An A4 sheet.
    static constexpr VObj::CSize DefaultPaper{11909, 16834};

    VObj::CEnumSet<TPaperSizeExportOptions> attributes;
    TPaperSizeExportMode mode = TPaperSizeExportMode::ImageSize;
    VObj::CSize paperSize = DefaultPaper;
    VObj::CSize minPaperSize = DefaultPaper;
};

/// The paper of RTF, PDF, presentations or XPS. A new object has the mode `ImageSize` also where the format does not
/// allow it.
class CPaperSizeExportOptions final : public TOptions<IPaperSizeExportOptions, CPaperSizeExportOptionsValues> {
public:
    CPaperSizeExportOptions(COptionsNotify* notifyParent, TDocumentExportFormat ownerFormat)
        : TOptions(notifyParent), format(ownerFormat) {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_CHECKED_OPTION_FIELD(Mode, mode, value == values.mode || GetAllowedModes().Has(value))
    KAVARI_OPTION_FIELD(PaperSize, paperSize)
    KAVARI_OPTION_FIELD(MinPaperSize, minPaperSize)

private:
    const TDocumentExportFormat format;

    VObj::CEnumSet<TPaperSizeExportMode> GetAllowedModes() const;
    const COptionTable& Table() const override;
    const IPaperSizeExportOptions* Defaults() const override;
    CValues BuiltIn() const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
