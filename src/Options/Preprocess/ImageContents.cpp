/*
 * Converts sets of image kinds, pairs of a form and a type, to and from archives and readable
 * texts. In memory a set is an array with the types of each form. Text output groups forms with
 * equal types and picks a short notation; input applies the texts one after another to a set that
 * starts empty. A text that can't be read fails the whole input and leaves the caller's value
 * alone.
 */
#include "Options/Preprocess/ImageContents.h"

#include "OptionKernel/DebugOption/SettingForm.h"

namespace Kavari {

namespace {

using Forms = CImageContents::Forms;
using Types = CImageContents::Types;

constexpr VObj::CUnicodeStringView AllForms = u"AllForms";
constexpr VObj::CUnicodeStringView AllTypes = u"AllTypes";

template <class T>
VObj::CUnicodeString NamesToText(const VObj::CEnumSet<T>& set) {
    VObj::CUnicodeString names;
    set.ForEach(
        [&](T value) { names += (names.empty() ? u"" : u", ") + VObj::CUnicodeString(VObj::EnumValueToName(value)); });
    return u"{ " + names + u" }";
}

/// The members, or what the set of all lacks, whichever is shorter.
template <class T>
VObj::CUnicodeString SetToText(const VObj::CEnumSet<T>& set, VObj::CUnicodeStringView allName) {
    constexpr VObj::CEnumSet<T> all = VObj::CEnumSet<T>::All();
    // With four values in all, two members are listed by name, while three become the name of the
    // full set minus the one that is left out. The full set itself has nothing after its name.
    if (set.Size() <= all.Size() / 2) {
        return NamesToText(set);
    }
    return VObj::CUnicodeString(allName) + (set == all ? u"" : u" - " + NamesToText(all - set));
}

template <class T>
std::optional<VObj::CEnumSet<T>> TextToNames(VObj::CUnicodeStringView text) {
    text = Settings::Trim(text);
    if (text.size() < 2 || !text.starts_with(u'{') || !text.ends_with(u'}')) {
        return std::nullopt;
    }
    VObj::CEnumSet<T> set;
    for (const VObj::CUnicodeString& name : Settings::SplitItems(text.substr(1, text.size() - 2))) {
        const std::optional<T> value = VObj::EnumNameToValue<T>(name);
        if (!value) {
            // One unknown name fails the whole text instead of being dropped from the set.
            return std::nullopt;
        }
        set.Add(*value);
    }
    return set;
}

template <class T>
std::optional<VObj::CEnumSet<T>> TextToSet(VObj::CUnicodeStringView text, VObj::CUnicodeStringView allName) {
    using Set = VObj::CEnumSet<T>;
    // The hyphen separates a set from what is taken out of it, as in "AllTypes - { Receipt }". One
    // part means that nothing is removed, and a second hyphen makes the text invalid. The name of
    // the full set is understood only on the left.
    const auto parts = VObj::SplitString(text, u"-");
    if (parts.empty() || parts.size() > 2) {
        return std::nullopt;
    }
    const auto set = Settings::Trim(parts[0]) == allName ? std::optional(Set::All()) : TextToNames<T>(parts[0]);
    const auto removed = parts.size() == 2 ? TextToNames<T>(parts[1]) : std::optional(Set());
    return set && removed ? std::optional(*set - *removed) : std::nullopt;
}

VObj::CUnicodeString ItemToText(const Forms& forms, const Types& types) {
    return u"[" + SetToText(forms, AllForms) + u" x " + SetToText(types, AllTypes) + u"]";
}

std::optional<CImageContents> TextToItem(VObj::CUnicodeStringView text) {
    text = Settings::Trim(text);
    if (text.size() < 2 || !text.starts_with(u'[') || !text.ends_with(u']')) {
        return std::nullopt;
    }
    // The spaces belong to the separator, so a letter x inside a name does not split the text.
    // "[AllForms x { Receipt }]" gives "AllForms" and "{ Receipt }".
    const auto parts = VObj::SplitString(text.substr(1, text.size() - 2), u" x ");
    if (parts.size() != 2) {
        return std::nullopt;
    }
    const auto forms = TextToSet<TImageContentForm>(parts[0], AllForms);
    const auto types = TextToSet<TImageContentType>(parts[1], AllTypes);
    return forms && types ? std::optional(CImageContents(*forms, *types)) : std::nullopt;
}

/// Adds or removes what one text names; false for a text that names none, or one that isn't there to be removed.
bool ApplyItem(VObj::CUnicodeStringView text, CImageContents& contents) {
    text = Settings::Trim(text);
    // Only a hyphen in front of the bracket removes an item; those inside it belong to the sets.
    const bool isRemoved = text.starts_with(u'-');
    const auto item = TextToItem(isRemoved ? text.substr(1) : text);
    if (!item || (isRemoved && !(*item - contents).IsEmpty())) {
        return false;
    }
    contents = isRemoved ? contents - *item : contents | *item;
    return true;
}

}  // namespace

CImageContents::CImageContents(const Forms& forms, const Types& types) {
    (forms & Forms::All()).ForEach([&](TImageContentForm form) {
        // The form's value is the index into the array, so the forms are masked first: an unnamed
        // one could lie outside it.
        typesOfForms[static_cast<std::size_t>(form)] = types & Types::All();
    });
}

bool CImageContents::Has(CImageContent kind) const {
    // The form is tested first because GetTypes indexes the array without a check.
    return Forms::All().Has(kind.form) && GetTypes(kind.form).Has(kind.type);
}

VObj::CArray<CImageContents::CGroup> CImageContents::GetGroups() const {
    VObj::CArray<CGroup> groups;
    Forms::All().ForEach([&](TImageContentForm form) {
        const Types& types = GetTypes(form);
        if (types.IsEmpty()) {
            return;
        }
        // Forms A and C with type X and form B with type Y give two groups, A and C with X, then B
        // with Y. Forms without types were skipped above, so no group has an empty set of types.
        const auto found = std::ranges::find(groups, types, &CGroup::types);
        (found != groups.end() ? *found : groups.emplace_back(CGroup{{}, types})).forms.Add(form);
    });
    return groups;
}

// One path serves both directions: the map is filled from this object, passed to the archive, and
// the object is rebuilt from whatever the map then holds. After storing, that gives back the same
// set.
void CImageContents::Serialize(VObj::CArchive& archive) {
    VObj::CMap<TImageContentForm, Types> map;
    Forms::All().ForEach([&](TImageContentForm form) {
        if (!GetTypes(form).IsEmpty()) {
            map.emplace(form, GetTypes(form));
        }
    });
    archive.Serialize(map);
    CImageContents stored;
    for (const auto& [form, types] : map) {
        // The constructor below would silently drop types without a name, so they are put to the
        // archive's check first.
        archive.Check(Types::All().Includes(types));
        stored = stored | CImageContents({form}, types);
    }
    *this = stored;
}

bool TNamedForm<CImageContents>::Write(const CImageContents& value, CNamedValue& named) {
    const auto groups = value.GetGroups();
    Forms forms;
    for (const auto& group : groups) {
        forms = forms | group.forms;
    }
    // What the forms in use lack of the full set of types. If form A has all types but X and form
    // B has all, the value has two groups but this has one, A with X. The result is then two
    // texts: both forms with AllTypes, and a removal of A with X.
    const auto missing = (CImageContents(forms, Types::All()) - value).GetGroups();
    VObj::CArray<VObj::CUnicodeString> items;
    if (groups.size() == 1) {
        items = {ItemToText(forms, groups.front().types)};
    } else if (missing.size() == 1) {
        items = {ItemToText(forms, Types::All()), u"-" + ItemToText(missing.front().forms, missing.front().types)};
    } else {
        // Neither notation fits, so each form gets a text of its own. An empty value also ends
        // here and gives no texts.
        forms.ForEach([&](TImageContentForm form) { items.push_back(ItemToText({form}, value.GetTypes(form))); });
    }
    return TNamedForm<VObj::CArray<VObj::CUnicodeString>>::Write(items, named);
}

bool TNamedForm<CImageContents>::Read(const CNamedValue& named, CImageContents& value) {
    VObj::CArray<VObj::CUnicodeString> items;
    CImageContents read;
    // The texts are applied in order and stop at the first failure. A removal must therefore
    // follow the texts that add its kinds, as it does in what Write produces.
    const bool isRead = TNamedForm<VObj::CArray<VObj::CUnicodeString>>::Read(named, items) &&
                        std::ranges::all_of(items, [&](const auto& item) { return ApplyItem(item, read); });
    value = isRead ? read : value;
    return isRead;
}

}  // namespace Kavari
