/*
 * Stores and loads values in a binary file through one buffer. bufferStart is the file position of
 * the buffer's first byte, and next is the place in the buffer where the archive stands. Single
 * values pass through Read and Write, or through short cuts for small numbers, and the Field
 * overloads and objects are built on these. Counts that are loaded are compared with the bytes
 * that remain before memory is taken for them. Storing has to end with Close, which writes what is
 * still buffered.
 */
#include <VObj/Archive/Archive.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>

namespace VObj {

namespace {

static_assert(std::endian::native == std::endian::little, "numbers are stored as they are");

// Small values up to 253 take one byte, those up to 65535 a mark and two bytes, others a mark and
// four. So 300 is stored as 254, 44, 1, and 254 itself as 254, 254, 0.
constexpr int32_t LargestByte = 253;
constexpr uint8_t ShortFollows = 254;
constexpr uint8_t IntFollows = 255;

}  // namespace

CArchive::CArchive(CBaseFile& usedFile, EDirection usedDirection, std::size_t bufferSize)
    : file(usedFile), direction(usedDirection), capacity(bufferSize), bufferStart(usedFile.GetPosition()) {
    Verify(bufferSize > 0);
}

CArchive::~CArchive() = default;

void CArchive::Close() {
    if (IsStoring()) {
        FlushBuffer();
    }
    // When loading, the buffer has usually read ahead; this puts the file back to where the
    // archive stands.
    file.Seek(Position());
}

void CArchive::FlushBuffer() {
    if (!buffer.empty()) {
        file.Seek(bufferStart);
        file.Write(buffer.data(), buffer.size());
        bufferStart += static_cast<int64_t>(buffer.size());
        buffer.clear();
        next = 0;
    }
}

// Starts the buffer anew at the current position, so bytes not yet consumed are read again.
// Position has to be taken before next is reset. At the end of the file the buffer is left empty.
void CArchive::Refill() {
    bufferStart = Position();
    next = 0;
    buffer.resize(capacity);
    file.Seek(bufferStart);
    buffer.resize(file.Read(buffer.data(), capacity));
}

void CArchive::Read(void* destination, std::size_t count) {
    Verify(IsLoading());
    if (count <= buffer.size() - next) {
        std::copy_n(buffer.data() + next, count, static_cast<uint8_t*>(destination));
        next += count;
        return;
    }
    auto* out = static_cast<uint8_t*>(destination);
    while (count > 0) {
        if (next == buffer.size()) {
            // Large remainders skip the buffer. With a capacity of 4096 and 100 bytes buffered, a
            // read of 10000 copies 100 and then takes 9900 directly.
            if (count >= capacity) {
                file.Seek(Position());
                file.ReadExactly(out, count);
                // Has to be computed before the buffer is cleared and next reset, as Position
                // still depends on the old values.
                bufferStart = Position() + static_cast<int64_t>(count);
                buffer.clear();
                next = 0;
                return;
            }
            Refill();
            if (buffer.empty()) {
                throw CFileException(EFileCause::EndOfFile, 0, Name());
            }
        }
        const std::size_t taken = std::min(count, buffer.size() - next);
        std::memcpy(out, buffer.data() + next, taken);
        out += taken;
        next += taken;
        count -= taken;
    }
}

void CArchive::Write(const void* bytes, std::size_t count) {
    Verify(IsStoring());
    if (buffer.size() + count > capacity) {
        FlushBuffer();
    }
    // The buffer is empty here: had it held anything, the sum above would have exceeded the
    // capacity and flushed it. So bytes reach the file in order.
    if (count >= capacity) {
        file.Seek(bufferStart);
        file.Write(bytes, count);
        bufferStart += static_cast<int64_t>(count);
        return;
    }
    const auto* const first = static_cast<const uint8_t*>(bytes);
    buffer.insert(buffer.end(), first, first + count);
    // While storing, next stays at the buffer's end, so that Position counts what is not yet in
    // the file.
    next = buffer.size();
}

// Consumes the bytes only if they match; otherwise the archive stands where it did. Too few bytes
// before the end of the file give false, not an error, and so does a sequence longer than the
// capacity.
bool CArchive::ReadIfNext(std::span<const uint8_t> expected) {
    Verify(IsLoading());
    if (expected.size() > buffer.size() - next) {
        Refill();
    }
    const std::span<const uint8_t> buffered = std::span(buffer).subspan(next);
    const bool isNext =
        expected.size() <= buffered.size() && std::ranges::equal(expected, buffered.first(expected.size()));
    next += isNext ? expected.size() : 0;
    return isNext;
}

CBytes CArchive::ReadBytes(int64_t count) {
    Verify(IsLoading());
    // Comes before the allocation, so a damaged count can't ask for more memory than the file has
    // bytes.
    const std::size_t size = CheckCount(count, 1);
    CBytes bytes;
    try {
        bytes.resize(size);
    } catch (const std::bad_alloc&) {
        throw CMemoryException();
    }
    Read(bytes.data(), size);
    return bytes;
}

int64_t CArchive::Length() const {
    // While storing, buffered bytes may reach beyond the end of the file.
    return std::max(file.GetLength(), IsStoring() ? Position() : 0);
}

void CArchive::Seek(int64_t offset, EOrigin origin) {
    const int64_t base = origin == EOrigin::Start ? 0 : origin == EOrigin::Current ? Position() : Length();
    int64_t target = 0;
    const bool isInRange = !__builtin_add_overflow(base, offset, &target) && target >= 0;
    if (IsLoading()) {
        // The end of the buffer is included: next then equals its size, and the following read
        // refills.
        if (isInRange && target >= bufferStart && target <= bufferStart + static_cast<int64_t>(buffer.size())) {
            next = static_cast<std::size_t>(target - bufferStart);  // without asking the file for its length
            return;
        }
        Check(isInRange && target <= Length());
        buffer.clear();
    } else {
        Verify(isInRange);
        const int64_t length = Length();
        FlushBuffer();
        // Storing may seek past the end, which extends the file; loading may not.
        if (target > length) {
            file.SetLength(target);
        }
    }
    // The file itself is not moved here. Refill, FlushBuffer and the direct transfers seek before
    // they use it.
    bufferStart = target;
    next = 0;
}

int32_t CArchive::SerializeVersion(int32_t current, int32_t oldest) {
    if (IsStoring()) {
        WriteSmallValue(current);
        return current;
    }
    const int32_t stored = ReadSmallValue();
    // Tells damage from a mere mismatch. With oldest 2 and current 5, a stored 1 or 6 is a version
    // error, while -1 fails this check.
    Check(stored >= std::min(oldest, 0));
    if (stored > current || stored < oldest) {
        GenerateCheck(ERR_BAD_ARCHIVE_VERSION, Name());
    }
    return stored;
}

void CArchive::SerializeSmallValue(int32_t& value) {
    if (IsStoring()) {
        WriteSmallValue(value);
    } else {
        value = ReadSmallValue();
    }
}

void CArchive::WriteSmallValue(int64_t value) {
    if (value >= 0 && value <= LargestByte && IsStoring() && buffer.size() < capacity) [[likely]] {
        // Texts store five of them for each letter.
        buffer.push_back(static_cast<uint8_t>(value));
        next = buffer.size();
    } else if (value >= 0 && value <= LargestByte) {
        // Reached when the buffer is full; Write then flushes it first.
        Store(static_cast<uint8_t>(value));
    } else if (value >= 0 && value <= std::numeric_limits<uint16_t>::max()) {
        Store(ShortFollows);
        Store(static_cast<uint16_t>(value));
    } else {
        // Negative values come here as well and take five bytes in all. Sizes that don't fit into
        // 32 bits fail.
        Verify(value == static_cast<int32_t>(value));
        Store(IntFollows);
        Store(static_cast<int32_t>(value));
    }
}

int32_t CArchive::ReadSmallValue() {
    if (IsLoading() && next < buffer.size() && buffer[next] <= LargestByte) [[likely]] {
        return buffer[next++];
    }
    // Handles marked values, and also plain ones when the buffer is used up.
    const auto first = Load<uint8_t>();
    return first == ShortFollows ? Load<uint16_t>() : first == IntFollows ? Load<int32_t>() : first;
}

std::size_t CArchive::SerializeCount(std::size_t count, std::size_t leastElementSize) {
    if (IsLoading()) {
        return CheckCount(Load<int32_t>(), leastElementSize);
    }
    Verify(count <= std::numeric_limits<int32_t>::max());
    Store(static_cast<int32_t>(count));
    return count;
}

// leastElementSize is the fewest bytes that one element takes and must not be 0. With 40 bytes
// left and elements of at least 8, a count of 5 passes and 6 fails. Dividing the size, not
// multiplying the count, avoids overflow.
std::size_t CArchive::CheckCount(int64_t count, std::size_t leastElementSize) const {
    if (count == 0) {
        return 0;
    }
    // Most counts are met by what is buffered, and then the file need not be asked for its length.
    const auto fitsInto = [&](int64_t size) { return count <= size / static_cast<int64_t>(leastElementSize); };
    Check(count >= 0 && (fitsInto(static_cast<int64_t>(buffer.size() - next)) || fitsInto(Remaining())));
    return static_cast<std::size_t>(count);
}

void CArchive::Field(bool& value) {
    auto byte = static_cast<uint8_t>(value);
    Raw(byte);
    Check(byte < 2);
    value = byte != 0;
}

void CArchive::Field(CBytes& value) {
    if (IsLoading()) {
        value = ReadBytes(Load<int32_t>());
    } else {
        SerializeCount(value.size());
        Write(value.data(), value.size());
    }
}

void CArchive::Field(CString& value) {
    if (IsLoading()) {
        // Loads into a local text, so value keeps its old content if reading throws.
        CString text(CheckCount(ReadSmallValue(), 1), '\0');
        Read(text.data(), text.size());
        value = std::move(text);
    } else {
        WriteSmallValue(std::ssize(value));
        Write(value.data(), value.size());
    }
}

void CArchive::Field(CUnicodeString& value) {
    if (IsLoading()) {
        // The count is in characters, not bytes: five characters are stored as 5 and then ten
        // bytes.
        CUnicodeString text(CheckCount(ReadSmallValue(), sizeof(char16_t)), u'\0');
        Read(text.data(), text.size() * sizeof(char16_t));
        value = std::move(text);
    } else {
        WriteSmallValue(std::ssize(value));
        Write(value.data(), value.size() * sizeof(char16_t));
    }
}

void CArchive::Field(rational& value) {
    int32_t numerator = value.Numerator();
    int32_t denominator = value.Denominator();
    Serialize(numerator, denominator);
    // Comes before the construction, so that a stored denominator of 0 or less is not passed on.
    Check(denominator > 0);
    value = rational(numerator, denominator);
}

void CArchive::SerializeBits(uint32_t* words, std::size_t wordCount) {
    const std::size_t size = wordCount * sizeof(uint32_t);
    SerializeVersion(0);
    if (IsStoring()) {
        WriteSmallValue(static_cast<int64_t>(size));
        Write(words, size);
        return;
    }
    const CBytes stored = ReadBytes(ReadSmallValue());
    // Sets of up to 64 values are found in either width, whatever their count was when stored.
    Check(stored.size() == size || (size <= 8 && (stored.size() == 4 || stored.size() == 8)));
    const std::size_t common = std::min(size, stored.size());
    // When 8 bytes were stored and 4 are wanted, the upper half must be zero, or values of the set
    // would be lost. In the opposite case the fill below leaves the upper word zero.
    Check(std::all_of(stored.begin() + common, stored.end(), [](uint8_t byte) { return byte == 0; }));
    std::fill_n(words, wordCount, 0);
    std::memcpy(words, stored.data(), common);
}

void CArchive::WriteObject(const IObject* object) {
    if (object == nullptr) {
        // An empty class name stands for null; ReadObject relies on it.
        Store(CString());
        return;
    }
    const CNestingScope nesting(*this);
    const CUnicodeString className = GetObjectClassName(*object);
    Verify(IsStorableClassName(className));
    Store(ToUtf8(className));
    Store(*object);
}

CPtr<IObject> CArchive::ReadObject(ObjectTest isWanted) {
    const auto className = Load<CString>();
    if (className.empty()) {
        return nullptr;
    }
    const CNestingScope nesting(*this);
    CPtr<IObject> object = CreateStoredObject(FromUtf8(className), Name());
    // Tested before the object loads its content, so the data is not interpreted by a class that
    // the caller doesn't want.
    Check(isWanted(*object));
    Serialize(*object);
    return object;
}

void CArchive::RaiseBadArchive() const {
    GenerateCheck(ERR_BAD_ARCHIVE, Name());
}

}  // namespace VObj
