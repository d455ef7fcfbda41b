// Plays a score of a few lines into a sound file: `node score.mjs SCORE.json OUT.wav`. Needs nothing but Node, and the
// same score gives the same bytes. It prints when the beats and bars fall, so that the film can be cut on them.
import { readFileSync, writeFileSync } from 'node:fs';
import { finish, reverberate, stereo, toWav } from './mix.mjs';
import { RATE, beginChance, drums, effects, instruments, random } from './sounds.mjs';

/**
 * Marks a mistake in the score or the command line: the end of the script prints its message
 * alone, without a stack.
 */
class ScoreError extends Error {}

const LETTERS = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };
const QUALITIES = {
  '': [0, 4, 7],
  m: [0, 3, 7],
  5: [0, 7],
  6: [0, 4, 7, 9],
  m6: [0, 3, 7, 9],
  7: [0, 4, 7, 10],
  m7: [0, 3, 7, 10],
  maj7: [0, 4, 7, 11],
  9: [0, 4, 7, 10, 14],
  m9: [0, 3, 7, 10, 14],
  maj9: [0, 4, 7, 11, 14],
  add9: [0, 4, 7, 14],
  madd9: [0, 3, 7, 14],
  sus2: [0, 2, 7],
  sus4: [0, 5, 7],
  dim: [0, 3, 6],
  aug: [0, 4, 8],
};

/**
 * A flat adds 11, not -1, so that the sum stays positive for the remainder: Cb is (0 + 11) % 12 =
 * 11. Without a sign the sum is NaN, and "||" falls back to the letter.
 */
const pitchClass = (name) => (LETTERS[name[0]] + { '#': 1, b: 11 }[name[1]] || LETTERS[name[0]]) % 12;

