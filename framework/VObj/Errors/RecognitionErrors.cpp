#include <VObj/Errors/RecognitionErrors.h>

namespace VObj {

constinit const TError<2> ERR_RECOGNIZER_NO_MODEL{
    u"ERR_RECOGNIZER_NO_MODEL", u"Texts in %0 cannot be recognised: the package \"%1\" is not installed."};
constinit const TError<1> ERR_RECOGNIZER_UNKNOWN_LANGUAGE{u"ERR_RECOGNIZER_UNKNOWN_LANGUAGE",
                                                          u"Texts in %0 cannot be recognised."};
constinit const TError<0> ERR_RECOGNIZER_NO_LANGUAGE{u"ERR_RECOGNIZER_NO_LANGUAGE",
                                                     u"No language was chosen to recognise texts in."};
constinit const TError<0> ERR_RECOGNITION_FAILED{u"ERR_RECOGNITION_FAILED", u"The page cannot be recognised."};
constinit const TError<2> ERR_PARAMS_SCRIPT_LINE{
    u"ERR_PARAMS_SCRIPT_LINE",
    u"Line %0 of the script for recognition parameters is none that the recogniser can follow: \"%1\"."};

}  // namespace VObj
