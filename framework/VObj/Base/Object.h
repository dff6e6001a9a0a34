#pragma once

#include <VObj/Base/Api.h>

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

/// The root of every class and the pointer that holds one.
///
/// An object is made with `Make<T>(arguments)`, which is the only way to put one on the heap, and
/// lives until the last `CPtr` to it goes. The count starts at one and belongs to the maker until
/// the constructor has returned, so an object may hand itself out from its own constructor; the
/// same holds for its destructor. Counts change atomically, everything else is the class's affair.
namespace VObj {

class CArchive;

namespace Detail {
struct CMakeTag {};
[[noreturn]] VOBJ_API void NullDereferenced();
}  // namespace Detail

class VOBJ_API IObject {
public:
    IObject() noexcept = default;
    IObject(const IObject&) noexcept {}
    IObject& operator=(const IObject&) noexcept { return *this; }

    /// Reads or writes the object's own data in the archive's direction. A class without a stored
    /// form keeps this one, which raises an internal error.
    virtual void Serialize(CArchive& archive);

    void AddRef() const noexcept { references.fetch_add(1, std::memory_order_relaxed); }
    void Release() const noexcept;
    /// For whoever lets go of an object only if nobody else has it.
    int32_t GetReferenceCount() const noexcept { return references.load(std::memory_order_acquire); }

    static void* operator new(std::size_t size, Detail::CMakeTag) { return ::operator new(size); }
    static void operator delete(void* memory, Detail::CMakeTag) noexcept { ::operator delete(memory); }
    static void operator delete(void* memory) noexcept { ::operator delete(memory); }

    virtual ~IObject();

private:
    mutable std::atomic<int32_t> references{1};
};

template <class T>
class CPtr {
public:
    constexpr CPtr() noexcept = default;
    constexpr CPtr(std::nullptr_t) noexcept {}
    /// Shares an object that somebody else holds already, `this` for instance.
    explicit CPtr(T* shared) noexcept : object(shared) { Acquire(); }
    CPtr(const CPtr& other) noexcept : object(other.object) { Acquire(); }
    CPtr(CPtr&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class U>
    requires(std::convertible_to<U*, T*> && !std::same_as<U, T>) CPtr(const CPtr<U>& other)
    noexcept : object(other.Get()) { Acquire(); }
    template <class U>
    requires(std::convertible_to<U*, T*> && !std::same_as<U, T>) CPtr(CPtr<U>&& other)
    noexcept : object(other.Detach()) {}
    ~CPtr() {
        if (object != nullptr) {
            object->Release();
        }
    }

    CPtr& operator=(CPtr other) noexcept {
        std::swap(object, other.object);
        return *this;
    }

    /// Takes over a reference that the caller owns.
    static CPtr Adopt(T* owned) noexcept {
        CPtr result;
        result.object = owned;
        return result;
    }
    /// Gives the reference away without releasing it.
    T* Detach() noexcept { return std::exchange(object, nullptr); }

    T* Get() const noexcept { return object; }
    /// Using an object that is not there is an internal error, not a crash.
    T* operator->() const {
        if (object == nullptr) [[unlikely]] {
            Detail::NullDereferenced();
        }
        return object;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const noexcept { return object != nullptr; }

    friend bool operator==(const CPtr& a, const CPtr& b) noexcept { return a.object == b.object; }
    friend bool operator==(const CPtr& a, std::nullptr_t) noexcept { return a.object == nullptr; }
    friend bool operator==(const CPtr& a, const T* b) noexcept { return a.object == b; }

private:
    T* object = nullptr;

    void Acquire() const noexcept {
        if (object != nullptr) {
            object->AddRef();
        }
    }
};

template <std::derived_from<IObject> T, class... Arguments>
CPtr<T> Make(Arguments&&... arguments) {
    static_assert(alignof(T) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
    return CPtr<T>::Adopt(new (Detail::CMakeTag{}) T(std::forward<Arguments>(arguments)...));
}

/// The object seen through another of its interfaces; null when it has none such.
template <class Interface, class T>
CPtr<Interface> As(const CPtr<T>& object) {
    return CPtr<Interface>(dynamic_cast<Interface*>(object.Get()));
}

}  // namespace VObj
