#pragma once

#include "Pdf/PdfFile.h"

#include <qpdf/QPDFNumberTreeObjectHelper.hh>

namespace PdfService {

/// What a merged file has beside its pages: what files say of themselves, which comes from the first one, their
/// attached files, and the tags of their texts.
class CMergedParts {
public:
    explicit CMergedParts(QPDF& mergedPdf);

    /// The pages are those of the source as they are in the merged file now.
    void Add(CPdfFile& source, const std::vector<QPDFObjectHandle>& pages);
    /// To be called once, behind the last file.
    void Finish();

private:
    QPDF& merged;
    bool hasFiles = false;
    /// Of the standard that the files keep; none when they differ.
    VObj::COptional<std::string> claims;
    std::vector<QPDFObjectHandle> attachments;
    std::vector<QPDFObjectHandle> associatedFiles;

    QPDFObjectHandle structure;
    QPDFNumberTreeObjectHelper structureOfPages;
    long long structureCount = 0;
    bool isAllTagged = true;

    QPDFObjectHandle Copy(CPdfFile& source, QPDFObjectHandle object);
    void AddDescription(CPdfFile& source);
    void AddAttachments(CPdfFile& source);
    void AddStructure(CPdfFile& source, const std::vector<QPDFObjectHandle>& pages);
};

}  // namespace PdfService
