/// The stored forms. What a PDF file says of a page:
///
///     version       1
///     data          buffered object or none; before version 1 the object itself, or none
///     page index    int32
///
/// What was recognised, where an item that the page has not is a buffered object that holds nothing:
///
///     version       3
///     items         a buffered object each, in the order of `StoredItems`
///
/// Before version 3 the items are objects without their class names, in the order of `OldItems`: those up to the page
/// objects, the languages from version 1 on and the stored data from version 2 on.

#include "Portable/PortablePageContent.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using Item = TDocumentPageDataType;

static constexpr Item StoredItems[] = {Item::Layout,
                                       Item::LayoutProperties,
                                       Item::TextStorage,
                                       Item::TextVariantsStorage,
                                       Item::PageStructure,
                                       Item::DocumentSynthesisData,
                                       Item::PageObjects,
                                       Item::PageStoredData,
                                       Item::OcrLanguagesStorage};
static constexpr Item OldItems[] = {
    Item::Layout,        Item::LayoutProperties,      Item::TextStorage, Item::TextVariantsStorage,
    Item::PageStructure, Item::DocumentSynthesisData, Item::PageObjects, Item::OcrLanguagesStorage,
    Item::PageStoredData};

// What the PDF file says

VObj::CPtr<AuxInfo::IPageAuxData> CPortablePageAuxData::GetPageAuxData() {
    if (!live && stored && stored->HasObject()) {
        live = VObj::As<AuxInfo::IPageAuxData>(stored->CreateObject());
        VObj::Verify(static_cast<bool>(live));
    }
    return live;
}

void CPortablePageAuxData::SetPageAuxData(VObj::CPtr<AuxInfo::IPageAuxData> auxData, int32_t index) {
    VObj::Verify(static_cast<bool>(auxData));
    stored = VObj::Make<CBufferedObject>(auxData.Get());
    live = std::move(auxData);
    pageIndex = index;
}

void CPortablePageAuxData::Serialize(VObj::CArchive& archive) {
    if (archive.SerializeVersion(1) == 0) {
        VObj::CPtr<AuxInfo::IPageAuxData> loaded;
        archive.Serialize(loaded);
        stored = VObj::Make<CBufferedObject>(loaded.Get());
    } else {
        archive.Serialize(stored);
    }
    archive.Serialize(pageIndex);
    if (archive.IsLoading()) {
        archive.Check(!stored || !stored->HasObject() || stored->GetClassName() == u"Brisca.PageAuxData");
        live = nullptr;
    }
}

// What was recognised

CPortablePageOcrData::CPortablePageOcrData(CBatchPage& page) {
    for (const Item type : StoredItems) {
        const auto item = page.GetItemBuffered(type);
        if (item && item->HasObject()) {
            items[type] = item;
        }
    }
}

VObj::CPtr<VObj::IObject> CPortablePageOcrData::FindObject(Item type) {
    const auto item = items.find(type);
    if (item == items.end()) {
        return nullptr;
    }
    VObj::CPtr<VObj::IObject>& object = objects[type];
    if (!object) {
        object = item->second->CreateObject();
    }
    return object;
}

VObj::CPtr<ILayout> CPortablePageOcrData::GetLayout() {
    return VObj::As<ILayout>(FindObject(Item::Layout));
}

VObj::CPtr<IPropertySet> CPortablePageOcrData::GetLayoutProperties() {
    return VObj::As<IPropertySet>(FindObject(Item::LayoutProperties));
}

VObj::CPtr<TextLayout::ITextStorage> CPortablePageOcrData::GetTextStorage() {
    return VObj::As<TextLayout::ITextStorage>(FindObject(Item::TextStorage));
}

VObj::CPtr<TextLayout::ITextVariantsStorage> CPortablePageOcrData::GetTextVariantsStorage() {
    return VObj::As<TextLayout::ITextVariantsStorage>(FindObject(Item::TextVariantsStorage));
}

VObj::CPtr<TextLayout::IPageStructure> CPortablePageOcrData::GetPageStructure() {
    return VObj::As<TextLayout::IPageStructure>(FindObject(Item::PageStructure));
}

VObj::CPtr<IPropertySet> CPortablePageOcrData::GetSynthesisData() {
    return VObj::As<IPropertySet>(FindObject(Item::DocumentSynthesisData));
}

VObj::CPtr<IPageObjects> CPortablePageOcrData::GetPageObjects() {
    return VObj::As<IPageObjects>(FindObject(Item::PageObjects));
}

void CPortablePageOcrData::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(3);
    if (archive.IsStoring()) {
        CBufferedObject nothing;
        for (const Item type : StoredItems) {
            const auto item = items.find(type);
            archive.Serialize(item != items.end() ? *item->second : nothing);
        }
        return;
    }
    items.clear();
    objects.clear();
    if (version < 3) {
        LoadOldVersion(archive, version);
        return;
    }
    for (const Item type : StoredItems) {
        const auto item = VObj::Make<CBufferedObject>();
        archive.Serialize(*item);
        if (item->HasObject()) {
            archive.Check(item->GetClassName() == GetObjectItem(type).className);
            items[type] = item;
        }
    }
}

void CPortablePageOcrData::LoadOldVersion(VObj::CArchive& archive, int32_t version) {
    constexpr std::size_t countInFirstVersion = 7;
    for (const Item type : std::span(OldItems).first(countInFirstVersion + static_cast<std::size_t>(version))) {
        const auto object = VObj::CreateObject<VObj::IObject>(GetObjectItem(type).className);
        archive.Serialize(*object);
        items[type] = VObj::Make<CBufferedObject>(object.Get());
    }
}

}  // namespace Kavari
