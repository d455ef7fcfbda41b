/*
 * Posts the part of a clip that is heard, with its speed and volume, to the loudness route and
 * hands back the plan in the answer. A fetch that fails or is aborted before its answer comes
 * rejects with its own error; later failures end as a Refusal.
 */
import {
  projectAddress,
  type LoudnessPlan,
  type ProjectAnswer,
} from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { pathOfFile } from '../frameToken.ts';

/** What of a clip is heard is measured by the app; nothing is changed. */
export async function requestLoudnessPlan(
  projectId: string,
  { domId, duration, playbackRate = 1, playbackStart = 0, src = '', volume = 1 }: TimelineElement,
  targetLufs: number,
  signal: AbortSignal,
): Promise<LoudnessPlan> {
  const path = pathOfFile(src);
  if (!path) throw new Refusal('Only project media can be normalized');
  const answer = await fetch(projectAddress(projectId, 'loudness/normalize'), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    signal,
    body: JSON.stringify({
      id: domId,
      src: path.split('/').map(encodeURIComponent).join('/'),
      mediaStart: playbackStart,
      duration,
      playbackRate,
      volume,
      targetLufs,
    }),
  });
  // A body that is no JSON counts as an empty object, so it ends in the Refusal below and not in a
  // syntax error.
  const { error, plan } = (await answer.json().catch(() => ({}))) as ProjectAnswer<'loudness/normalize'>;
  if (!answer.ok || !plan) throw new Refusal(error ?? 'Could not measure this clip');
  return plan;
}
