#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IDocumentDebugOptions.h>

namespace Kavari {

/// The debug options of one document ("Kavari.DocumentDebugOptions"). A new object is empty; one made
/// by name equals the template.
class CDocumentDebugOptions final : public IDocumentDebugOptions, public ISerializable {
    struct CValues {
        VObj::CEnumSet<TDocumentDebugOptions> attributes;
        VObj::CUnicodeString xmlExportOptionsPath;
    };

public:
    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(XmlExportOptionsPath, xmlExportOptionsPath)
    int32_t GetObsoleteValue() const override { return 0; }
    void SetObsoleteValue(int32_t) override {}

    void ResetToDefaults() override;

    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node) override;
    /// Never, so that the record always stands in named archives.
    bool IsDefault() const override { return false; }

private:
    CValues values;

    template <class T>
    static void Assign(T& field, const T& value) {
        field = value;
    }
};

}  // namespace Kavari
