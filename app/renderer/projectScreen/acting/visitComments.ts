import type { CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { useComments } from '../../composer/comments/commentThreads.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { flyGuide } from '../../guide/flight.ts';
import { forFrames } from '../../guide/frames.ts';
import { claimGuide } from '../../guide/guideHand.ts';
import type { Player } from '../../player/player.ts';
import { homeOfGuide } from './homeOfGuide.ts';
import { onPersonBusy } from './personBusy.ts';

/** Milliseconds at each. */
const STAYS = 900;

/** Comments that agents have taken up or settled since `before`, oldest first; of a first list, those they work on. */
export function newsOf(
  threads: readonly Pick<CommentThread, 'id' | 'status' | 'statusActor' | 'statusAt'>[],
  before: ReadonlyMap<string, CommentStatus> | null,
): string[] {
  return threads
    .filter(({ id, status, statusActor }) =>
      before ? statusActor === 'agent' && status !== 'open' && before.get(id) !== status : status === 'in_progress',
    )
    .toSorted((one, other) => one.statusAt - other.statusAt)
    .map(({ id }) => id);
}

/** Zibbo goes to a comment when an agent begins on it, and once more when it is done. Returns its stop. */
export function visitComments(player: Player): () => void {
  let seen: Map<string, CommentStatus> | null = null;
  let visit = new AbortController();

  async function go(ids: readonly string[]) {
    visit.abort();
    visit = new AbortController();
    const { signal } = visit;
    // The marks are drawn with the same change.
    await new Promise(requestAnimationFrame);
    const places = ids.flatMap((id) => markOf(id) ?? []);
    if (places.length === 0 || document.hidden || reducedMotion() || player.store.getState().playing) return;
    const stopWatching = onPersonBusy(player, () => visit.abort());
    const guide = claimGuide(homeOfGuide());
    for (const place of places) {
      const at = () => {
        const { bottom, right } = place.getBoundingClientRect();
        return { x: right - 2, y: bottom - 2 };
      };
      if (!(await flyGuide(guide, at, signal))) break;
      await forFrames(STAYS, signal, () => place.isConnected && guide.steer(at()));
    }
    guide.release();
    stopWatching();
  }

  const stop = useComments.subscribe(({ threads }, { threads: before }) => {
    if (threads === before) return;
    const news = newsOf(threads, seen);
    seen = new Map(threads.map(({ id, status }) => [id, status]));
    if (news.length > 0) void go(news);
  });
  return () => {
    stop();
    visit.abort();
  };
}

/** On the picture where it can be seen there, else along the film. */
function markOf(id: string): Element | undefined {
  const marks = [...document.querySelectorAll<HTMLElement>(`[data-thread-id="${CSS.escape(id)}"]`)];
  const at = (place: string) => marks.find(({ dataset }) => dataset.markPlace === place);
  return at('picture') ?? at('track') ?? at('ruler') ?? at('bar');
}
