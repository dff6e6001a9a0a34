#pragma once

#include <VObj/Base/Enum.h>
#include <VObj/Base/Object.h>
#include <VObj/Files/BaseFile.h>

namespace ExportUtils {

/// The documents of office programs and the like. Hosts know what they become (`IPdfAttachment::GetFileFormat`).
VOBJ_ENUM(EDocumentFormat, 11, Rtf, Doc, Docx, Xls, Xlsx, Ppt, Pptx, Html, Csv, Text, Unknown);

/// "ExportSupport.Utils.FileFormatDetector"
class IFileFormatDetector : public virtual VObj::IObject {
public:
    /// The content tells, and the name where the content alone cannot.
    virtual EDocumentFormat Detect(VObj::CBaseFile& file, VObj::CUnicodeStringView name) = 0;
};

}  // namespace ExportUtils
