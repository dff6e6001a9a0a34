/// The file "textDocument.dat":
///
///     version      3; versions 1 and 2 are read
///     text         a buffered object, "QMT.Text.TextDocument"
///     ...          in version 1 another buffered object, which nobody needs
///     page ids     of the pages that the text was built from, in their order

#include "Document/DocumentSynthesis/TextDocumentData.h"

#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Foundation/Tools/BusyFiles.h"

#include <Text/ITextDocument.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::CArchive;
using VObj::Verify;

static constexpr const char16_t* TextClass = u"QMT.Text.TextDocument";

static void WaitForText(const std::function<void()>& access) {
    VeskTools::CBusyFileAccessSettings settings(1000);
    AccessBusyFile(settings, access);
}

void CTextDocumentData::CContent::Serialize(CArchive& archive) {
    const int32_t version = archive.SerializeVersion(3, 1);
    archive.Serialize(*text);
    archive.Check(!text->HasObject() || text->GetClassName() == TextClass);
    if (version == 1) {
        CBufferedObject::Skip(archive);
    }
    archive.Serialize(pageIds);
}

VObj::CUnicodeString CTextDocumentData::GetPath() const {
    return VObj::FileSystem::MergePath(owner.GetFolder(), u"textDocument.dat");
}

const CTextDocumentData::CContent& CTextDocumentData::GetContent() {
    Verify(owner.IsLocked());
    if (!content) {
        CContent loaded{VObj::Make<CBufferedObject>(), {}};
        if (HasTextDocument()) {
            VObj::CFile file;
            WaitForText([&] { file.Open(GetPath(), VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
            CArchive archive(file, CArchive::EDirection::Loading);
            archive.Serialize(loaded);
        }
        content = std::move(loaded);
    }
    return *content;
}

VObj::CPtr<Text::ITextDocument> CTextDocumentData::GetTextDocument() {
    const CContent& stored = GetContent();
    auto document = VObj::CreateObject<Text::ITextDocument>(TextClass);
    if (stored.text->HasObject()) {
        stored.text->LoadObject(*document);
    }
    return document;
}

void CTextDocumentData::SetTextDocument(const Text::ITextDocument* document, CPageIds pages) {
    SetBuffered(VObj::Make<CBufferedObject>(document), std::move(pages));
}

bool CTextDocumentData::HasTextDocument() const {
    return content ? content->text->HasObject() : VObj::FileSystem::AccessFile(GetPath());
}

VObj::CPtr<CBufferedObject> CTextDocumentData::GetBuffered() {
    return GetContent().text;
}

const CTextDocumentData::CPageIds& CTextDocumentData::GetPageIds() {
    return GetContent().pageIds;
}

void CTextDocumentData::SetBuffered(VObj::CPtr<CBufferedObject> text, CPageIds pages) {
    Verify(owner.IsLockedForWriting());
    content = CContent{text ? std::move(text) : VObj::Make<CBufferedObject>(), std::move(pages)};
    isSet = true;
}

void CTextDocumentData::Forget() noexcept {
    content.reset();
    isSet = false;
}

void CTextDocumentData::Flush() {
    if (!isSet) {
        return;
    }
    VObj::CRollback forgetting([this] { Forget(); });  // or somebody would see what nobody else has
    const VObj::CUnicodeString path = GetPath();
    if (content->text->HasObject()) {
        VObj::FileSystem::MakeDir(owner.GetFolder(), VObj::EBelongs::ToFolder);
        WaitForText([&] {
            VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
            CArchive archive(file.Content(), CArchive::EDirection::Storing);
            archive.Store(*content);
            archive.Close();
            file.Commit();
        });
    } else if (VObj::FileSystem::AccessFile(path)) {
        VObj::FileSystem::Remove(path);
    }
    forgetting.Commit();
    isSet = false;
}

}  // namespace Kavari
