/// An element for each value, indented by their depth. An object's version is an attribute. A value
/// without text and items is an empty element, whatever its kind.
///
///     <options version="9">
///       <attributes>
///         <item>KeepPagesInMemory</item>
///       </attributes>
///       <quality>50</quality>
///     </options>

#include "NamedArchives/XmlArchive.h"

#include "NamedArchives/TextEscape.h"
#include "NamedArchives/TreeBuilder.h"

#include <expat.h>

#include <cstring>

namespace Kavari {

namespace {

void AppendText(VObj::CUnicodeStringView text, VObj::CString& xml) {
    // Going byte by byte is enough, since in UTF-8 the bytes of a longer character are all 0x80 or
    // above and match none of the cases.
    for (const char c : VObj::ToUtf8(EscapeText(text))) {
        switch (c) {
            case '&':
                xml += "&amp;";
                break;
            case '<':
                xml += "&lt;";
                break;
            case '>':
                xml += "&gt;";
                break;
            case '\t':  // Editors like to change these two.
                xml += "&#9;";
                break;
            // A parser also has to read a bare carriage return as a line feed, so only the
            // reference brings it back.
            case '\r':
                xml += "&#13;";
                break;
            default:
                xml += c;
        }
    }
}

/// Items are named as fields are. Any other name might not be read back.
bool IsItemName(VObj::CUnicodeStringView name) {
    constexpr VObj::CUnicodeStringView characters =
        u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_0123456789.-";
    // The digits, '.' and '-' stand last in the list, so the part before '0' is what may begin a
    // name: "item2" passes, "2item" does not.
    constexpr VObj::CUnicodeStringView firstCharacters = characters.substr(0, characters.find(u'0'));
    return !name.empty() && firstCharacters.find(name.front()) != VObj::CUnicodeStringView::npos &&
           name.find_first_not_of(characters) == VObj::CUnicodeStringView::npos;
}

void AppendElement(const CNamedValue& value, std::size_t depth, VObj::CString& xml) {
    VObj::Verify(depth < DeepestTree && IsItemName(value.name));
    const VObj::CString name = VObj::ToUtf8(value.name);
    const VObj::CString indent(depth * 2, ' ');
    xml += indent + "<" + name;
    if (value.version) {
        xml += " version=\"" + std::to_string(*value.version) + "\"";
    }
    if (!value.items.empty()) {
        xml += ">\n";
        for (const CNamedValue& item : value.items) {
            AppendElement(item, depth + 1, xml);
        }
        xml += indent + "</" + name + ">\n";
    } else if (!value.text.empty()) {
        xml += ">";
        // No line break or indent is put around the text, because OnEnd would read it as part of
        // the value.
        AppendText(value.text, xml);
        xml += "</" + name + ">\n";
    } else {
        xml += "/>\n";
    }
}

/// Takes what the parser finds. The parser is written in C, so that nothing may be thrown through it.
class CXmlReader {
public:
    CXmlReader(VObj::CUnicodeStringView nameOfRoot, VObj::CUnicodeStringView archiveName)
        : rootName(nameOfRoot), tree(archiveName), parser(XML_ParserCreate("UTF-8"), &XML_ParserFree) {
        VObj::Verify(parser != nullptr);
        // The parser hands this address to each handler, so the reader must stay in its place
        // while it parses.
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* reader, const char* name, const char** attributes) {
                Guard(reader, [=](CXmlReader& self) { self.OnStart(name, attributes); });
            },
            [](void* reader, const char*) { Guard(reader, [](CXmlReader& self) { self.OnEnd(); }); });
        // Expat may deliver one text in several calls, so the pieces are joined here and looked at
        // only at the next tag.
        XML_SetCharacterDataHandler(parser.get(), [](void* reader, const char* characters, int count) {
            Guard(reader, [=](CXmlReader& self) { self.text.append(characters, static_cast<std::size_t>(count)); });
        });
        // Entities are declared there, and nothing that belongs to this form.
        XML_SetStartDoctypeDeclHandler(parser.get(), [](void* reader, const char*, const char*, const char*, int) {
            Guard(reader, [](CXmlReader& self) { self.tree.Check(false); });
        });
    }

