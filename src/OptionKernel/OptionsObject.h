#pragma once

#include "OptionKernel/FieldKinds.h"
#include "OptionKernel/OptionsNotify.h"

#include <Kavari/Options.h>

#include <memory>

namespace Kavari {

/// What every option object does with its table of fields. Each operation is one change of the object, announced
/// once, however many fields it touches; storing is none. The default object is asked for once in each operation,
/// and an owner hands that of a child on to it.
class COptionsObject : public COptionsNotify,
                       public ISerializable,
                       public IInternalOptionsReset,
                       public IDebugOptionObject {
public:
    using COptionsNotify::COptionsNotify;

    void Serialize(VObj::CArchive& archive) override { SerializeParts(archive, AllParts); }
    void Serialize(CArchiveNode& node) override { SerializeParts(node, AllParts); }
    bool IsDefault() const final { return IsLike(DefaultSource()); }
    void Reset() override;
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) final;

    void CopyParts(const COptionSource& source, OptionParts parts);
    /// Takes over what `source` has changed since it was like `before`. Both are objects.
    void CopyChanges(const COptionSource& before, const COptionSource& source, OptionParts parts);
    void SerializeParts(VObj::CArchive& archive, OptionParts parts);
    void SerializeParts(CArchiveNode& node, OptionParts parts);
    /// Compares with the defaults, each field as its row says.
    virtual bool IsLike(const COptionSource& defaults) const;
    /// The same with the built-in values.
    bool IsNew() const { return IsLike({.values = BuiltInValues().get()}); }
    bool ProcessFields(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output,
                       const COptionSource& defaults);

protected:
    enum class EStoredForm { Binary, Named };

    virtual const COptionTable& Table() const = 0;
    virtual COptionTarget Target() = 0;
    /// The record that `Reset` takes its values from.
    virtual std::shared_ptr<const void> BuiltInValues() const = 0;
    virtual COptionSource DefaultSource() const = 0;
    /// Runs after every load, inside its change.
    virtual void AfterLoad(int32_t /*version*/, EStoredForm /*form*/) {}

    /// Compares all fields, whatever their rows say of the defaults.
    bool AreFieldsEqual(const COptionSource& other) const;

private:
    const void* Options() const { return const_cast<COptionsObject*>(this)->Target().options; }
    template <class Archive>
    void SerializeFields(Archive& archive, OptionParts parts, EStoredForm form);
};

/// The base of an option class: its interface and the record that holds its fields. OptionTable.h begins with how to
/// write one.
template <class OptionsInterface, class OptionValues>
class TOptions : public COptionsObject, public OptionsInterface {
public:
    using IInterface = OptionsInterface;

    explicit TOptions(COptionsNotify* notifyParent = nullptr) : COptionsObject(notifyParent) {}

    void ResetToDefaults() override { CopyParts(DefaultSource(), AllParts); }
    // Both read the other object through its getters, whatever its class.
    void CopyFrom(const OptionsInterface& other) { CopyParts({.options = &other}, AllParts); }
    bool IsEqual(const OptionsInterface& other) const { return AreFieldsEqual({.options = &other}); }

protected:
    using CValues = OptionValues;
    using CFields = TOptionFields<IInterface, CValues>;

    CValues values;

    /// The object in the host's default document options that this one takes its defaults from.
    virtual const OptionsInterface* Defaults() const = 0;
    /// What `Reset` restores, where that differs from the values of a new object.
    virtual CValues BuiltIn() const { return {}; }

    /// The body of a setter.
    template <class T>
    void Assign(T& field, const T& value) {
        if (!(field == value)) {
            T changed = value;  // before a listener can change what `value` refers to
            const COptionsNotifySender sender(*this);
            field = std::move(changed);
        }
    }

private:
    COptionTarget Target() override { return {static_cast<OptionsInterface*>(this), &values}; }
    std::shared_ptr<const void> BuiltInValues() const override { return std::make_shared<const CValues>(BuiltIn()); }
    COptionSource DefaultSource() const override {
        const OptionsInterface* const defaults = Defaults();
        VObj::Verify(defaults != nullptr);
        return {.options = defaults};
    }
};

/// Defines the getter and the setter of a field.
#define KAVARI_OPTION_FIELD(Name, member) KAVARI_CHECKED_OPTION_FIELD(Name, member, true)
/// The same with a condition on `value` that callers must keep.
#define KAVARI_CHECKED_OPTION_FIELD(Name, member, condition)                         \
    Kavari::TOptionValue<decltype(CValues::member)> Get##Name() const override {     \
        return this->values.member;                                                  \
    }                                                                                \
    void Set##Name(Kavari::TOptionValue<decltype(CValues::member)> value) override { \
        VObj::Verify(condition);                                                     \
        this->Assign(this->values.member, value);                                    \
    }

}  // namespace Kavari
