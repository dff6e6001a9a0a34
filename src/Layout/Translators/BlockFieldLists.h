/*
 * Lists which getter and setter of a block here belong to which member of the document-processing
 * component's block, with a converter where the values differ. Each list is a compile-time tuple
 * of TExchangedField entries, so code that translates blocks can go through it in either
 * direction. A converter offers ToPeer and ToOwn for the two directions. The lists for single
 * kinds leave out what CommonBlockFields already has.
 */
#pragma once

#include "Layout/Translators/ExchangedFields.h"
#include "Options/Translators/RecognitionValues.h"

#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/IPlainBlocks.h>
#include <Kavari/Layout/ITextBlock.h>

namespace Kavari {

/// Blocks that analysis has made are in the foreground.
struct CLayerNumber {
    template <class Peer>
    static Peer ToPeer(TBlockLayer layer) {
        // The fallback argument of the template is a number, hence the cast of the enumerator.
        return TNumbered<2, 0, static_cast<int32_t>(TBlockLayer::Foreground)>::ToPeer<Peer>(layer);
    }
    template <class Own>
    static Own ToOwn(int32_t layer) {
        // The number -1 is caught before TNumbered sees it and becomes Foreground; other numbers
        // are left to TNumbered.
        return layer == -1 ? TBlockLayer::Foreground : TNumbered<2>::ToOwn<Own>(layer);
    }
};

struct COptionalFlag {
    template <class Peer>
    static Peer ToPeer(VObj::COptional<bool> flag) {
        // An unset flag becomes an empty value and not false, so the three states stay distinct.
        return flag ? Peer(*flag) : Peer();
    }
    template <class Own>
    static Own ToOwn(VObj::COptional<uint8_t> number) {
        // Any number but 0 counts as true: 2 is read as true and would go back as 1, while an
        // empty value stays empty.
        return number ? Own(*number != 0) : Own();
    }
};

/// Of all blocks.
constexpr auto CommonBlockFields = [] {
    using Peer = DocumentProcessing::IBlock;
    // The lambda is called on the spot, which keeps the short type names local to each list. An
    // entry without a fourth argument uses the conversion that TExchangedField has by itself.
    return std::tuple(TExchangedField{&IBlock::GetLayer, &IBlock::SetLayer, &Peer::layer, CLayerNumber()},
                      TExchangedField{&IBlock::GetColor, &IBlock::SetColor, &Peer::color},
                      TExchangedField{&IBlock::GetBoolAttribute, &IBlock::SetBoolAttribute, &Peer::attribute});
}();

/// How the contents lie is how they are turned back there, so clockwise is the number of counterclockwise.
constexpr auto GraphicFields = [] {
    using Own = IGraphicParams;
    using Peer = DocumentProcessing::CGraphicParams;
    // The names differ between the sides: rotation goes with turn, and mirroring with flag.
    return std::tuple(TExchangedField{&Own::GetInversion, &Own::SetInversion, &Peer::inversion, TNumbered<2, -1>()},
                      TExchangedField{&Own::GetRotation, &Own::SetRotation, &Peer::turn, TNumbered<4, -1>()},
                      TExchangedField{&Own::IsMirrored, &Own::SetMirrored, &Peer::flag});
}();

constexpr auto TextBlockFields = [] {
    using Own = ITextBlock;
    using Peer = DocumentProcessing::ITextBlock;
    // Entries are tied by member pointers alone. Exchanging two peer members of the same type
    // would still compile, so check the pairs with care when editing. Only the optional flag needs
    // COptionalFlag; the plain one has no unset state to carry.
    return std::tuple(
        TExchangedField{&Own::GetFieldMarkingType, &Own::SetFieldMarkingType, &Peer::fieldMarking, TNumbered<7>()},
        TExchangedField{&Own::GetOrientationTriState, &Own::SetOrientationTriState, &Peer::direction,
                        TNumbered<2, -1>()},
        TExchangedField{&Own::GetTextBlockFlag, &Own::SetTextBlockFlag, &Peer::attributeB},
        TExchangedField{&Own::GetOptionalTextBlockFlag, &Own::SetOptionalTextBlockFlag, &Peer::attributeC,
                        COptionalFlag()},
        TExchangedField{&Own::GetTextBlockMode, &Own::SetTextBlockMode, &Peer::attributeF, TNumbered<2>()});
}();

constexpr auto BarcodeBlockFields = [] {
    using Own = IBarcodeBlock;
    using Peer = DocumentProcessing::IBarcodeBlock;
    // Type and supplement are matched through lists of pairs and not by number, so a new value on
    // either side needs its pair there. The remaining three fields have no converter of their own.
    return std::tuple(
        TExchangedField{&Own::GetBarcodeType, &Own::SetBarcodeType, &Peer::kind, TPaired<BarcodeTypePairs>()},
        TExchangedField{&Own::GetSupplementType, &Own::SetSupplementType, &Peer::supplement,
                        TPaired<BarcodeSupplementPairs>()},
        TExchangedField{&Own::GetBarcodeAttributeA, &Own::SetBarcodeAttributeA, &Peer::valueA},
        TExchangedField{&Own::GetBarcodeAttributeB, &Own::SetBarcodeAttributeB, &Peer::valueB},
        TExchangedField{&Own::GetBarcodeFlag, &Own::SetBarcodeFlag, &Peer::valueC});
}();

constexpr auto CheckmarkBlockFields = [] {
    using Own = ICheckmarkBlock;
    using Peer = DocumentProcessing::ICheckmarkBlock;
    // Only state and type have converters here; the flags and the value are exchanged without one.
    return std::tuple(
        TExchangedField{&Own::GetCheckmarkState, &Own::SetCheckmarkState, &Peer::state, TNumbered<3, 0, 3>()},
        TExchangedField{&Own::GetCheckmarkFlagA, &Own::SetCheckmarkFlagA, &Peer::flagA},
        TExchangedField{&Own::GetCheckmarkType, &Own::SetCheckmarkType, &Peer::type, TNumbered<3, 0, 2>()},
        TExchangedField{&Own::GetCheckmarkFlagB, &Own::SetCheckmarkFlagB, &Peer::flagB},
        TExchangedField{&Own::GetCheckmarkValue, &Own::SetCheckmarkValue, &Peer::value});
}();

/// The only type with training data.
constexpr int32_t AutoCheckmarkType = 0;

constexpr auto RasterPictureFields = [] {
    using Own = IRasterPictureBlock;
    using Peer = DocumentProcessing::IRasterPictureBlock;
    // Attributes 1 to 3 here are A to C there, in the same order, each with converter arguments of
    // its own.
    return std::tuple(
        TExchangedField{&Own::GetPictureAttribute1, &Own::SetPictureAttribute1, &Peer::attributeA,
                        TNumbered<2, 0, 2>()},
        TExchangedField{&Own::GetPictureAttribute2, &Own::SetPictureAttribute2, &Peer::attributeB, TNumbered<2, -1>()},
        TExchangedField{&Own::GetPictureAttribute3, &Own::SetPictureAttribute3, &Peer::attributeC, TNumbered<8, -1>()});
}();

constexpr auto SeparatorFields = [] {
    using Own = ISeparatorBlock;
    using Peer = DocumentProcessing::ISeparatorBlock;
    // The three numbered attributes are kind, thickness and value at the peer. Only the first is
    // converted by number; the end points are exchanged without a converter.
    return std::tuple(
        TExchangedField{&Own::GetStartPoint, &Own::SetStartPoint, &Peer::start},
        TExchangedField{&Own::GetEndPoint, &Own::SetEndPoint, &Peer::end},
        TExchangedField{&Own::GetSeparatorAttribute1, &Own::SetSeparatorAttribute1, &Peer::kind, TNumbered<2, -1>()},
        TExchangedField{&Own::GetSeparatorAttribute2, &Own::SetSeparatorAttribute2, &Peer::thickness},
        TExchangedField{&Own::GetSeparatorAttribute3, &Own::SetSeparatorAttribute3, &Peer::value});
}();

}  // namespace Kavari
