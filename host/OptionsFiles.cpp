#include "Host.h"

#include <Kavari/IDocumentOptionProfilesManager.h>
#include <Kavari/IDocumentOptionsSupport.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Ocr/ILanguageModels.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cstdio>
#include <numeric>

namespace Host {

using namespace VObj;
using namespace Kavari;

static constinit const TError<2> UnknownLanguage{
    u"HOST_UNKNOWN_LANGUAGE",
    u"There is no language \"%0\". Perhaps you mean %1; \"options FILE languages\" lists all."};

static constinit const TError<2> UnknownOption{
    u"HOST_UNKNOWN_OPTION", u"There is no option \"%0\". Perhaps you mean \"%1\"; \"options FILE\" lists all."};

static constinit const TError<3> BadValue{u"HOST_BAD_VALUE", u"\"%0\" can't be \"%1\"%2."};

static constinit const TError<1> IsFolder{u"HOST_IS_FOLDER",
                                          u"\"%0\" is a folder. The options of a document are in its options.json."};

namespace {

CPtr<IDocumentOptionsSupport> Support() {
    return CreateObject<IDocumentOptionsSupport>(u"Kavari.DocumentOptionsSupport");
}

TOptionsFileFormat FormatOf(const CUnicodeString& path) {
    const CUnicodeString extension = FileSystem::GetExt(path);
    return extension == u".xml"   ? TOptionsFileFormat::Xml
           : extension == u".bin" ? TOptionsFileFormat::Binary
                                  : TOptionsFileFormat::Json;
}

CPtr<IDocumentOptions> LoadOptions(const CUnicodeString& path) {
    auto options = CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    Support()->LoadOptions(*options, path, FormatOf(path));
    return options;
}

/// What the numbers of some settings mean, by the ends of their keys.
constexpr std::pair<CUnicodeStringView, const char*> Meanings[] = {
    {u".RecognizerThreadsCount", "-1: not set"},
    {u".CellsCount", "-1: not known"},
    {u".TextCodePage", "as 1252 for Western European texts; 0: not known"},
    {u".CodePageId", "as 1252 for Western European texts"},
    {u"Margin", "0 to 300, in millimetres"},
    {u"Color", "red + 256 * green + 65536 * blue"},
    {u".Resolution", "dots per inch"},
    {u".ResolutionValue", "dots per inch"},
    {u"PaperSize", "width and height in 1/1440 inch"},
    {u".PaperMargins", "left, top, right and bottom in 1/1440 inch"},
    {u".PreviewSize", "width and height in pixels"},
    {u".Rc4KeyLength", "in bytes"},
    {u"DownsamplingFactor", "1 to 20"},
    {u".MaxBlackPercentage", "0 to 100"},
    {u".MaxAlphabetLetters", "0 to 100"},
    {u".MaxTextObjects", "0 to 100"},
};

/// What options are kept for without any effect here: settings by the ends of their keys, and values by the names of
/// their enumerations.
constexpr CUnicodeStringView IdleSettings[] = {
    u".PaperSizeDetectionMode",
    u".AdditionalThreadsCount",
    u".WritingStyle",
    u".HandwritingRecognizer",
    u".TextGraphicsType",
    u".PagePoolSize",
    u".OrientationOptions.Mode",
    u".BusinessCardSynthesisOptions.Language.Names",
    u".ResolutionOptions.PageSizeInMm",
    u".StraightenLinesMode",
    u".BwQuality",
    u".BwPictureResolutionOptions.ResolutionType",
    u".BwPictureResolutionOptions.ResolutionValue",
    u".ColorDownsamplingFactor",
    u".InvisibleTextMode",
    u".Pdf.PaperSizeOptions.MinPaperSize",
    u".Xps.PaperSizeOptions.MinPaperSize",
    u".Ppt.paperSizeOptions.MinPaperSize",
    u".Rtf.BackgroundColorMode",
    u".Excel.FileFormat",
    u".TextCoordinatesParticularity",
    u".NamePrefixForAdditionalFiles",
};
constexpr std::pair<CUnicodeStringView, CUnicodeStringView> IdleValues[] = {
    {u"TImagePreprocessOptions", u"RasterizeFreeTextAnnotations"},
    {u"TImageBinarizationOptions", u"FastBinarization"},
    {u"TImageCorrectResolutionOptions", u"UseCnnTextDetector,UseClassicObjectExtractor,AssumeCommonDocumentSize"},
    {u"TOrientationDetectionOptions", u"CorrectOrientationDetectTextReadingType"},
    {u"TPageAnalysisOptions",
     u"FindHandwrittenTexts,DetectCellsInversion,ProhibitShadowModel,ProhibitSolidLayerDetection,DetectSeals,"
     u"AnalyzePageWithExtraTables,ExtractUncoveredXText,EnableTableLogicalSegmentation,"
     u"FavorFinancialReportsTableStructure"},
    {u"TMixedDirectionTextMode", u"EuropeanBroadcastVerticalTexts"},
    {u"TObjectsExtractionOptions",
     u"FastMode,AllowFastModeInCjk,ProhibitColorOrGrayImage,AggressiveTextExtraction,ProhibitDottedSeparators,"
     u"ProhibitInvertedZonesExtraction,RemoveGarbage,ExtractPorousText,DetectMatrixPrinter,RemoveTexture,"
     u"ProhibitSwitchToFastModeInTextOnlyMode,Allow4DigitsHieroglyphs"},
    {u"TOcrOptions",
     u"AutodetectFax,SaveCharactersRegions,IndependentBlockTypeDetection,DoNotUseBuiltInPatterns,"
     u"ProhibitSmallCaps,AdvancedUrlRecognition,UseFastLanguageDetectionMode,"
     u"DisableTrashStatusClassifier,UseBadEncodingDetector,PreciseNormalizedWeights,"
     u"DisableBitmapCacheTraining,DisableSpellingCacheTraining,DisableSecondPassOverPage"},
    {u"TTextType", u"Typewriter,Fax,Matrix,Ocr_A,Ocr_B"},
    {u"TTextBlockOptions", u"ForceDetectInversion"},
    {u"TBarcodeBlockOptions", u"UseFinderLaunchCriteria,EnableRoyalMailChecksumPrint"},
    {u"TBarcodeType", u"Industrial25,IATA25,Matrix25,Postnet,Patch,Royal,KIX,Intelligent,AustraliaPost,JapanPost"},
    {u"TLayoutOptions", u"UseSynthesisBlockOrder"},
    {u"TBusinessCardSynthesisOptions", u"SubstituteChineseDigits"},
    {u"TSynthesisOptions",
     u"DetectPreciseTextAndBackgroundColor,SingleDocumentMode,DetectGarbageBlocks,ClassifySeparators,DetectColumns,"
     u"DetectDocumentLinks,SaveMemory,SaveWordRecognitionVariantRects,"
     u"ReextractParagraphsOnDocumentLevel,KeepBlocksOrder"},
    {u"TParagraphExtractionMode", u"RoughExtraction,NlpNormalExtraction"},
    {u"TFontFormattingDetectionMode",
     u"DetectScaling,DetectSpacing,DetectSmallCaps,DetectDropCaps"},
    {u"TExportPictureOptions", u"CommonJbigDictionary"},
    {u"TRtfExportOptions", u"KeepLineNumbersEditableCopy,UseCustomMargins"},
    {u"TExcelExportOptions", u"WriteSharedStringTable"},
    {u"TXmlExportOptions", u"WritePagesByElements"},
    {u"TAltoExportOptions", u"UseRendering"},
    {u"TPdfExportPictureOptions", u"NewImageProcessor"},
    {u"TPdfMrcExportOptions", u"UpscaleAndSmoothingForTextMask"},
    {u"TPdfExportOptions",
     u"EmbedFonts,ProhibitSpecialCasesForEmbedFonts,FormatTextRendering,ProcessImageInExport,"
     u"ProhibitChangePictureFormatChooseScenario,ScalingForPreventingVirtualSpaces,"
     u"UseUpscaleAndSmoothingForTextMaskMRC"},
};

bool IsIdle(CUnicodeStringView describedType, const CUnicodeString& name) {
    return std::ranges::any_of(IdleValues, [&](const auto& entry) {
        return describedType.substr(1).starts_with(entry.first) &&
               std::ranges::count(SplitString(entry.second, u","), name) != 0;
    });
}

/// The key with another text in place of each group in brackets.
CUnicodeString WithGroups(CUnicodeStringView key, CUnicodeStringView group) {
    CUnicodeString changed;
    int depth = 0;
    for (const char16_t character : key) {
        depth += character == u'[' ? 1 : 0;
        if (depth == 0) {
            changed.push_back(character);
        } else if (character == u']' && --depth == 0) {
            changed += group;
        }
    }
    return changed;
}

constexpr CUnicodeStringView Prefix = u"Kavari.Options.";

/// Those of its enumeration; null for a setting of another type.
const CArray<CUnicodeString>* FindNames(const CKeyValue& described, const CDebugOptionOutput& output) {
    const auto found = std::ranges::find_if(
        output.types, [&](const auto& entry) { return described.value.starts_with(u"[" + entry.first + u"]"); });
    return found != output.types.end() ? &found->second : nullptr;
}

/// What else a described setting may be: the names that it takes, or what its numbers mean. To find them out, the
/// options are changed.
CString Explain(const CKeyValue& described, const CDebugOptionOutput& output, IDocumentOptions& options) {
    if (std::ranges::any_of(IdleSettings, [&](CUnicodeStringView end) { return described.key.ends_with(end); })) {
        return "without effect";
    }
    if (const auto* const names = FindNames(described, output)) {
        CArray<CUnicodeString> taken = *names;
        std::erase_if(taken, [&](const CUnicodeString& name) {
            return IsIdle(described.value, name) || !Apply(options, {WithGroups(described.key, u"[*]"), name}, Prefix);
        });
        return taken.empty() ? "without effect" : ToUtf8(JoinStrings(taken, u", "));
    }
    const auto* const meaning =
        std::ranges::find_if(Meanings, [&](const auto& entry) { return described.key.ends_with(entry.first); });
    return meaning != std::end(Meanings) ? meaning->second : described.value == u"bool" ? "true, false" : "";
}

CDebugOptionOutput Ask(IDocumentOptions& options, const CDebugOptionRequest& request) {
    CDebugOptionOutput output;
    output.keyPrefix = {u"Kavari", u"Options"};
    dynamic_cast<IDebugOptionObject&>(options).Process(request, 0, output);
    return output;
}

/// How many letters have to be put in, left out or exchanged to make one text of the other; case doesn't count.
std::size_t GetDistance(CUnicodeStringView a, CUnicodeStringView b) {
    const auto lower = [](char16_t letter) { return letter >= u'A' && letter <= u'Z' ? letter + 32 : letter; };
    CArray<std::size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const char16_t letter : a) {
        std::size_t diagonal = row[0]++;
        for (std::size_t i = 0; i < b.size(); ++i) {
            const std::size_t exchanged = diagonal + (lower(letter) != lower(b[i]) ? 1 : 0);
            diagonal = row[i + 1];
            row[i + 1] = std::min({exchanged, row[i] + 1, diagonal + 1});
        }
    }
    return row.back();
}

/// Those that are written most like the name come first.
void SortByLikeness(CArray<CUnicodeString>& known, CUnicodeStringView name) {
    std::ranges::stable_sort(known, {}, [&](const CUnicodeString& each) { return GetDistance(name, each); });
}

/// Settings pass over items that nobody knows, and don't say why they refuse a value.
void Change(IDocumentOptions& options, const CKeyValue& change) {
    const CDebugOptionOutput described = Ask(options, {.mode = TDebugOptionMode::Describe, .value = {}, .path = {}});
    const CUnicodeString key = WithGroups(change.key, u"");
    const CKeyValue& setting = *std::ranges::min_element(
        described.pairs, {}, [&](const CKeyValue& each) { return GetDistance(key, WithGroups(each.key, u"")); });
    const auto refuse = [&](const CUnicodeString& value, const CString& others) {
        GenerateCheck(BadValue, key, value, others.empty() ? u"" : u". It may be: " + FromUtf8(others));
    };
    const bool isKnown = WithGroups(setting.key, u"") == key;
    const bool hasItems = change.key.ends_with(u']');
    const auto* const names = FindNames(setting, described);
    if (isKnown && hasItems && names != nullptr) {
        const std::size_t begin = change.key.rfind(u'[') + 1;
        for (const CUnicodeString& item : SplitString(change.key.substr(begin, change.key.size() - begin - 1), u",")) {
            if (item != u"*" && std::ranges::count(*names, Trim(item)) == 0) {
                refuse(item, Explain(setting, described, options));
            }
        }
    }
    if (Apply(options, change, Prefix)) {
        return;
    }
    if (!isKnown || (hasItems && Value<bool>(change.value))) {
        GenerateCheck(UnknownOption, change.key, WithGroups(setting.key, u"[*]"));
    }
    refuse(change.value, hasItems ? "true, false" : Explain(setting, described, options));
}

/// The options take any name, since languages may be made later. Here it can only be a mistake.
void CheckLanguages(IDocumentOptions& options) {
    const IStdLanguages& languages = *options.GetLanguageDatabase()->GetStdLanguages();
    for (const CUnicodeString& name : options.GetOcrOptions()->GetLanguage().GetLanguageNames()) {
        if (languages.Find(name) >= 0) {
            continue;
        }
        CArray<CUnicodeString> known;
        for (int32_t i = 0; i < languages.GetCount(); ++i) {
            known.push_back(languages.GetAt(i)->GetName());
        }
        SortByLikeness(known, name);
        GenerateCheck(UnknownLanguage, name, known[0] + u" or " + known[1]);
    }
}

void PrintLanguages(IDocumentOptions& options) {
    const auto models = CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels");
    const IStdLanguages& languages = *options.GetLanguageDatabase()->GetStdLanguages();
    for (int32_t i = 0; i < languages.GetCount(); ++i) {
        const IStdLanguage& language = *languages.GetAt(i);
        const auto* const simple = dynamic_cast<const IStdSimpleLanguage*>(&language);
        const Ocr::CLanguageModel* const model =
            simple != nullptr ? models->FindModel(simple->GetLanguageId()) : nullptr;
        if (language.IsAvailable()) {
            std::printf("%s\n", ToUtf8(language.GetName()).c_str());
        } else if (model != nullptr) {
            std::printf("%s  # needs the package %s\n", ToUtf8(language.GetName()).c_str(), model->package.c_str());
        }
    }
}

/// Every key with its value, as they can be given to this host again. The options are changed.
void PrintSettings(IDocumentOptions& options) {
    const CDebugOptionOutput described = Ask(options, {.mode = TDebugOptionMode::Describe, .value = {}, .path = {}});
    const CDebugOptionOutput listed =
        Ask(options, {.mode = TDebugOptionMode::ListChanges, .value = {}, .path = {}, .isWhole = true});
    for (const CKeyValue& setting : described.pairs) {
        if (setting.key.ends_with(u']')) {
            continue;  // another way to write the one before
        }
        CKeyValues pairs;
        std::ranges::copy_if(listed.pairs, std::back_inserter(pairs), [&](const CKeyValue& pair) {
            return WithGroups(pair.key, u"") == WithGroups(setting.key, u"");
        });
        if (pairs.empty()) {
            const bool isSet = setting.value.starts_with(u"[");
            pairs = {{WithGroups(setting.key, u"[*]") + (isSet ? u"[*]" : u""), isSet ? u"false" : u""}};
        }
        const CString explanation = Explain(setting, described, options);
        for (const CKeyValue& pair : pairs) {
            std::printf("%s%s%s\n", ToText(pair).c_str(), explanation.empty() ? "" : "  # ", explanation.c_str());
        }
    }
}

void PrintDifferences(const CKeyValues& before, const CKeyValues& after) {
    const auto without = [](CKeyValues pairs, const CKeyValues& others) {
        std::erase_if(pairs, [&](const CKeyValue& pair) { return std::ranges::find(others, pair) != others.end(); });
        return pairs;
    };
    Print("- ", without(before, after));
    Print("+ ", without(after, before));
}

}  // namespace

