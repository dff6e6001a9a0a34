#pragma once

#include <VObj/Files/BaseFile.h>

#include <qpdf/Pipeline.hh>
#include <qpdf/QPDFWriter.hh>

#include <exception>
#include <functional>

/// Where the library that reads PDF files writes one, and who hears of it.
namespace PdfService {

/// Takes what the library writes. That may happen in its destructors, so a failure waits until somebody asks.
class CFileTarget final : public Pipeline {
public:
    explicit CFileTarget(VObj::CBaseFile& target) : Pipeline("target", nullptr), file(target) {}

    void write(unsigned char const* bytes, size_t length) override {
        constexpr std::size_t enough = 1 << 18;
        if (failure == nullptr) {
            buffer.append(reinterpret_cast<const char*>(bytes), length);
        }
        if (buffer.size() >= enough) {
            Flush();
        }
    }
    void finish() override { Flush(); }

    void Check() const {
        if (failure != nullptr) {
            std::rethrow_exception(failure);
        }
    }

private:
    VObj::CBaseFile& file;
    std::string buffer;
    std::exception_ptr failure;

    void Flush() noexcept {
        try {
            file.Write(buffer.data(), buffer.size());
        } catch (...) {
            failure = std::current_exception();
        }
        buffer.clear();
    }
};

class CReporter final : public QPDFWriter::ProgressReporter {
public:
    CReporter(const CFileTarget& fileTarget, const std::function<void(int32_t)>& progressCallback)
        : target(fileTarget), progress(progressCallback) {}
    void reportProgress(int percent) override {
        target.Check();
        progress(percent);
    }

private:
    const CFileTarget& target;
    const std::function<void(int32_t)>& progress;
};

}  // namespace PdfService
