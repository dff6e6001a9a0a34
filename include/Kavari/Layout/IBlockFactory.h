#pragma once

#include <Kavari/Layout/IBlock.h>

namespace Kavari {

class IBlockFactoryNotification {
public:
    virtual ~IBlockFactoryNotification() = default;

    virtual void OnBlockCreated(IBlock& block) = 0;
};

/// "Kavari.BlockFactory", one for the process: makes all blocks, also those that layouts copy, load and restore. It may
/// be used from any thread; listeners are called on the thread that makes a block.
class IBlockFactory : public virtual INotifySource<IBlockFactoryNotification> {
public:
    /// A block that is in no layout yet. A kind that does not exist is an internal error.
    virtual VObj::CPtr<IBlock> CreateBlock(TBlockType type, const CGuidBasedIdentifier& id) = 0;
    VObj::CPtr<IBlock> CreateNewBlock(TBlockType type) { return CreateBlock(type, CGuidBasedIdentifier::Create()); }
};

}  // namespace Kavari
