#include "Options/BarcodeBlockOptions.h"
#include "Options/DefaultOptions.h"
#include "Options/Export/ExportOptions.h"
#include "Options/OcrLanguageCreator.h"
#include "Options/OcrOptions.h"
#include "Options/OcrOptionsChecker.h"
#include "Options/PageAnalysisOptions.h"
#include "Options/Preprocess/ImagePreprocessOptions.h"
#include "Options/SynthesisOptions.h"

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    OptionClass<CBarcodeBlockOptions>(u"Kavari.BarcodeBlockOptions"),
    OptionClass<CExportOptions>(u"Kavari.ExportOptions"),
    VObj::Creatable<CExportPictureOptionsCreator>(u"Kavari.ExportPictureOptionsCreator", VObj::EStoredData::Refused),
    VObj::Creatable<CImageOrientationDetectionOptions>(u"Kavari.ImageOrientationDetectionOptions"),
    VObj::Creatable<CImagePreprocessOperationsCreator>(u"Kavari.ImagePreprocessOperationsCreator",
                                                       VObj::EStoredData::Refused),
    OptionClass<CImagePreprocessOptions>(u"Kavari.ImagePreprocessOptions"),
    VObj::Creatable<CLanguageDatabaseOcrLanguage>(u"Kavari.LanguageDatabaseOcrLanguage"),
    VObj::Creatable<COcrLanguageCreator>(u"Kavari.OcrLanguageCreator", VObj::EStoredData::Refused),
    OptionClass<COcrOptions>(u"Kavari.OcrOptions"),
    VObj::Creatable<COcrOptionsChecker>(u"Kavari.OcrOptionsChecker", VObj::EStoredData::Refused),
    OptionClass<CPageAnalysisOptions>(u"Kavari.PageAnalysisOptions"),
    OptionClass<CPdfExportOptions>(u"Kavari.PdfExportOptions"),
    OptionClass<CPdfSecuritySettings, EFirstValues::BuiltIn>(u"Kavari.PdfSecuritySettings"),
    OptionClass<CSynthesisOptions>(u"Kavari.SynthesisOptions"),
    VObj::Creatable<CTextLanguageOcrLanguage>(u"Kavari.TextLanguageOcrLanguage"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
