#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/NamedArchive.h>

namespace Kavari {

/// How an exported text is encoded: a base for the record of a format's options. Both fields have rows of their own
/// in the format's table, which are not stored, since the pair is stored as one:
///
///     KAVARI_FIELD(EncodingType, encodingType).NotStored(),
///     KAVARI_FIELD(CodePageId, codePageId).NotStored(),
///     CFields::Stored<CExportOptionsWithCodePage>(u"codePage"),
struct CExportOptionsWithCodePage {
    TExportTextEncodingType encodingType = TExportTextEncodingType::Utf8;
    uint32_t codePageId = 1252;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        auto encoding = static_cast<int32_t>(encodingType);  // any number is stored
        archive.Serialize(encoding, codePageId);
        encodingType = static_cast<TExportTextEncodingType>(encoding);
    }
    void Serialize(CArchiveNode& node) {
        node.SerializeVersion(0);
        node.SerializeValue(u"encoding", encodingType);
        node.SerializeValue(u"codePage", codePageId);
    }
};

}  // namespace Kavari
