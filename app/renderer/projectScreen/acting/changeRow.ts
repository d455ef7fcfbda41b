/** A card that lists its changes only when pressed, or a run whose card is still to come. Milliseconds. */
const LONGEST_WAIT = 5_000;

/**
 * Marks the chat's row for a change while that is acted, so that both are seen to be one. `names`: what the change may be
 * known by, its id or its edit id. Returns its stop.
 */
export function markChangeRow(runId: string | undefined, names: readonly (string | null | undefined)[]): () => void {
  const list = document.querySelector('[data-chat-list]');
  if (!list || runId === undefined) return () => {};
  let marked: HTMLElement | undefined;
  const look = () => {
    const rows = [...list.querySelectorAll<HTMLElement>(`[data-run-id="${CSS.escape(runId)}"] [data-change-clips]`)];
    const row = rows.find(({ dataset }) => names.some((name) => name && dataset.changeClips?.endsWith(`#${name}`)));
    if (row === marked) return;
    marked?.removeAttribute('data-acted');
    marked = row;
    row?.setAttribute('data-acted', '');
  };
  const observer = new MutationObserver(look);
  observer.observe(list, { childList: true, subtree: true, attributeFilter: ['data-change-clips', 'data-run-id'] });
  const timer = setTimeout(() => marked ?? observer.disconnect(), LONGEST_WAIT);
  look();
  return () => {
    clearTimeout(timer);
    observer.disconnect();
    marked?.removeAttribute('data-acted');
  };
}
