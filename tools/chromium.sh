#!/bin/sh
# Starts Chromium for the tests, without the pages that it would load for its own address bar with every window, which
# cost more than the panel, and without a process in reserve for the next one. Of several lists of features only the last
# one counts, so ours go into Playwright's.
for arg; do
  case $arg in --disable-features=*) arg=$arg,WebUIOmniboxPopup,WebUIOmniboxAimPopup,SpareRendererForSitePerProcess ;; esac
  shift
  set -- "$@" "$arg"
done
exec "$QZ_BROWSER" "$@"
