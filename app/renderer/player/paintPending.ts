/*
 * Watches a page for added players and reports when the wait for first pictures begins and ends.
 * The observer hands new players to `track`; their events, or their removal, lead to `settle`,
 * which reports false once `waiting` is empty. `tell` passes on changes alone.
 */
import type { PlayerElement as Player } from './playerElement.ts';
import { ALL_PAINTED_EVENT, PLAYER_TAG } from './playerMarks.ts';

/** While a player waits for its first picture, the window must not be slowed down in the background. */
export function trackPaintPending(
  report: (pending: boolean, failed?: boolean) => void = desktop.film.paintPending,
  page: Document = document,
): () => void {
  const waiting = new Set<Player>();
  const amongSeveral = new Set<Player>();
  let reported = false;

  function tell(pending: boolean, failed?: boolean) {
    if (pending === reported) return;
    reported = pending;
    if (failed) report(pending, failed);
    else report(pending);
  }

  function settle(ended?: Player, failed?: boolean) {
    if (ended) waiting.delete(ended);
    // A player that has left the page may never tell of its end, and would hold the report at
    // true.
    for (const player of waiting) if (!player.isConnected) waiting.delete(player);
    if (waiting.size === 0) tell(false, failed);
  }

  function track(player: Player) {
    if (waiting.has(player)) return;
    // Counted over the whole page: a lone player ends its wait by its own `painted` or `error`,
    // several end theirs together with `ALL_PAINTED_EVENT`.
    const alone = page.querySelectorAll(PLAYER_TAG).length === 1;
    if (alone && player.painted) return;
    waiting.add(player);
    tell(true);
    if (!alone) return void amongSeveral.add(player);
    player.addEventListener('painted', () => settle(player), { once: true });
    player.addEventListener('error', () => settle(player, true), { once: true });
  }

  function severalPainted() {
    for (const player of amongSeveral) waiting.delete(player);
    amongSeveral.clear();
    settle();
  }

  const observer = new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(node instanceof Element)) continue;
      if (node.localName === PLAYER_TAG) track(node as Player);
      else for (const player of node.getElementsByTagName(PLAYER_TAG)) track(player);
    }
    // The loop above sees additions alone; this catches removals.
    if (reported) settle();
  });
  observer.observe(page, { childList: true, subtree: true });
  page.addEventListener(ALL_PAINTED_EVENT, severalPainted);
  return () => {
    observer.disconnect();
    page.removeEventListener(ALL_PAINTED_EVENT, severalPainted);
  };
}
