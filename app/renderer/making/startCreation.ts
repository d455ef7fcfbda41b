import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { CreationRequest, CreationRow, MakingTarget } from '@vantora/studio-contracts/making/creations.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { whoPaysNow } from '../account/whoPays.ts';
import { noteError, track } from '../frame/reports.ts';
import { routeOf } from './asks.ts';
import { creationHistory } from './creationHistory.ts';

/** Why it was not begun. */
export type NotStarted = { words: string; need?: PayNeed | null };

/**
 * Has a thing made for the project. Answers as soon as it is under way; from then on its row tells how it goes. `id`: the
 * request's, a UUID.
 */
export async function startCreation(
  project: Folder,
  ask: CreationRequest,
  id: string,
  target?: MakingTarget,
): Promise<NotStarted | null> {
  const paying = whoPaysNow(routeOf(ask.kind));
  const payer = paying && 'payer' in paying ? paying.payer : 'plan';
  track(['generate_media_made', 'words_bar', ask.kind, ...countedFacts(ask), payer].join(':'));
  const history = creationHistory(project);
  const rowNow = () => history.read().jobs.find((job) => job.id === id);
  let stop = () => {};
  const underWay = new Promise<null>((settle) => {
    stop = history.subscribe(() => rowNow()?.state === 'running' && settle(null));
  });
  const ended = desktop.assetCreation.generate(project, ask, id, target).then(
    async () => {
      await history.refresh();
      return failureOf(rowNow());
    },
    async (failure: unknown) => {
      if (isRefusal(failure)) return { words: failure.message };
      noteError(failure, 'startCreation');
      const jobs = await desktop.assetCreation.list(project).catch(() => undefined);
      if (!jobs) return { words: 'That may have started. Check All files before you make it again.' };
      if (jobs.some((job) => job.id === id && job.state !== 'failed')) return null;
      return { words: "That didn't start. Your words are back in the bar." };
    },
  );
  // A refusal that comes at once is told in the bar, where the words still stand.
  return Promise.race([ended, underWay.then(() => soon(ended))]).finally(stop);
}

/** Model, resolution and about how long, as uses are counted. */
function countedFacts(ask: CreationRequest): string[] {
  if (ask.kind !== 'video') return [(ask.kind === 'image' && ask.model) || 'none', 'none', 'none'];
  const { duration = 5, model = 'none', resolution = 'none' } = ask;
  return [model, resolution, duration <= 5 ? '5' : duration <= 10 ? '6-10' : duration <= 15 ? '11-15' : '16+'];
}

const soonMs = 1200;
const soon = (ended: Promise<NotStarted | null>) =>
  Promise.race([ended, new Promise<null>((settle) => setTimeout(settle, soonMs, null))]);

function failureOf(row: CreationRow | undefined): NotStarted | null {
  if (row?.state !== 'failed') return null;
  return { words: row.message ?? "It didn't land here. All files shows how it went.", need: row.need };
}
