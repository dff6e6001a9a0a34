#include "OcrExport/Pdf/PdfRules.h"

#include "OcrExport/ValueTable.h"

#include <VObj/Errors/ExportErrors.h>

namespace OcrExport {

namespace {

using Kavari::TPdfEncryptionType;
using Kavari::TPdfExportOptions;
using Kavari::TPdfExportPdfVersion;

struct CArchiveLevel {
    const char* part;
    const char* level;
    /// As 10 times the version of PDF.
    int32_t version;
    bool isTagged;
    bool hasAnyFiles;
};
/// In the order of `TPdfExportPdfAVersion`.
constexpr CArchiveLevel ArchiveLevels[] = {
    {"1", "A", 14, true, false},  {"1", "B", 14, false, false}, {"2", "A", 17, true, false},
    {"2", "B", 17, false, false}, {"2", "U", 17, false, false}, {"3", "A", 17, true, true},
    {"3", "B", 17, false, true},  {"3", "U", 17, false, true},  {"4", "", 20, false, false},
    {"4", "E", 20, false, true},  {"4", "F", 20, false, true},
};

const CArchiveLevel* FindLevel(const Export::CPdfParams& params) {
    return params.pdfAVersion ? &GetEntry(ArchiveLevels, *params.pdfAVersion) : nullptr;
}

/// 0 for one that follows from the others.
int32_t GetNumber(TPdfExportPdfVersion version) {
    constexpr int32_t numbers[] = {0, 13, 14, 15, 16, 17, 20};
    return GetEntry(numbers, version);
}

[[noreturn]] void Refuse(VObj::CUnicodeStringView what, VObj::CUnicodeStringView why) {
    VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, what, why);
}

}  // namespace

bool IsProtectionDropped(const Export::CPdfParams& params) {
    return params.pdfAVersion && params.security.type != TPdfEncryptionType::None;
}

CPdfRules::CPdfRules(const Export::CPdfParams& wanted) : params(wanted) {
    pages.isTagged = Has(TPdfExportOptions::WriteTaggedPdf);
    hasMetadata = Has(TPdfExportOptions::WriteXmpMetadata);
    const int32_t number = TakeStandards();
    version = std::to_string(number / 10) + "." + std::to_string(number % 10);
    CheckAttachments();
    isProtected = params.security.type != TPdfEncryptionType::None && !params.pdfAVersion;
    if (isProtected) {
        CheckProtection(number);
    }
    isLinearized = !Has(TPdfExportOptions::DontCreateLinearizedPDF) && !Has(TPdfExportOptions::OptimizeForMerge);
    pages.attributes = params.attributes;
    pages.mode = params.mode;
    pages.pictures = params.pictures;
    pages.hyperlinksColor = params.hyperlinksColor;
    pages.hasJbig2 = number >= 14;
    pages.isArchive = params.pdfAVersion.has_value();
}

/// Answers 10 times the version of PDF.
int32_t CPdfRules::TakeStandards() {
    const bool isAccessible = Has(TPdfExportOptions::SaveToPdfUA);
    const bool isEngineering = Has(TPdfExportOptions::SaveToPdfE);
    const CArchiveLevel* const level = FindLevel(params);
    if (level != nullptr) {
        archivePart = level->part;
        archiveLevel = level->level;
        pages.isTagged = pages.isTagged || level->isTagged;
    }
    pages.isTagged = pages.isTagged || isAccessible;
    hasMetadata = hasMetadata || level != nullptr || isAccessible || isEngineering;

    const bool hasLayers =
        Has(TPdfExportOptions::OptionalContentGroups) ||
        params.pictures.layers.attributes.Has(Kavari::TPdfMrcExportOptions::AssignPdfLayersToMrcPlanes);
    const int32_t given = GetNumber(params.version);
    const int32_t needed = level != nullptr ? level->version : isEngineering ? 16 : 17;
    if (given != 0 && given != needed && (level != nullptr || isEngineering)) {
        Refuse(level != nullptr ? u"PDF/A" : u"PDF/E",
               u"it needs another version of PDF than the one that was chosen.");
    }
    if (isAccessible && (given != 0 ? given : needed) < 17) {
        Refuse(u"PDF/UA", u"it needs PDF 1.7.");
    }
    const int32_t number = given != 0 ? given : needed;
    if (hasLayers && number < 15) {
        Refuse(u"A PDF file with layers to switch off", u"this needs PDF 1.5, and PDF/A-1 has no layers.");
    }
    if (hasMetadata && number < 14) {
        Refuse(u"A PDF file with XMP metadata", u"this needs PDF 1.4.");
    }
    if (isEngineering && level != nullptr) {
        Refuse(u"PDF/E", u"it can't be PDF/A at the same time.");
    }
    return number;
}

void CPdfRules::CheckAttachments() {
    const CArchiveLevel* const level = FindLevel(params);
    const bool hasFiles = !params.attachments.empty() || Has(TPdfExportOptions::WriteSourceAttachments);
    if (hasFiles && level != nullptr && !level->hasAnyFiles) {
        Refuse(u"A PDF/A file with attachments", u"only PDF/A-3, PDF/A-4e and PDF/A-4f have any.");
    }
    if (archiveLevel == "F" && !hasFiles) {
        Refuse(u"PDF/A-4f", u"it must have attached files.");
    }
    if ((params.invoice || Has(TPdfExportOptions::ZUGFeRDCompliance)) && archivePart != "3") {
        Refuse(u"An electronic invoice", u"it must be PDF/A-3.");
    }
    if (params.invoice) {
        const auto isXml = [](const Export::CPdfAttachment& file) { return file.name.ends_with(u".xml"); };
        const auto data =
            std::ranges::find(params.attachments, params.invoice->fileName, &Export::CPdfAttachment::name);
        if (data == params.attachments.end() && std::ranges::count_if(params.attachments, isXml) != 1) {
            Refuse(u"An electronic invoice", u"its data must be attached as \"" + params.invoice->fileName + u"\".");
        }
        if (data == params.attachments.end()) {
            std::ranges::find_if(params.attachments, isXml)->name = params.invoice->fileName;
        }
    }
}

void CPdfRules::CheckProtection(int32_t versionNumber) const {
    constexpr int32_t needed[] = {13, 13, 16, 17, 14, 17};
    const TPdfEncryptionType type = params.security.type;
    const int32_t least =
        type == TPdfEncryptionType::RCArbitrary && params.security.keyLength <= 5 ? 13 : GetEntry(needed, type);
    if (versionNumber < least) {
        Refuse(u"A protected file", u"this protection needs a later version of PDF.");
    }
    if (type == TPdfEncryptionType::RCArbitrary && (params.security.keyLength < 5 || params.security.keyLength > 16)) {
        Refuse(u"A protected file", u"keys have 5 to 16 bytes.");
    }
}

}  // namespace OcrExport
