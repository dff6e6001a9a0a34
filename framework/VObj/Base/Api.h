#pragma once

/// Marks what the framework's shared library offers to the modules built on it.
#define VOBJ_API __attribute__((visibility("default")))
