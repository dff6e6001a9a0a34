/*
 * Declares the text block, which combines plain fields, a recognised text, graphic parameters,
 * three sets of options and child zones. Setters pass through TBlockFields, which uses the table
 * of CTextBlockFields to find the kind of change. The parameters and options are objects of their
 * own that are given the block when they are made, so callers change them through the references
 * handed out here. SerializeKind loads into these same objects.
 */
#pragma once

#include "Layout/BlockCollection.h"
#include "Layout/Blocks/RecognizerTextHolder.h"
#include "Layout/GraphicParams.h"
#include "Options/Nullable/NullableBlockOptions.h"
#include "Options/Nullable/NullableOcrOptions.h"

#include <Kavari/Layout/ITextBlock.h>

namespace Kavari {

// The table below does not fix the stored order; the SerializeSome calls in TextBlock.cpp do.
// textGraphicsType, for one, stands before legacyFlag here but is stored behind the recognised
// text.
struct CTextBlockFields {
    TFieldMarkingType fieldMarkingType = TFieldMarkingType::SimpleText;
    TBlockTriState orientationTriState = TBlockTriState::Unknown;
    bool textBlockFlag = false;
    VObj::COptional<bool> optionalTextBlockFlag;
    TTextGraphicsType textGraphicsType = TTextGraphicsType::Unknown;
    bool legacyFlag = false;
    CRecognizerTextHolder recognizerText;
    int32_t textBlockMode = 0;

    static constexpr auto GetTable() {
        using F = CTextBlockFields;
        using enum TBlockChangeKind;
        using enum EOlderRecord;
        // The numbers are the versions in which fields appeared. A version 5 record thus has both
        // text block flags (since 3) but neither textGraphicsType (since 6) nor textBlockMode
        // (since 8), and those two are reset when it is loaded.
        return std::tuple(TBlockField{&F::fieldMarkingType, FieldMarking}, TBlockField{&F::orientationTriState},
                          TBlockField{&F::textBlockFlag, Data, 3}, TBlockField{&F::optionalTextBlockFlag, Data, 3},
                          TBlockField{&F::textGraphicsType, Data, 6, ResetsValue}, TBlockField{&F::legacyFlag},
                          TBlockField{&F::recognizerText}, TBlockField{&F::textBlockMode, Data, 8, ResetsValue});
    }
};

class CTextBlock final : public CBlockCollectionImpl, public ITextBlock {
    using F = CTextBlockFields;

public:
    static constexpr int32_t Version = 8;

    explicit CTextBlock(const CGuidBasedIdentifier& blockId) : CBlockCollectionImpl(TBlockType::Text, blockId) {}

    ITextBlock& AsTextBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    TFieldMarkingType GetFieldMarkingType() const override { return fields->fieldMarkingType; }
    void SetFieldMarkingType(TFieldMarkingType type) override { fields.Set(&F::fieldMarkingType, type); }
    TTextGraphicsType GetTextGraphicsType() const override { return fields->textGraphicsType; }
    void SetTextGraphicsType(TTextGraphicsType type) override { fields.Set(&F::textGraphicsType, type); }
    TBlockTriState GetOrientationTriState() const override { return fields->orientationTriState; }
    void SetOrientationTriState(TBlockTriState state) override { fields.Set(&F::orientationTriState, state); }
    bool GetTextBlockFlag() const override { return fields->textBlockFlag; }
    void SetTextBlockFlag(bool value) override { fields.Set(&F::textBlockFlag, value); }
    VObj::COptional<bool> GetOptionalTextBlockFlag() const override { return fields->optionalTextBlockFlag; }
    void SetOptionalTextBlockFlag(VObj::COptional<bool> value) override {
        fields.Set(&F::optionalTextBlockFlag, value);
    }
    int32_t GetTextBlockMode() const override { return fields->textBlockMode; }
    void SetTextBlockMode(int32_t mode) override { fields.Set(&F::textBlockMode, mode); }
    bool GetLegacyFlag() const override { return fields->legacyFlag; }
    void SetLegacyFlag(bool value) { fields.Set(&F::legacyFlag, value); }

    COcrOptionsCombination& GetOcrOptions() override { return *ocrOptions; }
    CTextBlockOptionsCombination& GetTextBlockOptions() override { return *textBlockOptions; }
    CObjectsExtractionOptionsCombination& GetObjectsExtractionOptions() override { return *extractionOptions; }
    CGraphicParams& GetGraphicParams() override { return *graphicParams; }

    Ocr::IRecognizerText* GetRecognizerText() override { return fields->recognizerText.Get(); }
    /// Null removes the text. The very object that the block has given is compared; any other counts as a new text.
    void SetRecognizerText(const Ocr::IRecognizerText* text);
    // Shows the text as it was last set or loaded; edits made since to the live object are
    // missing.
    const CBufferedObject& GetRecognizerTextBuffer() const { return fields->recognizerText.GetStored(); }

private:
    // This pointer and the option pointers below are const, so the objects are never exchanged and
    // references to them stay good as long as the block lives.
    const VObj::CPtr<CGraphicParams> graphicParams = VObj::Make<CGraphicParams>(this);
    TBlockFields<F> fields{this};
    const VObj::CPtr<COcrOptionsCombination> ocrOptions = VObj::Make<COcrOptionsCombination>(this);
    const VObj::CPtr<CTextBlockOptionsCombination> textBlockOptions = VObj::Make<CTextBlockOptionsCombination>(this);
    const VObj::CPtr<CObjectsExtractionOptionsCombination> extractionOptions =
        VObj::Make<CObjectsExtractionOptionsCombination>(this);

    // The counterpart of the rule in CContainerBlock, which takes everything but handwritten
    // zones.
    bool IsChildTypeAllowed(TBlockType childType) const override { return childType == TBlockType::HandwrittenZone; }
    // When texts are left out, an empty holder is stored in the text's place, so a reader still
    // finds an object there and the fields behind it keep their position. Records before version 2
    // may hold either a text or a buffered one, and anything else is refused.
    void SerializeRecognizerText(VObj::CArchive& archive, int32_t version, EStoredTexts texts);
};

}  // namespace Kavari
