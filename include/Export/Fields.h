#pragma once

#include <Kavari/NamedArchive.h>

#include <VObj/Archive/Params.h>

namespace Export {

/// One list of a record's fields gives both its forms, the binary one and that of parameter files:
///
///     struct CTextParams {
///         static constexpr const char16_t* ClassName = u"Export.TextExportParams";
///
///         uint32_t codePage = 0;
///         VObj::CUnicodeString separator = u"\t";
///
///         void Serialize(auto& archive) { Fields(archive)(u"codePage", codePage)(u"separator", separator); }
///     };
///
/// The binary form is version 0 and the fields. In a file any field may be missing.
template <class Archive>
class TFields {
public:
    explicit TFields(Archive& usedArchive) : archive(usedArchive) {
        if constexpr (IsBinary) {
            archive.SerializeVersion(0);
        }
    }

    TFields& operator()(VObj::CUnicodeStringView name, auto& field) {
        if constexpr (IsBinary) {
            archive.Serialize(field);
        } else {
            archive.SerializeValue(name, field);
        }
        return *this;
    }

private:
    static constexpr bool IsBinary = std::derived_from<Archive, VObj::CArchive>;

    Archive& archive;
};
template <class Archive>
TFields<Archive> Fields(Archive& archive) {
    return TFields<Archive>(archive);
}

}  // namespace Export
