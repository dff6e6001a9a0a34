/*
 * Checks document metadata: its authors, the values taken from PDF files, its defaults, its stored
 * forms and the dates it may hold. MakeSample gives filled metadata to the tests of defaults,
 * forms and threads, and AuthorsOf turns the author collection into plain values that can be
 * compared. The author text and the collection of authors are separate: the text is shown when no
 * author in the collection has a name. Tests that change the shared defaults put them back at the
 * end.
 */
#include "Options/DocumentMetadata.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <thread>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

// Copies the names out in the order of the collection: first, middle, last and nickname.
VObj::CArray<CDocumentMetadataAuthorNames> AuthorsOf(const IDocumentMetadata& metadata) {
    VObj::CArray<CDocumentMetadataAuthorNames> names;
    for (int32_t i = 0; i < metadata.GetAuthors()->GetCount(); ++i) {
        names.push_back(dynamic_cast<CDocumentMetadataAuthor*>(metadata.GetAuthors()->GetAt(i))->GetNames());
    }
    return names;
}

/// Metadata with something in every field.
VObj::CPtr<CDocumentMetadata> MakeSample() {
    auto metadata = VObj::Make<CDocumentMetadata>();
    // Must come first, as it creates the author that GetAt(0) then completes. The second author
    // has a nickname only.
    metadata->SetAuthorText(u"Ann Lee");
    metadata->GetAuthors()->GetAt(0)->SetMiddleName(u"Mary");
    metadata->GetAuthors()->AddNew()->SetNickName(u"Bo");
    CDocumentMetadata::FillFromPdfInfo(*metadata, {{"Author", u"author"},
                                                   {"Title", u"title"},
                                                   {"Subject", u"subject"},
                                                   {"Keywords", u"keywords"},
                                                   {"Producer", u"producer"},
                                                   {"Creator", u"creator"},
                                                   {"CreationDate", u"D:2023"},
                                                   {"ModDate", u"D:2024"}});
    return metadata;
}

// The first word becomes the first name and the rest the last name; a middle name is never
// guessed.
TEST(DocumentMetadata, AuthorsAreReadFromOneText) {
    const auto metadata = VObj::Make<CDocumentMetadata>();
    metadata->SetAuthor(u"kept");
    // In the second text the outer blanks go, the ideographic space U+3000 included, and so does
    // the double one after Ann. That leaves "Ann" and "Mary Lee".
    const std::tuple<const char16_t*, const char16_t*, const char16_t*> names[] = {
        {u"Ann", u"Ann", u""}, {u" Ann  Mary Lee\u3000", u"Ann", u"Mary Lee"}};
    for (const auto& [text, first, last] : names) {
        // Replaces the authors of the turn before, or there would be two of them in the second
        // turn.
        metadata->SetAuthorText(text);
        EXPECT_THAT(AuthorsOf(*metadata), ElementsAre(FieldsAre(first, u"", last, u"")));
    }
    // Blanks alone leave no author, so even index 0 is out of range afterwards.
    metadata->SetAuthorText(u"  ");
    EXPECT_EQ(metadata->GetAuthors()->GetCount(), 0);
    EXPECT_INTERNAL_ERROR(metadata->GetAuthors()->GetAt(0));
    EXPECT_INTERNAL_ERROR(metadata->GetAuthors()->RemoveAt(-1));
    // SetAuthorText changes the collection and leaves the text set by SetAuthor alone.
    EXPECT_EQ(metadata->GetAuthor(), u"kept");
}

