#pragma once

#include "Library/DefaultOptions.h"
#include "Options/Undo/NullableOptionsUndoEvent.h"

#include <Kavari/NullableOptions.h>

/// What a block or a layout sets for itself, over the options of its document.
///
/// Each kind of options has a record, the override, of which every field may be left unspecified; it also lists the
/// fields. Two faces look at the one record: `TNullableOptions`, which tells what is unspecified, and
/// `TNotNullableOptions`, for code that knows complete options only. They are two bases of one object, a
/// `TOptionsCombination`, since the getters of both have the same names.
///
/// Whatever is set, one field or all, replaces the record as a whole: checked before, announced once by the owner,
/// and undone in one step.
namespace Kavari {

/// A field of an override, and the same field in the interfaces of the complete and of the nullable options.
template <auto Member, auto Getter, auto Setter, auto NullableGetter>
struct TOverriddenField {
    static auto& In(auto& record) { return record.*Member; }
    static auto Get(const auto& options) { return std::invoke(Getter, options); }
    static void Set(auto& options, const auto& value) { std::invoke(Setter, options, value); }
    static auto GetNullable(const auto& options) { return std::invoke(NullableGetter, options); }

    /// A number that no enumerator stands for must not get in: no archive would take it.
    static bool HasMeaning(const auto& record) {
        const auto& field = record.*Member;
        if constexpr (std::is_enum_v<std::remove_cvref_t<decltype(*field)>>) {
            return !field || !VObj::EnumValueToName(*field).empty();
        } else {
            return true;
        }
    }
};

/// For the function `Fields` of an override, which calls its argument with all of them.
#define KAVARI_OVERRIDDEN(Name, member) \
    Kavari::TOverriddenField<&CRecord::member, &IComplete::Get##Name, &IComplete::Set##Name, &INullable::Get##Name> {}

/// Leaves a loaded id unspecified that the language library doesn't know: one of them must not make a whole layout
/// unreadable.
template <class T>
void ForgetUnknown(VObj::COptional<T>& id, bool (*isKnown)(T), const VObj::CArchive& archive) {
    if (id && !isKnown(*id)) {
        VObj::WarnAndContinue([&] { archive.RaiseBadArchive(); });
        id.reset();
    }
}

template <class Override>
class TNullableOptions : public Override::INullable, public COwnedOptions {
public:
    using CRecord = Override;
    using IComplete = typename Override::IComplete;

    explicit TNullableOptions(COptionsOwner* optionsOwner) : COwnedOptions(optionsOwner) {}

    decltype(Override::attributes) GetAttributes() const override { return record.attributes; }
    void SetAttributes(decltype(Override::attributes) attributes) override { Set(&Override::attributes, attributes); }

    void Clear() override { Change({}); }
    bool IsEmpty() const override {
        return record.attributes.specified.IsEmpty() &&
               Override::Fields([this](auto... field) { return (!field.In(record).has_value() && ...); });
    }
    bool IsComplete() const override { return IsComplete(record); }
    void SetFrom(const IComplete& source) override { Change(Completed({}, source)); }
    void SetFromPrototype(const IComplete& prototype) override { Change(Completed(record, prototype)); }

    /// Loading is a change like any other; a record that cannot be right changes nothing.
    void Serialize(VObj::CArchive& archive) override {
        Exchange(archive, [&](Override& exchanged) { exchanged.Serialize(archive); });
    }

    /// Replaces the record. One that cannot be right is an internal error.
    void Change(Override changed);

protected:
    Override record;

    /// Replaces the record by one that the function has changed.
    template <class Function>
    void Modify(Function&& function) {
        Override changed = record;
        function(changed);
        Change(std::move(changed));
    }
    template <class T>
    void Set(T Override::*field, const T& value) {
        Modify([&](Override& changed) { changed.*field = value; });
    }

    static bool IsComplete(const Override& filled) {
        return filled.attributes.specified == Override::Switches &&
               Override::Fields([&](auto... field) { return (field.In(filled).has_value() && ...); });
    }

