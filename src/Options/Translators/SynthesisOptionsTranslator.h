#pragma once

#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IDocumentPage.h>
#include <Kavari/IFontsOptions.h>
#include <Synthesis/Params.h>

namespace Kavari {

/// From the synthesis options to the synthesis of documents.
class CSynthesisOptionsTranslator {
public:
    CSynthesisOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions,
                                VObj::CPtr<const IDocumentDebugOptions> debugOptions);

    Synthesis::CSynthesisParams CreateSynthesisParams() const;

private:
    VObj::CPtr<ISynthesisOptions> options;
    VObj::CPtr<const IDocumentDebugOptions> debugOptions;

    void ApplySpaceFormatting(Synthesis::CSynthesisParams& params) const;
    void ApplyPdfEditorMode(Synthesis::CSynthesisParams& params) const;
    static void ApplyFastMode(Synthesis::CSynthesisParams& params);
    bool IsFontDetectionAuto() const;
};

/// Puts the sources of fonts together that the fonts options name. `AutoByLanguage` filters look at the pages, whose
/// locks the caller holds.
class CFontFactoryCreator {
public:
    CFontFactoryCreator(VObj::CPtr<IFontsOptions> options, VObj::CArray<VObj::CPtr<IDocumentPage>> pages,
                        VObj::CArray<VObj::CUnicodeString> pdfFontNames);

    VObj::CPtr<Synthesis::ISynthesisFontFactories> CreateSynthesisFontFactories(bool addPdfStandardFonts) const;

private:
    VObj::CPtr<IFontsOptions> options;
    VObj::CArray<VObj::CPtr<IDocumentPage>> pages;
    VObj::CArray<VObj::CUnicodeString> pdfFontNames;

    VObj::CPtr<Fonts::IFontFactory> Filter(VObj::CPtr<Fonts::IFontFactory> factory,
                                           const IFontsOptionsFilter& filter) const;
};

/// Gives back the memory that the fonts of a synthesis or an export took.
void ReleaseCachedFonts();

}  // namespace Kavari
