/// The stored form:
///
///     version           6
///     changes           count as int32; for each version 6, kind and index of the parameters as small values, whether
///                       it is active and whether it keeps the layout as bool
///     parameters        for each kind, in the order of `parameters`: count as int32, the records; before version 5
///                       without the rotations
///
/// Each record of parameters begins with its version and stores its fields in the order and the width in which
/// ImageModificationParameters.h describes them. An object of the image component is a bool, true when there is one,
/// and its own data. In records of version 0 it was a small value, whose lowest bit said that a name follows, the name,
/// which was empty for none, and the data.
///
/// Version 0 had a kind 29, which is gone.

#include "Document/Records/ImageModifications.h"

#include "Foundation/Core/Lasting.h"
#include "Foundation/Serialization/ArchiveTools.h"

#include <Kavari/ValueText.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

using Kind = TImageModificationKind;
using VObj::Verify;

namespace {

// Stands in front of a whole history and again in front of each entry. It is also the first byte
// of the empty form that CBatchPageImageModifications::Serialize looks for, so empty histories of
// older versions are loaded the long way.
constexpr int32_t HistoryVersion = 6;
// Has no name in the enumeration, so Add refuses it. Entries of this kind are dropped from a
// history of version 0 and make the load of a later one fail.
constexpr auto KindThatIsGone = static_cast<Kind>(29);

/// Stores or loads a record of parameters.
class CArchiveForm {
public:
    explicit CArchiveForm(VObj::CArchive& usedArchive) : archive(usedArchive) {}

    // On loading this keeps the version found in the archive, on which the form of an object
    // depends. The version is stored first, so Describe has to call this before it names a field.
    void Version(int32_t current) { version = archive.SerializeVersion(current); }
    template <class T>
    void Hidden(T& value, EWidth width = EWidth::Full) {
        // Enumerations and int32_t have a small form; for other types the width is ignored.
        // Nothing in the archive tells the width, so storing and loading must be given the same
        // one.
        if constexpr (std::is_enum_v<T>) {
            width == EWidth::Small ? SerializeSmallEnum(archive, value) : archive.Serialize(value);
        } else if constexpr (std::same_as<T, int32_t>) {
            width == EWidth::Small ? archive.SerializeSmallValue(value) : archive.Serialize(value);
        } else {
            archive.Serialize(value);
        }
    }
    template <class T>
    void Lead(T& value, EWidth width = EWidth::Full) {
        // Leads and names matter to the text alone. In the archive a value lies where Describe
        // mentions it.
        Hidden(value, width);
    }
    template <class T>
    void Field(VObj::CUnicodeStringView, T& value, EWidth width = EWidth::Full) {
        Hidden(value, width);
    }
    void Decimal(VObj::CUnicodeStringView, VObj::rational& value) { Hidden(value); }

    // The class name isn't stored. It follows from the type of the field and tells the registry
    // what to create on loading.
    void Object(CSharedRegion& region) { Object(region, u"Image.Region"); }
    void Object(CSharedModification& modification) { Object(modification, u"Image.ImageModification"); }
    void NamedObject(CSharedRegion& region) {
        if (archive.IsStoring()) {
            archive.WriteObject(region.object.Get());
        } else {
            region.object = VObj::As<const Image::IRegion>(archive.ReadObject(VObj::IsKindOf<Image::IRegion>));
        }
    }

private:
    VObj::CArchive& archive;
    int32_t version = 0;

