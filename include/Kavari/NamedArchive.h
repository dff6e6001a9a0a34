#pragma once

#include <Kavari/OptionalEnumSet.h>
#include <Kavari/ValueText.h>

#include <VObj/Archive/Archive.h>

/// The hierarchical form of options and profiles, which XML and JSON texts are written from.
///
/// An archive turns a text into a tree of named values and back; all else happens on the tree. As
/// with the binary archive, one function describes a record for both directions:
///
///     void Serialize(CArchiveNode& node) {
///         node.SerializeVersion(2);
///         node.SerializeValue(u"quality", quality);
///         node.SerializeObject(u"pictures", *pictures);
///     }
///
/// Every item is written, also one that equals its default. When a text is read, a missing item
/// leaves its field as it is, an unknown one is passed over, and one that its field refuses raises
/// ERR_BAD_ARCHIVE with the item's name.
namespace Kavari {

/// What a type looks like in the tree:
///
///     static bool Write(const T& value, CNamedValue& named);
///     static bool Read(const CNamedValue& named, T& value);
///
/// `Write` answers false for a value that has no name, which is then left out, `Read` for a tree
/// that holds none of the type; the value then stays as it was. Reading may build on what it was.
template <class T>
struct TNamedForm;

enum class EValueKind { Object, Collection, Text, Int, Bool };

/// One value of the tree with its name. Only JSON texts tell all kinds apart. In XML a value with
/// others inside is a collection when each is named "item", and else an object; any other is a text.
struct CNamedValue {
    VObj::CUnicodeString name;
    EValueKind kind = EValueKind::Object;
    /// Of a text, and of a number or a switch as it is written.
    VObj::CUnicodeString text;
    /// Of an object, found by their names, or of a collection, in order and all named "item".
    std::vector<CNamedValue> items;
    /// Of an object that wrote one.
    std::optional<int32_t> version;

    CNamedValue() = default;
    explicit CNamedValue(VObj::CUnicodeStringView valueName) : name(valueName) {}

    /// Adds an item, unless its value has no name; answers whether it did.
    template <class T>
    bool Add(VObj::CUnicodeStringView itemName, const T& value) {
        CNamedValue item(itemName);
        const bool hasForm = TNamedForm<T>::Write(value, item);
        if (hasForm) {
            items.push_back(std::move(item));
        }
        return hasForm;
    }
    /// The first item of that name.
    const CNamedValue* Find(VObj::CUnicodeStringView itemName) const {
        const auto found = std::ranges::find(items, itemName, &CNamedValue::name);
        return found != items.end() ? &*found : nullptr;
    }

    bool IsScalar() const noexcept { return kind != EValueKind::Object && kind != EValueKind::Collection; }
    /// Whether it can be an object or a collection. One without items can be either, whatever it looks like.
    bool CanBe(EValueKind wanted) const noexcept {
        const bool isBlank = text.find_first_not_of(u" \t\r\n") == VObj::CUnicodeString::npos;
        return kind == wanted || (items.empty() && isBlank);
    }

    friend bool operator==(const CNamedValue&, const CNamedValue&) = default;
};

/// "Kavari.XmlArchive" and "Kavari.JsonArchive". Any text and any number of items survive the way
/// through a file.
class IArchive : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString Write(const CNamedValue& root) = 0;
    /// Raises ERR_BAD_ARCHIVE with the archive's name for a text that is not well formed, that has
    /// another root, or that is nested deeper than any the engine writes.
    virtual CNamedValue Read(VObj::CUnicodeStringView text, VObj::CUnicodeStringView rootName,
                             VObj::CUnicodeStringView archiveName) = 0;
};

class CArchiveNode;

/// An object with a named form.
class ISerializable {
public:
    virtual ~ISerializable() = default;
    virtual void Serialize(CArchiveNode& node) = 0;
    /// Whether all that the named form holds equals the defaults.
    virtual bool IsDefault() const = 0;
};

/// A place in the tree where an object stores its fields, or loads them from.
class CArchiveNode {
public:
    static CArchiveNode Storing(CNamedValue& value) { return {value, &value}; }
    static CArchiveNode Loading(const CNamedValue& value) { return {value, nullptr}; }

