#include "Background/Frames.h"

#include <sys/socket.h>
#include <sys/uio.h>

#include <cerrno>
#include <new>

namespace Kavari {

namespace {

struct CFrameHead {
    EFrame kind;
    int32_t value;
    uint64_t size;
};

/// Beyond what an archive can hold.
constexpr uint64_t LargestFrame = uint64_t{1} << 32;

bool ReceiveAll(int socket, void* buffer, std::size_t size) {
    auto* next = static_cast<uint8_t*>(buffer);
    while (size > 0) {
        const ssize_t received = recv(socket, next, size, 0);
        if (received == 0 || (received < 0 && errno != EINTR)) {
            return false;
        }
        next += std::max<ssize_t>(received, 0);
        size -= static_cast<std::size_t>(std::max<ssize_t>(received, 0));
    }
    return true;
}

}  // namespace

bool SendFrame(int socket, EFrame kind, int32_t value, std::span<const uint8_t> bytes) {
    CFrameHead head{kind, value, bytes.size()};
    iovec parts[] = {{&head, sizeof(head)}, {const_cast<uint8_t*>(bytes.data()), bytes.size()}};
    msghdr message{};
    message.msg_iov = parts;
    message.msg_iovlen = std::size(parts);
    while (parts[0].iov_len + parts[1].iov_len > 0) {
        const ssize_t sent = sendmsg(socket, &message, MSG_NOSIGNAL);
        if (sent < 0 && errno != EINTR) {
            return false;
        }
        auto left = static_cast<std::size_t>(std::max<ssize_t>(sent, 0));
        for (iovec& part : parts) {
            const std::size_t taken = std::min(left, part.iov_len);
            part.iov_base = static_cast<uint8_t*>(part.iov_base) + taken;
            part.iov_len -= taken;
            left -= taken;
        }
    }
    return true;
}

bool ReceiveFrame(int socket, CFrame& frame) {
    CFrameHead head;
    if (!ReceiveAll(socket, &head, sizeof(head)) || head.size > LargestFrame) {
        return false;
    }
    frame.kind = head.kind;
    frame.value = head.value;
    try {
        frame.bytes.resize(head.size);
    } catch (const std::bad_alloc&) {
        return false;
    }
    return ReceiveAll(socket, frame.bytes.data(), frame.bytes.size());
}

bool IsCancelFrameThere(int socket) {
    CFrameHead head;
    const ssize_t received = recv(socket, &head, sizeof(head), MSG_DONTWAIT | MSG_PEEK);
    const bool isCancel = received == sizeof(head) && head.kind == EFrame::Cancel;
    if (isCancel) {
        recv(socket, &head, sizeof(head), 0);
    }
    return isCancel || received == 0;
}

bool TrySendCancelFrame(int socket) {
    const CFrameHead head{EFrame::Cancel, 0, 0};
    return send(socket, &head, sizeof(head), MSG_NOSIGNAL | MSG_DONTWAIT) == sizeof(head);
}

VObj::CBytes PackObject(const VObj::IObject* object) {
    return StoredBy([object](VObj::CArchive& archive) { archive.WriteObject(object); });
}

}  // namespace Kavari
