/*
 * Wraps bytes in a read-only stream, and collects a stream's bytes into a string.
 */
#include "com/dataobject.h"

#include <algorithm>
#include <cstring>

#include "com/objects.h"
#include "com/result.h"

namespace com {

namespace {

class bytes_to_read : public object<ISequentialStream> {
  public:
    explicit bytes_to_read(std::string bytes) : bytes_(std::move(bytes)) {}

    HRESULT Read(void* to, std::uint32_t count, std::uint32_t* done) override {
        // With 10 bytes, `place_` at 8 and a count of 4, this takes 2 and Read returns S_FALSE.
        const auto taken = static_cast<std::uint32_t>(std::min<std::size_t>(count, bytes_.size() - place_));
        std::memcpy(to, bytes_.data() + place_, taken);
        place_ += taken;
        if (done) *done = taken;
        return taken == count ? S_OK : S_FALSE;
    }
    HRESULT Write(const void*, std::uint32_t, std::uint32_t* done) override {
        if (done) *done = 0;
        return E_ACCESSDENIED;
    }

  private:
    const std::string bytes_;
    std::size_t place_ = 0;
};

}  // namespace

reference<ISequentialStream> stream_of(std::string bytes) { return make<bytes_to_read>(std::move(bytes)); }

std::string read_all(ISequentialStream& stream) {
    std::string all;
    for (char part[0x10000];;) {
        std::uint32_t done = 0;
        // A short read doesn't end the loop. A failure returns what was read so far, just like the
        // end of the stream.
        if (FAILED(stream.Read(part, sizeof part, &done)) || done == 0 || done > sizeof part) return all;
        all.append(part, done);
    }
}

}  // namespace com
