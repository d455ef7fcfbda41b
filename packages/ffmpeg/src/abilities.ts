/*
 * Asks the FFmpeg program for its filters, encoders and decoders and keeps the answer for each
 * program path.
 */
import { runFile } from '@vantora/system/process/runFile.ts';

import { findTool } from './findTool.ts';

export interface Abilities {
  filters: ReadonlySet<string>;
  encoders: ReadonlySet<string>;
  decoders: ReadonlySet<string>;
}

const known = new Map<string, Promise<Abilities>>();

/** What this computer's FFmpeg was built with. Asked once. */
export async function abilities(): Promise<Abilities> {
  const program = findTool('ffmpeg');
  const asked = known.get(program) ?? ask(program);
  // The promise is stored, not its result, so callers that arrive during the first run share it.
  known.set(program, asked);
  return asked.catch((failure) => {
    // Forgotten after a failure, so the next call asks again.
    known.delete(program);
    throw failure;
  });
}

async function ask(program: string): Promise<Abilities> {
  const names = async (list: string) => {
    const { stdout } = await runFile(program, ['-hide_banner', `-${list}`], { timeoutMs: 20_000 });
    // From ` V....D libx264 ` it takes `libx264`; legend lines such as ` V..... = Video` don't
    // match.
    return new Set(stdout.split('\n').flatMap((line) => /^ *[A-Z.|]{2,6} +([\w-]+) /.exec(line)?.[1] ?? []));
  };
  const [filters, encoders, decoders] = await Promise.all([names('filters'), names('encoders'), names('decoders')]);
  return { filters, encoders, decoders };
}
