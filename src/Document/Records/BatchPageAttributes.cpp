/// The stored forms. Each version is read from 1 on:
///
///     first part          version                      23
///                         flags                        uint64
///                         block types                  set
///                         errors, warnings             PageWarnings.cpp
///                         creation                     PageEvents.cpp
///                         label                        UTF-8 string
///                         source image, picture        PictureFacts.cpp
///                         empty page                   optional bool, from version 15
///
///     whole record        version                      23
///                         first part
///                         page id                      uint32
///                         export, layout change, mark  events
///                         synthesis                    PageEvents.cpp
///                         guid                         16 bytes
///                         characters, suspicious ones  int32 each
///                         document data version        int32
///                         image change, edit           events
///                         recognition                  PageEvents.cpp; a plain event before version 16
///                         stored id                    uint32, from version 21
///                         unique id                    from version 21

#include "Document/Records/BatchPageAttributes.h"

#include "Foundation/Serialization/ArchiveTools.h"

namespace Kavari {

namespace {

constexpr int32_t AttributesVersion = 23;

void SerializeFlags(VObj::CArchive& archive, CPageFlags& flags) {
    CPageFlags::Words words = flags.GetWords();
    archive.Serialize(words[0], words[1]);
    flags = CPageFlags::FromWords(words);
}

}  // namespace

bool CBatchPageAttributesBase::AreFlagsConsistent() const noexcept {
    using Flag = TPageFlag;
    constexpr struct {
        Flag basis;
        CPageFlags dependent;
    } rules[] = {
        {Flag::HasLayout,
         {Flag::HasPageStructure, Flag::HasTextStorage, Flag::HasLayoutProperties, Flag::HasTextVariantsStorage}},
        {Flag::HasTextStorage, {Flag::HasPageStructure, Flag::HasTextVariantsStorage}},
        {Flag::HasPageStructure, {Flag::HasDocumentSynthesisData}},
    };
    return std::ranges::all_of(
        rules, [&](const auto& rule) { return flags.Has(rule.basis) || !flags.Intersects(rule.dependent); });
}

void CBatchPageAttributesBase::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(AttributesVersion, 1);
    SerializeFlags(archive, flags);
    archive.Serialize(blockTypes);
    archive.Serialize(errors, warnings, createEvent);
    SerializeUtf8String(archive, label);
    archive.Serialize(sourceImage, picture);
    if (version >= 15) {
        archive.Serialize(isEmptyPage);
    } else {
        isEmptyPage.reset();
    }
    archive.Check(archive.IsStoring() || AreFlagsConsistent());
}

CBatchPageAttributes::CBatchPageAttributes(CPageId newPageId)
    : pageId(newPageId), storedId{newPageId.value}, uniqueId(CUniquePageId::Create()) {}

void CBatchPageAttributes::ResetResults(bool andLayout) {
    flags = flags - PageFlagsOf(andLayout ? LayoutDataTypes : TextDataTypes) - CPageFlags{TPageFlag::ResetText};
    if (andLayout) {
        flags.Remove(TPageFlag::EmptyLayout);
        blockTypes = {};
    }
    synthesisEvent = {};
    ResetFindings();
}

void CBatchPageAttributes::ResetFindings() {
    recognitionEvent = {};
    layoutChangeEvent = {};
    markEvent = {};
    exportEvent = {};
    errors.clear();
    std::erase_if(warnings, [](const auto& warning) { return !warning->IsResolutionCorrected(); });
    charCount = 0;
    suspiciousCharCount = 0;
}

void CBatchPageAttributes::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(AttributesVersion, 1);
    CBatchPageAttributesBase::Serialize(archive);
    archive.Serialize(pageId, exportEvent, layoutChangeEvent, markEvent, synthesisEvent, guid, charCount,
                      suspiciousCharCount, documentDataVersion, imageChangeEvent, editEvent);
    if (version >= 16) {
        archive.Serialize(recognitionEvent);
    } else {
        recognitionEvent = {};
        archive.Serialize(recognitionEvent.event);
    }
    if (version >= 21) {
        archive.Serialize(storedId, uniqueId);
    } else {
        storedId.value = pageId.value;
        uniqueId = {};
    }
    if (archive.IsLoading() && uniqueId.IsNull()) {
        uniqueId = CUniquePageId::Create();
    }
}

}  // namespace Kavari
