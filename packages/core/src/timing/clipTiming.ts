/** The one reader and the one writer of an element's start, length and lane. */
import type { ElementView, WritableElement } from '../contract/elements.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric, parseStartExpression } from '../contract/startExpression.ts';

/**
 * Reports do not stop the reading: a deprecated or conflicting attribute may come with usable
 * values, while the invalid ones go with a null.
 */
type TimingDiagnosticCode =
  | 'invalid-start'
  | 'unresolved-start-reference'
  | 'invalid-duration'
  | 'deprecated-end'
  | 'conflicting-end'
  | 'invalid-end'
  | 'end-before-start'
  | 'deprecated-layer'
  | 'conflicting-layer';

interface TimingDiagnostic {
  code: TimingDiagnosticCode;
  attribute: string;
  /**
   * The attribute's text as authored, or an empty string where it is missing.
   */
  raw: string;
}

export interface ClipTiming {
  /** Seconds on the composition's own clock, never below 0; null when unreadable. */
  start: number | null;
  /**
   * Null when missing or unreadable, and also when a legacy end has no known start to be measured
   * from.
   */
  duration: number | null;
  /**
   * Can be known while the duration is null: a legacy end is kept even if the start is an
   * unresolved reference.
   */
  end: number | null;
  /**
   * 'invalid' means that something was authored but could not be used; 'none' means that neither
   * attribute is there.
   */
  durationSource: 'duration' | 'legacy-end' | 'none' | 'invalid';
  trackIndex: number;
  trackSource: 'default' | 'track-index' | 'legacy-layer';
  diagnostics: TimingDiagnostic[];
}

export interface ReadTimingOptions {
  /** Reported where `data-start` is missing or blank. */
  defaultStart?: number | null;
  /** Seconds at which the named element ends. */
  resolveReferenceEnd?: (refId: string) => number | null;
}

/** Seconds by which an authored end may miss start plus duration: rounding, not a second opinion. */
const END_TOLERANCE_SECONDS = 0.001;

/**
 * The start is read first because the length depends on it: a duration needs it to give an end,
 * and a legacy end needs it to give a duration. All three readers add to the same list of
 * diagnostics.
 */
export function readClipTiming(element: ElementView, options: ReadTimingOptions = {}): ClipTiming {
  const diagnostics: TimingDiagnostic[] = [];
  const report = (code: TimingDiagnosticCode, attribute: string) =>
    diagnostics.push({ code, attribute, raw: element.getAttribute(attribute) ?? '' });

  const start = readStart(element, options, report);
  const length = readLength(element, start, report);
  const track = readTrack(element, report);
  return { start, ...length, ...track, diagnostics };
}

type Report = (code: TimingDiagnosticCode, attribute: string) => void;

function readStart(element: ElementView, options: ReadTimingOptions, report: Report): number | null {
  const text = element.getAttribute(ATTRIBUTE.start) ?? '';
  // An explicit null as default is passed on, so that a caller can tell a missing start from a
  // start at 0.
  if (text.trim() === '') return options.defaultStart === undefined ? 0 : options.defaultStart;

  const expression = parseStartExpression(text);
  if (!expression) {
    report('invalid-start', ATTRIBUTE.start);
    return null;
  }
  if (expression.kind === 'absolute') return Math.max(0, expression.value);

  // Without a resolver every reference counts as unresolved. An end of 0 is a valid answer, hence
  // the check for null.
  const end = options.resolveReferenceEnd?.(expression.refId) ?? null;
  if (end === null || !Number.isFinite(end)) {
    report('unresolved-start-reference', ATTRIBUTE.start);
    return null;
  }
  // With a reference that ends at 4, "intro + 0.5" starts at 4.5; an offset that leads below 0
  // starts at 0.
  return Math.max(0, end + expression.offset);
}

type Length = Pick<ClipTiming, 'duration' | 'end' | 'durationSource'>;

/**
 * The duration attribute decides whenever it is present, even if unreadable: a bad duration is not
 * replaced by the legacy end.
 */
function readLength(element: ElementView, start: number | null, report: Report): Length {
  const endText = element.getAttribute(ATTRIBUTE.derivedEnd);
  const authoredEnd = parseNumeric(endText);

  if (element.hasAttribute(ATTRIBUTE.duration)) {
    const duration = parseNumeric(element.getAttribute(ATTRIBUTE.duration));
    if (duration === null || duration < 0) {
      report('invalid-duration', ATTRIBUTE.duration);
      return { duration: null, end: null, durationSource: 'invalid' };
    }
    const end = start === null ? null : start + duration;
    // An unreadable end becomes NaN, which fails every comparison; the negated form therefore
    // reports it as a conflict. An end that agrees within the tolerance passes silently, and with
    // an unknown start there is nothing to compare.
    if (endText !== null && end !== null && !(Math.abs((authoredEnd ?? NaN) - end) <= END_TOLERANCE_SECONDS)) {
      report('deprecated-end', ATTRIBUTE.derivedEnd);
      report('conflicting-end', ATTRIBUTE.derivedEnd);
    }
    return { duration, end, durationSource: 'duration' };
  }

  if (endText === null) return { duration: null, end: null, durationSource: 'none' };
  report('deprecated-end', ATTRIBUTE.derivedEnd);
  if (authoredEnd === null) {
    report('invalid-end', ATTRIBUTE.derivedEnd);
    return { duration: null, end: null, durationSource: 'invalid' };
  }
  if (start === null) return { duration: null, end: authoredEnd, durationSource: 'legacy-end' };
  // Only an end before the start is refused. One equal to it gives a length of 0.
  if (authoredEnd < start) {
    report('end-before-start', ATTRIBUTE.derivedEnd);
    return { duration: null, end: null, durationSource: 'invalid' };
  }
  return { duration: authoredEnd - start, end: authoredEnd, durationSource: 'legacy-end' };
}

