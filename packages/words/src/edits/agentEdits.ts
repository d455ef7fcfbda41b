/*
 * Carries out an agent's edits by words in one go: it reads the film page, matches the named
 * stretches with the transcripts, has the edit worked out, writes the result and sums up what
 * happened. A stretch that the transcripts do not have ends the call before anything is written,
 * while one that merely cannot be edited is reported beside the others. Suggestions take the same
 * way as far as the matching, and are then handed to a callback instead of being written. Both
 * hold the same lock of the project throughout.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { type EditSum, type Told, toldOf } from './agentCuts.ts';
import { type AgentStretch, resolveStretches } from './agentStretches.ts';
import type { SaidWord } from './matchStretch.ts';
import { filmTexts, type WordEdits } from './wordEdits.ts';

interface AgentEditParts {
  edits: WordEdits;
  wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly SaidWord[]>;
  /** All or none of the files. It belongs to the turn that the agent works in. */
  write: (project: Folder, files: FileWrite[]) => Promise<void>;
}

interface AgentEditAnswer {
  words: number;
  pauses: number;
  card: string;
  /** By how much the film became shorter. */
  seconds: Seconds;
  /**
   * As the transcripts spell them, and for a restore as wide as the cut, so it can be more than
   * the agent named.
   */
  written: Told[];
  refused?: EditSum['refused'];
  alreadyCut?: EditSum['alreadyCut'];
  told?: string[];
}

const VERBS = { cut: 'cut', mute: 'silenced', restore: 'put back' } as const;

/** Edits by words as agents ask for them: named words are checked against the transcripts, and all is written at once. */
export function createAgentEdits({ edits, wordsOf, write }: AgentEditParts) {
  // The lock must span reading and writing: two edits that started from the same page would
  // otherwise each write without the other's changes.
  const lockOf = (project: Folder) => join(project, '.vantora', 'word-edits');

  async function wordsOfAll(project: Folder, stretches: readonly AgentStretch[]) {
    const words = new Map<ProjectPath, readonly SaidWord[]>();
    // Asks once for each recording, however many stretches name it. Each `src` has an entry
    // afterwards, which the `!` at the lookups relies on.
    for (const { src } of stretches) if (!words.has(src)) words.set(src, await wordsOf(project, src));
    return words;
  }

  return {
    edit: (project: Folder, kind: WordEdit['kind'], stretches: readonly AgentStretch[]): Promise<AgentEditAnswer> =>
      withFileLock(lockOf(project), async () => {
        const html = (await readInside(project, FILM_PAGE)).toString('utf8');
        const words = await wordsOfAll(project, stretches);
        const resolved = resolveStretches(stretches, kind, (src) => words.get(src)!);
        const refused = resolved.flatMap((one) => (one.refuse ? [{ ...toldOf(one), reason: one.refuse }] : []));
        const before = await filmTexts(project, html, {});
        // From here on places count in this shorter list. Widening keeps its length and order, so
        // `made` and `refusals` fit `wanted`, not `stretches`.
        const named = resolved.filter(({ refuse }) => refuse === undefined);
        // Only a restore is widened, so that naming one word of a cut brings back the whole cut.
        const wanted =
          kind === 'restore' ? await edits.ask('widen', { texts: before, stretches: named, words }) : named;
        const asked = wanted.map(({ why: _, ...one }) => ({ ...one, kind }));
        // `after` gathers the rest of the answer: the new page, the other changed files and what
        // those held before.
        const { made, told, refusals = {}, ...after } = await edits.edit(project, { html }, asked, 'agent');
        const sum = await edits.ask('sumUp', { before, after: after.html, kind, stretches: wanted, refusals });
        refused.push(...sum.refused);
        const written = made.map((place) => wanted[place]!);
        // With nothing made there is nothing to write, and the answer still tells what was refused
        // or cut already.
        if (written.length > 0)
          await write(project, [
            { path: FILM_PAGE, before: html, after: after.html },
            ...Object.entries(after.files).map(([path, text]) => ({ path, before: after.was[path]!, after: text })),
          ]);
        const pauses = written.filter(({ purpose }) => purpose === 'pause').length;
        // Stretches with a purpose count no words, as their text is only a label; "um, we" counts
        // two.
        const count = written.reduce((sum, { purpose, text }) => sum + (purpose ? 0 : text.split(/\s+/).length), 0);
        return {
          words: count,
          pauses,
          card: cardOf(kind, count, pauses),
          seconds: sum.seconds,
          written: written.map(toldOf),
          ...(refused.length > 0 && { refused }),
          ...(sum.alreadyCut.length > 0 && { alreadyCut: sum.alreadyCut }),
          ...(told.length > 0 && { told }),
        };
      }),

    /** For the person to decide: `show` hands them to the page that has the film open. */
    suggest: (
      project: Folder,
      stretches: readonly AgentStretch[],
      show: (suggestions: (Told & { take?: string; why: string })[]) => Promise<void>,
    ): Promise<{ suggested: number }> =>
      withFileLock(lockOf(project), async () => {
        const words = await wordsOfAll(project, stretches);
        const resolved = resolveStretches(stretches, 'cut', (src) => words.get(src)!);
        // Checked before `show`, so one pause refuses the whole call and none of the suggestions
        // appear.
        if (resolved.some(({ purpose }) => purpose === 'pause'))
          throw new Refusal('A suggestion names words, not a pause: use script.editWords to cut a pause.');
        await show(resolved.map(({ why = '', take, ...one }) => ({ ...toldOf(one), ...(take && { take }), why })));
        return { suggested: resolved.length };
      }),
  };
}

/**
 * Two words and no pause, cut, give "Edited by words · 2 words cut"; a count of zero leaves its
 * part out.
 */
function cardOf(kind: WordEdit['kind'], words: number, pauses: number): string {
  const count = (number: number, noun: string) =>
    number > 0 ? [`${number} ${noun}${number === 1 ? '' : 's'} ${VERBS[kind]}`] : [];
  const parts = [...count(words, 'word'), ...count(pauses, 'pause')];
  if (parts.length === 0) return 'Nothing changed';
  return ['Edited by words', ...parts, ...(kind === 'mute' ? ['video length unchanged'] : [])].join(' · ');
}
