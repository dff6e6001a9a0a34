#include "Document/Page/OcrLanguagesStorage.h"

namespace Kavari {

void COcrLanguagesStorage::Fill(const CBlocks& blocks) {
    names.clear();
    Add(blocks);
}

void COcrLanguagesStorage::Add(const CBlocks& blocks) {
    for (const auto& block : blocks) {
        if (const auto text = VObj::As<DocumentProcessing::ITextBlock>(block)) {
            for (const CRecognitionLanguage& language : text->recognizerParams.languages) {
                names.insert(language.name);
            }
        }
    }
}

void COcrLanguagesStorage::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    VObj::CArray<VObj::CUnicodeString> list(names.begin(), names.end());
    archive.Serialize(list);
    names = {list.begin(), list.end()};
}

}  // namespace Kavari
