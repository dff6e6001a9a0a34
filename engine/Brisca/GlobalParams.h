#pragma once

#include "ServiceCalls.h"

#include <Brisca/IGlobalParams.h>

namespace Brisca {

class CGlobalParams final : public IGlobalParams {
public:
    int32_t GetMode() const override { return mode; }
    void SetMode(int32_t newMode) override {
        Kavari::NoteServiceCall(u"GlobalParams.SetMode");
        mode = newMode;
    }

    bool GetFlagA() const override { return flagA; }
    void SetFlagA(bool isOn) override {
        Kavari::NoteServiceCall(u"GlobalParams.SetFlagA");
        flagA = isOn;
    }
    bool GetFlagB() const override { return flagB; }
    void SetFlagB(bool isOn) override {
        Kavari::NoteServiceCall(u"GlobalParams.SetFlagB");
        flagB = isOn;
    }

    VObj::CArray<VObj::CUnicodeString> GetFontFolders() const override { return fontFolders; }
    void SetFontFolders(const VObj::CArray<VObj::CUnicodeString>& folders) override {
        Kavari::NoteServiceCall(u"GlobalParams.SetFontFolders");
        fontFolders = folders;
    }
    VObj::CUnicodeString GetStandardFontsFolder() const override { return standardFontsFolder; }
    void SetStandardFontsFolder(VObj::CUnicodeStringView folder) override { standardFontsFolder = folder; }
    VObj::CPtr<IFontFactoryGetter> GetFontFactoryGetter() const override { return fontFactoryGetter; }
    void SetFontFactoryGetter(VObj::CPtr<IFontFactoryGetter> getter) override {
        Kavari::NoteServiceCall(u"GlobalParams.SetFontFactoryGetter");
        fontFactoryGetter = std::move(getter);
    }

private:
    int32_t mode = 0;
    bool flagA = false;
    bool flagB = false;
    VObj::CArray<VObj::CUnicodeString> fontFolders;
    VObj::CUnicodeString standardFontsFolder;
    VObj::CPtr<IFontFactoryGetter> fontFactoryGetter;
};

}  // namespace Brisca
