#pragma once

#include "Layout/BlockFields.h"

#include <Kavari/Layout/IGraphicParams.h>

namespace Kavari {

struct CGraphicFields {
    TBlockTriState inversion = TBlockTriState::Unknown;
    TRotationType rotation = TRotationType::Unknown;
    bool isMirrored = false;

    static constexpr auto GetTable() {
        using F = CGraphicFields;
        return std::tuple(TBlockField{&F::inversion}, TBlockField{&F::rotation}, TBlockField{&F::isMirrored});
    }
};

/// Stored as version 0, inversion and rotation as int32, mirrored as a byte.
class CGraphicParams final : public IGraphicParams {
public:
    /// Without a block nobody hears of changes, and none is recorded. The same holds once the block is gone.
    explicit CGraphicParams(CBlockImpl* block = nullptr) : fields(block) {}

    TBlockTriState GetInversion() const override { return fields->inversion; }
    void SetInversion(TBlockTriState inversion) override { fields.Set(&CGraphicFields::inversion, inversion); }
    TRotationType GetRotation() const override { return fields->rotation; }
    void SetRotation(TRotationType rotation) override { fields.Set(&CGraphicFields::rotation, rotation); }
    bool IsMirrored() const override { return fields->isMirrored; }
    void SetMirrored(bool isMirrored) override { fields.Set(&CGraphicFields::isMirrored, isMirrored); }

    void Serialize(VObj::CArchive& archive) override {
        CBlockNotificationScope scope(archive.IsLoading() ? fields.GetBlock() : nullptr);
        fields.Serialize(archive, archive.SerializeVersion(0));
        scope.Close();
    }

private:
    TBlockFields<CGraphicFields> fields;
};

}  // namespace Kavari
