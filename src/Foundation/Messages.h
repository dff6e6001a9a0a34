#pragma once

#include <VObj/Errors/Messages.h>

/// Everything that the library tells users: one line for each id, with its English text. A line
/// makes the id's object, whose type says how many texts fill the places "%0", "%1" and "%2".
///
///     VObj::GenerateCheck(ERR_KV_BATCH_DAMAGED, folder);
///     warnings.Add(MSG_KV_TIP_TOO_MANY_BASE_LANGUAGES.SubstParam(VObj::UnicodeStr(count)));
///
/// The comments say what fills the places where the text does not.
namespace Kavari {

#define KAVARI_ERROR(id, text)                                      \
    inline constexpr VObj::TError<VObj::CountPlaces(u"" text)> id { \
        u"" #id, u"" text                                           \
    }
#define KAVARI_MESSAGE(id, text)                                      \
    inline constexpr VObj::TMessage<VObj::CountPlaces(u"" text)> id { \
        u"" #id, u"" text                                             \
    }

// Errors of no one kind. %0 is the whole text, or that of the message nobody listened to.
KAVARI_ERROR(ERR_KV_GENERIC_TEXT_ERROR, "%0");
KAVARI_ERROR(ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK, "A page could not be processed: %0");

// Documents. %0 is the document's folder or its header file, %1 the name of the host program.
KAVARI_ERROR(ERR_KV_BATCH_DAMAGED, "The document \"%0\" is damaged.");
KAVARI_ERROR(ERR_KV_BAD_BATCH_HEADER, "The document header \"%0\" is damaged.");
KAVARI_ERROR(ERR_CANT_ACCEESS_BATCH_HEADER, "The header of the document \"%0\" cannot be opened.");
KAVARI_ERROR(ERR_KV_BATCH_CANNOT_BE_WRITTEN,
             "The document \"%0\" cannot be opened where it cannot be written. Copy its folder and open the copy.");
KAVARI_ERROR(ERR_KV_BATCH_FOLDER_BUSY, "The document \"%0\" is in use by another copy of %1.");
KAVARI_ERROR(ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED, "The document \"%0\" is open elsewhere. Close it there first.");
KAVARI_ERROR(ERR_KV_STD_BATCH_USED_BY_ANOTHER_PL_COPY, "The document \"%0\" is already open in another copy of %1.");
KAVARI_ERROR(ERR_KV_BATCH_CREATED_BY_NEWER_PL_VERSION, "The document \"%0\" was saved by a newer version.");
KAVARI_ERROR(ERR_KV_BATCH_NOT_SUPPORTED, "The document was saved by a version that is no longer supported.");
KAVARI_ERROR(ERR_KV_CONVERT_FROM_OLD_VERSION,
             "The document \"%0\" was saved by an older version and must be converted first.");
KAVARI_ERROR(ERR_KV_BATCH_USED_BY_OLDER_PL_VERSION,
             "The document \"%0\" was saved by an older version and is open elsewhere. Close it there first.");
KAVARI_ERROR(ERR_KV_DOCUMENT_GLOBAL_DATA_STORAGE_IS_LOCKED,
             "The data that all pages of the document share are in use elsewhere.");
// %0 is the file of its options.
KAVARI_ERROR(ERR_KV_DAMAGED_OPTIONS_KEPT, "\"%0\" was replaced, since it could not be read. It is kept as \"%1\".");
KAVARI_MESSAGE(MSG_KV_BATCH_FOLDER_BUSY_QUESTION,
               "The document \"%0\" is in use by another copy of %1. Do you want to try again?");
KAVARI_MESSAGE(MSG_KV_BATCH_BUSY_QUESTION, "\"%0\" is in use by another copy of %1. Do you want to keep waiting?");

// Pages.
KAVARI_ERROR(ERR_KV_SOME_PAGES_ARE_DELETED, "Some of the pages have been deleted.");
// %0 is the name of the host program.
KAVARI_ERROR(ERR_KV_SOME_PAGES_ARE_LOCKED, "Some of the pages are in use by another task or copy of %0.");
KAVARI_ERROR(ERR_KV_CANT_RENUMBER_PAGES, "The pages cannot be renumbered: two of them would have the same number.");
KAVARI_ERROR(ERR_KV_INVALID_NEW_PAGE_NUMBER, "%0 is not a page number. Page numbers go from 1 to 99999999.");
KAVARI_ERROR(ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION, "The page was saved by a newer version.");
KAVARI_MESSAGE(MSG_KV_RESOLUTION_WAS_CORRECTED, "The resolution of the page image was corrected.");
KAVARI_MESSAGE(MSG_KV_IMAGE_HASNT_DESKEWED,
               "The page image was not straightened, so its text may be recognised less well.");
KAVARI_MESSAGE(MSG_KV_CANNOT_PROCESS_BW_PAGE,
               "The page was left as it is, because its image has no colours to work on.");

// Option profiles.
KAVARI_ERROR(ERR_KV_INVALID_OPTION_PROFILES_FILE_PATH, "The file of option profiles \"%0\" cannot be read.");
KAVARI_ERROR(ERR_KV_NO_PROFILES, "The file of option profiles \"%0\" is empty.");
KAVARI_ERROR(ERR_KV_INVALID_PROFILES_ELEMENT, "The file of option profiles lacks the element \"%0\".");
KAVARI_ERROR(ERR_KV_INVALID_PROFILE_NAME, "There is no option profile \"%0\". These are available: %1.");
KAVARI_ERROR(ERR_KV_INVALID_PROFILES_HIERARCHY,
             "The option profile \"%0\", which others are based on, does not exist.");
KAVARI_ERROR(ERR_KV_TOO_DEEP_PROFILES_HIERARCHY,
             "The option profile \"%0\" is based on too many others: more than %1 in a row.");

// Languages. %0 lists names.
KAVARI_ERROR(ERR_KV_LANGUAGE_NOT_SUPPORTED, "These languages are not supported: %0.");

// Block files.
KAVARI_ERROR(ERR_KV_BAD_BLOCKS_FILE, "\"%0\" is not a file of blocks, or it is damaged.");
KAVARI_MESSAGE(MSG_KV_BLOCKS_OUT_OF_LAYOUT, "Some blocks reached beyond the page and were cut off.");

// Text layers in PDF files. %0 and %1 are page numbers.
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_SOURCE_NOT_PDF, "Page %0 does not come from a PDF file.");
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_NO_SOURCE_DATA, "The PDF file that page %0 comes from is not available.");
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_PAGES_FROM_DIFFERENT_SOURCES, "Pages %0 and %1 come from different PDF files.");
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_PAGES_NOT_DISTINCT, "Page %0 of the PDF file was selected more than once.");
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_SAME_FILE_FOR_SAVE,
             "The PDF file cannot replace the file that it is made from. Choose another name.");
