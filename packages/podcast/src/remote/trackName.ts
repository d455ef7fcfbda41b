import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import type { TrackKind } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { kindOfRecording } from '../session/sessionLayout.ts';

/** "Ada Lovelace-raw-video.mp4", "raw_audio_Ada.wav". */
const marker = /(?:^|[\s_.-])raw[\s_.-]*(video|audio)(?![a-z])/i;

/** Nothing for any other download, and for one that the browser still writes under a name of its own. */
export function kindOfTrack(name: string): TrackKind | undefined {
  const kind = kindOfRecording(name);
  const isTrack = !name.startsWith('.') && marker.exec(name)?.[1]?.toLowerCase() === kind;
  return isTrack ? kind : undefined;
}

/** Whose track it is, as a name that a folder can have on every system: the words before the mark, or else behind it. */
export function speakerOf(name: string): string | undefined {
  const stem = name.replace(/\.[^.]+$/, '').replace(/ ?\(\d+\)$/, ''); // browsers number what they have twice
  const mark = marker.exec(stem);
  if (!mark) return undefined;
  return [stem.slice(0, mark.index), stem.slice(mark.index + mark[0].length)]
    .map((words) => folderNameFrom(words.replaceAll('_', ' ')).replace(/[\s-]+$/, ''))
    .find((words) => /\p{L}/u.test(words));
}
