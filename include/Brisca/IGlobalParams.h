#pragma once

#include <Fonts/IFontServices.h>

/// The PDF tools.
namespace Brisca {

class IFontFactoryGetter : public virtual VObj::IObject {
public:
    /// May be null.
    virtual VObj::CPtr<Fonts::IFontFactory> GetFontFactory() = 0;
};

/// "Brisca.GlobalParams": what the PDF tools go by in the whole process. To be set before they are
/// used.
class IGlobalParams : public virtual VObj::IObject {
public:
    /// Documents are processed in mode 0.
    virtual int32_t GetMode() const = 0;
    virtual void SetMode(int32_t mode) = 0;

    // The two switches that a host gives with its initialisation parameters.

    virtual bool GetFlagA() const = 0;
    virtual void SetFlagA(bool isOn) = 0;
    virtual bool GetFlagB() const = 0;
    virtual void SetFlagB(bool isOn) = 0;

    /// Where fonts are looked for that a PDF file uses and does not hold.
    virtual VObj::CArray<VObj::CUnicodeString> GetFontFolders() const = 0;
    virtual void SetFontFolders(const VObj::CArray<VObj::CUnicodeString>& folders) = 0;
    /// The folder of the standard fonts that every PDF file may use; empty when there is none.
    virtual VObj::CUnicodeString GetStandardFontsFolder() const = 0;
    virtual void SetStandardFontsFolder(VObj::CUnicodeStringView folder) = 0;
    /// Null when the tools shall find fonts by themselves.
    virtual VObj::CPtr<IFontFactoryGetter> GetFontFactoryGetter() const = 0;
    virtual void SetFontFactoryGetter(VObj::CPtr<IFontFactoryGetter> getter) = 0;
};

}  // namespace Brisca