    CNamedValue Read(std::string_view xml) {
        // XML_Parse takes the length as an int, so a long text goes in by pieces: 2.5 MiB makes
        // three. The last one is marked as final because xml is empty by then. An empty text skips
        // the loop and fails in TakeRoot for want of a root.
        constexpr std::size_t largestPiece = 1 << 20;
        bool isGood = true;
        while (isGood && !xml.empty()) {
            const std::string_view piece = xml.substr(0, largestPiece);
            xml.remove_prefix(piece.size());
            isGood =
                XML_Parse(parser.get(), piece.data(), static_cast<int>(piece.size()), xml.empty()) == XML_STATUS_OK;
        }
        // Comes before the check of isGood. A stopped parser reports an error as well, and the
        // real cause would be lost behind ERR_BAD_ARCHIVE.
        if (failure) {
            std::rethrow_exception(failure);
        }
        tree.Check(isGood);
        return tree.TakeRoot();
    }

private:
    VObj::CUnicodeString rootName;
    CTreeBuilder tree;
    /// Since the last tag.
    VObj::CString text;
    bool isInside = false;
    std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser;
    std::exception_ptr failure;

    template <class Step>
    static void Guard(void* reader, Step&& step) noexcept {
        CXmlReader& self = *static_cast<CXmlReader*>(reader);
        try {
            // Expat may still call handlers after XML_StopParser. They do nothing then, and the
            // first failure is the one that is kept.
            if (!self.failure) {
                step(self);
            }
        } catch (...) {
            self.failure = std::current_exception();
            XML_StopParser(self.parser.get(), XML_FALSE);
        }
    }

    void OnStart(const char* elementName, const char** attributes) {
        const VObj::CUnicodeString name = VObj::FromUtf8(elementName);
        // Only the root's name is compared, as isInside is set from then on. An empty rootName
        // accepts any root.
        tree.Check(isInside || rootName.empty() || name == rootName);
        isInside = true;
        // Text up to this tag belongs to the parent, where only indentation may stand. It is
        // cleared so that it does not run into the new element's text.
        CheckBlank();
        CNamedValue& value = tree.Begin(name);
        // Names and values take turns, and a null pointer ends them. Attributes other than the
        // version are passed over.
        for (; *attributes != nullptr; attributes += 2) {
            if (std::strcmp(attributes[0], "version") == 0) {
                value.version = VObj::Value<int32_t>(VObj::FromUtf8(attributes[1]));
                tree.Check(value.version.has_value());
            }
        }
    }

    void OnEnd() {
        CNamedValue& value = tree.Current();
        if (value.items.empty()) {
            // The form does not record kinds, so each element without children is read as text: 50
            // comes back as the text "50", and an empty collection as an empty text.
            value.kind = EValueKind::Text;
            value.text = UnescapeText(VObj::FromUtf8(text));
            text.clear();
        } else {
            const auto isItem = [](const CNamedValue& item) { return item.name == u"item"; };
            // One child of another name is enough to make an object. An object whose fields are
            // all called "item" therefore comes back as a collection.
            value.kind = std::ranges::all_of(value.items, isItem) ? EValueKind::Collection : EValueKind::Object;
            // This covers the text between the last child and the closing tag.
            CheckBlank();
        }
        tree.End();
    }

    /// No text stands beside elements.
    void CheckBlank() {
        tree.Check(text.find_first_not_of(" \t\r\n") == VObj::CString::npos);
        text.clear();
    }
};

}  // namespace

VObj::CUnicodeString CXmlArchive::Write(const CNamedValue& root) {
    VObj::CString xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    AppendElement(root, 0, xml);
    return VObj::FromUtf8(xml);
}

CNamedValue CXmlArchive::Read(VObj::CUnicodeStringView text, VObj::CUnicodeStringView rootName,
                              VObj::CUnicodeStringView archiveName) {
    // The parser was created for UTF-8, and expat puts that above the encoding that the text
    // declares, so the conversion fits any declaration.
    return CXmlReader(rootName, archiveName).Read(VObj::ToUtf8(text));
}

}  // namespace Kavari