TEST(DocumentMetadata, AuthorsAreShownAsOneText) {
    const auto metadata = VObj::Make<CDocumentMetadata>();
    metadata->SetAuthor(u"Somebody");
    IDocumentMetadataAuthorCollection& authors = *metadata->GetAuthors();
    // An author without any name doesn't count, so the plain text is still shown.
    authors.AddNew();
    EXPECT_EQ(CDocumentMetadata::GetAuthorText(*metadata), u"Somebody");

    // A nickname stands in brackets after other names and without them when it is alone. A last
    // name alone keeps the blank before it.
    const std::pair<CDocumentMetadataAuthorNames, const char16_t*> names[] = {
        {{u"Ann", u"", u"Lee", u""}, u"Ann Lee"},
        {{u"", u"", u"Lee", u""}, u" Lee"},
        {{u"Ann", u"Mary", u"", u"Bo"}, u"Ann Mary ( Bo )"},
        {{u"", u"", u"", u"Bo"}, u"Bo"},
    };
    for (const auto& [author, shown] : names) {
        const auto added = VObj::Make<CDocumentMetadataAuthor>(author);
        EXPECT_EQ(GetDisplayName(*added), shown);
        VObj::CopyObject(*added, *authors.AddNew());
    }
    // The nameless first author leaves no separator, and " Lee" adds no second blank after its
    // semicolon. The text "Somebody" is no longer used.
    EXPECT_EQ(CDocumentMetadata::GetAuthorText(*metadata), u"Ann Lee; Lee; Ann Mary ( Bo ); Bo");
}

TEST(DocumentMetadata, TakesFromPdfFilesOnlyWhatItLacks) {
    const auto metadata = VObj::Make<CDocumentMetadata>();
    metadata->SetTitle(u"My title");
    // Title is set already and stays. The name "author" is in lower case and is not taken for
    // Author, while ModDate fills an empty field.
    const IDocumentMetadata::Dictionary info{{"Title", u"Other"}, {"author", u"nobody"}, {"ModDate", u"D:2024"}};
    CDocumentMetadata::FillFromPdfInfo(*metadata, info);
    // A later call still fills the empty subject, but the dictionary remains that of the first
    // call.
    CDocumentMetadata::FillFromPdfInfo(*metadata, {{"Subject", u"Later"}});
    EXPECT_EQ(metadata->GetTitle(), u"My title");
    EXPECT_EQ(metadata->GetAuthor(), u"");
    EXPECT_EQ(metadata->GetModificationDate(), u"D:2024");
    EXPECT_EQ(metadata->GetSubject(), u"Later");
    // The dictionary keeps every entry of the first call, even those that no field took.
    EXPECT_EQ(metadata->GetDictionary(), info);
}

TEST(DocumentMetadata, BeginsWithTheDefaultsAndReturnsToThem) {
    IDocumentMetadata& defaults = *Tests::ResetDefaultDocumentOptions().GetDocumentMetadata();
    // The defaults are shared by the process, so they are filled here and reset in the last line.
    VObj::CopyObject(*MakeSample(), defaults);
    const auto metadata = VObj::CreateObject<IDocumentMetadata>(u"Kavari.DocumentMetadata");
    EXPECT_EQ(metadata->GetCreator(), u"creator");
    // Empty means no different from the defaults, not without content: the creator is set and the
    // metadata still counts as empty.
    EXPECT_TRUE(metadata->IsEmpty());
    // A change of case in one nickname of the second author is enough to differ.
    metadata->GetAuthors()->GetAt(1)->SetNickName(u"bo");
    EXPECT_FALSE(metadata->IsEmpty());
    metadata->ResetToDefaults();
    EXPECT_TRUE(metadata->IsEmpty());
    // Reset clears the metadata itself, whereas ResetToDefaults brings the sample's values back.
    // The defaults are still filled at this point.
    dynamic_cast<IInternalOptionsReset&>(*metadata).Reset();
    EXPECT_EQ(VObj::StoredBytes(*metadata), VObj::StoredBytes(*VObj::Make<CDocumentMetadata>()));
    dynamic_cast<IInternalOptionsReset&>(defaults).Reset();
}

TEST(DocumentMetadata, SurvivesEachForm) {
    const auto sample = MakeSample();
    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    sample->Serialize(writer);
    for (const bool isNamed : {false, true}) {
        SCOPED_TRACE(isNamed);
        const auto loaded = VObj::Make<CDocumentMetadata>();
        // Loading must fill the existing collection and not put another in its place, as callers
        // may hold this pointer.
        const IDocumentMetadataAuthorCollection* const authors = loaded->GetAuthors();
        // The second turn loads into metadata that is already filled. Authors or entries that were
        // added instead of replaced would change the bytes.
        for (int repeated = 0; repeated < 2; ++repeated) {
            CArchiveNode reader = CArchiveNode::Loading(tree);
            isNamed ? loaded->Serialize(reader) : VObj::CopyObject(*sample, *loaded);
            EXPECT_EQ(VObj::StoredBytes(*loaded), VObj::StoredBytes(*sample));
        }
        EXPECT_EQ(loaded->GetAuthors(), authors);
    }
    Tests::ExpectSurvivesDamage(*sample);
}

