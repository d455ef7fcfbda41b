/** Keeps the marks true while the page changes, for as long as the guide is on. */
(() => {
  const { clear, scan } = globalThis.vnaZozirirudGuide;
  /** Pages change in bursts. */
  const waitMs = 300;
  let watch;
  let waiting;

  function begin() {
    if (watch) return;
    scan(document);
    watch = new MutationObserver(() => {
      waiting ??= setTimeout(() => {
        waiting = undefined;
        scan(document);
      }, waitMs);
    });
    watch.observe(document.body, { childList: true, subtree: true });
  }

  function end() {
    watch?.disconnect();
    clearTimeout(waiting);
    watch = waiting = undefined;
    clear(document);
  }

  const apply = (enabled) => (enabled === false ? end() : begin());
  void chrome.storage.local.get('enabled').then(({ enabled }) => apply(enabled));
  chrome.storage.onChanged.addListener((changes, area) => {
    if (area === 'local' && changes.enabled) apply(changes.enabled.newValue);
  });
})();
