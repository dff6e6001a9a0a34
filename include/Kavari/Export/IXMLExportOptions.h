#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

/// docs/Kavari.Pages.xsd describes the files. The switches say what they tell beside texts and the places of words:
///
///     WriteCharAttributes             the places of characters
///     WriteExtendedCharAttributes     how certain words and characters are, and the languages of words
///     WriteCharRecognitionVariants    what else characters may be; WriteWordRecognitionVariants the same of words
///     WriteAsciiCharAttributes        all this of characters within ASCII, too
///     WriteCharacterFormatting        fonts, sizes, colours and the like
///     WriteFontStyles                 the styles of characters; WriteParagraphStyles styles and formats of paragraphs
///     WriteLogicalStructure           headings, lists, running titles and notes
///     WriteNameOfBlock                the ids that blocks have in the page's layout
///     WriteOneCharForTab              a tab as it is; otherwise four blanks
///     WriteOriginalImageCoordinates   places are those of the scan, before it was straightened or cropped
///
/// `WritePagesByElements` has no effect: a page is written as soon as it is there.
class IXMLExportOptions : public IExportFormatOptions<TXmlExportOptions> {
public:
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    /// Has no effect: the folder beside the exported file says whose they are.
    KAVARI_OPTION(VObj::CUnicodeString, NamePrefixForAdditionalFiles);
};

}  // namespace Kavari
