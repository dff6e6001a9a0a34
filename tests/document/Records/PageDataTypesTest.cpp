#include "Document/Records/PageDataTypes.h"

#include <gtest/gtest.h>

namespace Kavari {
namespace {

using Type = TDocumentPageDataType;
using Stored = TStorageInternalDataType;
using Types = CPageDataTypes;
using StoredTypes = CStorageInternalDataTypes;

TEST(PageDataTypes, TableIsInTheOrderOfTheStoredKinds) {
    for (std::size_t i = 0; i < PageItems.size(); ++i) {
        EXPECT_EQ(static_cast<std::size_t>(PageItems[i].storedAs), i);
    }
}

TEST(PageDataTypes, AnImageIsTwoStoredThings) {
    EXPECT_EQ(StorageInternalDataTypesOf({Type::Image, Type::AuxData}),
              (StoredTypes{Stored::Image, Stored::ImageConverter, Stored::AuxData}));
    EXPECT_EQ(DocumentPageDataTypesOf({Stored::Image, Stored::ShellData}), Types{Type::ShellData});
    EXPECT_EQ(DocumentPageDataTypesOf({Stored::Image, Stored::ImageConverter}), Types{Type::Image});
    EXPECT_EQ(StorageInternalDataTypesOf(Types::All()), StoredTypes::All());
}

TEST(PageDataTypes, FlagsAreTheStoredBits) {
    EXPECT_EQ(PageFlagsOf(Types::All()).GetWords(), (CPageFlags::Words{0x79F80000, 0x3}));
    EXPECT_EQ(PageFlagsOf({Type::Layout, Type::PageStoredData}).GetWords(), (CPageFlags::Words{1u << 20, 1}));
    EXPECT_EQ(PageDataTypesOf({TPageFlag::HasImage, TPageFlag::ResetText}), Types{Type::Image});
}

TEST(PageDataTypes, RestoreDataImagesAndShellDataStayWithThePage) {
    EXPECT_EQ(GetJointStorageDataTypes(), Types::All() - Types({Type::Restore, Type::Image, Type::ShellData}));
}

}  // namespace
}  // namespace Kavari
