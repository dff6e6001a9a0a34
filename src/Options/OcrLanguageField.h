#pragma once

#include <Kavari/IOcrLanguage.h>
#include <Kavari/KeyValue.h>
#include <Kavari/NamedArchive.h>

namespace Kavari {

/// A language as options hold it, of either kind. Copies share it, since nobody changes it any more. In the record of
/// an option class:
///
///     COcrLanguageField language{u"English"};
///
/// The binary form:
///
///     version 0, a byte that is 1 for a text language
///     the language's own record (OcrLanguage.h)
///
/// The named form has the items "isTextLanguage" and "language".
class COcrLanguageField {
public:
    /// Holds none until one is loaded.
    COcrLanguageField() = default;
    explicit COcrLanguageField(VObj::CUnicodeStringView name);
    explicit COcrLanguageField(VObj::CPtr<const IOcrLanguage> unchangingLanguage)
        : language(std::move(unchangingLanguage)) {}
    static COcrLanguageField CloneOf(const IOcrLanguage& source) {
        return COcrLanguageField(VObj::CPtr<const IOcrLanguage>(source.Clone()));
    }

    const IOcrLanguage& operator*() const { return *language; }
    const VObj::CPtr<const IOcrLanguage>& Get() const { return language; }

    void Serialize(VObj::CArchive& archive);
    void Serialize(CArchiveNode& node);
    /// The key "Names", for a language that is made of names.
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output,
                 const COcrLanguageField& defaultValue);
    friend bool operator==(const COcrLanguageField& a, const COcrLanguageField& b) {
        return a.language == b.language || a.language->IsEqual(*b.language);
    }

private:
    VObj::CPtr<const IOcrLanguage> language;
};

template <class Options>
COcrLanguageField GetLanguageField(const Options& options) {
    return COcrLanguageField(VObj::CPtr<const IOcrLanguage>(&options.GetLanguage()));
}
template <class Options>
void SetLanguageField(Options& options, const COcrLanguageField& language) {
    options.SetLanguage(*language);
}

}  // namespace Kavari

/// The row of the member in a table of fields, and its getter and setter.
#define KAVARI_LANGUAGE_FIELD(memberName)                                                \
    CFields::template Value<&CValues::memberName, &Kavari::GetLanguageField<IInterface>, \
                            &Kavari::SetLanguageField<IInterface>>(u"Language")          \
        .Item(u"")
#define KAVARI_OPTION_LANGUAGE(memberName)                                                   \
    const Kavari::IOcrLanguage& GetLanguage() const override {                               \
        return *this->values.memberName;                                                     \
    }                                                                                        \
    void SetLanguage(const Kavari::IOcrLanguage& language) override {                        \
        this->Assign(this->values.memberName, Kavari::COcrLanguageField::CloneOf(language)); \
    }
