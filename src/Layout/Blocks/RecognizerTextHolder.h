#pragma once

#include "Foundation/Serialization/BufferedObject.h"

#include <Ocr/IRecognizerText.h>

namespace Kavari {

/// The recognised text of a block. It is kept in stored form and made live when it is first asked for. What is done to
/// the live object counts when it is set again.
class CRecognizerTextHolder {
public:
    CRecognizerTextHolder() = default;
    /// Null holds nothing.
    explicit CRecognizerTextHolder(const Ocr::IRecognizerText* text) : stored(VObj::Make<CBufferedObject>(text)) {}
    explicit CRecognizerTextHolder(VObj::CPtr<const CBufferedObject> storedText) : stored(std::move(storedText)) {}
    /// A copy makes a live object of its own.
    CRecognizerTextHolder(const CRecognizerTextHolder& other) : stored(other.stored) {}
    CRecognizerTextHolder& operator=(const CRecognizerTextHolder& other) {
        stored = other.stored;
        live = nullptr;
        return *this;
    }

    /// Null when nothing is held. The object belongs to the holder.
    Ocr::IRecognizerText* Get() const;
    bool HasMadeLive(const Ocr::IRecognizerText* text) const noexcept { return live == text; }
    /// Never null, and never changed.
    const CBufferedObject& GetStored() const { return *stored; }

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CRecognizerTextHolder& a, const CRecognizerTextHolder& b) {
        return a.stored->IsEqual(*b.stored);
    }

private:
    VObj::CPtr<const CBufferedObject> stored = VObj::Make<CBufferedObject>();
    mutable VObj::CPtr<Ocr::IRecognizerText> live;
};

}  // namespace Kavari
