#pragma once

#include "engine/DrawnPages.h"
#include "engine/FakePageData.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <Ocr/IRecognizerSession.h>

#include <gmock/gmock.h>

#include <functional>

/// Drawn pages that are read as those of documents are.
namespace DocumentProcessing {

using Tests::Story;

inline Recognizer::CRecognizerParams English() {
    Recognizer::CRecognizerParams params;
    params.languages = {{u"English", 0x0409, u"abc", {}}};
    return params;
}

/// A block as hosts make them.
template <class Block>
VObj::CPtr<Block> MakeBlock(const char16_t* className, const VObj::CRect& place) {
    const auto block = VObj::CreateObject<Block>(className);
    block->id = VObj::CGuid::Create();
    block->region->SetRect(place);
    return block;
}

/// Answers from a function of the number of calls.
class CCallback final : public IProcessingCallback {
public:
    explicit CCallback(std::function<bool(int)> callerAnswer) : answer(std::move(callerAnswer)) {}

    bool OnProgress(int32_t percent) override {
        if (percent >= 0) {
            EXPECT_GE(percent, last);
            EXPECT_LE(percent, 100);
            last = percent;
        }
        return answer(++calls);
    }
    bool OnTip(ETip tip, VObj::CUnicodeStringView, IBlock*) override {
        tips.push_back(tip);
        return true;
    }
    bool OnRects(int32_t, const VObj::CArray<VObj::CRect>&) override { return true; }

    std::function<bool(int)> answer;
    int calls = 0;
    int32_t last = 0;
    VObj::CArray<ETip> tips;
};

/// The work on one page, from its picture to its texts.
class CWork {
public:
    explicit CWork(const Tests::CDrawnPage& page,
                   VObj::CPtr<Ocr::IRecognizerSession> recognizer =
                       VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"),
                   int resolution = 300)
        : session(VObj::CreateObject<IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
                      ->CreateProcessingSession(page.MakeDocument(resolution), 0, nullptr, std::move(recognizer))) {
        params.recognizer = English();
        // As documents have it unless somebody asks for more.
        params.page.suppressCheckmarks = true;
        params.page.suppressTextOnPictures = true;
        params.page.suppressDoublePageModel = true;
    }

    void Analyze(IProcessingCallback* callback = nullptr) {
        session->AnalyzePageLayout(nullptr, params, *layout, callback);
    }
    void Recognize(IProcessingCallback* callback = nullptr) {
        session->Recognize({}, {}, {}, *data, layout->root->children, callback);
    }
    VObj::CString TextOf(const IBlock& block) const {
        const auto text = data->texts->GetRecognizedText(block.id);
        return text ? VObj::ToUtf8(text->text) : "";
    }
    /// Those of all text blocks.
    VObj::CString GetText() const {
        VObj::CString all;
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (block->GetKind() == EBlockKind::Text) {
                all += (all.empty() ? "" : "\n") + TextOf(*block);
            }
        }
        return all;
    }
    /// The same with a line for each row of a table.
    VObj::CString GetRows() const {
        VObj::CString all;
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (const auto table = VObj::As<ITableBlock>(block)) {
                for (const CTableCell& cell : table->GetCells()) {
                    const VObj::CString text = TextOf(*cell.content);
                    all += (all.empty() || text.empty() ? "" : cell.place.left > 0 ? " " : "\n") + text;
                }
            } else if (block->GetKind() == EBlockKind::Text) {
                all += (all.empty() ? "" : "\n") + TextOf(*block);
            }
        }
        return all;
    }
    template <class Block>
    VObj::CPtr<Block> Find() const {
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (const auto found = VObj::As<Block>(block)) {
                return found;
            }
        }
        return nullptr;
    }

    CAnalysisParams params;
    VObj::CPtr<Tests::CFakePageData> data = VObj::Make<Tests::CFakePageData>();
    VObj::CPtr<ILayout> layout = data->layout;
    VObj::CPtr<IProcessingSession> session;
};

/// Each block behind a semicolon, the cells of a table between bars.
inline VObj::CString Describe(const CWork& work) {
    VObj::CString all;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        all += all.empty() ? "" : "; ";
        if (const auto table = VObj::As<ITableBlock>(block)) {
            for (const CTableCell& cell : table->GetCells()) {
                all += (cell.place.left > 0 ? "|" : cell.place.top > 0 ? " / " : "") + work.TextOf(*cell.content);
            }
        } else if (const auto mark = VObj::As<ICheckmarkBlock>(block)) {
            all += mark->state == 1 ? "[x]" : "[ ]";
        } else {
            all += block->GetKind() == EBlockKind::Text ? work.TextOf(*block) : "(picture)";
        }
    }
    std::ranges::replace(all, '\n', ' ');
    return all;
}

inline void DrawFrame(Tests::CDrawnPage& page, const VObj::CRect& rect) {
    page.Fill(rect, 0);
    page.Fill({rect.left + 3, rect.top + 3, rect.right - 3, rect.bottom - 3}, 255);
}

}  // namespace DocumentProcessing