// %0 is the file's path.
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_SOURCE_NOT_OPEN,
             "The PDF file \"%0\" cannot be opened. It is damaged, or its password is not known.");
KAVARI_ERROR(ERR_KV_INJECTTEXTPROC_NO_SUCH_PAGE, "The PDF file has no page %0.");
KAVARI_MESSAGE(MSG_KV_INJECTTEXTPROC_SIGNATURE_ENDS,
               "The PDF file was signed. Its signature does not hold for the file with the text.");
// %0 are the numbers of the pages.
KAVARI_MESSAGE(MSG_KV_INJECTTEXTPROC_SHOWS_ERASED,
               "The PDF file still shows what was painted over on these pages: %0. Export them to hide it.");

// Tips for better results on a page.
KAVARI_MESSAGE(MSG_KV_TIP_NO_RECOGNIZABLE_BLOCKS_FOUND, "Nothing to recognise was found on the page.");
// %0 is the resolution, here and in the next two.
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_TOO_LOW,
               "The image resolution (%0) is too low. Scan the page with a higher one.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_TOO_HIGH,
               "The image resolution (%0) is too high. Scan the page with a lower one.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_SUSPICIOUS, "The image resolution (%0) is probably wrong.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_TOO_LOW_SCREENSHOT, "The resolution of the screenshot is too low.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_TOO_HIGH_SCREENSHOT, "The resolution of the screenshot is too high.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_LOW_FOR_TINY_TEXT_PHOTO,
               "The text is too small. Take the photo from a shorter distance.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_LOW_FOR_TINY_TEXT_SCANNED,
               "The text is too small. Scan the page with a higher resolution.");
