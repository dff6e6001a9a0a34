/// A parameters file is an XML text. What it leaves out keeps its default:
///
///     <exportParams>
///       <Export.TextExportParams>
///         <attributes>
///           <item>UsePageBreaks</item>
///         </attributes>
///         <separator>;</separator>
///       </Export.TextExportParams>
///     </exportParams>

#include "Export/ParamsXmlSerializer.h"

#include "NamedArchives/XmlArchive.h"

#include <Export/BookParams.h>
#include <Export/PdfParams.h>
#include <Export/ScanParams.h>
#include <Export/SheetParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Export {

namespace {

// Save gives the root this name and Load hands the same name to the reader, so a change makes the
// files already saved unfit for loading.
constexpr VObj::CUnicodeStringView ParamsRoot = u"exportParams";

struct CParamsKind {
    VObj::CUnicodeStringView className;
    VObj::CPtr<VObj::IObject> (*make)();
    /// False for an object of another kind.
    bool (*serialize)(VObj::IObject& params, Kavari::CArchiveNode& node);
};

// The lambdas capture nothing, so they turn into plain function pointers and the table below can
// be a constant.
template <class Record>
constexpr CParamsKind KindOf = {Record::ClassName,
                                [] { return VObj::CPtr<VObj::IObject>(VObj::Make<VObj::TParams<Record>>()); },
                                [](VObj::IObject& params, Kavari::CArchiveNode& node) {
                                    // The cast gives null for an object of another record. The
                                    // node is then left alone, and the search can go on with the
                                    // next kind.
                                    auto* const known = dynamic_cast<VObj::TParams<Record>*>(&params);
                                    return known != nullptr && node.SerializeValue(Record::ClassName, known->values);
                                }};

// Load and Save both walk this table. A kind that is missing here can be neither read nor written,
// and a text that would suit two kinds goes to the earlier one.
constexpr CParamsKind ParamsKinds[] = {
    KindOf<CAltoParams>, KindOf<CBookParams>, KindOf<CDjvuParams>,  KindOf<CHtmlParams>,
    KindOf<CJsonParams>, KindOf<CPdfParams>,  KindOf<CSheetParams>, KindOf<CSlideParams>,
    KindOf<CTextParams>, KindOf<CWordParams>, KindOf<CXmlParams>,   KindOf<CXpsParams>,
};

VObj::CPtr<VObj::IObject> LoadParams(VObj::CUnicodeStringView path) {
    const auto text = VObj::FromUtf8(VObj::CFile(path, VObj::EOpen::Read).ReadToEnd<VObj::CString>());
    const Kavari::CNamedValue root = VObj::Make<Kavari::CXmlArchive>()->Read(text, ParamsRoot, path);
    Kavari::CArchiveNode node = Kavari::CArchiveNode::Loading(root);
    // Every try starts with a new object full of defaults, so a kind that does not fit leaves no
    // trace in the one that is returned.
    for (const CParamsKind& kind : ParamsKinds) {
        if (auto params = kind.make(); kind.serialize(*params, node)) {
            return params;
        }
    }
    return nullptr;
}

}  // namespace

VObj::CPtr<VObj::IObject> CParamsXmlSerializer::Load(VObj::CUnicodeStringView path) {
    VObj::CPtr<VObj::IObject> loaded;
    // The variable is set only after everything has been read, so a VObj exception on the way
    // leaves it null. Callers cannot tell a broken file from one whose kind is unknown.
    VObj::Swallow<VObj::CException>([&] { loaded = LoadParams(path); });
    return loaded;
}

void CParamsXmlSerializer::Save(VObj::CUnicodeStringView path, VObj::IObject& params) {
    Kavari::CNamedValue root{VObj::CUnicodeString(ParamsRoot)};
    Kavari::CArchiveNode node = Kavari::CArchiveNode::Storing(root);
    // The search stops at the first kind that takes the object. It stands before the file is
    // opened, so an object of no known kind does not touch what is stored at the path.
    VObj::Verify(std::ranges::any_of(ParamsKinds, [&](const auto& kind) { return kind.serialize(params, node); }));
    const VObj::CString text = VObj::ToUtf8(VObj::Make<Kavari::CXmlArchive>()->Write(root));
    VObj::CReplacedFile file(path);
    file.Content().Write(text.data(), text.size());
    file.Commit();
}

}  // namespace Export
