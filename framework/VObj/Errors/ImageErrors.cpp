#include <VObj/Errors/ImageErrors.h>

namespace VObj {

constinit const TError<1> ERR_IMAGE_NOT_READABLE{u"ERR_IMAGE_NOT_READABLE",
                                                 u"\"%0\" is damaged, or no image that can be read."};
constinit const TError<1> ERR_IMAGE_PARTLY_DAMAGED{u"ERR_IMAGE_PARTLY_DAMAGED",
                                                   u"\"%0\" is damaged. What could be read of it is shown."};
constinit const TError<1> ERR_IMAGE_TOO_LARGE{u"ERR_IMAGE_TOO_LARGE", u"The image \"%0\" is too large."};
constinit const TError<1> ERR_IMAGE_PASSWORD_NEEDED{u"ERR_IMAGE_PASSWORD_NEEDED",
                                                    u"\"%0\" cannot be opened without its password."};
constinit const TError<0> ERR_IMAGE_CHANGE_NOT_AVAILABLE{u"ERR_IMAGE_CHANGE_NOT_AVAILABLE",
                                                         u"This change of an image is not available."};

}  // namespace VObj
