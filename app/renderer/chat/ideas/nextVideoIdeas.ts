/*
 * Works out which videos the person's earlier films could lead to, and writes the request for the
 * one that is chosen. Recent projects are narrowed to usable ones, each film yields ideas by its
 * length and shape, and a word shared between topics yields a series. `fit` ranks them all
 * together, and limits on number and kind cut the list. `mergedIdeaPrompt` later turns one idea
 * into a full request with format, length and story beats.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { writePillToken } from '../../composer/references/promptReference.ts';
import type { PromptMoment } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { countOf } from '../model/fileEditWords.ts';

export interface Idea {
  kind: 'series' | 'clips' | 'wide' | 'tall' | 'teaser';
  idea: string;
  why: string;
  from: RecentProject;
  shape: 'square' | 'vertical' | 'wide';
  /**
   * Whole seconds of the source film, not of the video to be made; 0 when its length is not known.
   */
  seconds: Seconds;
  /**
   * Only for ranking: the higher goes first.
   */
  fit: number;
}

/**
 * 'not-ready' may still become an offer when more topics have been read; 'nothing' means that the
 * films as known give none.
 */
export type IdeasAnswer = 'not-ready' | 'nothing' | { lead: string; ideas: Idea[] };

const [mustKnow, mostIdeas, mostOfKind] = [3, 4, 2];
const [clipsFrom, teaserFrom] = [60, 25];
const commonWords = new Set('about after copy film from into project that this untitled video with your'.split(' '));

/**
 * Words of at least four letters, in lower case and each once: "My 2 Coffee tips" gives "coffee"
 * and "tips".
 */
const wordsOf = (text: string) =>
  new Set((text.toLowerCase().match(/[\p{L}\p{M}]{4,}/gu) ?? []).filter((word) => !commonWords.has(word)));
/**
 * From 90 seconds on, the length is rounded to minutes, so 90 s already reads "2 min".
 */
const lengthWords = (seconds: Seconds) => (seconds < 90 ? `${seconds} s` : `${Math.round(seconds / 60)} min`);

/** What the person's other films could give. */
export function nextVideoIdeas(projects: readonly RecentProject[], current: Folder): IdeasAnswer {
  // The project on the screen is left out by either of its paths. A record with `film` set stays
  // only if it is also `changed`. The last edited goes first, and those without a time go last.
  const candidates = projects
    .filter(({ path, realPath }) => path !== current && realPath !== current)
    .filter(
      (one) =>
        !(one.film && !one.changed) && !one.archived && !one.folderGone && !one.folderSilent && !one.readingBlocked,
    )
    .sort((one, other) => (other.editedAt ?? 0) - (one.editedAt ?? 0));
  // An undefined topic has not been read yet, and only the newest three are waited for. A blank
  // topic counts as read, but its film is dropped on the next line.
  if (candidates.slice(0, mustKnow).some(({ topic }) => topic === undefined)) return 'not-ready';
  const films = candidates.filter(({ topic }) => topic?.trim());
  const all = [...seriesIdea(films), ...films.flatMap(filmIdeas)].sort((one, other) => other.fit - one.fit);
  const ideas: Idea[] = [];
  // The first round takes one idea for each source, the second fills the places left. A lone wide
  // film of 90 s gives its clips first, then its tall cut and teaser.
  for (const isOnePerFilm of [true, false]) {
    for (const idea of all) {
      const isFull = ideas.length >= mostIdeas || ideas.filter(({ kind }) => kind === idea.kind).length >= mostOfKind;
      if (!isFull && !ideas.includes(idea) && !(isOnePerFilm && ideas.some(({ from }) => from === idea.from)))
        ideas.push(idea);
    }
  }
  if (ideas.length === 0) return 'nothing';
  const lead =
    films.length === 1
      ? `Your last film was “${films[0]!.topic}”. Here is what it can give you.`
      : `I read your ${films.length} films. Here is what I would make next.`;
  return { lead, ideas };
}

function factsOf(from: RecentProject): Pick<Idea, 'from' | 'seconds' | 'shape'> {
  const { compositionHeight: height = 1080, compositionWidth: width = 1920 } = from;
  // A side must be over a tenth longer to count: 1150 × 1080 is still square, as 1080 × 1.1 is
  // 1188.
  const shape = width > height * 1.1 ? 'wide' : height > width * 1.1 ? 'vertical' : 'square';
  return { from, shape, seconds: Math.round(from.durationSeconds ?? from.compositionSeconds ?? 0) };
}

