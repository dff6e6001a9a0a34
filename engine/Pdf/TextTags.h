#pragma once

#include "Pdf/PdfFile.h"

#include <qpdf/QPDFNumberTreeObjectHelper.hh>

namespace PdfService {

/// Tells a tagged file of texts that come onto its pages: programs that read aloud go by the tags alone. Files without
/// tags stay so, and damaged ones as they are.
class CTextTags {
public:
    explicit CTextTags(CPdfFile& taggedFile);

    /// Marks the operators that show the texts of a page. These are a paragraph before all else on it.
    std::string Mark(int32_t pageIndex, const std::string& operators);

private:
    struct CMember {
        QPDFObjectHandle element = QPDFObjectHandle::newNull();
        /// The group that has it. Marks that stand among elements don't name theirs.
        QPDFObjectHandle parent;
    };
    CPdfFile& file;
    /// Null for a file without tags.
    QPDFObjectHandle structure;
    std::optional<QPDFNumberTreeObjectHelper> elementsOfPages;
    /// For each page, what its texts go before; null behind the last one.
    std::vector<CMember> nextMembers;

    void FindNextMembers();
    QPDFObjectHandle FindElements(QPDFObjectHandle page);
    bool IsGroup(QPDFObjectHandle element) const;
    void Insert(QPDFObjectHandle element, CMember next);
};

}  // namespace PdfService
