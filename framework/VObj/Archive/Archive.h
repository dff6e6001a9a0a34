#pragma once

#include <VObj/Base/EnumSet.h>
#include <VObj/Base/Object.h>
#include <VObj/Base/Rational.h>
#include <VObj/Base/Values.h>
#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/MemoryFile.h>

#include <cstring>
#include <memory>

/// The binary form of everything that the engine stores.
///
/// An archive reads or writes through a buffer over a file, so that one `Serialize` function
/// describes a record for both directions. All numbers are little-endian:
///
///     bool             1 byte, 0 or 1
///     integer, double  their own width
///     enumeration      int32, from 0 to its count - 1
///     small value      0 to 253 one byte; 254 and a uint16; 255 and an int32
///     version          a small value
///     CString          its length as a small value, its bytes
///     CUnicodeString   its length as a small value, its 16-bit units
///     CGuid            its 16 bytes
///     rational         numerator int32, denominator int32 above 0
///     CEnumSet         version 0, its byte count as a small value, its bytes; value n is bit n
///     COptional        version 0, a byte that is 1 when there is no value, the value
///     CArray, CMap     the count as int32, the elements
///     object           its class's name as CString, empty for none, and its own data
///
/// Data that cannot be right raises ERR_BAD_ARCHIVE with the archive's name.
namespace VObj {

/// Asks whether an object is of the kind that is wanted at its place.
using ObjectTest = bool (*)(const IObject&);
template <class Interface>
bool IsKindOf([[maybe_unused]] const IObject& object) {
    if constexpr (std::same_as<Interface, IObject>) {
        return true;
    } else {
        return dynamic_cast<const Interface*>(&object) != nullptr;
    }
}

class VOBJ_API CArchive {
public:
    enum class EDirection { Loading, Storing };
    enum class EOrigin { Start, Current, End };

    /// Starts at the file's position. The file must outlive the archive and is left alone by
    /// others while it is in use.
    CArchive(CBaseFile& file, EDirection direction, std::size_t bufferSize = 4096);
    CArchive(const CArchive&) = delete;
    CArchive& operator=(const CArchive&) = delete;
    /// Drops what a storing archive was not asked to write by `Close`.
    virtual ~CArchive();

    /// Writes what is still buffered and leaves the file at the archive's position.
    void Close();

    bool IsLoading() const noexcept { return direction == EDirection::Loading; }
    bool IsStoring() const noexcept { return direction == EDirection::Storing; }
    const CUnicodeString& Name() const { return file.GetFileName(); }

    /// Writes the current version, or reads the stored one. One that is newer than the current or
    /// older than the oldest raises ERR_BAD_ARCHIVE_VERSION.
    int32_t SerializeVersion(int32_t current, int32_t oldest = 0);

    /// Reads or writes each field in its own form.
    template <class... Fields>
    void Serialize(Fields&... fields) {
        (Field(fields), ...);
    }
    /// Writes a value that must not change; the archive must be storing.
    template <class T>
    void Store(const T& value) {
        Verify(IsStoring());
        Field(const_cast<T&>(value));
    }
    /// Reads a value; the archive must be loading.
    template <class T>
    T Load() {
        Verify(IsLoading());
        T value{};
        Field(value);
        return value;
    }
    void SerializeSmallValue(int32_t& value);
    /// A value beyond the range of int32 is an internal error.
    void WriteSmallValue(int64_t value);
    int32_t ReadSmallValue();

    void Read(void* buffer, std::size_t count);
    void Write(const void* bytes, std::size_t count);
    /// Reads on behind these bytes if they come next, and otherwise stays where it is. More than the buffer holds
    /// never do.
    bool ReadIfNext(std::span<const uint8_t> expected);
    /// Reads a block whose length came from the archive; it is checked before memory is taken.
    CBytes ReadBytes(int64_t count);

    /// Reads or writes the number of elements that follow. On loading it raises ERR_BAD_ARCHIVE
    /// when that many elements of the given least size cannot be left in the archive.
    std::size_t SerializeCount(std::size_t count, std::size_t leastElementSize = 1);
    /// Raises ERR_BAD_ARCHIVE when `count` elements cannot be left in the archive.
    std::size_t CheckCount(int64_t count, std::size_t leastElementSize) const;

    /// Writes the object with its class's name, which stored data must be allowed to name.
    virtual void WriteObject(const IObject* object);
    /// Creates the stored object, asks whether it is of the wanted kind, and only then loads it.
    virtual CPtr<IObject> ReadObject(ObjectTest isWanted);

