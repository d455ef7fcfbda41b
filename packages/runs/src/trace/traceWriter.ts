import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { chmod, open } from 'node:fs/promises';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';

import { jsonWithout } from './secrets.ts';
import { pruneTraces, TRACE_DIR } from './traceFolder.ts';

type TraceRecord = { k: string } & Record<string, unknown>;

interface PictureReference {
  sha256: string;
  bytes: number;
  type: string;
}

export interface TraceWriter {
  file: string;
  write(record: TraceRecord): void;
  /** A line that an agent printed, or context that it was given. Pictures in it are kept beside the trace. */
  writeText(record: TraceRecord & { text: string }): void;
  /** True when all of it is on the disk. */
  close(facts: Record<string, unknown>): Promise<boolean>;
}

interface TraceOptions {
  /** No line holds them. They may become more while the trace is written. */
  secrets?: () => Iterable<string>;
  mostBytes?: number;
}

const pictureKinds: [type: string, start: RegExp][] = [
  ['png', /^.PNG/],
  ['jpeg', /^ÿØÿ/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF[^]{4}WEBP/],
];
/** A JSON string that begins as one of those pictures does in base64. */
const inlinePicture = /"((?:iVBORw0KGg|\/9j\/|R0lGOD|UklGR)[\d+/A-Za-z]{64}[^"\\]*)"/g;

const openTraces = new Set<string>();

/** Nothing where the trace cannot be made: then the run goes on without one. */
export async function openTrace(
  project: Folder,
  id: string,
  options: TraceOptions = {},
): Promise<TraceWriter | undefined> {
  const { secrets = () => [], mostBytes = 32 * 1024 * 1024 } = options;
  const opened = await createFile(project, id).catch((failure: unknown) => noteError(failure, 'runTraceOpen'));
  if (!opened) return undefined;
  const { file, stream } = opened;
  const began = performance.now();
  const pictures = new Set<string>();
  let state: 'open' | 'truncated' | 'failed' = 'open';
  let closed: Promise<boolean> | undefined;
  let bytes = 0;
  let last: Promise<unknown> = Promise.resolve();
  openTraces.add(file);
  stream.on('error', (failure) => {
    state = 'failed';
    noteError(failure, 'runTraceWrite');
  });

  function put(record: TraceRecord, t: number) {
    if (state === 'failed' || (state === 'truncated' && record.k !== 'exit')) return;
    const line = `${jsonWithout(secrets(), { ...record, t })}\n`;
    bytes += Buffer.byteLength(line);
    if (bytes > mostBytes && record.k !== 'exit') state = 'truncated';
    stream.write(state === 'truncated' && record.k !== 'exit' ? `${JSON.stringify({ k: 'truncated', t })}\n` : line);
  }

  /** Records stay in their order, also behind one whose pictures are still being written. */
  function queue(make: () => TraceRecord | Promise<TraceRecord>) {
    const t = Math.round(performance.now() - began);
    if (!closed) last = last.then(async () => put(await make(), t));
  }

  async function keepPicture(base64: string): Promise<PictureReference | undefined> {
    const content = Buffer.from(base64, 'base64');
    const [kind] = pictureKinds.find(([, start]) => start.test(content.toString('latin1', 0, 12))) ?? [];
    if (!kind || state !== 'open') return undefined;
    const sha256 = createHash('sha256').update(content).digest('hex');
    if (!pictures.has(sha256)) {
      await chmod(await mkdirInside(project, `${TRACE_DIR}/${id}`), 0o700);
      await writeInside(project, `${TRACE_DIR}/${id}/${sha256}.${kind}`, content, { mode: 0o600 });
      pictures.add(sha256);
    }
    return { sha256, bytes: content.length, type: `image/${kind}` };
  }

  async function withoutPictures(text: string): Promise<string> {
    const references: (PictureReference | undefined)[] = [];
    for (const [, base64] of text.matchAll(inlinePicture))
      references.push(await keepPicture(base64!).catch(() => undefined));
    return references.length ? text.replaceAll(inlinePicture, () => JSON.stringify(references.shift() ?? null)) : text;
  }

  return {
    file,
    write: (record) => queue(() => record),
    writeText: (record) => queue(async () => ({ ...record, text: await withoutPictures(record.text) })),
    close(facts) {
      queue(() => ({ ...facts, k: 'exit' }));
      closed ??= last
        .then(() => finished(stream.end()))
        .then(
          () => state !== 'failed',
          () => false,
        )
        .finally(() => openTraces.delete(file));
      return closed;
    },
  };
}

/** Never through a link, never a file that is there already, and for nobody else to read. */
async function createFile(project: Folder, id: string) {
  await pruneTraces(project, (file) => openTraces.has(file));
  const file = join(await mkdirInside(project, TRACE_DIR), `${id}.jsonl`);
  return { file, stream: (await open(file, 'ax', 0o600)).createWriteStream() };
}