    template <class Interface>
    void Object(TSharedImageObject<Interface>& shared, VObj::CUnicodeStringView className) {
        if (archive.IsStoring()) {
            archive.Store(static_cast<bool>(shared.object));
            if (shared.object) {
                archive.Store(*shared.object);
            }
            return;
        }
        // Cleared first, so that a record without an object ends up with null and not with what it
        // held before.
        shared.object = nullptr;
        if (version == 0 ? LoadOldPresence() : archive.Load<bool>()) {
            // Filled while nobody else has it. From the assignment on it is const and can be
            // shared by copies of the record.
            const auto loaded = VObj::CreateObject<Interface>(className);
            archive.Serialize(*loaded);
            shared.object = loaded;
        }
    }
    // Tells for version 0 whether the data of an object follows. An even value such as 2 means
    // yes, with no name before the data. After an odd one such as 1 a name is read, which also
    // moves the archive past it: an empty name means no object, another one that the data comes
    // next.
    bool LoadOldPresence() {
        const bool isNamed = archive.ReadSmallValue() % 2 != 0;
        return !isNamed || !archive.Load<VObj::CString>().empty();
    }
};

// The overloads below win for their own types. An int32_t still comes here and not to the one for
// double, which would need a conversion.
template <class T>
VObj::CUnicodeString TextOf(const T& value) {
    return TValueText<T>::Write(value);
}
VObj::CUnicodeString TextOf(double value) {
    return VObj::UnicodeStr(value);
}
VObj::CUnicodeString TextOf(const CFiniteNumber& number) {
    return TextOf(number.value);
}
VObj::CUnicodeString TextOf(const CQuadrangle& value) {
    return value.UnicodeStr();
}
// The hues 10 and 200 give "{ 10, 200}", and an empty array gives "{ }".
VObj::CUnicodeString TextOf(const VObj::CArray<int32_t>& values) {
    return u"{ " + VObj::JoinStrings(values, u", ", VObj::UnicodeStr<int32_t>) + u"}";
}
template <class T>
VObj::CUnicodeString TextOf(const VObj::CEnumSet<T>& values) {
    VObj::CArray<T> members;
    values.ForEach([&](T member) { members.push_back(member); });
    return u"{ " + VObj::JoinStrings(members, u", ", TValueText<T>::Write) + u"}";
}

/// Writes a record of parameters as text: how the change came about, the fields, the region.
class CTextForm {
public:
    // The parts begin with a space of their own, so they need no separator. A despeckling with
    // garbage size 10 and without a region gives " GarbageSize: 10 Region: { null }", although the
    // region is described first.
    VObj::CUnicodeString Text() const { return lead + fields + region; }

    void Version(int32_t) {}
    template <class T>
    void Hidden(const T&) {}
    template <class T>
    void Lead(const T& value, EWidth = EWidth::Full) {
        // Assigned and not appended, so a record has room for one lead. The comma leads over to
        // the fields, as in " Manual, Resolution: 300".
        lead = u" " + TextOf(value) + u",";
    }
    // Preferred to the template for a bool, so that a crop names its cause in the same words as
    // the other records.
    void Lead(bool isManual) { Lead(isManual ? TModificationCause::Manual : TModificationCause::Auto); }
    template <class T>
    void Field(const VObj::CUnicodeString& name, const T& value, EWidth = EWidth::Full) {
        fields += u" " + (name.empty() ? name : name + u": ") + TextOf(value);
    }
    void Decimal(const VObj::CUnicodeString& name, const VObj::rational& value) {
        // The double in front keeps this from being a division of integers, which would make 2 of
        // 5/2.
        Field(name, double{1} * value.Numerator() / value.Denominator());
    }
    void Object(const CSharedRegion& shared) {
        const auto& object = shared.object;
        // A missing region reads null, one without rectangles shows empty braces.
        region = u" Region: { " +
                 (object ? VObj::JoinStrings(object->GetRects(), u", ", TValueText<VObj::CRect>::Write) : u"null") +
                 u" }";
    }
    void NamedObject(const CSharedRegion& shared) { Object(shared); }
    void Object(const CSharedModification&) { fields += u" Options: { Image::IImageModification }"; }

private:
    VObj::CUnicodeString lead;
    VObj::CUnicodeString fields;
    VObj::CUnicodeString region;
};

template <class Parameters>
void SerializeList(VObj::CArchive& archive, VObj::CArray<Parameters>& list) {
    const std::size_t count = archive.SerializeCount(list.size());
    if (archive.IsLoading()) {
        list.clear();
    }
    for (std::size_t i = 0; i < count; ++i) {
        if (archive.IsLoading()) {
            // The list grows with the records that are read, so a large stored count alone takes
            // no memory here.
            list.emplace_back();
        }
        // A new form for each record, since it remembers the version of the one it was used for.
        CArchiveForm form(archive);
        list[i].Describe(form);
    }
}

}  // namespace

