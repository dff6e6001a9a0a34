/// A whole tree of document options: against the time that an operation may take, or against other ways to do its work.

#include "Options/DocumentOptions.h"
#include "Bench.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <nlohmann/json.hpp>

namespace {

using namespace Kavari;

/// Repeats both works in turns.
Bench::CTimes Race(int repeats, auto&& ours, auto&& others) {
    // Makes one round out of many calls, as a single call may be too short to time well. The work
    // is held by reference, so it must outlive the race.
    const auto repeat = [repeats](auto& work) {
        return [repeats, &work](int) {
            for (int i = 0; i < repeats; ++i) {
                work();
            }
        };
    };
    // Twenty rounds, so 100 repeats make 2,000 calls of each work. The figures are those of one
    // call.
    return Bench::Race(20, repeats, repeat(ours), repeat(others));
}

void ReportAgainstLimit(const char* name, double mostMicroseconds, auto&& work) {
    // The empty work only fills the place of a rival and its time is dropped. The limit is
    // reported instead, so a ratio of up to 1 means that the operation keeps within it.
    const double ours = Race(100, work, [] {}).ours;
    Bench::Report(name, {.ours = ours, .others = mostMicroseconds}, 1);
}

VObj::CUnicodeString WriteOptions(IArchive& archive, CDocumentOptions& options) {
    CNamedValue root(u"options");
    // The node fills root as the options serialize themselves, and only then can the archive turn
    // root into text.
    CArchiveNode node = CArchiveNode::Storing(root);
    options.Serialize(node);
    return archive.Write(root);
}

void ReadOptions(IArchive& archive, VObj::CUnicodeStringView text, CDocumentOptions& options) {
    const CNamedValue root = archive.Read(text, u"options", u"options");
    // The same Serialize as for storing; the kind of node decides the direction. The name of the
    // root must match the one in WriteOptions.
    CArchiveNode node = CArchiveNode::Loading(root);
    options.Serialize(node);
}

const Bench::CSubject documentOptions("documentOptions", [] {
    const auto create = [] { return VObj::CreateObject<CDocumentOptions>(u"Kavari.DocumentOptions"); };
    // Both objects exist before any copying is timed, so the figure for copying contains no
    // creation.
    const auto from = create();
    const auto to = create();
    // Copies all parts, and serves as the measure for listing and for storing below.
    const auto copy = [&] { from->CopyTo(*to, CDocumentOptionsParts::All(), COcrOptionsParts::All()); };
    ReportAgainstLimit("Create document options, of 100 us", 100, create);
    ReportAgainstLimit("Copy them, of 100 us", 100, copy);
    ReportAgainstLimit("Compare them with the defaults, of 20 us", 20, [&] { from->IsDefault(); });
    // Comes after the comparison with the defaults, which thus runs on untouched options, and
    // before the list of changes and the texts, which thus run on options that were set.
    from->SetRecognizerThreadsCount(3);
    Bench::Report("List what changed, against copying them",
                  Race(
                      100, [&] { from->GetChangedKeyValues(); }, copy),
                  1);
    Bench::Report("Store and load them, against copying them",
                  Race(
                      100, [&] { VObj::CopyObject(*from, *to); }, copy),
                  3);

    const auto json = VObj::CreateObject<IArchive>(u"Kavari.JsonArchive");
    const auto xml = VObj::CreateObject<IArchive>(u"Kavari.XmlArchive");
    // Written once outside the race, so that the rival only parses and prints. It handles the same
    // text that our side writes and reads back, but without any options object behind it.
    const std::string text = VObj::ToUtf8(WriteOptions(*json, *from));
    const auto parseOnly = [&text] { nlohmann::json::parse(text).dump(2); };
    Bench::Report("The same as JSON, against parsing and printing it",
                  Race(
                      5, [&] { ReadOptions(*json, WriteOptions(*json, *from), *to); }, parseOnly),
                  5);
    Bench::Report("The same as XML, against that JSON",
                  Race(
                      5, [&] { ReadOptions(*xml, WriteOptions(*xml, *from), *to); }, parseOnly),
                  5);
});

}  // namespace
