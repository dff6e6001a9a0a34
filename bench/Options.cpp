/// What the table of an option class costs, against the plainest way to do the same work.

#include "Bench.h"
#include "Options/SynthesisOptions.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <nlohmann/json.hpp>

namespace {

using Kavari::CSynthesisOptions;

/// Repeats both works in turns.
template <class Ours, class Others>
Bench::CTimes Race(Ours ours, Others others) {
    constexpr int repeats = 500;
    const auto repeat = [](auto& work) {
        return [&work](int) {
            for (int i = 0; i < repeats; ++i) {
                work();
            }
        };
    };
    return Bench::Race(20, repeats, repeat(ours), repeat(others));
}

/// The same record without a table, settings and notices.
struct CPlainOptions final : VObj::IObject {
    Kavari::CSynthesisOptionsValues values;

    void Serialize(VObj::CArchive& archive) override {
        archive.Serialize(values.attributes, values.pagePoolSize, values.paragraphExtractionMode,
                          values.fontFormattingDetectionMode, values.monospaceDetectionMode, values.detectTextColor,
                          values.allowGrayTextColor, values.detectBackgroundColor, values.allowGrayBackgroundColor,
                          values.correctDynamicRange, values.fontDetectionMode, values.detectWordBackgroundColor);
    }
};

/// The options through the text of a named archive into others.
void CopyThroughText(Kavari::IArchive& archive, CSynthesisOptions& from, CSynthesisOptions& to) {
    Kavari::CNamedValue stored(u"options");
    Kavari::CArchiveNode writer = Kavari::CArchiveNode::Storing(stored);
    from.Serialize(writer);
    const Kavari::CNamedValue loaded = archive.Read(archive.Write(stored), u"options", u"options");
    Kavari::CArchiveNode reader = Kavari::CArchiveNode::Loading(loaded);
    to.Serialize(reader);
}

const Bench::CSubject options("options", [] {
    const auto from = VObj::Make<CSynthesisOptions>();
    const auto to = VObj::Make<CSynthesisOptions>();
    from->SetPagePoolSize(7);

    const auto create = [](const char16_t* name) { return [name] { VObj::DoCreateObject(name); }; };
    Bench::Report("Create options by name, against an empty object",
                  Race(create(u"Kavari.SynthesisOptions"), create(u"Kavari.CreatablePropertySet")), 5);
    Bench::Report("Compare them with the defaults, against their bytes",
                  Race([&] { to->IsDefault(); }, [&] { VObj::IsEqualBySerialization(*to, *from); }), 1);

    CPlainOptions plainFrom;
    CPlainOptions plainTo;
    Bench::Report("Store and load them, against a list of fields in code",
                  Race([&] { VObj::CopyObject(*from, *to); }, [&] { VObj::CopyObject(plainFrom, plainTo); }), 2);

    const auto json = VObj::CreateObject<Kavari::IArchive>(u"Kavari.JsonArchive");
    const auto xml = VObj::CreateObject<Kavari::IArchive>(u"Kavari.XmlArchive");
    Kavari::CNamedValue tree(u"options");
    Kavari::CArchiveNode node = Kavari::CArchiveNode::Storing(tree);
    from->Serialize(node);
    const std::string text = VObj::ToUtf8(json->Write(tree));
    const auto parseOnly = [&text] { nlohmann::json::parse(text).dump(); };
    Bench::Report("The same as JSON, against parsing and printing it",
                  Race([&] { CopyThroughText(*json, *from, *to); }, parseOnly), 5);
    Bench::Report("The same as XML, against that JSON", Race([&] { CopyThroughText(*xml, *from, *to); }, parseOnly), 5);
});

}  // namespace
