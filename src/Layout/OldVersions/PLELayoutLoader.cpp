/// The layout of a page:
///
///     version                   small value, 6000 or 6001
///     layout                    as "DocumentProcessing.Layout" stores it
///     five objects              of the caller's
///     4 bytes
///     areas to be analysed      version 6001: count as int32; for each a number as int32 and an object
///
/// An area to be analysed:
///
///     version                   1
///     true                      bool
///     region                    object
///     identifier
///     properties                since version 1

#include "Layout/OldVersions/PLELayoutLoader.h"

#include "Layout/BlockFactory.h"
#include "Layout/Blocks/CheckmarkBlocks.h"
#include "Layout/Layout.h"
#include "Layout/OldVersions/OldObjects.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Library/KavariLibrary.h"
#include "Options/Translators/RecognitionValues.h"

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/ITextBlockOptions.h>
#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ITextBlock.h>
#include <Wendeq/CodePages.h>
#include <Wendeq/Languages.h>

namespace Kavari::OldVersions::PLE {

namespace DP = DocumentProcessing;

namespace {

// Load accepts this number and the next one; 6001 differs only by the areas that ReadAreas takes
// from the end.
constexpr int32_t FirstVersion = 6000;
// The archive names the class by the first string, and ReadAreas passes the pair on so that the
// object is read as a CAutoAnalysisBlock.
constexpr CClassRenaming AreaClass[] = {{u"DAVovuvo.LVBlockEmulator", u"Kavari.OldVersions.PLE.LVBlockEmulator"}};

// Blocks were read with parameters of their own, which become what they set for themselves. What there is no parameter
// for is as in new options, whatever the document says.

template <class Options>
void Complete(Options& options, VObj::CUnicodeStringView className) {
    // The interface is deduced from what GetNotNullable returns, so className has to name a class
    // that implements it. Callers set what the parameters give before they come here; the
    // prototype is a newly created object and stands for everything else.
    options.SetFromPrototype(*VObj::CreateObject<std::remove_pointer_t<decltype(options.GetNotNullable())>>(className));
}

TUserPatternMode GetPatternMode(const VObj::CEnumSet<Recognizer::TRecognizerFlag>& flags) {
    using enum Recognizer::TRecognizerFlag;
    // Training counts only together with DoNotUseBuiltInPatterns. A document with TrainUserPattern
    // alone gets DontUseUserPattern, as the first condition decides.
    return !flags.Has(DoNotUseBuiltInPatterns) ? TUserPatternMode::DontUseUserPattern
           : flags.Has(TrainUserPattern)       ? TUserPatternMode::ReadWithTraining
                                               : TUserPatternMode::ReadWithUserPattern;
}

void TakeParams(INullableOcrOptions& options, const Recognizer::CRecognizerParams& params) {
    auto attributes = options.GetAttributes();
    for (const auto& [attribute, flag] : OcrAttributePairs.pairs) {
        // A cleared flag is specified as well, as false, so that it is not mistaken for an
        // attribute the document says nothing about.
        attributes.Specify(attribute, params.flags.Has(flag));
    }
    options.SetAttributes(attributes);
    options.SetPatternName(params.userPatternPath);
    options.SetPatternMode(GetPatternMode(params.flags));
    options.SetSuspiciousHighlightLevel(params.suspiciousHighlightLevel);
    options.SetCaseRecognitionMode(params.caseRecognitionMode);
    // An identifier that isn't valid is passed over, and the style is then that of new options.
    if (Wendeq::Languages::IsValidId(params.writingStyle)) {
        options.SetWritingStyle(params.writingStyle);
    }
    options.SetCellsCount(params.cellsCount);
    options.SetFieldMarkingType(FieldMarkingPairs.ToOwn(params.fieldMarking));
    options.SetTextTypes(TextTypePairs.ToOwns(params.textTypes));
    // An empty list sets no language, which leaves the choice to Complete. Otherwise the list goes
    // through a text language first, because the creator makes the recognition language from that.
    if (!params.languages.empty()) {
        const auto language = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
        language->SetLanguages(params.languages);
        const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
        options.SetLanguage(creator->CreateFromTextLanguage(language).Get());
    }
    options.SetSpeedQualityMode(OcrSpeedPairs.ToOwn(params.speed));
    options.SetLanguageDetectionMode(params.flags.Has(Recognizer::TRecognizerFlag::DetectLanguage)
                                         ? TOcrLanguageDetectionMode::Detect
                                         : TOcrLanguageDetectionMode::DoNotDetect);
    Complete(options, u"Kavari.OcrOptions");
}

void TakeParams(INullableObjectsExtractionOptions& options, const Lorvane::CObjectsExtractionParams& params) {
    using enum TObjectsExtractionOptions;
    options.SetTextGraphicsType(ToTextGraphicsType(params.textGraphicsType));
    options.SetXInfoMode(params.xInfoMode);
    // As with the recognition flags, both true and false are specified, on top of the attributes
    // that are already there.
    options.SetAttributes(options.GetAttributes()
                              .Specify(FastMode, params.fastMode)
                              .Specify(ProhibitColorOrGrayImage, params.prohibitColorOrGrayImage)
                              .Specify(AggressiveTextExtraction, params.aggressiveTextExtraction)
                              .Specify(ProhibitDottedSeparators, params.prohibitDottedSeparators)
                              .Specify(ProhibitInvertedZonesExtraction, params.prohibitInvertedZones)
                              .Specify(Allow4DigitsHieroglyphs, params.allow4DigitsHieroglyphs));
    Complete(options, u"Kavari.ObjectsExtractionOptions");
}

void TakeParams(INullableBarcodeBlockOptions& options, const Barcodes::CBarcodeParameters& params) {
    using enum TBarcodeBlockOptions;
    options.SetAttributes(options.GetAttributes()
                              .Specify(TreatLastSymbolAsChecksum, params.treatLastSymbolAsChecksum)
                              .Specify(EncodeBinaryDataAsText, params.encodeBinaryDataAsText));
    options.SetAllowedOrientation(BarcodeOrientationPairs.ToOwns(params.directions));
    // Like the writing style, a code page that isn't valid stays unset until Complete.
    if (Wendeq::CodePages::IsValidId(params.textCodePage)) {
        options.SetTextCodePage(params.textCodePage);
    }
    // Barcode types and supplements are mixed in the one stored set, so it is searched twice, with
    // a table for each.
    options.SetAllowedTypes(BarcodeTypePairs.FindOwns(params.kinds));
    options.SetAllowedSupplementTypes(BarcodeSupplementPairs.FindOwns(params.kinds));
    Complete(options, u"Kavari.BarcodeBlockOptions");
}

// Load passes only texts and barcodes, so what isn't a barcode is taken for a text. The peer has
// to be of the same kind as the block: the casts are to references and throw if it isn't.
void TakeParams(IBlock& block, const DP::IBlock& peer) {
    if (block.GetType() == TBlockType::Barcode) {
        return TakeParams(block.AsBarcodeBlock().GetBarcodeBlockOptions(),
                          dynamic_cast<const DP::IBarcodeBlock&>(peer).params);
    }
    const auto& peerText = dynamic_cast<const DP::ITextBlock&>(peer);
    ITextBlock& text = block.AsTextBlock();
    TakeParams(text.GetOcrOptions(), peerText.recognizerParams);
    INullableTextBlockOptions& options = text.GetTextBlockOptions();
    // The paragraph types belong to the stored block itself, the skew correction to its text
    // parameters; here both end up in the same options.
    options.SetAllowedParagraphTypes(peerText.paragraphTypes);
    options.SetSkewCorrectionMode(peerText.textParams.skewCorrection);
    Complete(options, u"Kavari.TextBlockOptions");
    TakeParams(text.GetObjectsExtractionOptions(), peerText.extractionParams);
}

void ReadAreas(VObj::CArchive& archive, CLayout& layout) {
    // An area takes at least 5 bytes, 4 for its number and 1 for the object, and CheckCount gets
    // this size to judge the count by.
    for (std::size_t left = archive.CheckCount(archive.Load<int32_t>(), sizeof(int32_t) + 1); left > 0; --left) {
        archive.Load<int32_t>();
        const auto area = ReadObjectAs<CAutoAnalysisBlock>(archive, AreaClass);
        // A null object is damage, while an object with a null region is merely left out.
        archive.Check(static_cast<bool>(area));
        if (!area->region) {
            continue;  // There is nothing to be analysed.
        }
        // An identifier is kept only if it isn't null and no block of the layout has it. Areas are
        // attached one at a time, so the second of two with the same identifier gets a new one.
        const bool isIdFree = !area->id.IsNull() && layout.GetBlockById(area->id) == nullptr;
        const auto block =
            CreateBlockImpl(TBlockType::AutoAnalysis, isIdFree ? area->id : CGuidBasedIdentifier::Create());
        block->ChangeRegion(area->region);
        CContainerBlock& root = layout.GetRootContainer();
        // The index is the present number of children, so areas come behind the translated blocks
        // and keep their stored order.
        root.Attach(block, root.GetCount());
    }
}

}  // namespace

// Null means that the archive doesn't start with a known version; its position is then as before,
// and the caller can try something else. The five objects must not be null and are filled in
// place.
VObj::CPtr<ILayout> CLayoutLoader::Load(VObj::CArchive& archive, const std::array<VObj::IObject*, 5>& objects) {
    VObj::Verify(archive.IsLoading() && std::ranges::find(objects, nullptr) == objects.end());
    const int64_t start = archive.Position();
    const int32_t version = archive.ReadSmallValue();
    if (version != FirstVersion && version != FirstVersion + 1) {
        archive.Seek(start);
        return nullptr;
    }
    // This comes before the first object is created by its class name, here and in TakeParams.
    EnsureKavariLibrary();
    const auto stored = VObj::CreateObject<DP::ILayout>(u"DocumentProcessing.Layout");
    archive.Serialize(*stored);
    const auto layout = VObj::Make<CLayout>();
    // The translator knows which stored block each new one was made from. Both it and the stored
    // layout are needed until the loop below has taken the parameters.
    CDPToEngineLayoutTranslator translator({});
    translator.Run(*stored, *layout);
    for (IBlock* const block : layout->GetRootContainer().FindBlocks(GetTextAndBarcodeSearchMask())) {
        const DP::IBlock* const peer = translator.FindSiblingBlock(*block);
        VObj::Verify(peer != nullptr);
        TakeParams(*block, *peer);
    }
    // The archive has no names or counts for these, so the order of the array has to be the order
    // in which they were stored.
    for (VObj::IObject* const object : objects) {
        archive.Serialize(*object);
    }
    SkipBytes(archive, 4);
    // Areas are read after the translation because their identifiers are compared with those of
    // the blocks already in the layout.
    if (version > FirstVersion) {
        ReadAreas(archive, *layout);
    }
    return layout;
}

// The data has no version of its own in front, so the archive must stand right at it. It is read
// completely before the block is touched; a read that throws leaves the block as it was.
void CLayoutLoader::LoadCheckmarkTrainingData(VObj::CArchive& archive, ICheckmarkBlock& block) {
    VObj::Verify(archive.IsLoading());
    const auto data = VObj::CreateObject<Ocr::IAutoCheckmarkSerializableData>(u"AutoCheckmarkProperties");
    archive.Serialize(*data);
    dynamic_cast<CCheckmarkBlock&>(block).GetTrainingData().AssignProperties(*data);
}

// There is only reading: an archive opened for storing is refused. Versions 0 and 1 differ by the
// property set at the end.
void CAutoAnalysisBlock::Serialize(VObj::CArchive& archive) {
    VObj::Verify(archive.IsLoading());
    const int32_t version = archive.SerializeVersion(1);
    // The value carries nothing to keep, but false is treated as damage.
    archive.Check(archive.Load<bool>());
    archive.Serialize(region, id);
    if (version >= 1) {
        const auto properties = VObj::Make<CPropertySetImpl>();
        archive.Serialize(*properties);
        // The properties have to be read to get past them. They don't become part of the area;
        // WarnOfProperties is all that is done with them.
        WarnOfProperties(*properties, archive);
    }
}

}  // namespace Kavari::OldVersions::PLE
