#!/bin/sh
# Shows a web page in the desktop's browser. The address may come from a book, so it must be that of a secure page.
case $1 in
    https://*) ;;
    *) exit 1 ;;
esac
if [ -n "${DRAVIK_SCRIPT:-}" ]; then
    printf 'browser %s\n' "$1"
else
    xdg-open "$1" >/dev/null 2>&1 & # the reader waits for this script, but not for the browser
fi
