/*
 * Keeps a project's clip record and clip pages in step with the episode's cut. Each clip holds two
 * spans: one in episode time, which is what people see, and one in recording time, which survives
 * a new cut. `current` compares the record's cut key with the episode's and, if they differ,
 * places the clips again from their recorded spans. Planning, making and trimming call it before
 * they take the project lock, because following a cut takes that lock itself; inside the lock they
 * read the record again and write it together with its pages. `alone` changes nothing in the
 * project and hands its files back.
 */
import { type EpisodeSpan, type RecordingSpan, toRecording } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeRow, PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { filmPrint } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { type AskModel, askForClips } from './askForClips.ts';
import {
  type ClipFiles,
  type ClipPageMaker,
  type CutEpisode,
  cutEpisode,
  makeClipPages,
  readClipPage,
  rowsOfClip,
} from './clipPages.ts';
import { type ClipPick, findClips, isProfane, overlap, pickOf } from './findClips.ts';
import {
  type CaptionPick,
  clipPageOf,
  type ClipsRecord,
  clipsText,
  cutKey,
  highestOf,
  type KeptClip,
  nextIds,
  PLAN_LABEL,
  readClips,
} from './clipsRecord.ts';
import { reelWords } from './reelWords.ts';

/**
 * The same object is passed on to `makeClipPages` as its page maker, so it carries those members
 * too.
 */
export interface ClipWorkParts extends ClipPageMaker {
  /** All files or none, as one step; answers it. Null: the file goes. */
  write: (project: Folder, label: string, files: ClipFiles) => Promise<string | null>;
  /** Writes what is no step of the person's. */
  amend: (project: Folder, files: ClipFiles) => Promise<void>;
  /** Ids of clips that are versions of the project. */
  versioned: (project: Folder) => Promise<string[]>;
  ask: (project: Folder) => AskModel;
  /** Where people laugh, in the recording. */
  laughs: (project: Folder, signal: AbortSignal) => Promise<readonly RecordingSpan[]>;
}

export interface ClipCopy {
  title?: string;
  description?: string;
}

/**
 * Undefined leaves the look as it is, while null captions are a choice of their own: none.
 */
export interface ClipLook {
  titleStyle?: string | undefined;
  captions?: CaptionPick;
}

const notThere = () => new Refusal('That clip is not in this project any more.');
const shortestClip: Seconds = 3;
const longestClip: Seconds = 90;
/**
 * Clips that the present cut has lost stay in the record but are neither listed, trimmed nor
 * counted as overlapping.
 */
const shown = (clips: readonly KeptClip[]): PodcastClip[] => clips.filter(({ out }) => !out);

/**
 * Takes input of any shape. Text is put on one line and shortened, and an empty result is left out
 * entirely, so spreading the copy over a clip cannot blank a title that it already has.
 */
function readCopy(copy: unknown): ClipCopy {
  const { description, title } = (copy ?? {}) as Record<string, unknown>;
  const line = (value: unknown, most: number) =>
    typeof value === 'string' ? value.replaceAll(/\s+/g, ' ').trim().slice(0, most) : '';
  const read = { title: line(title, 120), description: line(description, 600) };
  return { ...(read.title && { title: read.title }), ...(read.description && { description: read.description }) };
}

