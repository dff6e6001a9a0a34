#pragma once

#include <VObj/Archive/Archive.h>

/// What of a block's merged options its result depends on, as bytes to be digested. The digests are stored with the
/// blocks, so neither the fields nor their order may change.
namespace Kavari {

class IBarcodeBlockOptions;
class IObjectsExtractionOptions;
class IOcrOptions;
class ITextBlockOptions;

enum class ESignedLanguage { Included, LeftOut };

void WriteSignature(VObj::CArchive& archive, const IOcrOptions& merged, ESignedLanguage language);
void WriteSignature(VObj::CArchive& archive, const IBarcodeBlockOptions& merged);
void WriteSignature(VObj::CArchive& archive, const IObjectsExtractionOptions& merged);
void WriteSignature(VObj::CArchive& archive, const ITextBlockOptions& merged);

}  // namespace Kavari
