/*
 * Lists the classes that this module offers under a name, so that other code can create an object
 * from text such as "Kavari.OcrOptions" without knowing the C++ class. Each row joins a class to
 * its name through one of three helpers: one for option classes, one for other classes that can be
 * created, and one for a singleton. The macro at the end hands the finished table to the object
 * system. The headers are all needed here, since the helpers are templates over the classes
 * themselves.
 */
#include "Library/DefaultOptions.h"
#include "Options/BarcodeBlockOptions.h"
#include "Options/BusinessCardSynthesisOptions.h"
#include "Options/DocumentMetadata.h"
#include "Options/DocumentOptions.h"
#include "Options/DocumentOptionsSupport.h"
#include "Options/EmptyPageDetectionOptions.h"
#include "Options/Export/ExportOptions.h"
#include "Options/Fonts/FontsOptions.h"
#include "Options/LayoutOptions.h"
#include "Options/Merge/OptionsMerge.h"
#include "Options/Nullable/NullableBlockOptions.h"
#include "Options/Nullable/NullableOcrOptions.h"
#include "Options/ObjectsExtractionOptions.h"
#include "Options/OcrLanguageCreator.h"
#include "Options/OcrOptions.h"
#include "Options/OcrOptionsChecker.h"
#include "Options/OrientationDetectionOptions.h"
#include "Options/PageAnalysisOptions.h"
#include "Options/Preprocess/ImagePreprocessOptions.h"
#include "Options/SynthesisOptions.h"
#include "Options/TextBlockOptions.h"
#include "Options/UserFiles/EnumWordForms.h"
#include "Options/UserFiles/UserPatterns.h"

namespace Kavari {

// The rows are sorted by registered name, not by class: `COcrOptionsCombination` stands among the
// names with N, as "Kavari.NullableOcrOptions". A class can be renamed freely in C++, but its name
// in the table is what callers use and has to stay. `Refused` marks classes that take no stored
// data, mostly creators and checkers, but also `CUserPatterns`. `CPdfSecuritySettings` is the one
// option class that asks for built-in first values; the others leave that choice to the helper.
// With `constinit` each row must be a constant expression, so the table is ready before any code
// runs at start-up.
static constinit const VObj::CClassEntry classes[] = {
    OptionClass<CAltoExportOptions>(u"Kavari.AltoExportOptions"),
    OptionClass<CBarcodeBlockOptions>(u"Kavari.BarcodeBlockOptions"),
    OptionClass<CBusinessCardSynthesisOptions>(u"Kavari.BusinessCardSynthesisOptions"),
    OptionClass<CCsvExportOptions>(u"Kavari.CsvExportOptions"),
    OptionClass<CDjVuExportOptions>(u"Kavari.DjVuExportOptions"),
    OptionClass<CDocumentMetadata>(u"Kavari.DocumentMetadata"),
    VObj::Creatable<CDocumentMetadataAuthor>(u"Kavari.DocumentMetadataAuthor"),
    VObj::Creatable<CDocumentMetadataAuthorCollection>(u"Kavari.DocumentMetadataAuthorCollection"),
    VObj::Creatable<CDocumentMetadataDateChecker>(u"Kavari.DocumentMetadataDateChecker", VObj::EStoredData::Refused),
    OptionClass<CDocumentOptions>(u"Kavari.DocumentOptions"),
    VObj::Singleton<CDocumentOptionsSupport>(u"Kavari.DocumentOptionsSupport"),
    OptionClass<CEbookExportOptions>(u"Kavari.EbookExportOptions"),
    OptionClass<CEmptyPageDetectionOptions>(u"Kavari.EmptyPageDetectionOptions"),
    VObj::Creatable<CEnumWordForms>(u"Kavari.EnumWordForms"),
    OptionClass<CExcelExportOptions>(u"Kavari.ExcelExportOptions"),
    OptionClass<CExportOptions>(u"Kavari.ExportOptions"),
    VObj::Creatable<CExportPictureOptionsCreator>(u"Kavari.ExportPictureOptionsCreator", VObj::EStoredData::Refused),
    OptionClass<CFontsOptions>(u"Kavari.FontsOptions"),
    OptionClass<CHtmlExportOptions>(u"Kavari.HtmlExportOptions"),
    VObj::Creatable<CImageOrientationDetectionOptions>(u"Kavari.ImageOrientationDetectionOptions"),
    VObj::Creatable<CImagePreprocessOperationsCreator>(u"Kavari.ImagePreprocessOperationsCreator",
                                                       VObj::EStoredData::Refused),
    OptionClass<CImagePreprocessOptions>(u"Kavari.ImagePreprocessOptions"),
    OptionClass<CJpegExportOptions>(u"Kavari.JpegExportOptions"),
    OptionClass<CJsonExportOptions>(u"Kavari.JsonExportOptions"),
    VObj::Creatable<CLanguageDatabaseOcrLanguage>(u"Kavari.LanguageDatabaseOcrLanguage"),
    OptionClass<CLayoutOptions>(u"Kavari.LayoutOptions"),
    VObj::Creatable<CBarcodeBlockOptionsCombination>(u"Kavari.NullableBarcodeBlockOptions"),
    VObj::Creatable<CObjectsExtractionOptionsCombination>(u"Kavari.NullableObjectsExtractionOptions"),
    VObj::Creatable<COcrOptionsCombination>(u"Kavari.NullableOcrOptions"),
    VObj::Creatable<CTextBlockOptionsCombination>(u"Kavari.NullableTextBlockOptions"),
    OptionClass<CObjectsExtractionOptions>(u"Kavari.ObjectsExtractionOptions"),
    VObj::Creatable<COcrLanguageCreator>(u"Kavari.OcrLanguageCreator", VObj::EStoredData::Refused),
    OptionClass<COcrOptions>(u"Kavari.OcrOptions"),
    VObj::Creatable<COcrOptionsChecker>(u"Kavari.OcrOptionsChecker", VObj::EStoredData::Refused),
    VObj::Creatable<COptionsMerge>(u"Kavari.OptionsMerge", VObj::EStoredData::Refused),
    OptionClass<COrientationDetectionOptions>(u"Kavari.OrientationDetectionOptions"),
    OptionClass<CPageAnalysisOptions>(u"Kavari.PageAnalysisOptions"),
    OptionClass<CPdfExportOptions>(u"Kavari.PdfExportOptions"),
    OptionClass<CPdfSecuritySettings, EFirstValues::BuiltIn>(u"Kavari.PdfSecuritySettings"),
    OptionClass<CPptExportOptions>(u"Kavari.PptExportOptions"),
    OptionClass<CRtfExportOptions>(u"Kavari.RtfExportOptions"),
    OptionClass<CSynthesisOptions>(u"Kavari.SynthesisOptions"),
    OptionClass<CTextBlockOptions>(u"Kavari.TextBlockOptions"),
    OptionClass<CTextExportOptions>(u"Kavari.TextExportOptions"),
    VObj::Creatable<CTextLanguageOcrLanguage>(u"Kavari.TextLanguageOcrLanguage"),
    VObj::Creatable<CUserPatterns>(u"Kavari.UserPatterns", VObj::EStoredData::Refused),
    OptionClass<CXmlExportOptions>(u"Kavari.XmlExportOptions"),
    OptionClass<CXpsExportOptions>(u"Kavari.XpsExportOptions"),
};
// Has to stand below the array, which is static and so visible in this file alone. A new class
// needs its header above and a row in the array; nothing has to change here. A class without a row
// may still be used directly in C++, but this table does not make it known by name.
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