function seriesIdea(films: readonly RecentProject[]): Idea[] {
  const byWord = new Map<string, RecentProject[]>();
  // `wordsOf` gives a set, so a word repeated within one topic counts its film once.
  for (const film of films)
    for (const word of wordsOf(film.topic!)) byWord.set(word, [...(byWord.get(word) ?? []), film]);
  // The sort is stable, so among equally common words the one met first wins, which favours the
  // film edited last.
  const [word, having = []] = [...byWord].sort(([, one], [, other]) => other.length - one.length)[0] ?? [];
  if (having.length < 2) return [];
  const why = `“${word}” comes up in ${having.length} of your films`;
  return [{ ...factsOf(having[0]!), kind: 'series', fit: 100, idea: `Another film on “${word}”`, why }];
}

function filmIdeas(film: RecentProject): Idea[] {
  const { exports = 0, name } = film;
  const { seconds, shape } = factsOf(film);
  // Without a length the shape is left out as well, since it only follows the length: 95 s of a
  // vertical film reads "2 min tall".
  const length = seconds > 0 && lengthWords(seconds) + { square: '', vertical: ' tall', wide: ' wide' }[shape];
  const facts = [length, exports > 0 && countOf(exports, 'export')].filter(Boolean).join(', ');
  // Each row holds whether it applies, the kind, the base fit, the title and the reason.
  const rows: [boolean, Idea['kind'], number, string, string][] = [
    [seconds >= clipsFrom && shape !== 'vertical', 'clips', 60, `3 clips from ${name}`, 'Three 20 s clips for Reels'],
    [shape === 'vertical', 'wide', 30, `Wide cut of ${name}`, 'Wide for YouTube'],
    [shape === 'wide', 'tall', 40, `Tall cut of ${name}`, 'Tall for Reels and TikTok'],
    [seconds >= teaserFrom, 'teaser', 20, `15 s teaser of ${name}`, 'A 15 s hook that points to it'],
  ];
  // Each export adds 4, up to five of them: clips of a film exported 9 times get 60 + 20 = 80.
  // That stays below the 100 of a series, which therefore leads.
  return rows
    .filter(([fits]) => fits)
    .map(([, kind, fit, idea, why]) => ({
      ...factsOf(film),
      kind,
      idea,
      fit: fit + Math.min(exports, 5) * 4,
      why: facts ? `${facts}. ${why}` : why,
    }));
}

const roles = { opening: 'Opening', reveal: 'Reveal', transition: 'Transition', ending: 'Ending' };

export const sourceToken = ({ from: { name, path } }: Idea): string => writePillToken({ t: 'project', path, name });

/** The whole request that an idea stands for. */
export function mergedIdeaPrompt(idea: Idea, moments: readonly (PromptMoment & { rank?: number })[]): string {
  const { kind, seconds, shape } = idea;
  const source = sourceToken(idea);
  const asBefore = { square: 'square, 1:1', vertical: 'tall, 9:16', wide: 'wide, 16:9' }[shape];
  // A series and a teaser keep the source's shape; the other kinds set their own.
  const format = { series: asBefore, teaser: asBefore, clips: 'tall, 9:16', tall: 'tall, 9:16', wide: 'wide, 16:9' }[
    kind
  ];
  // False for a source of unknown length, which leaves the length out of the request.
  const length = kind === 'clips' ? '3 × 20 s' : kind === 'teaser' ? '15 s' : seconds > 0 && lengthWords(seconds);
  const wanted = wordsOf(idea.idea);
  const score = ({ name }: PromptMoment) => [...wordsOf(name)].filter((word) => wanted.has(word)).length;
  // Moments without a rank go behind the ranked ones; the id settles what is still equal, so the
  // order does not depend on how they came in.
  const last = Number.MAX_SAFE_INTEGER;
  const ranked = moments
    .filter(({ bundle }) => bundle)
    .sort(
      (one, other) =>
        score(other) - score(one) || (one.rank ?? last) - (other.rank ?? last) || one.id.localeCompare(other.id),
    );
  // The order of `roles` sets the order of the beats. A role that no bundled moment fills is
  // skipped.
  const beats = Object.entries(roles).flatMap(([role, tab]) => {
    const moment = ranked.find((one) => one.role === role);
    return moment ? [`${tab}: ${writePillToken({ ...moment, t: 'moment', beat: true })}`] : [];
  });
  // The title stands in quotation marks here, so its own are taken out: Another film on “coffee”
  // becomes “Another film on coffee”.
  return [
    `Make “${idea.idea.replaceAll(/[“”]/g, '')}”, from ${source}`,
    `${length ? `Length: ${length}. ` : ''}Format: ${format}.`,
    ...(beats.length > 0 ? ['Story beats, in order:', ...beats] : []),
    `Voice and music: keep the narrator and the music bed of ${source}`,
    'Keep from the source: its colour, its title card and its logo end.',
  ].join('\n');
}