/** Short upright films out of an episode: planned, made by hand, changed, and kept when the episode is cut anew. */
export function createClipWork(parts: ClipWorkParts) {
  const following = new Map<Folder, Promise<ClipsRecord>>();
  // For work that nobody can cancel once it has begun.
  const never = new AbortController().signal;

  // A project without a record gets an empty one with the present cut, so `current` finds nothing
  // to follow and writes nothing.
  const record = async (project: Folder, episode: CutEpisode): Promise<ClipsRecord> =>
    (await readClips(project)) ?? { clips: [], used: 0, cut: cutKey(episode.rows) };

  /** The record as it will be, with the pages that are made anew. */
  async function write(
    project: Folder,
    episode: CutEpisode,
    label: string,
    { clips, used }: Pick<ClipsRecord, 'clips' | 'used'>,
    pages: ClipFiles,
  ): Promise<void> {
    const highest = highestOf(clips.map(({ id }) => id));
    // `used` can only grow: with 7 used and clip-5 the highest left, it stays 7, so the number of
    // a removed clip is not given out again.
    const next = { clips: withPrints(clips, pages), cut: cutKey(episode.rows), used: Math.max(used, highest) };
    await parts.write(project, label, { ...pages, [records.clips]: clipsText(next) });
  }

  // The end is looked up a hundredth early and put back afterwards. With 0–10 and 20–30 kept, an
  // end of 10 is looked up as 9.99 and becomes 10 again, not a time in the second part.
  const sourceOf = ({ rows }: CutEpisode, { end, start }: EpisodeSpan): RecordingSpan => ({
    start: toRecording(rows.keep, start) ?? start,
    // Where two kept parts meet, a clip ends before the cut.
    end: (toRecording(rows.keep, Math.max(start, end - 0.01)) ?? end) + 0.01,
  });

  /** To whole words: half of one is a mistake to every ear. */
  function snapped({ rows }: CutEpisode, range: unknown): EpisodeSpan {
    const { end, start } = (range ?? {}) as Partial<EpisodeSpan>;
    const isSpan = Number.isFinite(start) && Number.isFinite(end) && end! > start!;
    if (!isSpan) throw new Refusal('A clip needs a start and an end in seconds of the episode.');
    // A word belongs to the range if its middle does. A word from 4.0 to 4.6 is taken by a range
    // that starts at 4.2, which then begins at 4.0, and dropped by one that starts at 4.4.
    const words = rows.words.filter(
      (word) => (word.start + word.end) / 2 > start! && (word.start + word.end) / 2 < end!,
    );
    const [first, last] = [words[0], words.at(-1)];
    if (!first || !last) throw new Refusal('Nobody says anything there. Choose a passage with words.');
    const next = rows.words[rows.words.indexOf(last) + 1];
    // Up to a quarter second of room after the last word, but not into the next one: a last word
    // ending at 10 gives 10.25, or 10.1 if the next begins there. After the final word the
    // episode's duration is the limit.
    const span = { start: first.start, end: Math.min(last.end + 0.25, next?.start ?? rows.duration, rows.duration) };
    const length = span.end - span.start;
    // Measured after snapping, so a range slightly over the minimum can still be refused when its
    // words fill less.
    if (length < shortestClip || length > longestClip) {
      throw new Refusal(
        `A clip is ${shortestClip} to ${longestClip} seconds long; this passage has ${Math.round(length)}.`,
      );
    }
    return span;
  }

  const wordsOf = ({ rows }: CutEpisode, { end, start }: EpisodeSpan) =>
    rows.words.filter((word) => word.start >= start - 0.01 && word.end <= end + 0.01);

  // The pick's times hold for this cut alone; `source` is what `placedAgain` uses to find the
  // passage in a later one.
  const clipOf = (episode: CutEpisode, id: string, pick: ClipPick): KeptClip => ({
    ...{ id, file: clipPageOf(id), ...pick },
    source: sourceOf(episode, pick),
  });

  /** After another cut each clip is where its words are now, or waits until a cut has them again. */
  async function follow(project: Folder, before: ClipsRecord): Promise<ClipsRecord> {
    return withFileLock(project, async () => {
      const episode = await cutEpisode(project);
      const cut = cutKey(episode.rows);
      const moved = before.clips.map((clip) => placedAgain(clip, episode.rows.keep));
      // Clips that are out or have no page of their own still get their new times, but no page is
      // made for them.
      const paged = moved.filter(({ out, page }) => !out && page !== false);
      const own = await Promise.all(paged.map((clip) => isWorkedOn(project, clip)));
      // A page that somebody has changed is not made again. It also keeps its old print in
      // `withPrints`, so it still counts as changed at the next cut.
      const made = paged.filter((_clip, at) => !own[at]);
      const pages = await makeClipPages(project, episode, made, parts, never);
      const next = { ...before, clips: withPrints(moved, pages), cut };
      await parts.amend(project, { ...pages, [records.clips]: clipsText(next) });
      return next;
    });
  }

  async function current(project: Folder): Promise<ClipsRecord> {
    const episode = await cutEpisode(project);
    const known = await record(project, episode);
    if (known.cut === cutKey(episode.rows)) return known;
    // Callers that arrive together share one run. Nothing is awaited between looking in the map
    // and setting it, so two runs cannot start side by side, and the entry goes after a failure
    // too, so a later call tries again.
    const running = following.get(project) ?? follow(project, known).finally(() => following.delete(project));
    following.set(project, running);
    return running;
  }

  return {
    list: async (project: Folder): Promise<PodcastClip[]> => shown((await current(project)).clips),

    /** `planned`: a model has picked them. */
    async plan(project: Folder, signal: AbortSignal): Promise<{ planned: boolean; clips: PodcastClip[] }> {
      const [episode, versioned] = [await cutEpisode(project), await parts.versioned(project)];
      await current(project);
      const { words } = episode.rows;
      const asked = await askForClips(words, parts.ask(project), signal);
      signal.throwIfAborted();
      // Laughs matter only to the search by words, so they are not looked up when the model has
      // picked something. If finding them fails, the search goes on without them.
      const laughs = asked.length ? [] : await parts.laughs(project, signal).catch(() => []);
      // The catch above would also swallow a cancellation, so the signal is asked again.
      signal.throwIfAborted();
      const picks = asked.length ? asked : findClips(words, { laughs: inEpisode(laughs, episode.rows.keep) });
      // Depends only on the record it is given, so it can run once without the lock and again
      // inside it.
      const merged = (before: ClipsRecord) => {
        // A new plan replaces only earlier suggestions: a clip stays if it has a page, was given a
        // range or text by hand, or is a version of the project.
        const isKept = (clip: KeptClip) =>
          clip.page !== false || clip.pinned || clip.edited || versioned.includes(clip.id);
        const kept = before.clips.filter(isKept);
        // Counted from all earlier clips, including those about to be dropped: if clip-1 stays and
        // clip-2 goes, the first fresh one is clip-3.
        const next = nextIds(before, versioned);
        const fresh = picks
          .filter((pick) => shown(kept).every((clip) => !overlap(pick, clip)))
          .toSorted((a, b) => a.start - b.start)
          .map((pick) => clipOf(episode, next(), pick));
        return { clips: [...kept, ...fresh], fresh };
      };
      // Looking at faces takes a while: the project is not locked meanwhile, and all is merged again at the end.
      const { fresh } = merged(await record(project, episode));
      const pages = await makeClipPages(project, episode, fresh, parts, signal);
      signal.throwIfAborted();
      return withFileLock(project, async () => {
        const before = await record(project, episode);
        const now = merged(before);
        // Page files are named by id, so the pages made beforehand fit only if ids and starts are
        // unchanged. If someone made clip-5 meanwhile, a fresh clip-5 becomes clip-6 and the pages
        // are made again.
        const isSame = now.fresh.every(({ id, start }, at) => id === fresh[at]?.id && start === fresh[at]?.start);
        const made = isSame ? pages : await makeClipPages(project, episode, now.fresh, parts, signal);
        if (now.fresh.length) await write(project, episode, PLAN_LABEL, { ...before, clips: now.clips }, made);
        return { planned: asked.length > 0, clips: shown(now.clips).toSorted((a, b) => a.start - b.start) };
      });
    },

    async make(
      project: Folder,
      range: unknown,
      { captions, copy: given, titleStyle }: ClipLook & { copy?: unknown } = {},
    ): Promise<PodcastClip> {
      const [copy, versioned] = [readCopy(given), await parts.versioned(project)];
      await current(project);
      return withFileLock(project, async () => {
        const episode = await cutEpisode(project);
        const before = await record(project, episode);
        const span = snapped(episode, range);
        const pick = pickOf(span, episode.rows.words, { reason: 'selection', score: 0 });
        const id = nextIds(before, versioned)();
        // Later parts win: a given title replaces the one from the pick, and a missing one leaves
        // it.
        const clip: KeptClip = {
          ...clipOf(episode, id, pick),
          ...copy,
          ...(titleStyle !== undefined && { titleStyle }),
          ...(captions !== undefined && { captions }),
        };
        const pages = await makeClipPages(project, episode, [clip], parts, never);
        const label = `Podcast clip: ${copy.title ?? reelWords(wordsOf(episode, span)).title ?? 'a passage'}`;
        await write(project, episode, label, { ...before, clips: [...before.clips, clip] }, pages);
        return clip;
      });
    },

    /** `range`: null leaves it. */
    async trim(
      project: Folder,
      id: string,
      range: unknown,
      { copy: given, titleStyle }: { copy?: unknown; titleStyle?: string | undefined } = {},
    ): Promise<PodcastClip> {
      const copy = readCopy(given);
      const hasCopy = Object.keys(copy).length > 0;
      const isTextOnly = (range === null || range === undefined) && titleStyle === undefined;
      if (isTextOnly && !hasCopy) throw new Refusal('Give the clip a title, a description or a new range.');
      await current(project);
      return withFileLock(project, async () => {
        const episode = await cutEpisode(project);
        const before = await record(project, episode);
        const old = shown(before.clips).find((clip) => clip.id === id);
        if (!old) throw notThere();
        const span = range === null || range === undefined ? undefined : snapped(episode, range);
        // The flag is taken off first and set again only if the words of the new span call for it,
        // because the record allows true or nothing, not false.
        const { profane: _profane, ...rest } = old;
        const at = span ?? old;
        // New text marks the clip as edited and a new range pins it; either keeps it through the
        // next plan. Without a range the old recorded span stays.
        const clip: KeptClip = {
          ...{ ...rest, ...copy, start: at.start, end: at.end },
          ...(hasCopy && { edited: true }),
          ...(titleStyle !== undefined && { titleStyle }),
          ...(span && { pinned: true, source: sourceOf(episode, span) }),
          ...(isProfane(wordsOf(episode, at)) && { profane: true }),
        };
        // The title stands in the page too.
        const pages = await makeClipPages(project, episode, [clip], parts, never);
        const label = `${isTextOnly ? 'Clip title and description' : 'Trim the clip'}: ${clip.title || id}`;
        const clips = before.clips.map((one) => (one.id === id ? clip : one));
        await write(project, episode, label, { ...before, clips }, pages);
        return clip;
      });
    },

    /** The clip with its page, for a version that is nothing else. */
    async alone(
      project: Folder,
      asked: unknown,
      { captions, titleStyle }: ClipLook,
    ): Promise<{ clip: PodcastClip; episode: CutEpisode; files: Record<ProjectPath, string>; rows: EpisodeRow[] }> {
      // Bringing the clips up to date comes first, so that their times fit the episode read next.
      const { clips, used } = await current(project);
      const episode = await cutEpisode(project);
      let clip: KeptClip | undefined;
      if (typeof asked === 'string') {
        clip = shown(clips).find(({ id }) => id === asked);
        if (!clip) throw notThere();
      } else {
        const { end, hook, start, title } = (asked ?? {}) as Record<string, unknown>;
        if (typeof start !== 'number' || typeof end !== 'number' || typeof title !== 'string') {
          throw new Refusal("That clip could not be read; give a clip's id or a start, an end and a title.");
        }
        const span = snapped(episode, { start, end });
        const pick = pickOf(span, episode.rows.words, { reason: 'selection', score: 0 });
        // Only worked out here; the record is not written, so the number is not marked as used.
        const id = nextIds({ clips, used }, await parts.versioned(project))();
        clip = { ...clipOf(episode, id, pick), title, ...(typeof hook === 'string' && { hook }) };
      }
      const styled = {
        ...clip,
        ...(titleStyle !== undefined && { titleStyle }),
        ...(captions !== undefined && { captions }),
      };
      // What somebody has made of the page comes along, unless another look is asked for.
      const isOwn = titleStyle === undefined && captions === undefined && (await isWorkedOn(project, clip));
      const files = isOwn
        ? await readClipPage(project, clip.id)
        : await makeClipPages(project, episode, [styled], parts, never);
      // Null stands for a file that goes, and the result holds only texts.
      const written = Object.entries(files).filter((file): file is [string, string] => file[1] !== null);
      const { own: rows } = await rowsOfClip(project, episode, styled, parts, never);
      return { clip: styled, episode, files: Object.fromEntries(written), rows };
    },
  };
}

