#include "Options/DocumentOptionsSupport.h"

#include "Options/OptionsFileSerializer.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IPageAnalysisOptions.h>

namespace Kavari {

namespace {

constexpr auto Multithreaded = TDocumentOptions::UseMultithreadRecognizer;

/// The settings that a preset consists of.
struct CSpeedSettings {
    TOcrSpeedQualityMode recognition;
    TSpeedQualityMode pageAnalysis;
    bool isFast;

    friend bool operator==(const CSpeedSettings&, const CSpeedSettings&) = default;
};

CSpeedSettings SettingsOf(TSpeedPreset preset) {
    switch (preset) {
        case TSpeedPreset::Fast:
            return {TOcrSpeedQualityMode::Fast, TSpeedQualityMode::Fast, true};
        case TSpeedPreset::Normal:
            return {TOcrSpeedQualityMode::Normal, TSpeedQualityMode::Fast, false};
        case TSpeedPreset::Accurate:
            return {TOcrSpeedQualityMode::Accurate, TSpeedQualityMode::Accurate, false};
    }
    VObj::GenerateInternalError();
}

template <class Options, class Switch>
void SetSwitch(Options& options, Switch value, bool isOn) {
    auto attributes = options.GetAttributes();
    options.SetAttributes(attributes.Set(value, isOn));
}

}  // namespace

void CDocumentOptionsSupport::SetThreadsCount(IDocumentOptions& options, int32_t count) {
    const bool isAutomatic = count == AutomaticThreadsCount;
    VObj::Verify(isAutomatic || count >= 1);
    const int32_t threads = isAutomatic ? 0 : count;
    const int32_t additionalThreads = isAutomatic ? 0 : count - 1;
    SetSwitch(options, Multithreaded, !isAutomatic);
    options.SetRecognizerThreadsCount(threads);
    options.GetPageAnalysisOptions()->SetAdditionalThreadsCount(additionalThreads);
    options.GetPreprocessOptions()->SetAdditionalThreadsCount(additionalThreads);
    options.GetExportOptions()->GetPdfOptions()->SetThreadCount(threads);
}

VObj::COptional<int32_t> CDocumentOptionsSupport::GetThreadsCount(const IDocumentOptions& options) {
    const int32_t count = options.GetRecognizerThreadsCount();
    const bool isCommon = options.GetAttributes().Has(Multithreaded) &&
                          options.GetPageAnalysisOptions()->GetAdditionalThreadsCount() == count - 1 &&
                          options.GetPreprocessOptions()->GetAdditionalThreadsCount() == count - 1 &&
                          options.GetExportOptions()->GetPdfOptions()->GetThreadCount() == count;
    return isCommon ? std::optional(count) : std::nullopt;
}

void CDocumentOptionsSupport::ApplySpeedPreset(IDocumentOptions& options, TSpeedPreset preset) {
    const CSpeedSettings settings = SettingsOf(preset);
    options.GetOcrOptions()->SetSpeedQualityMode(settings.recognition);
    options.GetPageAnalysisOptions()->SetSpeedQualityMode(settings.pageAnalysis);
    SetSwitch(*options.GetObjectsExtractionOptions(), TObjectsExtractionOptions::FastMode, settings.isFast);
    SetSwitch(*options.GetBarcodeBlockOptions(), TBarcodeBlockOptions::FastDetectionMode, settings.isFast);
}

VObj::COptional<TSpeedPreset> CDocumentOptionsSupport::DetectSpeedPreset(const IDocumentOptions& options) {
    const bool isFast = options.GetObjectsExtractionOptions()->GetAttributes().Has(TObjectsExtractionOptions::FastMode);
    if (isFast != options.GetBarcodeBlockOptions()->GetAttributes().Has(TBarcodeBlockOptions::FastDetectionMode)) {
        return std::nullopt;
    }
    const CSpeedSettings settings{options.GetOcrOptions()->GetSpeedQualityMode(),
                                  options.GetPageAnalysisOptions()->GetSpeedQualityMode(), isFast};
    for (const TSpeedPreset preset : {TSpeedPreset::Accurate, TSpeedPreset::Normal, TSpeedPreset::Fast}) {
        if (settings == SettingsOf(preset)) {
            return preset;
        }
    }
    return std::nullopt;
}

void CDocumentOptionsSupport::LoadOptions(IDocumentOptions& options, VObj::CUnicodeStringView path,
                                          TOptionsFileFormat format, CDocumentOptionsParts parts,
                                          COcrOptionsParts ocrParts) {
    COptionsFileSerializer(format).Load(options, path, parts, ocrParts);
}

void CDocumentOptionsSupport::SaveOptions(IDocumentOptions& options, VObj::CUnicodeStringView path,
                                          TOptionsFileFormat format, CDocumentOptionsParts parts,
                                          COcrOptionsParts ocrParts) {
    COptionsFileSerializer(format).Save(options, path, parts, ocrParts);
}

}  // namespace Kavari
