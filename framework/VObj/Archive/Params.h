#pragma once

#include <VObj/Archive/Archive.h>

/// Parameters as objects. A component that others drive by parameters describes each set of them as a plain record with
/// a `Serialize` function; the template makes an object of it that is created by name, handed on, stored and
/// duplicated:
///
///     struct CTableParams {
///         bool singleLines = false;
///
///         /// Version 0, the fields.
///         void Serialize(VObj::CArchive& archive) {
///             archive.SerializeVersion(0);
///             archive.Serialize(singleLines);
///         }
///         friend bool operator==(const CTableParams&, const CTableParams&) = default;
///     };
///     using ITableParams = VObj::TParams<CTableParams>;
///
///     VObj::Creatable<ITableParams>(u"Component.TableParams"),  // in the component's Registry.cpp
///
/// A record may hold that name itself, as `ClassName`: `VObj::Creatable<ITableParams>()`. Records that hold objects are
/// compared by `IsEqualBySerialization`.
namespace VObj {

template <class Record>
struct TRecordName {};
template <class Record>
requires requires { Record::ClassName; }
struct TRecordName<Record> {
    static constexpr const char16_t* ClassName = Record::ClassName;
};

template <class Record>
class TParams : public virtual IObject, public TRecordName<Record> {
public:
    Record values;

    TParams() = default;
    explicit TParams(Record initial) : values(std::move(initial)) {}

    void Serialize(CArchive& archive) override { archive.Serialize(values); }
};

}  // namespace VObj
