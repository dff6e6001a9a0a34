#pragma once

#include <Kavari/Layout/IBlock.h>

namespace Ocr {
class IRecognizerText;
}

namespace ZAZariruz {

/// How components that fill a layout from outside set what its interface only shows.
class ILayoutDataSetter {
public:
    virtual ~ILayoutDataSetter() = default;

    virtual void SetColors(Kavari::CBlockColor first, Kavari::CBlockColor second) = 0;
    /// Replaces the root by a container with the identifier, a GUID in braces, or with none for any other text. The
    /// blocks below it are copied.
    virtual void SetRootContainerId(VObj::CUnicodeStringView guid) = 0;
    virtual void SetTextBlockRecognizerText(Kavari::IBlock& textBlock, const Ocr::IRecognizerText* text) = 0;
    virtual void SetBlockRecognized(Kavari::IBlock& block, bool isRecognized) = 0;
};

}  // namespace ZAZariruz
