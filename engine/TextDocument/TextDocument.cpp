/// The structured text of a document as it is stored, after version 0 and the form of texts (TextLayout), also as a
/// version:
///
///     text in UTF-8
///     count, elements {kind, parent, begin, end, details}
///     count, paragraph formats
///     count, cells {place, width}
///     runs of character parameters
///     count, {name, runs of numbers}
///     count, {name, count, variants {begin, end, text}}
///     count, geometries {begin, end, centre, count, rectangles}
///     count, rectangles; count, rectangles on source images
///     count, properties {name, text}
///
///     runs: count, {length, value}

#include "TextDocument/TextDocument.h"

namespace Text {

namespace {

template <class T, class Form>
void SerializeRuns(VObj::CArchive& archive, TextLayout::TRuns<T>& runs, Form&& serializeValue) {
    std::size_t count = archive.SerializeCount(runs.GetRuns().size(), 2);
    if (archive.IsStoring()) {
        for (const auto& run : runs.GetRuns()) {
            archive.WriteSmallValue(run.end - run.begin);
            serializeValue(const_cast<T&>(run.value));
        }
        return;
    }
    TextLayout::TRuns<T> loaded;
    for (; count > 0; --count) {
        const int32_t length = archive.ReadSmallValue();
        archive.Check(length > 0 && length <= INT32_MAX - loaded.GetLength());
        T value{};
        serializeValue(value);
        loaded.Append(length, value);
    }
    runs = std::move(loaded);
}

void SerializeText(VObj::CArchive& archive, VObj::CUnicodeString& text) {
    VObj::CString bytes = archive.IsStoring() ? VObj::ToUtf8(text) : VObj::CString();
    archive.Serialize(bytes);
    if (archive.IsLoading()) {
        auto loaded = VObj::TryFromUtf8(bytes);
        archive.Check(loaded.has_value());
        text = std::move(*loaded);
    }
}

/// What an element may stand in; the others stand in parts, cells and list items.
VObj::COptional<EElement> GetOnlyParent(EElement kind) {
    switch (kind) {
        case EElement::Row:
            return EElement::Table;
        case EElement::Cell:
            return EElement::Row;
        case EElement::ListItem:
            return EElement::List;
        default:
            return std::nullopt;
    }
}

/// Whether an element fits to those before it.
bool IsSound(const CTextDocumentContent& content, const CElement& element, int32_t index) {
    const auto hasDetails = [&element](const auto& details) {
        return element.details >= 0 && element.details < std::ssize(details);
    };
    const bool isComplete = element.kind == EElement::Paragraph ? hasDetails(content.formats)
                            : element.kind == EElement::Cell    ? hasDetails(content.cells)
                                                                : element.details == -1;
    if (!isComplete || element.begin < 0 || element.begin > element.end || element.end > content.GetLength()) {
        return false;
    }
    if (element.kind == EElement::Part || element.parent < 0 || element.parent >= index) {
        return element.kind == EElement::Part && element.parent == -1;
    }
    const CElement& parent = content.elements[static_cast<std::size_t>(element.parent)];
    const bool isContainer =
        parent.kind == EElement::Part || parent.kind == EElement::Cell || parent.kind == EElement::ListItem;
    const auto only = GetOnlyParent(element.kind);
    return (only ? parent.kind == *only : isContainer) && element.begin >= parent.begin && element.end <= parent.end;
}

bool IsSound(const CTextDocumentContent& content) {
    const int32_t length = content.GetLength();
    const auto areInside = [length](const auto& marks) {
        return std::ranges::all_of(marks, [length](const auto& mark) {
            return mark.begin >= 0 && mark.begin < mark.end && mark.end <= length;
        });
    };
    const auto isColumn = [&content](const auto& rects) {
        return rects.empty() || rects.size() == content.text.size();
    };
    for (int32_t i = 0; i < std::ssize(content.elements); ++i) {
        if (!IsSound(content, content.elements[static_cast<std::size_t>(i)], i)) {
            return false;
        }
    }
    return content.params.GetLength() == length && areInside(content.geometry) && isColumn(content.rects) &&
           isColumn(content.sourceRects) &&
           std::ranges::all_of(content.numbers,
                               [length](const auto& named) { return named.second.GetLength() <= length; }) &&
           std::ranges::all_of(content.variants, [&](const auto& named) { return areInside(named.second); });
}

void SerializeContent(VObj::CArchive& archive, CTextDocumentContent& content, int32_t form) {
    SerializeText(archive, content.text);
    archive.Serialize(content.elements);
    content.formats.resize(archive.SerializeCount(content.formats.size(), 20));
    for (TextLayout::CParagraphFormat& format : content.formats) {
        format.Serialize(archive, form);
    }
    archive.Serialize(content.cells);
    SerializeRuns(archive, content.params, [&](TextLayout::CCharParams& params) { params.Serialize(archive, form); });
    VObj::CArray<VObj::CUnicodeString> names;
    for (const auto& [name, runs] : content.numbers) {
        names.push_back(name);
    }
    archive.Serialize(names);
    for (const VObj::CUnicodeString& name : names) {
        SerializeRuns(archive, content.numbers[name], [&](int32_t& value) { archive.Serialize(value); });
    }
    archive.Serialize(content.variants, content.geometry, content.rects, content.sourceRects, content.properties);
}

}  // namespace

void CTextDocument::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    const int32_t form = archive.SerializeVersion(TextLayout::CurrentTextForm);
    if (archive.IsStoring()) {
        SerializeContent(archive, content, form);
        return;
    }
    CTextDocumentContent loaded;
    SerializeContent(archive, loaded, form);
    archive.Check(IsSound(loaded));
    content = std::move(loaded);
}

}  // namespace Text
