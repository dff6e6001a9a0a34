#include "Pictures.h"

#include <libdjvu/ddjvuapi.h>

#include <memory>

namespace PdfReader {

namespace {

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

}  // namespace

std::vector<CPictureSize> MeasureDjVu(const std::string& path) {
    return CDjVuFile(path).Measure();
}

std::string ShowDjVu(const std::string& path, int32_t page) {
    return CDjVuFile(path).Show(page);
}

}  // namespace PdfReader
