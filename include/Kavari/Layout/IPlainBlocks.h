#pragma once

#include <Kavari/Layout/IBlockCollection.h>

/// The kinds of blocks with little or nothing of their own.
namespace Ocr {
class IRecognizerText;
}

namespace Kavari {

/// Groups blocks of any kind but handwritten zones. The root of a layout is one.
class IContainerBlock : public virtual IGroupBlock {};

/// Groups separators.
class ISeparatorGroupBlock : public virtual IGroupBlock {};

/// A line between other blocks.
class ISeparatorBlock : public virtual IBlock {
public:
    KAVARI_OPTION(VObj::CPoint, StartPoint);
    KAVARI_OPTION(VObj::CPoint, EndPoint);
    // What these mean is known to the component that analyses pages.
    KAVARI_OPTION(int32_t, SeparatorAttribute1);
    /// Never negative.
    KAVARI_OPTION(int32_t, SeparatorAttribute2);
    KAVARI_OPTION(int32_t, SeparatorAttribute3);
};

class IRasterPictureBlock : public virtual IBlock {
public:
    // What these mean is known to the component that analyses pages.
    KAVARI_OPTION(int32_t, PictureAttribute1);
    KAVARI_OPTION(int32_t, PictureAttribute2);
    KAVARI_OPTION(int32_t, PictureAttribute3);
};

/// A part of a text block that is written by hand.
class IHandwrittenZoneBlock : public virtual IBlock {
public:
    /// Null when there is none. It is made when first asked for, and belongs to the block.
    virtual Ocr::IRecognizerText* GetRecognizerText() = 0;
};

class IVectorPictureBlock : public virtual IBlock {};
/// An area that is still to be divided into blocks.
class IAutoAnalysisBlock : public virtual IBlock {};

}  // namespace Kavari
