#pragma once

#include <string_view>

/// What every presentation must have, though no page needs it: colours and fonts, and a master and a layout that the
/// slides are made from. Both know a title and nothing else.
namespace OcrExport {

constexpr std::string_view SlideNamespaces =
    " xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' "
    "xmlns:r='http://schemas.openxmlformats.org/officeDocument/2006/relationships' "
    "xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main'";

constexpr std::string_view ShapesHead =
    "<p:nvGrpSpPr><p:cNvPr id='1' name=''/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>";

constexpr std::string_view SlideTheme =
    "<a:theme xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' name='Pages'><a:themeElements>"
    "<a:clrScheme name='Pages'><a:dk1><a:srgbClr val='000000'/></a:dk1><a:lt1><a:srgbClr val='FFFFFF'/></a:lt1>"
    "<a:dk2><a:srgbClr val='404040'/></a:dk2><a:lt2><a:srgbClr val='E0E0E0'/></a:lt2>"
    "<a:accent1><a:srgbClr val='4060A0'/></a:accent1><a:accent2><a:srgbClr val='A04040'/></a:accent2>"
    "<a:accent3><a:srgbClr val='40A060'/></a:accent3><a:accent4><a:srgbClr val='A08040'/></a:accent4>"
    "<a:accent5><a:srgbClr val='8040A0'/></a:accent5><a:accent6><a:srgbClr val='40A0A0'/></a:accent6>"
    "<a:hlink><a:srgbClr val='0000FF'/></a:hlink><a:folHlink><a:srgbClr val='800080'/></a:folHlink></a:clrScheme>"
    "<a:fontScheme name='Pages'>"
    "<a:majorFont><a:latin typeface='Arial'/><a:ea typeface=''/><a:cs typeface=''/></a:majorFont>"
    "<a:minorFont><a:latin typeface='Arial'/><a:ea typeface=''/><a:cs typeface=''/></a:minorFont></a:fontScheme>"
    "<a:fmtScheme name='Pages'><a:fillStyleLst><a:solidFill><a:schemeClr val='phClr'/></a:solidFill>"
    "<a:solidFill><a:schemeClr val='phClr'/></a:solidFill><a:solidFill><a:schemeClr val='phClr'/></a:solidFill>"
    "</a:fillStyleLst><a:lnStyleLst><a:ln w='6350'><a:solidFill><a:schemeClr val='phClr'/></a:solidFill></a:ln>"
    "<a:ln w='12700'><a:solidFill><a:schemeClr val='phClr'/></a:solidFill></a:ln>"
    "<a:ln w='19050'><a:solidFill><a:schemeClr val='phClr'/></a:solidFill></a:ln></a:lnStyleLst>"
    "<a:effectStyleLst><a:effectStyle><a:effectLst/></a:effectStyle><a:effectStyle><a:effectLst/></a:effectStyle>"
    "<a:effectStyle><a:effectLst/></a:effectStyle></a:effectStyleLst>"
    "<a:bgFillStyleLst><a:solidFill><a:schemeClr val='phClr'/></a:solidFill>"
    "<a:solidFill><a:schemeClr val='phClr'/></a:solidFill><a:solidFill><a:schemeClr val='phClr'/></a:solidFill>"
    "</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>";

/// The place of the title, as wide as most slides are.
constexpr std::string_view TitlePlace =
    "<p:sp><p:nvSpPr><p:cNvPr id='2' name='Title'/><p:cNvSpPr><a:spLocks noGrp='1'/></p:cNvSpPr>"
    "<p:nvPr><p:ph type='title'/></p:nvPr></p:nvSpPr><p:spPr><a:xfrm><a:off x='457200' y='274638'/>"
    "<a:ext cx='6400800' cy='914400'/></a:xfrm><a:prstGeom prst='rect'><a:avLst/></a:prstGeom></p:spPr>"
    "<p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:endParaRPr/></a:p></p:txBody></p:sp>";

constexpr std::string_view SlideMasterLook = "<p:bg><p:bgRef idx='1001'><a:schemeClr val='bg1'/></p:bgRef></p:bg>";

constexpr std::string_view SlideMasterEnd =
    "<p:clrMap bg1='lt1' tx1='dk1' bg2='lt2' tx2='dk2' accent1='accent1' accent2='accent2' accent3='accent3' "
    "accent4='accent4' accent5='accent5' accent6='accent6' hlink='hlink' folHlink='folHlink'/>"
    "<p:sldLayoutIdLst><p:sldLayoutId id='2147483649' r:id='r1'/></p:sldLayoutIdLst>";

constexpr std::string_view SlideLayoutEnd = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";

}  // namespace OcrExport