KAVARI_MESSAGE(MSG_KV_TIP_RESOLUTION_IS_LOW_FOR_TINY_TEXT_SCREENSHOT,
               "The text is too small. Enlarge it before you take the screenshot.");
KAVARI_MESSAGE(MSG_KV_TIP_BRIGHTNESS_IS_TOO_LOW, "The image is too dark. Scan the page with a higher brightness.");
KAVARI_MESSAGE(MSG_KV_TIP_BRIGHTNESS_IS_TOO_HIGH, "The image is too bright. Scan the page with a lower brightness.");
KAVARI_MESSAGE(MSG_KV_TIP_BRIGHTNESS_IS_TOO_LOW_SCREENSHOT, "The screenshot is too dark.");
KAVARI_MESSAGE(MSG_KV_TIP_BRIGHTNESS_IS_TOO_HIGH_SCREENSHOT, "The screenshot is too bright.");
KAVARI_MESSAGE(MSG_KV_TIP_PROBABLY_IMAGE_IS_INVERTED, "Dark and light are probably reversed in the image.");
KAVARI_MESSAGE(MSG_KV_TIP_PROBABLY_TEXT_TYPE_IS_INCORRECT, "The chosen text type is probably wrong.");
KAVARI_MESSAGE(MSG_KV_TIP_PROBABLY_TEXT_TYPE_IS_INCORRECT_MATRIX,
               "The text was probably not printed by a dot-matrix printer. Choose another text type.");
KAVARI_MESSAGE(MSG_KV_TIP_PROBABLY_TEXT_TYPE_IS_INCORRECT_TYPEWRITER,
               "The text was probably not written on a typewriter. Choose another text type.");
KAVARI_MESSAGE(MSG_KV_TIP_PROBABLY_LANGUAGE_IS_INCORRECT,
               "The text is probably in another language than the chosen one.");
// %0 is their number, here and in the next.
KAVARI_MESSAGE(MSG_KV_TIP_TOO_MANY_BASE_LANGUAGES,
               "%0 languages are chosen. The text is recognised better with fewer.");
KAVARI_MESSAGE(MSG_KV_TIP_TOO_MANY_BASE_LANGUAGES_FOR_DETECTION,
               "%0 languages are chosen to detect the right ones from. Detection works better with fewer.");
KAVARI_MESSAGE(MSG_KV_TIP_TOO_MANY_LANGUAGES_DETECTED, "Too many languages were detected: %0.");
KAVARI_MESSAGE(MSG_KV_TIP_LANGUAGE_DETECTION_UNCERTAIN,
               "The detected language may be wrong. Choose the language of the text yourself.");
// %0 is what cannot be detected.
KAVARI_MESSAGE(MSG_KV_TIP_FAST_DETECTION_NOT_SUPPORTED, "Fast detection is not available for %0.");
KAVARI_MESSAGE(MSG_KV_TIP_USER_PATTERN_IS_NOT_TRAINED, "The user pattern \"%0\" has not been trained.");
KAVARI_MESSAGE(MSG_KV_TIP_USER_PATTERN_IS_TRAINED_FOR_DIFFERENT_RESOLUTION,
               "The user pattern \"%0\" was trained with another image resolution.");
// %0 is the reason.
KAVARI_MESSAGE(MSG_KV_TIP_ERROR_WHEN_USING_DOCUMENT_AUX_DATA,
               "The text that the source file holds could not be used: %0");
KAVARI_MESSAGE(MSG_KV_TIP_CANNOT_ANALYZE_TABLE,
               "The rows and columns of a table could not be found. Draw them yourself.");
KAVARI_MESSAGE(MSG_KV_TIP_NO_TABLES_OR_PICTURES_FOR_CAPTION,
               "There is no table or picture that the caption \"%0\" belongs to.");
