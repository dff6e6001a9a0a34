#pragma once

#include "Library/DocumentDebugOptions.h"

#include <Kavari/IDebugOptions.h>

namespace Kavari {

/// The values of the process's debug options and the setups that keep them. The steps that the options run on documents
/// come with the class that is registered, in the layer above them.
class CDebugOptions : public IDebugOptions {
    struct CValues {
        VObj::CEnumSet<TDebugOptions> attributes;
        VObj::COptional<int32_t> forceTextType;
        int32_t parallelProcessesNumber = -1;
        int32_t parallelSemaphoreNumber = -1;
        VObj::CUnicodeString techFontName;
        int32_t techFontSize = -1;
        VObj::CUnicodeString pdfExportProfile;
        VObj::CUnicodeString debugString;
    };

public:
    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ForceTextType, forceTextType)
    KAVARI_OPTION_FIELD(ParallelProcessesNumber, parallelProcessesNumber)
    KAVARI_OPTION_FIELD(ParallelSemaphoreNumber, parallelSemaphoreNumber)
    KAVARI_OPTION_FIELD(TechFontName, techFontName)
    KAVARI_OPTION_FIELD(TechFontSize, techFontSize)
    KAVARI_OPTION_FIELD(PdfExportProfile, pdfExportProfile)
    KAVARI_OPTION_FIELD(DebugString, debugString)

    IDocumentDebugOptions* GetDocumentDebugOptionsTemplate() const override { return documentTemplate.Get(); }
    int32_t GetPageCountInExportSplit() const override;

    void ReadSetups() override;
    void WriteSetups() override;
    void ResetAndReadSetups() override { ReadSetups(); }
    void ResetToDefaults() override { ReadSetups(); }

private:
    /// By the setups' names.
    using CSetupTexts = VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString>;

    CValues values;
    VObj::CPtr<IDocumentDebugOptions> documentTemplate = VObj::Make<CDocumentDebugOptions>();
    /// What the setups would hold if nothing had changed since they were read or written.
    CSetupTexts unchanged = MakeSetupTexts();

    CSetupTexts MakeSetupTexts() const;

    template <class T>
    static void Assign(T& field, const T& value) {
        field = value;
    }
};

}  // namespace Kavari
