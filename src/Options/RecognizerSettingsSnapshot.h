#pragma once

#include <Kavari/IDocumentOptions.h>

namespace Kavari {

/// Tells whether a change of the document options touched what a recogniser session is made with. Its owner listens to
/// the options.
class CRecognizerSettingsSnapshot {
public:
    /// Before a change.
    void TakeSnapshot(const IDocumentOptions& options) {
        attributes = options.GetAttributes();
        threadsCount = options.GetRecognizerThreadsCount();
    }
    /// After it.
    void UpdateChanged(const IDocumentOptions& options) {
        const bool isMultithread = attributes.Has(TDocumentOptions::UseMultithreadRecognizer);
        isChanged = options.GetAttributes() != attributes ||
                    (isMultithread && options.GetRecognizerThreadsCount() != threadsCount);
    }
    bool IsChanged() const noexcept { return isChanged; }

private:
    VObj::CEnumSet<TDocumentOptions> attributes;
    int32_t threadsCount = 0;
    bool isChanged = false;
};

}  // namespace Kavari
