#pragma once

#include <Export/IPdfParamsStorage.h>
#include <Export/PageParams.h>
#include <Export/PdfOutline.h>
#include <Fonts/IFontServices.h>

namespace Export {

/// Parameter files may set a password, and never tell one.
struct CPassword {
    VObj::CUnicodeString text;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(text); }
    void Serialize(Kavari::CArchiveNode& node) {
        if (!node.IsStoring()) {
            node.SerializeValue(u"text", text);
        }
    }
    friend bool operator==(const CPassword&, const CPassword&) = default;
};

struct CPdfSecurity {
    Kavari::TPdfEncryptionType type = Kavari::TPdfEncryptionType::None;
    /// In bytes, for `RCArbitrary`.
    int32_t keyLength = 16;
    Kavari::TPdfEncryptionScope scope = Kavari::TPdfEncryptionScope::AllContent;
    CPassword userPassword;
    CPassword ownerPassword;
    /// What whoever knows the user's password alone may do: the bits of ISO 32000.
    uint32_t permissions = 0xF3C;

    void Serialize(auto& archive) {
        Fields(archive)(u"type", type)(u"keyLength", keyLength)(u"scope", scope)(u"userPassword", userPassword)(
            u"ownerPassword", ownerPassword)(u"permissions", permissions);
    }
    friend bool operator==(const CPdfSecurity&, const CPdfSecurity&) = default;
};

/// Where a page came from, for bookmarks with the names of source files.
struct CPdfPageSource {
    /// Empty for a page that came from no file.
    VObj::CUnicodeString path;
    /// Of the page in that file, from 0.
    int32_t index = 0;

    void Serialize(auto& archive) { Fields(archive)(u"path", path)(u"index", index); }
    friend bool operator==(const CPdfPageSource&, const CPdfPageSource&) = default;
};

/// "Export.PdfOutlineParams"
struct CPdfOutlineParams {
    static constexpr const char16_t* ClassName = u"Export.PdfOutlineParams";

    Kavari::TPdfExportOutlineCreationMode mode = Kavari::TPdfExportOutlineCreationMode::NoOutline;
    /// For `WriteExternalOutline`.
    VObj::CArray<CPdfOutlineNode> nodes;
    /// One for each page, for the modes that name source files.
    VObj::CArray<CPdfPageSource> sources;

    void Serialize(auto& archive) { Fields(archive)(u"mode", mode)(u"nodes", nodes)(u"sources", sources); }
    friend bool operator==(const CPdfOutlineParams&, const CPdfOutlineParams&) = default;
};
using IPdfOutlineParams = VObj::TParams<CPdfOutlineParams>;

/// What an attached file is to the document, as ISO 32000-2 names it.
VOBJ_ENUM(EPdfRelationship, 8, Source, Data, Alternative, Supplement, EncryptedPayload, FormData, Schema, Unspecified);

struct CPdfAttachment {
    VObj::CUnicodeString path;
    VObj::CUnicodeString name;
    VObj::CUnicodeString description;
    EPdfRelationship relationship = EPdfRelationship::Unspecified;

    void Serialize(auto& archive) {
        Fields(archive)(u"path", path)(u"name", name)(u"description", description)(u"relationship", relationship);
    }
    friend bool operator==(const CPdfAttachment&, const CPdfAttachment&) = default;
};

/// What the metadata of an electronic invoice say of it.
struct CPdfInvoice {
    VObj::CUnicodeString fileName = u"ZUGFeRD-invoice.xml";
    VObj::CUnicodeString documentType = u"INVOICE";
    VObj::CUnicodeString conformanceLevel = u"BASIC";
    VObj::CUnicodeString version = u"1.0";

    void Serialize(auto& archive) {
        Fields(archive)(u"fileName", fileName)(u"documentType", documentType)(u"conformanceLevel", conformanceLevel)(
            u"version", version);
    }
    friend bool operator==(const CPdfInvoice&, const CPdfInvoice&) = default;
};

/// "Export.PdfExportParams"
struct CPdfParams {
    static constexpr const char16_t* ClassName = u"Export.PdfExportParams";

    /// As the options have them, but settled: conformance decides on `WriteTaggedPdf`, `WriteXmpMetadata` and
    /// `EmbedFonts`, the mode on `KeepRunningTitles` and, for text over pictures, on `KeepTextAndBackgroundColor`.
    VObj::CEnumSet<Kavari::TPdfExportOptions> attributes{
        Kavari::TPdfExportOptions::EmbedFonts, Kavari::TPdfExportOptions::KeepPictures,
        Kavari::TPdfExportOptions::KeepTextAndBackgroundColor, Kavari::TPdfExportOptions::KeepRunningTitles};
    Kavari::TPdfExportMode mode = Kavari::TPdfExportMode::ImageOnText;
    Kavari::TPdfExportPdfVersion version = Kavari::TPdfExportPdfVersion::Auto;
    /// None: no PDF/A.
    VObj::COptional<Kavari::TPdfExportPdfAVersion> pdfAVersion;
    Kavari::TInvisibleTextMode invisibleText = Kavari::TInvisibleTextMode::Auto;
    int32_t threadCount = 1;
    /// None: links look as the text does.
    VObj::COptional<Kavari::CColor> hyperlinksColor;
    CPdfPictures pictures;
    CPaper paper;
    CPdfOutlineParams outline;
    CDocumentInformation information;
    CPdfSecurity security;
    VObj::CArray<CPdfAttachment> attachments;
    VObj::COptional<CPdfInvoice> invoice;
    /// Has no stored form.
    VObj::CPtr<Fonts::IFontFactory> fonts;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"mode", mode)(u"version", version)(u"pdfAVersion", pdfAVersion)(
            u"invisibleText", invisibleText)(u"threadCount", threadCount)(u"hyperlinksColor", hyperlinksColor)(
            u"pictures", pictures)(u"paper", paper)(u"outline", outline)(u"information", information)(
            u"security", security)(u"attachments", attachments)(u"invoice", invoice);
    }
    friend bool operator==(const CPdfParams&, const CPdfParams&) = default;
};
using IPdfExportParams = VObj::TParams<CPdfParams>;

}  // namespace Export
