/// The stored forms. What all texts share:
///
///     version                5
///     global data            buffered object; before version 3 the object itself
///     text                   buffered object, from version 3 on
///     pages of the data      ids, from version 2 on; version 1 has a bool instead, true when nobody noted them
///     pages of the text      ids, from version 3 on
///     (one more object)      buffered object, in version 3 alone
///
/// What a PDF file says:
///
///     version                1
///     data                   buffered object or none; before version 1 a bool and, if true, the object itself
///     id of the file         from version 1 on

#include "Portable/PortableDocumentData.h"

#include "Document/Storage/BatchPageStorageAuxData.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

constexpr const char16_t* GlobalDataClass = u"Text.DocumentGlobalData";
constexpr const char16_t* TextClass = u"QMT.Text.TextDocument";

/// What it holds, or an empty object.
template <class T>
VObj::CPtr<T> OpenOrCreate(const CBufferedObject& buffered, const char16_t* className) {
    auto object = VObj::CreateObject<T>(className);
    if (buffered.HasObject()) {
        buffered.LoadObject(*object);
    }
    return object;
}

bool HoldsNothingElse(const CBufferedObject& buffered, VObj::CUnicodeStringView className) {
    return !buffered.HasObject() || buffered.GetClassName() == className;
}

}  // namespace

// What all texts share

CPortableDocumentOcrData::CPortableDocumentOcrData(CEntireDocumentData& data)
    : globalDataPages(data.SynthesisData().GetGlobalDataPages()),
      globalData(VObj::Make<CBufferedObject>(data.SynthesisData().GetGlobalData().Get())) {
    if (data.TextDocumentData().HasTextDocument()) {
        textDocument = data.TextDocumentData().GetBuffered();
        textDocumentPages = data.TextDocumentData().GetPageIds();
    }
}

VObj::CPtr<TextLayout::IDocumentGlobalData> CPortableDocumentOcrData::GetDocumentGlobalData() {
    if (!liveGlobalData) {
        liveGlobalData = OpenOrCreate<TextLayout::IDocumentGlobalData>(*globalData, GlobalDataClass);
    }
    return liveGlobalData;
}

VObj::CPtr<Text::ITextDocument> CPortableDocumentOcrData::GetTextDocument() {
    if (!liveTextDocument) {
        liveTextDocument = OpenOrCreate<Text::ITextDocument>(*textDocument, TextClass);
    }
    return liveTextDocument;
}

void CPortableDocumentOcrData::SetDocumentGlobalData(VObj::CPtr<TextLayout::IDocumentGlobalData> data) {
    if (data) {
        globalData = VObj::Make<CBufferedObject>(data.Get());
        liveGlobalData = std::move(data);
    }
}

void CPortableDocumentOcrData::ApplyTo(CEntireDocumentData& data) {
    const auto newGlobalData = GetDocumentGlobalData();
    if (textDocument->HasObject()) {
        GetTextDocument();  // damaged data raise before anything has changed
    }
    data.TextDocumentData().SetBuffered(textDocument, textDocumentPages);
    VObj::CopyObject(*newGlobalData, *data.SynthesisData().GetGlobalData());
    data.SynthesisData().SetGlobalDataPages(globalDataPages);
}

void CPortableDocumentOcrData::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(5);
    if (archive.IsLoading()) {
        needsPages = false;
        liveGlobalData = nullptr;
        liveTextDocument = nullptr;
        globalData = VObj::Make<CBufferedObject>();
        textDocument = VObj::Make<CBufferedObject>();
        globalDataPages.clear();
        textDocumentPages.clear();
    }
    if (version < 3) {
        LoadOldVersion(archive, version);
        return;
    }
    archive.Serialize(*globalData, *textDocument, globalDataPages, textDocumentPages);
    if (version == 3) {
        CBufferedObject::Skip(archive);
    }
    archive.Check(HoldsNothingElse(*globalData, GlobalDataClass) && HoldsNothingElse(*textDocument, TextClass));
}

void CPortableDocumentOcrData::LoadOldVersion(VObj::CArchive& archive, int32_t version) {
    const auto data = VObj::CreateObject<TextLayout::IDocumentGlobalData>(GlobalDataClass);
    archive.Serialize(*data);
    globalData = VObj::Make<CBufferedObject>(data.Get());
    if (version == 1) {
        archive.Serialize(needsPages);
    } else if (version == 2) {
        archive.Serialize(globalDataPages);
    }
}

// What a PDF file says

VObj::CPtr<AuxInfo::IDocumentAuxData> CPortableDocumentAuxData::GetDocumentAuxData() {
    if (!live && stored && stored->HasObject()) {
        CSerializableDocumentAuxData wrapper;
        stored->LoadObject(wrapper);
        live = wrapper.GetAuxData();
    }
    return live;
}

void CPortableDocumentAuxData::SetDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data) {
    VObj::Verify(static_cast<bool>(data));
    stored = StoreDocumentAuxData(data);
    live = std::move(data);
}

void CPortableDocumentAuxData::Serialize(VObj::CArchive& archive) {
    if (archive.IsLoading()) {
        live = nullptr;
    }
    if (archive.SerializeVersion(1) >= 1) {
        archive.Serialize(stored, documentId);
        archive.Check(!stored || HoldsNothingElse(*stored, u"Kavari.SerializableDocumentAuxData"));
        return;
    }
    stored = nullptr;
    if (archive.Load<bool>()) {
        const auto wrapper = VObj::Make<CSerializableDocumentAuxData>();
        archive.Serialize(*wrapper);
        stored = VObj::Make<CBufferedObject>(wrapper.Get());
        documentId = CGuidBasedIdentifier::Create();
    }
}

}  // namespace Kavari
