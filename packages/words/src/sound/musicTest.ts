import { BEAT_RATE } from '@vantora/core/sound/beats.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createKeptFacts } from '@vantora/media/keptFacts.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { AskWordWork } from '../edits/wordWork.ts';
import { soundOf } from './energies.ts';

const heardSeconds: Seconds = 20;
/** A talk may begin and end with music. */
const places = [0.25, 0.5, 0.75];

interface MusicTestParts {
  /** Each sound is judged once. */
  keptIn: string;
  ask: AskWordWork;
}

/** Whether a sound is music: it keeps a beat wherever one listens, as nobody does who speaks. */
export function createMusicTest({ keptIn, ask }: MusicTestParts) {
  const kept = createKeptFacts<boolean>(keptIn);

  async function hear(file: string, from: Seconds): Promise<Float32Array> {
    const stretch = ['-ss', String(from), '-t', String(heardSeconds)];
    const { output } = await runFfmpeg([
      ...soundOf([file], ...stretch),
      ...['-ac', '1', '-ar', String(BEAT_RATE), '-f', 'f32le', 'pipe:1'],
    ]);
    return new Float32Array(Uint8Array.from(output.subarray(0, output.length & ~3)).buffer);
  }

  return async (file: string, { sha, seconds }: { sha: string; seconds: Seconds }): Promise<boolean> => {
    const judge = async () => {
      const from = places.map((place) => Math.max(0, seconds * place - heardSeconds / 2));
      return ask('keepBeat', await Promise.all(from.map((second) => hear(file, second))));
    };
    // Whoever writes the file down tells what is wrong with it.
    return (await kept.get(sha, () => judge().catch(() => undefined))) ?? false;
  };
}

export type IsMusic = ReturnType<typeof createMusicTest>;
