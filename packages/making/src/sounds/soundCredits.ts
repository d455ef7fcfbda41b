import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import type { SoundCandidate } from './searchSounds.ts';

/** Where sounds that were found lie, and whom to name for them. */
export const soundFolder = 'assets/sfx';
const creditsFile = `${soundFolder}/CREDITS.md`;
const heading =
  '# Sound effect credits\n\nThese sounds are licensed CC BY: credit them wherever the video is published.\n\n';

const onOneLine = (words = '') => words.replaceAll(/\s+/g, ' ').trim();

/** Notes whom a sound is to be credited to, where its licence asks for it. */
export async function writeCredit(project: Folder, path: ProjectPath, sound: SoundCandidate): Promise<void> {
  if (sound.license !== 'by') return;
  const line = `- \`${path}\`: ${onOneLine(sound.credit)} Source: ${onOneLine(sound.source)}`;
  await withFileLock(join(project, creditsFile), async () => {
    const text = (await unlessMissing(readInside(project, creditsFile)))?.toString('utf8') ?? '';
    const lines = text.split('\n').filter((one) => one.startsWith('- '));
    if (!lines.includes(line)) lines.push(line);
    await writeInside(project, creditsFile, `${heading}${lines.join('\n')}\n`);
  });
}
