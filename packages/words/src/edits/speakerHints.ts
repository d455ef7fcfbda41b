/** Names that an agent has heard speakers give themselves. The Script asks the person; nobody is renamed by it. */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import type { SpeakerHint } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { z } from 'zod';

const FILE = '.vantora/speaker-hints.json';
const hint = z.object({ name: z.string(), heard: z.string(), at: z.number() });
const hints = z.record(z.string(), z.record(z.string(), hint));

/** By recording, then by the transcript's label of the speaker. */
type SpeakerHints = Record<ProjectPath, Record<string, SpeakerHint>>;

/**
 * What unlessDamaged does not turn into an empty record still rejects, which stops nameSpeaker
 * before it writes over hints that it could not read.
 */
const knownHints = (project: Folder): Promise<SpeakerHints> =>
  unlessDamaged(
    readInside(project, FILE).then((bytes) => hints.parse(JSON.parse(bytes.toString('utf8')))),
    {},
  );

/**
 * For readers alone, to whom any failure is the same as no hints. A caller that writes the result
 * back would wipe what is stored, so nameSpeaker uses knownHints.
 */
export const readSpeakerHints = (project: Folder): Promise<SpeakerHints> => knownHints(project).catch(() => ({}));

export interface NamedSpeaker {
  src: ProjectPath;
  speaker: string;
  name: string;
  heard: string;
}

export function nameSpeaker(
  project: Folder,
  { src, speaker, name: given, heard }: NamedSpeaker,
  readWords: () => Promise<readonly TranscriptWord[]>,
): Promise<{ staged: true; speaker: string; name: string; card: string }> {
  // The lock spans both the read and the write of the hints, so that two namings at once do not
  // drop one another's.
  return withFileLock(join(project, FILE), async () => {
    // Words that cannot be read become an empty list, which ends in the refusal below with "it has
    // none".
    const words = await readWords().catch(() => []);
    const labels = [...new Set(words.flatMap((word) => word.speaker ?? []))];
    if (!labels.includes(speaker))
      throw new Refusal(
        `${src} has no speaker "${speaker}" in its transcript (it has ${labels.join(', ') || 'none'}).`,
      );
    // With the other speakers filtered out first, a quote still matches where somebody else cuts
    // in between its words.
    const said = findWords(
      words.filter((word) => word.speaker === speaker),
      heard,
    );
    if (!said)
      throw new Refusal(
        `${speaker} does not say "${heard}" in ${src}'s transcript: it may have changed since you read it.`,
      );
    const name = given.trim();
    const known = await knownHints(project);
    // Keeps the transcript's spelling of the quote, not the agent's, and the start of its first
    // word.
    const own = { name, heard: said.map(({ text }) => text).join(' '), at: said[0]!.start };
    // Hints for other recordings and speakers stay; an earlier one for this speaker is replaced.
    await writeJsonInside(project, FILE, { ...known, [src]: { ...known[src], [speaker]: own } });
    return { staged: true, speaker, name, card: `Suggested “${name}” for ${speaker}` };
  });
}

/**
 * Finds the first unbroken run of words that equals the quote in plain form. For "my name" in "so
 * my name is", first is 1 and the slice runs from 1 up to 3.
 */
function findWords(words: readonly TranscriptWord[], heard: string): TranscriptWord[] | undefined {
  const wanted = heard.split(/\s+/).map(plainWord).filter(Boolean);
  const first = words.findIndex((_, at) =>
    wanted.every((word, next) => plainWord(words[at + next]?.text ?? '') === word),
  );
  // A quote with no plain words would match at once, since every() holds for an empty list; the
  // length check refuses it.
  return wanted.length > 0 && first !== -1 ? words.slice(first, first + wanted.length) : undefined;
}