// Equal means that the serialized forms agree. TSharedImageObject compares the pointers first and
// comes here only for distinct objects.
bool IsEqual(const Image::IImageModification& a, const Image::IImageModification& b) {
    return VObj::IsEqualBySerialization(a, b);
}

// A duplicate of its own, so later changes to the caller's object don't reach the history.
VObj::CPtr<const Image::IImageModification> CopyOf(const Image::IImageModification& modification) {
    return VObj::As<const Image::IImageModification>(VObj::DuplicateObject(modification));
}

void CBatchPageImageModification::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(HistoryVersion);
    SerializeSmallEnum(archive, kind);
    // The position in the list of this kind, or -1 for a kind without parameters. The lists are
    // stored after the entries, so CheckEntries can test it only when all is loaded.
    archive.SerializeSmallValue(paramIndex);
    archive.Serialize(isActive, keepsLayout);
}

CBatchPageImageModifications::CBatchPageImageModifications() {
    // Empty histories share this content and allocate nothing. The pointer to it is made from an
    // empty shared_ptr: it counts no references and frees nothing, so the object has to outlive
    // the histories that point to it.
    static const TLasting<CContent> none;
    content = {std::shared_ptr<void>(), &*none};
}

// Calls the function with the list of this kind and answers true, or answers false when the kind
// has no parameters. The kinds are compared at run time, so the function is compiled for the lists
// of all types and has to accept each of them.
template <class Function>
bool CBatchPageImageModifications::WithParameters(const CContent& content, Kind kind, Function&& function) {
    const auto visit = [&]<class Parameters>(const VObj::CArray<Parameters>& list) {
        if (Parameters::Kind != kind) {
            return false;
        }
        function(list);
        return true;
    };
    return std::apply([&](const auto&... lists) { return (visit(lists) || ...); }, content.parameters);
}

void CBatchPageImageModifications::Add(Kind kind, bool isActive, bool keepsLayout) {
    // Called only for its check: a value without a name, such as 29, fails here before anything is
    // changed.
    GetImageModificationKindName(kind);
    // A kind that has a list must be added with its parameters. With the index -1 it could be
    // stored, but CheckEntries would refuse it on loading.
    Verify(!WithParameters(*content, kind, [](const auto&) {}));
    // Copies of this history may share the content, so a changed copy replaces it. As the
    // assignment comes last, a failure before it leaves the history as it was.
    CContent changed = *content;
    changed.entries.push_back({kind, -1, isActive, keepsLayout});
    content = std::make_shared<const CContent>(std::move(changed));
}

void CBatchPageImageModifications::AddCorrectOrientation(int32_t rotation, bool isActive) {
    using Correction = TOrientationCorrection;
    constexpr std::array corrections{Correction::NoCorrection, Correction::RotateClockwise,
                                     Correction::RotateCounterClockwise, Correction::RotateUpsideDown};
    constexpr int32_t notFound = -1;
    // An active correction needs 0 to 3. An inactive one may also be -1, which the next line
    // raises to 0, that is NoCorrection. So 2 gives RotateCounterClockwise, and 4 is refused in
    // both cases.
    Verify(rotation >= (isActive ? 0 : notFound) && rotation < std::ssize(corrections));
    const auto correction = corrections[static_cast<std::size_t>(std::max(rotation, 0))];
    Add(COrientationParameters{correction, TModificationCause::Auto}, isActive);
}

