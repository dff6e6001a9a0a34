#pragma once

#include <Kavari/IDocument.h>

#include <functional>

namespace Kavari {

/// Tries to get what somebody else holds of a document, for as many milliseconds as given and then as long as anybody
/// wants to go on: its settings know, or the user is asked. False when nobody does, or when the engine's wait callback
/// gives up.
bool WaitForOthers(const CDocumentSettings& settings, int32_t milliseconds, const VObj::TMessage<2>& question,
                   VObj::CUnicodeStringView path, const std::function<bool()>& tryOnce);

}  // namespace Kavari
