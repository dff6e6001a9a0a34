#include <VObj/Files/LoggedFile.h>

#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/LostPower.h"
#include "support/OtherProcess.h"
#include "support/Warnings.h"

#include <sys/mman.h>

#include <filesystem>
#include <random>
#include <thread>

namespace VObj {
namespace {

using Tests::CTestFolder;
using Tests::ReadText;
using Tests::WriteText;

constexpr char16_t LogEnding[] = u".changes";

std::string ReadAll(CBaseFile& file) {
    std::string text(static_cast<std::size_t>(file.GetLength()), '\0');
    file.Seek(0);
    file.ReadExactly(text.data(), text.size());
    return text;
}

void WriteAt(CBaseFile& file, int64_t position, std::string_view text) {
    file.Seek(position);
    file.Write(text.data(), text.size());
}

/// What a new reader finds.
std::string ReadLogged(CUnicodeStringView path) {
    CLoggedFile file(path);
    file.Lock(EOpen::Read);
    return ReadAll(file);
}

void Replace(CLoggedFile& file, std::string_view text) {
    file.Lock(EOpen::Create);
    const CRollback unlocking([&] { file.Unlock(); });
    WriteAt(file, 0, text);
    file.Commit();
}

/// A process that commits the text and is killed.
void CommitAndDie(const CUnicodeString& path, std::string_view text) {
    Tests::COtherProcess([&] {
        CLoggedFile file(path);
        Replace(file, text);
        kill(getpid(), SIGKILL);
        return false;
    }).Wait();
}

void LockWhenFree(CLoggedFile& file, EOpen mode) {
    while (true) {
        try {
            return file.Lock(mode);
        } catch (const CFileException& exception) {
            if (exception.Cause() != EFileCause::SharingViolation) {
                throw;
            }
            std::this_thread::yield();
        }
    }
}

EFileCause CauseOf(const std::function<void()>& step) {
    try {
        step();
    } catch (const CFileException& exception) {
        return exception.Cause();
    }
    ADD_FAILURE() << "did not fail";
    return {};
}

TEST(LoggedFile, ReadsTheStoredFormOfItsLog) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    WriteText(path, "old");
    const unsigned char stored[] = {
        0xb4, 0x36, 0x24, 0x43, 0x4b, 0xd0, 0x9e, 0xfb, 0x3c, 0, 0, 0, 0,   0,  0, 0,  // frame
        0x8e, 0x1c, 0x1d, 0x14, 0x45, 0x2f, 0xc3, 0x45, 0,    0, 0, 0,                 // log, number
        0,    0,    3,    0,    0,    0,    0,    0,    0,    0,                       // state
        0x86, 0x65, 0x28, 0x79, 0x80, 0x48, 0xa6, 0xef,                                //
        2,    0,    0,    0,    5,    0,    0,    0,    0,    0, 0, 0, 0,   0,  0, 0,  // length 5
        3,    0,    0,    0,    0,    0,    0,    0,    2,    0, 0, 0, 'e', 'r'};      // "er" at 3
    WriteText(path + LogEnding, {reinterpret_cast<const char*>(stored), sizeof(stored)});
    EXPECT_EQ(ReadLogged(path), "older");
    EXPECT_EQ(ReadText(path), "old") << "a reader changes nothing";
}

TEST(LoggedFile, IsAFileLikeAnyOther) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CLoggedFile file(path);
    EXPECT_INTERNAL_ERROR(file.GetLength());
    EXPECT_EQ(CauseOf([&] { file.Lock(EOpen::Update); }), EFileCause::FileNotFound);

    // The same random edits on a buffer; the content spans several blocks and is cut and regrown.
    std::mt19937 random(1);
    CMemoryFile expected;
    for (int i = 0; i < 200 && !HasFailure(); ++i) {
        file.Lock(EOpen::UpdateOrCreate);
        for (int edit = 0; edit < 3; ++edit) {
            const int64_t position = random() % 30000;
            const std::string text(random() % 3 == 0 ? random() % 10000 + 1 : random() % 10 + 1,
                                   static_cast<char>(random()));
            for (CBaseFile* each : std::initializer_list<CBaseFile*>{&file, &expected}) {
                if (i % 5 == 0) {
                    each->SetLength(position);
                }
                WriteAt(*each, position / 2, text);
            }
        }
        EXPECT_EQ(ReadAll(file), ReadAll(expected));
        file.Commit();
        file.Unlock();
        if (i % 20 == 0) {
            file.Close();
            EXPECT_EQ(ReadText(path), ReadAll(expected));
        }
        EXPECT_EQ(ReadLogged(path), ReadAll(expected));
    }
}

