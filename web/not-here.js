// Where the panel can't work, or mustn't, its owner reads why instead, in both languages and in words that any browser knows. The
// build writes this into every page.

function sayInstead(why) {
  document.body.style.cssText =
    "display: block; padding: 20vh 24px; background: white; color: black; text-align: center; white-space: pre-line";
  document.body.textContent = why;
  // Nothing else of the page is to come.
  window.stop();
}

/** On another site's page the panel could lie unseen over a button, and whoever pressed that would press here. */
function isFramedByOthers() {
  var page = window;
  try {
    // Its own frames are fine, unless they are on such a page themselves.
    for (; page !== top; page = page.parent) void page.parent.document;
    return false;
  } catch (_) {
    return true;
  }
}

// Chromium has it since version 90, Safari since 16. An older browser can't read the panel's scripts, and would show a page on which
// nothing works.
if (!window.CSS || !CSS.supports("overflow", "clip")) {
  sayInstead(
    "这个浏览器太旧，打不开澄枢。请更新它，或者换一个：Chrome 或 Edge 90、Safari 16，或者更新的。\n\n" +
      "This browser is too old for Quazel. Please update it or use another one: Chrome or Edge 90, Safari 16, or newer.",
  );
} else if (isFramedByOthers()) {
  sayInstead(
    "澄枢不在别的网页里打开，请用单独的标签页。\n\n" +
      "Quazel doesn't open inside other pages. Please use a tab of its own.",
  );
}