/// The names of the dictionary come from any PDF file.
TEST(DocumentMetadata, NamesThatAreNoTextDontSpoilTheNamedForm) {
    const auto metadata = VObj::Make<CDocumentMetadata>();
    // Neither byte is valid UTF-8 by itself. In the named form the two names come to be the same,
    // so one entry is left after reading, and the repeated name must not make it fail.
    metadata->GetDictionary() = {{"\xE4", u"a"}, {"\xF6", u"b"}};
    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    metadata->Serialize(writer);
    CArchiveNode reader = CArchiveNode::Loading(tree);
    metadata->Serialize(reader);
    EXPECT_EQ(metadata->GetDictionary().size(), 1);
}

TEST(DocumentMetadata, DatesAreChecked) {
    using enum TDocumentMetadataWriteDate;
    using enum TMetadataDateCheck;
    const auto checker = VObj::CreateObject<IDocumentMetadataDateChecker>(u"Kavari.DocumentMetadataDateChecker");
    // The text matters only in the modes that write it. With DocumentMetadataOrCurrent an empty
    // date is acceptable, as the current one can stand in, but a wrong one is still invalid.
    const std::tuple<const char16_t*, TDocumentMetadataWriteDate, TMetadataDateCheck> checks[] = {
        {u"nonsense", DontWrite, Acceptable},
        {u"nonsense", Current, Acceptable},
        {u"", DocumentMetadata, Missing},
        {u"", DocumentMetadataOrCurrent, Acceptable},
        {u"nonsense", DocumentMetadataOrCurrent, Invalid},
    };
    for (const auto& [date, mode, result] : checks) {
        EXPECT_EQ(checker->Check(date, mode), result);
    }
    // The prefix may be missing, and the date may end after the year, day or second. The offset
    // may lack its minutes or the last apostrophe. 29 February is valid because 2024 is a leap
    // year.
    for (const char16_t* const date :
         {u"2024", u"D:20240229", u"D:20240229235959", u"D:20240229235959Z", u"D:20240229235959-08'30'",
          u"D:20240229235959+01'00", u"D:20240229235959+01", u"D:20240229235959Z00'00'"}) {
        EXPECT_EQ(checker->Check(date, DocumentMetadata), Acceptable) << VObj::ToUtf8(date);
    }
    // Among these are month 13, 29 February of 2023, day 0, hour 24, an offset of 60 minutes, a
    // sign without digits and characters left over at the end.
    for (const char16_t* const date :
         {u"D:", u"D:202", u"D:202413", u"D:20230229", u"D:20240200", u"D:2024022924", u"D:20240229235959+", u"D:2024 ",
          u"D:20240229235959+01'60'", u"D:20240229235959Z01'00'1", u"D:-024"}) {
        EXPECT_EQ(checker->Check(date, DocumentMetadata), Invalid) << VObj::ToUtf8(date);
    }
    // The mode is checked even if the date is empty.
    EXPECT_INTERNAL_ERROR(checker->Check(u"", static_cast<TDocumentMetadataWriteDate>(4)));
}

/// As new documents do with the defaults.
TEST(DocumentMetadata, SeveralThreadsCopyIt) {
    const auto metadata = MakeSample();
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread) {
        // The threads share only the source; every copy goes to a new object of its own.
        threads.emplace_back([&metadata] {
            for (int i = 0; i < 1000; ++i) {
                VObj::CopyObject(*metadata, *VObj::Make<CDocumentMetadata>());
            }
        });
    }
    // Destroying a jthread joins it, so no thread is reading when the authors are compared.
    threads.clear();
    EXPECT_EQ(AuthorsOf(*metadata), AuthorsOf(*MakeSample()));
}

}  // namespace
}  // namespace Kavari
