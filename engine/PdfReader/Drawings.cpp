#include "Drawings.h"

#include "Own.h"

#include <cairo-pdf.h>
#include <libgxps/gxps.h>
#include <librsvg/rsvg.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include <algorithm>

namespace PdfReader {

namespace {

/// A PDF file that is written while it is drawn.
class CPdfCanvas {
public:
    explicit CPdfCanvas(const CWriter& write)
        : surface(cairo_pdf_surface_create_for_stream(&Pass, const_cast<CWriter*>(&write), 595, 842),
                  cairo_surface_destroy),
          context(cairo_create(surface.get()), cairo_destroy) {}

    cairo_t* Get() const { return context.get(); }
    /// In points. Called before anything is drawn on the page.
    void SetPageSize(double width, double height) const { cairo_pdf_surface_set_size(surface.get(), width, height); }
    bool Finish() const {
        cairo_surface_finish(surface.get());
        return cairo_status(context.get()) == CAIRO_STATUS_SUCCESS &&
               cairo_surface_status(surface.get()) == CAIRO_STATUS_SUCCESS;
    }

private:
    const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface;
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> context;

    static cairo_status_t Pass(void* target, const unsigned char* bytes, unsigned count) {
        return (*static_cast<const CWriter*>(target))(bytes, count) ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
    }
};

/// Given as bytes, a drawing can read nothing beside itself.
auto LoadSvg(int descriptor) {
    auto drawing = Own<RsvgHandle>(nullptr, g_object_unref);
    struct stat file {};
    fstat(descriptor, &file);
    const auto size = static_cast<std::size_t>(file.st_size);
    void* const bytes = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, descriptor, 0);
    if (bytes != MAP_FAILED) {
        drawing.reset(rsvg_handle_new_from_data(static_cast<const guint8*>(bytes), size, nullptr));
        munmap(bytes, size);
    }
    return drawing;
}

/// In points, as large as a page may be at most.
RsvgRectangle MeasureSvg(RsvgHandle* drawing) {
    constexpr double pixelsPerInch = 96;
    constexpr double longestSide = 14'400;
    rsvg_handle_set_dpi(drawing, pixelsPerInch);
    RsvgRectangle size{0, 0, 0, 0};
    if (!rsvg_handle_get_intrinsic_size_in_pixels(drawing, &size.width, &size.height)) {
        gboolean hasWidth = FALSE;
        gboolean hasHeight = FALSE;
        gboolean hasBox = FALSE;
        RsvgLength ignored;
        rsvg_handle_get_intrinsic_dimensions(drawing, &hasWidth, &ignored, &hasHeight, &ignored, &hasBox, &size);
        size = hasBox ? RsvgRectangle{0, 0, size.width, size.height} : RsvgRectangle{0, 0, 300, 150};
    }
    const double points = 72 / pixelsPerInch;
    const double scale = std::min(points, longestSide / std::max(size.width, size.height));
    return {0, 0, std::max(1.0, size.width * scale), std::max(1.0, size.height * scale)};
}

bool DrawXpsPage(GXPSPage* page, const CPdfCanvas& canvas) {
    constexpr double points = 72. / 96;  // for a unit of the file
    gdouble width = 0;
    gdouble height = 0;
    gxps_page_get_size(page, &width, &height);
    canvas.SetPageSize(width * points, height * points);
    cairo_save(canvas.Get());
    cairo_scale(canvas.Get(), points, points);
    GError* error = nullptr;  // the library takes no null pointer to it
    const bool isDrawn = gxps_page_render(page, canvas.Get(), &error) != FALSE;
    g_clear_error(&error);
    cairo_restore(canvas.Get());
    cairo_show_page(canvas.Get());
    return isDrawn;
}

}  // namespace

bool ConvertSvg(int descriptor, const CWriter& write) {
    const auto drawing = LoadSvg(descriptor);
    if (!drawing) {
        return false;
    }
    const RsvgRectangle page = MeasureSvg(drawing.get());
    const CPdfCanvas canvas(write);
    canvas.SetPageSize(page.width, page.height);
    const bool isDrawn = rsvg_handle_render_document(drawing.get(), canvas.Get(), &page, nullptr);
    cairo_show_page(canvas.Get());
    return canvas.Finish() && isDrawn;
}

bool ConvertXps(const std::string& path, const CWriter& write) {
    const auto source = Own(g_file_new_for_path(path.c_str()), g_object_unref);
    const auto file = Own(gxps_file_new(source.get(), nullptr), g_object_unref);
    if (!file) {
        return false;
    }
    const CPdfCanvas canvas(write);
    bool isWhole = true;
    for (guint i = 0; i < gxps_file_get_n_documents(file.get()); ++i) {
        const auto document = Own(gxps_file_get_document(file.get(), i, nullptr), g_object_unref);
        for (guint k = 0; document && k < gxps_document_get_n_pages(document.get()); ++k) {
            const auto page = Own(gxps_document_get_page(document.get(), k, nullptr), g_object_unref);
            isWhole = page && DrawXpsPage(page.get(), canvas) && isWhole;
        }
    }
    return canvas.Finish() && isWhole;
}

}  // namespace PdfReader