    bool IsStoring() const noexcept { return stored != nullptr; }

    /// As in the binary archive. An object without a version is of the current one, since parts of
    /// a text may have been written by hand.
    int32_t SerializeVersion(int32_t current);

    /// Reads or writes a field in its type's form; answers whether it was found or written. With an
    /// empty name its items stand in this node.
    template <class T>
    bool SerializeValue(VObj::CUnicodeStringView name, T& field) {
        if (IsStoring()) {
            return name.empty() ? TNamedForm<T>::Write(field, *stored) : stored->Add(name, field);
        }
        const CNamedValue* const found = name.empty() ? &value : value.Find(name);
        if (found != nullptr && !TNamedForm<T>::Read(*found, field)) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, found->name);
        }
        return found != nullptr;
    }
    /// The same for an object, which is visited unless its item is missing.
    bool SerializeObject(VObj::CUnicodeStringView name, ISerializable& object) { return SerializeValue(name, object); }

private:
    const CNamedValue& value;
    CNamedValue* stored;

    CArchiveNode(const CNamedValue& usedValue, CNamedValue* storedValue) : value(usedValue), stored(storedValue) {}
};

inline int32_t CArchiveNode::SerializeVersion(int32_t current) {
    if (IsStoring()) {
        stored->version = current;
    }
    const int32_t version = value.version.value_or(current);
    if (version < 0) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, value.name);
    }
    if (version > current) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE_VERSION, value.name);
    }
    return version;
}

/// A single value is written as its text.
template <class T>
struct TNamedForm {
    static bool Write(const T& value, CNamedValue& named) {
        named.kind = std::same_as<T, int32_t> ? EValueKind::Int
                     : std::same_as<T, bool>  ? EValueKind::Bool
                                              : EValueKind::Text;
        named.text = TValueText<T>::Write(value);
        return !VObj::NamedEnum<T> || !named.text.empty();
    }
    static bool Read(const CNamedValue& named, T& value) {
        const auto read = named.IsScalar() ? TValueText<T>::Read(named.text) : std::nullopt;
        value = read.value_or(value);
        return read.has_value();
    }
};

/// A character stands for itself; settings list its code.
template <>
struct TNamedForm<char16_t> {
    static bool Write(char16_t value, CNamedValue& named) {
        named.kind = EValueKind::Text;
        named.text.assign(1, value);
        return true;
    }
    static bool Read(const CNamedValue& named, char16_t& value) {
        const bool isCharacter = named.IsScalar() && named.text.size() == 1;
        value = isCharacter ? named.text.front() : value;
        return isCharacter;
    }
};

/// Objects and records that describe their own named form.
template <class T>
requires requires(T& value, CArchiveNode& node) {
    value.Serialize(node);
}
struct TNamedForm<T> {
    static bool Write(const T& value, CNamedValue& named) {
        CArchiveNode node = CArchiveNode::Storing(named);
        const_cast<T&>(value).Serialize(node);
        return true;
    }
    static bool Read(const CNamedValue& named, T& value) {
        if (!named.CanBe(EValueKind::Object)) {
            return false;
        }
        CArchiveNode node = CArchiveNode::Loading(named);
        value.Serialize(node);
        return true;
    }
};

/// A collection; elements without a name are left out.
template <class T>
struct TNamedForm<VObj::CArray<T>> {
    static bool Write(const VObj::CArray<T>& value, CNamedValue& named) {
        named.kind = EValueKind::Collection;
        for (const T& element : value) {
            named.Add(u"item", element);
        }
        return true;
    }
    static bool Read(const CNamedValue& named, VObj::CArray<T>& value) {
        if (!named.CanBe(EValueKind::Collection)) {
            return false;
        }
        VObj::CArray<T> read;
        for (const CNamedValue& item : named.items) {
            if (!TNamedForm<T>::Read(item, read.emplace_back())) {
                return false;
            }
        }
        value = std::move(read);
        return true;
    }
};

