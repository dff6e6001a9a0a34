/*
 * Reads and writes the kind-specific part of the simple blocks, with one function per kind serving
 * both directions. Each puts its version first, then the common part, then children, fields or
 * text if the kind has them. Kinds with data of their own keep a notification scope open around
 * the whole record and close it as the last step.
 */
#include "Layout/Blocks/PlainBlocks.h"

#include "Options/Nullable/NullableOcrOptions.h"

namespace Kavari {

void CContainerBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts texts) {
    archive.SerializeVersion(Version);
    SerializeCommon(archive);
    SerializeChildren(archive, texts);
}

void CSeparatorGroupBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts texts) {
    archive.SerializeVersion(Version);
    SerializeCommon(archive);
    SerializeChildren(archive, texts);
}

void CSeparatorBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    // The loaded record is tested by the rule that SetSeparatorAttribute2 applies to its argument:
    // 0 passes, -1 does not.
    fields.Serialize(archive, version, [](const CSeparatorFields& loaded) { return loaded.attribute2 >= 0; });
    scope.Close();
}

void CRasterPictureBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    fields.Serialize(archive, version);
    scope.Close();
}

void CHandwrittenZoneBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    if (version == 0) {
        // These options go into a temporary object that is dropped at once. They are read only to
        // bring the archive to the text behind them.
        VObj::Make<COcrOptionsCombination>()->Serialize(archive);
    }
    // A copy is serialized, so storing leaves `text` alone. On loading, Replace runs only if the
    // stored forms differ; an equal text keeps its live object and raises no notification.
    CRecognizerTextHolder stored = text;
    archive.Serialize(stored);
    if (!(stored == text)) {
        Replace(stored);
    }
    scope.Close();
}

void CHandwrittenZoneBlock::SetRecognizerText(const Ocr::IRecognizerText* newText) {
    // Taken before anything is replaced, since `newText` may be the live object that Replace lets
    // go of.
    const CRecognizerTextHolder given(newText);
    // Nothing happens only when the block's own live object comes back unedited. With null and no
    // live object the comparison decides: an empty block stays as it is, a text not yet made live
    // is removed.
    if (!text.HasMadeLive(newText) || !(given == text)) {
        Replace(given);
    }
}

void CHandwrittenZoneBlock::Replace(const CRecognizerTextHolder& newText) {
    CBlockNotifyHelper scope(this, TBlockChangeKind::Data);
    text = newText;
    scope.Close();
}

void CVectorPictureBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    archive.SerializeVersion(Version);
    SerializeCommon(archive);
}

void CAutoAnalysisBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    archive.SerializeVersion(Version);
    SerializeCommon(archive);
}

void CCustomBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    archive.SerializeVersion(Version);
    SerializeCommon(archive);
}

}  // namespace Kavari
