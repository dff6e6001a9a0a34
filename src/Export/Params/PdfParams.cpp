/*
 * Turns the options of a PDF export into the parameters that the exporter gets. BuildPdfParams
 * first refuses options that contradict each other, then settles the attributes, and after that
 * fills pictures, paper, outline, information, security, attachments and fonts. Two sets of
 * attributes are in play: the user's own, which the helpers read again from the options, and the
 * settled copy in the parameters, which the picture step may still change. BuildImagePdfParams
 * goes its own way with fixed values. GetPdfProtectionWarning follows the conditions of
 * BuildSecurity, so the two must change together.
 */
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/ErasedNames.h"
#include "Export/Params/CommonParams.h"
#include "Export/Params/FormatParams.h"
#include "Export/Params/PictureParamsConverter.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "Library/PdfExportProfileLoader.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExternalOutline.h>
#include <Kavari/IDebugOptions.h>
#include <Kavari/IDocument.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentPageEvents.h>
#include <Kavari/IPdfAttachments.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using CPdfAttributes = VObj::CEnumSet<TPdfExportOptions>;

// The version counts only together with SaveToPdfA: Ver3b in the options without that attribute
// gives false.
static bool IsPdfA3(const IPdfExportOptions& options) {
    const TPdfExportPdfAVersion version = options.GetPdfAVersion();
    return options.GetAttributes().Has(TPdfExportOptions::SaveToPdfA) &&
           (version == TPdfExportPdfAVersion::Ver3a || version == TPdfExportPdfAVersion::Ver3b ||
            version == TPdfExportPdfAVersion::Ver3u);
}

/// PDF/A-4f must even have some.
static bool MayHaveAttachments(const IPdfExportOptions& options) {
    const TPdfExportPdfAVersion version = options.GetPdfAVersion();
    // Without PDF/A nothing stands against attachments. Within it Ver2a and plain Ver4 are turned
    // down, while the three versions of part 3, Ver4e and Ver4f pass.
    return !options.GetAttributes().Has(TPdfExportOptions::SaveToPdfA) || IsPdfA3(options) ||
           version == TPdfExportPdfAVersion::Ver4e || version == TPdfExportPdfAVersion::Ver4f;
}

// Looks at the attributes as the user set them, before SettleConformance adds WriteXmpMetadata on
// its own account. Checking the settled set instead would blame users for what they didn't choose.
static void CheckForContradictions(const IPdfExportOptions& options) {
    const CPdfAttributes attributes = options.GetAttributes();
    // Invoices are held to a stricter rule than source attachments: with Ver4f,
    // WriteSourceAttachments passes, but ZUGFeRDCompliance still raises the error.
    if ((attributes.Has(TPdfExportOptions::ZUGFeRDCompliance) && !IsPdfA3(options)) ||
        (attributes.Has(TPdfExportOptions::WriteSourceAttachments) && !MayHaveAttachments(options))) {
        VObj::GenerateCheck(ERR_KV_EXPORT_ATTACHMENTS_NEED_PDFA3);
    }
    const bool isOfStandard =
        attributes.Intersects({TPdfExportOptions::SaveToPdfA, TPdfExportOptions::SaveToPdfUA,
                               TPdfExportOptions::SaveToPdfE, TPdfExportOptions::ZUGFeRDCompliance});
    // XMP metadata came with PDF 1.4, so asking for it in 1.3 is refused. Under a standard the
    // metadata is written anyway, and the chosen version isn't held against it.
    if (attributes.Has(TPdfExportOptions::WriteXmpMetadata) && !isOfStandard &&
        options.GetPdfVersion() == TPdfExportPdfVersion::Ver13) {
        VObj::GenerateCheck(ERR_KV_EXPORT_METADATA_NEED_PDF14);
    }
    // Injection needs a mode that has both the page image and text, so TextAndPictures and
    // ImageOnly fail here.
    VObj::Verify(!attributes.Has(TPdfExportOptions::PrepareForInject) ||
                 options.GetExportMode() == TPdfExportMode::TextOnImage ||
                 options.GetExportMode() == TPdfExportMode::ImageOnText);
}

