#pragma once

#include <VObj/Base/Enum.h>
#include <VObj/Errors/Exceptions.h>

#include <optional>

/// The kinds of data that a page is made of, and where each is kept: all in one table.
///
/// There are two enumerations. Pages and their callers deal in `TDocumentPageDataType`, storages in
/// `TStorageInternalDataType`, where an image and its coordinate converter are two things. A third one names the
/// bits by which a page's record says what there is.
namespace Kavari {

VOBJ_ENUM(TDocumentPageDataType, 13, Layout, TextStorage, TextVariantsStorage, PageStructure, LayoutProperties,
          DocumentSynthesisData, Restore, Image, ShellData, PageObjects, OcrLanguagesStorage, PageStoredData, AuxData);
using CPageDataTypes = VObj::CEnumSet<TDocumentPageDataType>;

VOBJ_ENUM(TStorageInternalDataType, 14, Layout, TextStorage, TextVariantsStorage, PageStructure, LayoutProperties,
          DocumentSynthesisData, Restore, Image, ImageConverter, ShellData, PageObjects, OcrLanguagesStorage,
          PageStoredData, AuxData);
using CStorageInternalDataTypes = VObj::CEnumSet<TStorageInternalDataType>;

/// `EmptyLayout` and `ResetText` are done when the stored layout, or text, is next loaded.
VOBJ_ENUM(TPageFlag, 34, EmptyLayout = 17, HasOcrLanguagesStorage = 19, HasLayout, HasPageObjects, HasPageStructure,
          HasTextStorage, HasLayoutProperties, HasImage = 27, HasTextVariantsStorage, HasDocumentSynthesisData,
          HasShellData, ResetText, HasPageStoredData, HasAuxData);
using CPageFlags = VObj::CEnumSet<TPageFlag>;

struct CPageItem {
    TStorageInternalDataType storedAs;
    TDocumentPageDataType type;
    /// Set in the page's record while the item is stored. The restore data are there whatever it says.
    std::optional<TPageFlag> flag;
    /// Names the item's files.
    VObj::CUnicodeStringView stem;
    /// Empty for what is not stored as an object: the restore data and the image, which is a folder.
    VObj::CUnicodeStringView className;
    /// Whether it is kept together with those of the other pages.
    bool isJoint;
};

/// In the order of `TStorageInternalDataType`.
inline constexpr std::array<CPageItem, 14> PageItems = [] {
    using Stored = TStorageInternalDataType;
    using Type = TDocumentPageDataType;
    using Flag = TPageFlag;
    return std::array<CPageItem, 14>{{
        {Stored::Layout, Type::Layout, Flag::HasLayout, u"layout", u"Kavari.Layout", true},
        {Stored::TextStorage, Type::TextStorage, Flag::HasTextStorage, u"textStorage", u"Text.TextStorage", true},
        {Stored::TextVariantsStorage, Type::TextVariantsStorage, Flag::HasTextVariantsStorage, u"textVariantsStorage",
         u"Text.TextVariantsStorageClass", true},
        {Stored::PageStructure, Type::PageStructure, Flag::HasPageStructure, u"pageStructure", u"Text::PageStructure",
         true},
        {Stored::LayoutProperties, Type::LayoutProperties, Flag::HasLayoutProperties, u"layoutProperties",
         u"Kavari.CreatablePropertySet", true},
        {Stored::DocumentSynthesisData, Type::DocumentSynthesisData, Flag::HasDocumentSynthesisData,
         u"documentSynthesisData", u"Kavari.CreatablePropertySet", true},
        {Stored::Restore, Type::Restore, {}, u"restore", {}, false},
        {Stored::Image, Type::Image, Flag::HasImage, u"Image", {}, false},
        {Stored::ImageConverter, Type::Image, Flag::HasImage, u"imageConverter", u"Image.CompoundCoordinatesConverter",
         false},
        {Stored::ShellData, Type::ShellData, Flag::HasShellData, u"shellData", u"Kavari.CreatablePropertySet", false},
        {Stored::PageObjects, Type::PageObjects, Flag::HasPageObjects, u"pageObjects", u"Kavari.PageObjects", true},
        {Stored::OcrLanguagesStorage, Type::OcrLanguagesStorage, Flag::HasOcrLanguagesStorage, u"ocrLanguagesStorage",
         u"Kavari.OcrLanguagesStorage", true},
        {Stored::PageStoredData, Type::PageStoredData, Flag::HasPageStoredData, u"pageStoredData",
         u"Kavari.DocumentPageStoredData", true},
        {Stored::AuxData, Type::AuxData, Flag::HasAuxData, u"auxData", u"Kavari.BatchPageStorageAuxData", true},
    }};
}();

constexpr const CPageItem& GetPageItem(TStorageInternalDataType type) {
    return PageItems.at(static_cast<std::size_t>(type));
}
/// The image answers its folder.
constexpr const CPageItem& GetPageItem(TDocumentPageDataType type) {
    return *std::ranges::find(PageItems, type, &CPageItem::type);
}
/// The same for items that are objects: images and restore data are none.
inline const CPageItem& GetObjectItem(TDocumentPageDataType type) {
    const CPageItem& item = GetPageItem(type);
    VObj::Verify(!item.className.empty());
    return item;
}

constexpr CStorageInternalDataTypes StorageInternalDataTypesOf(CPageDataTypes types) {
    CStorageInternalDataTypes result;
    for (const CPageItem& item : PageItems) {
        result.Set(item.storedAs, types.Has(item.type));
    }
    return result;
}
/// Without the image unless its converter is there too.
constexpr CPageDataTypes DocumentPageDataTypesOf(CStorageInternalDataTypes stored) {
    CPageDataTypes result = CPageDataTypes::All();
    for (const CPageItem& item : PageItems) {
        if (!stored.Has(item.storedAs)) {
            result.Remove(item.type);
        }
    }
    return result;
}

/// What goes with a page's text, and with its layout.
inline constexpr CPageDataTypes TextDataTypes{
    TDocumentPageDataType::TextStorage, TDocumentPageDataType::TextVariantsStorage,
    TDocumentPageDataType::PageStructure, TDocumentPageDataType::DocumentSynthesisData};
inline constexpr CPageDataTypes LayoutDataTypes =
    TextDataTypes | CPageDataTypes{TDocumentPageDataType::Layout, TDocumentPageDataType::LayoutProperties,
                                   TDocumentPageDataType::PageObjects, TDocumentPageDataType::OcrLanguagesStorage,
                                   TDocumentPageDataType::PageStoredData};

/// Leaves out the items that are of no use without a missing one.
constexpr CPageDataTypes WithoutUseless(CPageDataTypes items) {
    if (!items.Has(TDocumentPageDataType::Layout)) {
        items = items - TextDataTypes - CPageDataTypes{TDocumentPageDataType::LayoutProperties};
    }
    if (!items.Has(TDocumentPageDataType::TextStorage)) {
        items = items - TextDataTypes;
    }
    if (!items.Has(TDocumentPageDataType::PageStructure)) {
        items.Remove(TDocumentPageDataType::DocumentSynthesisData);
    }
    return items;
}

/// Adds the items that some of these are of no use without.
constexpr CPageDataTypes WithNeeded(CPageDataTypes items) {
    if (items.Has(TDocumentPageDataType::DocumentSynthesisData)) {
        items.Add(TDocumentPageDataType::PageStructure);
    }
    if (items.Intersects(TextDataTypes)) {
        items.Add(TDocumentPageDataType::TextStorage);
    }
    if (items.Intersects(TextDataTypes | CPageDataTypes{TDocumentPageDataType::LayoutProperties})) {
        items.Add(TDocumentPageDataType::Layout);
    }
    return items;
}

/// What is kept together for all pages of a document.
constexpr CPageDataTypes GetJointStorageDataTypes() {
    CPageDataTypes result;
    for (const CPageItem& item : PageItems) {
        result.Set(item.type, item.isJoint);
    }
    return result;
}

constexpr CPageFlags PageFlagsOf(CPageDataTypes types) {
    CPageFlags result;
    for (const CPageItem& item : PageItems) {
        if (item.flag && types.Has(item.type)) {
            result.Add(*item.flag);
        }
    }
    return result;
}
/// Never the restore data, which have no flag.
constexpr CPageDataTypes PageDataTypesOf(CPageFlags flags) {
    CPageDataTypes result;
    for (const CPageItem& item : PageItems) {
        result.Set(item.type, item.flag && flags.Has(*item.flag));
    }
    return result;
}

}  // namespace Kavari
