#include "Foundation/Serialization/BinaryItem.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"

namespace Kavari {
namespace {

TEST(BinaryItem, IsTheBase64OfWhatTheObjectStores) {
    const auto stored = VObj::Make<Tests::CStoredNumber>(42);
    CNamedValue root(u"root");
    CBinaryItem item{*stored};
    EXPECT_TRUE(CArchiveNode::Storing(root).SerializeValue(u"number", item));
    EXPECT_EQ(root.items.at(0).text, u"KgAAAA==");

    const auto loaded = VObj::Make<Tests::CStoredNumber>(7);
    CBinaryItem target{*loaded};
    EXPECT_TRUE(CArchiveNode::Loading(root).SerializeValue(u"number", target));
    EXPECT_EQ(loaded->number, 42);

    root.items.at(0).text = u"KgAAAA";
    EXPECT_RAISES(CArchiveNode::Loading(root).SerializeValue(u"number", target), VObj::ERR_BAD_ARCHIVE);
    EXPECT_EQ(loaded->number, 42);
}

}  // namespace
}  // namespace Kavari
