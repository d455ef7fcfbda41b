/*
 * Runs the checks that a lesson lists and gathers their results. Each check is looked up by its
 * type and called with one shared context, which holds the film as read at the start and fetches
 * the video and the person's requests only when a check asks for them. An error in one check
 * becomes an unverified result of its own. A lesson then passes with at least one pass and no
 * fail.
 */
import { latestExport } from '@vantora/exports/exportMeta.ts';
import { readJobLog } from '@vantora/runs/jobLog.ts';
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonCheckResult } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { briefAsk, pointedAt } from './askChecks.ts';
import { checkFontFamilies, checkHeadlineRatio, checkText, checkTextSizes } from './briefChecks.ts';
import {
  type Ask,
  type Check,
  type CheckContext,
  numberIn,
  textIn,
  unverified,
  verdict,
  type WatchedVideo,
} from './check.ts';
import { findIn, readFilm } from './film.ts';
import { handEdit, moved } from './handChecks.ts';
import { blackFrames, duration, finalHoldS, frameSize } from './pictureChecks.ts';
import { easeShape, overshoot, scaleSpan } from './scaleChecks.ts';
import { accentColors, musicUnderVoice, spokenOnScreen } from './soundAndColour.ts';
import { goneBy, onKicks, seenAt, stagger, startsAt } from './timingChecks.ts';
import { untouched } from './untouched.ts';

/** By the `type` of a lesson's check. */
const checks: Record<string, Check> = {
  ...{ blackFrames, finalHoldS, duration, frameSize },
  /** Something of the person's own plays in it. */
  hasMedia: ({ film }, parameters) => {
    // The element must carry a `src` of its own, so an empty placeholder does not count.
    const isThere = findIn(film, textIn(parameters, 'selector', 'video')).some(({ element }) =>
      element.hasAttribute('src'),
    );
    return verdict(isThere, isThere ? 'It is in your film.' : 'It is not in your film yet.');
  },
  textPresent: ({ film }, parameters) => checkText(film.source, textIn(parameters, 'text')),
  textSizes: ({ film }, { px }) => checkTextSizes(film.source, Array.isArray(px) ? px.map(Number) : []),
  headlineRatio: ({ film }, parameters) => checkHeadlineRatio(film.source, numberIn(parameters, 'min')),
  fontFamilies: ({ film }, parameters) => checkFontFamilies(film.source, numberIn(parameters, 'max', 1)),
  ...{ untouched, spokenOnScreen, accentColors, musicUnderVoice },
  ...{ handEdit, moved, briefAsk, pointedAt },
  ...{ overshoot, easeShape, scaleSpan, stagger, onKicks, startsAt, goneBy, seenAt },
  async exported({ exportedAt, startedAt }) {
    // No export yet counts as time 0, and so fails like one made before the lesson began.
    const isOut = ((await exportedAt()) ?? 0) > startedAt;
    return isOut
      ? { state: 'pass', detail: 'You exported your piece.' }
      : { state: 'fail', detail: 'Press Export, above the preview.' };
  },
};

export interface CheckRun extends Pick<CheckContext, 'project' | 'startedAt' | 'steps'> {
  /** What the lesson began with. */
  starter: Folder | undefined;
  /** Looks at a video of the film as it is now. */
  watch: () => Promise<WatchedVideo | undefined>;
}

/** In the order in which the lesson has its checks. One that fails to run stops no other. */
export async function runLessonChecks(
  { checks: wanted, makeIt }: Pick<Lesson, 'checks' | 'makeIt'>,
  { project, starter, startedAt, steps, watch }: CheckRun,
): Promise<LessonCheckResult[]> {
  // The promise is kept, not its result, so checks that ask at the same moment share one watch. If
  // it fails, it fails for each of them.
  let video: Promise<WatchedVideo | undefined> | undefined;
  let asks: Promise<Ask[] | undefined> | undefined;
  // Both films are read here, before the first check runs, so all checks judge the same text.
  const context: CheckContext = {
    ...{ project, startedAt, steps },
    size: makeIt.size,
    film: await readFilm(project),
    ...(starter && { starter: await readFilm(starter) }),
    video: () => (video ??= watch()),
    asks: () => (asks ??= asksSince(project, startedAt)),
    exportedAt: async () => (await latestExport(project))?.at,
  };
  // The checks run side by side, yet `Promise.all` gives their results in the order of `wanted`.
  // Each one catches its own error, so a single failure can't reject the whole list.
  return Promise.all(
    wanted.map(async ({ fix, id, params, type, why }) => {
      // `Object.hasOwn` keeps a type such as `toString` from finding a function that every object
      // inherits.
      const check = Object.hasOwn(checks, type) ? checks[type] : undefined;
      // Being async, this turns an error thrown straight away by a plain check into a rejection
      // that the `catch` below can take.
      const run = async () => {
        if (!check) throw new Error(`There is no check called "${type}".`);
        return check(context, params);
      };
      const found = await run().catch((failure: unknown) => {
        noteError(failure, 'lessonCheck', { check: id });
        return unverified('This check could not run');
      });
      return { id, why, ...(fix !== undefined && { fix }), ...found };
    }),
  );
}

/**
 * What could not be told holds nobody up, as long as something was found to be right: where no check at all could run, the
 * piece was not looked at.
 */
export const isLessonPassed = (results: readonly LessonCheckResult[]): boolean =>
  results.some(({ state }) => state === 'pass') && results.every(({ state }) => state !== 'fail');

/** The person's own new requests: none that the app or another program has sent, sent again, or carried on. */
async function asksSince(project: Folder, startedAt: Epoch): Promise<Ask[] | undefined> {
  // A log that could not be read gives undefined, which a check can tell from an empty list, where
  // the person asked for nothing.
  const { issues, jobs } = await readJobLog(project);
  if (issues.some(({ code }) => code === 'read-failed')) return undefined;
  // A job with any of the four marks is dropped. So is one whose start is not a number, since NaN
  // fails the comparison. What is left goes from oldest to newest.
  return jobs
    .filter(
      ({ continues, from, id, kind, retryOf, startedAt: at, trigger }) =>
        kind === 'run' &&
        typeof id === 'string' &&
        [trigger, continues, retryOf, from].every((mark) => mark === undefined) &&
        Number(at) >= startedAt,
    )
    .toSorted((one, other) => Number(one.startedAt) - Number(other.startedAt))
    .map(({ ask, gestures, instruction, target }) => {
      // The job's own target comes first, then those of its gestures. The log may hold something
      // other than a list there, hence the test.
      const pointed = [{ target }, ...(Array.isArray(gestures) ? (gestures as unknown[]) : [])];
      return { text: String(ask ?? instruction), targets: pointed.flatMap(kindOfTarget) };
    });
}

/**
 * Gives a list of one or none, so that `flatMap` drops a gesture that is null or has no target
 * kind.
 */
function kindOfTarget(gesture: unknown): string[] {
  const { kind } = (gesture as { target?: { kind?: unknown } | null } | null)?.target ?? {};
  return typeof kind === 'string' ? [kind] : [];
}
