#pragma once

#include <DocumentProcessing/Blocks.h>
#include <Kavari/Layout/ILayout.h>

#include <unordered_map>

namespace Kavari {

/// Which block of a layout stands for which block of the document-processing component's. Both are kept alive.
class CBlockPairs {
public:
    /// Two blocks without a counterpart; any other is an internal error.
    void Add(IBlock& own, DocumentProcessing::IBlock& peer) {
        const bool areNew =
            peers.try_emplace(&own, &peer).second && owns.try_emplace(&peer, VObj::CPtr<IBlock>(&own)).second;
        VObj::Verify(areNew);
    }

    // Null for a block that was not translated.

    DocumentProcessing::IBlock* FindPeer(const IBlock& own) const {
        const auto found = peers.find(&own);
        return found != peers.end() ? found->second.Get() : nullptr;
    }
    IBlock* FindOwn(const DocumentProcessing::IBlock& peer) const {
        const auto found = owns.find(&peer);
        return found != owns.end() ? found->second.Get() : nullptr;
    }

private:
    std::unordered_map<const IBlock*, VObj::CPtr<DocumentProcessing::IBlock>> peers;
    std::unordered_map<const DocumentProcessing::IBlock*, VObj::CPtr<IBlock>> owns;
};

}  // namespace Kavari
