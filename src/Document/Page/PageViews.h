#pragma once

#include "Document/Page/BatchPage.h"

#include <Kavari/IDocumentPageWarnings.h>

/// What hosts see of the values in a page's record: small objects that are made when they are asked for, keep the page
/// alive and answer what its record says at the moment.
namespace Kavari {

/// An event as hosts see it, whichever it is.
template <class Interface>
class TEventView : public Interface {
public:
    VObj::CUnicodeString GetUserName() const override { return Event().User().userName; }
    VObj::CUnicodeString GetWorkstationName() const override { return Event().User().workstationName; }
    VObj::CUnicodeString GetSessionId() const override { return Event().User().sessionId; }
    VObj::CTime GetTime() const override { return Event().Time(); }

protected:
    virtual CBatchEvent Event() const = 0;
};

/// One of the events in the page's record.
class CBatchPageEventImpl final : public TEventView<IDocumentPageEvent> {
public:
    using CSelect = CBatchEvent (*)(const CBatchPageAttributes&);

    CBatchPageEventImpl(CBatchPage& shownPage, CSelect selectEvent) : page(&shownPage), select(selectEvent) {}

private:
    const VObj::CPtr<CBatchPage> page;
    const CSelect select;

    CBatchEvent Event() const override { return select(page->GetAttributes()); }
};

class CRecognizePageEventImpl final : public TEventView<IRecognizePageEvent> {
public:
    explicit CRecognizePageEventImpl(CBatchPage& shownPage) : page(&shownPage) {}

    int32_t GetRecognitionCount() const override { return page->GetAttributes().recognitionEvent.recognitionCount; }
    TFontDetectionMode GetFontDetectionMode() const override {
        return page->GetAttributes().recognitionEvent.fontDetectionMode;
    }

private:
    const VObj::CPtr<CBatchPage> page;

    CBatchEvent Event() const override { return page->GetAttributes().recognitionEvent.event; }
};

/// Who holds the page. Asking about a deleted page is an internal error.
class CBatchPageLockInfo final : public TEventView<IDocumentPageEvent> {
public:
    explicit CBatchPageLockInfo(CBatchPage& shownPage) : page(&shownPage) {}

private:
    const VObj::CPtr<CBatchPage> page;

    CBatchEvent Event() const override { return page->GetLockRecord(); }
};

/// How a page was made ("Kavari.CreatePageEvent"). This one is a copy: it can be stored and passed on without the page.
class CBatchPageCreateEventImpl final : public TEventView<ICreatePageEvent> {
public:
    CBatchPageCreateEventImpl() = default;
    explicit CBatchPageCreateEventImpl(CBatchPageCreateEvent shownEvent) : event(std::move(shownEvent)) {}

    TPageCreationKind GetCreationKind() const override { return event.creationKind; }
    VObj::CUnicodeString GetSourceFilePath() const override { return event.sourceFilePath; }
    int32_t GetSourceFileIndex() const override { return event.sourceFileIndex; }
    CSourceImageParams GetSourceImageParams() const override { return event.sourceImageParams; }
    VObj::COptional<int32_t> GetStorageMode() const override { return event.storageMode; }
    int32_t GetTextLayerType() const override { return event.textLayerType; }

    /// Version 0, the record.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(event);
    }

private:
    CBatchPageCreateEvent event;

    CBatchEvent Event() const override { return event.event; }
};

/// The warnings of a page, to be read and changed.
class CBatchPageWarningsImpl final : public IDocumentPageWarnings {
public:
    explicit CBatchPageWarningsImpl(CBatchPage& shownPage) : page(&shownPage) {}

    int32_t GetCount() const override { return static_cast<int32_t>(Warnings().size()); }
    IDocumentPageWarning* GetAt(int32_t index) const override {
        Check(index);
        return Warnings()[static_cast<std::size_t>(index)].Get();
    }
    void RemoveAt(int32_t index) override {
        Check(index);
        page->Edit([=](CBatchPageAttributes& record) { record.warnings.erase(record.warnings.begin() + index); });
    }
    void RemoveAll() override {
        page->Edit([](CBatchPageAttributes& record) { record.warnings.clear(); });
    }
    void Add(VObj::CUnicodeStringView text) override {
        const auto warning = VObj::Make<CBatchPageWarning>(text);
        page->Edit([&](CBatchPageAttributes& record) { record.warnings.push_back(warning); });
    }

private:
    const VObj::CPtr<CBatchPage> page;

    const CPageWarnings& Warnings() const { return page->GetAttributes().warnings; }
    void Check(int32_t index) const { VObj::Verify(index >= 0 && index < GetCount()); }
};

}  // namespace Kavari
