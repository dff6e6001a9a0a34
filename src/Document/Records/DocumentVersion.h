#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// The version of all that documents store. From 93 on a document's header, its pages and its page files begin with
/// the versions of the stored components as well.
constexpr int32_t DocumentVersion = 96;

/// Writes the current versions, or reads and answers the stored document version. Newer ones raise
/// ERR_BAD_ARCHIVE_VERSION, those before 3 ERR_KV_BATCH_NOT_SUPPORTED.
int32_t SerializeDocumentVersion(VObj::CArchive& archive);

}  // namespace Kavari
