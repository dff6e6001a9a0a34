#pragma once

#include <Kavari/GuidBasedIdentifier.h>

/// Marks that structured texts of others may have on their ranges: which page, or which recognised text, they came
/// from. Texts that are built here have none.
namespace Kavari {

template <class Kind>
class TIdentifierMark final : public virtual VObj::IObject {
public:
    CGuidBasedIdentifier id;

    /// Version 0, the identifier.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(id);
    }
};
using CTextDocumentPageIdProperty = TIdentifierMark<struct CPageKind>;
using CTextDocumentRecognizedTextIdProperty = TIdentifierMark<struct CRecognizedTextKind>;

}  // namespace Kavari
