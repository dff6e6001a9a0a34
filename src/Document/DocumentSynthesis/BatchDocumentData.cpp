#include "Document/DocumentSynthesis/BatchDocumentData.h"

#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/DocumentSynthesis/TextStyleNameTool.h"
#include "Document/Pages/BatchPages.h"
#include "Foundation/Damage.h"
#include "Foundation/ForeignCalls.h"

#include <TextLayout/ITextStorage.h>
#include <TextLayout/StyleNames.h>
#include <VObj/Files/FileSystem.h>

namespace Kavari {

using VObj::Verify;

// What hosts see

VObj::CPtr<TextLayout::IDocumentGlobalData> CBatchDocumentData::GetGlobalData() {
    EnsureLoaded();
    return data.GetObject();
}

VObj::CPtr<const TextLayout::IDocumentGlobalData> CBatchDocumentData::GetConstGlobalData() {
    Verify(owner.IsLocked());
    return GetGlobalData();
}

VObj::CPtr<IDeletedStylesStorage> CBatchDocumentData::GetDeletedStyles() {
    if (!areDeletedStylesLoaded) {
        LoadDeletedStyles();
    }
    return deletedStyles;
}

VObj::CPtr<const IDeletedStylesStorage> CBatchDocumentData::GetConstDeletedStyles() {
    Verify(owner.IsLocked());
    return GetDeletedStyles();
}

void CBatchDocumentData::LockDocumentData(bool forWriting) {
    owner.Lock(forWriting, {TEntireDocumentDataPart::SynthesisData});
}

bool CBatchDocumentData::TryLockDocumentDataForWrite() {
    return owner.TryLockForWrite({TEntireDocumentDataPart::SynthesisData});
}

bool CBatchDocumentData::IsDocumentDataLocked() const {
    return document.GetLocks().IsLocked(CBatchLockKey::EntireDocumentData());
}

void CBatchDocumentData::UnlockDocumentData() {
    owner.Unlock();
}

// Versions and pages

int32_t CBatchDocumentData::GetGlobalDataVersion() {
    EnsureLoaded();
    return data.GetVersion();
}

CDocumentGlobalData::CPageIds CBatchDocumentData::GetCurrentPageIds() const {
    CBatchPagesArray pages = document.Pages().GetPages();
    SortPagesByNumber(pages);
    CDocumentGlobalData::CPageIds ids;
    std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page->GetUniquePageId(); });
    return ids;
}

void CBatchDocumentData::UpdateGlobalDataPages(const std::set<CUniquePageId>& left) {
    CDocumentGlobalData::CPageIds ids = GetCurrentPageIds();
    std::erase_if(ids, [&](const CUniquePageId& id) { return left.contains(id); });
    SetGlobalDataPages(std::move(ids));
}

void CBatchDocumentData::SetGlobalDataPages(CDocumentGlobalData::CPageIds pages) {
    Verify(owner.IsLockedForWriting());
    EnsureLoaded();
    data.SetPageIds(std::move(pages));
}

const CDocumentGlobalData::CPageIds& CBatchDocumentData::GetGlobalDataPages() {
    EnsureLoaded();
    return data.GetPageIds();
}

bool CBatchDocumentData::AreGlobalDataPagesCurrent() {
    EnsureLoaded();
    return data.GetPageIds() == GetCurrentPageIds();
}

std::set<CUniquePageId> CBatchDocumentData::FindMovedPages() {
    const auto findNeighbours = [](const CDocumentGlobalData::CPageIds& ids) {
        std::set<std::pair<CUniquePageId, CUniquePageId>> neighbours;
        for (std::size_t i = 0; i < ids.size(); ++i) {
            neighbours.emplace(i > 0 ? ids[i - 1] : CUniquePageId(), ids[i]);
        }
        return neighbours;
    };
    const auto before = findNeighbours(GetGlobalDataPages());
    std::set<CUniquePageId> moved;
    for (const auto& neighbours : findNeighbours(GetCurrentPageIds())) {
        if (!before.contains(neighbours)) {
            moved.insert(neighbours.second);
        }
    }
    return moved;
}

/// What synthesis makes has a generated name, and so has the style that every document begins with.
static bool IsFound(const TextLayout::CParagraphStyle& style) {
    return TextLayout::ParseStyleName(style.name).has_value();
}

/// The paragraph styles that somebody has given to letters. Only the texts know them.
static std::set<VObj::CGuid> FindChosenStyles(const CBatchPagesArray& pages,
                                              const TextLayout::IStyleCollection& styles) {
    std::set<VObj::CGuid> chosen;
    const auto addFrom = [&](const TextLayout::CParagraph& paragraph) {
        for (const auto& run : paragraph.params.GetRuns()) {
            if (run.value.byHand.Has(TextLayout::ECharParam::Style)) {
                const auto style = styles.FindCharacterStyle(run.value.style);
                chosen.insert(style ? style->paragraphStyle : VObj::CGuid());
            }
        }
    };
    for (const auto& page : pages) {
        const auto texts = page->CopyItem<TextLayout::ITextStorage>(TDocumentPageDataType::TextStorage);
        if (!texts) {
            continue;
        }
        for (const auto& element : texts->GetElements()) {
            if (const auto text = VObj::As<TextLayout::IText>(element)) {
                std::ranges::for_each(text->GetParagraphs(), [&](const auto& paragraph) { addFrom(*paragraph); });
            }
        }
    }
    return chosen;
}

