#include "Document/Background/BackgroundProcessesManager.h"

#include "Document/Background/BackgroundProcessInitTask.h"
#include "Foundation/Messages.h"
#include "Foundation/Module.h"
#include "Library/KavariLibrary.h"
#include "Library/KavariOptions.h"

#include <Kavari/IDebugOptions.h>
#include <Kavari/IOcrOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ModuleClasses.h>

#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <thread>

namespace Kavari {

using VObj::Verify;

namespace {

/// The executor of this process; null while there is none. One that a forked process finds belongs to the other
/// process, whose threads it needs: it is left as it is.
class CBackgroundExecutorHolder {
public:
    static VObj::CPtr<IBackgroundExecutor> Find() {
        const std::lock_guard lock(guard);
        return VObj::CPtr<IBackgroundExecutor>(owner == getpid() ? executor : nullptr);
    }
    static VObj::CPtr<IBackgroundExecutor> Get() {
        VObj::CPtr<IBackgroundExecutor> found = Find();
        Verify(static_cast<bool>(found));
        return found;
    }
    /// One that can't start its first worker is not kept: the next user tries again.
    template <class Start>
    static VObj::CPtr<IBackgroundExecutor> GetOrStart(Start&& start) {
        const std::lock_guard lock(guard);
        if (!Find()) {
            executor = start().Detach();
            owner = getpid();
            SetBackgroundProcessesStop(Destroy);
        }
        return VObj::CPtr<IBackgroundExecutor>(executor);
    }
    /// Documents may hold it for longer.
    static void Destroy() {
        const std::lock_guard lock(guard);
        if (Find()) {
            VObj::CPtr<IBackgroundExecutor>::Adopt(std::exchange(executor, nullptr))->Stop();
        }
    }

private:
    /// Starting a worker creates objects that may ask for the executor.
    static inline constinit std::recursive_mutex guard;
    static inline constinit IBackgroundExecutor* executor = nullptr;
    /// The process that has started it.
    static inline constinit pid_t owner = 0;
};

/// A program that has the library built in, as tests have, sends its workers to the library's own file.
VObj::CUnicodeString GetLibraryPath() {
    const VObj::CUnicodeString own = GetOwnModuleFileName();
    return own.ends_with(u".so")
               ? own
               : VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"Kavari.Document.so");
}

/// Workers don't train: what one learned the others would not know.
VObj::CPtr<IDocumentOptions> WithoutTraining(IDocumentOptions* options) {
    VObj::CPtr<IDocumentOptions> used(options);
    if (used && used->GetOcrOptions()->GetPatternMode() != TUserPatternMode::DontUseUserPattern) {
        used = VObj::As<IDocumentOptions>(VObj::DuplicateObject(*used));
        used->GetOcrOptions()->SetPatternMode(TUserPatternMode::DontUseUserPattern);
    }
    return used;
}

VObj::CPtr<IBackgroundExecutor> StartFirstWorker(const CWorkerStartInfo& startInfo, IDocumentOptions* options,
                                                 const IDocumentDebugOptions* debugOptions) {
    constexpr int32_t firstProcesses = 1;
    auto executor = VObj::CreateObject<IBackgroundExecutor>(u"Kavari.BackgroundExecutor");
    executor->Initialize(firstProcesses, startInfo);
    const auto task = CreateWorkerStartTask(WithoutTraining(options).Get(), debugOptions);
    VObj::CArray<CProcessingMessage> errors;
    if (!executor->StartProcesses(*task, errors, GetKavariOptions()->GetWaitCallback())) {
        VObj::CArray<VObj::CUnicodeString> texts;
        std::ranges::transform(errors, std::back_inserter(texts), &CProcessingMessage::text);
        VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, VObj::JoinStrings(texts, u"\n"));
    }
    return executor;
}

}  // namespace

VObj::CPtr<IBackgroundProcessesManager> GetBackgroundProcessesManager() {
    return VObj::TSingleton<CBackgroundProcessesManager>::GetInstance();
}

VObj::CPtr<IOtherLibraryInitTask> CreateWorkerStartTask(IDocumentOptions* options,
                                                        const IDocumentDebugOptions* debugOptions) {
    auto task = VObj::CreateObject<IOtherLibraryInitTask>(u"Kavari.OtherLibraryInitTask");
    const VObj::CUnicodeString binaries = VObj::FileSystem::GetBinariesDir();
    task->SetDelayLoadProfile(VObj::FileSystem::MergePath(binaries, u"Kavari.Document.dlp"), binaries, true);
    task->SetLibraryPath(GetLibraryPath());
    for (const VObj::CUnicodeStringView prefix : {u"PdfEngine", u"MorphoRes", u"TechResources"}) {
        task->AddResourcePrefix(GetKavariOptions()->GetAppResourceFolder(), prefix);
    }
    task->SetFirstTask(*VObj::Make<CBackgroundProcessInitTask>(options, debugOptions));
    return task;
}

CBackgroundProcessesManager::CBackgroundProcessesManager() {
    EnsureKavariLibrary();
    if (!CBackgroundExecutorHolder::Find()) {
        SetProcessCount(GetDefaultProcessCount());
    }
}

void CBackgroundProcessesManager::SetProcessCount(int32_t count) {
    Verify(count >= 1 && !CBackgroundExecutorHolder::Find());
    const int32_t forced = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass")->GetParallelProcessesNumber();
    requestedProcessCount = forced >= 1 ? forced : count;
}

void CBackgroundProcessesManager::SetWorkerStartInfo(const CWorkerStartInfo& info) {
    startInfo = info;
    const int32_t forced = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass")->GetParallelSemaphoreNumber();
    if (startInfo.isGiven && forced != -1) {
        startInfo.semaphoreCount = forced;
    }
}

void CBackgroundProcessesManager::StartExecutor(IDocumentOptions* options, const IDocumentDebugOptions* debugOptions) {
    Verify(!CBackgroundExecutorHolder::Find());
    CBackgroundExecutorHolder::GetOrStart([&] { return StartFirstWorker(startInfo, options, debugOptions); });
}

VObj::CPtr<IBackgroundExecutor> CBackgroundProcessesManager::GetExecutor() {
    return CBackgroundExecutorHolder::GetOrStart([&] { return StartFirstWorker(startInfo, nullptr, nullptr); });
}

int32_t CBackgroundProcessesManager::GetDefaultProcessCount() const {
    return std::max(static_cast<int32_t>(std::thread::hardware_concurrency()), 2);
}

void CBackgroundProcessesManager::SetRequestedProcessCount(int32_t count) {
    Verify(count >= 1);
    requestedProcessCount = count;
}

int32_t CBackgroundProcessesManager::QueryExecutorState() const {
    return CBackgroundExecutorHolder::Get()->QueryState();
}

int32_t CBackgroundProcessesManager::GetLiveProcessCount() const {
    return CBackgroundExecutorHolder::Get()->GetProcessCount();
}

void CBackgroundProcessesManager::ChangeProcessCount(int32_t difference) {
    const VObj::CPtr<IBackgroundExecutor> executor = CBackgroundExecutorHolder::Get();
    if (difference > 0) {
        executor->AddProcesses(difference);
    }
    for (; difference < 0; ++difference) {
        executor->RemoveProcess();
    }
}

void CBackgroundProcessesManager::StopAll() {
    CBackgroundExecutorHolder::Destroy();
}

}  // namespace Kavari
