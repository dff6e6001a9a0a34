/*
 * Checks options that keep a record of image operations for each kind of content, a kind being a
 * type together with a form. GetOperations hands out views that read and write the record of one
 * kind, while kinds with equal records are grouped in one holder, which the fixture exposes
 * through Holders. SetRecord bypasses the views and writes a whole record for many kinds at once.
 * The tests follow the records through views, change announcements, binary and named storage,
 * older layouts and debug settings. The fixture resets the shared defaults before it makes the
 * options.
 */
#include "Options/Preprocess/ImagePreprocessOptions.h"

#include "Image/ImagePreprocessorParams.h"
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using enum TImagePreprocessOperations;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Forms = CImageContents::Forms;
using Types = CImageContents::Types;

constexpr CImageContent ReceiptPhoto{TImageContentType::Receipt, TImageContentForm::Photo};
constexpr CImageContent ReceiptScan{TImageContentType::Receipt, TImageContentForm::Scan};
constexpr CImageContent BookScan{TImageContentType::Book, TImageContentForm::Scan};

/// Counts the changes that an object announces.
class CChanges final : public IGenericNotifySink {
public:
    int count = 0;

    // The cast to a reference throws if the object announces no changes. Only a reference is kept,
    // and the destructor uses it to unsubscribe, so the watched object must outlive the counter.
    explicit CChanges(VObj::IObject& object) : source(dynamic_cast<IGenericNotifySource&>(object)) {
        source.AddListener(*this, 0);
    }
    ~CChanges() { source.RemoveListener(*this); }

    void OnBeforeChange(VObj::IObject&) override {}
    // Only the call after a change counts; counting the one before it as well would double the
    // numbers.
    void OnAfterChange(VObj::IObject&) override { ++count; }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override {}

private:
    IGenericNotifySource& source;
};

VObj::CPtr<const Image::IImagePreprocessorParams> MakeParams(VObj::CBytes data) {
    // Each call makes a new object, so two results with equal bytes are still different pointers.
    // The comparison of records relies on this.
    const auto params = VObj::Make<Image::CImagePreprocessorParams>();
    params->data = std::move(data);
    return params;
}

/// A record in which everything is specified.
CImagePreprocessOperationsData FullRecord() {
    CImagePreprocessOperationsData record;
    // The first set holds the values, the second tells which of them are specified. Here each
    // operation is specified, but only CorrectSkew and RotateImage are on.
    record.attributes = {{CorrectSkew, RotateImage}, VObj::CEnumSet<TImagePreprocessOperations>::All()};
    // Just one resolution attribute is specified, so the resolution part is not complete by
    // itself, although the record as a whole counts as complete.
    record.resolution.attributes.Specify(TImageCorrectResolutionOptions::UseCnnTextDetector, false);
    record.resolution.pageSizeInMm = VObj::CSize{210, 297};
    record.resolution.trusted = VObj::CInterval{150, 600};
    record.binarization.attributes.Specify(TImageBinarizationOptions::FastBinarization, true);
    record.binarization.threshold = uint8_t{128};
    record.skewMode = VObj::CEnumSet<TSkewSearchMode>{TSkewSearchMode::ByFFT, TSkewSearchMode::Precise};
    record.backgroundColor = CColor{0xFF8000};
    record.brightness = 10;
    record.contrast = -20;
    record.removeColorMarks = VObj::CEnumSet<TImagePreprocessColorName>{TImagePreprocessColorName::Blue};
    record.garbageSize = -1;
    record.xResolution = 300;
    record.yResolution = 200;
    record.pageSizeInMm = VObj::CSize{100, 150};
    record.rotationType = TRotationType::Clockwise;
    record.preprocessParams.object = MakeParams({1, 2, 3});
    record.mirrorType = TMirrorImageType::Vertical;
    record.straightenLinesMode = VObj::CEnumSet<TStraightenLinesMode>{TStraightenLinesMode::Fast};
    return record;
}

class ImagePreprocessOptions : public testing::Test {
protected:
    IImagePreprocessOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetPreprocessOptions();
    VObj::CPtr<CImagePreprocessOptions> options = VObj::Make<CImagePreprocessOptions>();

