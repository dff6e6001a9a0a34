#pragma once

#include "Library/DefaultOptions.h"

#include <Kavari/Export/IExportOptions.h>

/// The options of the export formats, and the groups that several formats have. A group knows the format of its
/// owner, since it takes its defaults from the same place in the default options.
namespace Kavari {

inline const IExportOptions& DefaultExportOptions() {
    const IExportOptions* const options = DefaultDocumentOptions().GetExportOptions();
    VObj::Verify(options != nullptr);
    return *options;
}

}  // namespace Kavari
