/*
 * Lends a caller's container to one session at a time: Open remembers it, Container checks it
 * before each use, and Close or the destructor lets go of it. The busy callback is shared by the
 * whole process and is read at each Open.
 */
#include "Foundation/Serialization/MultiFileDataAccessor.h"

#include <atomic>

namespace Kavari {

using VObj::EOpen;
using VObj::Verify;

namespace {

constexpr int32_t Timeout = 10000;
/// Others hold a container for less than a millisecond.
constexpr int32_t ShortestWait = 1;
constexpr int32_t LongestWait = 16;
constinit std::atomic<VeskTools::IBusyFileCallback*> busyFileCallback = nullptr;

}  // namespace

CMultiFileDataAccessor::~CMultiFileDataAccessor() {
    if (container != nullptr) {
        VObj::WarnAndContinue([this] { container->GiveUp(); });
    }
}

void CMultiFileDataAccessor::Open(CMultiFileFile& file, VObj::CUnicodeStringView headerPath,
                                  VObj::CUnicodeStringView dataPath, EOpen mode) {
    Verify(container == nullptr);
    file.Open(headerPath, dataPath, mode == EOpen::Read ? EOpen::Read : EOpen::UpdateOrCreate,
              VeskTools::CBusyFileAccessSettings(Timeout, busyFileCallback, ShortestWait, LongestWait));
    // Set only once opening has succeeded, so after a failure the destructor has nothing to give
    // up.
    container = &file;
}

void CMultiFileDataAccessor::Close() {
    Container();
    // The pointer is cleared before the container closes, so the destructor does not call GiveUp
    // even when closing raises.
    std::exchange(container, nullptr)->Close();
}

CMultiFileFile& CMultiFileDataAccessor::Container() const {
    Verify(container != nullptr && container->IsOpen());
    return *container;
}

void CMultiFileDataAccessor::SetBusyFileCallback(VeskTools::IBusyFileCallback* callback) noexcept {
    busyFileCallback = callback;
}

}  // namespace Kavari
