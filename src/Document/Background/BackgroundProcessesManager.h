#pragma once

#include <Kavari/IBackgroundProcessesManager.h>

namespace Kavari {

/// One for the process, with one executor at a time. Its settings have no lock: a host sets them up before the work
/// begins.
class CBackgroundProcessesManager final : public IBackgroundProcessesManager {
public:
    CBackgroundProcessesManager();

    void SetProcessCount(int32_t count) override;
    void SetWorkerStartInfo(const CWorkerStartInfo& info) override;
    const CWorkerStartInfo& GetWorkerStartInfo() const override { return startInfo; }
    void StartExecutor(IDocumentOptions* options, const IDocumentDebugOptions* debugOptions) override;
    VObj::CPtr<IBackgroundExecutor> GetExecutor() override;
    int32_t GetDefaultProcessCount() const override;
    int32_t GetRequestedProcessCount() const override { return requestedProcessCount; }
    void SetRequestedProcessCount(int32_t count) override;
    int32_t QueryExecutorState() const override;
    int32_t GetLiveProcessCount() const override;
    void ChangeProcessCount(int32_t difference) override;
    void StopAll() override;

private:
    CWorkerStartInfo startInfo;
    int32_t requestedProcessCount = 1;
};

VObj::CPtr<IBackgroundProcessesManager> GetBackgroundProcessesManager();

/// What a worker does before anything else: it loads this library with the settings of this process. With options it
/// also reads a small page.
VObj::CPtr<IOtherLibraryInitTask> CreateWorkerStartTask(IDocumentOptions* options,
                                                        const IDocumentDebugOptions* debugOptions);

}  // namespace Kavari
