import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * The built form of a `*.worker.ts` or `*.process.ts` for the module `here`: it lies beside the built program, or with
 * those that a run of tests brings along. Nothing where only the source is, which takes Node a second or two to read.
 */
export function builtModule(here: string, name: string): string | undefined {
  if (!here.endsWith('.ts')) return fileURLToPath(new URL(`./${name}.mjs`, here));
  const { VANTORA_PROGRAMS: built } = process.env;
  const file = built && join(built, `${name}.mjs`);
  return file && existsSync(file) ? file : undefined;
}
