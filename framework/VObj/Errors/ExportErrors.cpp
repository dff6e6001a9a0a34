#include <VObj/Errors/ExportErrors.h>

namespace VObj {

constinit const TError<2> ERR_EXPORT_NOT_POSSIBLE{u"ERR_EXPORT_NOT_POSSIBLE", u"%0 cannot be written: %1"};
constinit const TError<1> ERR_EXPORT_HIDDEN_OUTSIDE_PAGE{
    u"ERR_EXPORT_HIDDEN_OUTSIDE_PAGE", u"What is to be hidden on page %0 lies partly outside the page."};
constinit const TError<1> ERR_EXPORT_NO_FONTS{u"ERR_EXPORT_NO_FONTS",
                                              u"There are no fonts to write texts with. Install the package \"%0\"."};
constinit const TError<2> ERR_EXPORT_NO_PROGRAM{
    u"ERR_EXPORT_NO_PROGRAM", u"This format needs the program \"%0\", which is missing. Install the package \"%1\"."};
constinit const TError<2> ERR_EXPORT_PROGRAM_FAILED{u"ERR_EXPORT_PROGRAM_FAILED", u"The program \"%0\" has failed: %1"};
constinit const TError<2> ERR_EXPORT_PAGE_FAILED{u"ERR_EXPORT_PAGE_FAILED", u"Page %0 could not be exported: %1"};

}  // namespace VObj
