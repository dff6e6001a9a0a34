/*
 * Wraps a collection of the language database and shows just the elements that the owner's filter
 * lists, by translating indices in both directions. The translation asks the owner for its current
 * filter each time, so a change of the filter takes effect without touching the collections. The
 * language collection also passes on searches and edits. ForgetOwner must be called before the
 * owner goes, and from then on indices pass through unchanged.
 */
#pragma once

#include "Options/LanguageDatabase/FilteredLanguageDatabase.h"

namespace Kavari {

/// What a filtered language database shows of one of the recogniser's collections, in the same order. An index means a
/// place among what is shown. When the database goes first, everything is shown.
template <class Collection, class Element, VObj::CArray<int32_t> CLanguageFilter::*Shown>
class TFilteredCollection : public Collection {
public:
    TFilteredCollection(const CFilteredLanguageDatabase& ownerDatabase, Collection& wrappedCollection)
        : wrapped(&wrappedCollection), owner(&ownerDatabase) {}

    int32_t GetCount() const override {
        const auto* const shown = FindShown();
        return shown != nullptr ? static_cast<int32_t>(shown->size()) : wrapped->GetCount();
    }
    Element* GetAt(int32_t index) const override { return wrapped->GetAt(ToWrapped(index)); }

    void ForgetOwner() noexcept { owner = nullptr; }

protected:
    const VObj::CPtr<Collection> wrapped;

    // With 2, 5, 7 shown, index 1 gives 5 and index 3 fails the check. Without a filter the index
    // goes on to the wrapped collection unchecked.
    int32_t ToWrapped(int32_t index) const {
        const auto* const shown = FindShown();
        VObj::Verify(shown == nullptr || (index >= 0 && index < GetCount()));
        return shown != nullptr ? (*shown)[static_cast<std::size_t>(index)] : index;
    }
    /// -1 for what isn't shown.
    int32_t FromWrapped(int32_t index) const {
        const auto* const shown = FindShown();
        if (shown == nullptr) {
            return index;
        }
        // The search needs the shown indices in ascending order. With 2, 5, 7 shown, 5 gives 1,
        // while 6 stops at 7 and gives -1; so does the -1 of a failed search.
        const auto found = std::ranges::lower_bound(*shown, index);
        return found != shown->end() && *found == index ? static_cast<int32_t>(found - shown->begin()) : -1;
    }

private:
    const CFilteredLanguageDatabase* owner;

    /// Null while there is nothing to filter.
    const VObj::CArray<int32_t>* FindShown() const {
        return owner != nullptr && owner->GetFilter().isActive ? &(owner->GetFilter().*Shown) : nullptr;
    }
};

class CFilteredEditableDictionaries final
    : public TFilteredCollection<IEditableDictionaries, const IEditableDictionary, &CLanguageFilter::dictionaries> {
public:
    using TFilteredCollection::TFilteredCollection;
};

class CFilteredStdLanguages final
    : public TFilteredCollection<IStdLanguages, IStdLanguage, &CLanguageFilter::languages> {
public:
    using TFilteredCollection::TFilteredCollection;

    int32_t Find(VObj::CUnicodeStringView name) const override { return FromWrapped(wrapped->Find(name)); }
    // The wrapped Add runs before the filter is asked, so a filter renewed by the addition is the
    // one that counts. A new language that it hides gives -1, though it has been added.
    int32_t Add(const CUserLanguage& language) override { return FromWrapped(wrapped->Add(language)); }
    void RemoveAt(int32_t index) override { wrapped->RemoveAt(ToWrapped(index)); }
    void Replace(int32_t index, const CUserLanguage& language) override {
        wrapped->Replace(ToWrapped(index), language);
    }
};

}  // namespace Kavari
