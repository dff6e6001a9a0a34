#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari::OldVersions::PL {

/// The text of the template that a block was made from: version 1, the text.
class CRegionTemplateProperties : public virtual VObj::IObject {
public:
    VObj::CUnicodeString text;

    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(1, 1);
        archive.Serialize(text);
    }
};

/// "Kavari.OldVersions.HX.RegionTemplateContainerPropertiesClass"
class CRegionTemplateContainerProperties final : public CRegionTemplateProperties {};
/// "Kavari.OldVersions.HX.RegionTemplateBlockPropertiesClass"
class CRegionTemplateBlockProperties final : public CRegionTemplateProperties {};

}  // namespace Kavari::OldVersions::PL