    const CImagePreprocessOperationsDataHolder::CHolders& Holders() const {
        return options->GetAllOperations().GetHolders();
    }
    // Works on a copy of the whole holder and then puts it back, so kinds outside the given
    // contents keep their records.
    void SetRecord(const CImageContents& kinds, const CImagePreprocessOperationsData& record) {
        CImagePreprocessOperationsDataHolder all = options->GetAllOperations();
        all.SetData(kinds, record);
        options->SetAllOperations(all);
    }
};

TEST_F(ImagePreprocessOptions, KindsWithEqualOperationsShareARecord) {
    IImagePreprocessOperations& receiptPhoto = *options->GetOperations(ReceiptPhoto);
    // Asking twice for one kind gives the same view, and asking alone doesn't split the single
    // group.
    EXPECT_EQ(options->GetOperations(ReceiptPhoto), &receiptPhoto);
    EXPECT_THAT(Holders(), SizeIs(1));
    receiptPhoto.SetGarbageSize(5);
    options->GetOperations(BookScan)->SetGarbageSize(5);
    // The photo's new size splits off a second group. The book scan then gets an equal record and
    // joins that group instead of opening a third, and the untouched kinds stay in holder 0.
    ASSERT_THAT(Holders(), SizeIs(2));
    EXPECT_TRUE(Holders()[1].contents.Has(ReceiptPhoto) && Holders()[1].contents.Has(BookScan));
    EXPECT_FALSE(Holders()[0].contents.Has(BookScan));

    // Giving one record to each combination of form and type makes them equal again, so the groups
    // merge into one.
    options->SetOperations(receiptPhoto, Forms::All(), Types::All());
    EXPECT_THAT(Holders(), SizeIs(1));
    options->GetOperations(BookScan)->GetResolutionOptions()->SetTrustedResolutions(VObj::CInterval{300, 300});
    // The nested resolution views must stay apart too: if both wrote to one record, the book scan
    // would read 200 below instead of 300.
    options->GetOperations(ReceiptScan)->GetResolutionOptions()->SetTrustedResolutions(VObj::CInterval{200, 200});
    EXPECT_EQ(options->GetOperations(BookScan)->GetResolutionOptions()->GetTrustedResolutions()->begin, 300);
    options->Reset();
    EXPECT_THAT(Holders(), SizeIs(1));
    // The reference taken before the reset is still valid and now shows the emptied record.
    EXPECT_TRUE(receiptPhoto.IsEmpty());
    EXPECT_INTERNAL_ERROR(options->GetOperations({static_cast<TImageContentType>(12), TImageContentForm::Scan}));
}

TEST_F(ImagePreprocessOptions, AnnouncesChangesOfTheViewsThatTheyConcern) {
    IImagePreprocessOperations& photo = *options->GetOperations(ReceiptPhoto);
    IImagePreprocessOperations& scan = *options->GetOperations(ReceiptScan);
    CChanges photoChanges(photo);
    CChanges scanChanges(scan);
    CChanges allChanges(*options);
    photo.SetResolution(300, 200);
    // Repeating equal values announces nothing. The refused garbage size and the failed
    // GetResolution, which has no single answer for 300 by 200, announce nothing either, so the
    // count stays at 1.
    photo.SetResolution(300, 200);
    EXPECT_INTERNAL_ERROR(photo.SetGarbageSize(-2));
    EXPECT_INTERNAL_ERROR(photo.GetResolution());
    EXPECT_EQ(photoChanges.count, 1);
    // A change made through a nested part is announced by the view that the part belongs to.
    photo.GetBinarizationOptions()->SetBinarizationThreshold(uint8_t{7});
    EXPECT_EQ(photoChanges.count, 2);
    // The photo already has this record, so its count stays at 2, while the scan's record does
    // change and its count goes to 1.
    options->SetOperations(photo, Forms::All(), Types::All());
    EXPECT_EQ(photoChanges.count, 2);
    EXPECT_EQ(scanChanges.count, 1);
    options->ResetToDefaults();
    EXPECT_EQ(photoChanges.count, 3);
    EXPECT_EQ(scanChanges.count, 2);
    // The options announce once per changing call, however many kinds are touched: resolution,
    // threshold, SetOperations and ResetToDefaults make 4.
    EXPECT_EQ(allChanges.count, 4);
}

