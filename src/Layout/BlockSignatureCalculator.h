#pragma once

#include "Foundation/Tools/HashStream.h"
#include "OptionKernel/SignatureArchive.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/Layout/ILayout.h>

namespace Kavari {

class ITableBlock;
class ITextBlock;

enum class EBlockSignature {
    /// Of a block's geometry.
    Primary,
    /// Of the settings that it is recognised with.
    Secondary,
};

/// Digests of all that decides what recognition makes of a block. They are stored with the block: other ones later mean
/// that it has to be recognised anew. Neither the layout nor the options may change while a calculator is in use.
class CBlockSignatureCalculator {
public:
    /// Without options only primary signatures can be calculated.
    explicit CBlockSignatureCalculator(ILayout& layout, IDocumentOptions* documentOptions = nullptr);

    /// Covers the blocks nested in this one too.
    CBlockSignature Calculate(IBlock& block, EBlockSignature signature);
    /// Whether the block is signed, and would be signed just so now. Without options only the geometry counts.
    bool AreSignaturesValid(IBlock& block);

private:
    using CStream = VeskTools::CHashStream<VeskTools::CMD5Context, CSignatureArchive>;

    IDocumentOptions* const options;
    /// The area of all pictures, which text and tables lack.
    const VObj::CPtr<Image::IRegion> pictures;
    /// What the document's options mean to all blocks of a kind.
    VObj::CMap<TBlockType, CBlockSignature> typeDigests;

    IDocumentOptions& GetOptions() const;
    const CBlockSignature& GetTypeDigest(TBlockType type);
    void WriteGeometry(VObj::CArchive& archive, IBlock& block) const;
    void WriteWithoutPictures(VObj::CArchive& archive, const Image::IRegion& region) const;
    void WriteSettings(VObj::CArchive& archive, IBlock& block) const;
    void WriteTextSettings(VObj::CArchive& archive, ITextBlock& text) const;
};

}  // namespace Kavari
