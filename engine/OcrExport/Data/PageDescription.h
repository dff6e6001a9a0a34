#pragma once

#include "OcrExport/Data/Notation.h"
#include "OcrExport/FormatWriter.h"

#include <Export/PictureParams.h>

namespace OcrExport {

/// Tells all that is known of pages, for programs: blocks, paragraphs, lines, words and characters with their places.
/// docs/pages.xsd describes the form.
class CPageDescription {
public:
    /// Whatever is written in: the switches of XML say what is told.
    using CDetails = VObj::CEnumSet<Kavari::TXmlExportOptions>;
    static CReadingRules GetReadingRules(CDetails details);

    /// The notation outlives it. Without parameters for pictures none are stored.
    CPageDescription(INotation& pageNotation, CDetails wantedDetails, const CWriterTools& writerTools,
                     VObj::COptional<Export::CPictureParams> pictureParams = {});

    /// As a record of the list that is being written.
    void AddPage(const CPage& page);

private:
    INotation& notation;
    const CDetails details;
    const CWriterTools tools;
    const VObj::COptional<Export::CPictureParams> pictures;
    int32_t pictureCount = 0;

    bool Has(Kavari::TXmlExportOptions detail) const { return details.Has(detail); }
    void AddPlace(const VObj::CRect& rect);
    void AddText(VObj::CUnicodeStringView text);
    void AddBlock(const CPage& page, const CBlock& block);
    void AddPictureFile(const CPage& page, const CBlock& block);
    void AddParagraph(const CParagraph& paragraph);
    void AddLine(const CLine& line);
    void AddRuns(const CLine& line);
    void AddLooks(const TextLayout::CCharParams& looks);
    void AddWord(const CLine& line, const CWord& word);
    void AddChars(const CLine& line, const CWord& word);
    void AddReadings(const VObj::CArray<TextLayout::CReading>& readings, int32_t position);
};

/// A file of such pages. Formats differ in how it begins: with the list of pages open.
template <class Notation>
class TDescriptionWriter : public IFormatWriter {
public:
    void AddPage(const CPage& page) final {
        description.AddPage(page);
        Write(notation.Take());
    }
    void Finish() final {
        notation.EndList();
        notation.EndRecord();
        Write(notation.Take());
    }

protected:
    Notation notation;

    TDescriptionWriter(Notation ownNotation, CPageDescription::CDetails details, const CWriterTools& tools,
                       const VObj::COptional<Export::CPictureParams>& pictures = {})
        : notation(std::move(ownNotation)), file(tools.file), description(notation, details, tools, pictures) {}

    void Write(std::string_view text) { file.Write(text.data(), text.size()); }

private:
    VObj::CBaseFile& file;
    CPageDescription description;
};

}  // namespace OcrExport