/// Standards decide on the structure of the text and on metadata.
static void SettleConformance(CPdfAttributes& attributes, const IPdfExportOptions& options) {
    const bool isArchive = attributes.Has(TPdfExportOptions::SaveToPdfA);
    const TPdfExportPdfAVersion version = options.GetPdfAVersion();
    if (attributes.Intersects({TPdfExportOptions::SaveToPdfA, TPdfExportOptions::SaveToPdfUA,
                               TPdfExportOptions::SaveToPdfE, TPdfExportOptions::ZUGFeRDCompliance})) {
        attributes.Add(TPdfExportOptions::WriteXmpMetadata);
        const bool isAccessible =
            isArchive && (version == TPdfExportPdfAVersion::Ver1a || version == TPdfExportPdfAVersion::Ver2a ||
                          version == TPdfExportPdfAVersion::Ver3a);
        // Tags follow the standard before the user. PDF/UA and the versions Ver1a, Ver2a and Ver3a
        // force them on; other PDF/A versions below Ver4, such as Ver3b, force them off. From Ver4
        // on, and for PDF/E, the user's choice stays. PDF/UA is tested first, so Ver3b together
        // with SaveToPdfUA is still tagged.
        if (attributes.Has(TPdfExportOptions::SaveToPdfUA) || isAccessible) {
            attributes.Add(TPdfExportOptions::WriteTaggedPdf);
        } else if (isArchive && version < TPdfExportPdfAVersion::Ver4) {
            // The comparison above relies on the order of the enumerators: those of parts 1 to 3
            // have to stand before Ver4.
            attributes.Remove(TPdfExportOptions::WriteTaggedPdf);
        }
    } else if (options.GetExportMode() == TPdfExportMode::ImageOnly) {
        // Pages that are nothing but images have no text to tag. The mode decides this only where
        // no standard does.
        attributes.Remove(TPdfExportOptions::WriteTaggedPdf);
    }
    if (isArchive) {
        // PDF/A doesn't allow images to ask for interpolation, so the user's wish is dropped.
        attributes.Remove(TPdfExportOptions::PictureInterpolation);
    }
}

// With special cases prohibited the user's wish is the answer as it stands. Otherwise PDF/A and
// PDF/UA embed fonts even unasked, and hidden text goes without them even if asked: EmbedFonts
// with ImageOnText gives false, but adding SaveToPdfA makes it true.
static bool EmbedsFonts(const IPdfExportOptions& options) {
    const CPdfAttributes attributes = options.GetAttributes();
    const bool isWanted = attributes.Has(TPdfExportOptions::EmbedFonts);
    if (attributes.Has(TPdfExportOptions::ProhibitSpecialCasesForEmbedFonts)) {
        return isWanted;
    }
    // Text that nobody sees needs no letters.
    const bool isHidden =
        options.GetExportMode() == TPdfExportMode::ImageOnText || options.GetExportMode() == TPdfExportMode::ImageOnly;
    return attributes.Intersects({TPdfExportOptions::SaveToPdfA, TPdfExportOptions::SaveToPdfUA}) ||
           (isWanted && !isHidden);
}

