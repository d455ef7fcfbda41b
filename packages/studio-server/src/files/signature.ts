/*
 * Turns the state of a project's recorded files into one SHA-256 digest, so that two short strings
 * can be compared instead of two lists. The paths are listed, their facts read, and each file adds
 * one line in the order of the list. Hashes of texts stay in a map that lives as long as the
 * function createSignatures returns, so an unchanged text need not be read again. Big projects
 * take another way, through signBig.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileFacts } from './fileFacts.ts';
import { isBig, signBig } from './manyFiles.ts';
import { isRecorded, listReadablePaths, readFactsOf, unlessBarred } from './projectFiles.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';

const textFile = /\.(?:html?|css|m?js|json|svg|cube|txt|vtt|srt)$/i;
const largestText = 1024 * 1024;

export const isSignedText = ({ path, size }: FileFacts): boolean => size <= largestText && textFile.test(path);
const readAtOnce = 16;
const mostTexts = 50_000;

/**
 * Tells whether a project's files are still the same. Texts count by their content, so that a file written again
 * without a change changes nothing; all others by their facts.
 */
export function createSignatures() {
  const texts = new Map<string, { key: number; hash: string }>();

  async function contentOf(project: Folder, path: ProjectPath, key: number): Promise<string> {
    const file = join(project, path);
    const known = texts.get(file);
    // A key of 0 never counts as a match, so such a text is read each time.
    if (known && key && known.key === key) return known.hash;
    const bytes = await unlessBarred(readFile(file));
    if (!bytes) return 'missing'; // not kept: one that is let go of has the same facts
    const hash = contentHash(bytes);
    // The whole map goes at 50,000 texts. That costs new reads but changes no signature.
    if (texts.size >= mostTexts) texts.clear();
    texts.set(file, { key, hash });
    return hash;
  }

  return async function signatureOf(project: Folder, leftOut?: ReadonlySet<ProjectPath>): Promise<string> {
    if (isBig(project)) return signBig(project, leftOut ?? []);
    const paths = await listReadablePaths(project, isRecorded);
    // Asked again because listing the paths passes their number on to noteSize, which can change
    // the answer.
    if (isBig(project)) return signBig(project, leftOut ?? []);
    const signed = paths.filter((path) => !leftOut?.has(path));
    const files = await readFactsOf(project, signed, () => undefined);
    const digest = createHash('sha256');
    for (let at = 0; at < files.length; at += readAtOnce) {
      // At most 16 files are worked on at once: 40 files go in rounds of 16, 16 and 8. Promise.all
      // keeps the order of the list whichever read ends first, and the digest depends on that
      // order.
      const parts = files.slice(at, at + readAtOnce).map(async (file) => {
        const text = isSignedText(file) ? await contentOf(project, file.path, file.key) : undefined;
        return signatureLine(file, text);
      });
      for (const part of await Promise.all(parts)) digest.update(part);
    }
    return digest.digest('hex');
  };
}

/** `text`: the hash of one. */
export const signatureLine = ({ path, size, modifiedAtMs }: FileFacts, text?: string): string =>
  `${path}\0${text ?? `${size}:${modifiedAtMs}`}\n`;

export type SignatureOf = (project: Folder) => Promise<string>;
