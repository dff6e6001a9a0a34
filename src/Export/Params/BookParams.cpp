#include "Export/Params/CommonParams.h"
#include "Export/Params/FormatParams.h"
#include "Export/Params/PictureParamsConverter.h"

#include <Kavari/Export/IEbookExportOptions.h>
#include <Kavari/Export/IHtmlExportOptions.h>
#include <Kavari/IDocumentMetadata.h>

namespace Kavari {

Export::CHtmlParams BuildHtmlParams(const IHtmlExportOptions& options, const CExportInputs& inputs) {
    Export::CHtmlParams params;
    params.attributes = options.GetAttributes();
    params.version = options.GetExportVersion();
    if (params.version != THtmlExportVersion::Ver40) {
        params.attributes.Remove(THtmlExportOptions::AllowCss);
    }
    params.layout = options.GetExportPageFormat();
    params.partition = inputs.isOnePart ? THtmlExportPartitionMode::None : options.GetExportPartitionMode();
    params.fontSizes = options.GetFontSizeMode();
    params.encoding = options.GetEncodingType();
    params.codePage = options.GetCodePageId();
    params.sideFolder = inputs.sideFolder;
    params.writesLinks = HasLinks(inputs);
    params.pictures = {};
    if (params.attributes.Has(THtmlExportOptions::KeepPictures)) {
        params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Html);
    }
    const IDocumentMetadataWritingOptions& writing = *options.GetDocumentMetadataWritingOptions();
    params.information = BuildInformation(inputs, writing);
    if (!writing.GetAttributes().Has(TDocumentMetadataWritingOptions::DontWriteProducer)) {
        params.information.producer = inputs.options.GetDocumentMetadata()->GetProducer();
    }
    return params;
}

/// Readers of books want a nickname, or a first and a last name: whoever has only one of these is called so.
static Export::CBookAuthor BuildAuthor(const IDocumentMetadataAuthor& author) {
    Export::CBookAuthor names{author.GetFirstName(), author.GetMiddleName(), author.GetLastName(),
                              author.GetNickName()};
    if (names.nickName.empty() && (names.firstName.empty() || names.lastName.empty())) {
        VObj::CUnicodeString& only = !names.firstName.empty()  ? names.firstName
                                     : !names.lastName.empty() ? names.lastName
                                                               : names.middleName;
        names.nickName = std::exchange(only, {});
    }
    return names;
}

static VObj::CArray<Export::CBookAuthor> BuildAuthors(const IDocumentMetadata& metadata) {
    VObj::CArray<Export::CBookAuthor> authors;
    const IDocumentMetadataAuthorCollection& known = *metadata.GetAuthors();
    if (known.GetCount() == 0 && !metadata.GetAuthor().empty()) {
        authors.emplace_back().nickName = metadata.GetAuthor();
    }
    for (int32_t i = 0; i < known.GetCount(); ++i) {
        if (!known.GetAt(i)->IsEmpty()) {
            authors.push_back(BuildAuthor(*known.GetAt(i)));
        }
    }
    return authors;
}

Export::CBookParams BuildBookParams(const IEbookExportOptions& options, const CExportInputs& inputs, bool isEpub) {
    Export::CBookParams params;
    params.attributes = options.GetAttributes();
    params.fonts = options.GetFontFormattingMode();
    if (isEpub && params.fonts == TFontMode::Restricted && options.GetSaveFontSizeAndLettering()) {
        params.fonts = TFontMode::Full;
    }
    params.writesLinks = HasLinks(inputs);
    params.pictures = {};
    if (params.attributes.Has(TEbookExportOptions::KeepPictures)) {
        params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Epub);
    }
    const IDocumentMetadata& metadata = *inputs.options.GetDocumentMetadata();
    const auto omitted = options.GetDocumentMetadataWritingOptions()->GetAttributes();
    params.information = BuildInformation(inputs, *options.GetDocumentMetadataWritingOptions());
    if (params.information.title.empty() && !omitted.Has(TDocumentMetadataWritingOptions::DontWriteTitle)) {
        params.information.title = inputs.fileName;
    }
    if (!omitted.Has(TDocumentMetadataWritingOptions::DontWriteAuthor)) {
        params.authors = BuildAuthors(metadata);
    }
    if (!omitted.Has(TDocumentMetadataWritingOptions::DontWriteProducer)) {
        params.information.producer = metadata.GetProducer().empty() ? GetProgramName() : metadata.GetProducer();
    }
    if (isEpub) {
        params.version = options.GetEpubVersion();
        params.layout = options.GetLayoutMode();
        params.embeddedFonts = options.GetEmbedFont() ? BuildDocumentFonts(inputs) : nullptr;
    }
    return params;
}

}  // namespace Kavari
