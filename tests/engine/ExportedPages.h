#pragma once

#include "engine/FakePageData.h"
#include "engine/TextSamples.h"

#include <DocumentProcessing/Blocks.h>
#include <Export/IExporter.h>
#include <Fonts/IFontServices.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IDocumentSupplier.h>

#include <gtest/gtest.h>

#include <functional>

/// Small documents to be exported, made by hand.
namespace Tests {

/// An upright page at 300 dpi with what the test puts on it.
class CExportedPage final : public CFakePageData {
public:
    explicit CExportedPage(VObj::CSize pageSize = {2480, 3508}) : size(pageSize) {}

    /// A text with the id of that number; its paragraphs may then be changed through the storage.
    VObj::CPtr<TextLayout::IText> AddText(int number, const std::vector<CSampleLine>& lines) {
        TextLayout::CRecognizedText text = Recognized(lines);
        VObj::CRect rect = text.lines.front().rect;
        for (const TextLayout::CRecognizedLine& line : text.lines) {
            rect.left = std::min(rect.left, line.rect.left);
            rect.right = std::max(rect.right, line.rect.right);
            rect.bottom = std::max(rect.bottom, line.rect.bottom);
        }
        AddBlock(u"DocumentProcessing.TextBlock", number, rect);
        texts->SetRecognizedText(IdOf(number), std::move(text), Synthesis::TParagraphExtraction::SingleLines);
        return FindText(*texts, number);
    }
    /// The same as one paragraph that synthesis has seen, with its looks and its format.
    VObj::CPtr<TextLayout::IText> AddParagraph(int number, const std::vector<CSampleLine>& lines,
                                               const std::function<void(TextLayout::CParagraph&)>& change = {}) {
        const auto text = AddText(number, lines);
        TextLayout::CParagraph paragraph;
        for (const auto& line : text->GetParagraphs()) {
            if (paragraph.GetLength() > 0) {
                paragraph.Append(u"\n", {});
            }
            paragraph.Append(*line);
        }
        TextLayout::CCharParams looks;
        looks.fontName = u"Times New Roman";
        looks.size = 200;
        TextLayout::CParagraph whole;
        whole.text = paragraph.text;
        whole.places = paragraph.places;
        whole.params.Append(paragraph.GetLength(), looks);
        if (change) {
            change(whole);
        }
        text->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(whole))});
        return text;
    }
    void AddPicture(int number, const VObj::CRect& rect) {
        AddBlock(u"DocumentProcessing.RasterPictureBlock", number, rect);
    }
    /// Cells have the ids from the table's number on; their texts stand in them, "" for none.
    void AddTable(int number, VObj::CArray<int32_t> columns, VObj::CArray<int32_t> rows,
                  const std::vector<std::pair<VObj::CRect, const char16_t*>>& cells) {
        AddBlock(u"DocumentProcessing.TableBlock", number,
                 {columns.front(), rows.front(), columns.back(), rows.back()});
        TextLayout::CTextTableGrid grid{std::move(columns), std::move(rows), {}};
        int next = number;
        for (const auto& [place, text] : cells) {
            grid.cells.push_back({place, IdOf(++next)});
        }
        const TextLayout::CTextTableGrid known = grid;
        texts->SetTable(IdOf(number), std::move(grid));
        next = number;
        for (const auto& [place, text] : cells) {
            ++next;
            if (*text != u'\0') {
                const int left = known.columns[static_cast<std::size_t>(place.left)] + 5;
                const int top = known.rows[static_cast<std::size_t>(place.top)] + 5;
                texts->SetRecognizedText(IdOf(next), Recognized({{text, left, top}}),
                                         Synthesis::TParagraphExtraction::SingleLines);
            }
        }
    }
    void AddBlock(VObj::CUnicodeStringView className, int number, const VObj::CRect& rect) {
        const auto block = VObj::CreateObject<DocumentProcessing::IBlock>(className);
        block->id = IdOf(number);
        block->region->SetRects({rect});
        layout->root->children.push_back(block);
    }

    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() override { return picture; }
    int32_t GetImageResolution() override { return resolution; }
    VObj::CSize GetImageSize() override { return size; }
    VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() override { return converter; }
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructureForRead() override { return structure; }

    VObj::CSize size;
    int32_t resolution = 300;
    VObj::CPtr<ImageDocument::IImageDocument> picture;
    /// Null: the picture is the scan, as far as anybody knows.
    VObj::CPtr<Image::ICoordinatesConverter> converter;
    /// Null: all texts belong to the main flow.
    VObj::CPtr<TextLayout::IPageStructure> structure;
};

