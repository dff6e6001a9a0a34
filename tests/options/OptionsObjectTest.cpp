#include "Options/OptionsObject.h"
#include "support/Expect.h"
#include "support/SmallDocumentOptions.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using testing::ElementsAre;

/// Writes down the notices of one object.
class CNoticeLog final : public IGenericNotifySink {
public:
    CNoticeLog(std::string objectName, std::vector<std::string>& usedLog) : name(std::move(objectName)), log(usedLog) {}

    void OnBeforeChange(VObj::IObject&) override { log.push_back("before " + name); }
    void OnAfterChange(VObj::IObject&) override { log.push_back("after " + name); }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override {}

private:
    std::string name;
    std::vector<std::string>& log;
};

class OptionsObject : public testing::Test {
protected:
    IDocumentOptions& defaults = Tests::ResetDefaultDocumentOptions();
    VObj::CPtr<Tests::CSmallDocumentOptions> root = VObj::Make<Tests::CSmallDocumentOptions>();
    ITextDocumentOptions& text = *root->GetTextDocumentOptions();

    OptionsObject() { root->ResetToDefaults(); }

    CKeyValues ListChanges() {
        CDebugOptionOutput output;
        CDebugOptionRequest request{.mode = TDebugOptionMode::ListChanges, .value = {}, .path = {}};
        output.keyPrefix = {u"Kavari", u"Options"};
        root->Process(request, 0, output);
        return output.pairs;
    }
};

TEST_F(OptionsObject, AnnouncesEachOutermostChangeOnceUpTheTree) {
    std::vector<std::string> log;
    CNoticeLog rootLog("root", log);
    CNoticeLog textLog("text", log);
    auto& textSource = dynamic_cast<IGenericNotifySource&>(text);
    root->AddListener(rootLog, 0);
    textSource.AddListener(textLog, 0);

    text.SetAlternativesQuality(50);
    EXPECT_THAT(log, ElementsAre());
    text.SetAlternativesQuality(70);
    EXPECT_THAT(log, ElementsAre("before root", "before text", "after text", "after root"));
    log.clear();
    text.ResetToDefaults();
    EXPECT_THAT(log, ElementsAre("before root", "before text", "after text", "after root"));
    log.clear();
    const VObj::CBytes stored = VObj::StoredBytes(text);
    EXPECT_THAT(log, ElementsAre());
    VObj::LoadStoredBytes(text, stored, u"stored");
    EXPECT_EQ(log.size(), 4u);
    textSource.RemoveListener(textLog);
    root->RemoveListener(rootLog);
}

TEST_F(OptionsObject, TellsBuiltInValuesFromDefaults) {
    defaults.GetTextDocumentOptions()->SetAlternativesQuality(10);
    EXPECT_FALSE(root->IsDefault());
    root->ResetToDefaults();
    EXPECT_TRUE(root->IsDefault());
    EXPECT_EQ(text.GetAlternativesQuality(), 10);
    root->Reset();
    EXPECT_EQ(text.GetAlternativesQuality(), 50);
}

TEST_F(OptionsObject, SurvivesBothStoredForms) {
    text.SetAlternativesQuality(-3);
    text.SetAttributes({TTextDocumentOptions::SaveSymbolRects});
    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    root->Serialize(writer);

    const auto fromBytes = VObj::Make<Tests::CSmallDocumentOptions>();
    VObj::CopyObject(*root, *fromBytes);
    EXPECT_TRUE(VObj::IsEqualBySerialization(*root, *fromBytes));
    const auto fromTree = VObj::Make<Tests::CSmallDocumentOptions>();
    CArchiveNode reader = CArchiveNode::Loading(tree);
    fromTree->Serialize(reader);
    EXPECT_TRUE(VObj::IsEqualBySerialization(*root, *fromTree));
}

TEST_F(OptionsObject, ListsChangesThatCanBeAppliedAgain) {
    EXPECT_THAT(ListChanges(), ElementsAre());
    text.SetAlternativesQuality(70);
    text.SetAttributes({TTextDocumentOptions::SaveCharVariants});
    EXPECT_THAT(ListChanges(),
                ElementsAre(CKeyValue{u"Kavari.Options.TextDocumentOptions.Attributes[SaveCharVariants]", u"true"},
                            CKeyValue{u"Kavari.Options.TextDocumentOptions.Attributes[RunLexicalAnalysis]", u"false"},
                            CKeyValue{u"Kavari.Options.TextDocumentOptions.AlternativesQuality", u"70"}));
}

}  // namespace
}  // namespace Kavari
