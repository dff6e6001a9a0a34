#pragma once

#include <Image/IRegion.h>
#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/Layout/IOldLayoutLoaders.h>

/// Layouts of the older SDK product.
namespace Kavari::OldVersions::PLE {

class CLayoutLoader final : public IPalomirEngineLayoutLoader {
public:
    VObj::CPtr<ILayout> Load(VObj::CArchive& archive, const std::array<VObj::IObject*, 5>& objects) override;
    void LoadCheckmarkTrainingData(VObj::CArchive& archive, ICheckmarkBlock& block) override;
};

/// An area that was still to be analysed, which the product kept beside the layout
/// ("Kavari.OldVersions.PLE.LVBlockEmulator").
class CAutoAnalysisBlock final : public virtual VObj::IObject {
public:
    /// May be null.
    VObj::CPtr<Image::IRegion> region;
    CGuidBasedIdentifier id;

    void Serialize(VObj::CArchive& archive) override;
};

}  // namespace Kavari::OldVersions::PLE
