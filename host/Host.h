#pragma once

#include <Kavari/KeyValue.h>

#include <span>

/// The topics of the example host, each in a file of its own. What can't be done raises, before anything is changed.
namespace Host {

using CArguments = std::span<const VObj::CUnicodeString>;

/// The engine options: makes the changes KEY=VALUE, which are kept for the next run, and shows all that differ from
/// their defaults. An empty value ends the keeping.
void ChangeEngineOptions(CArguments changes);

// Document options in files. The extension says which format: "bin", "xml" or "json".

/// Loads a file, if there is one, makes the changes KEY=VALUE and profile=NAME, saves them and shows every setting.
void ChangeOptionsFile(const VObj::CUnicodeString& path, CArguments changes);
/// Shows what only the first file says, and what only the second.
void CompareOptionsFiles(const VObj::CUnicodeString& first, const VObj::CUnicodeString& second);

/// Does one thing with a document and lists its pages.
void WorkOnDocument(VObj::CUnicodeStringView folder, CArguments work);

/// Raises the host's own error for arguments that say nothing it can do.
[[noreturn]] void RefuseArgument(VObj::CUnicodeStringView argument);

/// "KEY=VALUE"; without "=" the value is empty.
Kavari::CKeyValue ReadPair(VObj::CUnicodeStringView argument);
/// Makes one change. Refuses a key that doesn't begin with the prefix or that nobody knows, and a value that it can't
/// have.
void Apply(Kavari::IKeyValueConfigurable& options, const Kavari::CKeyValue& change, VObj::CUnicodeStringView prefix);
/// "KEY=VALUE". A password is not shown.
VObj::CString ToText(const Kavari::CKeyValue& pair);
void Print(const char* prefix, const Kavari::CKeyValues& pairs);

}  // namespace Host
