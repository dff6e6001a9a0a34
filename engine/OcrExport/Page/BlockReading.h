#pragma once

#include "OcrExport/Page/PageReading.h"

#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace OcrExport {

/// What the blocks of a page are read from.
struct CPageTexts {
    VObj::CPtr<DocumentProcessing::ILayout> layout;
    VObj::CPtr<TextLayout::ITextStorage> texts;
    // All may be null.
    VObj::CPtr<TextLayout::ITextVariantsStorage> readings = nullptr;
    VObj::CPtr<TextLayout::IPageStructure> structure = nullptr;
    /// Texts of pictures.
    VObj::CPtr<TextLayout::ITextStorage> labels = nullptr;
};

/// The styles may be null. No word that touches a hidden part is read.
VObj::CArray<CBlock> ReadBlocks(const CPageTexts& source, const CReadingRules& rules,
                                const TextLayout::IStyleCollection* styles, int32_t resolution,
                                VObj::CArray<VObj::CRect> hidden = {}, const CPageChanges& changes = {});

}  // namespace OcrExport
