/*
 * Stands between the document and the archive and decides for each part, by the scheme listed for
 * its path, whether it is passed on, unmangled or refused. The constructor reads the list once,
 * and every later opening looks into it. Unmangling needs a key from the package's identifiers,
 * and the package is itself read through this same object, so the two call each other.
 */
#include "formats/epub/epub_encryption.h"

#include <array>

#include "core/text/string_convert.h"
#include "formats/element_reader.h"
#include "stream/stream_tools.h"

namespace {

using Scheme = EpubParts::Scheme;
using FontKey = std::array<uint8_t, 16>;

constexpr size_t kMangledLength = 1024;
constexpr uint32_t kMaxFontSize = 32 * 1024 * 1024;

class EncryptionReader : public ElementReader {
public:
    std::map<String32, Scheme> schemes;

private:
    // The key of a part may be encrypted in turn, by an algorithm of its own that is named later.
    void startElement(std::u32string_view name) override
    {
        if (name == U"EncryptedData") {
            _algorithm.clear();
        } else if (name == U"EncryptionMethod" && _algorithm.isEmpty()) {
            // Only the first method after the start of EncryptedData counts, so that of the key
            // doesn't replace that of the part.
            _algorithm = attribute(U"Algorithm");
        } else if (name == U"CipherReference") {
            String32 path = resolveEpubPath({}, attribute(U"URI"));
            path.toLowerCase();
            schemes[path] = scheme();
        }
    }

    Scheme scheme() const
    {
        if (_algorithm == "http://ns.adobe.com/pdf/enc#RC")
            return Scheme::AdobeFont;
        // Any algorithm not known here counts as protection. Fonts of the other known kind don't
        // open either, but isProtected() is false for them.
        return _algorithm == "http://www.idpf.org/2008/embedding" ? Scheme::IdpfFont : Scheme::Protection;
    }

    String32 _algorithm;
};

// The bytes of a UUID; none for another kind of identifier.
std::optional<FontKey> keyOf(const String32& identifier)
{
    const String32 scheme = U"urn:uuid:";
    FontKey key{};
    size_t digits = 0;
    for (const Char32 unit : identifier.substr(identifier.startsWithIgnoreCase(scheme) ? scheme.length() : 0)) {
        if (unit == '-')
            continue;
        if (hexDigitValue(unit) < 0 || digits == 2 * key.size())
            return std::nullopt;
        // Two digits make a byte: "1" gives 0x01, and a following "2" shifts it to 0x12. A 33rd
        // digit has been refused above, so the index stays inside the key.
        uint8_t& byte = key[digits++ / 2];
        byte = uint8_t(byte << 4 | hexDigitValue(unit));
    }
    return digits == 2 * key.size() ? std::optional(key) : std::nullopt;
}

std::optional<FontKey> findKey(const EpubPackage& package)
{
    for (const String32& identifier : package.identifiers) {
        if (const std::optional<FontKey> key = keyOf(identifier))
            return key;
    }
    return std::nullopt;
}

} // namespace

EpubParts::EpubParts(const LVContainerRef& archive) : BookParts(archive)
{
    EncryptionReader reader;
    reader.readXml(BookParts::OpenItemStream(U"META-INF/encryption.xml", OpenRead));
    _schemes = std::move(reader.schemes);
}

LVStreamRef EpubParts::OpenItemStream(const Char32* name, StreamOpenMode mode)
{
    // With an empty list, the name needn't be copied and put in lower case.
    switch (_schemes.empty() ? Scheme::None : schemeOf(name)) {
    case Scheme::None:
        return BookParts::OpenItemStream(name, mode);
    case Scheme::AdobeFont:
        return unmangle(BookParts::OpenItemStream(name, mode));
    default:
        return nullptr;
    }
}

const EpubPackage* EpubParts::package()
{
    // The flag is set before the reading, not after it: should the container or package file
    // itself be listed as a mangled font, unmangle() comes back here, gets null and refuses the
    // part instead of recursing without end.
    if (!std::exchange(_isPackageRead, true))
        _package = EpubPackage::read(*this);
    return _package ? &*_package : nullptr;
}

Scheme EpubParts::schemeOf(String32 path) const
{
    path.toLowerCase();
    const auto found = _schemes.find(path);
    return found == _schemes.end() ? Scheme::None : found->second;
}

LVStreamRef EpubParts::unmangle(const LVStreamRef& font)
{
    const std::optional<FontKey> key = package() ? findKey(*package()) : std::nullopt;
    std::string bytes = readStreamBytes(font, kMaxFontSize);
    if (!key || bytes.empty())
        return nullptr;
    // Only the first 1024 bytes are mangled, with the key repeated every 16: byte 17 is combined
    // with key byte 1. A shorter font is changed up to its end.
    for (size_t i = 0; i < std::min(bytes.size(), kMangledLength); ++i)
        bytes[i] = char(uint8_t(bytes[i]) ^ (*key)[i % key->size()]);
    return LVMemoryStreamFromArray(bytes.data(), uint32_t(bytes.size()));
}