// Compares kind, index and parameters of the first entries, but neither isActive nor keepsLayout:
// a change that was only switched off still counts as the same. For a count of 0 the answer is
// true, which ends the search in FitSameLayout.
bool CBatchPageImageModifications::IsPrefixOf(const CBatchPageImageModifications& older,
                                              const CBatchPageImageModifications& newer, std::size_t count) {
    const VObj::CArray<CEntry>& first = older.GetEntries();
    const VObj::CArray<CEntry>& second = newer.GetEntries();
    // std::equal reads this many entries from both histories without a test of its own.
    Verify(count <= first.size() && count <= second.size());
    const auto isSame = [&](const CEntry& a, const CEntry& b) {
        bool areParametersSame = true;
        // The list only tells the type. The records are fetched from both histories by their own
        // entries.
        const auto compare = [&]<class Parameters>(const VObj::CArray<Parameters>&) {
            areParametersSame = older.GetParameters<Parameters>(a) == newer.GetParameters<Parameters>(b);
        };
        return a.kind == b.kind && a.paramIndex == b.paramIndex &&
               (!WithParameters(*older.content, a.kind, compare) || areParametersSame);
    };
    return std::equal(first.begin(), first.begin() + static_cast<std::ptrdiff_t>(count), second.begin(), isSame);
}

void CBatchPageImageModifications::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        return archive.Store(*content);
    }
    // The lists are the entries and one for each kind of parameters. An empty history is the
    // version in one byte and a zero count of four bytes for each list; with two kinds of
    // parameters that would make 1 + 3 * 4 = 13 bytes.
    constexpr std::size_t lists = 1 + std::tuple_size_v<decltype(CContent::parameters)>;
    static constexpr std::array<uint8_t, 1 + lists * sizeof(int32_t)> emptyHistory{HistoryVersion};
    if (archive.ReadIfNext(emptyHistory)) {
        *this = {};
        return;
    }
    auto loaded = archive.Load<CContent>();
    // Equal content leaves the present pointer in place. When many records are loaded into one
    // object and copied, equal histories in a row thus share their memory.
    if (loaded != *content) {
        content = std::make_shared<const CContent>(std::move(loaded));
    }
}

void CBatchPageImageModifications::CContent::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(HistoryVersion);
    archive.Serialize(entries);
    if (version == 0) {
        // Has to come before CheckEntries, which refuses this kind.
        std::erase_if(entries, [](const CEntry& entry) { return entry.kind == KindThatIsGone; });
    }
    const auto serialize = [&]<class Parameters>(VObj::CArray<Parameters>& list) {
        // Such an archive holds nothing for the rotations, not even a count, so reading one would
        // take the bytes of what follows. A Rotate entry in it then meets an empty list and is
        // refused by CheckEntries.
        if (Parameters::Kind == Kind::Rotate && version < 5) {
            list.clear();
        } else {
            SerializeList(archive, list);
        }
    };
    // Visits the lists from first to last, so the order of the tuple is the stored order. A list
    // added to it needs a condition on the version like that of the rotations, or older archives
    // can't be read.
    std::apply([&](auto&... lists) { (serialize(lists), ...); }, parameters);
    if (archive.IsLoading()) {
        CheckEntries(archive);
    }
}

void CBatchPageImageModifications::CContent::CheckEntries(const VObj::CArchive& archive) const {
    for (const CEntry& entry : entries) {
        // This answer stays for a kind without parameters. Where there is a list, the lambda
        // replaces it: with two records the indexes 0 and 1 pass, while -1 and 2 fail.
        bool isIndexRight = entry.paramIndex == -1;
        WithParameters(*this, entry.kind, [&](const auto& list) {
            isIndexRight = entry.paramIndex >= 0 && entry.paramIndex < std::ssize(list);
        });
        archive.Check(isIndexRight && entry.kind != KindThatIsGone);
    }
}

VObj::CUnicodeString CBatchPageImageModifications::GetParametersText(const CEntry& entry) const {
    CTextForm form;
    WithParameters(*content, entry.kind, [&]<class Parameters>(const VObj::CArray<Parameters>&) {
        // A copy, because Describe takes its fields as changeable: the same function also loads
        // them. For a kind without parameters none of this runs and the text is empty.
        Parameters described = GetParameters<Parameters>(entry);
        described.Describe(form);
    });
    return form.Text();
}

VObj::CUnicodeStringView GetImageModificationKindName(Kind kind) {
    const VObj::CUnicodeStringView name = VObj::EnumValueToName(kind);
    Verify(!name.empty());
    return name;
}

