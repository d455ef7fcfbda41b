import type { Host } from './host.ts';

/** Runs work whose files the Storage settings would clear: they wait for its end. `name`: "the transcription". */
export function untilDone({ joints }: Pick<Host, 'joints'>, name: string) {
  let running = 0;
  joints.hear('work', () => (running > 0 ? name : undefined));
  return async <Result>(work: () => Promise<Result>): Promise<Result> => {
    running++;
    try {
      return await work();
    } finally {
      running--;
    }
  };
}
