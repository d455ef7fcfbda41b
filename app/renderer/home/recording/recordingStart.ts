import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { create } from 'zustand';
import { SendCancelled } from '../../composer/connect/connectAgent.ts';
import { copyToken } from '../../composer/draft/fileCopies.ts';
import { createProjectAndSend } from '../../composer/newProject/createAndSend.ts';
import { typedWords } from '../../composer/references/promptReference.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';

interface RecordingStart {
  /** Tokens of the files that the film is made from, in their order. */
  recordings: readonly string[];
  /** What is to be done with them; nothing is needed. */
  words: string;
  starting: boolean;
  error: string | null;
}

const none: RecordingStart = { recordings: [], words: '', starting: false, error: null };

/** It lasts as long as the page: files that nobody has copied cannot outlive it. */
export const useRecordingStart = create<RecordingStart>(() => none);

/** Takes the videos and sounds among them, and says how many others there were. */
export function takeRecordings(files: readonly File[], via: 'drop' | 'picker'): void {
  if (useRecordingStart.getState().starting) return;
  const kept = files.filter(({ name }) => isRecording(name));
  const skipped = files.length - kept.length;
  useRecordingStart.setState(({ recordings }) => ({
    recordings: [...recordings, ...kept.map((file) => copyToken(file))],
    error: skipped > 0 ? `${skipped} skipped: Script takes video or audio files.` : null,
  }));
  if (kept.length === 0) return;
  const kinds = new Set(kept.map(({ name }) => kindOf(name)));
  track(`script_files_picked:${fewOrMany(kept.length)}:${kinds.size > 1 ? 'both' : [...kinds].join('')}:${via}`);
}

export function removeRecording(token: string): void {
  useRecordingStart.setState(({ recordings }) => ({
    recordings: recordings.filter((one) => one !== token),
    error: null,
  }));
}

/** A film of the recordings, with its words beside it. An agent hears of it only if there is something to be done. */
export async function startFromRecordings(): Promise<void> {
  const { recordings, starting, words } = useRecordingStart.getState();
  if (starting || recordings.length === 0) return;
  track(`script_started:${fewOrMany(recordings.length)}:${typedWords(words) !== ''}`);
  useRecordingStart.setState({ starting: true, error: null });
  try {
    await createProjectAndSend([...recordings, words].join(' '), {
      fromRecordings: true,
      onOpened() {
        useRecordingStart.setState(none);
        useSideColumn.setState({ open: 'script' });
      },
    });
  } catch (failure) {
    if (!(failure instanceof SendCancelled)) useRecordingStart.setState({ error: failureSentence(failure) });
  } finally {
    useRecordingStart.setState({ starting: false });
  }
}

const isRecording = (name: string) => ['video', 'audio'].includes(kindOf(name));
const fewOrMany = (count: number) => (count === 1 ? '1' : count <= 5 ? '2-5' : count <= 20 ? '6-20' : '21+');
