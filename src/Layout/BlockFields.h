#pragma once

#include "Layout/BlockNotifications.h"
#include "Layout/Undo/BlockBaseUndoEvent.h"
#include "Options/Nullable/OptionsOwner.h"

#include <tuple>

/// The fields of a block, and the one rule by which they change.
///
/// Each kind of block has a plain record of its fields, which also lists them, in the order in which they are undone:
///
///     struct CSeparatorFields {
///         int32_t attribute1 = 0;
///         int32_t attribute3 = -1;
///
///         static constexpr auto GetTable() {
///             return std::tuple(TBlockField{&CSeparatorFields::attribute1},
///                               TBlockField{&CSeparatorFields::attribute3, TBlockChangeKind::Data, 1, ...});
///         }
///     };
///
/// The block has a `TBlockFields` of it, whose `Set` is all that a setter does. Loading and undoing set the fields in
/// the same way, without what rules the block's own setters add.
namespace Kavari {

/// What loading a record from before the field existed does to the field.
enum class EOlderRecord {
    KeepsValue,
    /// It gets its first value back; nobody hears of it.
    ResetsValue,
};

template <class Record, class T>
struct TBlockField {
    T Record::*member;
    TBlockChangeKind kind = TBlockChangeKind::Data;
    /// The version of the stored record that the field came with.
    int32_t since = 0;
    EOlderRecord older = EOlderRecord::KeepsValue;
};

class CBlockFieldsBase : public COwnedOptions {
public:
    /// Null once the block is gone, and for fields that never had one.
    CBlockImpl* GetBlock() const noexcept;

protected:
    explicit CBlockFieldsBase(CBlockImpl* block);

    /// Null while changes aren't recorded.
    Undo::IUndoManager* GetUndoStack() const;
};

/// A change of a block's fields: the whole record as it was before.
template <class Record>
class TBlockFieldsUndoEvent final : public CBlockBaseUndoEvent {
public:
    TBlockFieldsUndoEvent(const CBlockImpl& block, const Record& recordBefore)
        : CBlockBaseUndoEvent(block), record(recordBefore) {}

    void Apply() override;

private:
    const Record record;
};

/// Fields of a block, or of something that belongs to it. Each class of record stands once in a block.
template <class Record>
class TBlockFields final : public CBlockFieldsBase {
public:
    explicit TBlockFields(CBlockImpl* block, Record initial = {})
        : CBlockFieldsBase(block), record(std::move(initial)) {}

    const Record* operator->() const noexcept { return &record; }

    /// Unless the value is the current one: tells the listeners before, keeps the record for undo, assigns, and tells
    /// the listeners after.
    template <class T>
    void Set(T Record::*member, const std::type_identity_t<T>& value) {
        if (!IsSame(record.*member, value)) {
            Replace(member, value);
        }
    }
    /// The same for a value that counts as another one in any case.
    template <class T>
    void Replace(T Record::*member, std::type_identity_t<T> value) {
        Change(member, [&](T& current) { current = std::move(value); });
    }
    /// The same for a part of a value. What listeners make of the other parts before the change stays.
    template <class T, class Action>
    void Edit(T Record::*member, Action&& edit) {
        T edited = record.*member;
        edit(edited);
        if (!IsSame(record.*member, edited)) {
            Change(member, edit);
        }
    }
    /// Sets each field, one after the other.
    void SetAll(const Record& values) {
        ForEachField([&](const auto& field) { Set(field.member, values.*field.member); });
    }

    /// Writes the fields in the order of the table, or reads all of them and then sets them. The version is that of the
    /// record. What was read is damaged unless `isValid` accepts it.
    template <class Check>
    void Serialize(VObj::CArchive& archive, int32_t version, Check&& isValid) {
        std::apply([&](const auto&... fields) { SerializeFields(archive, version, isValid, fields...); },
                   Record::GetTable());
    }
    void Serialize(VObj::CArchive& archive, int32_t version) { Serialize(archive, version, AcceptAll); }
    /// The same for some of the fields, in the order given.
    template <class... T>
    void SerializeSome(VObj::CArchive& archive, int32_t version, T Record::*... members) {
        SerializeFields(archive, version, AcceptAll, Describe(members)...);
    }

    static constexpr auto AcceptAll = [](const Record&) { return true; };

private:
    Record record;

    template <class T, class Action>
    void Change(T Record::*member, Action&& change) {
        CBlockNotifyHelper scope(GetBlock(), Describe(member).kind);
        if (Undo::IUndoManager* const history = GetUndoStack()) {
            history->AddEvent(VObj::Make<TBlockFieldsUndoEvent<Record>>(*GetBlock(), record));
        }
        change(record.*member);
        scope.Close();
    }

    template <class Visitor>
    static void ForEachField(Visitor&& visitor) {
        std::apply([&](const auto&... fields) { (visitor(fields), ...); }, Record::GetTable());
    }
    template <class T>
    static TBlockField<Record, T> Describe(T Record::*member) {
        TBlockField<Record, T> found{member};
        ForEachField([&]<class Other>(const TBlockField<Record, Other>& field) {
            if constexpr (std::same_as<T, Other>) {
                found = field.member == member ? field : found;
            }
        });
        return found;
    }

    template <class Check, class... T>
    void SerializeFields(VObj::CArchive& archive, int32_t version, Check&& isValid,
                         const TBlockField<Record, T>&... fields) {
        if (archive.IsStoring()) {
            (SerializeValue(archive, record.*fields.member), ...);
            return;
        }
        Record loaded = record;
        ((version >= fields.since ? SerializeValue(archive, loaded.*fields.member) : void()), ...);
        archive.Check(isValid(std::as_const(loaded)));
        const auto take = [&](const auto& field) {
            if (version < field.since && field.older == EOlderRecord::ResetsValue) {
                record.*field.member = Record().*field.member;
            } else {
                Set(field.member, loaded.*field.member);
            }
        };
        (take(fields), ...);
    }
    /// Enumerations are stored as plain numbers: a value that is unknown here may have a meaning elsewhere.
    template <class T>
    static void SerializeValue(VObj::CArchive& archive, T& value) {
        if constexpr (std::is_enum_v<T>) {
            auto number = static_cast<int32_t>(value);
            archive.Serialize(number);
            value = static_cast<T>(number);
        } else {
            archive.Serialize(value);
        }
    }
    /// A number that cannot be compared is no change. Objects are compared by what they are.
    template <class T>
    static bool IsSame(const T& a, const T& b) {
        if constexpr (std::floating_point<T>) {
            return !(a < b) && !(b < a);
        } else if constexpr (requires { a->IsEqual(*b); }) {
            return a == b || (a && b && a->IsEqual(*b));
        } else {
            return a == b;
        }
    }
};

template <class Record>
void TBlockFieldsUndoEvent<Record>::Apply() {
    constexpr bool isToldAsOne = requires {
        Record::IsToldAsOneWhenUndone;
    };
    CBlockNotificationScope scope(isToldAsOne ? &GetBlock() : nullptr);
    const CUndoStackGroup group(GetOwner().GetUndoStack());
    GetOwner().template GetOwned<TBlockFields<Record>>().SetAll(record);
    scope.Close();
}

}  // namespace Kavari
