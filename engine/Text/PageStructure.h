#pragma once

#include <Kavari/ListenerList.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>

namespace TextLayout {

class CPageStructure final : public IPageStructure {
public:
    void SetPage(Kavari::CStoredPageId newPage) override { page = newPage; }
    Kavari::CStoredPageId GetPage() const override { return page; }

    void Bind(VObj::CPtr<ITextStorage> storage, VObj::CPtr<IDocumentGlobalData> data) override;
    void Detach() override;
    bool IsReady() const override { return static_cast<bool>(texts); }

    CPageStructureContent GetContent() const override;
    void SetContent(CPageStructureContent newContent) override;
    VObj::COptional<CStructurePlace> Find(const VObj::CGuid& id) const override;

    void AddListener(IPageStructureListener& listener, int32_t priority) override { listeners.Add(listener, priority); }
    void RemoveListener(IPageStructureListener& listener) override { listeners.Remove(listener); }

    /// Version 0, the page, the content.
    void Serialize(VObj::CArchive& archive) override;

private:
    Kavari::CStoredPageId page;
    CPageStructureContent content;
    VObj::CPtr<ITextStorage> texts;
    VObj::CPtr<IDocumentGlobalData> globalData;
    Kavari::CListenerList<IPageStructureListener, Kavari::ESendMode::Snapshot> listeners;

    bool IsWhole(const CStructureEntry& entry) const;
};

}  // namespace TextLayout
