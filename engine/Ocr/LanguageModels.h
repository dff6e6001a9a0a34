#pragma once

#include <Ocr/ILanguageModels.h>

#include <VObj/Base/Values.h>

namespace Ocr {

class CLanguageModels final : public ILanguageModels {
public:
    CLanguageModels();

    const CLanguageModel* FindModel(uint16_t languageId) const override;
    const CLanguageModel& GetGothicModel() const override;
    bool IsInstalled(const CLanguageModel& model) const override;
    /// The folder that the environment names in TESSDATA_PREFIX, else that of the packages.
    VObj::CString GetFolder() const override;

private:
    /// By the languages' ids.
    VObj::CMap<uint16_t, CLanguageModel> models;
};

}  // namespace Ocr