TEST(LoggedFile, IsCompleteAloneAtRest) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    {
        CLoggedFile file(path, [&] {
            EXPECT_EQ(ReadAll(file), "content");
            EXPECT_EQ(FileSystem::GetStatus(path).length, 0) << "the file itself changes later";
        });
        Replace(file, "content");
        EXPECT_TRUE(FileSystem::AccessFile(path + LogEnding));
    }
    EXPECT_EQ(ReadText(path), "content");
    EXPECT_EQ(FileSystem::List(folder.Path()).size(), 1U);

    // Also while it is used the log doesn't grow for ever.
    CLoggedFile file(path);
    for (char letter = 'a'; letter < 'a' + 18; ++letter) {
        Replace(file, std::string(1 << 20, letter));
    }
    EXPECT_LT(FileSystem::GetStatus(path + LogEnding).length, 4 << 20);
    EXPECT_EQ(ReadLogged(path), std::string(1 << 20, 'a' + 17));
}

TEST(LoggedFile, ForgetsWhatWasNotCommitted) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CLoggedFile file(path);
    Replace(file, "old");
    const int64_t identity = file.Identity();
    file.Lock(EOpen::Create);
    WriteAt(file, 0, "new");
    EXPECT_EQ(ReadAll(file), "new");
    file.Unlock();
    file.Lock(EOpen::Read);
    EXPECT_EQ(ReadAll(file), "old");
    EXPECT_NE(file.Identity(), identity);
    EXPECT_INTERNAL_ERROR(file.SetLength(0));
}

TEST(LoggedFile, TakesBackACommitThatFails) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CLoggedFile file(path);
    Replace(file, "old");
    for (const bool isRepeated : {false, true}) {
        file.Lock(EOpen::Create);
        WriteAt(file, 0, "new");
        SystemCalls::SetFaults([](std::size_t&) {
            SystemCalls::SetFaults(nullptr);
            return EIO;  // after all was written
        });
        EXPECT_EQ(CauseOf([&] { file.Commit(); }), EFileCause::DeviceFailure);
        if (isRepeated) {
            file.Commit();
        }
        file.Unlock();
        EXPECT_EQ(ReadLogged(path), isRepeated ? "new" : "old");
    }
}

TEST(LoggedFile, SeveralUseItAtOnce) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CLoggedFile first(path);
    CLoggedFile second(path);
    Replace(first, "1");
    second.Lock(EOpen::Read);
    first.Lock(EOpen::Read);
    EXPECT_EQ(CauseOf([&] { CLoggedFile(path).Lock(EOpen::Update); }), EFileCause::SharingViolation);
    first.Unlock();
    second.Unlock();

    // A commit by somebody else is an ordinary change, a checkpoint is not.
    const int64_t identity = second.Identity();
    Replace(first, "12");
    second.Lock(EOpen::Update);
    EXPECT_EQ(ReadAll(second), "12");
    EXPECT_EQ(CauseOf([&] { first.Lock(EOpen::Read); }), EFileCause::SharingViolation);
    second.Unlock();
    Replace(second, "123");
    first.Close();
    second.Lock(EOpen::Read);
    EXPECT_EQ(ReadAll(second), "123");
    EXPECT_NE(second.Identity(), identity);
    second.Unlock();

    // Nobody who closes takes the log from the others.
    Replace(second, "1234");
    Replace(first, "12345");
    second.Close();
    Replace(first, "123456");
    EXPECT_EQ(ReadLogged(path), "123456");
    first.Close();
    EXPECT_EQ(ReadText(path), "123456");
    EXPECT_FALSE(FileSystem::AccessFile(path + LogEnding));
}

