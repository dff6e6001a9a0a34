#pragma once

#include "OcrExport/Pdf/PdfAttachments.h"
#include "OcrExport/Pdf/PdfFonts.h"
#include "OcrExport/Pdf/PdfMetadata.h"
#include "OcrExport/Pdf/PdfOutline.h"
#include "OcrExport/Pdf/PdfStructure.h"

namespace OcrExport {

/// Where a page's content stands on its paper.
struct CPdfPlacement {
    /// Of the paper, in points.
    double width = 0;
    double height = 0;
    double scale = 1;
    double x = 0;
    double y = 0;

    bool IsPlain() const { return scale == 1 && x == 0 && y == 0; }
};

/// Puts prepared pages into a PDF file, one after the other. It holds a few numbers of each, whatever is on them.
class CPdfWriter {
public:
    /// All of it outlives the writer. The moment of the export is in seconds since 1970 UTC.
    CPdfWriter(VObj::CBaseFile& file, const CPdfRules& fileRules, VObj::CUnicodeStringView title, int64_t now);

    void Add(CPdfPage page, const CPdfPlacement& placement, Export::IExporterCallback& callback,
             const VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>& files = {});
    CPdfOutline& GetOutline() { return outline; }
    CPdfAttachments& GetAttachments() { return attachments; }
    /// Whether that of any page is known.
    bool HasLanguage() const { return !FindLanguage().empty(); }
    /// Nothing may be added afterwards.
    void Finish();

    /// How far the file is, to come back to when what follows fails.
    struct CMark {
        CPdfObjects::CMark objects;
        CPdfStructure::CMark structure;
        CPdfOutline::CMark outline;
        std::size_t attachments = 0;
        std::size_t pages = 0;
        std::size_t labels = 0;
        int32_t lastNumber = 0;
        std::array<uint64_t, 2> identifier{};
    };
    CMark GetMark();
    void ReturnTo(const CMark& mark);

private:
    const CPdfRules& rules;
    const VObj::CUnicodeString fallbackTitle;
    const int64_t moment;
    CPdfObjects objects;
    CPdfStructure structure{objects};
    CPdfOutline outline{objects, rules.params.outline};
    CPdfAttachments attachments{objects};
    CPdfFonts fonts;
    const int32_t pageTree = objects.Reserve();
    const int32_t hiddenFont = objects.Reserve();
    /// The one that all hidden fonts share.
    const int32_t hiddenGlyphs = objects.Reserve();
    const int32_t groundGroup = objects.Reserve();
    const int32_t lettersGroup = objects.Reserve();
    bool hasHiddenText = false;
    VObj::CArray<int32_t> pages;
    std::string labels;
    int32_t lastNumber = 0;
    VObj::CMap<VObj::CUnicodeString, int32_t> languages;
    std::array<uint64_t, 2> identifier{0xCBF29CE484222325, 0x9E3779B97F4A7C15};

    void Identify(std::string_view bytes);
    void AddLabel(int32_t number);
    std::string AddPictures(const CPdfPage& page);
    std::string AddContent(const CPdfPage& page, const CPdfPlacement& placement, const std::string& texts);
    std::string AddFileMarks(const CPdfPage& page, const VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>& files);
    std::string MakeHiddenFont(std::string_view toUnicode);
    void AddHiddenGlyphs();
    std::string MakePageTree();
    std::string MakeLayers();
    VObj::CUnicodeString FindLanguage() const;
    bool HasLayers() const;
};

}  // namespace OcrExport