TEST_F(ImagePreprocessOptions, ViewsOutliveTheOptionsAndStandAlone) {
    const VObj::CPtr<IImagePreprocessOperations> view(options->GetOperations(BookScan));
    const VObj::CPtr<IImageBinarizationOptions> part(options->GetOperations(ReceiptScan)->GetBinarizationOptions());
    view->SetBrightnessAndContrast(1, 2);
    // Drops the fixture's pointer to the options. The two views are held by pointers of their own
    // and must go on reading and writing their records without it.
    options = nullptr;
    EXPECT_EQ(view->GetContrast(), 2);
    part->SetBinarizationThreshold(uint8_t{3});
    EXPECT_EQ(part->GetBinarizationThreshold(), 3);
    // The threshold was written to the receipt scan's record, so the binarization part of the book
    // scan is still empty.
    EXPECT_TRUE(view->GetBinarizationOptions()->IsEmpty());

    const auto creator =
        VObj::CreateObject<IImagePreprocessOperationsCreator>(u"Kavari.ImagePreprocessOperationsCreator");
    // This object belongs to no options at all, yet it must copy, compare and clear like a view
    // taken from them.
    const auto copy = creator->Create(ReceiptPhoto);
    EXPECT_TRUE(copy->IsEmpty());
    view->CopyTo(*copy);
    EXPECT_TRUE(copy->IsEqual(*view));
    copy->DisableAllOperations();
    // Disabling specifies the operations as off rather than leaving them unspecified, and it
    // leaves plain values such as the brightness of 1 alone. Clear is what empties the record.
    EXPECT_EQ(copy->GetAttributes().Get(Despeckle), false);
    EXPECT_EQ(copy->GetBrightness(), 1);
    copy->Clear();
    EXPECT_TRUE(copy->IsEmpty());
}

TEST_F(ImagePreprocessOptions, RecordsTellEmptyFromComplete) {
    CImagePreprocessOperationsData record = FullRecord();
    EXPECT_TRUE(record.IsComplete());
    EXPECT_FALSE(record.resolution.IsComplete());
    // A different object with the same bytes: parameters are compared by content, not by pointer,
    // and two bytes instead of three make the records differ.
    record.preprocessParams.object = MakeParams({1, 2, 3});
    EXPECT_EQ(record, FullRecord());
    record.preprocessParams.object = MakeParams({1, 2});
    EXPECT_FALSE(record == FullRecord());
    // A null object counts as unspecified, so the record is no longer complete.
    record.preprocessParams.object = nullptr;
    EXPECT_FALSE(record.IsComplete());
    record = {};
    record.attributes.values.Add(Despeckle);  // means nothing while it isn't specified
    EXPECT_TRUE(record.IsEmpty());
    EXPECT_EQ(record, CImagePreprocessOperationsData());
}

TEST_F(ImagePreprocessOptions, SurvivesBothStoredForms) {
    SetRecord({{TImageContentForm::Photo, TImageContentForm::Scan}, {TImageContentType::Receipt}}, FullRecord());
    // Overlaps the call before: receipt scans are covered here too and become empty, so only
    // receipt photos keep the full record. Book scans are in neither call.
    SetRecord({{TImageContentForm::Scan}, Types::All() - Types{TImageContentType::Book}}, {});
    options->SetImageTypes({TImageContentType::Id});
    options->SetPreviewSize({1, 2});
    // The binary copy must carry this cast number through unchanged. Before the tree is written,
    // the book scan gets the named value UpsideDown instead.
    options->GetOperations(BookScan)->SetRotationType(static_cast<TRotationType>(77));
    const auto fromBytes = VObj::Make<CImagePreprocessOptions>();
    VObj::CopyObject(*options, *fromBytes);
    EXPECT_TRUE(fromBytes->IsEqual(*options));

    IImagePreprocessOperations& bookScan = *options->GetOperations(BookScan);
    bookScan.SetRotationType(TRotationType::UpsideDown);
    // Leaves Invert unspecified whatever it was before, and it has to come back from both named
    // forms that way.
    bookScan.SetAttributes(bookScan.GetAttributes().Specify(Invert, true).Unspecify(Invert));
    CNamedValue tree(u"options");
    CArchiveNode writer = CArchiveNode::Storing(tree);
    options->Serialize(writer);
    // One tree serves both archives. Each pass writes it as text, reads that back and loads a
    // fresh object, so nothing left from the XML pass can hide a loss in the JSON pass.
    for (const char16_t* const name : {u"Kavari.XmlArchive", u"Kavari.JsonArchive"}) {
        const auto archive = VObj::CreateObject<IArchive>(name);
        const CNamedValue read = archive->Read(archive->Write(tree), tree.name, name);
        const auto fromTree = VObj::Make<CImagePreprocessOptions>();
        CArchiveNode reader = CArchiveNode::Loading(read);
        fromTree->Serialize(reader);
        EXPECT_TRUE(VObj::IsEqualBySerialization(*options, *fromTree));
    }
    options->ResetToDefaults();
    EXPECT_TRUE(options->IsDefault());
    // The options have just been reset, but fromBytes was copied before that and still holds
    // several different records to damage.
    Tests::ExpectSurvivesDamage(fromBytes->GetAllOperations());
}

