#pragma once

#include "Layout/Translators/BlockPairs.h"

#include <Kavari/IDocumentOptions.h>

#include <set>

namespace Kavari {

/// Brings what the document-processing component has made of a page into the page's layout. The layout isn't replaced
/// but follows: a block that is there already, by identifier and kind, stays the same object with all that belongs to
/// it, wherever it stands now. Blocks that are new are made, others go. All of it is one step of undo.
///
/// A block with no identifier, or one that another block has, gets its own.
class CDPToEngineLayoutTranslator {
public:
    using CBlockIds = std::set<CGuidBasedIdentifier>;

    struct CSettings {
        /// Whether blocks take what the component knows of their texts also when they are where they were.
        bool refreshesAllTexts = true;
        /// Whether text blocks take the script that the component has found.
        bool takesTextGraphicsType = true;
        /// Blocks that stay although the component does not have them. Areas that are still to be analysed and blocks
        /// without an area stay anyway.
        CBlockIds keptBlocks = {};
        /// What new blocks have as settings of their own; null for none.
        VObj::CPtr<IDocumentOptions> prototypes = nullptr;
    };

    explicit CDPToEngineLayoutTranslator(CSettings translatorSettings) : settings(std::move(translatorSettings)) {}

    /// What fails leaves the layout partly changed; undo restores it.
    void Run(DocumentProcessing::ILayout& source, ILayout& layout);

    // About the last run

    /// Null before the first one.
    VObj::CPtr<ILayout> GetLayout() const { return layout; }
    VObj::CPtr<DocumentProcessing::ILayout> GetSourceLayout() const { return source; }
    /// The counterpart of a block; null when it has none.
    IBlock* FindOwnBlock(const DocumentProcessing::IBlock& block) const { return pairs.FindOwn(block); }
    DocumentProcessing::IBlock* FindSiblingBlock(const IBlock& block) const { return pairs.FindPeer(block); }
    /// The blocks that are new or lie elsewhere, and the tables that have such a cell.
    const CBlockIds& GetChangedBlockIds() const { return changedBlocks; }
    /// Whether none of the layout's blocks but the root was there before.
    bool IsWhollyNew() const { return isWhollyNew; }

private:
    const CSettings settings;
    VObj::CPtr<ILayout> layout;
    VObj::CPtr<DocumentProcessing::ILayout> source;
    CBlockPairs pairs;
    CBlockIds changedBlocks;
    bool isWhollyNew = false;

    class CRun;
};

}  // namespace Kavari
