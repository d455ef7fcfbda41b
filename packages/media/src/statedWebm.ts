import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { basename, join } from 'node:path';

/** Pages record films that do not say how long they are. Answers a copy in `folder` that does, where one is needed. */
export async function statedWebm(file: string, folder: string, signal?: AbortSignal): Promise<string | undefined> {
  if (!/\.webm$/i.test(file)) return undefined;
  try {
    if ((await probe(file, signal)).seconds !== null) return undefined;
    const output = join(folder, basename(file));
    await runFfmpeg([...fileInput(file), '-map', '0', '-c', 'copy', '-fflags', '+bitexact', output], {
      ...(signal && { signal }),
    });
    return (await probe(output, signal)).seconds === null ? undefined : output;
  } catch {
    signal?.throwIfAborted();
    return undefined; // it plays without as well
  }
}
