/// A text block:
///
///     version                 12
///     version 0, common part
///     flags                   uint32
///     language                text, names of languages
///     text type               see `ReadTextTypeCode`
///     rotation                byte
///     a text                  since version 1
///     field marking           byte, since version 3
///     orientation             byte, since version 5
///     "Text"                  an object, up to version 6
///     false                   bool, versions 2 and 3
///     numbers                 version 3: bool, whether a list of int32 follows
///     an object               versions 4 and 5
///     inversion               byte, since version 9; before that in the flags
///     paragraph types         uint32, since version 11
///     "RecognizerText"        version 12: bool, whether the object follows

#include "Layout/Blocks/TextBlock.h"
#include "Layout/OldVersions/OldObjects.h"
#include "Layout/OldVersions/PLBlockReader.h"

#include <Kavari/IOcrLanguage.h>
#include <Kavari/Layout/IBarcodeBlock.h>

#include <VObj/Modules/ClassRegistry.h>

#include <bit>

namespace Kavari::OldVersions::PL {

namespace {

// Rotations are stored as unsigned bytes, so the unknown one is 255 and not -1.
constexpr std::pair<int32_t, TRotationType> Rotations[] = {
    {255, TRotationType::Unknown},  {0, TRotationType::NoRotation},       {1, TRotationType::Clockwise},
    {2, TRotationType::UpsideDown}, {3, TRotationType::CounterClockwise},
};
// Serves both orientation and inversion. ReadText makes the same numbers from the flags of
// versions that have no byte for inversion.
constexpr std::pair<int32_t, TBlockTriState> TriStates[] = {
    {0, TBlockTriState::No},
    {1, TBlockTriState::Yes},
    {2, TBlockTriState::Unknown},
};
// Since version 8. The numbers differ from those of the table below: 1 is underlined text here and
// a series of boxes there.
constexpr std::pair<int32_t, TFieldMarkingType> FieldMarkings[] = {
    {0, TFieldMarkingType::SimpleText},  {1, TFieldMarkingType::UnderlinedText}, {2, TFieldMarkingType::TextInFrame},
    {3, TFieldMarkingType::GrayBoxes},   {4, TFieldMarkingType::CharBoxSeries},  {5, TFieldMarkingType::SimpleComb},
    {6, TFieldMarkingType::CombInFrame},
};
/// Up to version 7.
constexpr std::pair<int32_t, TFieldMarkingType> FirstFieldMarkings[] = {
    {0, TFieldMarkingType::SimpleText},    {1, TFieldMarkingType::CharBoxSeries},
    {2, TFieldMarkingType::CharBoxSeries}, {3, TFieldMarkingType::CharBoxSeries},
    {4, TFieldMarkingType::CharBoxSeries}, {5, TFieldMarkingType::UnderlinedText},
    {6, TFieldMarkingType::SimpleText},    {7, TFieldMarkingType::SimpleText},
    {8, TFieldMarkingType::CombInFrame},   {9, TFieldMarkingType::SimpleComb},
};

// This has no entry in TextTypes, so it has to be dealt with before the translation.
constexpr uint8_t AnyTextType = 0;
// Also kept out of TextTypes, because it sets a recognizer besides the type.
constexpr uint8_t Handwriting = 4;
constexpr std::pair<int32_t, TTextType> TextTypes[] = {
    {1, TTextType::Normal},  {2, TTextType::Typewriter}, {3, TTextType::Matrix},    {5, TTextType::Index},
    {6, TTextType::Ocr_A},   {7, TTextType::Ocr_B},      {8, TTextType::Micr_E13B}, {9, TTextType::Micr_CMC7},
    {10, TTextType::Gothic}, {11, TTextType::Fax},       {12, TTextType::Receipt},
};
/// The members of stored sets of text types.
constexpr std::pair<int32_t, uint8_t> TextTypeCodes[] = {
    {0, 1}, {1, 2}, {2, 3}, {3, 5}, {4, Handwriting}, {5, 6}, {6, 7}, {7, 8}, {8, 9}, {10, 10}, {11, 11},
};

// Stands in place of a single type and isn't in BarcodeTypes, so it is compared before anything is
// translated.
constexpr uint8_t AllBarcodeTypes = 100;
// This is a fixed list and not every type in the table below: Codabar, Aztec and DataMatrix, for
// example, are allowed only when they are stored by themselves.
constexpr VObj::CEnumSet<TBarcodeType> TypesOfAllBarcodes{
    TBarcodeType::Code39, TBarcodeType::EAN13, TBarcodeType::Code128, TBarcodeType::EAN8,
    TBarcodeType::PDF417, TBarcodeType::UPCE,  TBarcodeType::Code93,  TBarcodeType::Postnet,
    TBarcodeType::UCC128, TBarcodeType::UPCA,  TBarcodeType::QRCode};
// Several numbers share a type, such as 1, 2 and 18 for Code39, so the stored number can't be
// recovered from the result.
constexpr std::pair<int32_t, TBarcodeType> BarcodeTypes[] = {
    {0, TBarcodeType::NotFound},      {1, TBarcodeType::Code39},        {2, TBarcodeType::Code39},
    {3, TBarcodeType::Interleaved25}, {4, TBarcodeType::Interleaved25}, {5, TBarcodeType::EAN13},
    {6, TBarcodeType::EAN8},          {7, TBarcodeType::Code128},       {8, TBarcodeType::PDF417},
    {9, TBarcodeType::Codabar},       {10, TBarcodeType::UPCA},         {11, TBarcodeType::UPCE},
    {12, TBarcodeType::Industrial25}, {13, TBarcodeType::IATA25},       {14, TBarcodeType::Matrix25},
    {15, TBarcodeType::Code93},       {16, TBarcodeType::UCC128},       {17, TBarcodeType::Postnet},
    {18, TBarcodeType::Code39},       {19, TBarcodeType::Patch},        {20, TBarcodeType::Aztec},
    {21, TBarcodeType::DataMatrix},   {22, TBarcodeType::QRCode},
};

/// Captions and running titles may always be there.
VObj::CEnumSet<TAllowedParagraphType> GetParagraphTypes(uint32_t stored) {
    using Set = VObj::CEnumSet<TAllowedParagraphType>;
    constexpr uint32_t chosen = 0x1F;
    // All bits set mean every type, including those beyond the five bits. Otherwise only the low
    // five count: 0x25 is cut to 0x05, and the two types that are always allowed are added.
    return stored == ~0u ? Set::All()
                         : Set::FromWords({stored & chosen}) |
                               Set{TAllowedParagraphType::Caption, TAllowedParagraphType::RunningTitle};
}

}  // namespace

// Fields have no names or lengths, so each one has to be read in its place even when its value is
// dropped; a step left out would shift all that follow.
void CBlockReader::ReadText(CTextBlock& block) {
    constexpr uint32_t isLightOnDark = 1;
    constexpr uint32_t isInversionUnknown = 8;
    constexpr uint32_t legacyFlag = 16;
    const int32_t version = archive.SerializeVersion(12);
    // The version and the common part are read separately here, not by ReadCommonRecord, because
    // that also reads the number behind them, which for a text is the flags needed below.
    archive.SerializeVersion(0);
    ReadCommon(block);
    const auto flags = archive.Load<uint32_t>();
    ReadLanguage(block);
    ReadTextType(block, version);
    ReadRotation(block);
    if (version >= 1) {
        archive.Load<VObj::CUnicodeString>();
    }
    if (version >= 3) {
        const auto marking = archive.Load<uint8_t>();
        // The same byte means different things before and after version 8, so the table is chosen
        // by version.
        block.SetFieldMarkingType(version <= 7 ? Translate(archive, FirstFieldMarkings, marking)
                                               : Translate(archive, FieldMarkings, marking));
    }
    if (version >= 5) {
        ReadOrientation(block);
    }
    if (version <= 6) {
        ReadObjectOf(archive, u"Text");
    }
    if (version == 2 || version == 3) {
        archive.Check(!archive.Load<bool>());
    }
    // Version 3 has two bools in a row: the one above must be false, and this one tells whether
    // the list follows. The test of the version comes first so that other versions don't lose a
    // byte.
    if (version == 3 && archive.Load<bool>()) {
        archive.Load<VObj::CArray<int32_t>>();
    }
    if (version == 4 || version == 5) {
        SkipObject(archive);
    }
    // The bit for unknown wins over the one for light on dark: flags of 9 give 2, unknown; 1 gives
    // 1, yes; 16 gives 0, no.
    const uint8_t inversion = version >= 9                   ? archive.Load<uint8_t>()
                              : (flags & isInversionUnknown) ? 2
                                                             : static_cast<uint8_t>(flags & isLightOnDark);
    block.GetGraphicParams().SetInversion(Translate(archive, TriStates, inversion));
    if (version >= 11) {
        block.AsTextBlock().GetTextBlockOptions().SetAllowedParagraphTypes(GetParagraphTypes(archive.Load<uint32_t>()));
    }
    if (version >= 12 && archive.Load<bool>()) {
        ReadObjectOf(archive, u"RecognizerText");
    }
    // The flags were loaded near the start, but this bit is used in all versions, while those for
    // inversion count only before version 9.
    block.SetLegacyFlag((flags & legacyFlag) != 0);
}

void CBlockReader::ReadRotation(ITextBlock& block) {
    // A byte that isn't in the table is damage, not an unknown rotation; only 255 is that.
    block.GetGraphicParams().SetRotation(Translate(archive, Rotations, archive.Load<uint8_t>()));
}

void CBlockReader::ReadOrientation(ITextBlock& block) {
    block.SetOrientationTriState(Translate(archive, TriStates, archive.Load<uint8_t>()));
}

// If the text is empty or no names come out of it, the block keeps the language setting it had.
void CBlockReader::ReadLanguage(ITextBlock& block) {
    const auto text = archive.Load<VObj::CUnicodeString>();
    if (text.empty()) {
        return;
    }
    // One database serves all blocks of this reader, and a layout without language names never
    // creates it.
    if (!languages) {
        languages = VObj::CreateObject<ILanguageDatabase>(u"LanguageDatabase");
    }
    if (const auto names = languages->SplitLanguageNames(text); !names.empty()) {
        const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
        block.GetOcrOptions().SetLanguage(creator->CreateFromNames(names).Get());
    }
}

/// A number, or 0xFFFE and a bool that is true for any type. When it is false, a set of 32 bits follows, of which the
/// first 16 count. More than one member, or none, stand for any type as well.
uint8_t CBlockReader::ReadTextTypeCode() {
    constexpr int32_t setFollows = 0xFFFE;
    if (const int32_t code = archive.ReadSmallValue(); code != setFollows) {
        return static_cast<uint8_t>(code);
    }
    if (archive.Load<bool>()) {
        return AnyTextType;
    }
    // The cast drops the upper half of the set, so bits there neither count as members nor make it
    // invalid.
    const auto types = static_cast<uint16_t>(archive.Load<uint32_t>());
    constexpr int memberCount = 12;
    // Zero is tested separately because countr_zero gives 16 for it, which would look like damage
    // although an empty set is valid.
    archive.Check(types == 0 || std::countr_zero(types) < memberCount);
    // 0x0008 has the single bit 3, which gives code 5; 0x0006 has two members and gives any type.
    return std::has_single_bit(types) ? Translate(archive, TextTypeCodes, std::countr_zero(types)) : AnyTextType;
}

void CBlockReader::ReadTextType(ITextBlock& block, int32_t recordVersion) {
    uint8_t code = ReadTextTypeCode();
    // Before version 10, code 3 is read as code 1. ReadCellText passes the version of the cell, at
    // most 5 there, so this holds for all texts it reads.
    if (recordVersion < 10 && code == 3) {
        code = 1;
    }
    INullableOcrOptions& ocrOptions = block.GetOcrOptions();
    if (code == AnyTextType) {
        // The document names no type here, so the set chosen by the host applies, which may have
        // several members.
        ocrOptions.SetTextTypes(options.textTypes);
    } else if (code == Handwriting) {
        ocrOptions.SetTextType(TTextType::HandWritten);
        ocrOptions.SetHandwritingRecognizer(THandwritingRecognizer::Legacy);
    } else {
        ocrOptions.SetTextType(Translate(archive, TextTypes, code));
    }
}

/// Version 1, the common record, which types are allowed and which was found as bytes, in version 0 a "Text".
void CBlockReader::ReadBarcode(CBlockImpl& block) {
    // Unlike in ReadText, nothing behind the common part is needed, so the whole record is read at
    // once.
    const int32_t version = archive.SerializeVersion(1);
    ReadCommonRecord(block);
    const auto allowed = archive.Load<uint8_t>();
    // 100 gives the fixed list, another number a set of one: 5 allows only EAN13. A number that
    // neither covers is damage.
    block.AsBarcodeBlock().GetBarcodeBlockOptions().SetAllowedTypes(
        allowed == AllBarcodeTypes ? TypesOfAllBarcodes
                                   : VObj::CEnumSet<TBarcodeType>{Translate(archive, BarcodeTypes, allowed)});
    // This must be a single type: 100 isn't accepted here, and 0 says that none was found.
    block.AsBarcodeBlock().SetBarcodeType(Translate(archive, BarcodeTypes, archive.Load<uint8_t>()));
    if (version == 0) {
        ReadObjectOf(archive, u"Text");
    }
}

}  // namespace Kavari::OldVersions::PL