namespace {

/// Whether one of the active changes that the newer history adds is such a one.
template <class Condition>
bool HasNew(const CBatchPageImageModifications& older, const CBatchPageImageModifications& newer,
            Condition&& condition) {
    const auto& entries = newer.GetEntries();
    // With two older and five newer entries, those at 2, 3 and 4 are tested. When the older
    // history is the longer one, nothing is left to test. Whether the beginnings agree is for the
    // caller to check.
    const std::size_t first = std::min(older.GetEntries().size(), entries.size());
    return std::any_of(entries.begin() + static_cast<std::ptrdiff_t>(first), entries.end(),
                       [&](const auto& change) { return change.isActive && condition(change); });
}

void VerifyPrefix(const CBatchPageImageModifications& older, const CBatchPageImageModifications& newer) {
    // Also fails when the older history is the longer one, since IsPrefixOf demands that the count
    // fits both.
    Verify(CBatchPageImageModifications::IsPrefixOf(older, newer, older.GetEntries().size()));
}

}  // namespace

// Visits the changes in the order of the history, on which GetLastSplitRect depends.
template <class Parameters, class Function>
void CBatchPageImageModificationsExpert::ForEachActive(Function&& function) const {
    for (const CEntry& change : history.GetEntries()) {
        if (change.isActive && change.kind == Parameters::Kind) {
            function(history.GetParameters<Parameters>(change));
        }
    }
}

int32_t CBatchPageImageModificationsExpert::FindModification(Kind kind, bool activeOnly) const {
    const auto& entries = history.GetEntries();
    const auto found = std::ranges::find_if(
        entries, [&](const CEntry& change) { return change.kind == kind && (change.isActive || !activeOnly); });
    return found != entries.end() ? static_cast<int32_t>(found - entries.begin()) : -1;
}

int32_t CBatchPageImageModificationsExpert::GetLastActiveIndex() const {
    const auto& entries = history.GetEntries();
    std::size_t count = entries.size();
    while (count > 0 && !entries[count - 1].isActive) {
        --count;
    }
    // The count is one past the last active entry. Active, active, inactive gives 2 and so the
    // index 1; without an active entry it is 0 and the answer -1.
    return static_cast<int32_t>(count) - 1;
}

VObj::rational CBatchPageImageModificationsExpert::GetTotalDeskewAngle() const {
    VObj::rational angle;
    ForEachActive<CDeskewParameters>([&](const auto& deskew) { angle = angle + deskew.angle; });
    return angle;
}

CRotationAngle CBatchPageImageModificationsExpert::GetTotalRotation() const {
    CRotationAngle angle;
    // The orientations are added first and then the rotations, however they are mixed in the
    // history.
    ForEachActive<COrientationParameters>([&](const auto& turn) { angle.AddOrientationCorrection(turn.rotation); });
    ForEachActive<CRotateParameters>([&](const auto& turn) { angle.Add(turn.angle); });
    return angle;
}

VObj::CRect CBatchPageImageModificationsExpert::GetLastSplitRect() const {
    VObj::CRect rect;
    // Each active split overwrites the one before, so the last remains. Without one the answer is
    // a default rectangle.
    ForEachActive<CSplitParameters>([&](const auto& split) { rect = split.rect; });
    return rect;
}

bool CBatchPageImageModificationsExpert::HasActiveAutoSplit() const {
    bool hasAuto = false;
    ForEachActive<CSplitParameters>([&](const auto& split) { hasAuto |= split.splitKind != TSplitKind::Manual; });
    return hasAuto;
}

bool CBatchPageImageModificationsExpert::HasAutoOrientationCorrection(bool activeOnly) const {
    const auto& entries = history.GetEntries();
    const auto first = std::ranges::find_if(entries, [&](const CEntry& change) {
        return change.kind == Kind::CorrectOrientation &&
               history.GetParameters<COrientationParameters>(change).cause == TModificationCause::Auto;
    });
    // The first automatic correction alone decides. With activeOnly an inactive one answers false,
    // even when an active one follows.
    return first != entries.end() && (first->isActive || !activeOnly);
}

