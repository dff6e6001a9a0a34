/// The stored form of the attachments:
///
///     version            3
///     added by user      the count, then each as an object
///     examined pages     page ids; before version 2 a count of 32-bit words in
///     which page n is bit n examined sources   ids; from version 1 on

#include "Document/Batch/PdfRecords.h"

#include <bit>

namespace Kavari {

void CPdfAttachmentsRecord::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(3);
    archive.Serialize(addedByUser);
    // No attachment is missing from the list.
    archive.Check(std::ranges::all_of(addedByUser, [](const auto& attachment) { return attachment != nullptr; }));
    if (version >= 2) {
        archive.Serialize(examinedPages);
    } else {
        examinedPages.clear();
        uint32_t firstPage = 0;
        for (uint32_t word : archive.Load<VObj::CArray<uint32_t>>()) {
            for (; word != 0; word &= word - 1) {
                examinedPages.push_back({firstPage + static_cast<uint32_t>(std::countr_zero(word))});
            }
            firstPage += 32;
        }
    }
    if (version >= 1) {
        archive.Serialize(examinedSources);
    }
}

}  // namespace Kavari
