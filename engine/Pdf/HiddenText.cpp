#include "Pdf/HiddenText.h"

#include <qpdf/Pl_Buffer.hh>
#include <qpdf/Pl_Flate.hh>
#include <qpdf/QPDF.hh>

#include <optional>
#include <set>
#include <stdexcept>

namespace PdfService {

namespace {

/// Copies what is changed, since other pages may show the same.
class CHiddenTextCutter {
public:
    CHiddenTextCutter(QPDFPageObjectHelper cutPage, ETexts left)
        : page(cutPage), streams(ReadShownStreams(page, left)) {}

    void Run() {
        QPDFObjectHandle resources = page.getAttribute("/Resources", true);
        if (const CLeft left = Cut(streams.at({}), resources); left.isChanged) {
            QPDFObjectHandle content = page.getObjectHandle().getOwningQPDF()->newStream();
            SetOperators(content, left.operators);
            page.getObjectHandle().replaceKey("/Contents", content);
        }
    }

private:
    QPDFPageObjectHelper page;
    const CShownStreams streams;
    /// What becomes of each form; null for one that only had such text.
    std::map<QPDFObjGen, QPDFObjectHandle> forms;

    static void SetOperators(QPDFObjectHandle stream, const std::string& operators) {
        Pl_Buffer packed("packed");
        Pl_Flate packer("packer", &packed, Pl_Flate::a_deflate);
        packer.writeString(operators);
        packer.finish();
        stream.replaceStreamData(packed.getBufferSharedPointer(), QPDFObjectHandle::newName("/FlateDecode"),
                                 QPDFObjectHandle::newNull());
    }

    /// What becomes of a stream.
    struct CLeft {
        std::string operators;
        bool isChanged = false;
        /// Whether nothing can be seen of it that could be seen before.
        bool isEmpty = false;
    };
    /// Puts changed forms into the resources.
    CLeft Cut(const CShownStream& stream, QPDFObjectHandle resources) {
        const std::string_view operators(reinterpret_cast<const char*>(stream.operators.data()),
                                         stream.operators.size());
        CLeft left;
        left.isEmpty = !stream.paints && !stream.pieces.empty();
        std::size_t copied = 0;
        const std::set<std::size_t> needed = FindNeededTexts(stream);
        for (const auto& [begin, piece] : stream.pieces) {
            if (piece.form) {
                QPDFObjectHandle form = CutForm(*piece.form, resources);
                left.isChanged |= ReplaceForm(resources, *piece.form, form);
                if (!form.isNull()) {
                    left.isEmpty = false;
                    continue;
                }
            } else if (needed.contains(begin)) {
                left.isEmpty = false;
                continue;
            }
            left.operators += operators.substr(copied, begin - copied);
            left.operators += GetRest(piece.name, operators.substr(begin, piece.end - begin));
            left.isChanged = true;
            copied = piece.end;
        }
        left.operators += operators.substr(copied);
        return left;
    }

    /// Those that are seen, and those before them that they go on from.
    static std::set<std::size_t> FindNeededTexts(const CShownStream& stream) {
        std::set<std::size_t> needed;
        bool isNeeded = false;
        for (auto place = stream.pieces.rbegin(); place != stream.pieces.rend(); ++place) {
            const auto& [begin, piece] = *place;
            if (piece.name == "BDC") {
                continue;
            }
            if (!piece.form && (isNeeded || piece.seenCount > 0)) {
                needed.insert(begin);
                isNeeded = piece.goesOn;
            }
        }
        return needed;
    }

    /// What is left of an operator. Two of those that show a text begin a new line before, one of them with other
    /// spaces.
    static std::string GetRest(const std::string& name, std::string_view piece) {
        if (name == "BDC") {
            return "/Span BMC";
        }
        if (name != "\"") {
            return name == "'" ? "T*" : "";
        }
        constexpr std::string_view blanks = " \t\r\n\f";
        const std::size_t first = piece.find_first_of(blanks);
        const std::size_t second = piece.find_first_not_of(blanks, first);
        const std::size_t end = piece.find_first_of(" \t\r\n\f(<", second);
        return std::string(piece.substr(0, first)) + " Tw " + std::string(piece.substr(second, end - second)) +
               " Tc T*";
    }

    /// The form as it is, a changed copy, or null for one that only had such text.
    QPDFObjectHandle CutForm(QPDFObjectHandle form, QPDFObjectHandle resources) {
        const auto [known, isNew] = forms.emplace(form.getObjGen(), form);
        if (isNew) {
            QPDFObjectHandle own = form.getDict().getKey("/Resources");
            own = (own.isDictionary() ? own : resources).shallowCopy();
            const CLeft left = Cut(streams.at(form.getObjGen()), own);
            if (left.isEmpty) {
                known->second = QPDFObjectHandle::newNull();
            } else if (left.isChanged) {
                known->second = form.copyStream();
                known->second.getDict().replaceKey("/Resources", own);
                SetOperators(known->second, left.operators);
            }
        }
        return known->second;
    }

    /// Answers whether they differ.
    static bool ReplaceForm(QPDFObjectHandle resources, const QPDFObjectHandle& old, const QPDFObjectHandle& form) {
        if (form.isSameObjectAs(old)) {
            return false;
        }
        QPDFObjectHandle objects = resources.getKey("/XObject").shallowCopy();
        for (const std::string& name : objects.getKeys()) {
            if (objects.getKey(name).isSameObjectAs(old)) {
                objects.replaceKey(name, form);  // null removes it
            }
        }
        resources.replaceKey("/XObject", objects);
        return true;
    }
};

}  // namespace

void RemoveHiddenText(QPDFPageObjectHelper page, ETexts left) {
    std::optional<CHiddenTextCutter> cutter;
    try {
        cutter.emplace(page, left);
    } catch (const std::runtime_error&) {  // damaged, or beyond reason
        return;
    }
    cutter->Run();
}

}  // namespace PdfService