TEST_F(ImagePreprocessOptions, CompletesWhatOlderVersionsStored) {
    CImagePreprocessOperationsDataHolder stored;
    // Writes the bytes by hand in the order in which an older version laid them out, then loads
    // them into the same options, so the second load must replace what the first one left. What
    // follows the preview size differs between versions and comes from storeRest.
    const auto load = [&](int32_t version, const auto& storeRest) {
        VObj::CMemoryFile file(u"old");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        archive.SerializeVersion(version);
        archive.Store(VObj::CEnumSet<TImagePreprocessOptions>{});
        archive.Store(Forms{});
        archive.Store(Types{});
        // Both loads below are under 7 and so store this second version number; loading gets past
        // it even though it is 99.
        if (version < 7) {
            archive.SerializeVersion(99);
        }
        // The one stored group leaves these two types out, so loading has to supply records for
        // them.
        const Types known = Types::All() - Types{TImageContentType::PassportPage, TImageContentType::TechnicalDrawing};
        archive.Store(int32_t{1});
        archive.Store(int32_t{0});
        archive.Store(CImagePreprocessOperationsDataAndContentsHolder{{Forms::All(), known}, FullRecord()});
        archive.Store(int32_t{1});
        archive.Store(VObj::CSize{5, 0});
        storeRest(archive);
        archive.Close();
        VObj::LoadStoredBytes(*options, file.Detach(), u"old");
        // A stored height of 0 is raised to 1, while the width of 5 is kept.
        EXPECT_EQ(options->GetPreviewSize(), (VObj::CSize{5, 1}));
    };
    // In version 4 a point follows the preview size, and its second number, 3, becomes the count
    // of additional threads.
    load(4, [](VObj::CArchive& archive) { archive.Store(VObj::CPoint{-1, 3}); });
    EXPECT_EQ(options->GetAdditionalThreadsCount(), 3);
    // One group was stored, yet three come back. Loading adds groups for kinds that it didn't
    // cover, passport pages among them, and the last group is empty.
    ASSERT_THAT(Holders(), SizeIs(3));
    EXPECT_TRUE(Holders()[1].contents.Has({TImageContentType::PassportPage, TImageContentForm::Scan}));
    EXPECT_TRUE(Holders()[2].data.IsEmpty());
    load(0, [](VObj::CArchive&) {});
    EXPECT_THAT(Holders(), SizeIs(2));
    for (const auto& holder : Holders()) {
        // FullRecord stores this operation as specified and off, so loading version 0 must switch
        // it on even over a stored choice.
        EXPECT_EQ(holder.data.attributes.Get(CorrectOrientationByExif), true);
    }
}