bool CBatchPageImageModificationsExpert::IsOdd(Kind kind) const {
    bool isOdd = false;
    for (const CEntry& change : history.GetEntries()) {
        // Two active changes of the kind cancel each other, as two inversions do, and inactive
        // ones don't count. Three active ones give true.
        isOdd ^= change.isActive && change.kind == kind;
    }
    return isOdd;
}

VObj::CUnicodeString CBatchPageImageModificationsExpert::GetHistoryText() const {
    const auto& entries = history.GetEntries();
    VObj::CUnicodeString text = u"Image history. Items: " + VObj::UnicodeStr(entries.size()) + u"\n";
    std::size_t number = 0;
    for (const CEntry& change : entries) {
        // An active Invert as the first entry gives the line "1( + ): Invert.", and parameters
        // would follow the full stop.
        text += VObj::UnicodeStr(++number) + (change.isActive ? u"( + ): " : u"( - ): ");
        text.append(GetImageModificationKindName(change.kind));
        text += u"." + history.GetParametersText(change) + u"\n";
    }
    return text;
}

bool CBatchPageImageModificationsExpert::HasNewActiveModifications(const CHistory& older, const CHistory& newer) {
    VerifyPrefix(older, newer);
    return HasNew(older, newer, [](const CEntry&) { return true; });
}

bool CBatchPageImageModificationsExpert::BreaksLayout(const CHistory& history, const CEntry& change) {
    // A corrected resolution doesn't count, whatever its flag says. A rotation is judged by its
    // angle and not by the flag, so 90 degrees break the layout and 0 don't. The index of the
    // change refers to the lists of its own history, so that one has to be passed.
    return change.isActive && change.kind != Kind::CorrectResolution &&
           (change.kind == Kind::Rotate ? history.GetParameters<CRotateParameters>(change).angle != 0
                                        : !change.keepsLayout);
}

bool CBatchPageImageModificationsExpert::HasNewLayoutBreakingModifications(const CHistory& older,
                                                                           const CHistory& newer) {
    // Answered before the check of the beginning, which would fail for a newer history that is
    // shorter.
    if (older.GetEntries().size() > newer.GetEntries().size()) {
        return false;
    }
    VerifyPrefix(older, newer);
    return HasNew(older, newer, [&](const CEntry& change) { return BreaksLayout(newer, change); });
}

bool CBatchPageImageModificationsExpert::HasNewGeometryChanges(const CHistory& older, const CHistory& newer) {
    constexpr VObj::CEnumSet<Kind> geometryChanges{
        Kind::RemoveGeometricalDistortions, Kind::Deskew, Kind::CorrectPerspective, Kind::Crop, Kind::Split,
        Kind::StraightenTextLines};
    // The beginnings aren't checked here, so entries count as new by their position alone. Turns
    // of the page are not in the set and don't count.
    return HasNew(older, newer,
                  [&](const CEntry& change) { return !change.keepsLayout && geometryChanges.Has(change.kind); });
}

bool CBatchPageImageModificationsExpert::FitSameLayout(const CHistory& one, const CHistory& other) {
    std::size_t common = std::min(one.GetEntries().size(), other.GetEntries().size());
    // Looks for the longest common beginning, from the shorter length downwards, and stops at 0 at
    // the latest.
    while (!CHistory::IsPrefixOf(one, other, common)) {
        --common;
    }
    const auto keepsLayout = [common](const CHistory& history) {
        return std::none_of(history.GetEntries().begin() + static_cast<std::ptrdiff_t>(common),
                            history.GetEntries().end(),
                            [&](const CEntry& change) { return BreaksLayout(history, change); });
    };
    // Both have to keep the layout after the common part. Deskew, Crop and Deskew, Invert with
    // equal deskews have one entry in common; an active crop that doesn't keep the layout makes
    // the answer false, whatever the inversion does.
    return keepsLayout(one) && keepsLayout(other);
}

}  // namespace Kavari
