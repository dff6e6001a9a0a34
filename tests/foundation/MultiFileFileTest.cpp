#include "Foundation/Serialization/MultiFileDataAccessor.h"
#include "Foundation/Serialization/MultiFileFile.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/LostPower.h"
#include "support/OtherProcess.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <VObj/Files/SystemCalls.h>

#include <sys/mman.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <list>
#include <thread>

namespace Kavari {
namespace {

using VObj::CBytes;
using VObj::EOpen;
using Streams = std::map<uint32_t, std::string>;

/// Containers over the same two files.
struct MultiFileFile : testing::Test {
    Tests::CTestFolder folder{VObj::FileSystem::GetVirtualRootDir()};
    VObj::CUnicodeString header = folder / u"item.hdr";
    VObj::CUnicodeString data = folder / u"item.dat";

    void Open(CMultiFileFile& file, EOpen mode) const {
        file.Open(header, data, mode, VeskTools::CBusyFileAccessSettings(0));
    }
    static void Write(CMultiFileFile& file, uint32_t id, const std::string& text) {
        file.WriteStream(VObj::CMemoryFile(CBytes(text.begin(), text.end())), id, true);
    }
    static std::string Read(CMultiFileFile& file, uint32_t id) {
        const VObj::CMemoryFile stream = file.ReadStream(id);
        return {stream.Bytes().begin(), stream.Bytes().end()};
    }

