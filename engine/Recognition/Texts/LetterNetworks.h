#pragma once

#include <vector>

namespace Recognition {

/// Reads the file of a model for an engine; false if it can't be read. The folder "Kavari.Letters" beside this module
/// has networks that know worn and rough print better than those of some models: they take their place. Other models
/// come as they are. Raises nothing, since the engine lets no exception pass.
bool ReadModel(const char* path, std::vector<char>* content) noexcept;

/// Whether that folder has the models "marks" and "signs". Without the folder, pages are read as the models of their
/// languages can.
bool HasNetworksForSigns();

/// A file of that folder that is no model; empty without it.
std::vector<char> ReadNetwork(const char* name);

}  // namespace Recognition