TEST(LoggedFile, NoticesCheckpointsInQuickSuccession) {
    const CTestFolder folder(FileSystem::GetVirtualRootDir());
    const CUnicodeString path = folder / u"file";
    CLoggedFile(path).Lock(EOpen::UpdateOrCreate);
    CLoggedFile reader(path);
    for (const char letter : std::string("abcdefghij")) {
        reader.Lock(EOpen::Read);
        const int64_t identity = reader.Identity();
        reader.Unlock();
        CLoggedFile writer(path);
        Replace(writer, {&letter, 1});
        writer.Close();
        reader.Lock(EOpen::Read);
        EXPECT_EQ(ReadAll(reader), std::string(1, letter));
        EXPECT_NE(reader.Identity(), identity);
        reader.Unlock();
    }
}

TEST(LoggedFile, NoticesAnotherFileAtItsPath) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CLoggedFile user(path);
    Replace(user, "old");
    const int64_t identity = user.Identity();

    // Deleted with its log, or without, as by hand: what a killed process left is not for the new file.
    CLoggedFile::Remove(path);
    EXPECT_TRUE(FileSystem::List(folder.Path()).empty());
    CommitAndDie(path, "other");
    FileSystem::Remove(path);
    EXPECT_EQ(CauseOf([&] { user.Lock(EOpen::Update); }), EFileCause::FileNotFound);
    user.Lock(EOpen::UpdateOrCreate);
    EXPECT_EQ(user.GetLength(), 0);
    EXPECT_NE(user.Identity(), identity);
    user.Unlock();
    Replace(user, "new");

    FileSystem::Remove(path);
    WriteText(path, "newer");
    const Tests::CWarnings warnings;
    user.Close();
    EXPECT_EQ(ReadText(path), "newer");
}

TEST(LoggedFile, DropsTheLogOfAnotherContent) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    for (const EOpen mode : {EOpen::Read, EOpen::Update}) {
        WriteText(path, "first");
        CommitAndDie(path, "second");
        EXPECT_EQ(ReadLogged(path), "second");
        WriteText(path, "backup");
        const Tests::CWarnings warnings;
        CLoggedFile file(path);
        for (int i = 0; i < 3; ++i) {
            file.Lock(mode);
            EXPECT_EQ(ReadAll(file), "backup");
            file.Unlock();
        }
        EXPECT_EQ(warnings.texts.size(), 1U);
        Replace(file, "third");
        EXPECT_EQ(ReadLogged(path), "third");
    }
}

TEST(LoggedFile, GoesBackToAWholeCommitWhenItsLogIsDamaged) {
    const CTestFolder folder(FileSystem::GetVirtualRootDir());
    const CUnicodeString path = folder / u"file";
    WriteText(path, "");
    CLoggedFile file(path);
    Replace(file, "first");
    const auto firstEnd = static_cast<std::size_t>(FileSystem::GetStatus(path + LogEnding).length);
    Replace(file, "second");
    const std::string log = ReadText(path + LogEnding);
    Tests::CWarnings warnings;
    for (std::size_t i = 0; i < log.size() && !HasFailure(); ++i) {
        const std::string_view expected = i < firstEnd ? "" : "first";
        std::string damaged = log;
        damaged[i] = static_cast<char>(damaged[i] ^ 1 << i % 8);
        WriteText(path + LogEnding, damaged);
        EXPECT_EQ(ReadLogged(path), expected) << "byte " << i;
        EXPECT_EQ(warnings.texts.size(), 1U) << "byte " << i;
        warnings.texts.clear();
        WriteText(path + LogEnding, log.substr(0, i));
        EXPECT_EQ(ReadLogged(path), expected) << "cut to " << i;
        EXPECT_TRUE(warnings.texts.empty());
    }

    // Whoever commits next keeps what is damaged, and nobody goes on behind it. Until then it is there to be found.
    std::string damaged = log;
    damaged[firstEnd + 20] ^= 1;
    WriteText(path + LogEnding, damaged);
    CLoggedFile writer(path);
    writer.Lock(EOpen::Update);
    writer.Unlock();
    writer.Close();
    EXPECT_EQ(ReadText(path + LogEnding), damaged);
    warnings.texts.clear();
    writer.Lock(EOpen::Update);
    EXPECT_EQ(ReadAll(writer), "first");
    EXPECT_TRUE(writer.HasLostCommits());
    writer.Commit();
    EXPECT_FALSE(writer.HasLostCommits());
    writer.Unlock();
    EXPECT_EQ(ReadText(CLoggedFile::DamagedLogPath(path)), damaged);
    file.Lock(EOpen::Update);
    EXPECT_EQ(ReadAll(file), "first");
    file.Unlock();
    Replace(writer, "third");
    EXPECT_EQ(ReadLogged(path), "third");
    EXPECT_EQ(warnings.texts.size(), 1U);
}

