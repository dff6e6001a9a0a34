#pragma once

#include "Layout/BlockImpl.h"

#include <string_view>
#include <unordered_map>

namespace Kavari {

/// Blocks by their identifiers. It holds none of them.
class CBlockIndex {
public:
    /// False, and nothing changed, when another block has the identifier.
    bool Add(CBlockImpl& block) { return blocks.try_emplace(block.GetId(), &block).first->second == &block; }
    /// Leaves the entry of another block alone.
    void Remove(const CBlockImpl& block) noexcept {
        const auto found = blocks.find(block.GetId());
        if (found != blocks.end() && found->second == &block) {
            blocks.erase(found);
        }
    }
    /// Null when there is none.
    CBlockImpl* Find(const CGuidBasedIdentifier& id) const {
        const auto found = blocks.find(id);
        return found != blocks.end() ? found->second : nullptr;
    }

private:
    struct CHash {
        std::size_t operator()(const CGuidBasedIdentifier& id) const noexcept {
            const auto& bytes = id.Guid().bytes;
            return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        }
    };
    std::unordered_map<CGuidBasedIdentifier, CBlockImpl*, CHash> blocks;
};

}  // namespace Kavari
