// What the lower folders tell whoever shows the book: loading, layout, restyling and saving as they go on.
// The document window implements what it wants to hear; everything else falls into an empty body.
#pragma once

#include "core/text/string_classes.h"

class ldomNode;

inline constexpr Char32 kCannotOpenDocument[] = U"Cannot open document"; // when no more is known

class LVDocViewCallback {
public:
    virtual ~LVDocViewCallback() = default;

    virtual void OnLoadFileBegin(const String32& /*fileName*/) {}
    virtual void OnLoadFileFormatDetected(int /*formatId*/) {}
    virtual void OnLoadFileProgress(int /*percent*/) {} // at most once a second
    virtual void OnLoadFileFirstPagesReady() {}
    virtual void OnLoadFileDone() {}
    virtual void OnLoadFileFailed(const String32& /*reason*/) {}
    virtual void OnLoadFileCutShort() {} // the book is open, but a part of it could not be read

    virtual void OnFormatBegin() {}
    virtual void OnFormatProgress(int /*percent*/) {}
    virtual void OnFormatDone() {}
    virtual void OnRenderComplete() {}

    virtual void OnStylesRecalcBegin() {}
    virtual void OnStylesRecalcProgress(int /*percent*/) {}
    virtual void OnStylesRecalcDone() {}

    virtual void OnCacheSaveBegin() {}
    virtual void OnCacheSaveProgress(int /*percent*/) {}
    virtual void OnCacheSaveDone() {}

    virtual void OnOutsideLink(const String32& /*link*/, ldomNode* /*node*/) {} // a link that leaves the book
    virtual void OnPageImagesDropped() {}
};

// Told the format of a book that comes back from its cache file, before its styles are needed.
class CacheLoadingCallback {
public:
    virtual ~CacheLoadingCallback() = default;

    virtual void onCachedFormatKnown(int /*formatId*/) {}
};