    /// Makes all changes in one go; an empty text removes the stream.
    void Store(CMultiFileFile& file, const Streams& changes) const {
        Open(file, EOpen::UpdateOrCreate);
        const VObj::CRollback closing([&] { file.Close(); });
        for (const auto& [id, text] : changes) {
            text.empty() ? file.Remove(id) : Write(file, id, text);
        }
        file.Close();
    }
    /// The same with a container of its own, which leaves the files at rest.
    void Store(const Streams& changes) const {
        CMultiFileFile file;
        Store(file, changes);
    }
    Streams Load(CMultiFileFile& file) const {
        Open(file, EOpen::Read);
        Streams streams;
        for (uint32_t id = 0; id < 200; ++id) {
            if (file.Has(id)) {
                streams[id] = Read(file, id);
            }
        }
        file.Close();
        return streams;
    }
    Streams Load() const {
        CMultiFileFile file;
        return Load(file);
    }
    int64_t DataLength() const { return VObj::FileSystem::GetStatus(data).length; }
    /// The file as it is now, whoever has it open.
    static std::string Content(const VObj::CUnicodeString& path) {
        std::ifstream file(VObj::ToUtf8(path), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

TEST_F(MultiFileFile, StoredForm) {
    Store({});
    const auto bytes = [](std::initializer_list<int> values) { return std::string(values.begin(), values.end()); };
    EXPECT_EQ(Content(header), bytes({0, 0, 0, 12, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(Content(data), "");

    Store({{7, "abc"}});
    EXPECT_EQ(Content(header), bytes({0, 0, 0, 56, 0,  0, 0, 2, 0, 0, 0,  // room and changes of the table
                                      1, 0, 0, 0,  40, 0, 0, 0,           // entries and their width
                                      2, 0, 0, 0,  1,  0, 0, 0,           // changes of the entry and below
                                      0, 7, 0, 0,  0,                     // version and id
                                      0, 0, 0, 0,  0,  0, 0, 0,           // offset
                                      0, 2, 0, 0,  0,  0, 0, 0,           // allocated
                                      3, 0, 0, 0,  0,  0, 0, 0,           // used
                                      0, 0, 0}));
    EXPECT_EQ(Content(data), "abc");
}

TEST_F(MultiFileFile, KeepsOldStreamsUntilTheHeaderFileIsOnTheDisk) {
    auto file = std::make_unique<CMultiFileFile>();
    Store(*file, {{7, "old"}});
    for (int i = 0; i < 3; ++i) {
        Store(*file, {{7, "new"}});
        EXPECT_EQ(Content(data).substr(0, 3), "old");
    }
    Store(*file, {{8, "secret"}});
    Store(*file, {{8, ""}});
    file = std::make_unique<CMultiFileFile>();
    EXPECT_EQ(Content(data).find("old"), std::string::npos);
    EXPECT_EQ(Content(data).find("secret"), std::string::npos);
    const auto length = DataLength();
    Store(*file, {{7, "newer"}});
    EXPECT_EQ(Load(*file)[7], "newer");
    EXPECT_EQ(DataLength(), length);

    // A container that is never let go does so by itself now and then.
    for (int i = 0; i < 40; ++i) {
        Store(*file, {{7, std::string(1 << 20, 'a')}});
    }
    EXPECT_LT(DataLength(), 20 << 20);
}

TEST_F(MultiFileFile, OverwritesWhatWasRemovedOnceWhoeverClosesFirst) {
    auto one = std::make_unique<CMultiFileFile>();
    auto two = std::make_unique<CMultiFileFile>();
    Store(*one, {{1, "stays"}, {2, "longer than what comes there: secret"}});
    Store(*two, {{3, "more"}});
    Store(*one, {{2, ""}});
    Load(*two);
    two.reset();
    Store(*one, {{4, "another"}});
    one.reset();
    EXPECT_EQ(Content(data).find("secret"), std::string::npos);

    // Free space that is known to be overwritten is left alone, also by those who read the table anew.
    const auto place = Content(data).find("more");
    Store({{3, ""}});
    std::string marked = Content(data);
    EXPECT_EQ(marked.substr(place, 4), std::string(4, '\0'));
    Tests::WriteText(data, marked.replace(place, 4, "mark"));
    auto user = std::make_unique<CMultiFileFile>();
    Store(*user, {{1, std::string(2000, 's')}});
    Store({{1, std::string(3000, 's')}});
    user.reset();
    EXPECT_EQ(Content(data).substr(place, 4), "mark");
    EXPECT_EQ(Load(), (Streams{{1, std::string(3000, 's')}, {4, "another"}}));
}

TEST_F(MultiFileFile, UsesFreeSpaceAgain) {
    Streams streams;
    for (uint32_t id = 0; id < 100; ++id) {
        streams[id] = std::string(400, 'a');
    }
    Store(streams);
    const auto length = DataLength();
    Store({{10, ""}, {11, ""}, {12, ""}, {50, ""}});
    Store({{110, std::string(3 * 512, 'b')}, {111, "c"}});
    EXPECT_EQ(DataLength(), length);

    for (const uint32_t id : {10, 11, 12, 50}) {
        streams.erase(id);
    }
    streams[110] = std::string(3 * 512, 'b');
    streams[111] = "c";
    EXPECT_EQ(Load(), streams);
}

TEST_F(MultiFileFile, SeesWhatOthersStore) {
    CMultiFileFile one;
    CMultiFileFile two;
    Store(one, {{1, "one"}, {2, "one"}, {3, "one"}});
    Store(two, {{2, "two"}, {3, ""}, {4, "two"}});
    Store(one, {{1, "one again"}, {3, "one again"}});
    const Streams expected{{1, "one again"}, {2, "two"}, {3, "one again"}, {4, "two"}};
    EXPECT_EQ(Load(one), expected);
    EXPECT_EQ(Load(two), expected);

    // Two readers share the files; a writer has them alone.
    Open(one, EOpen::Read);
    EXPECT_EQ(Load(two), expected);
    EXPECT_THROW(Open(two, EOpen::Update), VObj::CFileException);
    one.Close();

    VObj::FileSystem::Remove(header);
    VObj::FileSystem::Remove(data);
    Store(two, {{5, "anew"}});
    EXPECT_EQ(Load(one), (Streams{{5, "anew"}}));

    header = folder / u"other.hdr";
    data = folder / u"other.dat";
    Store(one, {{6, "elsewhere"}});
    EXPECT_EQ(Load(two), (Streams{{6, "elsewhere"}}));
}

TEST_F(MultiFileFile, KeepsTheEditsOfManyProcesses) {
    constexpr int Processes = 4;
    constexpr int Rounds = 50;
    const auto text = [](int process, int round) {
        return std::string(static_cast<std::size_t>(round) * 30 + 1, static_cast<char>('a' + process));
    };
    std::vector<std::unique_ptr<Tests::COtherProcess>> others;
    for (int process = 0; process < Processes; ++process) {
        others.push_back(std::make_unique<Tests::COtherProcess>([&, process] {
            CMultiFileFile file;
            const auto id = static_cast<uint32_t>(process);
            for (int round = 0; round < Rounds; ++round) {
                file.Open(header, data, EOpen::UpdateOrCreate,
                          VeskTools::CBusyFileAccessSettings(60000, nullptr, 1, 4));
                if (round > 0 && Read(file, id) != text(process, round - 1)) {
                    return false;
                }
                Write(file, id, text(process, round));
                file.Close();
            }
            return true;
        }));
    }
    for (const auto& other : others) {
        EXPECT_TRUE(other->Wait());
    }
    Streams expected;
    for (int process = 0; process < Processes; ++process) {
        expected[static_cast<uint32_t>(process)] = text(process, Rounds - 1);
    }
    EXPECT_EQ(Load(), expected);
}

/// Each lets go of the container after every second change, so that others are killed while they bring it to rest.
TEST_F(MultiFileFile, KilledProcessesTakeNothingThatWasFinished) {
    constexpr uint32_t Processes = 4;
    constexpr int Kills = 60;
    using Rounds = std::array<std::atomic<int>, Processes>;
    auto& finished =
        *static_cast<Rounds*>(mmap(nullptr, sizeof(Rounds), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const VObj::CRollback unmapping([&] { munmap(&finished, sizeof(Rounds)); });
    const auto text = [](uint32_t process, int round) {
        return std::to_string(round) +
               std::string(static_cast<std::size_t>(round % 7) * 300, static_cast<char>('a' + process));
    };
    // The last change may be there though its process did not live to say so.
    const auto findRound = [&](CMultiFileFile& file, uint32_t process) {
        const int round = finished[process];
        const std::string found = file.Has(process) ? Read(file, process) : text(process, 0);
        return found == text(process, round) ? round : found == text(process, round + 1) ? round + 1 : -1;
    };
    const auto work = [&](uint32_t process) {
        while (true) {
            CMultiFileFile file;
            for (int i = 0; i < 2; ++i) {
                file.Open(header, data, EOpen::UpdateOrCreate,
                          VeskTools::CBusyFileAccessSettings(60000, nullptr, 1, 4));
                const int round = findRound(file, process);
                if (round < 0) {
                    return false;
                }
                Write(file, process, text(process, round + 1));
                file.Close();
                finished[process] = round + 1;
            }
        }
    };
    std::array<std::unique_ptr<Tests::COtherProcess>, Processes> others;
    std::mt19937 random(1);
    for (int i = 0; i < Kills; ++i) {
        const uint32_t process = static_cast<uint32_t>(i) % Processes;
        EXPECT_TRUE(!others[process] || others[process]->IsRunning());
        others[process].reset();
        others[process] = std::make_unique<Tests::COtherProcess>([&] { return work(process); });
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    }
    others = {};
    CMultiFileFile file;
    Open(file, EOpen::Read);
    for (uint32_t process = 0; process < Processes; ++process) {
        EXPECT_GT(finished[process], 0);
        EXPECT_GE(findRound(file, process), 0);
    }
}

TEST_F(MultiFileFile, FailuresLeaveTheOldStreamsOrTheNew) {
    const Streams oldStreams{{1, "old 1"}, {2, "old 2"}, {3, "old 3"}};
    const Streams newStreams{{1, "new 1"}, {2, std::string(5000, 'n')}, {4, "new 4"}};
    std::unique_ptr<CMultiFileFile> file;
    Tests::ForEveryFailure(
        [&] {
            file = std::make_unique<CMultiFileFile>();
            Store(*file, {{1, "older"}, {2, "older"}, {3, "older"}, {4, "older"}});
            Store(*file, {{1, "old 1"}, {2, "old 2"}, {3, "old 3"}, {4, ""}});
        },
        [&] {
            Store(*file, {{1, "new 1"}, {2, std::string(5000, 'n')}, {3, ""}, {4, "new 4"}});
        },
        [&](bool hasSucceeded) {
            const Streams found = Load(*file);
            EXPECT_EQ(found, Load());
            EXPECT_TRUE(found == newStreams || (!hasSucceeded && found == oldStreams));
            file.reset();
            EXPECT_EQ(found, Load());
        });
}

TEST_F(MultiFileFile, LostPowerLeavesAStateSinceTheLastRest) {
    static int seed = 0;  // other cuts in each repetition
    std::mt19937 random(static_cast<unsigned>(++seed));
    std::vector<Streams> states{{}};
    std::size_t lasting = 0;
    const Tests::CWarnings ignored;
    const Tests::CLostPower power(folder, seed, 3, [&](const Tests::CTestFolder& left) {
        if (lasting == 0) {
            return;  // there may be no files yet
        }
        CMultiFileFile file;
        const auto load = [&](EOpen mode) {
            file.Open(left / u"item.hdr", left / u"item.dat", mode, VeskTools::CBusyFileAccessSettings(0));
            Streams streams;
            for (const uint32_t id : file.GetIds()) {
                streams[id] = Read(file, id);
            }
            return streams;
        };
        const Streams found = load(EOpen::Read);
        EXPECT_TRUE(std::find(states.begin() + static_cast<std::ptrdiff_t>(lasting), states.end(), found) !=
                    states.end());
        file.Close();
        EXPECT_EQ(load(EOpen::Update), found);
        Write(file, 5, "more");
        file.Close();
        file.Rest();
        EXPECT_EQ(load(EOpen::Read).size(), found.size() + 1);
    });
    for (int round = 0; round < 6 && !HasFailure(); ++round) {
        CMultiFileFile file;
        for (int i = 0; i < 6; ++i) {
            Streams changes;
            for (uint32_t id = round == 0 ? 0 : random() % 3; id < 5; id += 1 + random() % 4 * (round != 0)) {
                changes[id] = "stream " + std::to_string(id) +
                              std::string(random() % 2000, static_cast<char>('a' + random() % 26));
            }
            Streams next = changes;
            next.merge(Streams(states.back()));
            states.push_back(next);
            Store(file, changes);
        }
        file.Rest();
        lasting = states.size() - 1;
    }
    EXPECT_GT(power.Cuts(), 100);
}

TEST_F(MultiFileFile, WhatAnotherMachineWritesMayBeLate) {
    Store({{1, "at rest"}});
    CMultiFileFile writer;
    Store(writer, {{1, "on its way"}});
    std::string late = Tests::ReadText(data);
    late.replace(late.find("on its way"), 10, 10, ' ');
    Tests::WriteText(data, late);

    const VObj::CRollback back([] {
        VObj::SystemCalls::SetMachine(0);
        VObj::SystemCalls::SetSystemStart(0);
    });
    VObj::SystemCalls::SetSystemStart(1);
    for (const auto& [machine, expected] : {std::pair(1, std::string(10, ' ')), std::pair(0, std::string("at rest"))}) {
        const Tests::CWarnings ignored;
        VObj::SystemCalls::SetMachine(static_cast<uint64_t>(machine));
        CMultiFileFile reader;
        EXPECT_EQ(Load(reader)[1], expected);
    }
}

/// The data file is copied first, the header file after the next commit.
TEST_F(MultiFileFile, ACopyThatWasMadeInUseHoldsWhatWasThereBefore) {
    Store({{1, "before"}});
    const std::string before = Tests::ReadText(data);
    CMultiFileFile writer;
    Store(writer, {{1, "after"}});
    for (const auto* const ending : {u"", u".changes"}) {
        Tests::WriteText(folder / u"copy.hdr" + ending, Tests::ReadText(header + ending));
    }
    Tests::WriteText(folder / u"copy.dat", before);
    header = folder / u"copy.hdr";
    data = folder / u"copy.dat";
    const Tests::CWarnings expected;
    EXPECT_EQ(Load(), (Streams{{1, "before"}}));
}

TEST_F(MultiFileFile, SurvivesDamage) {
    CMultiFileFileHeader table;
    for (uint32_t id = 0; id < 6; ++id) {
        table.AssignId(table.AppendEntry(512), id, 100);
    }
    table.FreeEntry(2);
    table.FreeEntry(3);
    Tests::ExpectSurvivesDamage(Tests::Stored(table), [](VObj::CArchive& archive) {
        CMultiFileFileHeader loaded;
        archive.Serialize(loaded);
        loaded.ReuseRegions();
        loaded.AssignId(std::max(loaded.TakeFreeRegion(1000), loaded.AppendEntry(1000)), 77, 1000);
        Tests::Stored(loaded);
    });
}

TEST_F(MultiFileFile, StartsAnewBesideADamagedHeaderFile) {
    Store({{7, "old"}});
    std::string stored = Content(header);
    Tests::WriteText(header, "\x01\xFE\xFF\xFF\xFF and what version 1 holds");
    EXPECT_RAISES(Store({{1, "new"}}), VObj::ERR_BAD_ARCHIVE_VERSION);
    EXPECT_EQ(Content(header), "\x01\xFE\xFF\xFF\xFF and what version 1 holds");
    Tests::WriteText(header, "\x01" + stored.substr(1));  // a damaged byte is no version
    Store({{7, "old"}});
    EXPECT_EQ(Content(header)[0], '\0');
    stored = Content(header);
    const std::string streams = Content(data);

    CMultiFileFile other;  // goes on with what it knows of the old files
    EXPECT_EQ(Load(other), (Streams{{7, "old"}}));
    stored.resize(20);
    Tests::WriteText(header, stored);
    EXPECT_ANY_THROW(Load());
    const Tests::CWarnings warnings;
    Store({{1, "new"}});
    EXPECT_EQ(warnings.texts.size(), 1u);
    Store(other, {{2, "other"}});
    EXPECT_EQ(Load(), (Streams{{1, "new"}, {2, "other"}}));
    EXPECT_EQ(Content(header + u".damaged"), stored);
    EXPECT_EQ(Content(data + u".damaged"), streams);
}

/// Two when it makes one claim the place of another.
TEST_F(MultiFileFile, LosesAtMostTwoStreamsByAFlippedBit) {
    Streams streams;
    for (uint32_t id = 0; id < 20; ++id) {
        streams[id] = std::string(id % 3 * 400 + 5, static_cast<char>('a' + id));
    }
    Store(streams);
    Store({{7, ""}, {8, ""}});
    streams.erase(7);
    streams.erase(8);
    const std::string whole = Content(header);
    const std::string wholeData = Content(data);
    const auto countLost = [&](const Streams& found) {
        return std::ranges::count_if(streams, [&](const auto& stream) {
            return !found.contains(stream.first) || found.at(stream.first) != stream.second;
        });
    };
    for (std::size_t bit = 0; bit < whole.size() * 8; bit += 13) {
        SCOPED_TRACE(bit);
        std::string damaged = whole;
        damaged[bit / 8] = static_cast<char>(damaged[bit / 8] ^ (1 << bit % 8));
        Tests::WriteText(header, damaged);
        Tests::WriteText(data, wholeData);
        const Tests::CWarnings warnings;
        CMultiFileFile file;
        EXPECT_LE(countLost(Load(file)), 2);
        Store(file, {{30, "new"}});
        const Streams found = Load();
        EXPECT_LE(countLost(found), 2);
        EXPECT_EQ(found.at(30), "new");
        EXPECT_LE(warnings.texts.size(), 2u);  // the repaired file gives none
    }
}

TEST_F(MultiFileFile, StartsAnewWhereverThatStoppedBefore) {
    Tests::ForEveryFailure(
        [&] {
            VObj::FileSystem::DelTree(folder / u"place");
            VObj::FileSystem::MakeDir(folder / u"place");
            header = folder / u"place/item.hdr";
            data = folder / u"place/item.dat";
            Store({{7, "old"}});
            Tests::WriteText(header, "");
        },
        [&] {
            Store({{1, "new"}});
        },
        [&](bool hasSucceeded) {
            const Tests::CWarnings warnings;
            Store({{2, "more"}});
            Streams found = Load();
            EXPECT_EQ(found.erase(2), 1u);
            EXPECT_EQ(found, hasSucceeded ? (Streams{{1, "new"}}) : Streams{});
            EXPECT_EQ(Content(data + u".damaged"), "old");
        });
}

TEST_F(MultiFileFile, LosesOnlyWhatAShortenedDataFileHasLost) {
    Store({{1, "one"}, {2, std::string(600, 'b')}, {3, "three"}});
    {
        CMultiFileFile file;
        Open(file, EOpen::Update);
        file.WriteStream(VObj::CMemoryFile(), 4, true);
        file.Close();
    }
    Tests::WriteText(data, Content(data).substr(0, 1000));
    CMultiFileFile reader;
    Open(reader, EOpen::Read);
    EXPECT_EQ(Read(reader, 1), "one");
    EXPECT_EQ(Read(reader, 4), "");
    EXPECT_RAISES(Read(reader, 3), VObj::ERR_BAD_ARCHIVE);
    reader.Close();

    const Tests::CWarnings warnings;
    Store({{5, std::string(5000, 'e')}});
    EXPECT_EQ(Load(), (Streams{{1, "one"}, {4, ""}, {5, std::string(5000, 'e')}}));
    EXPECT_EQ(warnings.texts.size(), 1u);
}

/// Readers who never pause, each with the container open most of the time, must not keep a writer out.
TEST_F(MultiFileFile, LetsWritersThroughBetweenReaders) {
    Store({{1, "one"}});
    std::vector<std::unique_ptr<Tests::COtherProcess>> readers;
    for (int i = 0; i < 6; ++i) {
        readers.push_back(std::make_unique<Tests::COtherProcess>([this] {
            CMultiFileFile file;
            for (;;) {
                CMultiFileDataAccessor accessor;
                accessor.Open(file, header, data, EOpen::Read);
                usleep(1000);
            }
            return false;
        }));
    }
    CMultiFileFile file;
    for (int i = 0; i < 50; ++i) {
        CMultiFileDataAccessor accessor;
        accessor.Open(file, header, data, EOpen::Update);
        accessor.WriteObject(7, CBufferedObject(VObj::Make<Tests::CStoredNumber>(i).Get()));
        EXPECT_NO_THROW(accessor.Close());
    }
}

/// Hosts may have hundreds of documents open, each with several containers.
TEST_F(MultiFileFile, ManyLeaveDescriptorsForOthers) {
    const auto countDescriptors = [] {
        const std::filesystem::directory_iterator open("/proc/self/fd");
        return std::distance(begin(open), end(open));
    };
    const auto before = countDescriptors();
    std::list<CMultiFileFile> files;
    const auto use = [&](int number) {
        header = folder / VObj::UnicodeStr(number);
        data = header + u".dat";
    };
    for (int i = 0; i < 200; ++i) {
        use(i);
        Store(files.emplace_back(), {{1, std::to_string(i)}});
    }
    EXPECT_LE(countDescriptors(), before + 300);
    for (int i = 0; CMultiFileFile & file : files) {
        use(i);
        Store(file, {{2, "more"}});
        EXPECT_EQ(Load(file), (Streams{{1, std::to_string(i)}, {2, "more"}}));
        ++i;
    }
    files.clear();
    EXPECT_EQ(countDescriptors(), before);
}

TEST(MultiFileFileHeader, RefusesNewEntriesThatItCannotFind) {
    VObj::CMemoryFile file;
    CMultiFileFileHeader writer;
    CMultiFileFileHeader reader;
    const auto serialize = [&file](CMultiFileFileHeader& table, VObj::CArchive::EDirection direction) {
        file.Seek(0);
        VObj::CArchive archive(file, direction);
        table.Serialize(archive);
        archive.Close();
    };
    writer.AppendEntry(512);
    serialize(writer, VObj::CArchive::EDirection::Storing);
    serialize(reader, VObj::CArchive::EDirection::Loading);
    const CBytes before = file.Bytes();
    writer.AppendEntry(512);
    serialize(writer, VObj::CArchive::EDirection::Storing);

    // The first slot says again that nothing changed below it.
    constexpr std::ptrdiff_t changesBelow = 1 + 9 + 8 + 4;
    CBytes damaged = file.Detach();
    std::copy_n(before.begin() + changesBelow, 4, damaged.begin() + changesBelow);
    file.Attach(damaged);
    EXPECT_RAISES(serialize(reader, VObj::CArchive::EDirection::Loading), VObj::ERR_BAD_ARCHIVE);
}

TEST_F(MultiFileFile, CompressesStreams) {
    CMultiFileFile file(true);
    const Streams streams{{1, std::string(3 << 20, 'a')}, {2, "short"}};
    Store(file, streams);
    EXPECT_EQ(Load(file), streams);
    EXPECT_LT(DataLength(), 100000);
}

TEST_F(MultiFileFile, AccessorReadsAndWritesObjects) {
    CMultiFileFile file;
    {
        CMultiFileDataAccessor accessor;
        accessor.Open(file, header, data, EOpen::Update);
        accessor.WriteObject(7, CBufferedObject(VObj::Make<Tests::CStoredNumber>(42).Get()));
        accessor.Close();
        accessor.Open(file, header, data, EOpen::Update);
        accessor.Remove(7);  // in vain without `Close`
    }
    EXPECT_FALSE(file.IsOpen());
    CMultiFileDataAccessor accessor;
    EXPECT_INTERNAL_ERROR(accessor.Has(7));
    accessor.Open(file, header, data, EOpen::Read);
    EXPECT_TRUE(
        accessor.ReadObject(7, u"Test.Number")->IsEqual(CBufferedObject(VObj::Make<Tests::CStoredNumber>(42).Get())));
    EXPECT_INTERNAL_ERROR(accessor.ReadObject(8, u"Test.Number"));
    EXPECT_INTERNAL_ERROR(accessor.Remove(7));
}

}  // namespace
}  // namespace Kavari
