#pragma once

#include <Kavari/Layout/BlockTypes.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How the contents of a block lie on the image. Changes are those of the block, and can be undone. Made by name,
/// "Kavari.GraphicParams", they belong to no block.
class IGraphicParams : public virtual VObj::IObject {
public:
    /// Whether they are light on dark.
    KAVARI_OPTION(TBlockTriState, Inversion);
    KAVARI_OPTION(TRotationType, Rotation);
    virtual bool IsMirrored() const = 0;
    virtual void SetMirrored(bool isMirrored) = 0;
};

}  // namespace Kavari
