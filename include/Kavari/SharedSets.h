#pragma once

#include <Kavari/OptionEnums.h>

/// Sets of values that several components share. A set of all values is `VObj::CEnumSet<T>::All()`.
namespace Kavari {

// The switches that a block may set for itself, over those of its document

constexpr VObj::CEnumSet<TOcrOptions> GetNullableOcrOptionsAttributes() {
    using Set = VObj::CEnumSet<TOcrOptions>;
    return VObj::NamedValues<TOcrOptions>() -
           Set{TOcrOptions::PreciseNormalizedWeights, TOcrOptions::UseBadEncodingDetector};
}
constexpr VObj::CEnumSet<TObjectsExtractionOptions> GetNullableObjectsExtractionOptionsAttributes() {
    using Set = VObj::CEnumSet<TObjectsExtractionOptions>;
    return Set::All() - Set{TObjectsExtractionOptions::DetectTextOnPictures};
}
constexpr VObj::CEnumSet<TTextBlockOptions> GetNullableTextBlockOptionsAttributes() {
    return VObj::NamedValues<TTextBlockOptions>();
}
constexpr VObj::CEnumSet<TBarcodeBlockOptions> GetNullableBarcodeBlockOptionsAttributes() {
    using Set = VObj::CEnumSet<TBarcodeBlockOptions>;
    return VObj::NamedValues<TBarcodeBlockOptions>() - Set{TBarcodeBlockOptions::UseFinderLaunchCriteria};
}

// Known kinds: all but the value for an unknown one

constexpr VObj::CEnumSet<TBarcodeType> GetKnownBarcodeTypes() {
    return VObj::CEnumSet<TBarcodeType>::All().Remove(TBarcodeType::NotFound);
}
constexpr VObj::CEnumSet<TBarcodeOrientation> GetKnownBarcodeOrientations() {
    return VObj::CEnumSet<TBarcodeOrientation>::All().Remove(TBarcodeOrientation::Unknown);
}
constexpr VObj::CEnumSet<TImageContentType> GetKnownImageContentTypes() {
    return VObj::CEnumSet<TImageContentType>::All().Remove(TImageContentType::Unknown);
}
constexpr VObj::CEnumSet<TExtractedObjectType> GetCheckmarkExtractedObjectTypes() {
    return {TExtractedObjectType::RoundCheckmarks, TExtractedObjectType::SquareCheckmarks};
}

// Block types

/// The blocks that make a page worth keeping, unless the host says otherwise.
constexpr VObj::CEnumSet<TBlockType> GetDefaultSignificantBlockTypes() {
    using Set = VObj::CEnumSet<TBlockType>;
    return Set::All() - Set{TBlockType::Container, TBlockType::CheckmarkGroup, TBlockType::SeparatorGroup};
}
/// What a layout of the older desktop products begins with.
constexpr VObj::CEnumSet<TBlockType> GetOldLayoutBlockTypes() {
    return VObj::CEnumSet<TBlockType>::All().Remove(TBlockType::Barcode);
}

/// What a search in a layout collects and where it looks. The kinds have numbers of their own,
/// other than those of TBlockType.
VOBJ_ENUM(TBlockSearchFlags, 19, VectorPicture, RasterPicture, Text, Table, Barcode, Container, AutoAnalysis, Checkmark,
          CheckmarkGroup, Separator, SeparatorGroup, HandwrittenZone, Custom, IntoContainers, IntoCheckmarkGroups,
          IntoSeparatorGroups, IntoTableCells, IntoTextBlocks, ChildrenFirst);
using CBlockSearchMask = VObj::CEnumSet<TBlockSearchFlags>;

/// Looks everywhere and collects nothing.
constexpr CBlockSearchMask GetBlockSearchFlags() {
    return {TBlockSearchFlags::IntoContainers, TBlockSearchFlags::IntoCheckmarkGroups,
            TBlockSearchFlags::IntoSeparatorGroups, TBlockSearchFlags::IntoTableCells,
            TBlockSearchFlags::IntoTextBlocks};
}
constexpr CBlockSearchMask GetAllBlockTypesAndSearchFlags() {
    return CBlockSearchMask::All().Remove(TBlockSearchFlags::ChildrenFirst);
}
/// Collects every block but containers, without looking into any.
constexpr CBlockSearchMask GetBlockKindMaskWithoutContainer() {
    return (GetAllBlockTypesAndSearchFlags() - GetBlockSearchFlags()).Remove(TBlockSearchFlags::Container);
}
constexpr CBlockSearchMask GetTextAndBarcodeSearchMask() {
    return GetBlockSearchFlags().Add(TBlockSearchFlags::Text).Add(TBlockSearchFlags::Barcode);
}
constexpr CBlockSearchMask GetRasterPictureSearchMask() {
    return GetBlockSearchFlags().Add(TBlockSearchFlags::RasterPicture);
}

/// The same for a layout of the document-processing component.
VOBJ_ENUM(TDPLayoutFlags, 14, RasterPicture, VectorPicture, Text, Table, Barcode, Separator, Checkmark, CheckmarkGroup,
          SeparatorGroup, Container, IntoContainers, IntoCheckmarkGroups, IntoSeparatorGroups, IntoTableCells);

constexpr VObj::CEnumSet<TDPLayoutFlags> GetDPDescendMask() {
    return {TDPLayoutFlags::IntoContainers, TDPLayoutFlags::IntoCheckmarkGroups, TDPLayoutFlags::IntoSeparatorGroups,
            TDPLayoutFlags::IntoTableCells};
}
/// The blocks that a processing session gives back.
constexpr VObj::CEnumSet<TDPLayoutFlags> GetDPSessionMask() {
    return {TDPLayoutFlags::RasterPicture,  TDPLayoutFlags::VectorPicture, TDPLayoutFlags::Text,
            TDPLayoutFlags::Table,          TDPLayoutFlags::Barcode,       TDPLayoutFlags::Checkmark,
            TDPLayoutFlags::CheckmarkGroup, TDPLayoutFlags::IntoContainers};
}

// Checkmarks and whole documents

VOBJ_ENUM(TCheckmarkState, 4, NotChecked, Checked, Corrected, NotRecognized);
/// The states that recognition gives a probability.
constexpr VObj::CEnumSet<TCheckmarkState> GetAllCheckmarkStates() {
    return VObj::CEnumSet<TCheckmarkState>::All().Remove(TCheckmarkState::NotRecognized);
}

/// The parts of what a document keeps beside its pages.
VOBJ_ENUM(TEntireDocumentDataPart, 2, SynthesisData, TextDocumentData);

}  // namespace Kavari
