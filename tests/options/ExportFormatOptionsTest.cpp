/*
 * Covers single export formats where they differ from the rest: fields that old records lack, the
 * link between a switch and a mode in spreadsheets, repair of stored values, separators, code
 * pages and key spelling. Objects are stored to bytes or to a named tree, altered there, and
 * loaded again. Newly made objects have built-in values, whereas ResetToDefaults() and fields
 * missing from old records use the shared defaults, so several tests change those defaults first.
 */
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "Options/Export/ExportOptions.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/OldRecord.h"

/// What is peculiar to the options of one format. What holds for all stands in OptionClassesTest.cpp.
namespace Kavari {
namespace {

class ExportFormatOptions : public testing::Test {
protected:
    IExportOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetExportOptions();

    static CNamedValue Named(COptionsObject& options) {
        CNamedValue tree;
        CArchiveNode writer = CArchiveNode::Storing(tree);
        options.Serialize(writer);
        return tree;
    }
    static void LoadAsOld(COptionsObject& target, CNamedValue tree) {
        // The tree stays complete and only its version is lowered, so a newer field must be
        // skipped because of the version and not because its item is absent.
        tree.version = 0;
        CArchiveNode reader = CArchiveNode::Loading(tree);
        target.Serialize(reader);
    }
};

TEST_F(ExportFormatOptions, KeepWhatOldRecordsLackAtTheDefaults) {
    defaults.GetEbookOptions()->SetLayoutMode(TEpubExportBookLayoutMode::Fixed);
    const auto book = VObj::Make<CEbookExportOptions>();
    book->SetEmbedFont(true);
    // Cuts the last 4 bytes, which hold the layout mode, and marks the rest as version 0. The font
    // switch comes from the record, the mode from the defaults.
    Tests::LoadAsOld(*book, VObj::StoredBytes(*book), 0, 4);
    EXPECT_TRUE(book->GetEmbedFont());
    EXPECT_EQ(book->GetLayoutMode(), TEpubExportBookLayoutMode::Fixed);

    defaults.GetXmlOptions()->SetNamePrefixForAdditionalFiles(u"default");
    const auto xml = VObj::Make<CXmlExportOptions>();
    // An empty text is stored as a single byte, its length, so cutting one byte removes the whole
    // prefix.
    constexpr std::size_t emptyTextSize = 1;
    Tests::LoadAsOld(*xml, VObj::StoredBytes(*xml), 0, emptyTextSize);
    EXPECT_EQ(xml->GetNamePrefixForAdditionalFiles(), u"default");
    xml->SetNamePrefixForAdditionalFiles(u"own");
    // The tree does contain "own", yet at version 0 that item is not used and the default prefix
    // takes its place.
    LoadAsOld(*xml, Named(*xml));
    EXPECT_EQ(xml->GetNamePrefixForAdditionalFiles(), u"default");
}

TEST_F(ExportFormatOptions, HandleRunningTitlesInSpreadsheetsAsTheirSwitchSays) {
    using enum TExcelRunningTitleMode;
    const auto options = VObj::Make<CExcelExportOptions>();
    const auto switchOn = [&](bool isOn) {
        options->SetAttributes(options->GetAttributes().Set(TExcelExportOptions::KeepRunningTitles, isOn));
        return options->GetRunningTitleMode();
    };
    EXPECT_EQ(switchOn(true), AsNative);
    // The mode follows the switch only when the switch itself changes. Setting KeepLines passes
    // through the same setter and has to leave AsText alone.
    options->SetRunningTitleMode(AsText);
    options->SetAttributes(options->GetAttributes().Set(TExcelExportOptions::KeepLines, true));
    EXPECT_EQ(options->GetRunningTitleMode(), AsText);

    // Older records have the switch alone.
    const auto loaded = VObj::Make<CExcelExportOptions>();
    Tests::LoadAsOld(*loaded, VObj::StoredBytes(*options), 0, 4);
    EXPECT_EQ(loaded->GetRunningTitleMode(), AsNative);
    // Set to None first, so that AsNative below cannot be a leftover. The tree also holds AsText,
    // which version 0 ignores in favour of the switch.
    loaded->SetRunningTitleMode(None);
    LoadAsOld(*loaded, Named(*options));
    EXPECT_EQ(loaded->GetRunningTitleMode(), AsNative);
    EXPECT_EQ(switchOn(false), None);

    // A copy may have a mode that the switch does not stand for.
    switchOn(true);
    // With the switch on and the mode None, any way of copying that sets the attributes last, or
    // derives the mode from them, would end at AsNative. CopyFrom, CopyChanges and the key-value
    // pairs are each held to None.
    options->SetRunningTitleMode(None);
    loaded->CopyFrom(*options);
    EXPECT_EQ(loaded->GetRunningTitleMode(), None);
    const auto before = VObj::Make<CExcelExportOptions>();
    loaded->CopyFrom(*before);
    const auto source = [](const IExcelExportOptions& from) { return COptionSource{.options = &from}; };
    loaded->CopyChanges(source(*before), source(*options), AllParts);
    EXPECT_EQ(loaded->GetRunningTitleMode(), None);
    loaded->ResetToDefaults();
    const CDebugOptionParser target(*loaded, u"Excel");
    // An empty result means that every changed pair was accepted.
    EXPECT_TRUE(target.ApplyKeyValues(CDebugOptionParser(*options, u"Excel").GetChangedKeyValues()).empty());
    EXPECT_TRUE(loaded->IsEqual(*options));
}

/// The options of every document are copied from those that a host has loaded.
TEST_F(ExportFormatOptions, AreFitToBeCopiedWhateverWasStored) {
    CNamedValue csv = Named(*VObj::Make<CCsvExportOptions>());
    // Items are addressed by position here and below, so a change in the order of stored fields
    // also moves what these lines alter.
    csv.items[1].text = u"\u00A7";
    CNamedValue mrc = Named(*VObj::Make<CPdfMrcExportOptions>());
    mrc.items[3].text = u"0";
    // The two factors lie beyond opposite ends of their ranges: 0 is raised to 1 and 50 is lowered
    // to 20.
    mrc.items[4].text = u"50";
    CNamedValue paper = Named(*VObj::Make<CPaperSizeExportOptions>(nullptr, TDocumentExportFormat::Pdf));
    // A mode that PDF does not allow; loading replaces it with ImageSize.
    paper.items[1].text = u"MaxImageSize";
    const auto load = [](auto* options, const CNamedValue& tree) {
        CArchiveNode reader = CArchiveNode::Loading(tree);
        // The getters of the defaults return interfaces without Serialize, so the object is cast
        // across to ISerializable. A reference cast throws if the object does not support it.
        dynamic_cast<ISerializable&>(*options).Serialize(reader);
        return options;
    };
    const IPdfExportOptions& pdf = *defaults.GetPdfOptions();
    EXPECT_EQ(load(defaults.GetCsvOptions(), csv)->GetTabSeparator(), u',');
    const IPdfMrcExportOptions& factors = *load(pdf.GetPictureOptions()->GetMrcOptions(), mrc);
    EXPECT_EQ(factors.GetBackgroundDownsamplingFactor(), 1);
    EXPECT_EQ(factors.GetColorDownsamplingFactor(), 20);
    EXPECT_EQ(load(pdf.GetPaperSizeOptions(), paper)->GetMode(), TPaperSizeExportMode::ImageSize);
    // Copies from the defaults that were just loaded. A value left out of range there would be
    // refused by a setter and fail the test at this point.
    VObj::Make<CExportOptions>()->ResetToDefaults();
}

TEST_F(ExportFormatOptions, NeedLogicalStructureOnlyWhereItIsWritten) {
    const auto xml = VObj::Make<CXmlExportOptions>();
    EXPECT_FALSE(xml->NeedsLogicalStructure());
    xml->SetAttributes({TXmlExportOptions::WriteLogicalStructure});
    EXPECT_TRUE(xml->NeedsLogicalStructure());

    const auto xps = VObj::Make<CXpsExportOptions>();
    // XPS needs the structure from the start and loses the need when only images are written,
    // while XML needs it only after the attribute is set.
    EXPECT_TRUE(xps->NeedsLogicalStructure());
    xps->SetExportMode(TXpsExportFileMode::ImageOnly);
    EXPECT_FALSE(xps->NeedsLogicalStructure());
}

TEST_F(ExportFormatOptions, TakeOneAsciiCharacterAsSeparator) {
    const auto options = VObj::Make<CCsvExportOptions>();
    // The characters 1 and 126 (the tilde) are the ends of the accepted range; 0 and 127 just
    // outside it are refused below and leave the last good separator in place.
    for (const char16_t separator : {u'\x1', u'\t', u';', u'~'}) {
        options->SetTabSeparator(separator);
        EXPECT_EQ(Named(*options).Find(u"tabSeparator")->text, VObj::CUnicodeString(1, separator));
    }
    EXPECT_INTERNAL_ERROR(options->SetTabSeparator(0));
    EXPECT_INTERNAL_ERROR(options->SetTabSeparator(127));
    EXPECT_EQ(options->GetTabSeparator(), u'~');

    CNamedValue tree = Named(*options);
    // Two characters are not a separator at all, so loading fails, whereas a single one outside
    // the range is replaced by a comma.
    tree.items[1].text = u"||";
    CArchiveNode reader = CArchiveNode::Loading(tree);
    EXPECT_RAISES(options->Serialize(reader), VObj::ERR_BAD_ARCHIVE);
}

TEST_F(ExportFormatOptions, HaveCodePagesOfTheirOwnFormat) {
    defaults.GetCsvOptions()->SetCodePageId(1251);
    const auto csv = VObj::Make<CCsvExportOptions>();
    const auto text = VObj::Make<CTextExportOptions>();
    // IsDefault() compares with the shared defaults, so a new CSV object with its built-in 1252
    // differs from them, and the text options are not touched by the change.
    EXPECT_FALSE(csv->IsDefault());
    EXPECT_TRUE(text->IsDefault());
    csv->ResetToDefaults();
    // ResetToDefaults() takes the 1251 of the shared defaults, and Reset() goes back to the
    // built-in 1252.
    EXPECT_EQ(csv->GetCodePageId(), 1251u);
    csv->Reset();
    EXPECT_EQ(csv->GetCodePageId(), 1252u);
}

/// Keys of fields match in any case, those of the groups inside only as they are written.
TEST_F(ExportFormatOptions, SpellTheKeysOfTheirGroupsInTwoWays) {
    const auto handles = [](COptionsObject& options, const VObj::CUnicodeString& group) {
        // ApplyKeyValues returns the pairs it could not place, so an empty list means that the
        // group was found under this spelling.
        return CDebugOptionParser(options, u"Options")
            .ApplyKeyValues({{u"Kavari.Options." + group + u".resolution", u"300"}})
            .empty();
    };
    const auto html = VObj::Make<CHtmlExportOptions>();
    EXPECT_TRUE(handles(*html, u"pictureOptions"));
    EXPECT_FALSE(handles(*html, u"PictureOptions"));
    const auto rtf = VObj::Make<CRtfExportOptions>();
    EXPECT_FALSE(handles(*rtf, u"pictureOptions"));
    EXPECT_TRUE(handles(*rtf, u"PictureOptions"));
    EXPECT_EQ(rtf->GetPictureOptions()->GetResolution(), 300);
}

}  // namespace
}  // namespace Kavari
