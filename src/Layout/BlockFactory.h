#pragma once

#include "Layout/BlockImpl.h"

#include <Kavari/Layout/IBlockFactory.h>

#include <mutex>

namespace Kavari {

class CBlockFactory final : public IBlockFactory {
public:
    VObj::CPtr<IBlock> CreateBlock(TBlockType type, const CGuidBasedIdentifier& id) override {
        return CreateImpl(type, id);
    }
    VObj::CPtr<CBlockImpl> CreateImpl(TBlockType type, const CGuidBasedIdentifier& id);

    void AddListener(IBlockFactoryNotification& sink, int32_t priority) override;
    void RemoveListener(IBlockFactoryNotification& sink) override;

private:
    struct CListener {
        IBlockFactoryNotification* sink;
        int32_t priority;
    };
    /// Blocks are made on many threads at once. The lock is not kept while a listener is called.
    std::mutex lock;
    VObj::CArray<CListener> listeners;

    void TellListeners(IBlock& created);
    VObj::CArray<CListener>::iterator Find(const IBlockFactoryNotification& sink);
};

// New blocks from the factory, which are in no layout yet

VObj::CPtr<CBlockImpl> CreateBlockImpl(TBlockType type, const CGuidBasedIdentifier& id);
/// With the same identifier and all that is nested in the block.
VObj::CPtr<CBlockImpl> CopyBlock(const IBlock& block);

}  // namespace Kavari
