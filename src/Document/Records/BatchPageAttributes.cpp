/// The stored forms. Each version is read from 1 on:
///
///     first part          version                      23
///                         flags                        uint64
///                         block types                  set
///                         errors, warnings             PageWarnings.cpp
///                         creation                     PageEvents.cpp
///                         label                        UTF-8 string
///                         source image                 below
///                         image format                 optional, below
///                         image modifications          ImageModifications.cpp
///                         aux data                     below
///                         image content                optional: version 0, form and type as small values
///                         source image info            optional, below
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
///
///     source image        version 0; bool, true for none; id, page index as int32, password as string
///     image format        version 0; size, resolution as int32, colour type as int32
///     aux data            version 0; bool, true for none; document id, page index as int32
///     source image info   version 6; size, resolution, file format as int32; flag A from version 1, flag B from
///                         version 5, value as uint32 from version 6

#include "Document/Records/BatchPageAttributes.h"

#include "Document/Records/ImageModifications.h"
#include "Foundation/Serialization/ArchiveTools.h"

#include <tuple>

namespace Kavari {

namespace {

constexpr int32_t AttributesVersion = 23;

/// Begins a record that may be empty. On loading, one that is starts anew.
template <class T>
bool SerializeIsEmpty(VObj::CArchive& archive, T& record) {
    archive.SerializeVersion(0);
    bool isEmpty = record.IsEmpty();
    archive.Serialize(isEmpty);
    if (isEmpty && archive.IsLoading()) {
        record = T();
    }
    return isEmpty;
}

void SerializeFlags(VObj::CArchive& archive, CPageFlags& flags) {
    CPageFlags::Words words = flags.GetWords();
    archive.Serialize(words[0], words[1]);
    flags = CPageFlags::FromWords(words);
}

}  // namespace

void SerializeImageContent(VObj::CArchive& archive, VObj::COptional<CImageContent>& content) {
    archive.SerializeVersion(0);
    bool isAbsent = !content.has_value();
    archive.Serialize(isAbsent);
    if (isAbsent) {
        content.reset();
        return;
    }
    CImageContent value = content.value_or(CImageContent());
    archive.SerializeVersion(0);
    SerializeSmallEnum(archive, value.form);
    SerializeSmallEnum(archive, value.type);
    content = value;
}

void CBatchPageImageFormat::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(size, resolution, colorType);
}

void CBatchPageSourceImageRef::Serialize(VObj::CArchive& archive) {
    if (!SerializeIsEmpty(archive, *this)) {
        archive.Serialize(id, pageIndex, password);
    }
}

void CBatchPageAuxData::Serialize(VObj::CArchive& archive) {
    if (!SerializeIsEmpty(archive, *this)) {
        archive.Serialize(documentId, pageIndex);
        archive.Check(!IsEmpty());
    }
}

void CBatchPageSourceImageInfo::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(6);
    archive.Serialize(size, resolution, fileFormat);
    if (version >= 1) {
        archive.Serialize(flagA);
    }
    if (version >= 5) {
        archive.Serialize(flagB);
    }
    if (version >= 6) {
        archive.Serialize(value);
    }
}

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
    SerializePageErrors(archive, errors);
    SerializePageWarnings(archive, warnings);
    archive.Serialize(createEvent);
    SerializeUtf8String(archive, label);
    archive.Serialize(sourceImage, imageFormat);
    SerializeImageModifications(archive, imageModifications);
    archive.Serialize(auxData);
    SerializeImageContent(archive, imageContent);
    archive.Serialize(sourceImageInfo);
    if (version >= 15) {
        archive.Serialize(isEmptyPage);
    } else {
        isEmptyPage.reset();
    }
    archive.Check(archive.IsStoring() || AreFlagsConsistent());
}

bool operator==(const CBatchPageAttributesBase& a, const CBatchPageAttributesBase& b) {
    const auto plainFields = [](const CBatchPageAttributesBase& record) {
        return std::tie(record.flags, record.blockTypes, record.createEvent, record.label, record.sourceImage,
                        record.imageFormat, record.auxData, record.imageContent, record.sourceImageInfo,
                        record.isEmptyPage);
    };
    return plainFields(a) == plainFields(b) && AreErrorsEqual(a.errors, b.errors) &&
           AreWarningsEqual(a.warnings, b.warnings) &&
           (a.imageModifications == b.imageModifications ||
            ImageModificationsOf(a.imageModifications) == ImageModificationsOf(b.imageModifications));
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

bool operator==(const CBatchPageAttributes& a, const CBatchPageAttributes& b) {
    const auto ownFields = [](const CBatchPageAttributes& record) {
        return std::tie(record.pageId, record.storedId, record.uniqueId, record.guid, record.imageChangeEvent,
                        record.editEvent, record.recognitionEvent, record.exportEvent, record.layoutChangeEvent,
                        record.markEvent, record.synthesisEvent, record.charCount, record.suspiciousCharCount,
                        record.documentDataVersion);
    };
    return ownFields(a) == ownFields(b) &&
           static_cast<const CBatchPageAttributesBase&>(a) == static_cast<const CBatchPageAttributesBase&>(b);
}

}  // namespace Kavari