TEST_F(ImagePreprocessOptions, ReadsNamedFormsOfOlderVersions) {
    CNamedValue item(u"item");
    item.Add(u"contents", VObj::CArray<VObj::CUnicodeString>{u"[{ Photo } x { Receipt }]"});
    CNamedValue operations(u"operations");
    operations.kind = EValueKind::Collection;
    operations.items = {item, item};
    CNamedValue tree;
    tree.version = 5;
    // PassportRus is a name from an older version that is read as Passport.
    tree.Add(u"imageTypes", VObj::CArray<VObj::CUnicodeString>{u"PassportRus", u"Book"});
    tree.Add(u"imageContentFormClassifier", VObj::CUnicodeString(u"any"));
    tree.items.push_back(operations);
    CArchiveNode node = CArchiveNode::Loading(tree);
    options->Serialize(node);
    EXPECT_EQ(options->GetImageTypes(), (Types{TImageContentType::Passport, TImageContentType::Book}));
    EXPECT_THAT(Holders(), SizeIs(4));
    EXPECT_TRUE(options->GetOperations(BookScan)->IsEmpty());
}

TEST_F(ImagePreprocessOptions, ReadsRecordsOfOlderVersions) {
    const auto store = [](VObj::CArchive& archive, int32_t version) {
        // Writes this many empty optionals in a row, for the fields that this test leaves
        // unspecified.
        const auto unspecified = [&](int count) {
            for (int i = 0; i < count; ++i) {
                archive.Store(VObj::COptional<int32_t>());
            }
        };
        archive.SerializeVersion(version);
        archive.Store(COptionalEnumSet<TImagePreprocessOperations>());
        archive.SerializeVersion(0);  // of the resolution
        archive.Store(COptionalEnumSet<TImageCorrectResolutionOptions>());
        unspecified(1);
        archive.Store(VObj::COptional(VObj::CPoint{1, 2}));
        archive.Store(VObj::COptional(VObj::CInterval{3, 4}));
        archive.SerializeVersion(0);  // of the orientation
        archive.Store(COptionalEnumSet<TImageOrientationDetectionOptions>());
        archive.Store(VObj::COptional<int32_t>(5));
        archive.Store(CImageBinarizationOptionsData());
        unspecified(6);
        archive.Store(VObj::COptional<int32_t>(300));
        // Version 0 has one field fewer here: it stored a single resolution, and loading uses it
        // for both directions. So 300 gives a vertical resolution of 300 in version 0, but an
        // unspecified one in version 2, which stored its own empty value.
        unspecified(version > 0 ? 4 : 3);
    };
    for (const int32_t version : {0, 2}) {
        VObj::CMemoryFile file(u"old");
        VObj::CArchive writer(file, VObj::CArchive::EDirection::Storing);
        store(writer, version);
        writer.Close();
        file.Seek(0);
        VObj::CArchive reader(file, VObj::CArchive::EDirection::Loading);
        const auto record = reader.Load<CImagePreprocessOperationsData>();
        // Nothing may be left over: a field read too few would show here even if the values
        // checked below were right.
        EXPECT_EQ(reader.Remaining(), 0);
        EXPECT_EQ(record.resolution.trusted, (VObj::CInterval{3, 4}));
        EXPECT_EQ(record.xResolution, 300);
        EXPECT_EQ(record.yResolution, version > 0 ? std::nullopt : record.xResolution);
    }
}

