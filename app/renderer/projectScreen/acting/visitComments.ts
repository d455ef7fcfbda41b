import type { CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { useComments } from '../../composer/comments/commentThreads.ts';
import type { Player } from '../../player/player.ts';
import { createVisits } from './visits.ts';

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
  const visits = createVisits(player);
  const stop = useComments.subscribe(({ threads }, { threads: before }) => {
    if (threads === before) return;
    const news = newsOf(threads, seen);
    seen = new Map(threads.map(({ id, status }) => [id, status]));
    if (news.length > 0) void visits.go(() => news.flatMap((id) => markOf(id) ?? []));
  });
  return () => {
    stop();
    visits.stop();
  };
}

/** On the picture where it can be seen there, else along the film. */
function markOf(id: string): Element | undefined {
  const marks = [...document.querySelectorAll<HTMLElement>(`[data-thread-id="${CSS.escape(id)}"]`)];
  const at = (place: string) => marks.find(({ dataset }) => dataset.markPlace === place);
  return at('picture') ?? at('track') ?? at('ruler') ?? at('bar');
}
