#include "Document/Records/BatchPageAttributes.h"
#include "Document/Records/ImageModifications.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/ISynthesisOptions.h>

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using Tests::Bytes;
using Tests::LoadFrom;

CBatchEvent Event(int64_t time, const char16_t* session = u"s") {
    return {std::make_shared<const CBatchUser>(CBatchUser{u"Kim", u"pc", session}), VObj::CTime{time}};
}

std::string Digits(int value) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    return {digits[static_cast<std::size_t>(value / 16)], digits[static_cast<std::size_t>(value % 16)]};
}

const std::string noGuid = "00000000 00000000 00000000 00000000 ";
const std::string noEvent = "00 00 ";

std::string EventForm(int time) {
    return "00 02 7063 03 4B696D 01 73 " + Digits(time) + "000000 00000000 ";
}
std::string GuidForm(int firstByte) {
    return Digits(firstByte) + noGuid.substr(2);
}
VObj::CGuid Guid(uint8_t firstByte) {
    return {{firstByte}};
}

/// With something in every field.
CBatchPageAttributes FullRecord() {
    CBatchPageAttributes record;
    record.flags = CPageFlags{TPageFlag::HasLayout, TPageFlag::HasImage, static_cast<TPageFlag>(40)};
    record.blockTypes = {TBlockType::Text, TBlockType::Table};
    record.errors = {{u"e", EMessageKind::Error, TProcessingMessageSource::CheckError, u"f", -1, 2, 1, {5}, u"E"}};
    AddProcessingTipWarnings(record.warnings, {{14, u"p", 0}});
    AddMessageWarning(record.warnings, u"m");
    record.warnings.push_back(VObj::Make<CBatchPageWarning>());
    record.createEvent = {
        TPageCreationKind::File, u"\u00e4", 2, {std::nullopt, TImageContentForm::Scan}, 4, Event(1), 1};
    record.label = u"\u00e4";
    record.sourceImage = {Guid(1), 7, u"p"};
    record.picture.format = {{10, 20}, 300, 1};
    record.picture.history.Add(TImageModificationKind::Invert, true, true);
    record.picture.auxData = {CGuidBasedIdentifier(Guid(2)), 3};
    record.picture.content = {TImageContentType::Document, TImageContentForm::Photo};
    record.picture.sourceInfo = {{10, 20}, {300, 300}, TSourceFileFormat::PcxColor, true, false, 5};
    record.isEmptyPage = true;

    record.pageId = {12};
    record.exportEvent = Event(2);
    record.layoutChangeEvent = Event(3);
    record.markEvent = Event(4);
    record.synthesisEvent = {Event(5), {6}};
    record.guid = Guid(3);
    record.charCount = 100;
    record.suspiciousCharCount = 5;
    record.documentDataVersion = 2;
    record.imageChangeEvent = Event(6);
    record.editEvent = Event(7);
    record.recognitionEvent.event = Event(8);
    record.recognitionEvent.fontDetectionMode = TFontDetectionMode::Full;
    record.storedId = {13};
    record.uniqueId = CUniquePageId(Guid(4));
    return record;
}

std::string FullForm(int version) {
    std::string noParameters;
    for (int list = 0; list < 22; ++list) {
        noParameters += "00000000";
    }
    std::string form = Digits(version) + Digits(version);
    form += "00001008 00010000  00 04 09000000 ";                                             // flags, block types
    form += "00 01000000  01 03 06 01 6500 01 6600 02000000 01000000 FF FFFFFFFF ";           // the error
    form += "05000000 00000000 01 4500 ";                                                     // its time and id
    form += "00 03000000  00 0E 01 7000 00000000  01 01 6D  03 ";                             // warnings
    form += "0A 01 02 C3A4 02  00 00 00 02000000 00 01 ";                                     // creation
    form += EventForm(1) + "04000000  00 00 01000000 ";                                       // its end
    form += "02 C3A4  00 00 " + GuidForm(1) + "07000000 01 7000 ";                            // label, source image
    form += "00 00  00 0A000000 14000000 2C010000 01000000 ";                                 // image format
    form += "06 01000000 06 01 FF FFFFFFFF 01 01 " + noParameters;                            // modifications
    form += "00 00  00" + GuidForm(2) + "03000000  00 00 00 01 03 ";                          // aux data, content
    form += "00 00  06 0A000000 14000000 2C010000 2C010000 0A000000 01 00 05000000 ";         // source image info
    form += version >= 15 ? "00 00 01 " : "";                                                 // empty page
    form += "0C000000 " + EventForm(2) + EventForm(3) + EventForm(4);                         // page id, events
    form += "00" + EventForm(5) + GuidForm(6) + GuidForm(3) + "64000000 05000000 02000000 ";  // synthesis, counts
    form += EventForm(6) + EventForm(7);                                                      // image change, edit
    form += version >= 16 ? "00" + EventForm(8) + "02000000 " : EventForm(8);                 // recognition
    form += version >= 21 ? "0D000000  00 " + GuidForm(4) : "";                               // other ids
    return form;
}

