/** How much shorter a list must be to end between two rows. All in pixels from the top of its content. */
function halfRow(height: number, rows: readonly { top: number; bottom: number }[]): number {
  const cut = rows.find(({ bottom, top }) => top > 0 && top < height && bottom > height + 0.5);
  return cut ? height - cut.top : 0;
}

/** The ref of a list that scrolls: it never ends in half of a `data-skill-row`. Its room depends on the window alone. */
export function endInWholeRow(element: HTMLElement | null): () => void {
  const list = element!; // React hands no null to a ref that cleans up after itself
  function trim() {
    const { scrollTop } = list;
    list.style.maxHeight = '';
    const box = list.getBoundingClientRect();
    // A popup is still growing when it is first measured.
    const scale = box.height / list.offsetHeight || 1;
    const inList = (y: number) => (y - box.top) / scale + list.scrollTop;
    const rows = [...list.querySelectorAll('[data-skill-row]')].map((row) => row.getBoundingClientRect());
    const edges = rows.map(({ bottom, top }) => ({ top: inList(top), bottom: inList(bottom) }));
    const cut = halfRow(list.clientHeight, edges);
    if (cut > 0) list.style.maxHeight = `${list.clientHeight - cut}px`;
    list.scrollTop = scrollTop;
  }
  const changes = new MutationObserver(trim);
  changes.observe(list, { childList: true, subtree: true });
  window.addEventListener('resize', trim);
  const frame = requestAnimationFrame(trim);
  return () => {
    changes.disconnect();
    window.removeEventListener('resize', trim);
    cancelAnimationFrame(frame);
  };
}
