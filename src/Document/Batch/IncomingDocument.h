#pragma once

#include <VObj/Base/Text.h>

namespace Kavari {

/// A document that is made in a folder where another one may be. It grows in a folder of its own inside; then files are
/// only renamed, and the old document goes last. Whatever stops this, one of the two is there as a whole.
///
///     header.coming/new    the new document, while it grows
///     header.coming/old    the old one, while its files go aside
///     header.moved         the same folder, once they all have; now the new one comes in, its header last
///
/// The user's files stay where they are. Whoever makes such an object has the document's folder to himself.
class CIncomingDocument {
public:
    /// Begins by putting back what a killed process has left.
    explicit CIncomingDocument(VObj::CUnicodeString documentFolder);
    CIncomingDocument(const CIncomingDocument&) = delete;
    CIncomingDocument& operator=(const CIncomingDocument&) = delete;
    /// Puts everything back unless the document has come to stay. A failure is a warning, and whoever uses the folder
    /// next tries again.
    ~CIncomingDocument();

    /// Where the document is made.
    VObj::CUnicodeString GetFolder() const;
    /// The document's files must be at rest.
    void MoveIn();
    /// Deletes the old document. A failure is a warning.
    void Stay() noexcept;

    /// Whether a killed process has left anything.
    static bool IsIn(VObj::CUnicodeStringView documentFolder);
    /// Puts the old document back, unless the new one is whole in its place.
    static void PutBack(VObj::CUnicodeStringView documentFolder);

private:
    const VObj::CUnicodeString folder;
    bool stays = false;
};

}  // namespace Kavari
