import { createKeptFacts } from '@vantora/media/keptFacts.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { askSoundThread } from '@vantora/studio-server/media/soundThread.ts';

/** Whether a sound is music. Each is judged once; `keptIn` remembers it. */
export function createMusicTest(keptIn: string) {
  const kept = createKeptFacts<boolean>(keptIn);
  return async (file: string, { sha, seconds }: { sha: string; seconds: Seconds }): Promise<boolean> => {
    // Whoever writes the file down tells what is wrong with it.
    const judge = () => askSoundThread<boolean>({ kind: 'beat', file, seconds }).catch(() => undefined);
    return (await kept.get(sha, judge)) ?? false;
  };
}

export type IsMusic = ReturnType<typeof createMusicTest>;
