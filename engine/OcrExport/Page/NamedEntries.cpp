#include "OcrExport/Page/NamedEntries.h"

#include "OcrExport/Page/SideBySide.h"

namespace OcrExport {

namespace {

bool IsName(const CParagraph& paragraph) {
    constexpr std::size_t mostLines = 4;
    const VObj::CUnicodeString text = paragraph.GetText();
    return paragraph.lines.size() <= mostLines &&
           (paragraph.format.alignment == TextLayout::EAlignment::Right || text.ends_with(u':'));
}

bool HoldsNames(const CBlock& block) {
    constexpr std::size_t fewest = 3;
    return IsPlainText(block) && !block.isAside && block.paragraphs.size() >= fewest &&
           std::ranges::all_of(block.paragraphs, IsName);
}

/// The texts beside some names; none if anything else stands there.
VObj::CArray<const CBlock*> FindTextsBeside(const CPage& page, const CBlock& names) {
    VObj::CArray<const CBlock*> texts;
    for (const CBlock& block : page.blocks) {
        if (&block == &names || block.IsUprightLine() || block.rect.top >= names.rect.bottom ||
            block.rect.bottom <= names.rect.top) {
            continue;
        }
        if (!IsPlainText(block) || block.isAside || block.rect.left < names.rect.right) {
            return {};
        }
        texts.push_back(&block);
    }
    return texts;
}

/// Each paragraph as a text of its own.
void AddParagraphs(const CBlock& block, VObj::CArray<CBlock>& texts) {
    for (const CParagraph& paragraph : block.paragraphs) {
        CBlock& text = texts.emplace_back(block);
        text.paragraphs = {paragraph};
        FitToLines(text);
    }
}

/// Whether most texts begin beside a line of the names.
bool BeginBesideNames(std::span<const CBlock> texts, const CBlock& names) {
    constexpr std::ptrdiff_t fewest = 3;
    const auto isBesideName = [&](const CBlock& text) {
        const VObj::CRect& first = text.paragraphs.front().lines.front().rect;
        const int32_t middle = (first.top + first.bottom) / 2;
        return std::ranges::any_of(names.paragraphs, [=](const CParagraph& name) {
            return std::ranges::any_of(
                name.lines, [=](const CLine& line) { return middle >= line.rect.top && middle <= line.rect.bottom; });
        });
    };
    const std::ptrdiff_t count = std::ranges::count_if(texts, isBesideName);
    return count >= fewest && count * 4 >= std::ssize(texts) * 3;
}

}  // namespace

void PutNamedEntriesIntoCells(CPage& page, Kavari::CBlockColor ofDoubts) {
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        const CBlock& names = page.blocks[i];
        const VObj::CArray<const CBlock*> beside =
            HoldsNames(names) ? FindTextsBeside(page, names) : VObj::CArray<const CBlock*>();
        VObj::CArray<CBlock> texts;
        std::ranges::for_each(beside, [&](const CBlock* block) { AddParagraphs(*block, texts); });
        if (!BeginBesideNames(texts, names)) {
            continue;
        }
        AddParagraphs(names, texts);
        VObj::CArray<const CBlock*> all;
        std::ranges::transform(texts, std::back_inserter(all), [](const CBlock& text) { return &text; });
        VObj::COptional<CBlock> table = MakeTableOfTexts(all, ofDoubts);
        if (!table) {
            continue;
        }
        VObj::CArray<CBlock> blocks;
        for (CBlock& block : page.blocks) {
            if (&block == &names) {
                blocks.push_back(std::move(*table));
            } else if (std::ranges::find(beside, &block) == beside.end()) {
                blocks.push_back(std::move(block));
            }
        }
        page.blocks = std::move(blocks);
    }
}

}  // namespace OcrExport
