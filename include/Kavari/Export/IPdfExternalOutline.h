#pragma once

#include <Kavari/Array.h>
#include <Kavari/Color.h>

#include <VObj/Base/Values.h>

/// Bookmarks that the host gives an exported PDF file.
namespace Kavari {

class IDocumentPage;
class IPdfExternalOutlineNodes;

class IPdfExternalOutlineNode : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetCaption() const = 0;
    virtual void SetCaption(VObj::CUnicodeStringView caption) = 0;
    virtual CColor GetColor() const = 0;
    virtual void SetColor(CColor color) = 0;
    virtual bool IsItalic() const = 0;
    virtual void SetItalic(bool isItalic) = 0;
    virtual bool IsBold() const = 0;
    virtual void SetBold(bool isBold) = 0;

    /// Remembers which page the bookmark leads to, but does not hold it. Here and in `FindPage`, a page
    /// that is not of this library is an internal error.
    virtual void SetPage(const IDocumentPage& page) = 0;
    /// That page among the given ones; null when it is not there.
    virtual VObj::CPtr<IDocumentPage> FindPage(const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages) const = 0;
    // The point on the page.
    virtual int32_t GetPositionX() const = 0;
    virtual void SetPositionX(int32_t x) = 0;
    virtual int32_t GetPositionY() const = 0;
    virtual void SetPositionY(int32_t y) = 0;

    virtual IPdfExternalOutlineNodes* GetChildren() const = 0;
};

/// Bookmarks can be nested 256 levels deep; one more is an internal error.
class IPdfExternalOutlineNodes : public IArray<IPdfExternalOutlineNode> {
public:
    virtual IPdfExternalOutlineNode* InsertNewAtStart() = 0;
    virtual IPdfExternalOutlineNode* AddNew() = 0;
};

}  // namespace Kavari
