import type { PodcastRunKind, PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { ColumnStep } from './lines/columnLine.ts';
import type { podcastOf } from './podcastStore.ts';

type Page = ReturnType<typeof podcastOf>;

/** While words are written out or colours matched, the person goes on with what they see. */
const besides: ReadonlySet<PodcastRunKind> = new Set(['transcribe', 'podcast-grade']);

/** An episode that was just asked for runs already, whatever was told last. */
export function shownStatus({ lined, making, status }: Pick<Page, 'lined' | 'making' | 'status'>): PodcastStatus {
  if (!status) return { state: 'none' };
  if (!making && lined && status.state === 'running' && besides.has(status.run)) return lined;
  const { workflow } = status;
  return making && status.state === 'done'
    ? { ...(workflow && { workflow }), state: 'running', run: 'episode', progress: null }
    : status;
}

/** The question that is next, or what came of them. */
export function columnStep(page: Page): ColumnStep {
  const { answered, back } = page;
  const status = shownStatus(page);
  if (status.state !== 'done') return 'made';
  if (back) return back;
  const { episode, folder, mics, rows, voices, workflow } = status;
  if (episode) return 'made';
  const isFootage = workflow === 'edit-footage';
  if (isFootage && answered.sound !== folder) return 'sound';
  if (isFootage && answered.color !== folder) return 'color';
  const hasWho = !isFootage && (rows.length > 1 || mics > 1);
  const isNamed = rows.every(({ confirmed }) => confirmed);
  if (hasWho && !isNamed && answered.who !== folder) return 'who';
  if (!isFootage && voices && voices.count > 1 && !voices.seats && answered.voices !== folder) return 'voices';
  return 'cut';
}