TEST_F(ImagePreprocessOptions, SettingsNameTheKindsThatTheyAreFor) {
    const CDebugOptionParser parser(*options, u"Preprocess");
    const VObj::CUnicodeString operations = u"Kavari.Preprocess.Operations";
    // ApplyKeyValues returns the pairs that it could not apply, so an empty result means success.
    // The first bracket takes types and the second forms, and a star covers all of them. Letter
    // case doesn't matter, and the unknown name Nothing is passed over because receipt beside it
    // is known.
    EXPECT_THAT(parser.ApplyKeyValues({
                    {operations + u"[receipt,Nothing][Photo,Scan].Attributes[OverrideImageSize]", u"true"},
                    {operations + u"[Receipt][Photo,Scan].XResolution", u"400"},
                    {operations + u"[Book][Scan].ResolutionOptions.TrustedResolutions", u"[150, 600]"},
                    {operations + u"[*][*].SkewSearchMode[ByFFT]", u"false"},
                }),
                IsEmpty());
    // In turn: the forms are missing, no type in the list is known, the value is no number, and no
    // member is named. The pairs come back unchanged and in the same order.
    const CKeyValues refused = {
        {operations + u"[*].XResolution", u"1"},
        {operations + u"[Nothing][*].XResolution", u"1"},
        {operations + u"[*][*].XResolution", u"x"},
        {operations + u"[*][*]", u"1"},
    };
    EXPECT_EQ(parser.ApplyKeyValues(refused), refused);

    const CKeyValues changed = parser.GetChangedKeyValues();
    const auto other = VObj::Make<CImagePreprocessOptions>();
    EXPECT_THAT(CDebugOptionParser(*other, u"Preprocess").ApplyKeyValues(changed), IsEmpty());
    EXPECT_EQ(other->GetOperations(ReceiptScan)->GetXResolution(), 400);
    // Applying the changes to fresh options must also report the same number of changes again, so
    // none is lost or split on the way.
    EXPECT_EQ(CDebugOptionParser(*other, u"Preprocess").GetChangedKeyValues().size(), changed.size());
    EXPECT_THAT(changed, testing::Contains(
                             CKeyValue{operations + u"[Receipt][Photo,Scan].Attributes[SuggestPageSize]", u"true"}));

    CDebugOptionOutput output;
    // Describe mode puts out the values that a setting can take instead of its current one. With
    // an empty path the names start at Operations, without the prefix used above.
    options->Process({.mode = TDebugOptionMode::Describe, .value = {}, .path = {}}, 0, output);
    EXPECT_THAT(output.pairs, testing::Contains(CKeyValue{u"Operations[[TImageContentType](#timagecontenttype)\\+]"
                                                          u"[[TImageContentForm](#timagecontentform)\\+].GarbageSize",
                                                          u"int | null"}));
}

TEST(ImageContentsTest, HasAShortText) {
    using enum TImageContentForm;
    const CImageContents all = CImageContents::All();
    const CImageContents receiptPhoto({Photo}, {TImageContentType::Receipt});
    const CImageContents bookScan({Scan}, {TImageContentType::Book});
    const struct {
        CImageContents contents;
        VObj::CArray<VObj::CUnicodeString> texts;
    } cases[] = {
        {all, {u"[AllForms x AllTypes]"}},
        {receiptPhoto, {u"[{ Photo } x { Receipt }]"}},
        {all - receiptPhoto, {u"[AllForms x AllTypes]", u"-[{ Photo } x { Receipt }]"}},
        {receiptPhoto | bookScan, {u"[{ Photo } x { Receipt }]", u"[{ Scan } x { Book }]"}},
        {all - CImageContents({Photo, Scan}, Types::All()), {u"[AllForms - { Photo, Scan } x AllTypes]"}},
    };
    for (const auto& [contents, texts] : cases) {
        CNamedValue named;
        EXPECT_TRUE(TNamedForm<CImageContents>::Write(contents, named));
        EXPECT_EQ(named.items.size(), texts.size());
        for (std::size_t i = 0; i < texts.size(); ++i) {
            EXPECT_EQ(named.items[i].text, texts[i]);
        }
        CImageContents read;
        EXPECT_TRUE(TNamedForm<CImageContents>::Read(named, read));
        EXPECT_EQ(read, contents);
    }
    // Refused in turn: empty text, no types, no brackets, wrong letter case, an unknown form, two
    // subtractions inside one text, a subtraction with nothing before it, and an unclosed brace.
    for (const char16_t* const text :
         {u"", u"[AllForms]", u"AllForms x AllTypes", u"[allforms x AllTypes]", u"[{ Foto } x AllTypes]",
          u"[AllForms - { Photo } - { Scan } x AllTypes]", u"-[{ Photo } x { Receipt }]", u"[{ Photo x AllTypes]"}) {
        CNamedValue named;
        named.kind = EValueKind::Collection;
        named.Add(u"item", VObj::CUnicodeString(text));
        // Starts from a value other than empty, to show that a failed read leaves its target as it
        // was.
        CImageContents read = bookScan;
        EXPECT_FALSE(TNamedForm<CImageContents>::Read(named, read)) << VObj::ToUtf8(text);
        EXPECT_EQ(read, bookScan);
    }
}

}  // namespace
}  // namespace Kavari