/// Its pages have the ids from 1 on.
class CExportedDocument final : public TextLayout::IDocumentSupplier {
public:
    VObj::CArray<VObj::CPtr<CExportedPage>> pages;
    VObj::CPtr<TextLayout::IDocumentGlobalData> global =
        VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    /// A page that is not exported.
    Kavari::CPageId leftOut;
    /// Pages that are supplied and not released.
    int held = 0;

    CExportedPage& AddPage(VObj::CSize size = {2480, 3508}) {
        return *pages.emplace_back(VObj::Make<CExportedPage>(size));
    }

    bool IsReadOnly() const override { return true; }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalDataForWrite() override { VObj::GenerateInternalError(); }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override { return global; }
    VObj::CArray<Kavari::CPageId> GetAllPageIds() override {
        VObj::CArray<Kavari::CPageId> ids;
        for (uint32_t id = 1; id <= pages.size(); ++id) {
            ids.push_back({id});
        }
        return ids;
    }
    std::set<Kavari::CPageId> GetPageIds() override {
        const auto all = GetAllPageIds();
        std::set<Kavari::CPageId> ids(all.begin(), all.end());
        ids.erase(leftOut);
        return ids;
    }
    void SupplyPage(Kavari::CPageId) override { ++held; }
    VObj::CPtr<TextLayout::IPageData> GetSuppliedPageData(Kavari::CPageId id) override { return GetPageData(id); }
    VObj::CPtr<TextLayout::IPageData> GetPageData(Kavari::CPageId id) override { return pages.at(id.value - 1); }
    void WriteBackPage(Kavari::CPageId) override { VObj::GenerateInternalError(); }
    void CommitGlobalData() override { VObj::GenerateInternalError(); }
    void ReleasePage(Kavari::CPageId) override { --held; }
};

/// Counts what it is told, and cancels when the test says so.
class CExportHost final : public Export::IExporterCallback {
public:
    int calls = 0;
    int cancelAt = 0;
    std::vector<Export::EExportEvent> events;

    void OnProgress(uint32_t percent) override {
        EXPECT_GE(percent, last);
        EXPECT_LE(percent, 100u);
        last = percent;
        if (++calls == cancelAt) {
            VObj::ThrowUserException();
        }
    }
    void OnEvent(Export::EExportEvent event, VObj::CUnicodeStringView) override { events.push_back(event); }

private:
    uint32_t last = 0;
};

/// For the whole paragraph.
inline void ChangeLooks(TextLayout::CParagraph& paragraph,
                        const std::function<void(TextLayout::CCharParams&)>& change) {
    TextLayout::CCharParams looks = paragraph.params.At(0);
    change(looks);
    paragraph.params = {};
    paragraph.params.Append(paragraph.GetLength(), looks);
}

/// The same while a paragraph is added.
inline std::function<void(TextLayout::CParagraph&)> WithLooks(std::function<void(TextLayout::CCharParams&)> change) {
    return [change = std::move(change)](TextLayout::CParagraph& paragraph) { ChangeLooks(paragraph, change); };
}

inline void SetStyle(TextLayout::CParagraph& paragraph, const VObj::CGuid& style) {
    ChangeLooks(paragraph, [&](auto& looks) { looks.style = style; });
}

inline VObj::CPtr<Fonts::IFontFactory> GetSystemFonts() {
    return VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices")
        ->GetFactory(Fonts::EBuiltInFonts::OfSystem);
}

}  // namespace Tests
