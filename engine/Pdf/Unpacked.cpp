#include "Pdf/Unpacked.h"

#include <qpdf/Pipeline.hh>

#include <stdexcept>

namespace PdfService {

class CLimitedBytes final : public Pipeline {
public:
    CLimitedBytes(VObj::CBytes& target, std::size_t limit) : Pipeline("limited", nullptr), bytes(target), room(limit) {}

    void write(const unsigned char* data, std::size_t count) override {
        if (count > room) {
            throw std::runtime_error("the stream is too long");
        }
        room -= count;
        bytes.insert(bytes.end(), data, data + count);
    }
    void finish() override {}

private:
    VObj::CBytes& bytes;
    std::size_t room;
};

bool HasLimit(const Pipeline& target) {
    return dynamic_cast<const CLimitedBytes*>(&target) != nullptr;
}

bool Unpack(QPDFObjectHandle stream, std::size_t limit, VObj::CBytes& bytes) {
    CLimitedBytes target(bytes, limit);
    // The library turns the exception into an answer.
    return stream.isStream() && stream.pipeStreamData(&target, 0, qpdf_dl_specialized, true);
}

}  // namespace PdfService
