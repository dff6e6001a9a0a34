#include "TextDocument/TextDocumentWriter.h"

namespace Kavari {

using Text::EElement;

static constexpr char16_t ParagraphEnd = u'\u2029';

int32_t CTextDocumentWriter::Add(EElement kind) {
    const int32_t parent = open.empty() ? -1 : open.back();
    content.elements.push_back({kind, parent, content.GetLength(), content.GetLength(), -1});
    return static_cast<int32_t>(content.elements.size()) - 1;
}

void CTextDocumentWriter::EndParagraph() {
    if (paragraph >= 0) {
        At(std::exchange(paragraph, -1)).end = content.GetLength();
    }
}

void CTextDocumentWriter::Close() {
    EndParagraph();
    At(open.back()).end = content.GetLength();
    open.pop_back();
}

void CTextDocumentWriter::CloseUpTo(EElement kind) {
    while (KindOf(open.back()) != kind) {
        Close();
    }
}

void CTextDocumentWriter::BeginPart() {
    while (!open.empty()) {
        Close();
    }
    Open(EElement::Part);
}

void CTextDocumentWriter::BeginParagraph(const TextLayout::CParagraphFormat& format) {
    if (paragraph < 0 || At(paragraph).begin + 1 < content.GetLength()) {
        EndParagraph();
        paragraph = Add(EElement::Paragraph);
        content.text += ParagraphEnd;
    }
    if (content.formats.empty() || content.formats.back() != format) {
        content.formats.push_back(format);
    }
    At(paragraph).details = static_cast<int32_t>(content.formats.size()) - 1;
}

int32_t CTextDocumentWriter::Write(VObj::CUnicodeStringView letters) {
    VObj::Verify(paragraph >= 0);
    content.text.insert(content.text.size() - 1, letters);
    return content.GetLength() - 1 - static_cast<int32_t>(letters.size());
}

int32_t CTextDocumentWriter::GetListDepth() const {
    int32_t depth = -1;
    for (auto element = open.rbegin(); element != open.rend() && KindOf(*element) >= EElement::List; ++element) {
        depth += KindOf(*element) == EElement::List ? 1 : 0;
    }
    return depth;
}

void CTextDocumentWriter::OpenList() {
    Open(EElement::List);
    Open(EElement::ListItem);
}

void CTextDocumentWriter::BeginListItem(int32_t level) {
    EndParagraph();
    int32_t depth = GetListDepth();
    if (depth < 0) {
        OpenList();
        depth = 0;
    } else if (depth == level) {
        Close();
        Open(EElement::ListItem);
    }
    for (; depth < level; ++depth) {
        Close();
        Open(EElement::ListItem);
        OpenList();
    }
    for (; depth > level; --depth) {
        Close();
        Close();
    }
}

void CTextDocumentWriter::EndList() {
    EndParagraph();
    while (GetListDepth() >= 0) {
        Close();
        Close();
    }
}

void CTextDocumentWriter::BeginTable() {
    EndList();
    Open(EElement::Table);
}

void CTextDocumentWriter::BeginRow() {
    CloseUpTo(EElement::Table);
    Open(EElement::Row);
}

void CTextDocumentWriter::AddCell(const Text::CCell& cell) {
    CloseUpTo(EElement::Row);
    Open(EElement::Cell);
    At(open.back()).details = static_cast<int32_t>(content.cells.size());
    content.cells.push_back(cell);
}

void CTextDocumentWriter::EndTable() {
    CloseUpTo(EElement::Table);
    Close();
}

void CTextDocumentWriter::RemoveEmptyParts() {
    VObj::CArray<int32_t> newIndexes(content.elements.size(), -1);
    VObj::CArray<Text::CElement> kept;
    for (std::size_t i = 0; i < content.elements.size(); ++i) {
        Text::CElement element = content.elements[i];
        if (element.parent >= 0) {
            element.parent = newIndexes[static_cast<std::size_t>(element.parent)];
        }
        const bool isKept = element.kind == EElement::Part ? element.end > element.begin : element.parent >= 0;
        if (isKept) {
            newIndexes[i] = static_cast<int32_t>(kept.size());
            kept.push_back(element);
        }
    }
    content.elements = std::move(kept);
}

Text::CTextDocumentContent CTextDocumentWriter::Finish() {
    while (!open.empty()) {
        Close();
    }
    RemoveEmptyParts();
    Mark(content.params, content.GetLength(), content.GetLength(), {});
    for (auto* const rects : {&content.rects, &content.sourceRects}) {
        if (!rects->empty()) {
            rects->resize(content.text.size());
        }
    }
    return std::move(content);
}

}  // namespace Kavari
