// PNG, JPEG and GIF files, drawn onto a small page.
#include "graphics/gray_draw_buf.h"
#include "graphics/images/image_factory.h"
#include "harness.h"

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (const ImageSourceRef image = makeImageSourceFromStream(inputStream(data, size))) {
        LVGrayDrawBuf page(64, 64, 8);
        page.setSmoothScaling(size % 2 == 0);
        page.drawImage(image, 2, 2, 60, 60, true);
    }
    return 0;
}
