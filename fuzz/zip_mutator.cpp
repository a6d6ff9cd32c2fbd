// libFuzzer's mutations, applied to one member of an input that is a ZIP archive. Applied to the archive's own bytes
// nearly all of them would break its offsets, and never reach the reader of a chapter.
#include <random>
#include <vector>

#include "core/text/string_convert.h"
#include "harness.h"
#include "stream/zip/zip_archive.h"
#include "support/zip_writer.h"

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

namespace {

constexpr uint16_t kStored = 0;
constexpr size_t kMaxGrowth = 1024;

std::vector<ZipMember> membersOf(const uint8_t* data, size_t size)
{
    std::vector<ZipMember> members;
    const LVContainerRef archive = LVOpenArchiveFromStream(inputStream(data, size));
    for (int i = 0; archive && i < archive->GetItemCount(); ++i) {
        const Char32* name = archive->GetItemInfo(i)->GetItemName();
        if (const LVStreamRef stream = name ? archive->OpenItemStream(name, OpenRead) : nullptr) {
            std::string content(std::min<size_t>(stream->GetLength(), size), 0);
            content.resize(stream->ReadFully(content.data(), uint32_t(content.size())));
            members.push_back({string32ToUtf8(String32(name)).data(), content, kStored});
        }
    }
    return members;
}

void mutate(std::string& content)
{
    const size_t size = content.size();
    content.resize(size + kMaxGrowth);
    content.resize(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(content.data()), size, content.size()));
}

} // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed)
{
    std::minstd_rand dice(seed);
    if (std::vector<ZipMember> members = membersOf(data, size); !members.empty()) {
        mutate(members[dice() % members.size()].content);
        if (const std::string archive = makeZip(members); archive.size() <= maxSize)
            return size_t(std::copy(archive.begin(), archive.end(), data) - data);
    }
    return LLVMFuzzerMutate(data, size, maxSize);
}
