import { checkVideo, type Evidence } from '@vantora/footage/evidence/checkVideo.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';

/** Nobody waits longer for it: the answer goes without. */
const longestMs = 120_000;

/**
 * What is measured of a video that a tool has made, so that an agent judges it by facts. `edited`: it was cut before, and
 * its jumps are its own. Nothing where nothing could be measured in time.
 */
async function evidenceOf(file: string, edited: boolean, signal: AbortSignal): Promise<Evidence | undefined> {
  const limit = AbortSignal.any([signal, timeLimit(longestMs)]);
  // One by one: of a long video the picture is not looked at, and its sound may be late all the same.
  const measure = async <Check extends 'continuity' | 'av_offset'>(check: Check) =>
    (await checkVideo(file, { checks: [check], signal: limit }).catch(() => undefined))?.[check];
  const [continuity, offset] = await Promise.all([measure('continuity'), measure('av_offset')]);
  signal.throwIfAborted();
  const events = (continuity?.events as { type: string }[] | undefined) ?? [];
  const kept = edited ? events.filter(({ type }) => type === 'flicker') : events;
  const checks = {
    ...(continuity && { continuity: { ...continuity, events: kept, tier: kept.length ? 'note' : 'ok' } as const }),
    ...(offset && !('missing' in offset) && { av_offset: offset }),
  };
  const all = Object.values(checks);
  return all.length ? { tier: all.some(({ tier }) => tier === 'note') ? 'note' : 'ok', ...checks } : undefined;
}

/** An answer that names a video gets what is measured of it. */
export async function withEvidence<Answer extends { path?: ProjectPath }>(
  project: Folder,
  answer: Answer,
  { edited = false, signal }: { edited?: boolean; signal: AbortSignal },
): Promise<Answer & { evidence?: Evidence }> {
  if (answer.path === undefined || kindOf(answer.path) !== 'video') return answer;
  const evidence = await evidenceOf(await insideProject(project, answer.path), edited, signal);
  return evidence ? { ...answer, evidence } : answer;
}
