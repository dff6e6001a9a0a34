#include <VObj/Modules/Module.h>

int main() {
    return 0;
}
