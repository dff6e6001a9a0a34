#pragma once

#include "OcrExport/Books/BookId.h"
#include "OcrExport/Files/PackedPicture.h"
#include "OcrExport/Files/WaitingText.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/Page/Flow.h"
#include "OcrExport/Page/Languages.h"

#include <Export/BookParams.h>

namespace OcrExport {

/// Books as FictionBook 2 describes them: one XML file with sections, notes and pictures.
class CFictionBookWriter final : public IFormatWriter, private IFlowReceiver {
public:
    using Params = Export::CBookParams;
    static CReadingRules GetReadingRules(const Params& params);

    CFictionBookWriter(const Params& bookParams, const CWriterTools& writerTools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    /// Has either texts or sections.
    struct CSection {
        int32_t level = 0;
        bool hasSections = false;
        bool isEmpty = true;
    };

    const Params params;
    const CWriterTools tools;
    CFlow flow;
    CLanguageFinder languages;
    CBookId id;
    CWaitingText body;
    CWaitingText pictures;
    /// Those that are open, each inside the one before it; the first is the book.
    VObj::CArray<CSection> sections{{0, true}};
    /// Texts of the open section that may have to stand in one of their own.
    std::string texts;
    std::string notes;
    std::string cover;
    int32_t pageCount = 0;
    int32_t noteCount = 0;
    int32_t pictureCount = 0;

    void TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) override;
    void TakeOther(const CPage& page, const CBlock& block) override;

    void BeginSection(const CParagraph& heading);
    void EndSections(int32_t level);
    void WriteTexts(bool isAmongSections);
    void Write(std::string_view text);
    std::string MakeRuns(const CParagraph& paragraph);
    std::string MakeRun(const CRun& run);
    std::string MakeReference(const std::string& mark, const CNote& note);
    std::string MakeTable(const CPage& page, const CBlock& table);
    /// Answers the element that shows it.
    std::string AddPicture(const CPackedPicture& picture);
    std::string MakeDescription() const;
};

}  // namespace OcrExport
