/*
 * Serves the text files of the installed guide through one tool. A requested path is matched
 * against a fresh listing of the guide folder, and only a name from that listing is read. The
 * answer brings the listing along, so the program knows what else it can ask for.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readFile, readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { z } from 'zod';
import { type ToolFamily, tool } from '../tool.ts';

/**
 * What the default path "SKILL.md" stands for.
 */
const first = 'vantora-core/SKILL.md';
const storyboard = 'storyboard/SKILL.md';

/** How films are written, for programs that have no guides of the app. */
export function buildGuideTools(folder: Folder): ToolFamily {
  // A folder that cannot be read gives an empty list, which the tool reports as a guide that is
  // not installed. Names are relative with forward slashes on every system: `storyboard\SKILL.md`
  // is listed as `storyboard/SKILL.md`.
  async function listGuide(): Promise<string[]> {
    const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
    const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
    return files.map((file) => relative(folder, file).split(sep).join('/')).toSorted();
  }
  return {
    tools: [
      tool({
        name: 'skill.read',
        teaches:
          "Read the Vantora guide: how a video's HTML, timing attributes, tracks, clips and media work. path is SKILL.md (the default), one of the files it lists, or storyboard/SKILL.md when the person asks for a storyboard. Read it once, before you change a film for the first time.",
        input: { path: z.string().default('SKILL.md') },
        async use({ path }) {
          const files = await listGuide();
          // Only the storyboard path may also match deeper down, as in
          // "extra/storyboard/SKILL.md". A path without a match stays as it was asked for, to be
          // refused below.
          const found =
            path === 'SKILL.md'
              ? first
              : (files.find((file) => file === path || (path === storyboard && file.endsWith(`/${path}`))) ?? path);
          if (!files.length)
            throw new Refusal(`The Vantora guide is not installed with this app (no ${path} in ${folder}).`);
          // Membership in the list is what admits a path: "../notes.md" is never listed and so
          // never reaches `readFile`.
          if (!files.includes(found))
            throw new Refusal(`No ${JSON.stringify(path)} in the Vantora guide. Its files: ${files.join(', ')}.`);
          return { path, content: await readFile(join(folder, found), 'utf8'), files };
        },
      }),
    ],
  };
}
