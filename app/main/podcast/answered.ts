import type { PodcastAnswer, PodcastRefusalCode } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

/** For calls whose pages show a refusal beside what was asked, instead of as a failure. */
export async function answered<Result extends object>(
  what: string,
  work: () => Promise<Result | void>,
): Promise<PodcastAnswer<Result>> {
  try {
    return { ok: true, ...((await work()) as Result) };
  } catch (failure) {
    if (isStop(failure)) return { ok: false, code: 'stopped', error: 'The podcast edit was stopped.' };
    if (isRefusal(failure)) return { ok: false, error: failure.message, ...codeOf(failure) };
    noteError(failure, what);
    return { ok: false, error: 'Something went wrong in Vantora. Nothing was changed; try again.' };
  }
}

/** Why it was refused, for pages that do more than say the sentence. */
const codeOf = (failure: Error & { code?: PodcastRefusalCode }) => (failure.code ? { code: failure.code } : {});

const isStop = (failure: unknown) => failure instanceof Error && failure.name === 'AbortError';
