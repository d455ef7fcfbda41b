import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';

/** Null: somebody else, whom nobody names. */
export type VoicePick = Seat | null | undefined;

export type VoiceEntry =
  /** `auto`: it was the one left. */
  { at: 'settled'; voice: number; seat: Seat | null; auto: boolean } | { at: 'asked'; voice: number; people: Seat[] };

/**
 * Whose voice each is, as far as that is said, and who is left for the others. `seats`: the people that a camera shows.
 * `open`: a voice that the person has gone back to.
 */
export function planVoiceSeats(
  picks: readonly VoicePick[],
  seats: readonly Seat[],
  open: number | undefined,
): VoiceEntry[] {
  let left = [...seats];
  let asks = false;
  return picks.map((pick, voice): VoiceEntry => {
    if (pick !== undefined) {
      left = left.filter((seat) => seat !== pick);
      return { at: 'settled', voice, seat: pick, auto: false };
    }
    const [last] = left;
    const isLastOpen = !asks && picks.slice(voice + 1).every((later) => later !== undefined);
    if (voice !== open && left.length === 1 && isLastOpen) {
      left = [];
      return { at: 'settled', voice, seat: last!, auto: true };
    }
    asks = true;
    return { at: 'asked', voice, people: voice === open ? [...seats] : left };
  });
}

/** The seat of every voice; nothing while one is still asked for. */
export function voicesSaid(entries: readonly VoiceEntry[]): (Seat | null)[] | undefined {
  const said = entries.flatMap((entry) => (entry.at === 'settled' ? [entry.seat] : []));
  return said.length === entries.length ? said : undefined;
}

/** Whoever goes back to a voice is asked for the later ones again. */
export const reopenVoice = (picks: readonly VoicePick[], voice: number): VoicePick[] =>
  picks.map((pick, index) => (index >= voice ? undefined : pick));
