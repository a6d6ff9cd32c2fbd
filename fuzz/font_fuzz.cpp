// Font files, as books bring them along: registered, measured and drawn.
#include "graphics/fonts/freetype_font_manager.h"
#include "graphics/gray_draw_buf.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // Declared before the manager and so destroyed after it: the path leads to an open descriptor
    // and works only until that is closed.
    const InputFile file(data, size);
    LVFreeTypeFontManager manager;
    manager.changeKerningMode(KerningOn);
    if (!manager.RegisterExternalFont(1, String32(file.path().c_str()), "Book", false, false))
        return 0;
    if (const FontRef font = manager.findOrCreateFont(24, 700, true, GenericFontFamily::Any, "Book", 0, 1, false)) {
        // A pair that fonts often kern, a Cyrillic letter and a soft hyphen.
        const String32 text = U"AVa-ж\u00AD";
        LVGrayDrawBuf page(200, 64, 8);
        font->textWidth(text.data(), text.length());
        font->drawText(page, 0, 0, text.data(), text.length(), '?');
    }
    return 0;
}
