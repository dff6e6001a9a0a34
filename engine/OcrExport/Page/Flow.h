#pragma once

#include "OcrExport/Page/OpenTable.h"
#include "OcrExport/Page/PageTurn.h"

/// All pages as one text, for the formats that have no places.
namespace OcrExport {

struct CFlowPlace {
    bool isRunningTitle = false;
    bool isAside = false;
    /// Where the column begins in which the paragraph's first line stands.
    int32_t columnLeft = 0;
};

class IFlowReceiver {
public:
    virtual void TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) = 0;
    /// A table, a picture or a separator.
    virtual void TakeOther(const CPage& page, const CBlock& block) = 0;

protected:
    ~IFlowReceiver() = default;
};

/// Goes on with the text of the next paragraph.
void Join(CParagraph& paragraph, const CParagraph& next);

/// Two blocks that stand close below each other become one where a paragraph goes on from the first to the second.
void JoinBlocks(CPage& page);

/// Makes paragraphs and tables whole that the end of a column or a page has cut. What stands between their halves, as
/// pictures and running titles do, comes before them. Only a page that follows the last one in the document goes on
/// with its text.
class CFlow {
public:
    CFlow(IFlowReceiver& flowReceiver, bool doesJoinPages) : receiver(flowReceiver), joinsPages(doesJoinPages) {}

    void AddPage(const CPage& page);
    /// Hands out what is left.
    void Finish();

private:
    IFlowReceiver& receiver;
    const bool joinsPages;
    VObj::COptional<CParagraph> open;
    CFlowPlace openPlace;
    CPageTurn pageTurn;
    VObj::COptional<COpenTable> openTable;
    int32_t lastPage = 0;
    /// Notes and running titles at the end of a page, as long as the next one may go on with its text.
    VObj::CArray<std::pair<CParagraph, CFlowPlace>> below;

    const CBlock* GoOnWithTable(const CPage& page);
    void TakeOther(const CPage& page, std::size_t index);
    void HandOutBelow();
};

}  // namespace OcrExport
