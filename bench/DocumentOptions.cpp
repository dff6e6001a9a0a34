/// A whole tree of document options, against the time that each operation may take, and its texts against those of a
/// JSON library.

#include "Options/DocumentOptions.h"

#include "Bench.h"
#include "Options/UserFiles/EnumWordForms.h"

#include <VObj/Archive/StoredObjects.h>

#include <nlohmann/json.hpp>

namespace {

using namespace Kavari;

constexpr int Rounds = 20;

auto Repeat(int count, auto& work) {
    return [count, &work](int) {
        for (int i = 0; i < count; ++i) {
            work();
        }
    };
}

void ReportAgainstLimit(const char* name, double mostMicroseconds, auto&& work) {
    constexpr int repeats = 100;
    const double ours = Bench::Race(Rounds, repeats, Repeat(repeats, work), [](int) {}).ours;
    Bench::Report(name, {.ours = ours, .others = mostMicroseconds}, 1);
}

void ReportAgainst(const char* name, double wantedRatio, auto&& ours, auto&& others) {
    constexpr int repeats = 5;
    Bench::Report(name, Bench::Race(Rounds, repeats, Repeat(repeats, ours), Repeat(repeats, others)), wantedRatio);
}

VObj::CUnicodeString Write(IArchive& archive, CDocumentOptions& options) {
    CNamedValue root(u"options");
    CArchiveNode node = CArchiveNode::Storing(root);
    options.Serialize(node);
    return archive.Write(root);
}

void Read(IArchive& archive, VObj::CUnicodeStringView text, CDocumentOptions& options) {
    const CNamedValue root = archive.Read(text, u"options", u"options");
    CArchiveNode node = CArchiveNode::Loading(root);
    options.Serialize(node);
}

void ReportTexts(const char16_t* archiveName, const char* writing, const char* reading, CDocumentOptions& from,
                 CDocumentOptions& to) {
    const auto json = VObj::CreateObject<IArchive>(u"Kavari.JsonArchive");
    const auto tree = nlohmann::json::parse(VObj::ToUtf8(Write(*json, from)));
    const std::string print = tree.dump(2);
    const auto archive = VObj::CreateObject<IArchive>(archiveName);
    const VObj::CUnicodeString text = Write(*archive, from);
    ReportAgainst(
        writing, 5, [&] { Write(*archive, from); }, [&] { tree.dump(2); });
    ReportAgainst(
        reading, 5, [&] { Read(*archive, text, to); }, [&] { nlohmann::json::parse(print).size(); });
}

VObj::CArray<VObj::CUnicodeString> Words(int count) {
    VObj::CArray<VObj::CUnicodeString> words;
    for (int i = 0; i < count; ++i) {
        words.push_back(u"word" + VObj::UnicodeStr(i));
    }
    return words;
}

const Bench::CSubject documentOptions("documentOptions", [] {
    const auto create = [] { return VObj::CreateObject<CDocumentOptions>(u"Kavari.DocumentOptions"); };
    const auto from = create();
    const auto to = create();
    ReportAgainstLimit("Create document options, of 100 us", 100, create);
    ReportAgainstLimit("Compare them with the defaults, of 20 us", 20, [&] { VObj::Verify(from->IsDefault()); });
    from->SetRecognizerThreadsCount(3);
    ReportAgainstLimit("Copy them, of 100 us", 100,
                       [&] { from->CopyTo(*to, CDocumentOptionsParts::All(), COcrOptionsParts::All()); });
    ReportAgainstLimit("Store and load them, of 100 us", 100, [&] { VObj::CopyObject(*from, *to); });
    ReportAgainstLimit("List what differs, of 100 us", 100,
                       [&] { VObj::Verify(from->GetChangedKeyValues().size() == 1); });
    ReportTexts(u"Kavari.JsonArchive", "Write them as JSON, against printing a JSON tree",
                "Read that, against parsing it", *from, *to);
    ReportTexts(u"Kavari.XmlArchive", "Write them as XML, against printing a JSON tree",
                "Read that, against parsing JSON", *from, *to);

    const auto few = Words(1000);
    const auto many = Words(100000);
    const auto add = [](const auto& words) { VObj::Make<CEnumWordForms>()->AddWordList(words); };
    const auto race = Bench::Race(
        Rounds, 100000, [&](int) { add(many); },
        [&](int) {
            for (int i = 0; i < 100; ++i) {
                add(few);
            }
        });
    Bench::Report("Add a word to 100,000, against 1,000", race, 5);
});

}  // namespace
