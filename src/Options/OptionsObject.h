#pragma once

#include "Options/OptionTable.h"
#include "Options/OptionsNotify.h"

#include <Kavari/Options.h>

namespace Kavari {

/// What every option object does with its table of fields. Each operation is one change of the
/// object, announced once, however many fields it touches; storing is none.
class COptionsObject : public COptionsNotify,
                       public ISerializable,
                       public IInternalOptionsReset,
                       public IDebugOptionObject {
public:
    using COptionsNotify::COptionsNotify;

    void Serialize(VObj::CArchive& archive) override { SerializeParts(archive, AllParts); }
    void Serialize(CArchiveNode& node) override { SerializeParts(node, AllParts); }
    bool IsDefault() const override;
    void Reset() override;
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) override;
    void ResetPartsToDefaults(uint32_t parts);

protected:
    enum class EStoredForm { Binary, Named };

    virtual const COptionTable& Table() const = 0;
    /// This object as its own options interface.
    virtual void* Options() = 0;
    virtual void* Values() = 0;
    virtual const void* BuiltInValues() const = 0;
    /// The same interface of the default object. It is asked once in each operation.
    virtual const void* DefaultOptions() const = 0;
    /// Runs after every load, inside its change.
    virtual void AfterLoad(int32_t /*version*/, EStoredForm /*form*/) {}

    void CopyFields(const void* source, uint32_t parts);
    bool AreFieldsEqual(const void* other) const;
    void SerializeParts(VObj::CArchive& archive, uint32_t parts);
    void SerializeParts(CArchiveNode& node, uint32_t parts);

private:
    const void* Options() const { return const_cast<COptionsObject*>(this)->Options(); }
    bool IsFieldDefault(const COptionField& field, const void* defaults) const;
    void FillAbsent(const COptionField& field);
    template <class Archive>
    void LoadOrStore(const COptionField& field, Archive& archive, int32_t version, int32_t since);
};

/// The base of an option class: its interface and the record that holds its fields, each with its
/// built-in value. The class adds a getter and a setter for each field, its table, and the way to
/// its default object:
///
///     struct CTextDocumentOptionsValues {
///         VObj::CEnumSet<TTextDocumentOptions> attributes{TTextDocumentOptions::RunLexicalAnalysis};
///         int32_t alternativesQuality = 50;
///     };
///     class CTextDocumentOptions final : public TOptions<ITextDocumentOptions, CTextDocumentOptionsValues> {
///     public:
///         using TOptions::TOptions;
///         KAVARI_OPTION_FIELD(Attributes, attributes)
///         KAVARI_OPTION_FIELD(AlternativesQuality, alternativesQuality)
///         ...
///
/// A new object holds the built-in values; `ResetToDefaults` takes those of the default object.
template <class OptionsInterface, class OptionValues>
class TOptions : public COptionsObject, public OptionsInterface {
public:
    explicit TOptions(COptionsNotify* notifyParent = nullptr) : COptionsObject(notifyParent) {}

    void ResetToDefaults() override { ResetPartsToDefaults(AllParts); }
    /// Both read the other object through its getters, whatever its class.
    void CopyFrom(const OptionsInterface& other) { CopyFields(&other, AllParts); }
    bool IsEqual(const OptionsInterface& other) const { return AreFieldsEqual(&other); }

protected:
    using IInterface = OptionsInterface;
    using CValues = OptionValues;
    using CFields = TOptionFields<IInterface, CValues>;

    CValues values;

    virtual const OptionsInterface& Defaults() const = 0;

    /// The body of a plain setter.
    template <class T>
    void Assign(T& field, const T& value) {
        if (!(field == value)) {
            T changed = value;  // before a listener can change what `value` refers to
            const COptionsNotifySender sender(*this);
            field = std::move(changed);
        }
    }

private:
    void* Options() override { return static_cast<OptionsInterface*>(this); }
    void* Values() override { return &values; }
    const void* DefaultOptions() const override { return &Defaults(); }
    const void* BuiltInValues() const override {
        static const auto* const builtIn = new OptionValues;  // lives as long as the process
        return builtIn;
    }
};

/// Defines the getter and the plain setter of a field; a setter with checks is written out.
#define KAVARI_OPTION_FIELD(Name, member)                                            \
    Kavari::TOptionValue<decltype(CValues::member)> Get##Name() const override {     \
        return this->values.member;                                                  \
    }                                                                                \
    void Set##Name(Kavari::TOptionValue<decltype(CValues::member)> value) override { \
        this->Assign(this->values.member, value);                                    \
    }

}  // namespace Kavari
