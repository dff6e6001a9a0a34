#include <VObj/Base/Object.h>

#include <VObj/Errors/Exceptions.h>

namespace VObj {

namespace {
/// Far from both ends, so that references taken and dropped in a destructor never reach one.
constexpr int32_t DestroyingCount = 1 << 30;
}  // namespace

IObject::~IObject() = default;

void IObject::Serialize(CArchive&) {
    GenerateInternalError();
}

void IObject::Release() const noexcept {
    if (references.fetch_sub(1, std::memory_order_acq_rel) == 1) {
        references.store(DestroyingCount, std::memory_order_relaxed);
        delete this;
    }
}

void Detail::NullDereferenced() {
    GenerateInternalError();
}

}  // namespace VObj
