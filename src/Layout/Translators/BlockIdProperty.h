#pragma once

#include <Kavari/GuidBasedIdentifier.h>

namespace Kavari {

/// Goes with a text block to the document-processing component, which hands it on to all blocks that it makes of the
/// text: so these find the settings of the block that they come from.
class CBlockIdProperty final : public virtual VObj::IObject {
public:
    /// The name of the property, and of the class.
    static constexpr const char16_t* Name = u"Kavari.BlockIdProperty";

    CBlockIdProperty() = default;
    explicit CBlockIdProperty(const CGuidBasedIdentifier& blockId) : id(blockId) {}

    const CGuidBasedIdentifier& GetValue() const noexcept { return id; }
    void SetValue(const CGuidBasedIdentifier& value) { id = value; }

    void Serialize(VObj::CArchive& archive) override { archive.Serialize(id); }

private:
    CGuidBasedIdentifier id;
};

}  // namespace Kavari
