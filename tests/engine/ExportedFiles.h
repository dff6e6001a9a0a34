#pragma once

#include "support/Files.h"

#include <expat.h>
#include <zlib.h>

#include <map>

/// What exported files hold, read without the code that wrote them.
namespace Tests {

/// The files in a ZIP file, unpacked. Every entry must be whole.
inline std::map<std::string, std::string> ReadZip(VObj::CUnicodeStringView path) {
    const std::string bytes = ReadText(path);
    const auto number = [&](std::size_t at, std::size_t size) {
        std::size_t value = 0;
        for (std::size_t i = size; i > 0; --i) {
            value = value << 8 | static_cast<uint8_t>(bytes.at(at + i - 1));
        }
        return value;
    };
    std::map<std::string, std::string> files;
    const std::size_t end = bytes.rfind("PK\5\6");
    std::size_t entry = number(end + 16, 4);
    for (std::size_t left = number(end + 10, 2); left > 0; --left) {
        const std::size_t nameLength = number(entry + 28, 2);
        const std::string name = bytes.substr(entry + 46, nameLength);
        const std::size_t local = number(entry + 42, 4);
        const std::size_t start = local + 30 + number(local + 26, 2) + number(local + 28, 2);
        const std::string packed = bytes.substr(start, number(entry + 20, 4));
        std::string content(number(entry + 24, 4), '\0');
        if (number(entry + 10, 2) == 0) {
            content = packed;
        } else {
            z_stream stream{};
            inflateInit2(&stream, -15);
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
            stream.avail_in = static_cast<uInt>(packed.size());
            stream.next_out = reinterpret_cast<Bytef*>(content.data());
            stream.avail_out = static_cast<uInt>(content.size());
            EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END) << name;
            inflateEnd(&stream);
        }
        EXPECT_EQ(crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size()), number(entry + 16, 4))
            << name;
        files[name] = std::move(content);
        entry += 46 + nameLength + number(entry + 30, 2) + number(entry + 32, 2);
    }
    return files;
}

struct CXmlElement {
    std::string name;
    std::map<std::string, std::string> attributes;
    /// Of the element and all in it.
    std::string text;
    std::vector<CXmlElement> children;

    /// All of that name, however deep.
    std::vector<const CXmlElement*> FindAll(std::string_view wanted) const {
        std::vector<const CXmlElement*> found;
        for (const CXmlElement& child : children) {
            if (child.name == wanted) {
                found.push_back(&child);
            }
            const auto deeper = child.FindAll(wanted);
            found.insert(found.end(), deeper.begin(), deeper.end());
        }
        return found;
    }
    std::string Get(const std::string& attribute) const {
        const auto found = attributes.find(attribute);
        return found != attributes.end() ? found->second : "";
    }
};

/// The text must be well formed. The root is the only child.
inline CXmlElement ReadXml(const std::string& xml) {
    CXmlElement top;
    std::vector<CXmlElement*> open{&top};
    XML_Parser parser = XML_ParserCreate("UTF-8");
    XML_SetUserData(parser, &open);
    XML_SetElementHandler(
        parser,
        [](void* data, const char* name, const char** attributes) {
            auto& elements = *static_cast<std::vector<CXmlElement*>*>(data);
            CXmlElement& element = elements.back()->children.emplace_back();
            element.name = name;
            for (; *attributes != nullptr; attributes += 2) {
                element.attributes[attributes[0]] = attributes[1];
            }
            elements.push_back(&element);
        },
        [](void* data, const char*) {
            auto& elements = *static_cast<std::vector<CXmlElement*>*>(data);
            const CXmlElement* const done = elements.back();
            elements.pop_back();
            elements.back()->text += done->text;
        });
    XML_SetCharacterDataHandler(parser, [](void* data, const char* text, int length) {
        static_cast<std::vector<CXmlElement*>*>(data)->back()->text.append(text, static_cast<std::size_t>(length));
    });
    EXPECT_EQ(XML_Parse(parser, xml.data(), static_cast<int>(xml.size()), 1), XML_STATUS_OK)
        << XML_ErrorString(XML_GetErrorCode(parser)) << " at line " << XML_GetCurrentLineNumber(parser);
    XML_ParserFree(parser);
    return top;
}

}  // namespace Tests