void ChangeOptionsFile(const CUnicodeString& path, CArguments changes) {
    if (FileSystem::AccessDir(path)) {
        GenerateCheck(IsFolder, path);
    }
    const bool isThere = FileSystem::AccessFile(path);
    const auto options = isThere ? LoadOptions(path) : CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    if (changes.empty()) {
        std::fprintf(stderr, "%s", isThere ? "" : "There is no such file yet. These are the defaults.\n");
        PrintSettings(*options);
        return;
    }
    if (changes.size() == 1 && changes.front() == u"languages") {
        PrintLanguages(*options);
        return;
    }
    const CKeyValues before = options->GetChangedKeyValues();
    for (const CUnicodeString& argument : changes) {
        const CKeyValue change = ReadPair(argument);
        if (change.key == u"profile") {
            CreateObject<IDocumentOptionProfilesManager>(u"Kavari.DocumentOptionProfilesManager")
                ->ApplyProfile(change.value, *options);
        } else {
            Change(*options, change);
        }
        if (change.key.find(u".Language.Names") != change.key.npos) {
            CheckLanguages(*options);
        }
    }
    Support()->SaveOptions(*options, path, FormatOf(path));
    PrintDifferences(before, options->GetChangedKeyValues());
}

void CompareOptionsFiles(const CUnicodeString& first, const CUnicodeString& second) {
    const CKeyValues before = LoadOptions(first)->GetChangedKeyValues();
    PrintDifferences(before, LoadOptions(second)->GetChangedKeyValues());
}

}  // namespace Host
