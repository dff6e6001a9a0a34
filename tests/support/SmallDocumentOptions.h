#pragma once

#include "Options/BarcodeBlockOptions.h"
#include "Options/BusinessCardSynthesisOptions.h"
#include "Options/DebugOption/KeyValueConfigurable.h"
#include "Options/EmptyPageDetectionOptions.h"
#include "Options/Export/ExportOptions.h"
#include "Options/Fonts/FontsOptions.h"
#include "Options/LayoutOptions.h"
#include "Options/ObjectsExtractionOptions.h"
#include "Options/OcrOptions.h"
#include "Options/OrientationDetectionOptions.h"
#include "Options/PageAnalysisOptions.h"
#include "Options/Preprocess/ImagePreprocessOptions.h"
#include "Options/SynthesisOptions.h"
#include "Options/TextBlockOptions.h"
#include "Options/TextDocumentOptions.h"

#include <Kavari/IDocumentOptions.h>

namespace Tests {

struct CSmallDocumentOptionsValues {
    VObj::CEnumSet<Kavari::TDocumentOptions> attributes;
    int32_t recognizerThreadsCount = -1;
};

/// Document options with a few groups, as the default object of tests and benchmarks.
class CSmallDocumentOptions final : public Kavari::TOptions<Kavari::IDocumentOptions, CSmallDocumentOptionsValues>,
                                    public Kavari::CKeyValueConfigurable {
public:
    CSmallDocumentOptions() : CKeyValueConfigurable(*this, u"Options") {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(RecognizerThreadsCount, recognizerThreadsCount)

    Kavari::IImagePreprocessOptions* GetPreprocessOptions() const override { return preprocessOptions.Get(); }
    Kavari::IPageAnalysisOptions* GetPageAnalysisOptions() const override { return pageAnalysisOptions.Get(); }
    Kavari::IOcrOptions* GetOcrOptions() const override { return ocrOptions.Get(); }
    Kavari::IObjectsExtractionOptions* GetObjectsExtractionOptions() const override {
        return objectsExtractionOptions.Get();
    }
    Kavari::ITextBlockOptions* GetTextBlockOptions() const override { return textBlockOptions.Get(); }
    Kavari::IBarcodeBlockOptions* GetBarcodeBlockOptions() const override { return barcodeBlockOptions.Get(); }
    Kavari::ILayoutOptions* GetLayoutOptions() const override { return layoutOptions.Get(); }
    Kavari::ISynthesisOptions* GetSynthesisOptions() const override { return synthesisOptions.Get(); }
    Kavari::IExportOptions* GetExportOptions() const override { return exportOptions.Get(); }
    Kavari::IEmptyPageDetectionOptions* GetEmptyPageDetectionOptions() const override {
        return emptyPageDetectionOptions.Get();
    }
    Kavari::IBusinessCardSynthesisOptions* GetBusinessCardSynthesisOptions() const override {
        return businessCardSynthesisOptions.Get();
    }
    Kavari::IUserPatterns* GetUserPatterns() const override { return nullptr; }
    Kavari::IDocumentMetadata* GetDocumentMetadata() const override { return nullptr; }
    Kavari::IFontsOptions* GetFontsOptions() const override { return fontsOptions.Get(); }
    Kavari::IOrientationDetectionOptions* GetOrientationOptions() const override { return orientationOptions.Get(); }
    Kavari::ITextDocumentOptions* GetTextDocumentOptions() const override { return textDocumentOptions.Get(); }
    Kavari::IUserDictionaries* GetUserDictionaries() const override { return nullptr; }
    Kavari::ILanguageDatabase* GetLanguageDatabase() override { return nullptr; }
    void SetLanguageDatabase(Kavari::ILanguageDatabase&) override {}
    VObj::CPtr<Kavari::ILanguageDatabase> CreateFilteredLanguageDatabase(VObj::CUnicodeStringView) override;
    void ResetLanguageDatabase() override {}
    void ResetPartsToDefaults(Kavari::CDocumentOptionsParts, Kavari::COcrOptionsParts) override { ResetToDefaults(); }
    void SerializeNamed(Kavari::CDocumentOptionsParts, Kavari::CArchiveNode& node, Kavari::COcrOptionsParts) override {
        Serialize(node);
    }
    void SerializeBinary(Kavari::CDocumentOptionsParts, VObj::CArchive& archive, Kavari::COcrOptionsParts) override {
        Serialize(archive);
    }
    void CopyTo(IDocumentOptions& target, Kavari::CDocumentOptionsParts, Kavari::COcrOptionsParts) const override;
    int32_t GetSerializedVersion() const override { return 0; }

private:
    VObj::CPtr<Kavari::CBarcodeBlockOptions> barcodeBlockOptions = VObj::Make<Kavari::CBarcodeBlockOptions>(this);
    VObj::CPtr<Kavari::CBusinessCardSynthesisOptions> businessCardSynthesisOptions =
        VObj::Make<Kavari::CBusinessCardSynthesisOptions>(this);
    VObj::CPtr<Kavari::CEmptyPageDetectionOptions> emptyPageDetectionOptions =
        VObj::Make<Kavari::CEmptyPageDetectionOptions>(this);
    VObj::CPtr<Kavari::CExportOptions> exportOptions = VObj::Make<Kavari::CExportOptions>(this);
    VObj::CPtr<Kavari::CFontsOptions> fontsOptions = VObj::Make<Kavari::CFontsOptions>(this);
    VObj::CPtr<Kavari::CLayoutOptions> layoutOptions = VObj::Make<Kavari::CLayoutOptions>(this);
    VObj::CPtr<Kavari::CObjectsExtractionOptions> objectsExtractionOptions =
        VObj::Make<Kavari::CObjectsExtractionOptions>(this);
    VObj::CPtr<Kavari::COcrOptions> ocrOptions = VObj::Make<Kavari::COcrOptions>(this);
    VObj::CPtr<Kavari::COrientationDetectionOptions> orientationOptions =
        VObj::Make<Kavari::COrientationDetectionOptions>(this);
    VObj::CPtr<Kavari::CPageAnalysisOptions> pageAnalysisOptions = VObj::Make<Kavari::CPageAnalysisOptions>(this);
    VObj::CPtr<Kavari::CImagePreprocessOptions> preprocessOptions = VObj::Make<Kavari::CImagePreprocessOptions>(this);
    VObj::CPtr<Kavari::CSynthesisOptions> synthesisOptions = VObj::Make<Kavari::CSynthesisOptions>(this);
    VObj::CPtr<Kavari::CTextBlockOptions> textBlockOptions = VObj::Make<Kavari::CTextBlockOptions>(this);
    VObj::CPtr<Kavari::CTextDocumentOptions> textDocumentOptions = VObj::Make<Kavari::CTextDocumentOptions>(this);

    const Kavari::COptionTable& Table() const override;
    const IDocumentOptions* Defaults() const override;
};

/// The default document options of this test program, at their built-in values.
Kavari::IDocumentOptions& ResetDefaultDocumentOptions();

}  // namespace Tests
