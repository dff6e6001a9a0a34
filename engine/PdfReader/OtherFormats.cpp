#include "OtherFormats.h"

#include <cairo-pdf.h>
#include <libdjvu/ddjvuapi.h>
#include <libgxps/gxps.h>

#include <memory>

namespace PdfReader {

namespace {

template <class T, class Release>
auto Own(T* made, Release release) {
    return std::unique_ptr<T, Release>(made, release);
}

struct CReleaseDjVu {
    void operator()(ddjvu_context_t* context) const { ddjvu_context_release(context); }
    void operator()(ddjvu_document_t* document) const { ddjvu_document_release(document); }
    void operator()(ddjvu_page_t* page) const { ddjvu_page_release(page); }
    void operator()(ddjvu_format_t* format) const { ddjvu_format_release(format); }
};
template <class T>
using TDjVuPtr = std::unique_ptr<T, CReleaseDjVu>;

/// The library works in a thread of its own and tells by messages how far it is.
class CDjVuFile {
public:
    explicit CDjVuFile(const std::string& path)
        : context(ddjvu_context_create("kavari-pdf")),
          document(ddjvu_document_create_by_filename_utf8(context.get(), path.c_str(), 0)),
          isGood(document && WaitFor([this] { return ddjvu_document_decoding_status(document.get()); })) {}

    std::vector<CPictureSize> Measure() const {
        std::vector<CPictureSize> sizes;
        for (int i = 0; isGood && i < ddjvu_document_get_pagenum(document.get()); ++i) {
            ddjvu_pageinfo_t info{};
            if (!WaitFor([&] { return ddjvu_document_get_pageinfo(document.get(), i, &info); })) {
                return {};
            }
            sizes.push_back({info.width, info.height, info.dpi});
        }
        return sizes;
    }

    std::string Show(int32_t number) const {
        if (!isGood || number < 0 || number >= ddjvu_document_get_pagenum(document.get())) {
            return {};
        }
        const TDjVuPtr<ddjvu_page_t> page(ddjvu_page_create_by_pageno(document.get(), number));
        if (!page || !WaitFor([&] { return ddjvu_page_decoding_status(page.get()); })) {
            return {};
        }
        const CPictureSize size{ddjvu_page_get_width(page.get()), ddjvu_page_get_height(page.get()), 0};
        const bool isBinary = ddjvu_page_get_type(page.get()) == DDJVU_PAGETYPE_BITONAL;
        std::size_t head = 0;
        std::string shown = MakePnm(size, isBinary, head);
        if (shown.empty()) {
            return {};
        }
        const TDjVuPtr<ddjvu_format_t> format(
            ddjvu_format_create(isBinary ? DDJVU_FORMAT_MSBTOLSB : DDJVU_FORMAT_RGB24, 0, nullptr));
        ddjvu_format_set_row_order(format.get(), 1);
        const ddjvu_rect_t whole{0, 0, static_cast<unsigned>(size.width), static_cast<unsigned>(size.height)};
        const std::size_t rowSize = (shown.size() - head) / static_cast<std::size_t>(size.height);
        ddjvu_page_render(page.get(), isBinary ? DDJVU_RENDER_BLACK : DDJVU_RENDER_COLOR, &whole, &whole, format.get(),
                          rowSize, shown.data() + head);  // an empty page is left white
        return shown;
    }

private:
    const TDjVuPtr<ddjvu_context_t> context;
    const TDjVuPtr<ddjvu_document_t> document;
    const bool isGood;

    template <class Status>
    bool WaitFor(Status&& getStatus) const {
        ddjvu_status_t status = getStatus();
        for (; status < DDJVU_JOB_OK; status = getStatus()) {
            ddjvu_message_wait(context.get());
            ddjvu_message_pop(context.get());
        }
        return status == DDJVU_JOB_OK;
    }
};

bool ShowXpsPage(GXPSPage* page, cairo_surface_t* surface, cairo_t* context) {
    constexpr double points = 72. / 96;  // for a unit of the file
    gdouble width = 0;
    gdouble height = 0;
    gxps_page_get_size(page, &width, &height);
    cairo_pdf_surface_set_size(surface, width * points, height * points);
    cairo_save(context);
    cairo_scale(context, points, points);
    GError* error = nullptr;  // the library takes no null pointer to it
    const bool isShown = gxps_page_render(page, context, &error) != FALSE;
    g_clear_error(&error);
    cairo_restore(context);
    cairo_show_page(context);
    return isShown;
}

bool IsDjVu(const std::string& path) {
    char mark[8] = {};
    const auto file = Own(std::fopen(path.c_str(), "rb"), std::fclose);
    return file && std::fread(mark, 1, sizeof(mark), file.get()) == sizeof(mark) &&
           std::string(mark, sizeof(mark)) == "AT&TFORM";
}

}  // namespace

bool ConvertXps(const std::string& path, const CWriter& write) {
    const auto source = Own(g_file_new_for_path(path.c_str()), g_object_unref);
    const auto file = Own(gxps_file_new(source.get(), nullptr), g_object_unref);
    if (!file) {
        return false;
    }
    const auto pass = [](void* target, const unsigned char* bytes, unsigned count) {
        return (*static_cast<const CWriter*>(target))(bytes, count) ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
    };
    const auto surface =
        Own(cairo_pdf_surface_create_for_stream(pass, const_cast<CWriter*>(&write), 595, 842), cairo_surface_destroy);
    const auto context = Own(cairo_create(surface.get()), cairo_destroy);
    bool isWhole = true;
    for (guint i = 0; i < gxps_file_get_n_documents(file.get()); ++i) {
        const auto document = Own(gxps_file_get_document(file.get(), i, nullptr), g_object_unref);
        for (guint k = 0; document && k < gxps_document_get_n_pages(document.get()); ++k) {
            const auto page = Own(gxps_document_get_page(document.get(), k, nullptr), g_object_unref);
            isWhole = page && ShowXpsPage(page.get(), surface.get(), context.get()) && isWhole;
        }
    }
    cairo_surface_finish(surface.get());
    return isWhole && cairo_status(context.get()) == CAIRO_STATUS_SUCCESS &&
           cairo_surface_status(surface.get()) == CAIRO_STATUS_SUCCESS;
}

std::vector<CPictureSize> MeasurePictures(const std::string& path) {
    return IsDjVu(path) ? CDjVuFile(path).Measure() : MeasureHdPhoto(path);
}

std::string ShowPicture(const std::string& path, int32_t page) {
    return IsDjVu(path) ? CDjVuFile(path).Show(page) : ShowHdPhoto(path);
}

std::string MakePnm(const CPictureSize& size, bool isBlackAndWhite, std::size_t& head) {
    constexpr int64_t mostPixels = int64_t{1} << 29;
    if (size.width <= 0 || size.height <= 0 || int64_t{size.width} * size.height >= mostPixels) {
        return {};
    }
    std::string pnm = (isBlackAndWhite ? "P4\n" : "P6\n") + std::to_string(size.width) + ' ' +
                      std::to_string(size.height) + (isBlackAndWhite ? "\n" : "\n255\n");
    head = pnm.size();
    const auto rowSize = static_cast<std::size_t>(isBlackAndWhite ? (size.width + 7) / 8 : size.width * 3);
    pnm.resize(head + rowSize * static_cast<std::size_t>(size.height), isBlackAndWhite ? '\0' : '\xFF');
    return pnm;
}

}  // namespace PdfReader
