/*
 * Words the title at the top of the column, with the episode's length beside it once there is one.
 * `columnHead` goes by the state of the status first, and the column's step counts only when that
 * state is `done`. A running state is worded by `progressTitle`, which looks from the most
 * specific words to the most general.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type {
  PodcastProgress,
  PodcastRunKind,
  PodcastStatus,
} from '@vantora/studio-contracts/podcast/podcastStatus.ts';

/** What the column asks or shows once the recording is lined up. */
export type ColumnStep = 'who' | 'voices' | 'sound' | 'color' | 'cut' | 'made';

export type ColumnHead = { title: string; figure?: string };

/**
 * `made` has no entry because its title comes from the clip or the workflow.
 */
const stepTitles: Record<Exclude<ColumnStep, 'made'>, string> = {
  who: 'Who is on each camera?',
  voices: 'Whose voice is it?',
  sound: 'Clean up the sound?',
  color: 'Color the footage?',
  cut: 'How should it cut?',
};

const runTitles: Record<PodcastRunKind, string> = {
  cameras: 'Lining up the cameras',
  transcribe: 'Writing out the words',
  episode: 'Making the episode',
  'podcast-grade': 'Grading the cameras',
};

/**
 * Kinds missing here, such as `transcribe`, fall through to `runTitles`.
 */
const footageRunTitles: Partial<Record<PodcastRunKind, string>> = {
  cameras: 'Reading your footage',
  episode: 'Making the cut',
  'podcast-grade': 'Grading your footage',
};

/** The steps of a run that have a title of their own. */
const stepsOfRuns: Record<string, string> = {
  transcribe: 'Writing out the words',
  words: 'Writing out the words',
};

function progressTitle(kind: PodcastRunKind, progress: PodcastProgress | null, isFootage: boolean): string {
  if (!progress && kind === 'cameras') return isFootage ? 'Starting Edit my footage' : 'Starting the podcast edit';
  // The reported step wins over the kind of run: an `episode` run at its `words` step reads
  // "Writing out the words" in both workflows.
  return stepsOfRuns[progress?.step ?? ''] ?? (isFootage ? footageRunTitles[kind] : undefined) ?? runTitles[kind];
}

/** The one line at the column's top. */
export function columnHead(status: PodcastStatus, step: ColumnStep, isUndone = false): ColumnHead {
  const isFootage = status.workflow === 'edit-footage';
  switch (status.state) {
    case 'none':
      return { title: 'Episode' };
    case 'running':
      return { title: progressTitle(status.run, status.progress, isFootage) };
    case 'failed':
      return { title: isFootage ? 'Edit my footage stopped' : 'The podcast edit stopped' };
    case 'interrupted':
      return { title: isFootage ? 'Edit my footage was stopped' : 'Lining up the cameras was stopped' };
    case 'done': {
      // Has to come before the step titles, or an undone cut would get the question "How should it
      // cut?" instead.
      if (step === 'cut' && isUndone) return { title: isFootage ? 'Cut undone' : 'Episode undone' };
      if (step !== 'made') return { title: stepTitles[step] };
      const { clip, episode } = status;
      const title = clip?.title ?? (isFootage ? 'Your cut' : 'Episode');
      // Without an episode the spread adds nothing, so `figure` is absent and not a key holding
      // undefined.
      return { title, ...(episode && { figure: filmTime(episode.seconds, 0) }) };
    }
  }
}
