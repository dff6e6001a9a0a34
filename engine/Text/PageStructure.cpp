#include "Text/PageStructure.h"

namespace TextLayout {

void CPageStructure::Bind(VObj::CPtr<ITextStorage> storage, VObj::CPtr<IDocumentGlobalData> data) {
    VObj::Verify(!IsReady() && storage && data);
    texts = std::move(storage);
    globalData = std::move(data);
}

void CPageStructure::Detach() {
    texts = nullptr;
    globalData = nullptr;
}

CPageStructureContent CPageStructure::GetContent() const {
    VObj::Verify(IsReady());
    CPageStructureContent present = content;
    const auto isGone = [this](const CStructureEntry& entry) { return !texts->FindElement(entry.text); };
    std::erase_if(present.leading, isGone);
    std::erase_if(present.trailing, isGone);
    for (CStructureElement& element : present.elements) {
        for (auto& item : element.items) {
            std::erase_if(item, isGone);
        }
    }
    return present;
}

/// Whether none of the text's paragraphs was read elsewhere.
bool CPageStructure::IsWhole(const CStructureEntry& entry) const {
    const auto text = VObj::As<IText>(texts->FindElement(entry.text));
    const auto isOutside = [&](const auto& paragraph) {
        return FindFirstRect(*paragraph) && !entry.Includes(*paragraph);
    };
    return !text || std::ranges::none_of(text->GetParagraphs(), isOutside);
}

void CPageStructure::SetContent(CPageStructureContent newContent) {
    if (newContent != content) {
        content = std::move(newContent);
        const VObj::CPtr<CPageStructure> kept(this);  // a listener may let go of the last reference
        listeners.Send([this](IPageStructureListener& listener) { listener.OnPageStructureChanged(*this); });
    }
}

VObj::COptional<CStructurePlace> CPageStructure::Find(const VObj::CGuid& id) const {
    const auto indexOf = [](const auto& array, const auto& element) {
        return static_cast<int32_t>(&element - array.data());
    };
    const CPageStructureContent present = GetContent();
    for (const CStructureElement& element : present.elements) {
        for (const auto& item : element.items) {
            const auto found = std::ranges::find(item, id, &CStructureEntry::text);
            if (found != item.end() && IsWhole(*found)) {
                return CStructurePlace{indexOf(present.elements, element), indexOf(element.items, item),
                                       indexOf(item, *found)};
            }
        }
    }
    return std::nullopt;
}

void CPageStructure::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        archive.Serialize(page, content);
    } else {
        const auto loadedPage = archive.Load<Kavari::CStoredPageId>();
        auto loadedContent = archive.Load<CPageStructureContent>();
        page = loadedPage;
        SetContent(std::move(loadedContent));
    }
}

}  // namespace TextLayout
