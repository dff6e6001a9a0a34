#pragma once

#include <VObj/Archive/Archive.h>

/// What host and worker say to each other, over one socket: frames of
///
///     kind     uint32
///     value    int32
///     size     uint64
///     bytes    that many
///
/// Both ends come from one build, so there are no versions.
namespace Kavari {

enum class EFrame : uint32_t {
    // From the host.
    Start,         // bytes: the start task, as it stores itself; answered by `Ready` or `Failed`
    OpenSession,   // value: the session; bytes: its start task as an array of bytes, its context as an object
    CloseSession,  // value: the session; answered by `Closed`
    Task,          // value: its session; bytes: the task as an object; answered by `Done` or `Failed`
    Cancel,        // the task at work, after which it comes
    // From the worker.
    Ready,
    Closed,
    Alive,     // a sign of life
    Progress,  // value: percent
    Extra,     // bytes: an object
    Done,      // value: the task's state; bytes: the task as an object
    Failed,    // value: the task's state; bytes: the error
};

struct CFrame {
    EFrame kind = EFrame::Alive;
    int32_t value = 0;
    VObj::CBytes bytes;
};

/// False when the other end is gone, or took nothing for as long as the socket allows.
VOBJ_API bool SendFrame(int socket, EFrame kind, int32_t value = 0, std::span<const uint8_t> bytes = {});
/// Waits; the same for what does not come. Also false for a frame that cannot be right.
VOBJ_API bool ReceiveFrame(int socket, CFrame& frame);
/// Whether the host cancels the task at work, or is gone. Takes no other frame and does not wait.
bool IsCancelFrameThere(int socket);
/// False when there is no room for it. Does not wait.
bool TrySendCancelFrame(int socket);

/// What `action` does with an archive, as bytes.
template <class Action>
VObj::CBytes StoredBy(Action&& action) {
    VObj::CMemoryFile file;
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    action(archive);
    archive.Close();
    return file.Detach();
}

/// An object with its class's name.
VOBJ_API VObj::CBytes PackObject(const VObj::IObject* object);
template <class Interface>
VObj::CPtr<Interface> UnpackObject(VObj::CBytes bytes, const char16_t* name) {
    VObj::CMemoryFile file(std::move(bytes), name);
    return VObj::CArchive(file, VObj::CArchive::EDirection::Loading).Load<VObj::CPtr<Interface>>();
}

}  // namespace Kavari