TEST(BatchPageAttributes, StoredForm) {
    EXPECT_EQ(Tests::Stored(FullRecord()), Bytes(FullForm(23)));
    EXPECT_EQ(LoadFrom<CBatchPageAttributes>(Bytes(FullForm(23))), FullRecord());

    std::string form = "17 17  00000000 00000000  00 04 00000000  00 00000000  00 00000000 ";
    form += "0A 00 00 FF FFFFFFFF  00 00 01 00 01 " + noEvent + "00000000 00 01  00  00 01  00 01  06 ";
    for (int list = 0; list < 23; ++list) {
        form += "00000000 ";
    }
    form += "00 01  00 01  00 01  00 01  00000000 " + noEvent + noEvent + noEvent + "00" + noEvent + noGuid + noGuid;
    form += "00000000 00000000 00000000 " + noEvent + noEvent + "00" + noEvent + "01000000 00000000 00" + noGuid;
    EXPECT_EQ(Tests::Stored(CBatchPageAttributes()), Bytes(form));

    Tests::ExpectSurvivesDamage(FullRecord());
}

TEST(BatchPageAttributes, OldVersions) {
    CBatchPageAttributes expected = FullRecord();
    expected.storedId = {12};
    const auto expectLoaded = [&](int version) {
        const CBatchPageAttributes loaded = LoadFrom<CBatchPageAttributes>(Bytes(FullForm(version)));
        EXPECT_FALSE(loaded.uniqueId.IsNull());
        EXPECT_NE(loaded.uniqueId, expected.uniqueId);
        expected.uniqueId = loaded.uniqueId;
        EXPECT_EQ(loaded, expected) << version;
    };
    expectLoaded(20);
    expected.recognitionEvent.fontDetectionMode = TFontDetectionMode::None;
    expectLoaded(15);
    expected.isEmptyPage.reset();
    expectLoaded(14);
    EXPECT_RAISES(LoadFrom<CBatchPageAttributes>(Bytes(FullForm(24))), VObj::ERR_BAD_ARCHIVE_VERSION);
}

/// Documents with many pages are opened this way.
TEST(BatchPageAttributes, RecordsLoadedIntoOneObjectShareUsers) {
    VObj::CMemoryFile file;
    VObj::CArchive storing(file, VObj::CArchive::EDirection::Storing);
    storing.Store(FullRecord());
    storing.Store(CBatchPageAttributes());
    storing.Store(FullRecord());
    storing.Close();

    file.Seek(0);
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    CBatchPageAttributes record;
    archive.Serialize(record);
    const CBatchPageAttributes first = record;
    archive.Serialize(record);
    EXPECT_TRUE(record.editEvent.IsEmpty());
    EXPECT_TRUE(record.editEvent.User().userName.empty());
    archive.Serialize(record);
    EXPECT_EQ(record, first);
    EXPECT_EQ(&record.editEvent.User(), &first.editEvent.User());
}

