#pragma once

#include <Kavari/INullableBlockOptions.h>
#include <Kavari/Layout/IBlockCollection.h>
#include <Kavari/Layout/IGraphicParams.h>

namespace Ocr {
class IRecognizerText;
}

namespace Kavari {

/// An area whose contents are recognised as text. Its children are its handwritten zones.
class ITextBlock : public virtual IGroupBlock {
public:
    /// How a form's field is marked on the paper.
    KAVARI_OPTION(TFieldMarkingType, FieldMarkingType);
    /// The script of the text; `Unknown` leaves it to the options.
    KAVARI_OPTION(TTextGraphicsType, TextGraphicsType);
    /// Whether the text's orientation was found; recognition looks for it unless the rotation is known too.
    KAVARI_OPTION(TBlockTriState, OrientationTriState);
    // What these mean is known to the component that recognises pages.
    KAVARI_OPTION(bool, TextBlockFlag);
    KAVARI_OPTION(VObj::COptional<bool>, OptionalTextBlockFlag);
    KAVARI_OPTION(int32_t, TextBlockMode);
    /// Comes with the layouts of older products only.
    virtual bool GetLegacyFlag() const = 0;

    // What the block sets for itself, over the options of its document

    virtual INullableOcrOptions& GetOcrOptions() = 0;
    virtual INullableTextBlockOptions& GetTextBlockOptions() = 0;
    virtual INullableObjectsExtractionOptions& GetObjectsExtractionOptions() = 0;
    virtual IGraphicParams& GetGraphicParams() = 0;

    /// What recognition has made of the block; null when it has not. It is made when first asked for, and belongs to
    /// the block.
    virtual Ocr::IRecognizerText* GetRecognizerText() = 0;
};

}  // namespace Kavari
