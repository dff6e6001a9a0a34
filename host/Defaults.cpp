/// What this host wants to be otherwise in every new document.

#include <Kavari/Export/IExcelExportOptions.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IHtmlExportOptions.h>
#include <Kavari/IKavariInitParams.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Host {

using namespace Kavari;

namespace {

class CHostParams final : public IKavariInitParams {
public:
    /// One wants to reckon with the table of a bill, and a page in a browser has headings and lists, but no feet of
    /// the paper between its texts.
    void AdjustDefaultDocumentOptions(IDocumentOptions& options) override {
        IExcelExportOptions* const sheets = options.GetExportOptions()->GetExcelOptions();
        sheets->SetAttributes(sheets->GetAttributes().Add(TExcelExportOptions::ConvertStringsToNumbers));
        IHtmlExportOptions* const web = options.GetExportOptions()->GetHtmlOptions();
        web->SetAttributes(web->GetAttributes()
                               .Add(THtmlExportOptions::UseDocumentStructure)
                               .Add(THtmlExportOptions::KeepTextAndBackgroundColor)
                               .Set(THtmlExportOptions::KeepRunningTitles, false));
    }
};

}  // namespace

static constinit const VObj::CClassEntry classes[] = {VObj::Creatable<CHostParams>(u"Kavari.KavariInitParams")};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Host
