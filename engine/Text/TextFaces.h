#pragma once

#include "Text/TextStorage.h"

/// What callers get of an element: an object that keeps the storage and asks it anew for the element at each call.
namespace TextLayout {

template <class Interface, class Value, EElementKind Kind>
class TFace : public Interface {
public:
    TFace(CTextStorage& usedStorage, const VObj::CGuid& elementId) : storage(&usedStorage), id(elementId) {}

    ITextStorage& GetStorage() const override { return *storage; }
    VObj::CGuid GetId() const override { return id; }
    EElementKind GetKind() const override { return Kind; }
    bool IsDeleted() const override { return ValueOf<Value>(storage->Find(id)) == nullptr; }

protected:
    const VObj::CPtr<CTextStorage> storage;
    const VObj::CGuid id;

    /// Valid until the next change.
    const Value& Get() const {
        const Value* const value = ValueOf<Value>(storage->Find(id));
        VObj::Verify(value != nullptr);
        return *value;
    }
};

VObj::CPtr<IPageElement> MakeFace(CTextStorage& storage, const VObj::CGuid& id, const CElement& element);
VObj::CPtr<ITextTable> MakeTableFace(CTextStorage& storage, const VObj::CGuid& id);

}  // namespace TextLayout
