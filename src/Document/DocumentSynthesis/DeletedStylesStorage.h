#pragma once

#include <Kavari/IDocumentSynthesisData.h>
#include <VObj/Archive/Archive.h>

#include <set>

namespace Kavari {

/// See IDocumentSynthesisData.h. The names have a file, "delStyles.dat". None is ever taken back, so whoever loads it
/// adds what he finds to what he has.
class CDeletedStylesStorage final : public IDeletedStylesStorage {
public:
    bool IsStyleDeleted(VObj::CUnicodeStringView name) const override {
        return names.contains(VObj::CUnicodeString(name));
    }
    void AddDeletedStyle(VObj::CUnicodeStringView name) override { isStored &= !names.emplace(name).second; }

    /// Takes the names of another document in the place of these.
    void CopyFrom(const CDeletedStylesStorage& other) {
        names = other.names;
        isStored = other.isStored;
    }
    /// Whether the file has all that are here.
    bool IsStored() const noexcept { return isStored; }
    /// A damaged file raises, and changes nothing.
    void Load(VObj::CUnicodeStringView path);
    void Save(VObj::CUnicodeStringView path);

private:
    std::set<VObj::CUnicodeString> names;
    bool isStored = true;
};

}  // namespace Kavari
