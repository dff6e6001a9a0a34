#include <VObj/Errors/FontErrors.h>

namespace VObj {

constinit const TError<1> ERR_FONT_NOT_EMBEDDABLE{
    u"ERR_FONT_NOT_EMBEDDABLE", u"The maker of the font \"%0\" does not allow it to be embedded in documents."};
constinit const TError<1> ERR_FONT_DAMAGED{u"ERR_FONT_DAMAGED", u"The font \"%0\" is damaged."};

}  // namespace VObj