// Begins with the user's attributes and overrides those that links, mode or standards decide.
// SettleConformance has to stay last, so that no earlier rule can undo what a standard demands.
static CPdfAttributes SettleAttributes(const IPdfExportOptions& options, const CExportInputs& inputs) {
    CPdfAttributes attributes = options.GetAttributes();
    const TPdfExportMode mode = options.GetExportMode();
    if (!MayWriteLinks(inputs)) {
        attributes.Add(TPdfExportOptions::DontExportLink);
    }
    if (mode == TPdfExportMode::ImageOnly) {
        attributes.Remove(TPdfExportOptions::KeepRunningTitles);
    } else if (mode != TPdfExportMode::TextAndPictures) {
        // In the modes with image and text the user's own KeepTextAndBackgroundColor is
        // overwritten, and only the prohibiting attribute turns it off. TextAndPictures and
        // ImageOnly leave it as it was.
        attributes.Set(TPdfExportOptions::KeepTextAndBackgroundColor,
                       !attributes.Has(TPdfExportOptions::ProhibitKeepTextColorForImage));
    }
    attributes.Set(TPdfExportOptions::EmbedFonts, EmbedsFonts(options));
    // Works in both directions: unless scaling is prohibited, ImageOnText or an invisible text
    // mode other than Disabled turns this on, and in all other cases it is turned off, even if the
    // user had set it.
    attributes.Set(
        TPdfExportOptions::ScalingForPreventingVirtualSpaces,
        !attributes.Has(TPdfExportOptions::ProhibitUseScaling) &&
            (options.GetInvisibleTextMode() != TInvisibleTextMode::Disabled || mode == TPdfExportMode::ImageOnText));
    SettleConformance(attributes, options);
    return attributes;
}

// Automatic size wins over SetPageSizeByLayoutSize when both are set. With the latter alone, size
// and margins keep the defaults of CPaper; with neither, they come from the paper size options.
static Export::CPaper BuildPdfPaper(const IPdfExportOptions& options) {
    const CPdfAttributes attributes = options.GetAttributes();
    Export::CPaper paper;
    if (attributes.Has(TPdfExportOptions::UseAutoPageSizeAndMargins)) {
        paper.mode = options.GetExportMode() == TPdfExportMode::TextAndPictures ? TPaperSizeExportMode::SynthesisSize
                                                                                : TPaperSizeExportMode::ImageSize;
    } else if (!attributes.Has(TPdfExportOptions::SetPageSizeByLayoutSize)) {
        paper = BuildPaper(*options.GetPaperSizeOptions());
    }
    // Has to follow the choice above, because BuildPaper replaces the whole object and would wipe
    // out an orientation set earlier.
    paper.orientation = options.GetOrientation();
    return paper;
}

// Copies the tree by calling itself for the children of each node, and keeps the order of
// siblings.
static VObj::CArray<Export::CPdfOutlineNode> BuildOutlineNodes(const IPdfExternalOutlineNodes& external,
                                                               const CDocumentPagesArray& pages) {
    VObj::CArray<Export::CPdfOutlineNode> nodes;
    for (int32_t i = 0; i < external.GetCount(); ++i) {
        const IPdfExternalOutlineNode& source = *external.GetAt(i);
        Export::CPdfOutlineNode node;
        node.caption = source.GetCaption();
        node.color = {source.GetColor().value};
        node.isItalic = source.IsItalic();
        node.isBold = source.IsBold();
        node.position = {source.GetPositionX(), source.GetPositionY()};
        // The page becomes an index into the given array, counted from 0, so the third page gives
        // 2. A node that finds no page keeps the default index.
        if (const auto page = source.FindPage(pages)) {
            node.page = static_cast<int32_t>(std::ranges::find(pages, page) - pages.begin());
        }
        node.children = BuildOutlineNodes(*source.GetChildren(), pages);  // the options limit their depth
        nodes.push_back(std::move(node));
    }
    return nodes;
}

/// Their names become bookmarks.
static VObj::CArray<Export::CPdfPageSource> BuildPageSources(const CExportInputs& inputs) {
    VObj::CArray<Export::CPdfPageSource> sources;
    for (const auto& page : inputs.pages) {
        const auto event = page->GetCreateEvent();
        const bool isFromFile = event->GetCreationKind() == TPageCreationKind::File;
        // A page that didn't come from a file still gets an empty entry. Leaving it out would
        // shift the rest: the entry at index 4 has to belong to the fifth page.
        sources.push_back(isFromFile ? Export::CPdfPageSource{event->GetSourceFilePath(), event->GetSourceFileIndex()}
                                     : Export::CPdfPageSource());
    }
    // File names would show up as bookmarks, so those that were erased have to be hidden here as
    // well. The lambda lends each name to the function it is given and writes the result back.
    HideErasedNames(inputs.pages, inputs.covers, [&](const auto& function) {
        for (Export::CPdfPageSource& source : sources) {
            VObj::CUnicodeString name = VObj::FileSystem::GetNameExt(source.path);
            function(name);
            // Only what follows the last slash is exchanged. In scans/a.pdf the slash is at 5, so
            // replacing starts at 6. Without a slash rfind gives npos, adding 1 wraps round to 0,
            // and the whole text is replaced.
            source.path.replace(source.path.rfind(u'/') + 1, source.path.npos, name);
        }
    });
    return sources;
}

