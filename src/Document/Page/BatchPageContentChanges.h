#pragma once

namespace Kavari {

/// What a page is told when its loaded layout and texts are edited, whoever does that.
class IBatchPageContentChangesNotify {
public:
    /// Texts have changed. With `stampLayoutChange` that is an edit of the page's results; with `clearSynthesisHash`
    /// the document has to be synthesised anew.
    virtual void OnTextChanged(bool stampLayoutChange, bool clearSynthesisHash) = 0;
    /// The page's structure has changed, which the document's styles go with.
    virtual void OnDocumentDataUsed() = 0;
    /// The layout has changed. `loadText` is for changes that leave traces in the text too.
    virtual void OnContentEdited(bool loadText, bool clearSynthesisHash) = 0;

protected:
    ~IBatchPageContentChangesNotify() = default;
};

}  // namespace Kavari
