#include "Export/BatchExporter.h"
#include "Export/ClipboardExporter.h"
#include "Export/DebugEntryPoints.h"
#include "Export/PagesSplits.h"
#include "Export/Params/PictureParamsConverter.h"
#include "Export/Task/ExportTask.h"
#include "Export/TrackedChanges.h"
#include "Export/TwoStage/ExportPagePreprocessor.h"
#include "Export/TwoStage/ExportPdfFileMerger.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry exportClasses[] = {
    VObj::Creatable<CBatchExporter>(u"Kavari.DocumentExporter", VObj::EStoredData::Refused),
    VObj::Creatable<CClipboardExporter>(u"Kavari.ClipboardExporter", VObj::EStoredData::Refused),
    VObj::Singleton<CDebugEntryPoints>(u"Kavari.DebugOptionsClass"),
    VObj::Creatable<CExportTask>(u"Kavari.ExportTask"),
    VObj::Creatable<CExportPagePreprocessedData>(),
    VObj::Creatable<CExportPagePreprocessor>(u"Kavari.ExportPagePreprocessor"),
    VObj::Creatable<CExportPdfFileMerger>(u"Kavari.ExportPdfFileMerger"),
    VObj::Creatable<CPictureParamsConverter>(u"Kavari.PictureParamsConverter", VObj::EStoredData::Refused),
    VObj::Creatable<CTrackChangesIntroPage>(u"Kavari.TrackChangesIntroPage", VObj::EStoredData::Refused),
    VObj::Creatable<CFileOnBlankPageSplit>(u"Kavari.FileOnBlankPageSplit"),
    VObj::Creatable<CFilePerPageSplit>(u"Kavari.FilePerPageSplit"),
    VObj::Creatable<CSingleFileSplit>(u"Kavari.SingleFileSplit"),
    VObj::Creatable<CWithImageFileNamesSplit>(u"Kavari.WithImageFileNamesSplit"),
};
VOBJ_MODULE_CLASSES(exportClasses);

}  // namespace Kavari
