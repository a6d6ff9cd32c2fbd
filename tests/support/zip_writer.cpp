/*
 * Writes the members one after the other into `archive` while their central entries gather in
 * `directory`; the result is the two joined, with the end record behind them.
 */
#include "support/zip_writer.h"

#include <stdexcept>

#include <zlib.h>

namespace {

// Lowest byte first: little(20, 2) gives the bytes 20 and 0.
std::string little(uint32_t value, int bytes)
{
    std::string text;
    for (int i = 0; i < bytes; ++i)
        text += char(value >> (8 * i) & 0xFF);
    return text;
}

std::string deflated(const std::string& content)
{
    z_stream state = {};
    // Negative window bits give raw deflate data without the zlib header and checksum, as ZIP
    // requires.
    if (deflateInit2(&state, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::runtime_error("deflateInit2");
    // With room for the bound, one call with Z_FINISH completes the data; the string is then cut
    // to what was written.
    std::string packed(deflateBound(&state, uLong(content.size())), 0);
    state.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(content.data()));
    state.avail_in = uInt(content.size());
    state.next_out = reinterpret_cast<Bytef*>(packed.data());
    state.avail_out = uInt(packed.size());
    deflate(&state, Z_FINISH);
    packed.resize(state.total_out);
    deflateEnd(&state);
    return packed;
}

} // namespace

std::string makeZip(const std::vector<ZipMember>& members, const std::string& comment)
{
    std::string archive;
    std::string directory;
    for (const ZipMember& member : members) {
        const std::string packed = member.method == 8 ? deflated(member.content) : member.content;
        // Taken from the content before packing, whatever the method.
        const uLong crc = crc32(0, reinterpret_cast<const Bytef*>(member.content.data()), uInt(member.content.size()));
        const std::string sums =
            little(uint32_t(crc), 4) + little(uint32_t(packed.size()), 4) + little(uint32_t(member.content.size()), 4);
        // Bit 3 says that the sums follow the data, bit 11 that the name is UTF-8.
        const std::string start =
            little(member.isStreamed * 0x8u | member.saysUtf8 * 0x800u, 2) + little(member.method, 2) + little(0, 4);
        const std::string nameLength = little(uint32_t(member.name.size()), 2);

        // Must come before the member is appended: archive.size() is still the offset of its local
        // header.
        directory += "PK\1\2" + little(20, 1) + little(member.hostSystem, 1) + little(20, 2) + start + sums +
                     nameLength + std::string(12, 0) + little(uint32_t(archive.size()), 4) + member.name;
        // A streamed member has zeros here in place of its sums, which the directory has in any
        // case.
        archive += "PK\3\4" + little(20, 2) + start + (member.isStreamed ? std::string(12, 0) : sums) + nameLength +
                   little(member.localExtraLength, 2) + member.name + std::string(member.localExtraLength, 0) + packed;
        // The octal \10 is the byte 8.
        if (member.isStreamed)
            archive += "PK\7\10" + sums;
    }
    const auto count = uint32_t(members.size());
    return archive + directory + "PK\5\6" + little(0, 4) + little(count, 2) + little(count, 2) +
           little(uint32_t(directory.size()), 4) + little(uint32_t(archive.size()), 4) +
           little(uint32_t(comment.size()), 2) + comment;
}
