import { addBeatAt, editedBeats, readBeatEdits, removeBeatAt, writeBeatEdits } from '@vantora/core/sound/beatEdits.ts';
import { parseBeatsFile } from '@vantora/core/sound/beatsFile.ts';
import { projectAddress, type ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { projectSwitches } from '../../frame/project/projectSession.ts';
import { pathOfFile } from '../frameToken.ts';
import type { AssetRequest, AssetSnapshot } from './assetLoader.ts';
import { clipClock } from './clipClock.ts';
import { fileVersion, useFileVersion } from './fileVersions.ts';
import { mediaAssets, useMediaAsset } from './mediaAssets.ts';
import { decodeSound, fileAddress, workOnSound } from './soundWork.ts';

/** Seconds. A shorter sound is an effect; a longer one is no song, and would fill the memory when it is decoded. */
const LENGTHS = { least: 8, most: 600 };

/** Where a clip's beats fall, in seconds of the film; none before they have been looked for. */
export function beatsOf(projectId: string, clip: TimelineElement): Seconds[] {
  const path = songOf(clip);
  return path ? placed(mediaAssets.getSnapshot(beatsRequest(projectId, path, versionOf(path))), clip) : [];
}

/** Looks for the beats of a sound while its clip is shown. */
export function useBeats(projectId: string, clip: TimelineElement): Seconds[] {
  const path = songOf(clip);
  const version = useFileVersion(path ?? '') + useFileVersion(beatsFileOf(path ?? ''));
  const request = useMemo(() => (path ? beatsRequest(projectId, path, version) : null), [projectId, path, version]);
  return placed(useMediaAsset(request), clip);
}

function songOf({ tag, src, duration, sourceDuration = duration }: TimelineElement): ProjectPath | undefined {
  const mayBeSong = tag === 'audio' && sourceDuration >= LENGTHS.least && sourceDuration <= LENGTHS.most;
  return mayBeSong && src ? pathOfFile(src) : undefined;
}

/** Beats that an agent or another program has written down beside a recording. */
const beatsFileOf = (path: ProjectPath): ProjectPath => `${path.replace(/\.[^./]+$/, '')}.beats.json`;

const versionOf = (path: ProjectPath) => fileVersion(path) + fileVersion(beatsFileOf(path));

async function writtenBeats(projectId: string, path: ProjectPath, signal: AbortSignal) {
  const answer = await fetch(`${projectAddress(projectId, 'files', beatsFileOf(path))}?optional=1`, { signal });
  const { content = '' } = (await answer.json()) as Partial<ProjectAnswer<'files'>>;
  return parseBeatsFile(content)?.times;
}

/** Seconds of the recording; one without a steady beat has none. */
function beatsRequest(projectId: string, path: ProjectPath, version: number): AssetRequest<Seconds[]> {
  return {
    key: `${path} ${version}`,
    projectId,
    sessionEpoch: projectSwitches(),
    kind: 'beats',
    priority: 'overscan',
    async load(signal) {
      const known = await writtenBeats(projectId, path, signal);
      if (known) return { value: known, weight: known.length * 8 };
      const sound = await decodeSound(fileAddress(projectId, path), { signal });
      signal.throwIfAborted();
      const { beatTimes, bpmConfidence } = await workOnSound('analyzeBeats', sound);
      return { value: bpmConfidence === 'high' ? beatTimes : [], weight: beatTimes.length * 8 };
    },
  };
}

/** The beat at a time of the film is moved or, without `to`, taken away; without `from` there is a new one. Null: no such beat. */
export function changedBeats(
  projectId: string,
  clip: TimelineElement,
  { from, to }: { from?: Seconds; to?: Seconds },
): { value: string | null } | null {
  const path = songOf(clip);
  const found =
    path === undefined ? undefined : mediaAssets.getSnapshot(beatsRequest(projectId, path, versionOf(path)));
  if (found?.status !== 'ready') return null;
  const { sourceOf } = clipClock(clip);
  const before = readBeatEdits(clip.beats);
  const without = from === undefined ? before : removeBeatAt(before, found.value, sourceOf(from - clip.start));
  if (from !== undefined && without === before) return null;
  const after = to === undefined ? without : addBeatAt(without, found.value, sourceOf(to - clip.start));
  return after === before ? null : { value: writeBeatEdits(after) };
}

function placed(beats: AssetSnapshot<Seconds[]>, clip: TimelineElement): Seconds[] {
  if (beats.status !== 'ready') return [];
  const { timeOf } = clipClock(clip);
  return editedBeats(beats.value, readBeatEdits(clip.beats)).flatMap((beat) => {
    const time = timeOf(beat);
    return time >= 0 && time <= clip.duration ? clip.start + time : [];
  });
}
