#include "Document/Pages/PageNotifications.h"
#include "Document/NotBuiltYet.h"
#include "Document/Page/BatchPage.h"

namespace Kavari {

void CPageNotifications::Flush() {
    NotBuiltYet();
}

}  // namespace Kavari
