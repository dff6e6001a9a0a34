/// The binary form:
///
///     count      int32
///     a holder   its index as int32, from 0 on
///                    version    1
///                    record     ImagePreprocessOperationsData.cpp
///                    kinds      a map from forms (int32) to sets of types
///     count      the same again
///
/// Older versions knew no passport pages and no technical drawings. Each of the two gets a holder of its own.

#include "Options/Preprocess/ImagePreprocessOperationsDataHolder.h"

namespace Kavari {

using CTypes = CImageContents::Types;

// The two forms count their versions apart: 1 in the binary form, 0 in the named one below. A
// change to one of them leaves the other's number alone.
void CImagePreprocessOperationsDataAndContentsHolder::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(1);
    // The record goes before the kinds, although the struct declares them the other way round.
    // This order is part of the format.
    archive.Serialize(data, contents);
}

void CImagePreprocessOperationsDataAndContentsHolder::Serialize(CArchiveNode& node) {
    node.SerializeVersion(0);
    node.SerializeValue(u"data", data);
    node.SerializeValue(u"contents", contents);
}

// `missing` begins with all kinds and shrinks as the holders take theirs, so a kind goes to the
// first holder that names it. If the first has {A, B} and the second {B, C}, the second keeps only
// C. Kinds outside `All()` are cut off by the same step.
CImagePreprocessOperationsDataHolder::CImagePreprocessOperationsDataHolder(CHolders stored)
    : holders(std::move(stored)) {
    CImageContents missing = CImageContents::All();
    for (auto& holder : holders) {
        holder.contents = holder.contents & missing;
        missing = missing - holder.contents;
    }
    // A holder whose kinds all went to earlier ones has nothing left to answer for.
    std::erase_if(holders, [](const auto& holder) { return holder.contents.IsEmpty(); });
    // The full set must come last, since it takes whatever the first two steps left. If only
    // technical drawings are missing, one holder is added for them and the other steps find
    // nothing.
    for (const CTypes& types :
         {CTypes{TImageContentType::PassportPage}, CTypes{TImageContentType::TechnicalDrawing}, CTypes::All()}) {
        const CImageContents added = missing & CImageContents(CImageContents::Forms::All(), types);
        if (!added.IsEmpty()) {
            holders.push_back({added, {}});
            missing = missing - added;
        }
    }
}

// The constructor and `SetData` keep the kinds of the holders apart, so the first match is the
// only one. The reference lasts until the holders change.
const CImagePreprocessOperationsData& CImagePreprocessOperationsDataHolder::GetData(CImageContent kind) const {
    const auto found = std::ranges::find_if(holders, [&](const auto& holder) { return holder.contents.Has(kind); });
    VObj::Verify(found != holders.end());
    return found->data;
}

// `kinds` must not be the contents of one of these holders, because the loop below changes them
// while it still reads `kinds`. Callers that walk the holders therefore walk a copy.
void CImagePreprocessOperationsDataHolder::SetData(const CImageContents& kinds, CImagePreprocessOperationsData data) {
    using CHolder = CImagePreprocessOperationsDataAndContentsHolder;
    // Without an equal record the index is the old size, which is just where the new holder lands.
    const auto index = std::ranges::find(holders, data, &CHolder::data) - holders.begin();
    if (index == std::ssize(holders)) {
        holders.push_back({{}, std::move(data)});
    }
    // One pass gives the kinds to the chosen holder and takes them from the others, so no kind is
    // held twice or lost.
    for (CHolder& holder : holders) {
        const bool isJoined = &holder - holders.data() == index;
        holder.contents = isJoined ? holder.contents | kinds : holder.contents - kinds;
    }
    std::erase_if(holders, [](const CHolder& holder) { return holder.contents.IsEmpty(); });
}

void CImagePreprocessOperationsDataHolder::Serialize(VObj::CArchive& archive) {
    const auto count = static_cast<int32_t>(archive.SerializeCount(holders.size()));
    if (archive.IsStoring()) {
        for (int32_t i = 0; i < count; ++i) {
            archive.Store(i);
            archive.Serialize(holders[static_cast<std::size_t>(i)]);
        }
        archive.Store(count);
        return;
    }
    // The indices and the second count show whether the reading has slipped. The present holders
    // stay until both have been compared, and the constructor then settles doubled and missing
    // kinds.
    CHolders stored;
    for (int32_t i = 0; i < count; ++i) {
        archive.Check(archive.Load<int32_t>() == i);
        archive.Serialize(stored.emplace_back());
    }
    archive.Check(archive.Load<int32_t>() == count);
    *this = CImagePreprocessOperationsDataHolder(std::move(stored));
}

bool CImagePreprocessOperationsDataHolder::ProcessSetting(const CDebugOptionRequest& request, std::size_t depth,
                                                          CDebugOptionOutput& output) {
    const auto& groups = request.path[depth - 1].groups;
    if (groups.size() != 2) {
        return false;
    }
    // The key names the types first and the forms second, the constructor wants them the other way
    // round.
    const CImageContents named(Settings::FromNames<TImageContentForm>(groups[1]),
                               Settings::FromNames<TImageContentType>(groups[0]));
    bool isHandled = false;
    // The walk goes over a copy, since `SetData` adds and removes holders. Only the named part of
    // a holder moves: if it serves receipts and books and the key names receipts, books keep the
    // old record.
    for (auto [contents, data] : CHolders(holders)) {
        const CImageContents changed = contents & named;
        if (!changed.IsEmpty() && data.Process(request, depth, output)) {
            SetData(changed, std::move(data));
            isHandled = true;
        }
    }
    return isHandled;
}

bool CImagePreprocessOperationsDataHolder::Process(const CDebugOptionRequest& request, std::size_t depth,
                                                   CDebugOptionOutput& output,
                                                   const CImagePreprocessOperationsDataHolder&) {
    if (request.mode == TDebugOptionMode::Set) {
        return ProcessSetting(request, depth, output);
    }
    const VObj::CUnicodeString name = output.keyPrefix.back();
    const auto processUnder = [&](CImagePreprocessOperationsData data, const VObj::CUnicodeString& types,
                                  const VObj::CUnicodeString& forms) {
        output.keyPrefix.back() = name + u"[" + types + u"][" + forms + u"]";
        data.Process(request, depth, output);
        output.keyPrefix.back() = name;
    };
    if (request.mode == TDebugOptionMode::Describe) {
        processUnder({}, Settings::TypeText<TImageContentType>(output) + u"\\+",
                     Settings::TypeText<TImageContentForm>(output) + u"\\+");
        return true;
    }
    // The kinds of one holder may need several pairs of forms and types, so its record can be
    // listed under more than one key.
    for (const auto& holder : holders) {
        for (const auto& [forms, types] : holder.contents.GetGroups()) {
            processUnder(holder.data, Settings::ToText(types), Settings::ToText(forms));
        }
    }
    return true;
}

}  // namespace Kavari
