#pragma once

#include <VObj/Base/Object.h>

namespace Text {
class ITextDocument;
}

namespace Kavari {

/// The structured text of a document, as `IDocumentProcessor::BuildTextDocument` last made it.
class ITextDocumentData : public virtual VObj::IObject {
public:
    /// The document-wide data must be locked. An empty text when none was built. What is changed in it is not stored.
    virtual VObj::CPtr<Text::ITextDocument> GetTextDocument() = 0;
};

}  // namespace Kavari