const withPrints = (clips: readonly KeptClip[], pages: ClipFiles): KeptClip[] =>
  clips.map((clip) => {
    const html = pages[clipPageOf(clip.id)];
    return typeof html === 'string' ? { ...clip, made: filmPrint(html) } : clip;
  });

/**
 * A clip without a print or whose page is missing counts as untouched, so its page may be made
 * anew.
 */
async function isWorkedOn(project: Folder, { id, made }: KeptClip): Promise<boolean> {
  const html = made === undefined ? undefined : await unlessMissing(readInside(project, clipPageOf(id)));
  return html !== undefined && filmPrint(html.toString('utf8')) !== made;
}

/** Its recorded stretch in another cut. One that was set by hand stays for as long as anything of it does. */
function placedAgain({ out: _out, ...clip }: KeptClip, keep: readonly RecordingSpan[]): KeptClip {
  // `before` is the episode time of the kept parts already passed, so `keep` must be in playing
  // order. For a source of 10–20 with 0–12 and 15–30 kept, the first part gives 10 to 12 and the
  // second moves the end to 12 + 20 - 15 = 17, with 7 seconds left.
  const { end, start } = clip.source;
  let [before, from, to] = [0, undefined as Seconds | undefined, 0];
  let left = 0;
  for (const span of keep) {
    const [first, last] = [Math.max(start, span.start), Math.min(end, span.end)];
    if (last > first) {
      from ??= before + first - span.start;
      to = before + last - span.start;
      left += last - first;
    }
    before += span.end - span.start;
  }
  // Of a 10 second clip 6 seconds must be left, or 3 if it is pinned. With 4 left, the pinned one
  // stays and the other goes out, keeping its old times and its source for a later cut.
  const isThere =
    from !== undefined && left >= (clip.pinned ? Math.min(shortestClip, end - start) : (end - start) * 0.6);
  return isThere ? { ...clip, start: from!, end: to } : { ...clip, out: true };
}

const inEpisode = (spans: readonly RecordingSpan[], keep: readonly RecordingSpan[]): EpisodeSpan[] =>
  spans.flatMap(({ end, start }) => {
    // Pinned for the threshold: a laugh of up to 3 seconds must be kept whole, a longer one needs
    // 3 seconds left.
    const placed = placedAgain({ source: { start, end }, pinned: true } as KeptClip, keep);
    return placed.out ? [] : [{ start: placed.start, end: placed.end }];
  });
