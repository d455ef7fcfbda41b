import { missingOf, playedIn } from '@vantora/core/words/cutWords.ts';
import { openFilm, type FilmTexts } from '@vantora/core/words/openFilm.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { roundTime, SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { type AgentStretch, type ResolvedStretch, resolveStretches } from './agentStretches.ts';
import type { SaidWord } from './matchStretch.ts';
import { filmTexts, type WordEdits } from './wordEdits.ts';

interface AgentEditParts {
  edits: WordEdits;
  wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly SaidWord[]>;
  /** All or none of the files. It belongs to the turn that the agent works in. */
  write: (project: Folder, files: FileWrite[]) => Promise<void>;
}

type Told = Pick<AgentStretch, 'src' | 'from' | 'to' | 'text'>;

interface AgentEditAnswer {
  words: number;
  pauses: number;
  card: string;
  /** By how much the film became shorter. */
  seconds: Seconds;
  written: Told[];
  refused?: (Told & { reason: string })[];
  alreadyCut?: (Told & { by: { from: Seconds; to: Seconds } })[];
  told?: string[];
}

const stillPlay =
  'Those words still play in the film, so nothing is cut there and nothing was put back. To bring back a cut pause, name it as pause.';

const VERBS = { cut: 'cut', mute: 'silenced', restore: 'put back' } as const;

/** Edits by words as agents ask for them: named words are checked against the transcripts, and all is written at once. */
export function createAgentEdits({ edits, wordsOf, write }: AgentEditParts) {
  const lockOf = (project: Folder) => join(project, '.vantora', 'word-edits');

  async function wordsOfAll(project: Folder, stretches: readonly AgentStretch[]) {
    const words = new Map<ProjectPath, readonly SaidWord[]>();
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
        const wanted = resolved.flatMap((one) => {
          if (one.refuse !== undefined) return [];
          return kind === 'restore' && !one.purpose ? wholeCut(before, one, words.get(one.src)!) : one;
        });
        const asked = wanted.map(({ why: _, ...one }) => ({ ...one, kind }));
        const { made, told, refusals, ...after } = await edits.edit(project, { html }, asked, 'agent');

        const alreadyCut: NonNullable<AgentEditAnswer['alreadyCut']> = [];
        for (const [place, reason] of Object.entries(refusals ?? {})) {
          const stretch = wanted[Number(place)]!;
          const by = kind === 'cut' ? cutAround(before, stretch) : null;
          if (by && isWithin(stretch, by)) alreadyCut.push({ ...toldOf(stretch), by });
          else
            refused.push({
              ...toldOf(stretch),
              reason: kind === 'restore' ? whyNotBack(before, stretch, reason) : reason,
            });
        }
        const written = made.map((place) => wanted[place]!);
        if (written.length > 0)
          await write(project, [
            { path: FILM_PAGE, before: html, after: after.html },
            ...Object.entries(after.files).map(([path, text]) => ({ path, before: after.was[path]!, after: text })),
          ]);
        const pauses = written.filter(({ purpose }) => purpose === 'pause').length;
        const count = written.reduce((sum, { purpose, text }) => sum + (purpose ? 0 : text.split(/\s+/).length), 0);
        return {
          words: count,
          pauses,
          card: cardOf(kind, count, pauses),
          seconds: Math.round((hiddenIn({ ...before, html: after.html }) - hiddenIn(before)) * 1000) / 1000,
          written: written.map(toldOf),
          ...(refused.length > 0 && { refused }),
          ...(alreadyCut.length > 0 && { alreadyCut }),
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
        if (resolved.some(({ purpose }) => purpose === 'pause'))
          throw new Refusal('A suggestion names words, not a pause: use script.editWords to cut a pause.');
        await show(resolved.map(({ why = '', take, ...one }) => ({ ...toldOf(one), ...(take && { take }), why })));
        return { suggested: resolved.length };
      }),
  };
}

const toldOf = ({ src, from, to, text }: Pick<ResolvedStretch, keyof Told>): Told => ({ src, from, to, text });

const hiddenIn = (texts: FilmTexts): Seconds => openFilm(texts).scenes[0]?.timeline.clock.total ?? 0;

/** The whole of the cut that a stretch lies in, in seconds of the recording. */
function cutAround(texts: FilmTexts, { src, take, from, to }: ResolvedStretch): { from: Seconds; to: Seconds } | null {
  const everything = { src, from: 0, to: Infinity, ...(take !== undefined && { take }) };
  const missing = missingOf(openFilm(texts), everything).map(({ item, stretch }) => {
    const second = (at: Seconds) => item.media + (at - item.whole.from) * item.rate;
    return { from: second(stretch.from), to: second(stretch.to) };
  });
  let around: { from: Seconds; to: Seconds } | null = null;
  for (const one of missing.toSorted((a, b) => a.from - b.from)) {
    if (around && one.from <= around.to + SNAP_S) around.to = Math.max(around.to, one.to);
    else if (!around || around.to <= from) around = { ...one };
  }
  if (!around || around.from >= to || around.to <= from) return null;
  return { from: roundTime(around.from), to: roundTime(around.to) };
}

const isWithin = (stretch: ResolvedStretch, cut: { from: Seconds; to: Seconds }) =>
  cut.from <= stretch.from + SNAP_S && cut.to >= stretch.to - SNAP_S;

/** An agent puts back a cut as it was made, and says all of it. */
function wholeCut(texts: FilmTexts, stretch: ResolvedStretch, words: readonly SaidWord[]): ResolvedStretch {
  const cut = cutAround(texts, stretch);
  if (!cut || !isWithin(stretch, cut)) return stretch;
  const middle = ({ start, end }: SaidWord) => (start + end) / 2;
  const inside = words.filter((word) => middle(word) > cut.from && middle(word) < cut.to);
  const [first, last] = [inside[0], inside.at(-1)];
  if (!first || !last) return stretch;
  return { ...stretch, from: first.start, to: last.end, text: inside.map(({ text }) => text).join(' ') };
}

function whyNotBack(texts: FilmTexts, stretch: ResolvedStretch, reason: string): string {
  if (stretch.purpose === 'pause') return reason;
  const film = openFilm(texts);
  const isPlayed = film.scenes.some((scene) => playedIn(scene, stretch).length > 0);
  return isPlayed && missingOf(film, stretch).length === 0 ? stillPlay : reason;
}

function cardOf(kind: WordEdit['kind'], words: number, pauses: number): string {
  const count = (number: number, noun: string) =>
    number > 0 ? [`${number} ${noun}${number === 1 ? '' : 's'} ${VERBS[kind]}`] : [];
  const parts = [...count(words, 'word'), ...count(pauses, 'pause')];
  if (parts.length === 0) return 'Nothing changed';
  return ['Edited by words', ...parts, ...(kind === 'mute' ? ['video length unchanged'] : [])].join(' · ');
}
