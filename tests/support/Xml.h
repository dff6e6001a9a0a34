#pragma once

#include <expat.h>

#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace Tests {

struct CXmlElement {
    std::string name;
    std::map<std::string, std::string> attributes;
    /// Of the element and all in it.
    std::string text;
    std::vector<CXmlElement> children;

    /// All of that name, however deep. They live as long as this does.
    std::vector<const CXmlElement*> FindAll(std::string_view wanted) const& {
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
    /// Those of an element that nobody keeps live on by themselves.
    std::vector<std::shared_ptr<const CXmlElement>> FindAll(std::string_view wanted) && {
        const auto kept = std::make_shared<const CXmlElement>(std::move(*this));
        std::vector<std::shared_ptr<const CXmlElement>> found;
        for (const CXmlElement* const each : kept->FindAll(wanted)) {
            found.emplace_back(kept, each);
        }
        return found;
    }
    std::string Get(const std::string& attribute) const {
        const auto found = attributes.find(attribute);
        return found != attributes.end() ? found->second : "";
    }
};

/// Raises `std::runtime_error` for a text that is not well formed. The root is the only child.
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
    const bool isWhole = XML_Parse(parser, xml.data(), static_cast<int>(xml.size()), 1) == XML_STATUS_OK;
    const std::string fault = isWhole ? ""
                                      : XML_ErrorString(XML_GetErrorCode(parser)) + std::string(" at line ") +
                                            std::to_string(XML_GetCurrentLineNumber(parser));
    XML_ParserFree(parser);
    if (!isWhole) {
        throw std::runtime_error(fault);
    }
    return top;
}

}  // namespace Tests
