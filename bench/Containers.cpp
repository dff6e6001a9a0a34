/// Items of all pages of a document, kept in containers or in an SQLite database. Both make every
/// change permanent by itself, against a killed process but not against a loss of power.

#include "Bench.h"
#include "Database.h"
#include "Foundation/Serialization/MultiFileDataAccessor.h"

#include <VObj/Files/TempFile.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <random>

namespace {

// Each page has one item of each kind, and each kind has its own container or table.
constexpr int KindCount = 10;
// Numbers of pages given to Race should be multiples of this, since the division there drops the
// rest.
constexpr int PagesInRound = 100;
constexpr int ItemSize = 4096;

/// Random bytes that begin with what they are.
VObj::CBytes Item(int kind, int page) {
    // Generated once and never destroyed. The generator starts from its default seed, so the bytes
    // are the same in every run.
    static const auto& random = *new VObj::CBytes([] {
        VObj::CBytes bytes(ItemSize);
        std::ranges::generate(bytes, std::minstd_rand());
        return bytes;
    }());
    VObj::CBytes item = random;
    // The first eight bytes hold the kind and the page, so each item differs from the others. That
    // is how LoadPage notices if a storage returns the item of another page or kind.
    const std::array head{kind, page};
    std::memcpy(item.data(), head.data(), sizeof(head));
    return item;
}

// Every Store and Load opens an accessor and closes it again, so that each change is complete by
// itself, like a statement of the database outside a transaction.
class CContainers {
public:
    /// The path begins the names of the files.
    explicit CContainers(const VObj::CUnicodeString& path) {
        for (int kind = 0; kind < KindCount; ++kind) {
            paths[kind] = path + VObj::UnicodeStr(kind);
        }
    }

    void Store(int kind, int page, const VObj::CBytes& bytes) {
        VObj::CMemoryFile file(bytes);
        Kavari::CBufferedObject object;
        object.AttachData(file, u"Item");
        Kavari::CMultiFileDataAccessor accessor;
        // The constructor only makes up names, so the first Store of a kind opens with Update
        // where no files exist yet.
        Open(accessor, kind, VObj::EOpen::Update);
        accessor.WriteObject(static_cast<uint32_t>(page), object);
        accessor.Close();
    }
    std::shared_ptr<const VObj::CBytes> Load(int kind, int page) {
        Kavari::CMultiFileDataAccessor accessor;
        Open(accessor, kind, VObj::EOpen::Read);
        // The name must be the one under which Store attached the data.
        const auto object = accessor.ReadObject(static_cast<uint32_t>(page), u"Item");
        accessor.Close();
        return object->GetData();
    }

private:
    // These last as long as the storage, while accessors come and go with each call.
    std::array<Kavari::CMultiFileFile, KindCount> containers;
    std::array<VObj::CUnicodeString, KindCount> paths;

    void Open(Kavari::CMultiFileDataAccessor& accessor, int kind, VObj::EOpen mode) {
        accessor.Open(containers[kind], paths[kind] + u".hdr", paths[kind] + u".dat", mode);
    }
};

// The counterpart of CContainers with the same Store and Load, so that the work below can be
// written once for both.
class CTables {
public:
    explicit CTables(const VObj::CUnicodeString& path) : database(path) {
        for (int kind = 0; kind < KindCount; ++kind) {
            const std::string table = "items" + std::to_string(kind);
            // Fails if the table exists, so the path must be new. An integer primary key is
            // SQLite's own row number, which makes the search for a page a direct one.
            database.Run("CREATE TABLE " + table + " (page INTEGER PRIMARY KEY, item BLOB)");
            // Replacing lets the same statement store new items and rewrite old ones. It is
            // prepared once, so the timed work does not include parsing SQL.
            stores[kind] = Bench::CStatement(database, "INSERT OR REPLACE INTO " + table + " VALUES (?, ?)");
            loads[kind] = Bench::CStatement(database, "SELECT item FROM " + table + " WHERE page = ?");
        }
    }

