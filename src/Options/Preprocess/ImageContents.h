#pragma once

#include <Kavari/IImagePreprocessOperations.h>
#include <Kavari/NamedArchive.h>

#include <functional>

/// How page images are prepared: options of their own for each kind of image, a content type in a form.
///
/// Most kinds are treated alike. So the values are kept in a few records, each with the kinds that it is for
/// (ImagePreprocessOperationsDataHolder.h), and hosts see those of one kind through a view, which is made when it is
/// asked for (ImagePreprocessOperations.h).
namespace Kavari {

/// Any set of kinds of images.
class CImageContents {
public:
    using Forms = VObj::CEnumSet<TImageContentForm>;
    using Types = VObj::CEnumSet<TImageContentType>;
    struct CGroup {
        Forms forms;
        Types types;
    };

    constexpr CImageContents() = default;
    /// Each of the types in each of the forms. Values that have no name are left out.
    CImageContents(const Forms& forms, const Types& types);
    static CImageContents All() { return {Forms::All(), Types::All()}; }

    bool IsEmpty() const { return *this == CImageContents(); }
    bool Has(CImageContent kind) const;
    const Types& GetTypes(TImageContentForm form) const { return typesOfForms[static_cast<std::size_t>(form)]; }
    /// The forms that have the same types, in the order of the first form of each group.
    VObj::CArray<CGroup> GetGroups() const;

    friend CImageContents operator|(const CImageContents& a, const CImageContents& b) {
        return Combine(a, b, std::bit_or());
    }
    friend CImageContents operator&(const CImageContents& a, const CImageContents& b) {
        return Combine(a, b, std::bit_and());
    }
    friend CImageContents operator-(const CImageContents& a, const CImageContents& b) {
        return Combine(a, b, std::minus());
    }
    friend bool operator==(const CImageContents&, const CImageContents&) = default;

    /// A map from the forms to their types.
    void Serialize(VObj::CArchive& archive);

private:
    std::array<Types, VObj::EnumInfo<TImageContentForm>::Count> typesOfForms{};

    template <class Operation>
    static CImageContents Combine(const CImageContents& a, const CImageContents& b, Operation operation) {
        CImageContents result;
        std::ranges::transform(a.typesOfForms, b.typesOfForms, result.typesOfForms.begin(), operation);
        return result;
    }
};

/// One or more texts that add or remove kinds, such as "[AllForms x AllTypes]" and "-[{ Photo } x { Receipt }]".
template <>
struct TNamedForm<CImageContents> {
    static bool Write(const CImageContents& value, CNamedValue& named);
    static bool Read(const CNamedValue& named, CImageContents& value);
};

}  // namespace Kavari
