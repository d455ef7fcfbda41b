import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** What films on the web are heard at. */
export const USUAL_LUFS = -14;
/** Decoders and loudspeakers need a little room above the loudest sample. */
const highestPeakDb = -1;
/** As far as a clip's volume goes: four times its own. */
const mostGainDb = 20 * Math.log10(4);
const leastGainDb = -40;
const silenceLufs = -69;

/** Lets sound through and measures it; `readLoudness` finds the result in what FFmpeg prints with `-loglevel info`. */
export const METER = 'ebur128=peak=true:framelog=verbose';

export interface PlayedWindow {
  /** Seconds into the file. */
  mediaStart: Seconds;
  /** How long the clip plays on the film's clock; null: to the end of the file. */
  duration: Seconds | null;
  playbackRate: number;
}

export interface Loudness {
  integratedLufs: number;
  truePeakDbfs: number;
}

export async function measureLoudness(
  file: string,
  { mediaStart, duration, playbackRate }: PlayedWindow,
  signal: AbortSignal,
): Promise<Loudness> {
  const { audio } = await probe(file, signal);
  if (!audio) throw new Refusal('This clip has no sound.');
  const from = mediaStart > 0 ? ['-ss', String(mediaStart)] : [];
  const length = duration === null ? [] : ['-t', String(duration * playbackRate)];
  const meter = ['-map', `0:a:${audio.number}`, '-af', METER, '-f', 'null', '-'];
  const { log } = await runFfmpeg([...fileInput(file, ...from, ...length), '-loglevel', 'info', ...meter], { signal });
  return readLoudness(log);
}

export function readLoudness(log: string): Loudness {
  const summary = log.slice(Math.max(0, log.lastIndexOf('Summary:')));
  const read = (pattern: RegExp, missing: string) => {
    const value = Number(pattern.exec(summary)?.[1]?.replace('-inf', '-Infinity') ?? NaN);
    if (Number.isNaN(value)) throw new Refusal(`FFmpeg did not report ${missing} for this audio stream`);
    return value;
  };
  return {
    integratedLufs: read(/I:\s*(-?(?:[\d.]+|inf))\s*LUFS/, 'integrated loudness'),
    truePeakDbfs: read(/Peak:\s*(-?(?:[\d.]+|inf))\s*dBFS/, 'true peak'),
  };
}

const rounded = (value: number) => Math.round(value * 1e4) / 1e4;

/** The volume at which a clip is as loud as asked, as far as it can be without distortion. */
export function planLoudness(
  { integratedLufs, truePeakDbfs }: Loudness,
  { id, volume, targetLufs }: { id: string; volume: number; targetLufs: number },
) {
  if (integratedLufs <= silenceLufs)
    throw new Refusal(`#${id} is silent in the played window; there is nothing to normalize`);
  const wanted = targetLufs - integratedLufs;
  const limits = { 'true-peak': highestPeakDb - truePeakDbfs, 'gain-range': mostGainDb };
  const gainDb = Math.max(leastGainDb, Math.min(wanted, ...Object.values(limits)));
  const [limitedBy = null] = Object.entries(limits).flatMap(([name, limit]) =>
    gainDb < wanted && gainDb === limit ? [name] : [],
  );
  const currentDb = volume > 0 ? 20 * Math.log10(volume) : 0;
  return {
    targetId: id,
    targetLufs,
    sourceLufs: integratedLufs,
    previousVolume: volume,
    volume: rounded(10 ** (gainDb / 20)),
    gainDb: rounded(gainDb),
    changeDb: rounded(gainDb - currentDb),
    projectedLufs: rounded(integratedLufs + gainDb),
    projectedTruePeakDbfs: rounded(truePeakDbfs + gainDb),
    limitedBy: gainDb > wanted ? 'gain-range' : limitedBy,
  };
}
