#pragma once

#include "Foundation/Interfaces/PropertySetImpl.h"
#include "OptionKernel/DebugOption/KeyValueConfigurable.h"
#include "Options/BarcodeBlockOptions.h"
#include "Options/BusinessCardSynthesisOptions.h"
#include "Options/DocumentMetadata.h"
#include "Options/EmptyPageDetectionOptions.h"
#include "Options/Export/ExportOptions.h"
#include "Options/Fonts/FontsOptions.h"
#include "Options/LanguageDatabase/DocumentLanguageDatabase.h"
#include "Options/LayoutOptions.h"
#include "Options/ObjectsExtractionOptions.h"
#include "Options/OcrOptions.h"
#include "Options/OrientationDetectionOptions.h"
#include "Options/PageAnalysisOptions.h"
#include "Options/Preprocess/ImagePreprocessOptions.h"
#include "Options/SynthesisOptions.h"
#include "Options/TextBlockOptions.h"
#include "Options/TextDocumentOptions.h"
#include "Options/UserFiles/UserDictionaries.h"
#include "Options/UserFiles/UserPatterns.h"

#include <Kavari/IDocumentOptions.h>

namespace Kavari {

struct CDocumentOptionsValues {
    VObj::CEnumSet<TDocumentOptions> attributes;
    int32_t recognizerThreadsCount = -1;
};

/// "Kavari.DocumentOptions". A new object has the built-in values. The host's properties and the user's languages are
/// parts as all others, but no difference from the defaults.
class CDocumentOptions final : public TOptions<IDocumentOptions, CDocumentOptionsValues>,
                               public CPropertySetImpl,
                               public CKeyValueConfigurable {
public:
    CDocumentOptions() : CKeyValueConfigurable(*this, u"Options") {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(RecognizerThreadsCount, recognizerThreadsCount)
    IImagePreprocessOptions* GetPreprocessOptions() const override { return preprocessOptions.Get(); }
    IPageAnalysisOptions* GetPageAnalysisOptions() const override { return pageAnalysisOptions.Get(); }
    IOcrOptions* GetOcrOptions() const override { return ocrOptions.Get(); }
    IObjectsExtractionOptions* GetObjectsExtractionOptions() const override { return objectsExtractionOptions.Get(); }
    ITextBlockOptions* GetTextBlockOptions() const override { return textBlockOptions.Get(); }
    IBarcodeBlockOptions* GetBarcodeBlockOptions() const override { return barcodeBlockOptions.Get(); }
    ILayoutOptions* GetLayoutOptions() const override { return layoutOptions.Get(); }
    ISynthesisOptions* GetSynthesisOptions() const override { return synthesisOptions.Get(); }
    IExportOptions* GetExportOptions() const override { return exportOptions.Get(); }
    IEmptyPageDetectionOptions* GetEmptyPageDetectionOptions() const override {
        return emptyPageDetectionOptions.Get();
    }
    IBusinessCardSynthesisOptions* GetBusinessCardSynthesisOptions() const override {
        return businessCardSynthesisOptions.Get();
    }
    IUserPatterns* GetUserPatterns() const override { return userPatterns.Get(); }
    IDocumentMetadata* GetDocumentMetadata() const override { return documentMetadata.Get(); }
    IFontsOptions* GetFontsOptions() const override { return fontsOptions.Get(); }
    IOrientationDetectionOptions* GetOrientationOptions() const override { return orientationOptions.Get(); }
    ITextDocumentOptions* GetTextDocumentOptions() const override { return textDocumentOptions.Get(); }
    IUserDictionaries* GetUserDictionaries() const override { return userDictionaries.Get(); }

    ILanguageDatabase* GetLanguageDatabase() override { return &languages.Get(); }
    void SetLanguageDatabase(ILanguageDatabase& database) override { languages.CopyFrom(database); }
    VObj::CPtr<ILanguageDatabase> CreateFilteredLanguageDatabase(VObj::CUnicodeStringView folderOfCopy) override {
        return languages.MakeCopy(folderOfCopy);
    }
    void ResetLanguageDatabase() override { languages.Reset(); }
    bool HasLanguageDatabase() const noexcept { return languages.IsMade(); }
    void RefreshLanguageDatabase() { languages.Refresh(); }

    void ResetToDefaults() override;
    void ResetPartsToDefaults(CDocumentOptionsParts parts, COcrOptionsParts ocrParts) override;
    void SerializeNamed(CDocumentOptionsParts parts, CArchiveNode& node, COcrOptionsParts ocrParts) override;
    void SerializeBinary(CDocumentOptionsParts parts, VObj::CArchive& archive, COcrOptionsParts ocrParts) override;
    void CopyTo(IDocumentOptions& target, CDocumentOptionsParts parts, COcrOptionsParts ocrParts) const override;
    /// Takes over what `source` has changed since it was like `before`. Each option counts by itself, and so does each
    /// switch in a set of them, each text of the metadata, and each pattern, dictionary, language and property.
    void CopyChanges(const CDocumentOptions& before, const CDocumentOptions& source);
    int32_t GetSerializedVersion() const override { return serializedVersion; }

    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node) override;
    /// The record of the property set alone.
    void SerializeProperties(VObj::CArchive& archive) { CPropertySetImpl::Serialize(archive); }

private:
    static constexpr int32_t CurrentVersion = 54;

    int32_t serializedVersion = CurrentVersion;
    /// For the files of the user's patterns, dictionaries and languages.
    const CPrivateFolder folder{u"AllDocumentOptions"};
    CDocumentLanguageDatabase languages{folder.Path()};

    VObj::CPtr<CExportOptions> exportOptions = VObj::Make<CExportOptions>(this);
    VObj::CPtr<CPageAnalysisOptions> pageAnalysisOptions = VObj::Make<CPageAnalysisOptions>(this);
    VObj::CPtr<COcrOptions> ocrOptions = VObj::Make<COcrOptions>(this);
    VObj::CPtr<CImagePreprocessOptions> preprocessOptions = VObj::Make<CImagePreprocessOptions>(this);
    VObj::CPtr<CSynthesisOptions> synthesisOptions = VObj::Make<CSynthesisOptions>(this);
    VObj::CPtr<CUserPatterns> userPatterns = VObj::Make<CUserPatterns>(folder.Path());
    VObj::CPtr<CDocumentMetadata> documentMetadata = VObj::Make<CDocumentMetadata>();
    VObj::CPtr<CObjectsExtractionOptions> objectsExtractionOptions = VObj::Make<CObjectsExtractionOptions>(this);
    VObj::CPtr<CTextBlockOptions> textBlockOptions = VObj::Make<CTextBlockOptions>(this);
    VObj::CPtr<CBarcodeBlockOptions> barcodeBlockOptions = VObj::Make<CBarcodeBlockOptions>(this);
    VObj::CPtr<CLayoutOptions> layoutOptions = VObj::Make<CLayoutOptions>(this);
    VObj::CPtr<CEmptyPageDetectionOptions> emptyPageDetectionOptions = VObj::Make<CEmptyPageDetectionOptions>(this);
    VObj::CPtr<CFontsOptions> fontsOptions = VObj::Make<CFontsOptions>(this);
    VObj::CPtr<COrientationDetectionOptions> orientationOptions = VObj::Make<COrientationDetectionOptions>(this);
    VObj::CPtr<CTextDocumentOptions> textDocumentOptions = VObj::Make<CTextDocumentOptions>(this);
    VObj::CPtr<CBusinessCardSynthesisOptions> businessCardSynthesisOptions =
        VObj::Make<CBusinessCardSynthesisOptions>(this);
    VObj::CPtr<CUserDictionaries> userDictionaries = VObj::Make<CUserDictionaries>(folder.Path());

    const COptionTable& Table() const override;
    const IDocumentOptions* Defaults() const override;
    bool IsLike(const COptionSource& defaults) const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
    bool HaveNoFiles(const IDocumentOptions& other) const;
    CDocumentOptionsParts PartsToCopy(CDocumentOptionsParts parts, const IDocumentOptions& other) const;
    void FinishOldLoad(CDocumentOptionsParts parts);
    void SerializeNamedProperties(CArchiveNode& node);
    void RepeatLanguages(const CDocumentOptions& before, const CDocumentOptions& after) {
        languages.Repeat(before.languages, after.languages);
    }
    void SerializeLanguages(VObj::CArchive& archive) { languages.Serialize(archive); }
    void SerializeNamedLanguages(CArchiveNode& node) { languages.Serialize(node); }
};

/// The binary record with what it lacks: older readers can't pass over new fields, so those have a named form only.
void SerializeOptionsForCopy(IDocumentOptions& options, CDocumentOptionsParts parts, COcrOptionsParts ocrParts,
                             VObj::CArchive& archive);

}  // namespace Kavari
