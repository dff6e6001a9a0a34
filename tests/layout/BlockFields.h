/*
 * Lets tests treat the fields of a block alike, whatever their types. Each row of one table turns
 * a field into a number from 0 to valueCount - 1 and back, and 0 is what a newly made block has. A
 * test walks through GetBlockFields, asks IsIn whether the row suits the kind of block, and then
 * calls get and set. Rows whose natural default is not 0 shift or mirror their values to keep that
 * rule. A new field of a block needs just a new row here.
 */
#pragma once

#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/CheckmarkBlocks.h"
#include "Layout/Blocks/TextBlock.h"

#include <VObj/Modules/ClassRegistry.h>

#include <span>

/// Every field of every kind of block, seen as a number from 0 up.
namespace Tests {

// One row of the table. For each number below valueCount, get must return what set was given, and
// setting the same number twice must count as one change.
struct CBlockField {
    // Points to a string literal. Tests use it in messages and as a key, so it should be unique
    // within a kind.
    const char* name;
    /// Nothing for the fields of all kinds.
    VObj::COptional<Kavari::TBlockType> type;
    // Counts 0 as well, so the highest number is one less. It must be at least 2, since tests set
    // every field to 1.
    int valueCount;
    // A plain function pointer, so a row's lambda cannot capture anything and has to find
    // everything through the block.
    int (*get)(Kavari::CBlockImpl& block);
    void (*set)(Kavari::CBlockImpl& block, int value);
    // Set for fields that exist on recognizable kinds alone. Other kinds refuse their setters with
    // an internal error, even for the value they would have anyway.
    bool isRecognitionState = false;

