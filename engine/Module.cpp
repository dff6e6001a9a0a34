#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/ModuleMain.h>

/// The classes of the modules beside this one. They stand on large libraries, so each is opened when one of its classes
/// is first made, and stays.
static constexpr const char16_t* ImagingClasses[] = {
    u"DocumentProcessing.DocumentSaver",
    u"DocumentProcessing.ImageDocumentEditor",
    u"DocumentProcessing.LegacyDocumentTools",
    u"Image.AveragingTransformer",
    u"Image.BlackSquaresFinder",
    u"Image.BrightnessEqualizationTransformer",
    u"Image.ColorFiltrationTransformer",
    u"Image.ColorityConversionToGrayTransformer",
    u"Image.ColorityConversionToRGBTransformer",
    u"Image.ColorityConversionToRLETransformer",
    u"Image.Crop",
    u"Image.CutRectTransformer",
    u"Image.DenoiseTransformer",
    u"Image.DitheringBinarizer",
    u"Image.FastBinarizer",
    u"Image.FileOpener",
    u"Image.ImageSerializationTools",
    u"Image.ImageTransformationServices",
    u"Image.ImagesCreator",
    u"Image.Imaging",
    u"Image.LocalContrastTransformer",
    u"Image.PaintingTransformer",
    u"Image.StretchTransformer",
    u"Image.TextureSmoother",
    u"ImageDocument.FixedFormsTemplateFilter",
    u"ImageDocument.FixedFormsVariableFilter",
    u"ImageDocument.ImageDocumentCreator",
    u"ImageDocument.Tools",
};

static constexpr const char16_t* RecognitionClasses[] = {
    u"Brisca.RecognizerSession",
    u"DocumentProcessing.DocumentProcessing",
    u"MultithreadRecognizerSessionCreator",
    u"RecognizerSession",
    u"TypographicRecognizerInfo",
};

static constexpr const char16_t* FontClasses[] = {
    u"FontSupport.FontReading",
};

static constexpr const char16_t* PdfClasses[] = {
    u"Export.PdfLanguageFinder",
    u"Image.PdfFileOpener",
    u"PdfService.Finishing",
    u"PdfService.IPageTypeDetector",
    u"PdfService.Reading",
    u"PdfService.TextLayers",
};

static constexpr const char16_t* ExportClasses[] = {
    u"Image.PdfFileWriter",
    u"OCRExport.Exporter",
    u"OCRExport.PDFExporter",
    u"OCRExport.PdfPageTask",
};

static constexpr const char16_t* TokenizerClasses[] = {
    u"NLPTokenizer.Analyser",
};

static void RegisterNeighbours() {
    const VObj::CUnicodeString folder =
        VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetModuleFileName(&ImagingClasses));
    for (const char16_t* const name : ImagingClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + u"Kavari.Imaging.so");
    }
    for (const char16_t* const name : RecognitionClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + u"Kavari.Recognition.so");
    }
    for (const char16_t* const name : FontClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + u"Kavari.Fonts.so");
    }
    for (const char16_t* const name : PdfClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + u"Kavari.Pdf.so");
    }
    for (const char16_t* const name : TokenizerClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + u"Kavari.Tokenizer.so");
    }
    for (const char16_t* const name : ExportClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + u"Kavari.Export.so");
    }
}

VOBJ_MODULE(.initialise = RegisterNeighbours);
