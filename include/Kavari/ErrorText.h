#pragma once

#include <Kavari/IProcessingCallback.h>

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// An error as it is shown, kept with pages and sent between processes.
VOBJ_API CErrorText MakeErrorText(const std::exception& exception);
/// Its stored form stands in engine/ErrorText.cpp.
VOBJ_API void SerializeErrorText(VObj::CArchive& archive, CErrorText& error);

}  // namespace Kavari