/// Or it would pass for damage, and nobody would see later commits.
TEST(LoggedFile, NothingIsLeftOfATornCommitBehindAShorterOne) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    WriteText(path, "");
    CommitAndDie(path, "first");
    CommitAndDie(path, "x" + std::string(3000, '\0') + "x");
    const std::string log = ReadText(path + LogEnding);
    WriteText(path + LogEnding, log.substr(0, log.size() - 1));
    const Tests::CWarnings warnings;
    CommitAndDie(path, "second");
    CLoggedFile reader(path);
    reader.Lock(EOpen::Read);
    reader.Unlock();
    CommitAndDie(path, "third");
    reader.Lock(EOpen::Read);
    EXPECT_EQ(ReadAll(reader), "third");
    EXPECT_TRUE(warnings.texts.empty());
}

TEST(LoggedFile, EndsBeforeACommitOfWhichOtherFilesHaveLostSomething) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    const Tests::CWarnings ignored;
    using ENote = CLoggedFile::ENote;
    const CArray<CBytes> notes{{1}, CBytes(5000, 2), CBytes(4096, 0)};
    CLoggedFile writer(path);
    for (const CBytes& note : notes) {
        writer.Lock(EOpen::UpdateOrCreate);
        WriteAt(writer, writer.GetLength(), "x");
        writer.Commit(note);
        writer.Unlock();
    }
    for (std::size_t lost = 0; lost <= notes.size(); ++lost) {
        std::size_t next = notes.size();
        CLoggedFile reader(path, {}, [&](const CBytes& note) {
            EXPECT_EQ(note, notes.at(--next));
            return next == lost ? ENote::Lost : ENote::Whole;
        });
        reader.Lock(EOpen::Read);
        EXPECT_EQ(ReadAll(reader), std::string(lost, 'x'));
    }
    const auto read = [&](EOpen mode, ENote last) {
        CLoggedFile reader(path, {}, [&](const CBytes& note) {
            return note == notes[0] ? ENote::Whole : note == notes[1] ? ENote::Lost : last;
        });
        reader.Lock(mode);
        return ReadAll(reader);
    };
    EXPECT_EQ(read(EOpen::Read, ENote::Recent), "xxx");  // somebody has gone on since
    EXPECT_EQ(read(EOpen::Update, ENote::Whole), "x");
    EXPECT_EQ(ReadLogged(path), "x");
}

TEST(LoggedFile, IsReadWhereNothingCanBeWritten) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CommitAndDie(path, "committed");
    const std::filesystem::path native = ToUtf8(folder.Path());
    const auto setRights = [&](unsigned forFolder, unsigned forFiles) {
        std::filesystem::permissions(native, static_cast<std::filesystem::perms>(0700));
        for (const auto& file : std::filesystem::directory_iterator(native)) {
            std::filesystem::permissions(file, static_cast<std::filesystem::perms>(forFiles));
        }
        std::filesystem::permissions(native, static_cast<std::filesystem::perms>(forFolder));
    };
    const auto asAnyUser = [](const std::function<bool()>& step) {
        return Tests::COtherProcess([&] { return (geteuid() != 0 || seteuid(65534) == 0) && step(); }).Wait();
    };
    const auto isRefused = [&] {
        CLoggedFile file(path);
        return CauseOf([&] { Replace(file, "new"); }) == EFileCause::AccessDenied;
    };

    setRights(0555, 0444);
    EXPECT_TRUE(asAnyUser([&] { return ReadLogged(path) == "committed"; }));
    EXPECT_TRUE(asAnyUser(isRefused));

    // A file that can be written, but no log beside it.
    setRights(0700, 0600);
    CLoggedFile(path).Lock(EOpen::Update);
    setRights(0555, 0666);
    EXPECT_TRUE(asAnyUser(isRefused));
    EXPECT_EQ(ReadLogged(path), "committed");
    setRights(0700, 0600);
}

