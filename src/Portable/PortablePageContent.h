#pragma once

#include "Document/Page/BatchPage.h"
#include "Library/CreatablePropertySet.h"

#include <AuxInfo/IDocumentAuxData.h>
#include <Kavari/IPageObjects.h>
#include <Kavari/Layout/ILayout.h>
#include <Kavari/PortableParts.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace Kavari {

/// What the page's PDF file says of it.
class CPortablePageAuxData final : public IPortablePageAuxData {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortablePageAuxData";

    CPortablePageAuxData() = default;
    CPortablePageAuxData(VObj::CPtr<CBufferedObject> auxData, int32_t index)
        : stored(std::move(auxData)), pageIndex(index) {}

    VObj::CPtr<AuxInfo::IPageAuxData> GetPageAuxData() override;
    int32_t GetAuxDataPageIndex() const override { return pageIndex; }
    void SetPageAuxData(VObj::CPtr<AuxInfo::IPageAuxData> auxData, int32_t index) override;

    /// Null for none.
    const VObj::CPtr<CBufferedObject>& GetStored() const noexcept { return stored; }

    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CPtr<CBufferedObject> stored;
    /// Null until somebody asks for it.
    VObj::CPtr<AuxInfo::IPageAuxData> live;
    int32_t pageIndex = -1;
};

class CPortablePropertySet final : public IPortablePropertySet {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortablePropertySet";

    CPortablePropertySet() : properties(VObj::Make<CCreatablePropertySet>()) {}
    explicit CPortablePropertySet(const IPropertySet& source)
        : properties(VObj::Make<CCreatablePropertySet>(source)) {}

    VObj::CPtr<IPropertySet> GetPropertySet() const override { return properties; }
    void SetPropertySet(const IPropertySet& source) override {
        properties = VObj::Make<CCreatablePropertySet>(source);
    }

    /// Version 0, the set.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(*properties);
    }

private:
    VObj::CPtr<CCreatablePropertySet> properties;
};

/// All that analysis and recognition found, each item in stored form until somebody asks for it.
class CPortablePageOcrData final : public IPortablePageOcrData {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortablePageOcrData";

    CPortablePageOcrData() = default;
    /// The page must be held.
    explicit CPortablePageOcrData(CBatchPage& page);

    VObj::CPtr<ILayout> GetLayout() override;
    VObj::CPtr<IPropertySet> GetLayoutProperties() override;
    VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() override;
    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override;
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override;
    VObj::CPtr<IPropertySet> GetSynthesisData() override;
    VObj::CPtr<IPageObjects> GetPageObjects() override;
    VObj::CPtr<VObj::IObject> GetStoredData() override { return FindObject(TDocumentPageDataType::PageStoredData); }

    /// Each of the class that belongs there.
    const CBufferedPageItems& GetItems() const noexcept { return items; }
    /// Null for an item that isn't there; later calls answer the same object.
    VObj::CPtr<VObj::IObject> FindObject(TDocumentPageDataType type);

    void Serialize(VObj::CArchive& archive) override;

private:
    /// Without those that the page has not.
    CBufferedPageItems items;
    std::map<TDocumentPageDataType, VObj::CPtr<VObj::IObject>> objects;

    void LoadOldVersion(VObj::CArchive& archive, int32_t version);
};

}  // namespace Kavari
