import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';

const record = '.vantora/references.json';
const hashes = z.array(z.string());

const readRecord = async (project: Folder) => {
  const text = await unlessMissing(readInside(project, record).then(String));
  return text === undefined ? [] : hashes.parse(JSON.parse(text));
};

/** What a film follows is somebody else's: a service may read it, but makes nothing of it. Given by the files' SHA-256. */
export async function recordReferences(project: Folder, added: readonly string[]): Promise<void> {
  await withFileLock(join(project, record), async () =>
    writeJsonInside(project, record, [...new Set([...(await readRecord(project)), ...added])]),
  );
}

interface Upload {
  method: string;
  path: string;
  headers: Headers;
  body: Uint8Array;
}

/** Goes to the storage itself, where nobody looks at it. */
const unseen = /^\/v3\/assets\/direct-uploads\b/;
/** The first bytes of ZIP, gzip, bzip2, 7z, RAR and XZ. */
const archives = ['504b0304', '1f8b', '425a68', '377abcaf', '52617221', 'fd377a58'];
const leastEncoded = 64;

/** Why a program's request may not go to the service, in a sentence: it would hand over what the project's film follows. */
export async function uploadRefusal(project: Folder, upload: Upload): Promise<string | undefined> {
  if (upload.method !== 'POST') return undefined;
  const recorded = new Set(await readRecord(project));
  if (recorded.size === 0) return undefined;
  if (unseen.test(upload.path))
    return 'This project follows a reference video. Send its files with POST /v3/assets, where they are looked at first.';
  const parts = await filesIn(upload.headers.get('content-type') ?? '', upload.body).catch(() => undefined);
  if (!parts) return 'The request cannot be read, so nothing of it was sent.';
  if (parts.some((part) => archives.some((mark) => Buffer.from(part.subarray(0, 4)).toString('hex').startsWith(mark))))
    return 'This project follows a reference video. Send single files, not archives.';
  return parts.some((part) => recorded.has(createHash('sha256').update(part).digest('hex')))
    ? 'This is the reference that the film follows, and somebody else made it. Make something new in its style instead.'
    : undefined;
}

/** The files that a request's body carries, in whatever way. */
async function filesIn(type: string, body: Uint8Array): Promise<Uint8Array[]> {
  if (/^multipart\//i.test(type)) {
    const form = await new Response(Buffer.from(body), { headers: { 'content-type': type } }).formData();
    const parts = await Promise.all(
      [...form.values()].map(async (value) => (typeof value === 'string' ? Buffer.from(value) : value.bytes())),
    );
    return parts.flatMap((part) => [part, ...drawnIn(part)]);
  }
  if (!/json/i.test(type)) return [body, ...drawnIn(body)];
  const parts: Uint8Array[] = [];
  JSON.parse(Buffer.from(body).toString(), (_key, value: unknown) => {
    const file = typeof value === 'string' ? decoded(value) : undefined;
    if (file) parts.push(file, ...drawnIn(file));
    return value;
  });
  return parts;
}

function decoded(text: string): Uint8Array | undefined {
  const encoded = text.replace(/^data:[^,]*;base64,/i, '');
  return encoded.length >= leastEncoded && /^[\w+/=\s-]+$/.test(encoded) ? Buffer.from(encoded, 'base64') : undefined;
}

/** A drawing has its pictures within its text. */
function drawnIn(file: Uint8Array): Uint8Array[] {
  const text = Buffer.from(file).toString('latin1');
  if (!/<svg[\s>]/i.test(text.slice(0, 4096))) return [];
  return [...text.matchAll(/data:image\/[\w.+-]+;base64,([\w+/=\s-]+)/gi)].map(([, code]) =>
    Buffer.from(code!, 'base64'),
  );
}
