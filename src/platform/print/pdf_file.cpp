/*
 * Collects PDF objects in batches, compresses full batches on other threads and writes them in the
 * order in which they were added. Numbers are handed out in advance, so objects can refer to each
 * other before they are written, and offsets_ receives the file position of each when it is. A
 * caller that adds data faster than it is compressed has to wait for the oldest batch. finish()
 * writes the remaining batches and then the table of positions, so it must come last.
 */
#include "platform/print/pdf_file.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <thread>
#include <utility>

#include "platform/deflate.h"

namespace rowvane {

namespace {

constexpr int compressionLevel = 4;  // a fifth smaller than the fastest level, at nearly the same speed
constexpr std::size_t batchSize = 1 << 18;  // in bytes; a thread for less data isn't worthwhile
constexpr std::size_t mostBatches = 16;     // maximum number of batches in memory
constexpr std::size_t largePiece =
    1 << 19;  // size of the parts into which large data is divided for the cores

}  // namespace

void appendNumber(std::string& text, double value) {
    char digits[64];
    // The limits keep the text far below 64 characters, so the conversion can't run out of space.
    value = std::clamp(value, -1e9, 1e9);
    char* end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, 5).ptr;
    while (end[-1] == '0') --end;
    // With five decimals there is always a point, at which the loop above stops: 12.50000 becomes
    // 12.5, and 100.00000 becomes 100 without losing its own zeros.
    if (end[-1] == '.') --end;
    text.append(digits, end);
}

std::string reference(int object) {
    return std::to_string(object) + " 0 R";
}

Result<std::unique_ptr<PdfFile>> PdfFile::create(const std::string& path) {
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    return std::unique_ptr<PdfFile>(new PdfFile(std::move(*file)));
}

PdfFile::PdfFile(OutputFile file) : file_(std::move(file)) {
    // The second line is a comment of bytes above 127, which marks the file as binary.
    file_.write("%PDF-1.6\n%\xE2\xE3\xCF\xD3\n");
}

int PdfFile::reserve() {
    // Entry 0 exists from the start, so the first number is 1. An offset of 0 means that the
    // object isn't written yet.
    offsets_.push_back(0);
    return static_cast<int>(offsets_.size()) - 1;
}

void PdfFile::writeObject(int number, std::string body) {
    const std::size_t size = body.size();
    add({number, std::move(body), {}}, size);
}

void PdfFile::writeStream(int number, std::string entries, std::string data) {
    // add() treats objects without data as objects without a stream.
    if (data.empty()) return writePackedStream(number, entries, data);
    const std::size_t size = data.size();
    add({number, std::move(entries), std::move(data)}, size);
}

void PdfFile::writePicture(int number, std::string entries, std::size_t size, std::size_t parts,
                           MakePart make) {
    add({number, std::move(entries), {}, parts, std::move(make)}, size);
}

void PdfFile::writePackedStream(int number, std::string_view entries, std::string_view data) {
    // The whole stream becomes the body of an object without data, so pack() leaves it as it is.
    std::string body = "<<";
    body += entries;
    body += "/Length " + std::to_string(data.size()) + ">>stream\n";
    body += data;
    writeObject(number, body + "\nendstream");
}

void PdfFile::add(Object object, std::size_t size) {
    // A batch with a valid future is already being compressed and must not change.
    if (batches_.empty() || batches_.back().packing.valid()) batches_.emplace_back();
    Batch& batch = batches_.back();
    batch.size += size;
    batch.objects.push_back(std::move(object));
    if (batch.size < batchSize) return;
    // The task keeps a reference to the batch. This works because adding at the end of a deque and
    // removing at its front don't move the other elements.
    batch.packing = std::async(std::launch::async | std::launch::deferred, [&batch] { pack(batch.objects); });
    // The number of cores can be reported as 0. With 8 cores, a ninth batch makes the caller wait
    // for the first one.
    const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
    while (batches_.size() > std::min(cores, mostBatches)) writeFirst();
}

void PdfFile::pack(std::vector<Object>& objects) {
    Deflater deflater(compressionLevel);
    for (Object& object : objects) {
        if (object.make) {
            // Taking `make` out of the object frees what it holds as soon as the data exists.
            object.data = packParts(object.parts, Z_BEST_SPEED, std::exchange(object.make, {}));
            continue;
        }
        if (object.data.empty()) continue;
        if (object.data.size() > 2 * largePiece) {
            // Rounds up: 1,500,000 bytes give 3 parts, the last with 451,424 bytes. The division
            // depends only on the size and not on the number of cores, so the file is the same on
            // each computer.
            const std::size_t count = (object.data.size() + largePiece - 1) / largePiece;
            object.data = packParts(count, compressionLevel, [&](std::size_t part) {
                return object.data.substr(part * largePiece, largePiece);
            });
            continue;
        }
        object.data = deflater.pack(object.data);
    }
}

void PdfFile::writeFirst() {
    Batch& batch = batches_.front();
    // get() waits for the task, or runs it here if it was deferred. A batch without a future never
    // became full and is compressed here.
    if (batch.packing.valid())
        batch.packing.get();
    else
        pack(batch.objects);
    for (const Object& object : batch.objects) {
        // The position is known only now, because the compressed size of everything before it had
        // to be known.
        offsets_[static_cast<std::size_t>(object.number)] = file_.position();
        file_.write(std::to_string(object.number) + " 0 obj\n");
        if (object.data.empty()) {
            file_.write(object.body);
        } else {
            file_.write("<<" + object.body + "/Filter/FlateDecode/Length " +
                        std::to_string(object.data.size()) + ">>stream\n");
            file_.write(object.data);
            file_.write("\nendstream");
        }
        file_.write("\nendobj\n");
    }
    batches_.pop_front();
}

Status PdfFile::finish(int catalog, int information) {
    while (!batches_.empty()) writeFirst();
    // Must be read after the last batch is written, as it is where the table starts.
    const std::uint64_t directory = file_.position();
    const std::string count = std::to_string(offsets_.size());
    file_.write("xref\n0 " + count + "\n0000000000 65535 f \n");
    // Each entry must have exactly 20 bytes, including the blank before the line break, because
    // viewers compute its place from the number. Numbers that were reserved but not written are
    // marked as free.
    for (std::size_t i = 1; i < offsets_.size(); ++i) {
        char entry[32];
        const int length =
            std::snprintf(entry, sizeof entry, "%010llu 00000 %c \n",
                          static_cast<unsigned long long>(offsets_[i]), offsets_[i] ? 'n' : 'f');
        file_.write({entry, static_cast<std::size_t>(length)});
    }
    file_.write("trailer\n<</Size " + count + "/Root " + std::to_string(catalog) + " 0 R/Info " +
                std::to_string(information) + " 0 R>>\nstartxref\n" + std::to_string(directory) +
                "\n%%EOF\n");

    return file_.close();
}

}  // namespace rowvane