TEST(BatchPageAttributes, RefusesFlagsThatContradictEachOther) {
    using Flag = TPageFlag;
    const CPageFlags text{Flag::HasLayout, Flag::HasTextStorage};
    const std::pair<CPageFlags, bool> cases[] = {
        {{}, true},
        {text, true},
        {CPageFlags{Flag::HasTextStorage}, false},
        {CPageFlags{Flag::HasLayoutProperties}, false},
        {CPageFlags{Flag::HasLayout, Flag::HasTextVariantsStorage}, false},
        {text | CPageFlags{Flag::HasDocumentSynthesisData}, false},
        {text | CPageFlags{Flag::HasPageStructure, Flag::HasDocumentSynthesisData}, true},
    };
    for (const auto& [flags, isConsistent] : cases) {
        CBatchPageAttributesBase record;
        record.flags = flags;
        EXPECT_EQ(record.AreFlagsConsistent(), isConsistent);
        const VObj::CBytes stored = Tests::Stored(record);
        if (isConsistent) {
            EXPECT_EQ(LoadFrom<CBatchPageAttributesBase>(stored), record);
        } else {
            EXPECT_RAISES(LoadFrom<CBatchPageAttributesBase>(stored), VObj::ERR_BAD_ARCHIVE);
        }
    }
}

TEST(BatchPageAttributes, EqualityLeavesOutSessionsAndAllOfErrorsButTextAndKind) {
    const CBatchPageAttributes record = FullRecord();
    CBatchPageAttributes other = record;
    other.editEvent = Event(7, u"another session");
    other.errors[0].code = 77;
    other.warnings[1] = VObj::Make<CBatchPageWarning>(u"m");
    EXPECT_EQ(other, record);

    other.errors[0].text = u"x";
    EXPECT_NE(other, record);
    other = record;
    other.warnings.pop_back();
    EXPECT_NE(other, record);
    other = record;
    other.picture.history = {};
    EXPECT_NE(other, record);
    EXPECT_NE(CBatchPageAttributes({1}).uniqueId, CBatchPageAttributes({1}).uniqueId);
}

TEST(BatchPageAttributes, ResetsResults) {
    using Flag = TPageFlag;
    CBatchPageAttributes record = FullRecord();
    record.flags = CPageFlags::All();
    record.ResetResults(false);
    EXPECT_TRUE(record.flags.Has(Flag::HasLayout) && record.flags.Has(Flag::HasPageStoredData));
    EXPECT_FALSE(record.flags.Intersects(
        {Flag::HasTextStorage, Flag::HasPageStructure, Flag::HasTextVariantsStorage, Flag::HasDocumentSynthesisData}));
    EXPECT_TRUE(record.recognitionEvent == CBatchPageRecognitionEvent() && record.errors.empty());
    EXPECT_EQ(record.warnings.size(), 1);
    EXPECT_EQ(record.editEvent, Event(7));

    record.ResetResults(true);
    EXPECT_EQ(record.flags.GetWords()[0] & 0x31F80000u, 0);
    EXPECT_TRUE(record.flags.Has(Flag::HasImage) && record.flags.Has(Flag::HasAuxData));
    EXPECT_TRUE(record.blockTypes.IsEmpty() && record.AreFlagsConsistent());
}

TEST(PageEvents, CreationRecordsOfOldVersions) {
    const auto load = [](const std::string& form) { return LoadFrom<CBatchPageCreateEvent>(Bytes(form)); };
    CBatchPageCreateEvent expected;
    expected.creationKind = TPageCreationKind::Bitmap;
    expected.sourceImageParams.form = TImageContentForm::ImageWithText;
    EXPECT_EQ(load("01 03 00 FF FFFFFFFF  00 05 00  00 00  00000000"), expected);
    const std::string later = " 03 00 FF FFFFFFFF  00 00 00 05000000 00 01  00 00  00000000  00 00 02000000";
    EXPECT_EQ(load("04" + later), expected);
    expected.storageMode = 2;
    EXPECT_EQ(load("05" + later), expected);
}

TEST(PageEvents, SynthesisHashIsOfTheSynthesisOptionsAlone) {
    auto& options = Tests::ResetDefaultDocumentOptions();
    const CPageHash hash = ComputeSynthesisHash(options);
    EXPECT_NE(hash, CPageHash());
    options.SetRecognizerThreadsCount(3);
    EXPECT_EQ(ComputeSynthesisHash(options), hash);
    options.GetSynthesisOptions()->SetPagePoolSize(options.GetSynthesisOptions()->GetPagePoolSize() + 1);
    EXPECT_NE(ComputeSynthesisHash(options), hash);
    Tests::ResetDefaultDocumentOptions();
}

}  // namespace
}  // namespace Kavari
