#include "Options/Export/ExcelExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

namespace {

/// The mode that the switch `KeepRunningTitles` stands for.
TExcelRunningTitleMode GetExcelRunningTitleMode(VObj::CEnumSet<TExcelExportOptions> attributes) {
    return attributes.Has(TExcelExportOptions::KeepRunningTitles) ? TExcelRunningTitleMode::AsNative
                                                                  : TExcelRunningTitleMode::None;
}

/// Where the switch is among the changed settings, applying them sets the mode as well. One that differs from that
/// must be listed, also when it is the default, and copied, also when it has not changed.
class CRunningTitleModeField final : public TValueField<TExcelRunningTitleMode> {
public:
    static const CRunningTitleModeField Instance;

    bool Process(const COptionField& field, const CDebugOptionRequest& request, std::size_t depth,
                 CDebugOptionOutput& output, void* options, const COptionSource& defaults) const override {
        if (request.mode == TDebugOptionMode::ListChanges) {
            const auto& current = *static_cast<const IExcelExportOptions*>(options);
            const auto& defaultOptions = *static_cast<const IExcelExportOptions*>(defaults.options);
            const TExcelRunningTitleMode implied = GetExcelRunningTitleMode(current.GetAttributes());
            if (implied != GetExcelRunningTitleMode(defaultOptions.GetAttributes())) {
                TExcelRunningTitleMode mode = current.GetRunningTitleMode();
                return Settings::Process(field.key, request, depth, output, mode, implied);
            }
        }
        return TValueField::Process(field, request, depth, output, options, defaults);
    }
    void CopyChanges(const COptionField& field, const COptionSource& before, const COptionSource& source, void* options,
                     OptionParts parts) const override {
        const auto implied = [](const COptionSource& from) {
            return GetExcelRunningTitleMode(static_cast<const IExcelExportOptions*>(from.options)->GetAttributes());
        };
        implied(before) != implied(source) ? Copy(field, source, options, parts)
                                           : TValueField::CopyChanges(field, before, source, options, parts);
    }
};
constexpr CRunningTitleModeField CRunningTitleModeField::Instance{};

}  // namespace

const COptionTable& CExcelExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(FileFormat, fileFormat),
        KAVARI_FIELD(ExportPageFormat, exportPageFormat).Item(u"pageFormat"),
        KAVARI_CHILD(PictureOptions, pictureOptions),
        KAVARI_FIELD(PaperSize, paperSize),
        KAVARI_FIELD(BackgroundColorMode, backgroundColorMode),
        KAVARI_FIELD(Orientation, orientation).Item(u"pageOrientation"),
        KAVARI_FIELD(LayoutRetentionMode, layoutRetentionMode),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata).Item(u"metadata"),
        // After the attributes, whose setter changes it.
        KAVARI_FIELD(RunningTitleMode, runningTitleMode)
            .Kind(&CRunningTitleModeField::Instance)
            .Item(u"runningTitle")
            .Since(1),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1});
    return table;
}

const IExcelExportOptions* CExcelExportOptions::Defaults() const {
    return DefaultExportOptions().GetExcelOptions();
}

void CExcelExportOptions::SetAttributes(VObj::CEnumSet<TExcelExportOptions> attributes) {
    if (attributes == values.attributes) {
        return;
    }
    const COptionsNotifySender change(*this);
    if (attributes.Has(TExcelExportOptions::KeepRunningTitles) !=
        values.attributes.Has(TExcelExportOptions::KeepRunningTitles)) {
        values.runningTitleMode = GetExcelRunningTitleMode(attributes);
    }
    values.attributes = attributes;
}

void CExcelExportOptions::AfterLoad(int32_t version, EStoredForm) {
    if (version == 0) {
        values.runningTitleMode = GetExcelRunningTitleMode(values.attributes);
    }
}

}  // namespace Kavari
