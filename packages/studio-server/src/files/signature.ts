import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecorded, listReadable, unlessBarred } from './projectFiles.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';

const textFile = /\.(?:html?|css|m?js|json|svg|cube|txt|vtt|srt)$/i;
const largestText = 1024 * 1024;
const readAtOnce = 16;
const mostTexts = 50_000;

/**
 * Tells whether a project's files are still the same. Texts count by their content, so that a file written again
 * without a change changes nothing; all others by their facts.
 */
export function createSignatures() {
  const texts = new Map<string, { key: string; hash: string }>();

  async function contentOf(project: Folder, path: ProjectPath, key: string): Promise<string> {
    const file = join(project, path);
    const known = texts.get(file);
    if (known && key && known.key === key) return known.hash;
    const bytes = await unlessBarred(readFile(file));
    if (!bytes) return 'missing'; // not kept: one that is let go of has the same facts
    const hash = contentHash(bytes);
    if (texts.size >= mostTexts) texts.clear();
    texts.set(file, { key, hash });
    return hash;
  }

  return async function signatureOf(project: Folder, leftOut?: ReadonlySet<ProjectPath>): Promise<string> {
    const files = await listReadable(project, (path) => isRecorded(path) && !leftOut?.has(path));
    const digest = createHash('sha256');
    for (let at = 0; at < files.length; at += readAtOnce) {
      const parts = files.slice(at, at + readAtOnce).map(async ({ path, size, modifiedAtMs, key }) => {
        const isText = textFile.test(path) && size <= largestText;
        return `${path}\0${isText ? await contentOf(project, path, key) : `${size}:${modifiedAtMs}`}\n`;
      });
      for (const part of await Promise.all(parts)) digest.update(part);
    }
    return digest.digest('hex');
  };
}

export type SignatureOf = (project: Folder) => Promise<string>;
