#pragma once

#include <DocumentProcessing/IDocumentSaver.h>

namespace ImageDocument {

class CFolderDocumentStorage final : public IFolderDocumentStorage {
public:
    void SetFolder(VObj::CUnicodeStringView newFolder) override { folder = newFolder; }
    VObj::CUnicodeString GetFolder() const override { return folder; }

private:
    VObj::CUnicodeString folder;
};

}  // namespace ImageDocument
