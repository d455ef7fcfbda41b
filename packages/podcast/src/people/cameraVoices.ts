/** Who speaks, by the cameras' own sound: the camera that is close to somebody hears them better than the others do. */
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { CameraSound } from '../sound/cameraSound.ts';
import { turnsFromWords, type SpeakerTurn } from './seatsOfTurns.ts';

interface Heard {
  sounds: readonly CameraSound[];
  wide: string | null;
}

/** A seat that was heard for less tells nothing. */
const leastHeard: Seconds = 4;
/** Of a chunk, on either side. */
const nearby: Seconds = 60;

/**
 * The median: [1, 3, 8] gives 3 and [1, 3] gives 2. An empty list gives undefined, which callers
 * take as not heard.
 */
function middleOf(values: readonly number[]): number | undefined {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length >> 1;
  return sorted.length % 2 === 0 && middle > 0 ? (sorted[middle - 1]! + sorted[middle]!) / 2 : sorted[middle];
}

const closeCameras = ({ sounds, wide }: Heard) =>
  [...new Set(sounds.map(({ camera }) => camera))].filter((camera) => camera !== wide);

/**
 * One level for each hop of the span, undefined where no sound of this camera covers that moment.
 * At a hop of 0.1 a span of 5 seconds gives 50 levels; one shorter than a hop gives none. A camera
 * may have several sounds, so the right one is looked up at each step.
 */
function levelsAt(sounds: readonly CameraSound[], camera: string, { start, end }: Span): (number | undefined)[] {
  const own = sounds.filter((sound) => sound.camera === camera);
  const hop = own[0]?.hop ?? 0.1;
  return Array.from({ length: Math.max(0, Math.floor((end - start) / hop)) }, (_, step) => {
    const at = start + step * hop;
    const sound = own.find((one) => at >= one.start && at < one.start + one.levels.length * one.hop);
    return sound?.levels[Math.floor((at - sound.start) / sound.hop)];
  });
}

/** How far the cameras' sounds put the people apart, in decibels; null where too little was heard of them. */
export function seatSpread({ turns, ...heard }: Heard & { turns: readonly SpeakerTurn[] }): number | null {
  const close = closeCameras(heard);
  const seats = [...new Set(turns.map(({ seat }) => seat))];
  const hop = heard.sounds[0]?.hop ?? 0.1;
  // For each camera: how much louder it hears each seat than the loudest of the other cameras
  // does, as a median. If that is 10 for one seat and -2 for another, the camera spreads them by
  // 12. The camera with the widest spread decides.
  const spreads = close.flatMap((camera) => {
    const others = close.filter((other) => other !== camera);
    // A single close camera is measured against the wide one. With no wide one either there is no
    // difference to take, and the result is null.
    const against = others.length > 0 ? others : heard.wide === null ? [] : [heard.wide];
    const middles = seats.flatMap((seat) => {
      const differences = turns
        .filter((turn) => turn.seat === seat)
        .flatMap((turn) => {
          const own = levelsAt(heard.sounds, camera, turn);
          const around = against.map((other) => levelsAt(heard.sounds, other, turn));
          return own.flatMap((level, at) => {
            // Levels are paired by step, which is the same moment in each list only as long as the
            // cameras share one hop.
            const beside = around.flatMap((levels) => levels[at] ?? []);
            return level === undefined || beside.length === 0 ? [] : level - Math.max(...beside);
          });
        });
      // There is one difference for each hop, so at a hop of 0.1 it takes 40 of them to reach the
      // 4 seconds. This also keeps the median from being undefined.
      return differences.length * hop >= leastHeard ? [middleOf(differences)!] : [];
    });
    return middles.length < 2 ? [] : [Math.max(...middles) - Math.min(...middles)];
  });
  return spreads.length > 0 ? Math.max(...spreads) : null;
}