    // A row without a type takes the asked type in its place, so the comparison holds for each
    // kind. A Barcode row asked about Text compares Barcode with Text and fails. Callers must ask
    // before get or set, because those cast the block to the kind of the row.
    bool IsIn(Kavari::TBlockType blockType) const {
        return type.value_or(blockType) == blockType &&
               (!isRecognitionState || Kavari::IsRecognizableBlockType(blockType));
    }
};

/// 0 stands for no value.
template <class T>
int NumberOf(const VObj::COptional<T>& value) {
    // Moves the values up by one to make room for the empty state: empty gives 0, a held 0 gives
    // 1, a held 2 gives 3.
    return value ? static_cast<int>(*value) + 1 : 0;
}
template <class T>
VObj::COptional<T> Numbered(int number) {
    // The inverse of NumberOf: 0 gives an empty optional, 1 gives value 0 and 3 gives value 2.
    return number > 0 ? VObj::COptional<T>(static_cast<T>(number - 1)) : std::nullopt;
}

// Builds the table at the first call. It is static, so the span stays valid until the program
// ends.
inline std::span<const CBlockField> GetBlockFields() {
    using namespace Kavari;
    using enum TBlockType;
// Get is an expression that may use b. Set may use b and v, and can be a whole block in braces.
// The preprocessor splits arguments at each comma outside round brackets, and braces do not
// protect one: a list such as {0, v} is fine inside a call's brackets but not on its own. The cast
// to int lets Get yield a bool, an enumerator or a size.
#define FIELD(type, count, Name, Get, Set)                                                                        \
    CBlockField {                                                                                                 \
        Name, type, count, [](CBlockImpl& b) { return static_cast<int>(Get); }, [](CBlockImpl& b, int v) { Set; } \
    }
// For fields whose own values already start at 0 and whose getter and setter carry the same name.
// The cast argument picks the As...Block function, and decltype takes the type to cast back to
// from the getter. NUMBER(Text, 3, Text, TextBlockMode) thus calls GetTextBlockMode and
// SetTextBlockMode on AsTextBlock().
#define NUMBER(type, count, cast, Name)                        \
    FIELD(type, count, #Name, b.As##cast##Block().Get##Name(), \
          b.As##cast##Block().Set##Name(static_cast<decltype(b.As##cast##Block().Get##Name())>(v)))
    // The empty type that marks a field as belonging to all kinds.
    static constexpr auto isAny = VObj::COptional<TBlockType>();
    // Several rows remap their values so that the default becomes 0. Layer turns in a circle: 0
    // sets layer 1, and (1 + 2) % 3 reads 0 again. TextGraphicsType counts down from 15,
    // CheckmarkState from 3 and PictureAttribute1 from 2. BarcodeAttributeA and B start at 65535,
    // which wraps to 0 when 1 is added in 16 bits. OutOfDate is inverted, because a new block is
    // out of date. Rows for option objects use a single nullable member of the object for the
    // whole of it.
    static const CBlockField
        fields
            [] =
                {
                    FIELD(isAny, 3, "Layer", (static_cast<int>(b.GetLayer()) + 2) % 3,
                          b.SetLayer(static_cast<TBlockLayer>((v + 1) % 3))),
                    FIELD(isAny, 4, "Color", b.GetColor() == NoColor ? 0 : b.GetColor().value,
                          b.SetColor(v == 0 ? NoColor : CBlockColor{static_cast<uint32_t>(v)})),
                    FIELD(isAny, 4, "Flags", b.GetFlags(), b.SetFlags(static_cast<uint32_t>(v))),
                    FIELD(isAny, 2, "BoolAttribute", b.GetBoolAttribute(), b.SetBoolAttribute(v != 0)),
                    FIELD(isAny, 4, "StringProperty", b.GetStringProperty(u"name").value_or(u"").size(),
                          v == 0
                              ? b.RemoveStringProperty(u"name")
                              : b.SetStringProperty(u"name", VObj::CUnicodeString(static_cast<std::size_t>(v), u'x'))),
                    FIELD(isAny, 4, "Signature", b.GetSignature().bytes[3],
                          b.SetSignature({{0, 0, 0, static_cast<uint8_t>(v)}})),
                    FIELD(isAny, 4, "SecondarySignature", b.GetSecondarySignature().bytes[0],
                          b.SetSecondarySignature({{static_cast<uint8_t>(v)}})),
                    {"Recognized", isAny, 2, [](CBlockImpl& b) { return int{b.IsRecognized()}; },
                     [](CBlockImpl& b, int v) { b.SetRecognized(v != 0); }, true},
                    {"OutOfDate", isAny, 2, [](CBlockImpl& b) { return int{!b.IsOutOfDate()}; },
                     [](CBlockImpl& b, int v) { b.SetOutOfDate(v == 0); }, true},

                    NUMBER(Text, 8, Text, FieldMarkingType),
                    FIELD(Text, 4, "TextGraphicsType", 15 - static_cast<int>(b.AsTextBlock().GetTextGraphicsType()),
                          b.AsTextBlock().SetTextGraphicsType(static_cast<TTextGraphicsType>(15 - v))),
                    NUMBER(Text, 3, Text, OrientationTriState),
                    NUMBER(Text, 2, Text, TextBlockFlag),
                    FIELD(Text, 3, "OptionalTextBlockFlag",
                          b.AsTextBlock().GetOptionalTextBlockFlag() ? 1 + *b.AsTextBlock().GetOptionalTextBlockFlag()
                                                                     : 0,
                          b.AsTextBlock().SetOptionalTextBlockFlag(v == 0 ? VObj::COptional<bool>() : v == 2)),
                    NUMBER(Text, 3, Text, TextBlockMode),
                    FIELD(Text, 2, "LegacyFlag", b.AsTextBlock().GetLegacyFlag(),
                          static_cast<CTextBlock&>(b).SetLegacyFlag(v != 0)),
                    FIELD(Text, 4, "OcrOptions", NumberOf(b.AsTextBlock().GetOcrOptions().GetCellsCount()),
                          b.AsTextBlock().GetOcrOptions().SetCellsCount(Numbered<int32_t>(v))),
                    FIELD(
                        Text, 4, "TextBlockOptions",
                        NumberOf(b.AsTextBlock().GetTextBlockOptions().GetSkewCorrectionMode()),
                        b.AsTextBlock().GetTextBlockOptions().SetSkewCorrectionMode(Numbered<TSkewCorrectionMode>(v))),
                    FIELD(Text, 4, "ExtractionOptions",
                          NumberOf(b.AsTextBlock().GetObjectsExtractionOptions().GetXInfoMode()),
                          b.AsTextBlock()
                              .GetObjectsExtractionOptions()
                              .SetXInfoMode(Numbered<TObjectsExtractionXInfoMode>(v))),
                    FIELD(Text, 3, "Inversion", b.AsTextBlock().GetGraphicParams().GetInversion(),
                          b.AsTextBlock().GetGraphicParams().SetInversion(static_cast<TBlockTriState>(v))),
                    FIELD(
                        Text, 4, "RecognizerText",
                        b.AsTextBlock().GetRecognizerText() ? b.AsTextBlock().GetRecognizerText()->textId.bytes[0] : 0,
                        {
                            // The block compares its own object only.
                            auto text = VObj::CPtr(b.AsTextBlock().GetRecognizerText());
                            // Reuses the object the block holds, and makes one just when there is
                            // none yet.
                            text = text ? text : VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText");
                            // The first byte of the id carries the number. It is written before
                            // the object is handed over, so that the block sees the change when it
                            // compares.
                            text->textId.bytes[0] = static_cast<uint8_t>(v);
                            // 0 takes the text away, and get then finds null and returns 0. The
                            // cast needs a CTextBlock, which IsIn ensures for rows of type Text.
                            static_cast<CTextBlock&>(b).SetRecognizerText(v == 0 ? nullptr : text.Get());
                        }),

                    NUMBER(Barcode, 8, Barcode, BarcodeType),
                    NUMBER(Barcode, 3, Barcode, SupplementType),
                    FIELD(Barcode, 4, "BarcodeAttributeA", uint16_t(b.AsBarcodeBlock().GetBarcodeAttributeA() + 1),
                          b.AsBarcodeBlock().SetBarcodeAttributeA(static_cast<uint16_t>(v - 1))),
                    FIELD(Barcode, 4, "BarcodeAttributeB", uint16_t(b.AsBarcodeBlock().GetBarcodeAttributeB() + 1),
                          b.AsBarcodeBlock().SetBarcodeAttributeB(static_cast<uint16_t>(v - 1))),
                    NUMBER(Barcode, 2, Barcode, BarcodeFlag),
                    FIELD(Barcode, 2, "Mirrored", b.AsBarcodeBlock().GetGraphicParams().IsMirrored(),
                          b.AsBarcodeBlock().GetGraphicParams().SetMirrored(v != 0)),
                    FIELD(Barcode, 4, "BarcodeText", b.AsBarcodeBlock().GetText().size(),
                          static_cast<CBarcodeBlock&>(b).GetBarcodeText().SetValues(
                              CBarcodeText::CValues(static_cast<std::size_t>(v), {u'5', 99, true, false, true}))),
                    FIELD(Barcode, 2, "BarcodeOptions",
                          NumberOf(b.AsBarcodeBlock().GetBarcodeBlockOptions().GetTextCodePage()),
                          b.AsBarcodeBlock().GetBarcodeBlockOptions().SetTextCodePage(Numbered<uint32_t>(v))),
                    FIELD(Barcode, 4, "ReportedValue", static_cast<CBarcodeBlock&>(b).GetReportedValue(),
                          static_cast<CBarcodeBlock&>(b).SetReportedValue(v)),
                    FIELD(Barcode, 4, "ReportedRegion",
                          static_cast<CBarcodeBlock&>(b).GetReportedRegion()
                              ? static_cast<CBarcodeBlock&>(b).GetReportedRegion()->GetBoundingRect().right
                              : 0,
                          {
                              // A new region each time, so setting the same number twice counts as
                              // one change only if the block compares regions by content.
                              const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
                              // The right edge carries the number, and get reads it back from the
                              // bounding rectangle.
                              region->SetRect({0, 0, v, 1});
                              // 0 removes the region instead of passing an empty one, and get
                              // checks for null before it asks for the edge.
                              static_cast<CBarcodeBlock&>(b).SetReportedRegion(v == 0 ? nullptr : region.Get());
                          }),

                    FIELD(Checkmark, 4, "CheckmarkState",
                          3 - static_cast<int>(b.AsCheckmarkBlock().GetCheckmarkState()),
                          b.AsCheckmarkBlock().SetCheckmarkState(static_cast<TCheckmarkState>(3 - v))),
                    FIELD(Checkmark, 4, "Probability", b.AsCheckmarkBlock().GetProbability(TCheckmarkState::Checked),
                          b.AsCheckmarkBlock().SetProbability(TCheckmarkState::Checked, v)),
                    NUMBER(Checkmark, 2, Checkmark, CheckmarkFlagA),
                    NUMBER(Checkmark, 2, Checkmark, CheckmarkFlagB),
                    FIELD(Checkmark, 4, "CheckmarkValue", b.AsCheckmarkBlock().GetCheckmarkValue() + 1,
                          b.AsCheckmarkBlock().SetCheckmarkValue(v - 1)),
                    FIELD(Checkmark, 4, "TrainingValue0", b.AsCheckmarkBlock().GetTrainingData().GetValue0() + 1,
                          b.AsCheckmarkBlock().GetTrainingData().SetValue0(v - 1)),
                    FIELD(Checkmark, 4, "TrainingValue1", b.AsCheckmarkBlock().GetTrainingData().GetValue1() + 1,
                          b.AsCheckmarkBlock().GetTrainingData().SetValue1(v - 1)),
                    FIELD(Checkmark, 4, "Rotation", b.AsCheckmarkBlock().GetGraphicParams().GetRotation(),
                          b.AsCheckmarkBlock().GetGraphicParams().SetRotation(static_cast<TRotationType>(v))),

                    FIELD(Separator, 4, "StartPoint", b.AsSeparatorBlock().GetStartPoint().y,
                          b.AsSeparatorBlock().SetStartPoint({0, v})),
                    FIELD(Separator, 4, "EndPoint", b.AsSeparatorBlock().GetEndPoint().x,
                          b.AsSeparatorBlock().SetEndPoint({v, 0})),
                    NUMBER(Separator, 4, Separator, SeparatorAttribute1),
                    NUMBER(Separator, 4, Separator, SeparatorAttribute2),
                    FIELD(Separator, 4, "SeparatorAttribute3", b.AsSeparatorBlock().GetSeparatorAttribute3() + 1,
                          b.AsSeparatorBlock().SetSeparatorAttribute3(v - 1)),

                    FIELD(RasterPicture, 4, "PictureAttribute1", 2 - b.AsRasterPictureBlock().GetPictureAttribute1(),
                          b.AsRasterPictureBlock().SetPictureAttribute1(2 - v)),
                    NUMBER(RasterPicture, 4, RasterPicture, PictureAttribute2),
                    NUMBER(RasterPicture, 4, RasterPicture, PictureAttribute3),
                };
#undef FIELD
#undef NUMBER
    return fields;
}

}  // namespace Tests
