// Property files, and translations of both kinds.
#include "core/properties/properties.h"
#include "core/translation/translator.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    createEmptyProps()->readFromStream(inputStream(data, size).get());

    // Both translators open by path, so the file must outlast the two of them.
    const InputFile file(data, size);
    ZRMoFileTranslator catalogue;
    if (catalogue.openMoFile(file.path().c_str()))
        catalogue.lookup("Page");
    // Tried whether or not the catalogue opened.
    if (const auto texts = ZRIniFileTranslator::create(file.path().c_str()))
        texts->lookup("Page");
    return 0;
}