KAVARI_MESSAGE(MSG_KV_TIP_SKEWED_LAYOUT_DETECTED_BUT_CANT_BE_CORRECTLY_CREATED,
               "The text of the page is slanted and cannot be laid out exactly as it was.");
KAVARI_MESSAGE(MSG_KV_TIP_DOCUMENT_IS_HUGE, "The document is very large. Processing it may take long.");
KAVARI_MESSAGE(MSG_KV_SYNTHESIS_TIP_ALL_SELECTED_FONTS_HAVE_MISSING_SYMBOLS,
               "None of the chosen fonts has all the characters of the text.");

// Names of text styles: a role, with a level or a number where there are several...
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE, "%0");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE_LEVEL, "%0 %1");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE_NUMBER, "%0 (%1)");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_TEMPLATE_ROLE_LEVEL_NUMBER, "%0 %1 (%2)");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_TEXT, "Body text");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_TEXT, "Table text");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_HEADING, "Heading");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_HEADING_NUMBER, "Heading number");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_HEADING, "Table heading");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_PICTURE_CAPTION, "Picture caption");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_CAPTION, "Table caption");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_TABLE_OF_CONTENTS, "Table of contents");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_FOOTNOTE, "Footnote");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_ENDNOTE, "Endnote");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_RUNNING_TITLE, "Header or footer");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_BARCODE, "Barcode");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_GARBAGE, "Stray marks");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_NAME_BY_ROLE_OTHER, "Other text");
// ... and what a part of the text changes in its style. Sizes and distances are in points.
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_NAME, "%0");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_SIZE, "%0 pt");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_BOLD, "bold");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_NOT_BOLD, "not bold");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_ITALIC, "italic");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_NOT_ITALIC, "not italic");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_SMALL_CAPS, "small capitals");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_NOT_SMALL_CAPS, "no small capitals");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_SPACING, "spacing %0 pt");
KAVARI_MESSAGE(MSG_KV_FONT_STYLE_MODIFER_SCALING, "width %0%");

// Synthesis and export. Where %0 stands for pages, it lists their numbers and ranges.
KAVARI_MESSAGE(MSG_KV_SOME_PAGES_ARE_LOCKED_SYNTHESIS, "These pages are in use elsewhere and were left out: %0.");
KAVARI_MESSAGE(MSG_KV_SOME_PAGES_WAS_SKIPPED, "Pages %0 were left out: %1");
KAVARI_MESSAGE(MSG_KV_TOO_MANY_EXPORT_ERRORS, "There were too many errors. The export was stopped.");
KAVARI_MESSAGE(MSG_KV_PAGE_WITHOUT_SOURCE_NAME,
               "These pages do not come from a file, so their files have names of their own: %0.");
KAVARI_MESSAGE(MSG_KV_PAGES_NOT_RECOGNIZED_IN_NO_FILE,
               "These pages were never recognised and are in no file: %0.");
// Names the file of page %0.
KAVARI_MESSAGE(MSG_KV_SCREENSHOT_IMAGE_NAME, "Screenshot %0");
KAVARI_ERROR(ERR_KV_NO_VALID_PAGES_SELECTED, "There are no pages to save.");
KAVARI_ERROR(ERR_KV_FILE_FORMAT_IS_NOT_AVAILABLE, "Files cannot be saved in this format.");
KAVARI_ERROR(ERR_KV_FILE_FORMAT_HOLDS_ONE_PAGE,
             "A file in this format holds one page only. Save each page as a file of its own.");
// %0 is the folder.
KAVARI_ERROR(ERR_KV_EXPORT_INTO_DOCUMENT,
             "Files cannot be saved in the folder \"%0\", which belongs to the document.");
KAVARI_ERROR(ERR_KV_EXPORT_PAGES_NOT_RECOGNIZED,
             "These pages have no text, since they were never recognised. Recognise them first.");
KAVARI_MESSAGE(MSG_KV_EXPORT_WITHOUT_TEXT, "The pages were never recognised. The file shows their images only.");
KAVARI_MESSAGE(MSG_KV_EXPORT_PAGES_WITHOUT_TEXT, "These pages were never recognised and have no text: %0.");
KAVARI_ERROR(ERR_KV_EXPORT_BAD_RESOLUTION, "The resolution of pictures must be 1 dot per inch or more.");
KAVARI_ERROR(ERR_KV_EXPORT_TEXT_COLORS_CONTRADICT,
             "The text of a page cannot be written both in one colour and in several.");
