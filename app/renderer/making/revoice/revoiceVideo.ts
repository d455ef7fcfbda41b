/*
 * Has a recording spoken anew through `desktop.voices.mirrorVideo` and tells how it goes in one
 * progress notice. The store holds the open question and the keys of the recordings under way, by
 * which a second request for the same recording is turned away. A run ends that notice as saved,
 * refused or failed, and then gives its key back.
 */
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { NoticeAction } from '@vantora/studio-contracts/notices.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { noticeChannel, progressNotice } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';

export interface RevoiceAsk {
  project: Folder;
  recording: ProjectPath;
  /** Where it is played from. */
  address: string | undefined;
  /** Whose words are spoken anew: their labels, and their names. Without it everybody's; null: the person is still to say. */
  speakers?: { labels: string[]; name: string } | null;
}

interface RevoiceState {
  /** What the person is being asked about. */
  ask: RevoiceAsk | null;
  /**
   * Keys made by revoiceKey. Each change puts a new array here, since zustand tells its
   * subscribers by identity.
   */
  running: readonly string[];
}

export const useRevoice = create<RevoiceState>(() => ({ ask: null, running: [] }));

export const revoiceKey = (project: Folder, recording: ProjectPath): string => `${project}/${recording}`;

const { showNotice } = noticeChannel('media');
/** Of a longer video only the beginning is spoken anew. */
const LONGEST: Seconds = 180;

async function isLong({ project, recording }: RevoiceAsk): Promise<boolean> {
  // A list that cannot be read counts as empty: this answer only words the notice, so it must not
  // stop the work.
  const media = await desktop.media.list(project).catch(() => []);
  // Unlisted or without a length counts as 0, and exactly 180 seconds is not long yet.
  return (media.find(({ path }) => path === recording)?.durationSeconds ?? 0) > LONGEST;
}

/** Makes a video in which this voice speaks; one of each recording at a time. */
export async function revoiceVideo(ask: RevoiceAsk, chosen: Voice): Promise<void> {
  const { project, recording, speakers } = ask;
  const { mode, name: voice, voice_id } = chosen;
  const key = revoiceKey(project, recording);
  if (useRevoice.getState().running.includes(key)) return;
  if (mode !== undefined && mode !== 'instant')
    return showNotice(`${voice} is a ${String(mode)} clone. Re-voicing needs an instant clone.`, 'error');
  // Set before the first await, so a second press during isLong already finds the key.
  useRevoice.setState(({ running }) => ({ running: [...running, key] }));
  const long = await isLong(ask);
  const what = `${speakers ? `${speakers.name} in ` : ''}${long ? 'the first 3 minutes of ' : ''}${nameOf(recording)}`;
  const progress = progressNotice(
    'media',
    `Re-voicing ${what} as ${voice}… It takes about twice as long as what it re-voices.`,
  );
  try {
    // Undefined and null speakers alike leave the field out of the request.
    const wish = { projectPath: project, recording, voice_id, ...(speakers && { speakers: speakers.labels }) };
    const answer = await desktop.voices.mirrorVideo(wish);
    if (answer.at === 'ready')
      return progress.end({
        message: `Saved ${nameOf(answer.value.path)} to your media${answer.value.isCut ? ' (its first 3 minutes)' : ''}`,
      });
    const addKey: NoticeAction = {
      label: 'Add your key',
      // The retry runs the whole function again; the finally below has freed the key by then, so
      // the check at the top lets it through.
      run(dismiss) {
        dismiss();
        openKeyAsk({ from: 'voices', then: () => void revoiceVideo(ask, chosen) });
      },
    };
    progress.end({ tone: 'error', message: answer.message, ...(answer.need?.endsWith('key') && { action: addKey }) });
  } catch (failure) {
    progress.end({ tone: 'error', message: failureSentence(failure, "Couldn't re-voice the video") });
  } finally {
    // Runs after the early return in the try as well.
    useRevoice.setState(({ running }) => ({ running: running.filter((one) => one !== key) }));
  }
}

/**
 * 'media/a.mp4' gives 'a.mp4'; without a slash lastIndexOf is -1, so the slice starts at 0 and
 * keeps everything.
 */
export const nameOf = (path: ProjectPath): string => path.slice(path.lastIndexOf('/') + 1);
