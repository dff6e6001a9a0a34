#pragma once

#include <Kavari/IDocument.h>
#include <Kavari/KeyValue.h>

#include <span>

/// The topics of the example host, each in a file of its own. What can't be done raises, before anything is changed.
namespace Host {

using CArguments = std::span<const VObj::CUnicodeString>;

/// Sets the engine options as earlier runs have left them.
void UseEngineOptions();
/// The engine options: makes the changes KEY=VALUE, which are kept for the next run, and shows all that differ from
/// their defaults. An empty value ends the keeping.
void ChangeEngineOptions(CArguments changes);

// Document options in files. The extension says which format: "bin", "xml" or "json".

/// Loads a file, if there is one, makes the changes KEY=VALUE and profile=NAME, saves them and shows what they changed.
/// Without changes it shows every setting, and for "languages" the names of all languages.
void ChangeOptionsFile(const VObj::CUnicodeString& path, CArguments changes);
/// Shows what only the first file says, and what only the second.
void CompareOptionsFiles(const VObj::CUnicodeString& first, const VObj::CUnicodeString& second);

/// Reads a small page that comes along, and tells what to try next.
void ShowSample();

// The pages of a document. To show them, they must be held.

/// Reads pages, several at a time in worker processes, and shows how it goes and what went wrong. Ctrl-C ends it.
void Recognize(Kavari::IDocument& document, const Kavari::CDocumentPagesArray& pages);
/// Headings and items of lists as in Markdown, once the page is synthesised; rows of tables as lines.
void ShowText(Kavari::IDocumentPage& page);
/// Each with its place, from left to bottom, and how certain its least certain letter is.
void ShowWords(Kavari::IDocumentPage& page);

/// Finds out which texts are headings, lists and so on, and what they are set in. Ctrl-C ends it.
void Synthesize(Kavari::IDocument& document, const Kavari::CDocumentPagesArray& pages);
/// With how many paragraphs of these pages have each.
void ShowStyles(Kavari::IDocument& document, const Kavari::CDocumentPagesArray& pages);

/// Writes a file, or one for each page; the end of its name says the format. Shows which files it has made. Ctrl-C
/// leaves everything as it was.
void Export(Kavari::IDocument& document, const Kavari::CDocumentPagesArray& pages, const VObj::CUnicodeString& file,
            bool isEach);
/// Writes the PDF file that the pages come from, with their texts in it.
void Inject(Kavari::IDocument& document, const Kavari::CDocumentPagesArray& pages, const VObj::CUnicodeString& file);

// Pages on their way from one document to another

/// Writes a file with all that is known of the pages, and of their sources. Only its owner can read it.
void Pack(Kavari::IDocument& document, const Kavari::CDocumentPagesArray& pages, const VObj::CUnicodeString& path);
/// Fills a document that has no pages from such a file, or leaves it empty.
void Unpack(Kavari::IDocument& document, const VObj::CUnicodeString& path);

// Pictures of pages

/// Makes pages from files, or from all in a folder, and tells how it goes. What can't be added is passed over, and an
/// error in the end.
void AddFiles(Kavari::IDocument& document, CArguments files);
/// "rotate 90 deskew undo": one after the other; "undo" takes back the one before it. The page must be held.
void EditPicture(Kavari::IDocumentPage& page, CArguments edits);
/// In the format that the extension says.
void SavePreview(Kavari::IDocumentPage& page, const VObj::CUnicodeString& path);
/// What was done to the page, and by whom.
void ShowHistory(Kavari::IDocumentPage& page);

/// Does one thing with a document and lists its pages.
void WorkOnDocument(VObj::CUnicodeStringView folder, CArguments work);

/// Raises the host's own error for arguments that say nothing it can do.
[[noreturn]] void RefuseArgument(VObj::CUnicodeStringView argument);
/// The same for the name of a file that ends with none of these.
[[noreturn]] void RefuseEnding(const VObj::CUnicodeString& file, const VObj::CArray<VObj::CUnicodeString>& known);

/// As this host spells it: "recognise" for "recognize".
VObj::CUnicodeString ReadVerb(VObj::CUnicodeStringView argument);
/// "KEY=VALUE"; without "=" the value is empty.
Kavari::CKeyValue ReadPair(VObj::CUnicodeStringView argument);
/// Makes one change. False for a key that doesn't begin with the prefix or that nobody knows, and for a value that it
/// can't have.
bool Apply(Kavari::IKeyValueConfigurable& options, const Kavari::CKeyValue& change, VObj::CUnicodeStringView prefix);
/// "KEY=VALUE". A password is not shown.
VObj::CString ToText(const Kavari::CKeyValue& pair);
void Print(const char* prefix, const Kavari::CKeyValues& pairs);

}  // namespace Host
