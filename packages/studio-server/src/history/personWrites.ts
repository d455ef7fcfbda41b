import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';

interface Writes {
  /** One more with each write that begins. */
  generation: number;
  readers: number;
  pending: Set<Promise<unknown>>;
}

/** Long writes in the person's name hold up no other write; undo, and who asks whose a file is, wait for them. */
export function createPersonWrites() {
  const projects = new Map<string, Writes>();

  async function using<Result>(project: Folder, work: (writes: Writes) => Promise<Result>): Promise<Result> {
    const key = pathKey(project);
    const writes = projects.get(key) ?? { generation: 0, readers: 0, pending: new Set() };
    projects.set(key, writes);
    writes.readers++;
    try {
      return await work(writes);
    } finally {
      if (--writes.readers === 0) projects.delete(key);
    }
  }

  async function landed({ pending }: Writes): Promise<void> {
    while (pending.size) await Promise.allSettled(pending);
  }

  return {
    track: <Result>(project: Folder, write: () => Promise<Result>) =>
      using(project, (writes) => {
        const done: Promise<Result> = write().finally(() => writes.pending.delete(done));
        writes.generation++;
        writes.pending.add(done);
        return done;
      }),

    /** Never from inside such a write. */
    settled: (project: Folder) => using(project, landed),

    /** Reads again until no write has come in between. */
    readAfter: <Result>(project: Folder, read: () => Promise<Result>) =>
      using(project, async (writes) => {
        for (;;) {
          await landed(writes);
          const { generation } = writes;
          const result = await read();
          if (writes.generation === generation) return result;
        }
      }),
  };
}