TEST(LoggedFile, SurvivesEveryFailure) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    const std::string old(10000, 'o');
    const std::string now(20000, 'n');
    std::unique_ptr<CLoggedFile> file;
    bool isCommitted = false;
    const auto prepare = [&] {
        file = std::make_unique<CLoggedFile>(path);
        Replace(*file, old);
        isCommitted = false;
    };
    const auto change = [&] {
        Replace(*file, now);
        isCommitted = true;
        file->Close();
    };
    const auto check = [&](bool hasSucceeded) {
        const std::string found = ReadLogged(path);
        EXPECT_TRUE(found == now || (!isCommitted && found == old));
        EXPECT_EQ(FileSystem::AccessFile(path + LogEnding), !hasSucceeded);
        // Whoever had the failure can go on.
        Replace(*file, "next");
        EXPECT_EQ(ReadLogged(path), "next");
        file->Close();
        EXPECT_EQ(ReadText(path), "next");
    };
    Tests::ForEveryFailure(prepare, change, check);
}

/// A content that tells its number; 0 is an empty file.
std::string StateText(int number) {
    const auto size = static_cast<std::size_t>(number * 7717 % 20000);
    return number == 0 ? "" : std::to_string(number) + std::string(size, static_cast<char>('a' + number % 26));
}

int NumberOf(const std::string& text) {
    const int number = text.empty() ? 0 : std::atoi(text.c_str());
    EXPECT_EQ(text, StateText(number));
    return number;
}

