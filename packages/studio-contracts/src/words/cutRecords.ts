import type { Seconds } from '../units.ts';

/** What word edits write into a page. */
export const WORD_ATTRIBUTES = {
  /** On every piece of a clip that was cut: the id of the first one. Together they are a family. */
  splitRoot: 'data-words-split-root',
  /** On a piece: the edit id of the piece that it was cut from. Where both play on from one another they are joined again. */
  joint: 'data-words-joint',
  /** On a composition's own element: the time that cuts have taken out of it, as JSON ({@link HiddenTime}). */
  hidden: 'data-words-hidden',
  /** On a template around an element that lies wholly in such time. It stays in its place, and nothing in it is loaded. */
  cut: 'data-words-cut',
  /** What attributes said before word edits changed them, as JSON: by name their text, or null where there was none. */
  was: 'data-words-was',
  /** On a picture: the family of the sound that it was filmed with. Both lose the same words. */
  filmedWith: 'data-words-filmed-with',
  /** The fix or silence that made a piece. */
  fix: 'data-words-fix',
  /** A piece of a recording that only fills a pause: nobody speaks in it. */
  roomTone: 'data-words-room-tone',
  /** The element stays on these spoken words. */
  pin: 'data-words-pin',
} as const;

/** Seconds that the sound fades at a join in silence, and at one that had to be made within sound. */
export const SEAM_FADES = { quiet: 0.01, loud: 0.03 } as const;

/** Begins the id of a silence; other fixes have new speech over them. */
export const SILENCE = 'mute-';

/** A moment of a film at which something was taken out of it. */
export interface HiddenTime {
  /** Second of the film. */
  at: Seconds;
  /** How much is missing there. */
  seconds: Seconds;
  /** The element (edit id) that the moment goes with when somebody moves it: it lies `by` behind its start, or at its end. `isOwn`: it was taken from that element, and goes with it. */
  beside?: { id: string; by: Seconds | 'end'; isOwn?: true };
  /** How long the sound fades out before it and in behind it, where that is not the usual moment. */
  fades?: [out: Seconds, into: Seconds];
  /** The clip (edit id) that plays a little quiet sound of the recording over the join. */
  tone?: string;
  /** The parts of it that an agent took out, in seconds behind its beginning. */
  agent?: [from: Seconds, to: Seconds][];
  /** What began or ended within the missing time, by edit id: seconds behind its beginning. Null: outside of it. */
  edges: Record<string, [start: Seconds | null, end: Seconds | null]>;
}
