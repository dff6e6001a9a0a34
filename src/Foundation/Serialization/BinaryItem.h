#pragma once

#include "Foundation/Tools/Base64Coder.h"

#include <Kavari/NamedArchive.h>

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

/// An object with nothing but a binary form as an item of a named one: its stored bytes in Base64.
///
///     CBinaryItem item{*userPatterns};
///     node.SerializeValue(u"userPatterns", item);
struct CBinaryItem {
    VObj::IObject& object;
};

template <>
struct TNamedForm<CBinaryItem> {
    static bool Write(const CBinaryItem& value, CNamedValue& named) {
        named.kind = EValueKind::Text;
        named.text = VObj::FromUtf8(VeskTools::CBase64Coder::Standard().Encode(VObj::StoredBytes(value.object)));
        return true;
    }
    static bool Read(const CNamedValue& named, CBinaryItem& value) {
        const auto bytes = VeskTools::CBase64Coder::Standard().Decode(VObj::ToUtf8(named.text));
        if (!named.IsScalar() || !bytes) {
            return false;
        }
        VObj::LoadStoredBytes(value.object, *bytes, named.name);
        return true;
    }
};

}  // namespace Kavari