/// Memory that forked processes share.
template <class T>
struct CShared {
    T* const value = new (mmap(nullptr, sizeof(T), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) T{};
    ~CShared() { munmap(value, sizeof(T)); }
    T& operator*() const { return *value; }
};

/// Kills this process at a change, after the first half of what it writes or before.
void KillAtChange(int number, bool isHalfMade) {
    static int changesLeft;
    static bool isHalf;
    changesLeft = number;
    isHalf = isHalfMade;
    SystemCalls::SetFaults([](std::size_t& count) {
        if (--changesLeft < 0 || (changesLeft == 0 && !isHalf)) {
            kill(getpid(), SIGKILL);
        }
        count = changesLeft == 0 ? count / 2 : count;
        return changesLeft == 0 ? EIO : 0;
    });
}

TEST(LoggedFile, SurvivesBeingKilledAtEveryChange) {
    const CShared<int> committed;
    bool isThrough = false;
    for (int change = 2; !isThrough && !HasFailure(); ++change) {
        SCOPED_TRACE("change " + std::to_string(change / 2) + (change % 2 == 0 ? "" : ", half made"));
        const CTestFolder folder(FileSystem::GetVirtualRootDir());
        const CUnicodeString path = folder / u"file";
        *committed = 0;
        isThrough = Tests::COtherProcess([&] {
                        const Tests::CWarnings ignored;
                        KillAtChange(change / 2, change % 2 != 0);
                        CLoggedFile other(path);
                        for (int number = 1; number <= 4; ++number) {
                            CLoggedFile file(path);
                            Replace(number % 2 == 0 ? other : file, StateText(number));
                            *committed = number;
                        }
                        other.Close();
                        return true;
                    }).Wait();
        if (change % 3 == 0) {
            // Whoever brings the file up to date may be killed, too.
            Tests::COtherProcess([&] {
                KillAtChange(change % 11 + 1, false);
                CLoggedFile(path).Lock(EOpen::Update);
                return true;
            }).Wait();
        }
        const Tests::CWarnings warnings;
        CLoggedFile file(path);
        file.Lock(EOpen::UpdateOrCreate);
        const int found = NumberOf(ReadAll(file));
        EXPECT_TRUE(found == *committed || found == *committed + 1) << found << " instead of " << *committed;
        file.Close();
        EXPECT_EQ(ReadText(path), StateText(found));
        EXPECT_TRUE(warnings.texts.empty());
    }
}

TEST(LoggedFile, SurvivesKilledWritersAmongOthers) {
    const CTestFolder folder(FileSystem::GetVirtualRootDir());
    const CUnicodeString path = folder / u"file";
    CLoggedFile(path).Lock(EOpen::UpdateOrCreate);
    const CShared<std::atomic<int>> committed;
    std::mt19937 random(1);
    const auto startWriter = [&] {
        const int lastChange = static_cast<int>(random() % 25) + 1;
        const bool isHalfMade = random() % 2 == 0;
        return Tests::COtherProcess([&] {
            const Tests::CWarnings ignored;
            KillAtChange(lastChange, isHalfMade);
            CLoggedFile file(path);
            for (int i = 0;; ++i) {
                LockWhenFree(file, EOpen::Update);
                const int next = NumberOf(ReadAll(file)) + 1;
                file.SetLength(0);
                WriteAt(file, 0, StateText(next));
                file.Commit();
                *committed = next;
                file.Unlock();
                if (i % 5 == 4) {
                    file.Close();
                }
            }
            return true;
        });
    };
    const Tests::CWarnings warnings;
    CLoggedFile reader(path);
    int last = 0;
    for (int round = 0; round < 25 && !HasFailure(); ++round) {
        const Tests::COtherProcess first = startWriter();
        const Tests::COtherProcess second = startWriter();
        for (bool areRunning = true; areRunning;) {
            areRunning = first.IsRunning() || second.IsRunning();  // so the last look is at what both have left
            const int least = *committed;
            LockWhenFree(reader, EOpen::Read);
            const int found = NumberOf(ReadAll(reader));
            reader.Unlock();
            EXPECT_GE(found, std::max(least, last));
            last = found;
            std::this_thread::sleep_for(std::chrono::microseconds(100));  // or the writers would hardly get through
        }
    }
    EXPECT_GT(last, 0);
    EXPECT_TRUE(warnings.texts.empty());
}

TEST(LoggedFile, SurvivesLostPower) {
    static int seed = 0;  // other cuts in each repetition
    std::mt19937 random(static_cast<unsigned>(++seed));
    std::vector<std::string> states{""};
    std::size_t lasting = 0;
    const CTestFolder folder(FileSystem::GetVirtualRootDir());
    const CUnicodeString path = folder / u"file";
    const Tests::CWarnings ignored;

    const Tests::CLostPower power(folder, seed, 10, [&](const CTestFolder& left) {
        {
            // Whoever brings the file up to date may fail, too.
            const Tests::CFailingFiles disk(static_cast<int>(random() % 12));
            Swallow<CFileException>([&] { CLoggedFile(left / u"file").Lock(EOpen::Update); });
        }
        CLoggedFile file(left / u"file");
        file.Lock(EOpen::UpdateOrCreate);
        const std::string found = ReadAll(file);
        const auto state = std::find(states.begin() + static_cast<std::ptrdiff_t>(lasting), states.end(), found);
        EXPECT_TRUE(state != states.end());
        file.Close();
        EXPECT_EQ(ReadText(left / u"file"), found);
    });
    CLoggedFile files[] = {CLoggedFile(path), CLoggedFile(path), CLoggedFile(path)};
    for (int i = 0; i < 30 && !HasFailure(); ++i) {
        CLoggedFile& file = files[random() % std::size(files)];
        file.Lock(EOpen::UpdateOrCreate);
        EXPECT_EQ(ReadAll(file), states.back());
        if (random() % 4 == 0) {
            file.SetLength(random() % 20000);
        }
        const std::string text(random() % 3000 + 1, static_cast<char>(random()));
        WriteAt(file, random() % 20000, text);
        states.push_back(ReadAll(file));
        file.Commit();
        file.Unlock();
        if (random() % 6 == 0) {
            file.Close();
            lasting = states.size() - 1;
        }
    }
}

}  // namespace
}  // namespace VObj
