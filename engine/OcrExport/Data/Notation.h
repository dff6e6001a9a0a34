#pragma once

#include "OcrExport/Files/Markup.h"

namespace OcrExport {

/// How records of fields and lists are written down. Whoever describes something that way has it in XML and in JSON:
///
///     notation.AddList("words", line.words, [&](const CWord& word) { notation.Add("left", word.rect.left); });
///
///     <word left='10'/><word left='70'/>        "words":[{"left":10},{"left":70}]
///
/// Lists have names that end with "s", and stand behind all other fields of their record.
class INotation {
public:
    virtual ~INotation() = default;

    virtual void BeginList(std::string_view name) = 0;
    virtual void EndList() = 0;
    virtual void BeginRecord() = 0;
    virtual void EndRecord() = 0;
    /// A tab is the only control character that is written.
    virtual void Add(std::string_view name, VObj::CUnicodeStringView text) = 0;
    virtual void Add(std::string_view name, double number) = 0;
    virtual void Add(std::string_view name, int32_t number) = 0;

    void AddIf(std::string_view name, bool isSet) {
        if (isSet) {
            AddTrue(name);
        }
    }
    template <class Items, class Describe>
    void AddList(std::string_view name, const Items& items, const Describe& describe) {
        BeginList(name);
        for (const auto& item : items) {
            BeginRecord();
            describe(item);
            EndRecord();
        }
        EndList();
    }
    /// What was written since the last call.
    std::string Take() { return std::exchange(text, {}); }

protected:
    std::string text;

    virtual void AddTrue(std::string_view name) = 0;
};

/// Records are elements, and their fields attributes. A list is only its elements, named as one of it.
class CXmlNotation final : public INotation {
public:
    void BeginList(std::string_view name) override { elements.push_back(name.substr(0, name.size() - 1)); }
    void EndList() override { elements.pop_back(); }
    void BeginRecord() override {
        CloseTag();
        AddMarkup(text, "<", elements.back());
        isInTag = true;
    }
    void EndRecord() override {
        if (std::exchange(isInTag, false)) {
            text += "/>\n";
        } else {
            AddMarkup(text, "</", elements.back(), ">\n");
        }
    }
    /// Readers make a blank of each tab that stands there as it is.
    void Add(std::string_view name, VObj::CUnicodeStringView value) override {
        AddMarkup(text, " ", name, "='");
        for (std::size_t tab = value.find(u'\t'); tab != value.npos; tab = value.find(u'\t')) {
            AddMarkup(text, value.substr(0, tab), "&#9;");
            value.remove_prefix(tab + 1);
        }
        AddMarkup(text, value, "'");
    }
    void Add(std::string_view name, double number) override { AddMarkup(text, " ", name, "='", number, "'"); }
    void Add(std::string_view name, int32_t number) override { AddMarkup(text, " ", name, "='", number, "'"); }

private:
    VObj::CArray<std::string_view> elements;
    bool isInTag = false;

    void AddTrue(std::string_view name) override { AddMarkup(text, " ", name, "='true'"); }
    void CloseTag() {
        if (std::exchange(isInTag, false)) {
            text += ">\n";
        }
    }
};

class CJsonNotation final : public INotation {
public:
    /// To be read by people, each record has a line of its own.
    explicit CJsonNotation(bool isForPeople) : hasLines(isForPeople) {}

    void BeginList(std::string_view name) override {
        AddName(name);
        text += '[';
        needsComma = false;
        ++depth;
    }
    void EndList() override {
        --depth;
        BeginLine(needsComma);
        text += ']';
        needsComma = true;
    }
    void BeginRecord() override {
        text += needsComma ? "," : "";
        BeginLine(depth > 0);
        text += '{';
        needsComma = false;
    }
    void EndRecord() override {
        text += depth > 0 ? "}" : "}\n";
        needsComma = true;
    }
    void Add(std::string_view name, VObj::CUnicodeStringView value) override {
        AddName(name);
        text += '"';
        for (const char byte : VObj::ToUtf8(CleanText(value))) {
            text += byte == '"' || byte == '\\' ? "\\" : "";
            text += byte == '\t' ? "\\t" : byte == '\n' ? "\\n" : std::string_view(&byte, 1);
        }
        text += '"';
    }
    void Add(std::string_view name, double number) override {
        AddName(name);
        AddMarkup(text, number);
    }
    void Add(std::string_view name, int32_t number) override {
        AddName(name);
        AddMarkup(text, number);
    }

private:
    const bool hasLines;
    bool needsComma = false;
    std::size_t depth = 0;

    void AddTrue(std::string_view name) override {
        AddName(name);
        text += "true";
    }
    void AddName(std::string_view name) {
        text += !std::exchange(needsComma, true) ? "" : hasLines ? ", " : ",";
        AddMarkup(text, "\"", name, hasLines ? "\": " : "\":");
    }
    void BeginLine(bool isWanted) {
        if (hasLines && isWanted) {
            text += '\n';
            text.append(2 * depth, ' ');
        }
    }
};

}  // namespace OcrExport
