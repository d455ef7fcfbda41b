/*
 * Turns the places in built `.mjs` files that a stack names into places in their sources. Each
 * line of the stack goes through `placed` by itself, and the lines are joined again in their old
 * order. Lines that name the same file share one reading of its map.
 */
import { readFile } from 'node:fs/promises';
import { SourceMap } from 'node:module';
import { fileURLToPath } from 'node:url';
import { answerRequests } from '../process/workerThread.ts';

const maps = new Map<string, Promise<SourceMap | undefined>>();

function mapOf(file: string) {
  const map =
    maps.get(file) ??
    readFile(`${file.startsWith('file:') ? fileURLToPath(file) : file}.map`, 'utf8').then(
      (text) => new SourceMap(JSON.parse(text) as ConstructorParameters<typeof SourceMap>[0]),
      () => undefined,
    );
  maps.set(file, map);
  return map;
}

async function placed(line: string): Promise<string> {
  const [whole, file, row, column] = /((?:file:\/\/|[a-z]:\\|\/)[^():]*\.mjs):(\d+):(\d+)/i.exec(line) ?? [];
  // A stack counts rows and columns from 1, the map from 0: `:10:5` is looked up as 9 and 4.
  const entry = file && (await mapOf(file))?.findEntry(Number(row) - 1, Number(column) - 1);
  // What the build has put in between comes from no source.
  if (!whole || !entry || !('originalSource' in entry) || !entry.originalSource) return line;
  // `../../src/a.ts` becomes `src/a.ts`.
  const source = entry.originalSource.replace(/^(?:\.\.?\/)+/, '');
  return line.replace(whole, `${source}:${entry.originalLine + 1}:${entry.originalColumn + 1}`);
}

answerRequests<string, string>(async (stack) => (await Promise.all(stack.split('\n').map(placed))).join('\n'));
