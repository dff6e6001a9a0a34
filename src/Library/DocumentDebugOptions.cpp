/// The stored form:
///
///     version                    9
///     attributes                 set; absent in version 0
///     xml export options path    Unicode string
///     unused                     int32; in versions 4 to 6 only
///
/// The named form has the first three. Older records take from the template what they lack.

#include "Library/DocumentDebugOptions.h"

#include <Kavari/IDebugOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

constexpr int32_t CurrentVersion = 9;

/// The flags of versions 1 to 8, with their numbers of today.
VOBJ_ENUM(TOldDocumentDebugOptions, 15, DontUsePDFAuxInfo, DefaultMBResultOnBatchProcessing, DontExportLinks,
          CreateImagesOnAdd, DontCachePageSessions, DontOrientationSplitStraightenOnPDF,
          ShowSupplierReleaseFailsResults, DontThreatClipboardImagesAsScreenshot, DontDeleteExportResultsOnCancel,
          DontSaveRestoreInfo, DontUseCanSafelyCorrectIndentsInPdfEditMode, DontCacheImageLanguageGroupDetector,
          DontUseImageLanguageGroupDetector, UseMultithreadRecognizerSession, AnalyzePageWithExtraTables);

/// Those that are gone are dropped.
VObj::CEnumSet<TDocumentDebugOptions> FromOld(VObj::CEnumSet<TOldDocumentDebugOptions> old) {
    using Set = VObj::CEnumSet<TDocumentDebugOptions>;
    return Set::FromWords(old.GetWords()) & VObj::NamedValues<TDocumentDebugOptions>();
}

}  // namespace

void CDocumentDebugOptions::ResetToDefaults() {
    const auto debugOptions = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");
    VObj::CopyObject(*debugOptions->GetDocumentDebugOptionsTemplate(), *this);
}

void CDocumentDebugOptions::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(CurrentVersion);
    if (version < CurrentVersion) {
        ResetToDefaults();
    }
    if (version == CurrentVersion) {
        archive.Serialize(values.attributes);
    } else if (version > 0) {
        values.attributes = FromOld(archive.Load<VObj::CEnumSet<TOldDocumentDebugOptions>>());
    }
    archive.Serialize(values.xmlExportOptionsPath);
    if (version >= 4 && version <= 6) {
        archive.Load<int32_t>();
    }
}

void CDocumentDebugOptions::Serialize(CArchiveNode& node) {
    const int32_t version = node.SerializeVersion(CurrentVersion);
    if (version < CurrentVersion) {
        ResetToDefaults();
    }
    if (version >= 8) {
        node.SerializeValue(u"attributes", values.attributes);
    } else if (version > 0) {
        VObj::CEnumSet<TOldDocumentDebugOptions> old;
        node.SerializeValue(u"attributes", old);
        values.attributes = FromOld(old);
    }
    node.SerializeValue(u"xmlExportOptionsPath", values.xmlExportOptionsPath);
}

}  // namespace Kavari
