#pragma once

#include <Kavari/IDocumentPages.h>
#include <Kavari/IKavariOptions.h>

namespace Kavari {

/// Says what is to be done to the pictures of an operation's pages.
class IImageOperationDataProvider : public virtual VObj::IObject {
public:
    /// Fills the parameters for a page, which is held. False for a page whose picture is to stay as it is.
    virtual bool FillParameters(IDocumentPage& page, IImageOperationData& parameters) = 0;
};

/// How an operation went so far. Hosts know the numbers.
///
///     Cancelled           its callback has stopped it
///     PagesSkipped        a page needed nothing, or could not be processed
///     NothingChanged      every page is as it was
///     SynthesisRequired   a page needs document synthesis now
VOBJ_ENUM(TDocumentOperationFlag, 4, Cancelled, PagesSkipped, NothingChanged, SynthesisRequired);
using CDocumentOperationFlags = VObj::CEnumSet<TDocumentOperationFlag>;

struct CDocumentOperationCounts {
    int32_t completed = 0;
    int32_t remaining = 0;

    friend bool operator==(const CDocumentOperationCounts&, const CDocumentOperationCounts&) = default;
};

/// Hears what becomes of the pages of an operation, on the host's thread and from inside a call of the operation. What
/// it throws comes out of that call, once all is in order.
class IDocumentOperationListener : public virtual VObj::IObject {
public:
    /// After each step, also when the counts are as before.
    virtual void OnCountsChanged(const CDocumentOperationCounts& counts) = 0;
    virtual void OnPageStarted(IDocumentPage& page) = 0;
    /// Also for a page whose turn is yet to come, since the operation was stopped or paused.
    virtual void OnPageFinished(IDocumentPage& page) = 0;
    /// Errors and warnings of a page, before it is finished. The code says what a tip is about; hosts know the numbers.
    virtual void OnPageMessage(IDocumentPage& page, const CProcessingMessage& message, int32_t code) = 0;
    /// What is being worked on, as a place on the page: 0, 1 or 2 says how.
    virtual void OnPageProcessRect(IDocumentPage& page, int32_t kind, const VObj::CRect& rect) = 0;
    virtual void OnPageProgress(IDocumentPage& page, int32_t percent) = 0;
};

/// Whom an operation talks to, and where it works. The objects may be null.
struct CDocumentOperationSettings {
    VObj::CPtr<IProcessingCallback> callback = nullptr;
    /// Without a listener the first error of a page is raised as ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK.
    VObj::CPtr<IDocumentOperationListener> listener = nullptr;
    /// Called while worker processes are being stopped.
    VObj::CPtr<IWaitCallback> waitCallback = nullptr;
    /// Whether worker processes do the work instead of the caller's thread.
    bool usesWorkers = false;
};

/// Work on some pages of a document, made by its processor (IDocumentProcessor.h). It has no thread of its own:
///
///     operation->AddPages(pages);
///     operation->Start({.callback = callback, .listener = listener, .usesWorkers = true});
///     while (operation->IsStarted() && !operation->IsCompleted()) {
///         if (operation->Process()) { ... nothing to do at the moment ... }
///     }
///     operation->Stop();
///
/// "Kavari.DocumentOperationWaiter" does the middle part. A page is locked while it is in work. What goes wrong with a
/// page is told to the listener and kept with the page, and the work goes on. All else that fails is raised, when
/// everything is in order again: the operation may go on, or be stopped. Whoever has started it has to stop it.
class IDocumentOperation : public virtual VObj::IObject {
public:
    /// Pages that are there already are passed over. They may be added at any time.
    virtual void AddPages(const CDocumentPagesArray& pages) = 0;
    /// Begins, with the first step.
    virtual void Start(const CDocumentOperationSettings& settings) = 0;
    /// Takes back what is left and keeps what was done. The operation may be started again, for the pages left.
    virtual void Stop() = 0;
    /// One step, of half a second at most unless a page takes longer in this process. True when there is nothing more
    /// to do at the moment. A call from inside another one does nothing and answers false.
    virtual bool Process() = 0;

    /// The page's turn comes before all others, also before those that were given here earlier. With `dedicate` a
    /// worker process is started for it.
    virtual void PrioritizePage(IDocumentPage& page, bool dedicate) = 0;
    /// The pages leave the operation, unless they are being worked on, and may be added again. To be called while it is
    /// started.
    virtual void RemovePages(const CDocumentPagesArray& pages) = 0;

    /// No further page is begun. Calling this while paused, or `Resume` while not, is an internal error.
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    /// Whether some pages are still in work.
    virtual bool HasPendingWorkWhilePaused() const = 0;
    virtual bool IsPausedAndIdle() const = 0;

    virtual bool IsStarted() const = 0;
    /// Whether no page is left.
    virtual bool IsCompleted() const = 0;
    /// Whether the page is in work.
    virtual bool ContainsPage(const IDocumentPage& page) const = 0;
    virtual CDocumentOperationCounts GetCounts() const = 0;
    virtual CDocumentOperationFlags GetOperationFlags() const = 0;
    virtual CDocumentPagesArray GetCompletedPages() const = 0;
};

/// "Kavari.DocumentOperationWaiter"
class IDocumentOperationWaiter : public virtual VObj::IObject {
public:
    /// Returns when all pages of a started operation are done, or its callback has stopped it. It is still to be
    /// stopped otherwise. While workers have its pages from other operations of the document, those go on, too.
    virtual void WaitForCompletion(IDocumentOperation& operation) = 0;
};

}  // namespace Kavari
