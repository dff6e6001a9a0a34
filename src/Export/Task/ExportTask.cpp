#include "Export/Task/ExportTask.h"

#include "Document/Read/PageDataImpl.h"
#include "Document/Read/PageForParams.h"

namespace Kavari {

namespace {

constexpr CPageDataTypes TextData{TDocumentPageDataType::Layout, TDocumentPageDataType::TextStorage,
                                  TDocumentPageDataType::TextVariantsStorage, TDocumentPageDataType::LayoutProperties,
                                  TDocumentPageDataType::PageStructure};

class CExportTaskCallback final : public Export::IExportPageTaskCallback {
public:
    explicit CExportTaskCallback(IGenericTaskCallback& taskCallback) : callback(taskCallback) {}

    bool IsCancelled() override { return callback.IsCancelled(); }

private:
    IGenericTaskCallback& callback;
};

}  // namespace

void CExportTask::PrepareFromPage(CBatchPage& page) {
    VObj::Verify(page.GetId() == pageTask->GetPageId());
    SetPage(page, true, pageTask->NeedsLayoutAndText() ? TextData : CPageDataTypes());
}

void CExportTask::Serialize(VObj::CArchive& archive) {
    VObj::Verify(archive.IsLoading() || pageTask);
    SerializePage(archive);
    archive.Serialize(pageTask);
    archive.Check(static_cast<bool>(pageTask));
}

void CExportTask::WorkOnPage(IGenericTaskCallback& callback) {
    VObj::Verify(!pageTask->IsRunBlocked());
    CBatchPageDataTranslator translator(GetPage(), VObj::Make<CPageForParams>(GetPage(), GetContext().GetSessions()),
                                        TextData, GetContext().GetDocumentData());
    CExportTaskCallback taskCallback(callback);
    pageTask->ProcessPage(*VObj::Make<CPageDataImpl>(translator, &GetContext().GetSessions()), taskCallback);
}

}  // namespace Kavari
