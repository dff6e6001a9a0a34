#pragma once

#include "OcrExport/Files/WaitingText.h"
#include "OcrExport/FormatWriter.h"

#include <Export/TextParams.h>

#include <cmath>
#include <map>

namespace OcrExport {

/// Texts with their places, as the Library of Congress describes them in the schema ALTO. Its versions differ in their
/// names, and in whether characters have places of their own.
class CAltoWriter final : public IFormatWriter {
public:
    using Params = Export::CAltoParams;
    static CReadingRules GetReadingRules(const Params& params);

    CAltoWriter(const Params& altoParams, const CWriterTools& tools);

    void AddPage(const CPage& page) override;
    void Finish() override;

private:
    /// Styles of one kind, by their attributes, with their numbers.
    using CStyles = std::map<std::string, std::size_t>;
    enum class EPiece { Page, Block, Line, Word, Char };

    const Params params;
    VObj::CBaseFile& file;
    /// Styles stand before the pages.
    CWaitingText pages;
    CStyles textStyles;
    CStyles paragraphStyles;
    int32_t blockCount = 0;
    /// In which places are written; of the page that is being written.
    double unitsPerPixel = 1;
    std::string xml;

    bool Has(Kavari::TAltoExportOptions attribute) const { return params.attributes.Has(attribute); }
    /// The smallest pieces that have places.
    EPiece GetSmallestPiece() const;
    /// What is smaller has the place of the piece around it, since the schema wants places everywhere.
    const VObj::CRect& ChoosePlace(EPiece piece, const VObj::CRect& own, const VObj::CRect& around) const {
        return piece <= GetSmallestPiece() ? own : around;
    }
    int32_t ToUnits(int32_t pixels) const { return static_cast<int32_t>(std::lround(pixels * unitsPerPixel)); }

    void AddPlace(const VObj::CRect& place, bool hasHeight = true);
    void AddShape(const CBlock& block);
    void AddBlock(const CPage& page, const CBlock& block, const VObj::CRect& around);
    void AddText(const CPage& page, const CBlock& block, const VObj::CRect& place);
    void AddLine(const CParagraph& paragraph, std::size_t index, const std::string& style, const VObj::CRect& around);
    void AddWord(const CLine& line, const CWord& word, const std::string& division, const VObj::CRect& place);
    void AddGlyphs(const CLine& line, const CWord& word);
    std::string MakeTextStyle(const TextLayout::CCharParams& looks);
    std::string MakeParagraphStyle(const CPage& page, const TextLayout::CParagraphFormat& format);
    void WriteHead();
};

}  // namespace OcrExport
