#include "Background/Worker.h"

#include "Background/Frames.h"
#include "Background/OtherLibraryInitTask.h"

#include <Kavari/ErrorText.h>

#include <VObj/Archive/StoredObjects.h>

#include <chrono>

namespace Kavari {

namespace {

/// Passes on to the host what a task says, and sees to it that the host hears something each second.
class CHostCallback final : public IGenericTaskCallback {
public:
    explicit CHostCallback(int hostSocket) : host(hostSocket) {}

    void ProcessMessages() override { IsCancelled(); }
    bool IsCancelled() override {
        const auto now = CClock::now();
        if (now - lastSign >= std::chrono::seconds(1)) {
            Send(EFrame::Alive);
        }
        isCancelled = isCancelled || IsCancelFrameThere(host);
        return isCancelled;
    }
    void SetProgress(int32_t newPercent) override {
        if (std::exchange(percent, newPercent) != newPercent) {
            Send(EFrame::Progress, newPercent);
        }
    }
    void SetExtraData(VObj::CPtr<VObj::IObject> data) override { Send(EFrame::Extra, 0, PackObject(data.Get())); }
    void OnTaskStarted() override { IsCancelled(); }
    void OnTaskPhase(bool) override { IsCancelled(); }
    void OnTaskFinished() override {}

private:
    using CClock = std::chrono::steady_clock;

    const int host;
    bool isCancelled = false;
    int32_t percent = 0;
    CClock::time_point lastSign = CClock::now();

    void Send(EFrame kind, int32_t value = 0, const VObj::CBytes& bytes = {}) {
        lastSign = CClock::now();
        isCancelled = !SendFrame(host, kind, value, bytes) || isCancelled;
    }
};

void RunStartTask(std::span<const uint8_t> bytes, int host) {
    COtherLibraryInitTask task;
    VObj::LoadStoredBytes(task, bytes, u"the start of a background process");
    CHostCallback callback(host);
    task.Run(callback);
}

VObj::CBytes PackCaught() {
    const auto pack = [](const std::exception& exception) {
        return StoredBy([&](VObj::CArchive& archive) {
            CErrorText error = MakeErrorText(exception);
            SerializeErrorText(archive, error);
        });
    };
    try {
        throw;
    } catch (const std::exception& exception) {
        return pack(exception);
    } catch (...) {
        return pack(std::bad_exception());
    }
}

}  // namespace

void CWorker::Run(int socket) {
    host = socket;
    CFrame frame;
    while (ReceiveFrame(host, frame)) {
        Answer(std::move(frame));
    }
    sessions.clear();
}

void CWorker::Answer(CFrame frame) {
    switch (frame.kind) {
        case EFrame::Start:
            Start(frame);
            break;
        case EFrame::OpenSession:
            OpenSession(frame);
            break;
        case EFrame::CloseSession:
            sessions.erase(frame.value);
            SendFrame(host, EFrame::Closed);
            break;
        case EFrame::Task:
            RunTask(std::move(frame));
            break;
        default:  // a wish to cancel that came too late
            break;
    }
}

void CWorker::Start(const CFrame& frame) {
    try {
        if (!frame.bytes.empty()) {
            RunStartTask(frame.bytes, host);
        }
        SendFrame(host, EFrame::Ready);
    } catch (...) {
        SendFrame(host, EFrame::Failed, 0, PackCaught());
    }
}

void CWorker::OpenSession(const CFrame& frame) {
    CContext& session = sessions[frame.value];
    try {
        VObj::CMemoryFile file(frame.bytes, u"the context of background tasks");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        RunStartTask(archive.Load<VObj::CBytes>(), host);
        archive.Serialize(session.object);
    } catch (...) {
        session.error = PackCaught();
    }
}

void CWorker::RunTask(CFrame frame) {
    const CContext& session = sessions[frame.value];
    if (session.error) {
        SendFrame(host, EFrame::Failed, 0, *session.error);
        return;
    }
    VObj::CPtr<IGenericTask> task;
    VObj::CBytes result;
    EFrame answer = EFrame::Done;
    try {
        task = UnpackObject<IGenericTask>(std::move(frame.bytes), u"a background task");
        CHostCallback callback(host);
        task->Run(session.object, callback);
        result = PackObject(task.Get());
    } catch (...) {
        answer = EFrame::Failed;
        result = PackCaught();
    }
    SendFrame(host, answer, task ? static_cast<int32_t>(task->GetState()) : 0, result);
}

}  // namespace Kavari
