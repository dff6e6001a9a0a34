#pragma once

#include "Foundation/Serialization/BinaryItem.h"
#include "OptionKernel/OptionTable.h"

#include <Kavari/IDocumentOptions.h>

/// The kinds of fields for those parts of the document options that are no option objects. None has settings.
namespace Kavari {

/// An object of the class `Own` that is copied and compared as it is stored. `Get` gives it out, `Clear` is what a
/// reset does to it. Its named form is its own, if it has one, or else its record in Base64.
template <class Own, auto Get, auto Clear>
class TObjectField final : public IFieldKind {
public:
    void Copy(const COptionField&, const COptionSource& source, void* options, OptionParts) const override {
        if (source.options == nullptr) {
            std::invoke(Clear, Object(options));
        } else {
            VObj::CopyObject(Object(source.options), Object(options));
        }
    }
    bool IsEqual(const COptionField&, const void* options, const COptionSource& source) const override {
        return VObj::IsEqualBySerialization(Object(options), Object(source.options));
    }
    void CopyChanges(const COptionField&, const COptionSource& before, const COptionSource& source, void* options,
                     OptionParts) const override {
        const auto own = [](const void* from) -> Own& { return dynamic_cast<Own&>(Object(from)); };
        own(options).CopyChanges(own(before.options), own(source.options));
    }
    void Serialize(const COptionField&, VObj::CArchive& archive, const COptionTarget& target,
                   OptionParts) const override {
        archive.Serialize(Object(target.options));
    }
    void Serialize(const COptionField& field, CArchiveNode& node, const COptionTarget& target,
                   OptionParts) const override {
        auto& object = Object(target.options);
        if (auto* const withNamedForm = dynamic_cast<ISerializable*>(&object)) {
            node.SerializeObject(field.ItemName(), *withNamedForm);
        } else {
            CBinaryItem item{object};
            node.SerializeValue(field.ItemName(), item);
        }
    }

private:
    static auto& Object(const void* options) {
        return *std::invoke(Get, *static_cast<const IDocumentOptions*>(options));
    }
};

/// A part that the class `Root` stores by functions of its own. It has no defaults: a reset clears it.
template <class Root, auto Clear, auto Repeat, auto Store, auto StoreNamed>
class TOwnField final : public IFieldKind {
public:
    void Copy(const COptionField&, const COptionSource&, void* options, OptionParts) const override {
        std::invoke(Clear, Owner(options));
    }
    void CopyChanges(const COptionField&, const COptionSource& before, const COptionSource& source, void* options,
                     OptionParts) const override {
        const auto owner = [](const void* from) -> const Root& { return Owner(const_cast<void*>(from)); };
        std::invoke(Repeat, Owner(options), owner(before.options), owner(source.options));
    }
    void Serialize(const COptionField&, VObj::CArchive& archive, const COptionTarget& target,
                   OptionParts) const override {
        std::invoke(Store, Owner(target.options), archive);
    }
    void Serialize(const COptionField&, CArchiveNode& node, const COptionTarget& target, OptionParts) const override {
        std::invoke(StoreNamed, Owner(target.options), node);
    }

private:
    static Root& Owner(void* options) { return static_cast<Root&>(*static_cast<IDocumentOptions*>(options)); }
};

template <class Kind>
inline constexpr Kind PartFieldKind{};

/// The row of such a part. Without a name its items stand among those of the root.
template <class Kind>
constexpr COptionField PartField(const char16_t* item = u"") {
    COptionField field;
    field.kind = &PartFieldKind<Kind>;
    field.item = item;
    field.isSetting = false;
    field.optionsType = &Detail::TypeTag<IDocumentOptions>;
    return field;
}

}  // namespace Kavari