/** By voice, the seat of the person whom its camera shows. `everyone`: what a voice is compared with. */
export function voiceSeats({
  turns,
  everyone,
  faceSeats,
  ...heard
}: Heard & {
  turns: readonly SpeakerTurn[];
  everyone: readonly Span[];
  faceSeats: ReadonlyMap<string, Seat>;
}): Map<number, Seat> {
  const voices = [...new Set(turns.map(({ seat }) => seat))].toSorted((a, b) => a - b);
  const typical = (camera: string, spans: readonly Span[]) =>
    middleOf(spans.flatMap((span) => levelsAt(heard.sounds, camera, span)).filter((level) => level !== undefined));
  // Each camera is compared with itself, so that one which is set louder wins nothing by it. Going
  // from a usual -40 to -34 for a voice is a rise of 6 and beats going from -20 to -17, a rise of
  // 3.
  const rises = closeCameras(heard).flatMap((camera) => {
    const all = typical(camera, everyone);
    return voices.flatMap((voice) => {
      const own = typical(
        camera,
        turns.filter((turn) => turn.seat === voice),
      );
      return own === undefined || all === undefined ? [] : [{ camera, voice, rise: own - all }];
    });
  });
  const cameraOf = new Map<number, string>();
  // The strongest rise chooses first, and each voice and each camera is used once. A camera that
  // hears a voice no better than usual does not claim it.
  for (const { camera, voice, rise } of rises.toSorted((a, b) => b.rise - a.rise))
    if (rise > 0 && !cameraOf.has(voice) && ![...cameraOf.values()].includes(camera)) cameraOf.set(voice, camera);

  const seats = new Map<number, Seat>();
  const given = () => new Set(seats.values());
  // A voice whose camera has no face seat, or one that is already taken, is left for the next
  // loop.
  for (const [voice, camera] of cameraOf) {
    const seat = faceSeats.get(camera);
    if (seat !== undefined && !given().has(seat)) seats.set(voice, seat);
  }
  // Whoever is left takes the lowest free seat, in the order of the voice numbers. After eight
  // seats a voice gets no entry, and the caller has to deal with that.
  for (const voice of voices) {
    if (seats.has(voice)) continue;
    const free = [0, 1, 2, 3, 4, 5, 6, 7].find((seat) => !given().has(seat));
    if (free !== undefined) seats.set(voice, free);
  }
  return seats;
}

/** Seats for words that know their voice only within one part of the recording. */
export function seatsFromLevels({
  words,
  faceSeats,
  ...heard
}: Heard & { words: readonly RecordedWord[]; faceSeats: ReadonlyMap<string, Seat> }): RecordedWord[] {
  // All speech goes on one seat here: what counts is when anybody talks, not who.
  const everyone = turnsFromWords(
    words.filter(({ speaker }) => speaker !== undefined).map((word) => ({ ...word, seat: 0 })),
  );
  const seatOf = new Map<string, Seat>();
  for (const chunk of new Set(words.map((word) => word.chunk ?? 0))) {
    const own = words.filter((word) => (word.chunk ?? 0) === chunk && word.speaker !== undefined);
    if (own.length === 0) continue;
    const speakers = [...new Set(own.map(({ speaker }) => speaker!))];
    const turns = turnsFromWords(own.map((word) => ({ ...word, seat: speakers.indexOf(word.speaker!) })));
    const [from, to] = [own[0]!.start - nearby, own.at(-1)!.start + nearby];
    // A voice alone in its chunk would be compared with itself and never rise. It is held against
    // all speech nearby instead: if the chunk's words start between 600 and 900, against the turns
    // that reach into 540 to 960.
    const compared = speakers.length > 1 ? turns : everyone.filter(({ start, end }) => end > from && start < to);
    const seats = voiceSeats({ ...heard, faceSeats, turns, everyone: compared });
    for (const [voice, speaker] of speakers.entries()) seatOf.set(`${chunk}:${speaker}`, seats.get(voice) ?? voice);
  }
  // A word without a speaker finds no entry under its key and gets null.
  return words.map((word) => ({ ...word, seat: seatOf.get(`${word.chunk ?? 0}:${word.speaker}`) ?? null }));
}
