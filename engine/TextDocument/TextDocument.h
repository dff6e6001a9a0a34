#pragma once

#include <Text/ITextDocument.h>

namespace Text {

class CTextDocument final : public ITextDocument {
public:
    const CTextDocumentContent& GetContent() const override { return content; }
    void SetContent(CTextDocumentContent newContent) override { content = std::move(newContent); }

    void Serialize(VObj::CArchive& archive) override;

private:
    CTextDocumentContent content;
};

}  // namespace Text
