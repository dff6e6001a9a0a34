#include "Pictures.h"

#include "Own.h"

#include <cstdio>

namespace PdfReader {

static bool IsDjVu(const std::string& path) {
    char mark[8] = {};
    const auto file = Own(std::fopen(path.c_str(), "rb"), std::fclose);
    return file && std::fread(mark, 1, sizeof(mark), file.get()) == sizeof(mark) &&
           std::string(mark, sizeof(mark)) == "AT&TFORM";
}

std::vector<CPictureSize> MeasurePictures(const std::string& path) {
    return IsDjVu(path) ? MeasureDjVu(path) : MeasureHdPhoto(path);
}

std::string ShowPicture(const std::string& path, int32_t page) {
    return IsDjVu(path) ? ShowDjVu(path, page) : ShowHdPhoto(path);
}

std::string MakePnm(const CPictureSize& size, bool isBlackAndWhite, std::size_t& head) {
    constexpr int64_t mostBytes = int64_t{1} << 30;
    const int64_t rowSize = isBlackAndWhite ? (int64_t{size.width} + 7) / 8 : int64_t{size.width} * 3;
    if (size.width <= 0 || size.height <= 0 || size.height > mostBytes / rowSize) {
        return {};
    }
    std::string pnm = (isBlackAndWhite ? "P4\n" : "P6\n") + std::to_string(size.width) + ' ' +
                      std::to_string(size.height) + (isBlackAndWhite ? "\n" : "\n255\n");
    head = pnm.size();
    pnm.resize(head + static_cast<std::size_t>(rowSize * size.height), isBlackAndWhite ? '\0' : '\xFF');
    return pnm;
}

}  // namespace PdfReader