void CBatchDocumentData::ResetGlobalData() {
    Verify(owner.IsLockedForWriting());
    EnsureLoaded();
    const VObj::CPtr<TextLayout::IStyleCollection> styles = data.GetObject()->GetStyles();
    const bool keepsAll = MustKeepStyles();
    const std::set<VObj::CGuid> chosen =
        !keepsAll && HasFindings() ? FindChosenStyles(document.Pages().GetPages(), *styles) : std::set<VObj::CGuid>();
    VObj::CArray<TextLayout::CParagraphStyle> kept;
    for (int32_t i = 0; i < styles->GetCount(); ++i) {
        if (keepsAll || !IsFound(styles->GetAt(i)) || chosen.contains(styles->GetAt(i).id)) {
            kept.push_back(styles->GetAt(i));
        }
    }
    VObj::CArray<TextLayout::CCharacterStyle> keptCharacterStyles = styles->GetCharacterStyles();
    const CDocumentGlobalData::CPageIds pages = data.GetPageIds();
    data.Reset();
    data.SetPageIds(pages);
    if (std::ranges::find(kept, styles->GetDefaultStyleId(), &TextLayout::CParagraphStyle::id) == kept.end()) {
        kept.insert(kept.begin(), styles->GetAt(0));
    }
    std::erase_if(keptCharacterStyles, [&](const TextLayout::CCharacterStyle& style) {
        return std::ranges::find(kept, style.paragraphStyle, &TextLayout::CParagraphStyle::id) == kept.end();
    });
    styles->SetStyles(std::move(kept), std::move(keptCharacterStyles));
    if (cache.IsOpen() || VObj::FileSystem::AccessFile(GetPath(u"synCache.hdr"))) {
        GetSynthesisCache().Clear();
    }
}

bool CBatchDocumentData::MustKeepStyles() const {
    return std::ranges::any_of(document.Pages().GetPages(),
                               [](const auto& page) { return page->GetUndoManager() != nullptr; });
}

bool CBatchDocumentData::HasFindings() {
    const auto global = GetGlobalData();
    const auto styles = global->GetStyles();
    for (int32_t i = 0; i < styles->GetCount(); ++i) {
        const TextLayout::CParagraphStyle style = styles->GetAt(i);
        if (IsFound(style) && (style.id != styles->GetDefaultStyleId() || style.params.size != 0)) {
            return true;
        }
    }
    return !global->GetRunningTitles().empty();
}

void CBatchDocumentData::CopyFrom(CBatchDocumentData& other) {
    Verify(owner.IsLockedForWriting() && other.owner.IsLocked());
    data.Assign(other.data);
    other.GetDeletedStyles();
    deletedStyles->CopyFrom(*other.deletedStyles);
}

// The files

VObj::CUnicodeString CBatchDocumentData::GetPath(VObj::CUnicodeStringView name) const {
    return VObj::FileSystem::MergePath(owner.GetFolder(), name);
}

void CBatchDocumentData::LoadOnLock() {
    Load();
    areDeletedStylesLoaded = false;
}

void CBatchDocumentData::EnsureLoaded() {
    if (!data.GetObject()) {
        Load();
    }
    if (!data.GetObject()) {
        data.Reset();
        if (owner.IsLockedForWriting()) {
            data.RaiseVersion();
        }
    }
}

/// Texts have copies of the styles that they use, so a damaged file must not keep anybody from them.
template <class Read>
static void ReadFileUnlessDamaged(const VObj::CUnicodeString& path, Read&& read) {
    if (VObj::FileSystem::AccessFile(path)) {
        ReadUnlessDamaged([&] { ReadOfKnownVersion(path, read); });
    }
}

void CBatchDocumentData::Load() {
    const VObj::CUnicodeString path = GetPath(u"docGDS.dat");
    bool hasChanged = false;
    ReadFileUnlessDamaged(path, [&] { hasChanged = data.Load(path); });
    if (hasChanged) {
        TellListeners();
    }
}

void CBatchDocumentData::LoadDeletedStyles() {
    const VObj::CUnicodeString path = GetPath(u"delStyles.dat");
    ReadFileUnlessDamaged(path, [&] { deletedStyles->Load(path); });
    areDeletedStylesLoaded = true;
}

CDocumentSynthesisCache& CBatchDocumentData::GetSynthesisCache() {
    Verify(owner.IsLocked());
    if (!cache.IsOpen()) {
        cache.Open(owner.GetFolder());
    }
    return cache;
}

void CBatchDocumentData::CloseCache() {
    if (cache.IsOpen()) {
        cache.Close(owner.IsLockedForWriting());
    }
}

void CBatchDocumentData::Refresh() {
    if (owner.IsLocked()) {
        return;  // what is loaded is what there is
    }
    CBatchLock lock(document);
    if (!IsDocumentDataLocked()) {
        Load();
    }
    lock.Unlock();
}

void CBatchDocumentData::Flush() {
    Verify(owner.IsLockedForWriting());
    SaveOnUnlock();
    CloseCache();
}

void CBatchDocumentData::SaveOnUnlock() {
    VObj::FileSystem::MakeDir(owner.GetFolder(), VObj::EBelongs::ToFolder);
    if (data.GetObject()) {
        NameStyles(*data.GetObject()->GetStyles());  // a host may have added some
        data.Save(GetPath(u"docGDS.dat"));
        TellListeners();
    }
    if (!deletedStyles->IsStored()) {
        LoadDeletedStyles();  // somebody may have added one without a lock
        deletedStyles->Save(GetPath(u"delStyles.dat"));
    }
}

void CBatchDocumentData::TellListeners() {
    CallForeign([this] {
        listeners.Send([this](IDocumentSynthesisDataNotification& listener) { listener.OnGlobalDataChanged(*this); });
    });
}

}  // namespace Kavari
