// Joins the stand-in into the one file that is named. Many may be started at once, so the file comes in one step.
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { build } from 'rolldown';

const [file] = process.argv.slice(2);
const { output } = await build({
  input: join(import.meta.dirname, 'agent.ts'),
  platform: 'node',
  external: /^[@a-z]/,
  write: false,
});
mkdirSync(dirname(file), { recursive: true });
writeFileSync(`${file}.${process.pid}`, output[0].code);
renameSync(`${file}.${process.pid}`, file);
