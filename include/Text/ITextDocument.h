#pragma once

#include <Text/TextDocumentContent.h>

namespace Text {

/// "QMT.Text.TextDocument": storable. New ones are empty.
class ITextDocument : public virtual VObj::IObject {
public:
    virtual const CTextDocumentContent& GetContent() const = 0;
    /// Takes the place of all that was there.
    virtual void SetContent(CTextDocumentContent content) = 0;
};

}  // namespace Text