// Fills nodes or sources, but not both, and for modes that need neither it leaves both empty. The
// external outline is dereferenced only in its own mode, so only there must the options have one.
static Export::CPdfOutlineParams BuildOutline(const IPdfExportOptions& options, const CExportInputs& inputs) {
    using enum TPdfExportOutlineCreationMode;
    Export::CPdfOutlineParams outline;
    outline.mode = options.GetOutlineCreationMode();
    if (outline.mode == WriteExternalOutline) {
        outline.nodes = BuildOutlineNodes(*options.GetExternalOutline(), MakeDocumentPagesArray(inputs.pages));
    } else if ((outline.mode == UseSourceFileNamesAndHeadings || outline.mode == UseSourceFileNamesAndPageNumbers) &&
               !options.GetAttributes().Has(TPdfExportOptions::ProhibitAddPageSourceInfoInOutlineParams)) {
        outline.sources = BuildPageSources(inputs);
    }
    return outline;
}

static Export::CDocumentInformation BuildPdfInformation(const IPdfExportOptions& options, const CExportInputs& inputs) {
    const IDocumentMetadataWritingOptions& writing = *options.GetDocumentMetadataWritingOptions();
    Export::CDocumentInformation information = BuildFullInformation(inputs, writing);
    information.timeZone = options.GetTimeZone();
    // The program's name fills in for an empty creator. DontWriteCreator is asked here too, since
    // otherwise the name would land in a field that the user wants left out.
    if (information.creator.empty() &&
        !writing.GetAttributes().Has(TDocumentMetadataWritingOptions::DontWriteCreator)) {
        information.creator = GetProgramName();
    }
    // The names in the dictionary are UTF-8 and need converting; the texts go over as they are.
    if (!writing.GetAttributes().Has(TDocumentMetadataWritingOptions::DontWriteCustomDictionary)) {
        const IDocumentMetadata& metadata = *inputs.options.GetDocumentMetadata();
        for (const auto& [name, text] : metadata.GetDictionary()) {
            information.others.emplace(VObj::FromUtf8(name), text);
        }
    }
    return information;
}

/// The bits of ISO 32000.
static uint32_t BuildPermissions(const IPdfSecuritySettings& settings) {
    // Printing may set two bits: HighResolution gives 0x4 and 0x800, any other setting but
    // Forbidden just 0x4. High-resolution printing and copying with nothing else allowed thus make
    // 0x4 + 0x800 + 0x10 = 0x814.
    const std::pair<bool, uint32_t> permissions[] = {
        {settings.GetIsModifyContentsAllowed(), 0x8},
        {settings.GetIsAllowInformationCopy(), 0x10},
        {settings.GetIsModifyInteractiveContentAllowed(), 0x20},
        {settings.GetIsFillFormAllowed(), 0x100},
        {settings.GetIsAllowDisabilityAccess(), 0x200},
        {settings.GetIsAssembleDocumentAllowed(), 0x400},
        {settings.GetPrintSettings() != TPdfPrintSecurity::Forbidden, 0x4},
        {settings.GetPrintSettings() == TPdfPrintSecurity::HighResolution, 0x800},
    };
    uint32_t bits = 0;
    for (const auto& [isAllowed, bit] : permissions) {
        bits |= isAllowed ? bit : 0;
    }
    return bits;
}

