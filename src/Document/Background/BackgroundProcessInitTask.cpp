/// The stored form:
///
///     initialisation parameters   their own form
///     engine options              their own form; both are loaded into the objects of the process
///     has options                 bool; without options neither of the next two is there
///     debug options, options      objects
///     state                       int32

#include "Document/Background/BackgroundProcessInitTask.h"

#include "Foundation/Module.h"
#include "Library/EngineTools.h"
#include "Library/KavariActualInitParams.h"
#include "Library/KavariLibrary.h"
#include "Library/KavariOptions.h"

#include <Kavari/IDocument.h>
#include <Kavari/IDocumentOperation.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

/// Passes on nothing but that the work is to stop.
class CWarmupCallbackAdapter final : public IProcessingCallback {
public:
    explicit CWarmupCallbackAdapter(IGenericTaskCallback& taskCallback) : callback(taskCallback) {}

    void ProcessMessages() override {}
    bool IsCancelled() override { return callback.IsCancelled(); }
    void SetProgress(int32_t) override {}
    void ReportMessage(const CProcessingMessage&) override {}
    void BeginStage() override {}
    void EndStage() override {}

private:
    IGenericTaskCallback& callback;
};

/// Reads and synthesises a small page in a document that goes again.
void WarmUp(const IDocumentOptions& options, IGenericTaskCallback& taskCallback) {
    using Flag = TDocumentSettingsFlag;
    const auto document = VObj::CreateObject<IDocument>(u"Kavari.Document");
    document->SetSettingsFlags({Flag::NoUserInteraction, Flag::RetryWhenBusy, Flag::SingleUser});
    document->Create(VObj::TempFile::NewDirInDir(FileSystem::GetVirtualRootDir(), u"tmp"));
    const CDocumentFilesHolder<IDocument> closing(document);
    VObj::CopyObject(options, document->GetOptions());

    const auto callback = VObj::Make<CWarmupCallbackAdapter>(taskCallback);
    const auto operation = document->GetProcessor().CreateRecognizeAnalyzeOperation({}, nullptr);
    operation->AddPages(document->GetProcessor().AddImageFiles({GetWarmUpImage(options)}, {.callback = callback}));
    const VObj::CRollback stopping([&] { VObj::WarnAndContinue([&] { operation->Stop(); }); });
    operation->Start({.callback = callback});
    VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter")->WaitForCompletion(*operation);
    document->GetProcessor().SynthesizePages(document->GetPages().GetAllPages(), callback.Get());
}

}  // namespace

CBackgroundProcessInitTask::CBackgroundProcessInitTask(IDocumentOptions* documentOptions,
                                                       const IDocumentDebugOptions* documentDebugOptions)
    : options(documentOptions) {
    VObj::Verify((documentOptions == nullptr) == (documentDebugOptions == nullptr));
    if (documentDebugOptions != nullptr) {
        debugOptions = VObj::As<IDocumentDebugOptions>(VObj::DuplicateObject(*documentDebugOptions));
    }
}

void CBackgroundProcessInitTask::Serialize(VObj::CArchive& archive) {
    VObj::TSingleton<CKavariActualInitParams>::GetInstance()->Serialize(archive);
    GetKavariOptions()->Serialize(archive);
    bool hasOptions = static_cast<bool>(options);
    archive.Serialize(hasOptions);
    if (hasOptions) {
        archive.Serialize(debugOptions, options);
        archive.Check(debugOptions && options);
    } else {
        debugOptions = nullptr;
        options = nullptr;
    }
    archive.Serialize(state);
}

void CBackgroundProcessInitTask::Work(IGenericTaskCallback& callback) {
    EnsureKavariLibrary();
    if (options && !callback.IsCancelled()) {
        // A worker that isn't warm reads pages all the same.
        VObj::Swallow<VObj::CException>([&] { WarmUp(*options, callback); });
    }
}

VObj::CUnicodeString GetWarmUpImage(const IDocumentOptions& options) {
    const VObj::CUnicodeString folder = GetModuleSharedFilesFolder(
        u"Kavari.WarmUpData", FileSystem::MergePath(FileSystem::GetBinariesDir(), u"Kavari.WarmUp"));
    const VObj::CArray<FileSystem::CEntry> files = FileSystem::List(folder);
    for (const VObj::CUnicodeString& language : options.GetOcrOptions()->GetLanguage().GetLanguageNames()) {
        for (const FileSystem::CEntry& file : files) {
            if (file.name.starts_with(language + u".")) {
                return FileSystem::MergePath(folder, file.name);
            }
        }
    }
    return FileSystem::MergePath(folder, u"English.png");
}

}  // namespace Kavari
