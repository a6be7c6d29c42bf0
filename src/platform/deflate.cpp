#include "platform/deflate.h"

#include <new>
#include <utility>
#include <vector>

#include "platform/parallel.h"

namespace rowvane {

Deflater::Deflater(int level, Form form) {
    constexpr int window = 15, usualMemory = 8;
    if (deflateInit2(&stream_, level, Z_DEFLATED, form == Form::Part ? -window : window, usualMemory,
                     Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
}

std::string Deflater::pack(std::string_view bytes, bool isLast) {
    constexpr std::size_t endOfPart = 16;
    const auto size = static_cast<uInt>(bytes.size());
    packed_.resize(deflateBound(&stream_, size) + endOfPart);
    stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream_.avail_in = size;
    stream_.next_out = reinterpret_cast<Bytef*>(packed_.data());
    stream_.avail_out = static_cast<uInt>(packed_.size());
    const int answer = deflate(&stream_, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    if (answer != (isLast ? Z_STREAM_END : Z_OK) || stream_.avail_in > 0) throw std::bad_alloc();
    std::string result(packed_, 0, stream_.total_out);
    deflateReset(&stream_);
    return result;
}

std::string packParts(std::size_t count, int level, const std::function<std::string(std::size_t)>& make) {
    struct Part {
        std::string packed;
        uLong sum;
        std::size_t size;
    };
    std::vector<Part> parts(count);
    inParallel(count, [&](std::size_t i) {
        const std::string data = make(i);
        const auto* bytes = reinterpret_cast<const Bytef*>(data.data());
        parts[i] = {Deflater(level, Deflater::Form::Part).pack(data, i + 1 == count),
                    adler32(adler32(0, nullptr, 0), bytes, static_cast<uInt>(data.size())), data.size()};
    });
    std::string packed = "\x78\x5E";
    uLong sum = adler32(0, nullptr, 0);
    for (const Part& part : parts) {
        packed += part.packed;
        sum = adler32_combine(sum, part.sum, static_cast<z_off_t>(part.size));
    }
    for (int shift : {24, 16, 8, 0}) packed += static_cast<char>(sum >> shift & 0xFF);
    return packed;
}

}  // namespace rowvane