static Export::CPdfSecurity BuildSecurity(const IPdfExportOptions& options) {
    const IPdfSecuritySettings& settings = *options.GetSecuritySettings();
    Export::CPdfSecurity security;
    // PDF/A forbids encryption, so passwords and restrictions are dropped there without an error.
    // The user learns of it through GetPdfProtectionWarning.
    if (settings.GetEncryptionType() == TPdfEncryptionType::None ||
        options.GetAttributes().Has(TPdfExportOptions::SaveToPdfA)) {
        return security;
    }
    security.type = settings.GetEncryptionType();
    // The key length from the settings counts for this type alone; with the others the default
    // stays.
    if (security.type == TPdfEncryptionType::RCArbitrary) {
        security.keyLength = settings.GetRc4KeyLength();
    }
    security.scope = settings.GetEncryptionScope();
    security.userPassword.text = settings.GetUserPassword();
    security.ownerPassword.text = settings.GetOwnerPassword();
    if (!security.ownerPassword.text.empty()) {  // else anybody can lift the restrictions
        security.permissions = BuildPermissions(settings);
    }
    return security;
}

VObj::CUnicodeString GetPdfProtectionWarning(const IPdfExportOptions& options) {
    const IPdfSecuritySettings& settings = *options.GetSecuritySettings();
    if (settings.GetEncryptionType() == TPdfEncryptionType::None) {
        return {};
    }
    if (options.GetAttributes().Has(TPdfExportOptions::SaveToPdfA)) {
        return MSG_KV_EXPORT_PDFA_IS_NOT_ENCRYPTED.UnicodeStr();
    }
    // Takes the default permissions to mean that nothing is restricted. With everything allowed
    // BuildPermissions gives 0xF3C; if the default differed from that, users who restrict nothing
    // and have no owner password would be warned as well.
    const bool isRestricted = BuildPermissions(settings) != Export::CPdfSecurity().permissions;
    return isRestricted && settings.GetOwnerPassword().empty() ? MSG_KV_EXPORT_RESTRICTIONS_NEED_PASSWORD.UnicodeStr()
                                                               : VObj::CUnicodeString();
}

// BuildPdfParams hands the opposite of this to BuildPdfFonts. The switch has no default, so a mode
// outside the three cases ends in the internal error below.
static bool UsesSystemFontsAlone(const IPdfExportOptions& options) {
    switch (options.GetFontMode()) {
        case TPdfExportFontMode::UseAdobeFontsIfNotPdfA:
            return options.GetAttributes().Has(TPdfExportOptions::SaveToPdfA);
        case TPdfExportFontMode::UseSystemFonts:
            return true;
        case TPdfExportFontMode::UseAdobeFonts:
            return false;
    }
    VObj::GenerateInternalError();
}

// Needs at least one page, because the document is reached through the first one; BuildPdfParams
// checks that. A missing file stops the export and is named in the error, rather than being left
// out of the PDF unnoticed.
static VObj::CArray<Export::CPdfAttachment> BuildAttachments(const CExportInputs& inputs, bool isInvoice) {
    VObj::CArray<Export::CPdfAttachment> attachments;
    IDocument& document = inputs.pages.front()->GetDocument();
    for (const auto& attachment : document.GetPdfAttachments(inputs.callback).GetUserAttachments()) {
        const VObj::CUnicodeString path = attachment->GetFilePath();
        if (!VObj::FileSystem::AccessFile(path)) {
            throw VObj::CFileException(VObj::EFileCause::FileNotFound, VObj::OsError::FileNotFound, path);
        }
        attachments.push_back(
            {path, attachment->GetName(), attachment->GetDescription(),
             isInvoice ? Export::EPdfRelationship::Alternative : Export::EPdfRelationship::Unspecified});
    }
    return attachments;
}