    template <class Function>
    void Exchange(const VObj::CArchive& archive, Function&& serialize) {
        if (archive.IsStoring()) {
            serialize(record);
            return;
        }
        Override loaded = record;
        serialize(loaded);
        archive.Check(Mend(loaded));
        Change(std::move(loaded));
    }

private:
    /// Specifies the rest as it is in the complete options.
    static Override Completed(Override known, const IComplete& rest) {
        const auto attributes = known.attributes.MergedInto(rest.GetAttributes());
        known.attributes = {attributes & Override::Switches, Override::Switches};
        Override::Fields([&](auto... field) { ((field.In(known) = field.In(known).value_or(field.Get(rest))), ...); });
        return known;
    }

    /// Puts values in order that stand for others; answers whether the rest can be right.
    static bool Mend(Override& changed) {
        if constexpr (requires { changed.Mend(); }) {
            if (!changed.Mend()) {
                return false;
            }
        }
        return Override::Fields([&](auto... field) { return (field.HasMeaning(changed) && ...); });
    }
};

template <class Override>
void TNullableOptions<Override>::Change(Override changed) {
    VObj::Verify(Mend(changed));
    if (changed == record) {
        return;
    }
    COptionsOwner* const announcer = GetOwner();
    if (announcer == nullptr) {
        record = std::move(changed);
        return;
    }
    announcer->ChangeOptions([&] {
        if (Undo::IUndoManager* const history = announcer->GetUndoStack()) {
            history->AddEvent(
                VObj::Make<TNullableOptionsUndoEvent<Override>>(announcer->GetOptionsOwnerPlace(), record));
        }
        record = std::move(changed);
    });
}

/// The complete options that an override stands for once every field is specified. `Nullable` is the other face of the
/// same object.
template <class Nullable>
class TNotNullableOptions : public Nullable::IComplete {
public:
    using CRecord = typename Nullable::CRecord;
    using IComplete = typename Nullable::IComplete;
    using CSwitches = std::remove_const_t<decltype(CRecord::Switches)>;

    explicit TNotNullableOptions(Nullable& otherFace) : own(otherFace) {}

    /// Of the switches only those that an owner may set are seen and kept here.
    CSwitches GetAttributes() const override { return own.GetAttributes().MergedInto({}) & CRecord::Switches; }
    void SetAttributes(CSwitches attributes) override {
        own.SetAttributes({attributes & CRecord::Switches, CRecord::Switches});
    }
    /// Specified fields stay as they are.
    void ResetToDefaults() override {
        own.SetFromPrototype(*std::invoke(CRecord::OfDocument, DefaultDocumentOptions()));
    }
    void CopyFrom(const IComplete& source) override { own.SetFrom(source); }

protected:
    Nullable& own;

    template <class T>
    static const T& Specified(const VObj::COptional<T>& field) {
        VObj::Verify(field.has_value());
        return *field;
    }
};

/// An object with both faces, to be used through either interface.
template <class Nullable, class NotNullable>
class TOptionsCombination final : public Nullable, public NotNullable {
public:
    using typename Nullable::CRecord;
    using typename Nullable::IComplete;

    explicit TOptionsCombination(COptionsOwner* optionsOwner = nullptr)
        : Nullable(optionsOwner), NotNullable(static_cast<Nullable&>(*this)) {}

    IComplete* GetNotNullable() override { return this; }
};

}  // namespace Kavari

/// The getter and the setter of a field in either face.
#define KAVARI_NULLABLE_FIELD(Name, member)                                          \
    Kavari::TOptionValue<decltype(CRecord::member)> Get##Name() const override {     \
        return this->record.member;                                                  \
    }                                                                                \
    void Set##Name(Kavari::TOptionValue<decltype(CRecord::member)> value) override { \
        this->Set(&CRecord::member, value);                                          \
    }
#define KAVARI_NOT_NULLABLE_FIELD(Name)                                                     \
    decltype(std::declval<const IComplete&>().Get##Name()) Get##Name() const override {     \
        return Specified(this->own.Get##Name());                                            \
    }                                                                                       \
    void Set##Name(decltype(std::declval<const IComplete&>().Get##Name()) value) override { \
        this->own.Set##Name(value);                                                         \
    }