KAVARI_ERROR(ERR_KV_EXPORT_ATTACHMENTS_NEED_PDFA3,
             "Electronic invoices, and attachments in PDF/A files, need the version PDF/A-3.");
KAVARI_ERROR(ERR_KV_EXPORT_METADATA_NEED_PDF14, "XMP metadata need PDF 1.4 or later.");
KAVARI_MESSAGE(MSG_KV_EXPORT_PDFA_IS_NOT_ENCRYPTED,
               "PDF/A files cannot be encrypted. The file is open to everybody.");
KAVARI_MESSAGE(MSG_KV_EXPORT_RESTRICTIONS_NEED_PASSWORD,
               "Without an owner password, whoever opens the file may do everything with it.");
KAVARI_ERROR(ERR_KV_SOURCE_IMAGE_DOC_NOT_EXIST, "The image of a page is missing.");
KAVARI_ERROR(ERR_KV_PORTABLE_DOCUMENT_REACHED_LIMIT, "The pages take more than the allowed %0 MB.");
// A warning. %0 are the numbers of the pages.
KAVARI_ERROR(ERR_KV_PORTABLE_DOCUMENT_SHOWS_ERASED,
             "The file that the pages come from goes along, and still shows what was painted over on these: %0.");

// Remarks of the export modules. %0 is a font.
KAVARI_MESSAGE(MSG_EXP_FONT_FACE_NOT_FOUND, "The font \"%0\" is missing, or the options don't allow it.");
KAVARI_MESSAGE(MSG_EXP_PDF_FONT_EMBEDDING_PROHIBITED, "The font \"%0\" may not be embedded in PDF files.");
KAVARI_MESSAGE(MSG_EXP_EVENT_PDF_FONT_NOT_CONTAIN_ALL_REQUIRED_CHARS,
               "The font \"%0\" lacks some characters of the text.");
KAVARI_MESSAGE(MSG_EXP_EVENT_PDF_BAD_PAGE_SIZE, "A page is larger or smaller than PDF files allow.");
KAVARI_MESSAGE(MSG_EXP_EVENT_PDF_NO_TITLE, "The PDF document has no title.");
KAVARI_MESSAGE(MSG_EXP_EVENT_PDF_NO_LANGUAGE, "The language of the PDF document is not given.");
KAVARI_MESSAGE(MSG_EXP_EVENT_RTF_PAGE_TOO_BIG, "A page is larger than RTF files allow.");
KAVARI_MESSAGE(MSG_EXP_EBOOK_NO_AUTHORS_PROVIDED, "The e-book has no author.");
KAVARI_MESSAGE(MSG_EXP_XLS_TOO_MANY_ROWS_TABLE_TRUNCATED,
               "A table has more rows than XLS files allow. The last ones were left out.");
KAVARI_MESSAGE(MSG_EXP_XLSX_TOO_MANY_ROWS_TABLE_TRUNCATED,
               "A table has more rows than XLSX files allow. The last ones were left out.");