/** "F#m7/A": the tones above the root that lies between F3 and E4, as MIDI numbers, and the bass an octave below. */
function readChord(name) {
  const [, root, quality, bass = root] = /^([A-G][#b]?)([^/]*)(?:\/([A-G][#b]?))?$/.exec(name) ?? [];
  const steps = root && QUALITIES[quality];
  if (!steps) throw new ScoreError(`"${name}" is no chord it knows. Endings: ${Object.keys(QUALITIES).join(' ')}`);
  // F has pitch class 5, and (5 + 7) % 12 = 0 puts it at 53; E comes to 64. "F#m7/A" gives the
  // tones 54, 57, 61, 64 and the bass 45.
  const first = 53 + ((pitchClass(root) + 7) % 12);
  return { tones: steps.map((step) => first + step), bass: 41 + ((pitchClass(bass) + 7) % 12) };
}

/** 1 is the chord's lowest tone, 2 the next; after the last they go on an octave higher. */
const toneOf = ({ tones }, number) => tones[(number - 1) % tones.length] + 12 * Math.floor((number - 1) / tones.length);

const frequencyOf = (midi) => 440 * 2 ** ((midi - 69) / 12);

/**
 * First and last bar, counted from 1, both included. "5" is that bar alone, and "7-12" in a piece
 * of 8 bars becomes 7 to 8. A stretch that begins after the end plays nothing.
 */
function readBars(text, count) {
  if (text === undefined) return [1, count];
  const [from, to = from] = String(text).split('-').map(Number);
  if (!(from >= 1 && to >= from)) throw new ScoreError(`"bars": "${text}" is no stretch of bars, such as "3-8".`);
  return [from, Math.min(to, count)];
}

/** "1 . 3 5 - ." cuts its bars into equal steps; "-" holds what sounds, "." is silence, capitals and "!" are louder. */
function readSteps(text, name) {
  // Without spaces each character is a step, so "x..x" has four; "12" and "x!" are read whole only
  // among steps set apart by spaces.
  const steps = text.trim().split(/\s+/).length > 1 ? text.trim().split(/\s+/) : [...text.trim()];
  return steps.flatMap((step, i) => {
    if (step === '.' || step === '-' || step === '|') return [];
    const [, sign, loud] = /^(\d+|x|X|o|b)(!?)$/.exec(step) ?? [];
    if (!sign)
      throw new ScoreError(`"${step}" in the notes of ${name} is no step: use 1 to 12, b, x, X, o, "." or "-".`);
    // Each "-" that follows makes the note a step longer: in "1 - - ." it lasts 3/4 of the
    // pattern.
    let steady = 1;
    while (steps[i + steady] === '-') steady++;
    return [
      {
        at: i / steps.length,
        length: steady / steps.length,
        sign,
        gain: loud || sign === 'X' ? 1.3 : sign === 'o' ? 0.5 : 1,
      },
    ];
  });
}

function pick(table, name, kind) {
  if (!Object.hasOwn(table, name))
    throw new ScoreError(`There is no ${kind} "${name}". There are: ${Object.keys(table).join(', ')}`);
  return table[name];
}

/**
 * Parts are added to the two buses first, then the kicks duck the wet one, then the single effects
 * come in, so they are not ducked. The room is made from the wet bus last and joins the dry one
 * before the loudness is set.
 */
function compose(score) {
  const { bpm, seconds, beats = 4, chords = 'C', parts = [], effects: single = [], swing = 0, room = 0.25 } = score;
  if (!(bpm >= 40 && bpm <= 220)) throw new ScoreError('"bpm" is a number from 40 to 220.');
  if (!(seconds > 0 && seconds <= 600)) throw new ScoreError('"seconds" is the length of the music, up to 600.');
  // Has to come before any sound is made: all noise and loudness draws from one row of chance, so
  // the order of the parts changes the bytes too.
  beginChance();
  const [beat, size] = [60 / bpm, Math.round(seconds * RATE)];
  const bar = beat * beats;
  // The small deduction keeps a rounding error from adding an empty bar: at 120 bpm and 4 beats,
  // 16 s are 8 bars and 17 s are 9.
  const bars = Math.ceil(seconds / bar - 0.001);
  const harmony = chords
    .trim()
    .split(/[\s|]+/)
    .map(readChord);
  const buses = { dry: stereo(size), wet: stereo(size) };
  const pumps = [];

  function play(next, { at, length, gain, pan = 0, wet }) {
    const first = Math.round(at * RATE);
    // Equal power: in the middle each side gets 0.707, and the squares add up to 1 wherever the
    // sound is placed.
    const [left, right] = [Math.cos(((pan + 1) * Math.PI) / 4), Math.sin(((pan + 1) * Math.PI) / 4)];
    const end = Math.min(size, first + Math.round(length * RATE));
    // A sound that would begin before the piece loses its start but stays in time, since its clock
    // runs from `first`.
    for (let i = Math.max(0, first); i < end; i++) {
      // The last 96 samples, 2 ms, go down to nothing, so that a sound cut short does not click.
      const sample = next((i - first) / RATE) * gain * Math.min(1, (end - i) / 96);
      buses.dry[0][i] += sample * left;
      buses.dry[1][i] += sample * right;
      buses.wet[0][i] += sample * left * wet;
      buses.wet[1][i] += sample * right * wet;
    }
  }

  for (const part of parts) {
    const { gain = 0.5, notes = 'x', octave = 0, over = 1, pan = 0, play: name, wet = room } = part;
    const isDrum = Object.hasOwn(drums, name);
    const sound = isDrum ? drums[name] : pick({ ...instruments, ...drums }, name, 'instrument');
    const steps = readSteps(notes, name);
    const [from, to] = readBars(part.bars, bars);
    for (let first = from; first <= to; first += over) {
      for (const step of steps) {
        const inBar = step.at * over;
        // The bar counted from 0; the tiny addition keeps a step on a bar line from falling into
        // the bar before. With `over` 2 and bars 1 to 5, the third round would reach bar 6, and
        // those steps are dropped.
        const number = first - 1 + Math.floor(inBar + 1e-9);
        if (number >= to) continue;
        // Swing: every second eighth comes late. Nobody plays all notes equally hard.
        const eighth = ((inBar % 1) * beats * 2) % 2;
        const at = (first - 1 + inBar) * bar + (Math.abs(eighth - 1) < 0.01 ? swing * beat * 0.33 : 0);
        const level = gain * step.gain * (1 + 0.07 * random());
        if (at >= seconds) continue;
        if (name === 'kick') pumps.push(at);
        if (isDrum) {
          play(sound.play(), { at, length: sound.length, gain: level, pan, wet: wet * 0.5 });
          continue;
        }
        // One chord a bar, counted from the start of the piece and not of the part; after the last
        // chord they begin again.
        const chord = harmony[number % harmony.length];
        const length = step.length * over * bar + sound.ring;
        const pitches =
          step.sign === 'b' || (name === 'bass' && !/^\d/.test(step.sign))
            ? [chord.bass]
            : /^\d/.test(step.sign)
              ? [toneOf(chord, Number(step.sign)) - (name === 'bass' ? 12 : 0)]
              : chord.tones;
        // The tones of a chord are spread from left to right and begin 6 ms apart; dividing by the
        // root of their number keeps a full chord about as loud as a single tone.
        pitches.forEach((pitch, i) => {
          const side = pitches.length > 1 ? pan + 0.5 * (i / (pitches.length - 1) - 0.5) : pan;
          play(sound.play(frequencyOf(pitch + 12 * octave), length), {
            at: at + i * 0.006,
            length,
            gain: level / Math.sqrt(pitches.length),
            pan: side,
            wet,
          });
        });
      }
    }
  }

  // What is struck makes the rest give way for a moment, and the beat is felt without being loud.
  const duck = score.duck ?? 0.25;
  // With 0.25 the wet bus drops to about 0.79 at 50 ms after the kick and is back at 1 by 300 ms.
  // The dry bus keeps its level.
  for (const at of pumps) {
    const first = Math.round(at * RATE);
    for (let i = Math.round(0.05 * RATE); i < RATE * 0.3 && first + i < size; i++) {
      const keep = 1 - duck * (1 - i / RATE / 0.3);
      for (const channel of buses.wet) channel[first + i] *= keep;
    }
  }

  for (const { at, gain = 0.6, pan = 0, play: name, seconds: own } of single) {
    // `before` is a share of the length: a riser of 2 s with 1, set at 10 s, begins at 8 s and
    // ends on the moment.
    const { before = 0, length: usual, play: start } = pick(effects, name, 'effect');
    const length = own ?? usual;
    play(start(length), { at: at - before * length, length, gain, pan, wet: 0.3 });
  }

  const echo = reverberate(buses.wet, size);
  const mixed = buses.dry.map((channel, side) => channel.map((sample, i) => sample + echo[side][i]));
  // The whole score goes along as options, so `fadeIn` and `fadeOut` can be set in it.
  return { channels: finish(mixed, seconds, score), beat, bar, bars };
}

const [file, target] = process.argv.slice(2);
try {
  if (!file || !target?.endsWith('.wav'))
    throw new ScoreError('Say what to play and where to: node score.mjs SCORE.json assets/music.wav');
  const { bar, bars, beat, channels } = compose(JSON.parse(readFileSync(file, 'utf8')));
  writeFileSync(target, toWav(channels));
  const times = Array.from({ length: bars }, (_, i) => Number((i * bar).toFixed(3)));
  console.log(`${target}: a beat lasts ${beat.toFixed(4)} s; bars begin at ${times.join(', ')}`);
} catch (failure) {
  // Bad JSON and errors with a code, such as a missing file, are told in one line as well;
  // anything else keeps its stack.
  if (!(failure instanceof ScoreError || failure instanceof SyntaxError || failure.code)) throw failure;
  console.error(failure.message);
  process.exitCode = 1;
}
