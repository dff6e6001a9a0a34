/*
 * Offers one creatable task whose behaviour is chosen beforehand with SetTrouble. Prepare fills in
 * a missing amount and notes the process, then Work acts out the trouble, and Serialize carries
 * the outcome between processes.
 */
#include "module/samples/Workload/ITroubledTask.h"

#include <Kavari/GenericTask.h>

#include <VObj/Archive/Archive.h>
#include <VObj/Modules/ModuleMain.h>

#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <memory>
#include <thread>

/// Tasks for worker processes, good and bad.
VOBJ_MODULE();

namespace Tests {

class CTroubledTask final : public Kavari::CGenericTask, public ITroubledTask {
public:
    void SetTrouble(ETrouble newTrouble, int32_t newAmount) override {
        trouble = newTrouble;
        amount = newAmount;
    }
    void SetNeededMemory(int64_t bytes) override { neededMemory = bytes; }
    int64_t GetNeededMemory() const override { return neededMemory; }
    int32_t GetAmount() const override { return amount; }
    std::size_t GetFilledSize() const override { return filling.size(); }
    int32_t GetProcess() const override { return process; }

    // The needed memory is not stored, so a newly created task that loads a record still reports
    // 0.
    void Serialize(VObj::CArchive& archive) override {
        archive.Serialize(state, trouble, amount, process, filling);
        // Fails only while loading an Unreadable task that has a process id. Before Prepare the id
        // is 0, so the task itself can still be read; its results cannot.
        archive.Check(archive.IsStoring() || trouble != ETrouble::Unreadable || process == 0);
    }

protected:
    bool Prepare(VObj::CPtr<VObj::IObject> context) override {
        // An amount of 0 counts as unset: with a lender of 5, a task with 0 gets 5 and a task with
        // 3 keeps 3.
        if (const auto lender = VObj::As<ITroubledTask>(context); lender && amount == 0) {
            amount = lender->GetAmount();
        }
        process = getpid();
        return true;
    }

    void Work(Kavari::IGenericTaskCallback& callback) override {
        switch (trouble) {
            case ETrouble::Fill:
                filling.resize(static_cast<std::size_t>(amount), 1);
                break;
            case ETrouble::Work:
                WorkFor(std::chrono::milliseconds(amount), callback);
                break;
            case ETrouble::Crash:
                std::abort();
                break;
            case ETrouble::Exit:
                // Ends the process at once with status 3, without exit handlers or flushing of
                // streams.
                _exit(3);
            case ETrouble::Hang:
                for (;;) {
                    // pause() returns after a handled signal, hence the loop around it.
                    pause();
                }
            case ETrouble::Stop:
                // SIGSTOP cannot be caught. If the process is continued later, Work returns
                // normally.
                std::raise(SIGSTOP);
                break;
            case ETrouble::EatMemory:
                for (VObj::CArray<std::unique_ptr<char[]>> memory;;) {  // takes addresses, but no memory of the machine
                    // Asks for 64 MiB a turn and leaves the bytes unwritten. The loop has no end
                    // of its own; a failed allocation leaves it by an exception.
                    memory.push_back(std::make_unique_for_overwrite<char[]>(64 << 20));
                }
            case ETrouble::Raise:
                VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"the page");
            default:
                break;
        }
    }

private:
    ETrouble trouble = ETrouble::None;
    int32_t amount = 0;
    int32_t process = 0;
    int64_t neededMemory = 0;
    VObj::CBytes filling;

    static void WorkFor(std::chrono::milliseconds time, Kavari::IGenericTaskCallback& callback) {
        const auto begin = std::chrono::steady_clock::now();
        callback.SetProgress(50);
        // The extra data is a separate task with the amount 7, handed over before the wait so that
        // it is there while the work still runs.
        auto note = VObj::Make<CTroubledTask>();
        note->amount = 7;
        callback.SetExtraData(note);
        // Cancelling is noticed between sleeps of 200 microseconds, not at the end of the whole
        // time.
        while (std::chrono::steady_clock::now() - begin < time && !callback.IsCancelled()) {
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    }
};

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CTroubledTask>(u"Workload.Task"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Tests