// Image formats, as file dialogs name them.
KAVARI_MESSAGE(MSG_KV_IMG_UNKNOWN_IMAGE_FORMAT, "Unknown image format");
KAVARI_MESSAGE(MSG_KV_IMG_BMP_OPEN_DESCRIPTION, "BMP");
KAVARI_MESSAGE(MSG_KV_IMG_DCX_OPEN_DESCRIPTION, "DCX");
KAVARI_MESSAGE(MSG_KV_IMG_DJVU_OPEN_DESCRIPTION, "DjVu");
KAVARI_MESSAGE(MSG_KV_IMG_GIF_OPEN_DESCRIPTION, "GIF");
KAVARI_MESSAGE(MSG_KV_IMG_JBIG2_OPEN_DESCRIPTION, "JBIG2");
KAVARI_MESSAGE(MSG_KV_IMG_JPEG_OPEN_DESCRIPTION, "JPEG");
KAVARI_MESSAGE(MSG_KV_IMG_JPEG2K_OPEN_DESCRIPTION, "JPEG 2000");
KAVARI_MESSAGE(MSG_KV_IMG_PCX_OPEN_DESCRIPTION, "PCX");
KAVARI_MESSAGE(MSG_KV_IMG_PDF_OPEN_DESCRIPTION, "PDF");
KAVARI_MESSAGE(MSG_KV_IMG_PNG_OPEN_DESCRIPTION, "PNG");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_OPEN_DESCRIPTION, "TIFF");
KAVARI_MESSAGE(MSG_KV_IMG_WDP_OPEN_DESCRIPTION, "HD Photo");
KAVARI_MESSAGE(MSG_KV_IMG_XPS_OPEN_DESCRIPTION, "XPS");
KAVARI_MESSAGE(MSG_KV_IMG_PDF_FORMAT, "PDF");
KAVARI_MESSAGE(MSG_KV_IMG_JBIG2_SAVE_DESCRIPTION, "JBIG2, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_BMP_BW_UNCOMPRESSED_SAVE_DESCRIPTION, "BMP, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_BMP_GRAY_UNCOMPRESSED_SAVE_DESCRIPTION, "BMP, grey");
KAVARI_MESSAGE(MSG_KV_IMG_BMP_COLOR_UNCOMPRESSED_SAVE_DESCRIPTION, "BMP, colour");
KAVARI_MESSAGE(MSG_KV_IMG_DCX_BW_PACKBITS_SAVE_DESCRIPTION, "DCX, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_DCX_GRAY_PACKBITS_SAVE_DESCRIPTION, "DCX, grey");
KAVARI_MESSAGE(MSG_KV_IMG_DCX_COLOR_PACKBITS_SAVE_DESCRIPTION, "DCX, colour");
KAVARI_MESSAGE(MSG_KV_IMG_DJVU_BW_SAVE_DESCRIPTION, "DjVu, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_DJVU_GRAY_SAVE_DESCRIPTION, "DjVu, grey");
KAVARI_MESSAGE(MSG_KV_IMG_DJVU_COLOR_SAVE_DESCRIPTION, "DjVu, colour");
KAVARI_MESSAGE(MSG_KV_IMG_GIF_BW_LZW_SAVE_DESCRIPTION, "GIF, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_GIF_GRAY_LZW_SAVE_DESCRIPTION, "GIF, grey");
KAVARI_MESSAGE(MSG_KV_IMG_GIF_COLOR_LZW_SAVE_DESCRIPTION, "GIF, colour");
KAVARI_MESSAGE(MSG_KV_IMG_JPEG_GRAY_JFIF_SAVE_DESCRIPTION, "JPEG, grey");
KAVARI_MESSAGE(MSG_KV_IMG_JPEG_COLOR_JFIF_SAVE_DESCRIPTION, "JPEG, colour");
KAVARI_MESSAGE(MSG_KV_IMG_JPEG2K_GRAY_SAVE_DESCRIPTION, "JPEG 2000, grey");
KAVARI_MESSAGE(MSG_KV_IMG_JPEG2K_COLOR_SAVE_DESCRIPTION, "JPEG 2000, colour");
KAVARI_MESSAGE(MSG_KV_IMG_PCX_BW_PACKBITS_SAVE_DESCRIPTION, "PCX, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_PCX_GRAY_PACKBITS_SAVE_DESCRIPTION, "PCX, grey");
KAVARI_MESSAGE(MSG_KV_IMG_PCX_COLOR_PACKBITS_SAVE_DESCRIPTION, "PCX, colour");
KAVARI_MESSAGE(MSG_KV_IMG_PNG_BW_PNG_SAVE_DESCRIPTION, "PNG, black and white");
KAVARI_MESSAGE(MSG_KV_IMG_PNG_GRAY_PNG_SAVE_DESCRIPTION, "PNG, grey");
KAVARI_MESSAGE(MSG_KV_IMG_PNG_COLOR_PNG_SAVE_DESCRIPTION, "PNG, colour");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_BW_UNPACKED_SAVE_DESCRIPTION, "TIFF, black and white, uncompressed");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_BW_PACKBITS_SAVE_DESCRIPTION, "TIFF, black and white, PackBits");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_BW_ZIP_SAVE_DESCRIPTION, "TIFF, black and white, ZIP");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_BW_LZW_SAVE_DESCRIPTION, "TIFF, black and white, LZW");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_BW_CCITT3_SAVE_DESCRIPTION, "TIFF, black and white, CCITT Group 3");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_BW_CCITT4_SAVE_DESCRIPTION, "TIFF, black and white, CCITT Group 4");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_GRAY_UNPACKED_SAVE_DESCRIPTION, "TIFF, grey, uncompressed");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_GRAY_PACKBITS_SAVE_DESCRIPTION, "TIFF, grey, PackBits");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_GRAY_JPEG_SAVE_DESCRIPTION, "TIFF, grey, JPEG");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_GRAY_ZIP_SAVE_DESCRIPTION, "TIFF, grey, ZIP");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_GRAY_LZW_SAVE_DESCRIPTION, "TIFF, grey, LZW");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_GRAY_ZANTORLOSSLESS_SAVE_DESCRIPTION, "TIFF, grey, Zantor lossless");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_COLOR_UNPACKED_SAVE_DESCRIPTION, "TIFF, colour, uncompressed");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_COLOR_PACKBITS_SAVE_DESCRIPTION, "TIFF, colour, PackBits");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_COLOR_JPEG_SAVE_DESCRIPTION, "TIFF, colour, JPEG");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_COLOR_ZIP_SAVE_DESCRIPTION, "TIFF, colour, ZIP");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_COLOR_LZW_SAVE_DESCRIPTION, "TIFF, colour, LZW");
KAVARI_MESSAGE(MSG_KV_IMG_TIFF_COLOR_ZANTORLOSSLESS_SAVE_DESCRIPTION, "TIFF, colour, Zantor lossless");