    int64_t Position() const noexcept { return bufferStart + static_cast<int64_t>(next); }
    int64_t Length() const;
    int64_t Remaining() const { return Length() - Position(); }
    /// A storing archive grows to a position beyond its end, a loading one refuses it. What a
    /// storing archive passes over stays as it is.
    void Seek(int64_t offset, EOrigin origin = EOrigin::Start);

    [[noreturn]] void RaiseBadArchive() const;
    /// Raises ERR_BAD_ARCHIVE unless the condition, which depends on stored data, holds.
    void Check(bool condition) const {
        if (!condition) {
            RaiseBadArchive();
        }
    }

private:
    CBaseFile& file;
    const EDirection direction;
    CBytes buffer;
    std::size_t capacity;
    int64_t bufferStart;
    std::size_t next = 0;

    void FlushBuffer();
    void Refill();

    template <class T>
    void Raw(T& value) {
        if (IsLoading()) {
            // Documents with many pages are read by such small steps.
            if (sizeof(value) <= buffer.size() - next) [[likely]] {
                std::memcpy(&value, buffer.data() + next, sizeof(value));
                next += sizeof(value);
                return;
            }
            Read(&value, sizeof(value));
        } else {
            Write(&value, sizeof(value));
        }
    }

    void Field(bool& value);
    void Field(CBytes& value);
    void Field(CString& value);
    void Field(CUnicodeString& value);
    void Field(rational& value);
    void Field(CGuid& value) { Raw(value.bytes); }
    void Field(CTime& value) { Raw(value.nanoseconds); }
    void Field(CPoint& value) { Serialize(value.x, value.y); }
    void Field(CSize& value) { Serialize(value.width, value.height); }
    void Field(CRect& value) { Serialize(value.left, value.top, value.right, value.bottom); }
    void Field(CInterval& value) { Serialize(value.begin, value.end); }

    template <class T>
    requires std::is_arithmetic_v<T>
    void Field(T& value) { Raw(value); }
    template <CountedEnum T>
    void Field(T& value) {
        auto number = static_cast<int32_t>(value);
        Raw(number);
        Check(number >= 0 && number < EnumInfo<T>::Count);
        value = static_cast<T>(number);
    }
    template <class T>
    requires requires(T& value, CArchive& archive) { value.Serialize(archive); }
    void Field(T& value) { value.Serialize(*this); }
    template <class T>
    void Field(CEnumSet<T>& value) {
        auto words = value.GetWords();
        SerializeBits(words.data(), words.size());
        value = CEnumSet<T>::FromWords(words);
    }
    template <class T>
    void Field(COptional<T>& value);
    template <class T>
    void Field(CArray<T>& value);
    template <class Key, class T>
    void Field(CMap<Key, T>& value);
    template <class Interface>
    void Field(CPtr<Interface>& value);

    void SerializeBits(uint32_t* words, std::size_t wordCount);
};

template <class T>
void CArchive::Field(COptional<T>& value) {
    SerializeVersion(0);
    bool absent = !value.has_value();
    Field(absent);
    if (absent) {
        value.reset();
    } else {
        if (IsLoading()) {
            value.emplace();
        }
        Field(*value);
    }
}

template <class T>
void CArchive::Field(CArray<T>& value) {
    const std::size_t count = SerializeCount(value.size());
    if (IsLoading()) {
        CArray<T> loaded;
        for (std::size_t i = 0; i < count; ++i) {
            Field(loaded.emplace_back());
        }
        value = std::move(loaded);
    } else {
        for (T& element : value) {
            Field(element);
        }
    }
}

template <class Key, class T>
void CArchive::Field(CMap<Key, T>& value) {
    const std::size_t count = SerializeCount(value.size());
    if (IsLoading()) {
        CMap<Key, T> loaded;
        for (std::size_t i = 0; i < count; ++i) {
            Key key = Load<Key>();
            const auto [place, isNew] = loaded.try_emplace(std::move(key));
            Check(isNew);
            Field(place->second);
        }
        value = std::move(loaded);
    } else {
        for (auto& [key, element] : value) {
            Store(key);
            Field(element);
        }
    }
}

template <class Interface>
void CArchive::Field(CPtr<Interface>& value) {
    if (IsLoading()) {
        value = As<Interface>(ReadObject(IsKindOf<Interface>));
    } else {
        WriteObject(value.Get());
    }
}

}  // namespace VObj
