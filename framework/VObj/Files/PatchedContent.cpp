#include <VObj/Files/PatchedContent.h>

#include <algorithm>

namespace VObj {

void CPatchedContent::Restart(int64_t newLength) {
    blocks.clear();
    length = valid = newLength;
}

void CPatchedContent::SetLength(int64_t newLength) {
    if (newLength < length) {
        valid = std::min(valid, newLength);
        const auto last = blocks.find(newLength / BlockSize);
        if (last != blocks.end()) {
            std::fill(last->second.begin() + newLength % BlockSize, last->second.end(), uint8_t{0});
        }
        blocks.erase(blocks.lower_bound((newLength + BlockSize - 1) / BlockSize), blocks.end());
    }
    length = newLength;
}

std::size_t CPatchedContent::Read(int64_t position, void* buffer, std::size_t count) {
    const int64_t end = std::min(length, position + static_cast<int64_t>(count));
    auto* out = static_cast<uint8_t*>(buffer);
    while (position < end) {
        const int64_t index = position / BlockSize;
        const auto next = blocks.lower_bound(index);
        int64_t stop = end;
        if (next != blocks.end() && next->first == index) {
            stop = std::min(end, (index + 1) * BlockSize);
            std::copy_n(next->second.begin() + position % BlockSize, stop - position, out);
        } else {
            stop = next == blocks.end() ? end : std::min(end, next->first * BlockSize);
            ReadFile(position, out, stop - position);
        }
        out += stop - position;
        position = stop;
    }
    return static_cast<std::size_t>(out - static_cast<uint8_t*>(buffer));
}

void CPatchedContent::ReadFile(int64_t position, uint8_t* buffer, int64_t count) {
    std::size_t read = 0;
    if (position < valid) {
        file.Seek(position);
        read = file.Read(buffer, static_cast<std::size_t>(std::min(count, valid - position)));
    }
    std::fill(buffer + read, buffer + count, uint8_t{0});
}

void CPatchedContent::Write(int64_t position, std::span<const uint8_t> bytes) {
    const int64_t index = position / BlockSize;
    auto block = blocks.find(index);
    if (block == blocks.end()) {
        CBlock read;
        ReadFile(index * BlockSize, read.data(), BlockSize);
        block = blocks.emplace(index, read).first;
    }
    std::ranges::copy(bytes, block->second.begin() + position % BlockSize);
}

void CPatchedContent::Store() {
    if (file.GetLength() > valid) {
        file.SetLength(valid);
    }
    for (const auto& [index, block] : blocks) {
        const int64_t start = index * BlockSize;
        file.Seek(start);
        file.Write(block.data(), static_cast<std::size_t>(std::min(BlockSize, length - start)));
    }
    if (file.GetLength() != length) {
        file.SetLength(length);
    }
}

}  // namespace VObj
