import type { RecordingSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seat, SessionAnalysis, SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { stemOf } from '../session/sessionLayout.ts';

/** The microphones of one recording; each has the seat of the person who speaks into it. */
export interface MicSet {
  tracks: { rel: SessionPath; seat: Seat }[];
  /** When its recording begins in the session. */
  start: RecordingSeconds;
}

/** "Show_Tr1-2" is the same microphone as "Show_Tr1", in the recording's next part. */
function micOf(rel: SessionPath): string {
  const name = stemOf(rel);
  return (/_([^_]+)$/.exec(name)?.[1] ?? name).replace(/-\d+$/, '');
}

/** Records know as many seats; big recorders have more tracks. */
const mostSeats = 8;

export function micSets({ mics, session, takes }: SessionAnalysis): MicSet[] {
  const sets = mics.filter(({ length }) => length > 1);
  const known = [...new Set(sets.flat().map(micOf))].slice(0, mostSeats);
  const recordingOf = (rel: SessionPath) => rel.replace(/_[^_]*?(-\d+)?\.[^.]*$/, '$1');
  const all = sets.map((rels) => {
    const at = session.audio.findIndex(({ rel }, index) => {
      const mixed = takes[0]?.mixes[index] ?? [rel];
      return mixed.includes(rels[0]!) || recordingOf(mixed[0]!) === recordingOf(rels[0]!);
    });
    return {
      tracks: rels.map((rel) => ({ rel, seat: known.indexOf(micOf(rel)) })).filter(({ seat }) => seat >= 0),
      start: session.audio[at]?.start ?? 0,
    };
  });
  return all.filter(({ tracks }) => tracks.length > 1);
}

/** By seat: what its files are called, where that tells a name. */
export function micNames(analysis: SessionAnalysis): string[] {
  const names: string[] = [];
  for (const { rel, seat } of micSets(analysis).flatMap(({ tracks }) => tracks)) {
    const said = /_([^_]+)$/.exec(stemOf(rel))?.[1]?.trim() ?? '';
    names[seat] ??= /^tr\d+(?:-\d+)?$/i.test(said) ? '' : said;
  }
  const count = (name: string) => names.filter((other) => other.toLowerCase() === name.toLowerCase()).length;
  return names.map((name, seat) => (name && count(name) === 1 ? name : `Mic ${seat + 1}`));
}
