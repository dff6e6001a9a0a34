#pragma once

#include <TextLayout/StyleNames.h>