    void Store(int kind, int page, const VObj::CBytes& bytes) {
        stores[kind].Bind(1, page);
        stores[kind].Bind(2, bytes);
        // An insert yields no row, so Step answers false and has already reset the statement. The
        // caller's bytes are only referred to until then.
        VObj::Verify(!stores[kind].Step());
    }
    std::shared_ptr<const VObj::CBytes> Load(int kind, int page) {
        loads[kind].Bind(1, page);
        VObj::Verify(loads[kind].Step());
        // The bytes must be copied before the reset, which ends the life of the column's memory.
        // The reset is needed because Step stopped at a row; without it the next Bind would fail.
        auto bytes = std::make_shared<const VObj::CBytes>(loads[kind].Bytes(0));
        loads[kind].Reset();
        return bytes;
    }

private:
    // Declared first and so destroyed last, after the statements that belong to it.
    Bench::CDatabase database;
    std::array<Bench::CStatement, KindCount> stores;
    std::array<Bench::CStatement, KindCount> loads;
};

constexpr int SmallCount = 1000;
constexpr int LargeCount = 10000;

// The work on one page, with either kind of storage.

constexpr auto StorePage = [](auto& storage, int page) {
    for (int kind = 0; kind < KindCount; ++kind) {
        storage.Store(kind, page, Item(kind, page));
    }
};
constexpr auto LoadPage = [](auto& storage, int page) {
    for (int kind = 0; kind < KindCount; ++kind) {
        VObj::Verify(*storage.Load(kind, page) == Item(kind, page));
    }
};
constexpr auto RewriteItem = [](auto& storage, int page) {
    // One item for each page, with the kinds in turn: page 37 rewrites its item of kind 7. Hence 1
    // as itemsOfPage where this is raced.
    storage.Store(page % KindCount, page, Item(page % KindCount, page));
};

/// Does the work on the pages in both storages.
Bench::CTimes Race(auto& ours, auto& others, int firstPage, int pages, int itemsOfPage, auto work) {
    const auto round = [&](auto& storage) {
        return [&](int number) {
            // Round 3 from page 0 works on pages 300 to 399, so no page is visited twice in one
            // race.
            const int first = firstPage + number * PagesInRound;
            for (int page = first; page < first + PagesInRound; ++page) {
                work(storage, page);
            }
        };
    };
    return Bench::Race(pages / PagesInRound, PagesInRound * itemsOfPage, round(ours), round(others));
}

const Bench::CSubject containers("containers", [] {
    const VObj::CUnicodeString folder = VObj::TempFile::NewDirInDir(u"/tmp", u"kavari-bench.");
    {
        // The inner block closes files and database before the folder is deleted. The order of the
        // races matters too: the first one stores the pages that the later ones read and rewrite.
        CContainers many(folder + u"/many");
        CTables database(folder + u"/database");
        Bench::Report("Store an item of 4 KB, against SQLite",
                      Race(many, database, 0, LargeCount, KindCount, StorePage), 1.5);
        Bench::Report("Read it back, against SQLite", Race(many, database, 0, LargeCount, KindCount, LoadPage), 1.5);
        Bench::Report("Rewrite it, against SQLite", Race(many, database, 0, LargeCount, 1, RewriteItem), 1.5);

        CContainers few(folder + u"/few");
        for (int page = 0; page < SmallCount; ++page) {
            StorePage(few, page);
        }
        // Pages 10,000 to 10,199 are new to both storages, so both add rather than replace. The
        // two races below use pages 0 to 999, which both have.
        Bench::Report("Store an item, 10,000 pages against 1,000",
                      Race(many, few, LargeCount, SmallCount / 5, KindCount, StorePage), 1.5);
        Bench::Report("Read it back, 10,000 pages against 1,000", Race(many, few, 0, SmallCount, KindCount, LoadPage),
                      1.5);
        Bench::Report("Rewrite it, 10,000 pages against 1,000", Race(many, few, 0, SmallCount, 1, RewriteItem), 1.5);
    }
    VObj::TempFile::DeleteDir(folder);
});

}  // namespace
