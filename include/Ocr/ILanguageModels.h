#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Ocr {

/// What the recogniser needs to read a language.
struct CLanguageModel {
    /// The model's file without its ending, below the folder of the models.
    VObj::CString name;
    /// The Debian package that brings the file.
    VObj::CString package;
};

/// "Ocr.LanguageModels": which model reads which language, and whether it is here. Any thread may ask.
class ILanguageModels : public virtual VObj::IObject {
public:
    /// Null for a language that no model reads.
    virtual const CLanguageModel* FindModel(uint16_t languageId) const = 0;
    /// The one that reads Gothic letters, whatever the language.
    virtual const CLanguageModel& GetGothicModel() const = 0;
    virtual bool IsInstalled(const CLanguageModel& model) const = 0;
    virtual VObj::CString GetFolder() const = 0;
};

}  // namespace Ocr
