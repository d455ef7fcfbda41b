/*
 * Asks the app's server to freeze a frame of a clip, then lets the shown picture follow the
 * changed file. The request and the following run as one job in the save queue. Whatever goes
 * wrong inside is caught, reported, told to the person and returned as a refusal, so a caller gets
 * a status to look at and no exception.
 */
import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { EditCallbacks } from '@vantora/studio-contracts/edits/callbacks.ts';
import { WRITE_TOKEN_HEADER } from '@vantora/studio-contracts/history/write.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { fileOf, targetOf } from '../clipKey.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { cutFacts, reportEditFailure } from '../reports/editReports.ts';
import type { SaveQueue } from '../saves/saveQueue.ts';

interface FreezeParts {
  projectId: string;
  queue: Pick<SaveQueue, 'run'>;
  picture: Pick<FilmPicture, 'follow'>;
  blockReason: () => string | null;
  tell: EditCallbacks['onNotice'];
}

/** Milliseconds: a picture deep in a long recording takes its time, and undo waits for it. */
const LONGEST_WAIT = 60_000;

/** The still comes out of the video's own file, so the app makes this edit; the page follows. */
export function createFreezeEdit(parts: FreezeParts): Pick<EditCallbacks, 'onFreezeFrame'> {
  const { projectId, queue, picture, blockReason, tell } = parts;
  return {
    async onFreezeFrame(clip, time) {
      const [path, target] = [fileOf(clip), targetOf(clip)];
      // The server gets the time within the clip's own composition: at 12.5 s of the film, in a
      // composition that starts at 10 s, the playhead is 2.5.
      const playhead = roundForSource(time - (clip.parentCompositionStart ?? 0));
      try {
        const reason = blockReason() ?? (target ? null : 'This clip has no id to freeze it by');
        // Thrown, not returned, so that a blocked edit takes the same path of report and notice as
        // a failed one.
        if (reason !== null) throw new Refusal(reason);
        await queue.run(async () => {
          const answer = await fetch(projectAddress(projectId, 'file-mutations/freeze-frame'), {
            method: 'POST',
            headers: { 'content-type': 'application/json', [WRITE_TOKEN_HEADER]: `freeze:${crypto.randomUUID()}` },
            signal: AbortSignal.timeout(LONGEST_WAIT),
            body: JSON.stringify({ path, target, playhead }),
          });
          // An answer without readable JSON counts as an empty object, so that the status below
          // still decides and the general sentence is used.
          const { error } = (await answer.json().catch(() => ({}))) as ProjectAnswer<'file-mutations/freeze-frame'>;
          if (!answer.ok) throw new Refusal(error ?? 'Freeze frame failed');
          // Part of the queued job, which therefore ends only after the picture has followed.
          await picture.follow([path]);
        });
        tell(`Froze a 2 s still at ${time.toFixed(2)}s`);
        return { status: 'saved' };
      } catch (failure) {
        // Only the words of a refusal are shown as they are; a timeout or a broken connection gets
        // the general sentence.
        const reason = isRefusal(failure) ? failure.message : 'Freeze frame failed';
        reportEditFailure(reason, { kind: 'split', cut: cutFacts(clip, time) });
        tell(reason, 'error');
        return { status: 'refused', reason };
      }
    },
  };
}
