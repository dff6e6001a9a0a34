#pragma once

#include "Document/Records/PageEvents.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/Layout/IBlock.h>

/// Whether what recognition has found still holds, so that nothing is recognised twice.
namespace Kavari {

struct CBatchPageAttributes;

/// Keeps account of single blocks. Each operation takes some blocks of one layout, at least one, and is one undo step.
/// Without options only the geometry of blocks counts, with them also the settings that they are recognised with.
class CBlocksRecognitionStatusExpert {
public:
    using CBlocks = VObj::CArray<IBlock*>;

    /// A block is recognised when any of its parts is, and out of date unless all are. A table may have barcodes that
    /// were not found.
    static void UpdateRecognitionFlags(const CBlocks& blocks);
    /// Notes down what the results were found with. Blocks without results, or with old ones, have no signatures. The
    /// cells of a table are signed, too.
    static void UpdateSignatures(const CBlocks& blocks, IDocumentOptions* options);
    /// Drops the blocks that would only be found as they are, and those in which there is nothing to recognise. Of a
    /// table in which only some cells have changed these are left: what was corrected in the others stays.
    static void FilterBlocksToRecognize(CBlocks& blocks, IDocumentOptions* options);
};

/// The options that pages are recognised with, as far as they decide the result.
struct CRecognitionFingerprint {
    VObj::CPtr<IDocumentOptions> options;
    // Zeros without options.
    CPageHash ocrOptions{};
    CPageHash synthesisOptions{};
};

/// The options may be null.
CRecognitionFingerprint MakeRecognitionFingerprint(VObj::CPtr<IDocumentOptions> options);
/// Whether the page was recognised with these options since its document was opened, and not changed after that.
bool IsPageRecognitionCurrent(const CRecognitionFingerprint& fingerprint, const CBatchPageAttributes& page,
                              VObj::CUnicodeStringView sessionId);

}  // namespace Kavari