/// A profile that testers have chosen stands in for all that the options say.
static void BuildPdfPictures(Export::CPdfParams& params, const IPdfExportOptions& options) {
    const VObj::CUnicodeString profile =
        VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass")->GetPdfExportProfile();
    const auto engineOptions = GetKavariOptions();
    // PdfProfileProhibited beats a named profile: the export then uses the ordinary options, as if
    // no name were set.
    if (profile.empty() || engineOptions->GetAttributes().Has(TKavariOptions::PdfProfileProhibited)) {
        params.pictures = BuildPdfPictures(options);
        return;
    }
    Export::IPdfPicturesParams pictures;
    LoadNamedPdfExportProfile(profile, pictures);
    params.pictures = pictures.values;
    params.attributes.Remove(TPdfExportOptions::PrepareForInject).Remove(TPdfExportOptions::FormatTextRendering);
}

Export::CPdfParams BuildPdfParams(const IPdfExportOptions& options, const CExportInputs& inputs) {
    CheckForContradictions(options);
    const CPdfAttributes attributes = options.GetAttributes();
    Export::CPdfParams params;
    // Has to come before BuildPdfPictures, which may take attributes out again; the other way
    // round this assignment would bring them back.
    params.attributes = SettleAttributes(options, inputs);
    params.mode = options.GetExportMode();
    params.version = options.GetPdfVersion();
    // The options hold a version even when PDF/A is off, so it is passed on only together with the
    // attribute.
    if (attributes.Has(TPdfExportOptions::SaveToPdfA)) {
        params.pdfAVersion = options.GetPdfAVersion();
    }
    params.invisibleText = options.GetInvisibleTextMode();
    params.threadCount = options.GetThreadCount();
    if (attributes.Has(TPdfExportOptions::HighlightHyperlinks)) {
        params.hyperlinksColor = options.GetHyperlinksColor();
    }
    BuildPdfPictures(params, options);
    params.paper = BuildPdfPaper(options);
    params.outline = BuildOutline(options, inputs);
    params.information = BuildPdfInformation(options, inputs);
    params.security = BuildSecurity(options);
    const bool isInvoice = attributes.Has(TPdfExportOptions::ZUGFeRDCompliance);
    if (isInvoice) {
        params.invoice = Export::CPdfInvoice();
    }
    if (attributes.Has(TPdfExportOptions::WriteSourceAttachments) && !inputs.pages.empty()) {
        params.attachments = BuildAttachments(inputs, isInvoice);
    }
    params.fonts = BuildPdfFonts(inputs, !UsesSystemFontsAlone(options));
    return params;
}

// Starts from default parameters; from the PDF options it takes nothing but those for writing
// metadata.
Export::CPdfParams BuildImagePdfParams(const CExportInputs& inputs) {
    Export::CPdfParams params;
    params.mode = TPdfExportMode::ImageOnly;
    params.attributes.Remove(TPdfExportOptions::WriteTaggedPdf).Add(TPdfExportOptions::DontExportLink);
    params.pictures.useMrc = false;
    Export::CPictureParams& pictures = params.pictures.pictures;
    pictures.processing.colors = TPictureColourControlType::SaveColoration;
    // These sets match PdfFormats in PictureParamsConverter.cpp but are a separate copy, so a
    // format added there doesn't arrive here by itself.
    pictures.colorFormats = {TColorPictureFormat::Jpeg, TColorPictureFormat::Zip, TColorPictureFormat::LZW,
                             TColorPictureFormat::J2K};
    pictures.grayFormats = {TGrayPictureFormat::Jpeg, TGrayPictureFormat::Zip, TGrayPictureFormat::LZW,
                            TGrayPictureFormat::J2K};
    pictures.blackAndWhiteFormats = {TBlackAndWhitePictureFormat::CCITT4, TBlackAndWhitePictureFormat::JBIG2,
                                     TBlackAndWhitePictureFormat::JBIG2_Lossless};
    // An empty resolution stands for the picture's own, as BuildResolution returns it for Source.
    pictures.resolution = {};
    pictures.jpegQuality = pictures.blackAndWhiteQuality = 75;
    params.information = BuildInformation(
        inputs, *inputs.options.GetExportOptions()->GetPdfOptions()->GetDocumentMetadataWritingOptions());
    return params;
}

}  // namespace Kavari
