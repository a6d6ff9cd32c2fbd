// Word binary documents of every generation, up to the tree; book_fuzz also lays them out.
#include "dom/document.h"
#include "formats/word/word_import.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    ldomDocument document;
    document.registerBuiltinNames();
    static_cast<void>(importWordBinary(inputStream(data, size), document));
    return 0;
}
