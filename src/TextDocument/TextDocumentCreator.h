#pragma once

#include "TextDocument/LexicalWords.h"

#include <Kavari/IProcessingCallback.h>
#include <TextLayout/IDocumentSupplier.h>
#include <TextLayout/IPageStructure.h>

namespace TextLayout {
class IPageData;
}

namespace Kavari {

/// Makes one structured text of the pages that a supplier has, in the order of their numbers: first the main text of
/// all, then what stands beside it, such as footnotes, then headers and footers. Each is a part of its own.
class CTextDocumentCreator {
public:
    /// The callback may be null.
    CTextDocumentCreator(TextLayout::IDocumentSupplier& documentSupplier, const CTextDocumentSettings& settings,
                         const ILanguageDatabase& languages, VObj::CPtr<IProcessingCallback> progressCallback);

    /// To be called once. Raises a `VObj::CUserException` when the callback cancels. The pages are changed only where
    /// the settings want words with their places: then these are written back.
    Text::CTextDocumentContent Create();

private:
    struct CPage {
        CPageId id;
        int32_t number = 0;
        TextLayout::CPageStructureContent structure = {};
    };
    using CEntries = VObj::CArray<TextLayout::CStructureEntry>;

    TextLayout::IDocumentSupplier& supplier;
    const VObj::CPtr<IProcessingCallback> callback;
    const bool hasSourceRects;
    CTextDocumentWriter writer;
    CPageTextWriter texts;
    CLexicalWords words;
    VObj::CArray<CPage> pages;

    void Report(int32_t progress) const;
    /// Supplies the page while the function works on it.
    template <class Function>
    void Visit(const CPage& page, Function&& write);
    template <class Function>
    void ForEachPage(int32_t progressBegin, int32_t progressEnd, Function&& work);
    TextLayout::CPageStructureContent ReadStructure(TextLayout::IPageData& data) const;
    void WriteMainText(const CWrittenPage& written, TextLayout::IPageData& data,
                       const TextLayout::CPageStructureContent& structure);
    void WriteEntries(const CWrittenPage& written, const CEntries& entries);
};

}  // namespace Kavari