/// A collection of objects with the items "key" and "value".
template <class Key, class T>
struct TNamedForm<VObj::CMap<Key, T>> {
    static bool Write(const VObj::CMap<Key, T>& value, CNamedValue& named) {
        named.kind = EValueKind::Collection;
        for (const auto& [key, element] : value) {
            CNamedValue entry(u"item");
            if (entry.Add(u"key", key) && entry.Add(u"value", element)) {
                named.items.push_back(std::move(entry));
            }
        }
        return true;
    }
    static bool Read(const CNamedValue& named, VObj::CMap<Key, T>& value) {
        if (!named.CanBe(EValueKind::Collection)) {
            return false;
        }
        VObj::CMap<Key, T> read;
        for (const CNamedValue& item : named.items) {
            const CNamedValue* const storedKey = item.Find(u"key");
            const CNamedValue* const storedValue = item.Find(u"value");
            Key key{};
            T element{};
            if (storedKey == nullptr || storedValue == nullptr || !TNamedForm<Key>::Read(*storedKey, key) ||
                !TNamedForm<T>::Read(*storedValue, element) || !read.emplace(key, std::move(element)).second) {
                return false;
            }
        }
        value = std::move(read);
        return true;
    }
};

/// An object that holds the value as "obj", or nothing when there is none.
template <class T>
struct TNamedForm<VObj::COptional<T>> {
    static bool Write(const VObj::COptional<T>& value, CNamedValue& named) {
        return !value || named.Add(u"obj", *value);
    }
    static bool Read(const CNamedValue& named, VObj::COptional<T>& value) {
        if (!named.CanBe(EValueKind::Object)) {
            return false;
        }
        VObj::COptional<T> read;
        if (const CNamedValue* const held = named.Find(u"obj"); held != nullptr) {
            read = value.value_or(T{});
            if (!TNamedForm<T>::Read(*held, *read)) {
                return false;
            }
        }
        value = std::move(read);
        return true;
    }
};

/// A collection of the members' names. An object with the collections "clear" and "set" changes
/// what the field holds; it is read but never written.
template <VObj::NamedEnum T>
struct TNamedForm<VObj::CEnumSet<T>> {
    using Set = VObj::CEnumSet<T>;
    using Members = VObj::CArray<T>;

    static bool Write(const Set& value, CNamedValue& named) {
        Members members;
        value.ForEach([&](T member) { members.push_back(member); });
        return TNamedForm<Members>::Write(members, named);
    }
    static bool Read(const CNamedValue& named, Set& value) {
        if (named.kind != EValueKind::Object) {
            return ReadMembers(&named, value);
        }
        Set cleared;
        Set added;
        const bool isRead = ReadMembers(named.Find(u"clear"), cleared) && ReadMembers(named.Find(u"set"), added);
        value = isRead ? (value - cleared) | added : value;
        return isRead;
    }

private:
    static bool ReadMembers(const CNamedValue* named, Set& value) {
        Members members;
        if (named != nullptr && !TNamedForm<Members>::Read(*named, members)) {
            return false;
        }
        value = {};
        for (const T member : members) {
            value.Add(member);
        }
        return true;
    }
};

/// An object with the collections "set" and "clear": the switches that are on and those that are off.
/// A missing one stays as it was.
template <VObj::NamedEnum T>
struct TNamedForm<COptionalEnumSet<T>> {
    using Set = VObj::CEnumSet<T>;

    static bool Write(const COptionalEnumSet<T>& value, CNamedValue& named) {
        return named.Add(u"set", value.specified & value.values) && named.Add(u"clear", value.specified - value.values);
    }
    static bool Read(const CNamedValue& named, COptionalEnumSet<T>& value) {
        const CNamedValue* const storedOn = named.Find(u"set");
        const CNamedValue* const storedOff = named.Find(u"clear");
        Set on = value.specified & value.values;
        Set off = value.specified - value.values;
        if (!named.CanBe(EValueKind::Object) || (storedOn != nullptr && !TNamedForm<Set>::Read(*storedOn, on)) ||
            (storedOff != nullptr && !TNamedForm<Set>::Read(*storedOff, off))) {
            return false;
        }
        value = {on, on | off};
        return true;
    }
};

}  // namespace Kavari
