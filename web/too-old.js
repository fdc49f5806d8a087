// A browser that is older than the panel can't read its scripts, and would show a page on which nothing works. This one tells the
// owner so, in both languages and in words that any browser knows. The build writes it into every page.

// Chromium has it since version 90, Safari since 16.
if (!window.CSS || !CSS.supports("overflow", "clip")) {
  document.body.style.cssText =
    "display: block; padding: 20vh 24px; background: white; color: black; text-align: center; white-space: pre-line";
  document.body.textContent =
    "这个浏览器太旧，打不开澄枢。请更新它，或者换一个：Chrome 或 Edge 90、Safari 16，或者更新的。\n\n" +
    "This browser is too old for Quazel. Please update it or use another one: Chrome or Edge 90, Safari 16, or newer.";
  // Nothing else of the page is to come.
  window.stop();
}
