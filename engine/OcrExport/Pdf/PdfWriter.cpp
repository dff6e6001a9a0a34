#include "OcrExport/Pdf/PdfWriter.h"

#include "OcrExport/Files/InvisibleFont.h"
#include "OcrExport/Page/Languages.h"
#include "OcrExport/Pdf/ColorProfile.h"

#include <unicode/utf16.h>

namespace OcrExport {

namespace {

using Kavari::TPdfExportOptions;

std::string_view AsText(const VObj::CBytes& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// Each code is the character itself. A range may not leave its first byte.
std::string MakeUsualToUnicode() {
    VObj::CArray<std::string> ranges;
    for (uint32_t high = 0; high < 256; ++high) {
        if (high < 0xD8 || high > 0xDF) {
            const std::string first = PdfHex(high << 8);
            ranges.push_back(PdfText("<", first, "> <", PdfHex(high << 8 | 0xFF), "> <", first, ">"));
        }
    }
    return MakeToUnicode(ranges, "bfrange");
}

std::string MakeRareToUnicode(const VObj::CArray<uint32_t>& characters) {
    VObj::CArray<std::string> rows;
    for (const uint32_t character : characters) {
        const auto code = static_cast<uint32_t>(rows.size()) + 1;
        rows.push_back(PdfText("<", PdfHex(code), "> <", PdfHex(uint32_t{U16_LEAD(character)}),
                               PdfHex(uint32_t{U16_TRAIL(character)}), ">"));
    }
    return MakeToUnicode(rows, "bfchar");
}

/// The page as it stands on its paper.
void Move(CPdfPage& page, const CPdfPlacement& placement) {
    const auto moveX = [&](double& x) { x = placement.x + placement.scale * x; };
    const auto moveY = [&](double& y) { y = placement.y + placement.scale * y; };
    for (CPdfPage::CLink& link : page.links) {
        moveX(link.place[0]);
        moveY(link.place[1]);
        moveX(link.place[2]);
        moveY(link.place[3]);
    }
    std::ranges::for_each(page.headings, [&](CPdfPage::CHeading& heading) { moveY(heading.top); });
    page.pixelSize *= placement.scale;
    page.width = placement.width;
    page.height = placement.height;
}

}  // namespace

CPdfWriter::CPdfWriter(VObj::CBaseFile& file, const CPdfRules& fileRules, VObj::CUnicodeStringView title, int64_t now)
    : rules(fileRules),
      fallbackTitle(title),
      moment(now),
      objects(file, rules.version),
      fonts(objects, rules.params.fonts.Get(), rules.pages) {}

/// The same pages on the same date give the same file, so what tells a file from others is made of its content.
void CPdfWriter::Identify(std::string_view bytes) {
    for (const char byte : bytes) {
        identifier[0] = (identifier[0] ^ static_cast<uint8_t>(byte)) * 0x100000001B3;
        identifier[1] = (identifier[1] + static_cast<uint8_t>(byte)) * 0xD6E8FEB86659FD93;
    }
}

bool CPdfWriter::HasLayers() const {
    return rules.Has(TPdfExportOptions::OptionalContentGroups) ||
           rules.params.pictures.layers.attributes.Has(Kavari::TPdfMrcExportOptions::AssignPdfLayersToMrcPlanes);
}

void CPdfWriter::Add(CPdfPage page, const CPdfPlacement& placement, Export::IExporterCallback& callback,
                     const VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>& files) {
    const int32_t id = objects.Reserve();
    std::string resources = "/XObject<<" + AddPictures(page) + ">>";
    CPdfFonts::CPageTexts texts;
    if (!page.texts.empty()) {
        texts = fonts.Draw(page, callback);
    }
    if (!page.rareCharacters.empty()) {
        texts.resources += PdfText("/R ", objects.Put(MakeHiddenFont(MakeRareToUnicode(page.rareCharacters))), " 0 R");
    }
    if (page.hasHiddenText) {
        hasHiddenText = true;
        texts.resources += PdfText("/F ", hiddenFont, " 0 R");
    }
    resources += "/Font<<" + texts.resources + ">>";
    if (HasLayers()) {
        resources += PdfText("/Properties<</G ", groundGroup, " 0 R/L ", lettersGroup, " 0 R>>");
    }
    const std::string content = AddContent(page, placement, texts.operators);
    Move(page, placement);
    std::string entries = rules.pages.isTagged
                              ? structure.AddPage(page, id, rules.Has(TPdfExportOptions::SaveToPdfUA), rules.pages)
                              : CPdfStructure::MakeLinks(page, rules.pages);
    if (const std::string marks = AddFileMarks(page, files); !marks.empty()) {
        const std::size_t links = entries.find("/Annots[");
        entries = links == std::string::npos ? entries + "/Annots[" + marks + "]" : entries.insert(links + 8, marks);
    }
    objects.Put(id, PdfText("<</Type/Page/Parent ", pageTree, " 0 R/MediaBox[0 0 ", page.width, " ", page.height,
                            "]/Contents", content, "/Resources<<", resources, ">>", entries, ">>"));
    outline.AddPage(page, id);
    AddLabel(page.number);
    pages.push_back(id);
    ++languages[page.language];
}

std::string CPdfWriter::AddPictures(const CPdfPage& page) {
    std::string names;
    for (std::size_t i = 0; i < page.pictures.size(); ++i) {
        const CPdfPage::CPicture& picture = page.pictures[i];
        Identify(AsText(picture.bytes));
        names +=
            PdfText("/I", i, " ",
                    objects.PutStream("/Type/XObject/Subtype/Image" + picture.entries, AsText(picture.bytes)), " 0 R");
    }
    return names;
}

std::string CPdfWriter::AddContent(const CPdfPage& page, const CPdfPlacement& placement, const std::string& texts) {
    Identify(AsText(page.content));
    Identify(texts);
    std::string parts;
    const auto add = [&](int32_t id) { parts += PdfText(" ", id, " 0 R"); };
    if (!placement.IsPlain()) {
        const std::string scale = PdfFactor(placement.scale);
        add(objects.PutStream("", PdfText(scale, " 0 0 ", scale, " ", placement.x, " ", placement.y, " cm\n")));
    }
    add(objects.PutStream("/Filter/FlateDecode", AsText(page.content)));
    if (!texts.empty()) {
        add(objects.PutPacked("", texts));
    }
    return "[" + parts + "]";
}

/// Files that a mark on the source's page stood for.
std::string CPdfWriter::AddFileMarks(const CPdfPage& page,
                                     const VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>& files) {
    std::string marks;
    double top = page.height - 20;
    const bool isStrict = !rules.archivePart.empty() || rules.Has(TPdfExportOptions::SaveToPdfUA);
    for (const auto& file : files) {
        const int32_t id = attachments.Add(*file, isStrict);
        if (isStrict) {  // these standards ask more of marks than to be there
            continue;
        }
        marks +=
            PdfText("<</Type/Annot/Subtype/FileAttachment/Name/Paperclip/F 4/Rect[", page.width - 20, " ", top - 14,
                    " ", page.width - 10, " ", top, "]/Contents", PdfString(file->GetName()), "/FS ", id, " 0 R>>");
        top -= 20;
    }
    return marks;
}

void CPdfWriter::AddLabel(int32_t number) {
    const int32_t known = number > 0 ? number : lastNumber + 1;
    if (rules.Has(TPdfExportOptions::SavePageLabels) && (pages.empty() || known != lastNumber + 1)) {
        labels += PdfText(pages.size(), "<</S/D/St ", known, ">>");
    }
    lastNumber = known;
}

std::string CPdfWriter::MakeHiddenFont(std::string_view toUnicode) {
    return PdfText("<</Type/Font/Subtype/Type0/BaseFont/Invisible/Encoding/Identity-H/DescendantFonts[", hiddenGlyphs,
                   " 0 R]/ToUnicode ", objects.PutPacked("", toUnicode), " 0 R>>");
}

void CPdfWriter::AddHiddenGlyphs() {
    const std::string file = MakeInvisibleFont();
    const int32_t fileId = objects.PutPacked(PdfText("/Length1 ", file.size()), file);
    std::string map;
    for (int i = 0; i < 65536; ++i) {
        map.append("\0\1", 2);
    }
    const int32_t mapId = objects.PutPacked("", map);
    const int32_t descriptor = objects.Put(
        PdfText("<</Type/FontDescriptor/FontName/Invisible/Flags 4/FontBBox[0 -200 500 800]/ItalicAngle 0/Ascent 800"
                "/Descent -200/CapHeight 800/StemV 80/FontFile2 ",
                fileId, " 0 R>>"));
    objects.Put(
        hiddenGlyphs,
        PdfText(
            "<</Type/Font/Subtype/CIDFontType2/BaseFont/Invisible/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)"
            "/Supplement 0>>/DW 500/CIDToGIDMap ",
            mapId, " 0 R/FontDescriptor ", descriptor, " 0 R>>"));
}

std::string CPdfWriter::MakePageTree() {
    std::string kids;
    for (const int32_t page : pages) {
        kids += PdfText(page, " 0 R ");
    }
    return PdfText("<</Type/Pages/Count ", pages.size(), "/Kids[", kids, "]>>");
}

/// What can be switched off by whoever looks at the file.
std::string CPdfWriter::MakeLayers() {
    if (!HasLayers()) {
        return {};
    }
    objects.Put(groundGroup, "<</Type/OCG/Name(Background)>>");
    objects.Put(lettersGroup, "<</Type/OCG/Name(Text)>>");
    const std::string both = PdfText("[", groundGroup, " 0 R ", lettersGroup, " 0 R]");
    return PdfText("/OCProperties<</OCGs", both, "/D<</Name(Layers)/Order", both, ">>>>");
}

/// That of most pages.
VObj::CUnicodeString CPdfWriter::FindLanguage() const {
    VObj::CMap<VObj::CUnicodeString, int32_t> named = languages;
    named.erase(u"");
    const auto most = std::ranges::max_element(named, {}, [](const auto& entry) { return entry.second; });
    return most != named.end() ? most->first : u"";
}

void CPdfWriter::Finish() {
    if (hasHiddenText) {
        AddHiddenGlyphs();
        objects.Put(hiddenFont, MakeHiddenFont(MakeUsualToUnicode()));
    }
    fonts.Write(rules.archivePart == "1");
    objects.Put(pageTree, MakePageTree());
    std::string root =
        PdfText("<</Type/Catalog/Pages ", pageTree, " 0 R/ViewerPreferences<</DisplayDocTitle true>>", outline.Finish(),
                MakeLayers(), attachments.Finish(rules.archivePart == "3" || rules.archivePart == "4"));
    const std::string language = FindLanguageCode(FindLanguage());
    root += "/Lang(" + (language.empty() ? "en" : language) + ")";
    root += rules.pages.isTagged ? structure.Finish() : "";
    root += labels.empty() ? "" : "/PageLabels<</Nums[" + labels + "]>>";
    if (const bool isEngineering = rules.Has(TPdfExportOptions::SaveToPdfE);
        isEngineering || !rules.archivePart.empty()) {
        root += PdfText("/OutputIntents[<</Type/OutputIntent/S", isEngineering ? "/ISO_PDFE1" : "/GTS_PDFA1",
                        "/OutputConditionIdentifier(Screen)/Info(Screen)"
                        "/DestOutputProfile ",
                        objects.PutPacked("/N 3", MakeColorProfile()), " 0 R>>]");
    }
    const CPdfMetadata metadata(rules, fallbackTitle, moment);
    if (rules.hasMetadata) {
        root += PdfText("/Metadata ", objects.PutStream("/Type/Metadata/Subtype/XML", metadata.MakeXmp()), " 0 R");
    }
    const int32_t rootId = objects.Put(root + ">>");
    const std::string information = metadata.MakeInformation();
    Identify(information);
    std::string bytes;
    for (const uint64_t half : identifier) {
        for (int shift = 56; shift >= 0; shift -= 8) {
            bytes += static_cast<char>(half >> shift);
        }
    }
    // The last part of PDF/A has all in its XMP.
    objects.Finish(rootId, rules.archivePart == "4" ? 0 : objects.Put(information), bytes);
}

CPdfWriter::CMark CPdfWriter::GetMark() {
    return {objects.GetMark(), structure.GetMark(), outline.GetMark(), attachments.GetCount(),
            pages.size(),      labels.size(),       lastNumber,        identifier};
}

void CPdfWriter::ReturnTo(const CMark& mark) {
    objects.ReturnTo(mark.objects);
    fonts.ReturnTo(mark.objects.count);
    structure.ReturnTo(mark.structure);
    outline.ReturnTo(mark.outline);
    attachments.ReturnTo(mark.attachments);
    pages.resize(mark.pages);
    labels.resize(mark.labels);
    lastNumber = mark.lastNumber;
    identifier = mark.identifier;
}

}  // namespace OcrExport
