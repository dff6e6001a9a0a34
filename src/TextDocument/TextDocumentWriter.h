#pragma once

#include <Text/TextDocumentContent.h>

namespace Kavari {

/// Puts a structured text together, from its beginning to its end.
class CTextDocumentWriter {
public:
    CTextDocumentWriter() { BeginPart(); }

    void BeginPart();
    /// A paragraph into which nothing was written is used again.
    void BeginParagraph(const TextLayout::CParagraphFormat& format);
    /// Into the paragraph. Answers where the first of them stands.
    int32_t Write(VObj::CUnicodeStringView letters);

    /// An item of a deeper level stands in a list of its own, inside a new item. One of a higher level goes on with the
    /// item that the deeper ones stand in.
    void BeginListItem(int32_t level);
    void EndList();

    void BeginTable();
    void BeginRow();
    void AddCell(const Text::CCell& cell);
    void EndTable();

    /// Without parts in which nothing stands. Nothing can be written afterwards.
    Text::CTextDocumentContent Finish();

    /// What stands beside the characters is appended here, after they were written.
    Text::CTextDocumentContent content;

private:
    /// From the part inwards, without the paragraph.
    VObj::CArray<int32_t> open;
    int32_t paragraph = -1;

    Text::CElement& At(int32_t element) { return content.elements[static_cast<std::size_t>(element)]; }
    Text::EElement KindOf(int32_t element) const { return content.elements[static_cast<std::size_t>(element)].kind; }
    int32_t Add(Text::EElement kind);
    void Open(Text::EElement kind) { open.push_back(Add(kind)); }
    void EndParagraph();
    void Close();
    void CloseUpTo(Text::EElement kind);
    void OpenList();
    /// Of lists in a cell or a part; -1 outside.
    int32_t GetListDepth() const;
    void RemoveEmptyParts();
};

/// Gives characters a value. What lies between them and the last ones that got one has none.
template <class T>
void Mark(TextLayout::TRuns<T>& runs, int32_t begin, int32_t end, const T& value) {
    runs.Append(begin - runs.GetLength(), T());
    runs.Append(end - begin, value);
}

}  // namespace Kavari
