#pragma once

#include <Kavari/KeyValue.h>

#include <span>

/// The topics of the example host, each in a file of its own.
namespace Host {

using CArguments = std::span<const VObj::CUnicodeString>;

/// The engine options: makes the changes KEY=VALUE, which are kept for the next run, and shows all that differ from
/// their defaults. An empty value ends the keeping.
void ChangeEngineOptions(CArguments changes);

// Document options in files. The extension says which format: "bin", "xml" or "json".

/// Loads a file, if there is one, makes the changes KEY=VALUE and profile=NAME, saves it and prints the whole tree.
void ChangeOptionsFile(const VObj::CUnicodeString& path, CArguments changes);
/// Shows what only the first file says, and what only the second.
void CompareOptionsFiles(const VObj::CUnicodeString& first, const VObj::CUnicodeString& second);

/// Opens the document in a folder, or makes a new one, does one thing with its pages and lists them all.
void WorkOnDocument(const VObj::CUnicodeString& folder, CArguments work);

/// "KEY=VALUE"; without "=" the value is empty.
Kavari::CKeyValue ReadPair(VObj::CUnicodeStringView argument);
/// A line for each pair. Passwords are not shown.
void Print(const char* prefix, const Kavari::CKeyValues& pairs);

}  // namespace Host