/**
 * The track index wins over the legacy layer, which is then only checked for disagreement.
 * Fractions are cut off, and an unreadable value becomes track 0.
 */
function readTrack(element: ElementView, report: Report): Pick<ClipTiming, 'trackIndex' | 'trackSource'> {
  const layer = parseNumeric(element.getAttribute(ATTRIBUTE.legacyTrack));
  const hasLayer = element.hasAttribute(ATTRIBUTE.legacyTrack);
  if (hasLayer) report('deprecated-layer', ATTRIBUTE.legacyTrack);

  if (element.hasAttribute(ATTRIBUTE.trackIndex)) {
    const trackIndex = Math.trunc(parseNumeric(element.getAttribute(ATTRIBUTE.trackIndex)) ?? 0);
    if (layer !== null && layer !== trackIndex) report('conflicting-layer', ATTRIBUTE.legacyTrack);
    return { trackIndex, trackSource: 'track-index' };
  }
  // An unreadable layer still counts as 'legacy-layer', so that the writer replaces it with a
  // track index of 0.
  return hasLayer
    ? { trackIndex: Math.trunc(layer ?? 0), trackSource: 'legacy-layer' }
    : { trackIndex: 0, trackSource: 'default' };
}

/**
 * Carries a code, so that callers can tell refusals apart without reading the message.
 */
class ClipTimingWriteError extends Error {
  override name = 'ClipTimingWriteError';
  readonly code: 'invalid-start' | 'invalid-duration' | 'invalid-track-index';

  constructor(code: ClipTimingWriteError['code'], message: string) {
    super(message);
    this.code = code;
  }
}

export interface ClipTimingChange {
  /** Seconds, or a reference such as "intro + 0.5". */
  start?: number | string;
  /** Null removes the attribute; absent leaves it, unless a legacy form has to be carried over. */
  duration?: number | null;
  /**
   * Null removes the attribute; absent leaves it, or carries a legacy layer over.
   */
  trackIndex?: number | null;
}

/** Writes the change in the present form, whichever form the element had. A refused change leaves it untouched. */
export function writeClipTiming(element: WritableElement, change: ClipTimingChange): ClipTiming {
  // Must come before the first write, since a refusal halfway would leave the element partly
  // changed.
  checkChange(change);
  // Read before the start changes: a clip from 1 to a legacy end of 4 lasts 3 seconds, and moving
  // its start to 2 keeps those 3 seconds. No resolver is passed, so a reference start reads as
  // null here.
  const before = readClipTiming(element);
  if (change.start !== undefined) element.setAttribute(ATTRIBUTE.start, String(change.start));

  // Undefined means nothing to carry over: either the present attribute already exists or no
  // length could be worked out.
  const migratedDuration = element.hasAttribute(ATTRIBUTE.duration) ? undefined : (before.duration ?? undefined);
  writeNumber(element, ATTRIBUTE.duration, change.duration, migratedDuration);
  const migratedTrack =
    element.hasAttribute(ATTRIBUTE.trackIndex) || before.trackSource !== 'legacy-layer' ? undefined : before.trackIndex;
  writeNumber(element, ATTRIBUTE.trackIndex, change.trackIndex, migratedTrack);

  // An end that could not become a length is the only word on how long the element stays.
  const endIsLastWord =
    change.duration === undefined && !element.hasAttribute(ATTRIBUTE.duration) && before.duration === null;
  // Any requested duration, null included, settles the length, so the old end has to go with it.
  if (!endIsLastWord) element.removeAttribute(ATTRIBUTE.derivedEnd);
  // Can go unconditionally, as its value has been carried over above or is overruled by the track
  // index.
  element.removeAttribute(ATTRIBUTE.legacyTrack);
  // Read again without a resolver, so a reference start comes back as null with an
  // 'unresolved-start-reference' report even though it was written properly.
  return readClipTiming(element);
}

/**
 * Null passes for duration and track index because it asks for removal. A negative start passes
 * too and is read back as 0.
 */
function checkChange({ start, duration, trackIndex }: ClipTimingChange): void {
  if (typeof start === 'number' ? !Number.isFinite(start) : start !== undefined && !parseStartExpression(start)) {
    throw new ClipTimingWriteError('invalid-start', 'start must be a finite number or a reference to an element');
  }
  if (typeof duration === 'number' && !(Number.isFinite(duration) && duration >= 0)) {
    throw new ClipTimingWriteError('invalid-duration', 'duration must be a finite, non-negative number');
  }
  if (typeof trackIndex === 'number' && !Number.isInteger(trackIndex)) {
    throw new ClipTimingWriteError('invalid-track-index', 'trackIndex must be a finite integer');
  }
}

function writeNumber(
  element: WritableElement,
  attribute: string,
  wanted: number | null | undefined,
  migrated: number | undefined,
): void {
  // Null must not fall through to the migrated value, which the ?? operator would let happen: it
  // asks for removal, while undefined asks for nothing.
  const value = wanted === undefined ? migrated : wanted;
  if (value === null) element.removeAttribute(attribute);
  else if (value !== undefined) element.setAttribute(attribute, String(value));
}
