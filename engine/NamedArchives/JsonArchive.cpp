/// An object or an array for each value with items, indented by their depth. The root has no name.
///
///     {
///       "@version": 9,
///       "attributes": [
///         "KeepPagesInMemory"
///       ],
///       "quality": 50
///     }

#include "NamedArchives/JsonArchive.h"

#include "NamedArchives/TextEscape.h"
#include "NamedArchives/TreeBuilder.h"

#include <nlohmann/json.hpp>

namespace Kavari {

namespace {

// On reading, a number under this name in an object becomes the object's version and not an item.
constexpr VObj::CUnicodeStringView VersionName = u"@version";

VObj::CString Quote(VObj::CUnicodeStringView text) {
    return nlohmann::json(VObj::ToUtf8(text)).dump();
}

void AppendValue(const CNamedValue& value, std::size_t depth, VObj::CString& json) {
    // The root has depth 0, so the deepest value that can be written is at 999. That makes 1000
    // levels, as many as CTreeBuilder::Begin accepts.
    VObj::Verify(depth < DeepestTree);
    if (value.kind == EValueKind::Text) {
        json += Quote(EscapeText(value.text));
        return;
    }
    if (value.IsScalar()) {
        // Written as it stands, without quotation marks, so the text of such a value must already
        // be valid JSON.
        json += VObj::ToUtf8(value.text);
        return;
    }
    const bool isObject = value.kind == EValueKind::Object;
    // The indent of the closing bracket; begin adds two spaces for the items. At depth 1 the
    // bracket stands after two spaces and the items after four.
    const VObj::CString lineEnd = "\n" + VObj::CString(depth * 2, ' ');
    const char* separator = "";
    const auto begin = [&](VObj::CUnicodeStringView name) {
        json += separator + lineEnd + "  " + (isObject ? Quote(name) + ": " : "");
        separator = ",";
    };
    json += isObject ? '{' : '[';
    if (value.version) {
        begin(VersionName);
        json += std::to_string(*value.version);
    }
    for (const CNamedValue& item : value.items) {
        begin(item.name);
        AppendValue(item, depth + 1, json);
    }
    // The separator is still empty if nothing was written, and then the brackets close on the same
    // line, as "{}" or "[]".
    json += (*separator != '\0' ? lineEnd : "") + (isObject ? '}' : ']');
}

/// Takes what the parser finds, which is no recursive one.
class CJsonReader final : public nlohmann::json::json_sax_t {
public:
    // The root has no name in the text, so it takes rootName. From then on key sets the name
    // before each value of an object.
    CJsonReader(VObj::CUnicodeStringView rootName, VObj::CUnicodeStringView archiveName)
        : tree(archiveName), name(rootName) {}

    CNamedValue Read(const VObj::CString& json) {
        // A handler that returns false ends the parse, and sax_parse then returns false too.
        // Refused versions and faulty syntax thus both arrive here as ERR_BAD_ARCHIVE.
        tree.Check(nlohmann::json::sax_parse(json, static_cast<nlohmann::json::json_sax_t*>(this)));
        return tree.TakeRoot();
    }

private:
    CTreeBuilder tree;
    /// Of the next value in an object.
    VObj::CUnicodeString name;

    CNamedValue& Begin(EValueKind kind) {
        // Values in an array have no key, so the name left over from the last key must not be used
        // for them.
        CNamedValue& value = tree.Begin(tree.Current().kind == EValueKind::Collection ? u"item" : name);
        value.kind = kind;
        return value;
    }
    bool End() {
        tree.End();
        return true;
    }
    bool Scalar(EValueKind kind, VObj::CUnicodeString text) {
        Begin(kind).text = std::move(text);
        return End();
    }
    /// Whether a number fits its field is the field's affair.
    bool Number(VObj::CUnicodeString digits) {
        CNamedValue& holder = tree.Current();
        if (holder.kind != EValueKind::Object || name != VersionName) {
            return Scalar(EValueKind::Int, std::move(digits));
        }
        // The version goes to the object that is open, and no value is begun for it. Digits that
        // do not convert to int32_t end the reading.
        holder.version = VObj::Value<int32_t>(digits);
        return holder.version.has_value();
    }

    // A null is read as an object without items or version.
    bool null() override {
        Begin(EValueKind::Object);
        return End();
    }
    bool boolean(bool value) override { return Scalar(EValueKind::Bool, VObj::UnicodeStr(value)); }
    bool number_integer(int64_t value) override { return Number(VObj::UnicodeStr(value)); }
    // The parser reports integers without a minus sign here, so 50 comes this way and -50 through
    // number_integer.
    bool number_unsigned(uint64_t value) override { return Number(VObj::UnicodeStr(value)); }
    // Takes the digits as they were written and not the double, so nothing is lost to rounding.
    // The kind is still Int.
    bool number_float(double, const std::string& digits) override { return Number(VObj::FromUtf8(digits)); }
    bool string(std::string& text) override { return Scalar(EValueKind::Text, UnescapeText(VObj::FromUtf8(text))); }
    bool binary(binary_t&) override { return false; }
    bool start_object(std::size_t) override {
        Begin(EValueKind::Object);
        return true;
    }
    bool key(std::string& text) override {
        name = VObj::FromUtf8(text);
        return true;
    }
    bool end_object() override { return End(); }
    bool start_array(std::size_t) override {
        Begin(EValueKind::Collection);
        return true;
    }
    bool end_array() override { return End(); }
    bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) override { return false; }
};

}  // namespace

VObj::CUnicodeString CJsonArchive::Write(const CNamedValue& root) {
    VObj::CString json;
    AppendValue(root, 0, json);
    return VObj::FromUtf8(json + "\n");
}

CNamedValue CJsonArchive::Read(VObj::CUnicodeStringView text, VObj::CUnicodeStringView rootName,
                               VObj::CUnicodeStringView archiveName) {
    return CJsonReader(rootName, archiveName).Read(VObj::ToUtf8(text));
}

}  // namespace Kavari
