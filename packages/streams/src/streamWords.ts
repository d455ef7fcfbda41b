import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** What the person reads of a stream, beyond what goes wrong with the recording program. */
export const streamWords = {
  off: 'Stream clips aren’t available in this version of Vantora.',
  noChannel: 'That isn’t the name of a Twitch channel. Type it as it stands behind twitch.tv/, or leave it empty.',
  nothingRecorded: 'Nothing was recorded, so there are no clips. Start a recording in OBS when you stream.',
  nothingFound: 'Nobody wrote much and nothing was loud, so no moment stood out.',
  replayOnly: 'They were cut while you streamed; there is no recording to look for more in.',
  closedEarly: 'OBS was closed before you ended the stream.',
  buildFailed:
    'The clips couldn’t be cut from the recording. Look whether its file is still there and the disk has room.',
};

const lengthWords = (seconds: Seconds): string => {
  const minutes = Math.round(seconds / 60);
  if (minutes < 1) return `${Math.round(seconds)} s`;
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
};

interface Built {
  seconds: Seconds;
  failed: number;
  soundLost: boolean;
  /** How often people began to write. */
  bursts: number;
}

/** What came of a stream, in a line or two. Its recording may lie in several files. */
export function builtMessage(files: readonly Built[], clips: number): string {
  const many = (count: number, one: string) => `${count} ${one}${count === 1 ? '' : 's'}`;
  const sum = (field: 'seconds' | 'failed' | 'bursts') => files.reduce((all, one) => all + one[field], 0);
  const [bursts, failed] = [sum('bursts'), sum('failed')];
  return [
    `From ${lengthWords(sum('seconds'))} of stream.`,
    ...(clips ? [] : [streamWords.nothingFound]),
    ...(clips && bursts ? [`Chat jumped ${many(bursts, 'time')}.`] : []),
    ...(files.some(({ soundLost }) => soundLost) ? ['The sound couldn’t be read, so only chat counted.'] : []),
    ...(failed ? [`${many(failed, 'moment')} couldn’t be cut.`] : []),
  ].join(' ');
}
