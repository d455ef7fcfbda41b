/*
 * Reduces stored notes and changes sent by a page to session fields that can be used. A stored
 * note becomes a whole session, with a default wherever a value is unusable. A change becomes only
 * the fields that were accepted, so what is left out does not overwrite anything. Both go through
 * the same small tests for counts, rungs and added files.
 */
import { lessonRungs, type LessonRung, type LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';

/**
 * This limit and `mostLayers` hold for changes only; `longestPath` holds for stored notes as well,
 * through `addedOf`.
 */
const mostPicks = 200;
const mostLayers = 50;
const longestPath = 4096;

type Fields = Record<string, unknown>;
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
/**
 * Turns down 2.5, -1, NaN and the text '3' alike, so steps and layers are whole numbers from 0.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
const countOf = (value: unknown) => (isCount(value) ? value : 0);
const isRung = (value: unknown): value is LessonRung => lessonRungs.some((rung) => rung === value);

/**
 * The path must have at least one character and fewer than 4096, while `part` may be empty. Null
 * means nothing usable.
 */
function addedOf(value: unknown): LessonSession['added'] {
  if (!isRecord(value) || typeof value.path !== 'string' || typeof value.part !== 'string') return null;
  return value.path && value.path.length < longestPath ? { path: value.path, part: value.part } : null;
}

/** A note may be an older version's, or somebody's who has edited it: of each field only what can be used counts. */
export function normaliseSession(stored: unknown): LessonSession {
  const { added, built, layer, maxStep, quiz, recapFirst, rung, step } = isRecord(stored) ? stored : {};
  // Unusable picks are dropped one by one here, whereas a change with a single bad pick loses its
  // whole `quiz`.
  const picks = isRecord(quiz) ? Object.entries(quiz).filter(([, pick]) => Number.isInteger(pick)) : [];
  return {
    step: countOf(step),
    maxStep: Math.max(countOf(step), countOf(maxStep)),
    quiz: Object.fromEntries(picks) as LessonSession['quiz'],
    rung: isRung(rung) ? rung : null,
    built: built === true,
    added: addedOf(added),
    layer: countOf(layer),
    ...(recapFirst === true && { recapFirst }),
  };
}

/** The fields of a page's change that may be saved. */
export function normaliseSessionPatch(change: unknown): Partial<LessonSession> {
  // `maxStep` is not read, so a page cannot set it. For `rung` and `added`, null is a value of its
  // own that clears the field; anything unusable is left out instead.
  const { added, built, layer, quiz, recapFirst, rung, step } = isRecord(change) ? change : {};
  const picks = isRecord(quiz) ? Object.values(quiz) : undefined;
  return {
    ...(isCount(step) && { step }),
    ...(picks && picks.length <= mostPicks && picks.every(Number.isInteger) && { quiz: quiz as LessonSession['quiz'] }),
    ...((rung === null || isRung(rung)) && { rung }),
    ...(typeof built === 'boolean' && { built }),
    ...(isCount(layer) && layer < mostLayers && { layer }),
    ...((added === null || addedOf(added)) && { added: addedOf(added) }),
    ...(recapFirst === true && { recapFirst }),
  };
}
