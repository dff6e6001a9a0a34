#pragma once

#include <Kavari/KeyValue.h>
#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class CArchiveNode;
class IBarcodeBlockOptions;
class IBusinessCardSynthesisOptions;
class IDocumentMetadata;
class IEmptyPageDetectionOptions;
class IExportOptions;
class IFontsOptions;
class IImagePreprocessOptions;
class ILanguageDatabase;
class ILayoutOptions;
class IObjectsExtractionOptions;
class IOcrOptions;
class IOrientationDetectionOptions;
class IPageAnalysisOptions;
class ISynthesisOptions;
class ITextBlockOptions;
class ITextDocumentOptions;
class IUserDictionaries;
class IUserPatterns;

/// What is copied, reset and stored selectively. "General" holds the root's own fields, the
/// orientation detection options and the text document options.
VOBJ_ENUM(TDocumentOptionsPart, 18, PreprocessOptions, PageAnalysisOptions, OcrOptions, ObjectsExtractionOptions,
          TextBlockOptions, BarcodeBlockOptions, LayoutOptions, SynthesisOptions, ExportOptions, UserPatterns,
          DocumentMetadata, LanguageDatabase, Properties, EmptyPageDetectionOptions, FontsOptions,
          BusinessCardSynthesisOptions, UserDictionaries, General);

using CDocumentOptionsParts = VObj::CEnumSet<TDocumentOptionsPart>;

/// The root of a document's options. A change anywhere below it reaches its listeners. The objects
/// that the getters give out belong to it. One thread uses a tree at a time.
class IDocumentOptions : public IOptionsBase<TDocumentOptions>, public virtual IKeyValueConfigurable {
public:
    virtual IImagePreprocessOptions* GetPreprocessOptions() const = 0;
    virtual IPageAnalysisOptions* GetPageAnalysisOptions() const = 0;
    virtual IOcrOptions* GetOcrOptions() const = 0;
    virtual IObjectsExtractionOptions* GetObjectsExtractionOptions() const = 0;
    virtual ITextBlockOptions* GetTextBlockOptions() const = 0;
    virtual IBarcodeBlockOptions* GetBarcodeBlockOptions() const = 0;
    virtual ILayoutOptions* GetLayoutOptions() const = 0;
    virtual ISynthesisOptions* GetSynthesisOptions() const = 0;
    virtual IExportOptions* GetExportOptions() const = 0;
    virtual IEmptyPageDetectionOptions* GetEmptyPageDetectionOptions() const = 0;
    virtual IBusinessCardSynthesisOptions* GetBusinessCardSynthesisOptions() const = 0;
    virtual IUserPatterns* GetUserPatterns() const = 0;
    virtual IDocumentMetadata* GetDocumentMetadata() const = 0;
    virtual IFontsOptions* GetFontsOptions() const = 0;
    virtual IOrientationDetectionOptions* GetOrientationOptions() const = 0;
    virtual ITextDocumentOptions* GetTextDocumentOptions() const = 0;
    virtual IUserDictionaries* GetUserDictionaries() const = 0;

    KAVARI_OPTION(int32_t, RecognizerThreadsCount);

    /// Made on the first call.
    virtual ILanguageDatabase* GetLanguageDatabase() = 0;
    /// Takes over the content of another language database.
    virtual void SetLanguageDatabase(ILanguageDatabase& database) = 0;
    /// A separate copy of the language database that keeps its files in the folder.
    virtual VObj::CPtr<ILanguageDatabase> CreateFilteredLanguageDatabase(VObj::CUnicodeStringView folder) = 0;
    virtual void ResetLanguageDatabase() = 0;

    virtual void ResetPartsToDefaults(CDocumentOptionsParts parts,
                                      COcrOptionsParts ocrParts = COcrOptionsParts::All()) = 0;
    /// A record of some parts is read only by naming the same parts.
    virtual void SerializeNamed(CDocumentOptionsParts parts, CArchiveNode& node,
                                COcrOptionsParts ocrParts = COcrOptionsParts::All()) = 0;
    virtual void SerializeBinary(CDocumentOptionsParts parts, VObj::CArchive& archive,
                                 COcrOptionsParts ocrParts = COcrOptionsParts::All()) = 0;
    virtual void CopyTo(IDocumentOptions& target, CDocumentOptionsParts parts,
                        COcrOptionsParts ocrParts = COcrOptionsParts::All()) const = 0;
    /// The version of the record that was last loaded.
    virtual int32_t GetSerializedVersion() const = 0;
};

}  // namespace Kavari
