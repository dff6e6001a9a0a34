#pragma once

#include "Document/Pages/PageArrays.h"

#include <Export/IExporter.h>
#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IProcessingCallback.h>

/// From the options of a document to the parameters of its exporters. Each format has a function that reads its options
/// from top to bottom, in ...Params.cpp; ExportParamsCreator.h chooses among them. What several formats say alike is
/// built by CommonParams.h and PictureParamsConverter.h. Options that contradict each other raise errors for users.
namespace Kavari {

class ITrackChangesIntroPage;

/// What the parameters of one file are built from. Nothing of it is kept.
struct CExportInputs {
    const IDocumentOptions& options;
    const IDocumentDebugOptions& debugOptions;
    /// In the order of the file.
    const CBatchPagesArray& pages;
    /// Of the PDF files that the document's pages come from.
    VObj::CArray<VObj::CUnicodeString> pdfFontNames = {};
    /// Without folder and extension.
    VObj::CUnicodeString fileName = {};
    /// The name of the folder beside the file.
    VObj::CUnicodeString sideFolder = {};
    /// Text and more must stay in one file.
    bool isOnePart = false;
    // All may be null. What the host covers must not be named.
    Export::IPaintedOverRegionsCallback* covers = nullptr;
    IProcessingCallback* callback = nullptr;
    ITrackChangesIntroPage* introPage = nullptr;
};

}  // namespace Kavari
