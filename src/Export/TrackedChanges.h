#pragma once

#include <Export/WordParams.h>
#include <Kavari/ITrackedChanges.h>

namespace Kavari {

class CBatchPages;

/// "Kavari.TrackChangesIntroPage"
class CTrackChangesIntroPage final : public ITrackChangesIntroPage {
public:
    void SetFont(VObj::CUnicodeStringView name, int32_t size) override;
    void SetLanguage(uint16_t id) override { languageId = id; }
    void AddBreak() override;
    void AddLine(VObj::CUnicodeStringView text, VObj::CEnumSet<TIntroLineStyle> styles) override;

    /// None without any line or break.
    VObj::CArray<Export::CIntroParagraph> GetParagraphs() const;

private:
    VObj::CUnicodeString fontName = u"Arial";
    int32_t fontSize = 12;
    VObj::COptional<uint16_t> languageId;
    /// Fonts and languages are put in at the end.
    VObj::CArray<Export::CIntroParagraph> paragraphs;
};

/// Asks the host for changes of a document's text. What doesn't lie on its pages is an internal error, in questions and
/// in answers.
class CTrackChangesTranslator final : public Export::ITrackedChanges {
public:
    CTrackChangesTranslator(ITrackedChangesSource& changesSource, const CBatchPages& documentPages)
        : source(changesSource), pages(documentPages) {}

    VObj::CArray<Export::CTrackedChange> GetTrackedChanges(const Export::CTextPosition& from,
                                                           const Export::CTextPosition& to) override;

private:
    ITrackedChangesSource& source;
    const CBatchPages& pages;

    void Check(const Export::CTextPosition& position) const;
};

}  // namespace Kavari
