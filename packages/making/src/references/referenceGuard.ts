import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { createHash } from 'node:crypto';
import { join } from 'node:path';

const fileOf = (project: Folder) => join(project, sideFolder, 'references.json');
const readRecord = async (project: Folder) => new Set((await readKept(fileOf(project), [])).map(String));
const isFollowed =
  'This is the reference that the film follows, and somebody else made it. Make something new in its style instead.';

/** What a film follows is somebody else's: a service may read it, but makes nothing of it. Given by the files' SHA-256. */
export async function recordReferences(project: Folder, added: readonly string[]): Promise<void> {
  const file = fileOf(project);
  await withFileLock(file, async () => writeKept(file, [...new Set([...(await readRecord(project)), ...added])]));
}

/** For what is made of a file itself: somebody's likeness, their voice, a picture that goes on from it. */
export async function refuseReference(project: Folder, path: ProjectPath): Promise<void> {
  const recorded = await readRecord(project);
  if (recorded.size && recorded.has(await hashOfFile(await insideProject(project, path))))
    throw new Refusal(isFollowed);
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
  const recorded = await readRecord(project);
  if (recorded.size === 0) return undefined;
  if (unseen.test(upload.path))
    return 'This project follows a reference video. Send its files with POST /v3/assets, where they are looked at first.';
  const parts = await filesIn(upload.headers.get('content-type') ?? '', upload.body).catch(() => undefined);
  if (!parts) return 'The request cannot be read, so nothing of it was sent.';
  if (parts.some((part) => archives.some((mark) => Buffer.from(part.subarray(0, 4)).toString('hex').startsWith(mark))))
    return 'This project follows a reference video. Send single files, not archives.';
  return parts.some((part) => recorded.has(createHash('sha256').update(part).digest('hex'))) ? isFollowed : undefined;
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

const mostWithin = 4;

/** A drawing has its pictures within its text, and they may be drawings, too. */
function drawnIn(file: Uint8Array, depth = 0): Uint8Array[] {
  const text = Buffer.from(file).toString('latin1');
  if (depth === mostWithin || !/<svg[\s>]/i.test(text)) return [];
  // One class without choices: with them a long picture overflows the stack.
  return [...text.matchAll(/data:image\/[\w.+-]+;base64,([\w+/=\s&#;-]+)/gi)].flatMap(([, code]) => {
    const picture = Buffer.from(code!.replaceAll(/&#(x?)([\da-f]+);/gi, characterOf), 'base64');
    return [picture, ...drawnIn(picture, depth + 1)];
  });
}

const characterOf = (_written: string, hex: string, digits: string) =>
  String.fromCharCode(Number.parseInt(digits, hex ? 16 : 10));
