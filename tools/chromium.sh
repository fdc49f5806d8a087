#!/bin/sh
# Starts Chromium for the tests, without the pages that it would load for its own address bar with every window: they
# cost more than the panel. Of several lists of features only the last one counts, so ours go into Playwright's.
for arg; do
  case $arg in --disable-features=*) arg=$arg,WebUIOmniboxPopup,WebUIOmniboxAimPopup ;; esac
  shift
  set -- "$@" "$arg"
done
exec "$QZ_BROWSER" "$@"