// Processor faults. %0 is the address of the instruction, %1 that of the memory.
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION, "Access to forbidden memory.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_WITH_PARAMS,
               "Access to forbidden memory at %0: the address %1 cannot be %2.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_READ_FAULT, "read");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_WRITE_FAULT, "written");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_EXECUTE_FAULT, "executed");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_OTHER_FAULT, "used");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_IN_PAGE_ERROR, "Memory could not be loaded from the disk.");
// %2 is the system's error code.
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_IN_PAGE_ERROR_WITH_PARAMS,
               "Memory could not be loaded from the disk at %0: the address %1 failed with the code %2.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ARRAY_BOUNDS_EXCEEDED, "Access beyond the end of an array.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_BREAKPOINT, "Breakpoint.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_DATATYPE_MISALIGNMENT, "Access to misaligned data.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_DENORMAL_OPERAND, "Floating-point operand too small.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_DIVIDE_BY_ZERO, "Floating-point division by zero.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_INEXACT_RESULT, "Inexact floating-point result.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_INVALID_OPERATION, "Invalid floating-point operation.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_OVERFLOW, "Floating-point result too large.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_STACK_CHECK, "Floating-point stack fault.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLT_UNDERFLOW, "Floating-point result too small.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLOAT_MULTIPLE_FAULTS, "Several floating-point faults.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_FLOAT_MULTIPLE_TRAPS, "Several floating-point traps.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_ILLEGAL_INSTRUCTION, "Unknown processor instruction.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_INT_DIVIDE_BY_ZERO, "Division by zero.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_INT_OVERFLOW, "Integer result too large.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_INVALID_HANDLE, "Invalid handle.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_MICROSOFT_CPP, "C++ exception.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_NO_MEMORY, "Not enough memory.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_PRIV_INSTRUCTION, "Forbidden processor instruction.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_STACK_OVERFLOW, "Stack overflow.");
// %0 is the fault's code.
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_GENERIC_DESCRIPTION, "Processor fault %0.");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_GENERIC_ADDRESS, "Address: %0");
KAVARI_MESSAGE(MSG_RK_SEH_EXCEPTION_GENERIC_PARAMS, "Parameters:");

#undef KAVARI_ERROR
#undef KAVARI_MESSAGE

}  // namespace Kavari
