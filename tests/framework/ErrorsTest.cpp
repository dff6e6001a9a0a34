/*
 * Follows errors from the place that throws them to the one that handles them: recognising an
 * error by its object, filling its text with parameters, mapping errno values to causes, and
 * turning an exception into a result or a warning. The last test covers the guard that undoes a
 * half-made change when an exception leaves its scope before Commit.
 */
#include "support/Expect.h"
#include "support/Warnings.h"

namespace VObj {
namespace {

using testing::ElementsAre;

constexpr TError<2> ERR_FULL{u"ERR_FULL", u"\"%0\" has no room for %1."};
// Has the same code and text as ERR_FULL but is another object, so Is has to tell them apart.
constexpr TError<2> ERR_FULL_TWIN{u"ERR_FULL", u"\"%0\" has no room for %1."};

TEST(Errors, AreKnownByTheirObjectAndCarryTheirTexts) {
    try {
        GenerateCheck(ERR_FULL, u"a %1 b", u"c");
        FAIL();
    } catch (const CException& exception) {
        const auto& check = dynamic_cast<const CCheckException&>(exception);
        EXPECT_TRUE(check.Is(ERR_FULL));
        EXPECT_FALSE(check.Is(ERR_FULL_TWIN));
        // The %1 inside the first parameter is plain data and is not filled in again. The third
        // place was not given and is empty.
        EXPECT_THAT(check.Parameters(), ElementsAre(u"a %1 b", u"c", u""));
        EXPECT_STREQ(check.what(), "\"a %1 b\" has no room for c.");
    }
}

TEST(Errors, FailuresOfFilesNameTheFileAndTheCause) {
    const auto busy = CFileException::FromErrno(EAGAIN, u"/a/b");
    EXPECT_EQ(busy.Cause(), EFileCause::SharingViolation);
    EXPECT_EQ(busy.OsError(), OsError::SharingViolation);
    EXPECT_STREQ(busy.what(), "\"/a/b\" is in use.");
    EXPECT_EQ(CFileException::FromErrno(ENOTTY, u"/a/b").Cause(), EFileCause::Generic);
}

TEST(Errors, ExpectedOnesAreSwallowedAndOthersPass) {
    EXPECT_TRUE(Swallow<CFileException>([] {}));
    EXPECT_FALSE(Swallow<CFileException>([] { throw CFileException::FromErrno(ENOENT, u"a"); }));
    EXPECT_THROW(Swallow<CFileException>([] { ThrowUserException(); }), CUserException);
}

TEST(Errors, BecomeOneWarningEach) {
    CMessageHandler* const before = CMessageHandler::Current();
    {
        const Tests::CWarnings warnings;
        EXPECT_TRUE(WarnAndContinue([] {}));
        EXPECT_FALSE(WarnAndContinue([] { GenerateCheck(ERR_FULL, u"a", u"b"); }));
        EXPECT_FALSE(WarnAndContinue([] { throw std::runtime_error("c"); }));
        // A thrown int is no std::exception and carries no text, so its warning reads
        // std::bad_exception.
        EXPECT_FALSE(WarnAndContinue([] { throw 5; }));
        EXPECT_THAT(warnings.texts, ElementsAre("\"a\" has no room for b.", "c", "std::bad_exception"));
    }
    EXPECT_EQ(CMessageHandler::Current(), before);
}

TEST(Errors, RollBackAPartialChange) {
    std::vector<int> numbers{1};
    const auto insert = [&](bool fails) {
        // The size is copied before push_back runs, so the rollback cuts the vector back to its
        // one element.
        CRollback rollback([&, size = numbers.size()] { numbers.resize(size); });
        numbers.push_back(2);
        Verify(!fails);
        rollback.Commit();
    };
    EXPECT_INTERNAL_ERROR(insert(true));
    EXPECT_THAT(numbers, ElementsAre(1));
    insert(false);
    EXPECT_THAT(numbers, ElementsAre(1, 2));
}

}  // namespace
}  // namespace VObj
