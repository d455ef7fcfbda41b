/*
 * Swaps known folders for placeholders first, then anything shaped like a home folder, then bare
 * project and account names that stand as whole words.
 */
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { basename } from 'node:path';

export interface OwnPlaces {
  home?: Folder;
  projectsRoot?: Folder;
  project?: Folder;
  /** Names of this computer's accounts. */
  users?: readonly string[];
}

/** For a text that others will read: what tells who the person is, and what they work on, gives way to placeholders. */
export function withoutPaths(written: string, { home, projectsRoot, project, users = [] }: OwnPlaces): string {
  let text = written.normalize('NFC');
  // Innermost first: with home first, `/home/u/films/Trip` would become `{home}/films/Trip` and
  // still show the project's name.
  const folders = [
    [project, '{project}'],
    [projectsRoot, '{projects}'],
    [home, '{home}'],
  ] as const;
  for (const [folder, mark] of folders) {
    // A very short folder such as `/` would match all through the text.
    if (!folder || folder.length < 3) continue;
    const plain = folder.normalize('NFC');
    const slashed = plain.replaceAll('\\', '/');
    for (const form of [plain, slashed, encodeURI(slashed), JSON.stringify(plain).slice(1, -1)])
      text = text.replaceAll(form, mark);
  }
  text = text.replaceAll(/(^|[\s"'=(:])(?:\/home|\/Users|[a-z]:[\\/]+Users)[\\/]+[^\\/\s"']+/gi, '$1{home}');
  const names = [
    ...(project ? [[basename(project), '{project}'] as const] : []),
    ...users.map((user) => [user, '{user}'] as const),
  ];
  for (const [name, mark] of names) {
    // The pattern below refuses a name right after `{`, so an account called `home` leaves the
    // placeholder `{home}` intact.
    const word = escapePattern(name.normalize('NFC'));
    if (name.length >= 3)
      text = text.replaceAll(new RegExp(String.raw`(?<![\p{L}\p{N}{])${word}(?![\p{L}\p{N}])`, 'gu'), mark);
  }
  return text;
}
