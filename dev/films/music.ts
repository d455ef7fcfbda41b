/** The music of films and lessons, played by a few lines of arithmetic: no licence, the same bytes each time. */

const RATE = 48_000;
/**
 * Ten chords of two seconds each fill it, so another bar in `chords` needs two seconds more here.
 */
const SECONDS = 20;
const BEAT = 0.5;

/**
 * Twelve steps double the pitch: -12 gives 220 Hz, 12 gives 880 Hz.
 */
const note = (semitonesAboveA4: number) => 440 * 2 ** (semitonesAboveA4 / 12);

/** One chord for each bar of two seconds, as semitones from A4, deepest first. */
const chords = [
  [-31, -19, -12, -5, -3],
  [-31, -19, -12, -7, 0],
  [-34, -22, -10, -7, -2],
  [-34, -22, -10, -5, 2],
  [-36, -24, -12, -8, -5],
  [-29, -17, -8, -5, 0],
  [-34, -22, -10, -7, -3],
  [-36, -24, -12, -8, 0],
  [-31, -19, -12, -5, -3],
  [-31, -19, -12, -5, 4],
];

/**
 * Left and right, of equal length. Each voice adds to what is there already, so the order of
 * voices doesn't decide who is heard.
 */
type Channels = [Float32Array, Float32Array];

function pad([left, right]: Channels, frequency: number, from: number, length: number, gain: number) {
  const first = Math.round(from * RATE);
  const count = Math.round(length * RATE);
  for (let i = 0; i < count && first + i < left.length; i++) {
    const t = i / RATE;
    // It swells for 0.7 s and dies away over the last 0.9 s. With a length of 2.6, half the height
    // is reached at 0.35 s and again at 2.15 s.
    const envelope = Math.min(1, t / 0.7) * Math.min(1, (length - t) / 0.9);
    const slow = 2 * Math.PI * frequency * t;
    const shimmer = 0.25 * Math.sin(2 * slow + Math.sin(t * 1.7)) + 0.08 * Math.sin(3 * slow);
    // The two sides are tuned slightly apart, 439.34 and 440.66 Hz for an A4, which makes the tone
    // wide.
    left[first + i]! += gain * envelope * (Math.sin(slow * 0.9985) + shimmer);
    right[first + i]! += gain * envelope * (Math.sin(slow * 1.0015) + shimmer);
  }
}

/** A plucked string: noise that runs in a loop and loses its edges at each turn. */
function pluck(
  [left, right]: Channels,
  frequency: number,
  from: number,
  gain: number,
  side: number,
  random: () => number,
) {
  // One turn of the loop is one period, so its length sets the pitch: 440 Hz takes 109 samples. A
  // deeper string draws more random numbers, which changes the noise of every pluck and brush
  // after it.
  const loop = Float32Array.from({ length: Math.round(RATE / frequency) }, () => random() * 2 - 1);
  for (let turn = 0; turn < 3; turn++)
    for (let i = 0; i < loop.length; i++) loop[i] = (loop[i]! + loop[(i + 1) % loop.length]!) / 2;
  const first = Math.round(from * RATE);
  for (let i = 0; i < RATE * 2.4 && first + i < left.length; i++) {
    const at = i % loop.length;
    const sample = loop[at]!;
    // The mean with the next sample dulls the tone turn by turn, and twice 0.4985 is 0.997, so it
    // also fades. `sample` is read before its place is overwritten.
    loop[at] = 0.4985 * (sample + loop[(at + 1) % loop.length]!);
    left[first + i]! += gain * (1 - side) * sample;
    right[first + i]! += gain * side * sample;
  }
}

function drum([left, right]: Channels, from: number, gain: number) {
  const first = Math.round(from * RATE);
  for (let i = 0; i < RATE * 0.4 && first + i < left.length; i++) {
    const t = i / RATE;
    // The phase is written out, not the frequency: the pitch falls from about 136 Hz to 46 Hz
    // without a click. After 0.4 s the level is near one hundredth, so the loop can stop there.
    const sample = gain * Math.exp(-t * 11) * Math.sin(2 * Math.PI * (46 * t + 3.2 * (1 - Math.exp(-t * 28))));
    left[first + i]! += sample;
    right[first + i]! += sample;
  }
}

function brush([left, right]: Channels, from: number, gain: number, random: () => number) {
  const first = Math.round(from * RATE);
  let last = 0;
  for (let i = 0; i < RATE * 0.12 && first + i < left.length; i++) {
    const noise = random() * 2 - 1;
    // The difference of neighbours takes the low part out of the noise and leaves a hiss.
    const bright = noise - last;
    last = noise;
    const sample = gain * Math.exp((-i / RATE) * 42) * bright;
    left[first + i]! += sample * 0.7;
    right[first + i]! += sample;
  }
}

function echo(channel: Float32Array, other: Float32Array, seconds: number, gain: number) {
  const delay = Math.round(seconds * RATE);
  for (let i = delay; i < channel.length; i++) channel[i]! += gain * other[i - delay]!;
}

/** Sixteen-bit stereo samples of a whole piece, ready for a raw pipe. */
interface Played {
  /**
   * Left and right by turns, so one second takes 96,000 numbers.
   */
  samples: Int16Array;
  rate: number;
}

function begin(seconds: number) {
  let seed = 7;
  const room = (): Channels => [new Float32Array(RATE * seconds), new Float32Array(RATE * seconds)];
  return {
    // The seed starts at 7 for each piece, so the same calls in the same order give the same
    // sound. The products stay far below 2 ** 53 and are exact.
    random: () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647,
    strings: room(),
    rest: room(),
  };
}

/** `fade`: seconds in which it ends. */
function mix(strings: Channels, rest: Channels, fade: number): Played {
  // Only the strings echo. The second call reads a left side that already holds the first echo, so
  // a note from the right comes back there after 0.75 s at 0.38 * 0.38 of its level.
  echo(strings[0], strings[1], 0.375, 0.38);
  echo(strings[1], strings[0], 0.375, 0.38);
  const { length } = strings[0];
  const samples = new Int16Array(length * 2);
  for (let i = 0; i < length; i++) {
    const ending = Math.min(1, i / RATE / 0.05, (length - i) / RATE / fade);
    // `tanh` stays within one, so loud sums are rounded off below 30,000 and can't overflow
    // sixteen bits.
    for (const side of [0, 1] as const)
      samples[i * 2 + side] = 30_000 * Math.tanh(0.9 * ending * (strings[side][i]! + rest[side][i]!));
  }
  return { samples, rate: RATE };
}

/** The launch film's. */
export function playMusic(): Played {
  const { random, rest, strings } = begin(SECONDS);

  chords.forEach((chord, bar) => {
    const at = bar * 4 * BEAT;
    chord.forEach((step, voice) => pad(rest, note(step), at, 2.6, voice === 0 ? 0.16 : 0.045));
    // These are places in the chord, a quarter of a second apart. The last bar has a single pluck,
    // left to ring out.
    const steps = bar === 9 ? [4] : [2, 3, 4, 3, 2, 4, 3, 4];
    steps.forEach((voice, i) =>
      pluck(
        strings,
        note(chord[voice]! + (i % 4 === 3 ? 12 : 0)),
        at + i * (BEAT / 2),
        0.3 - 0.08 * (i % 2),
        0.35 + 0.3 * (i % 2),
        random,
      ),
    );
    // This leaves only the one bar: the first and the last have neither drum nor brush.
    if (bar < 1 || bar === 9) return;
    for (const beat of bar < 3 ? [0] : [0, 2]) drum(rest, at + beat * BEAT, 0.5);
    if (bar >= 3) for (let i = 0; i < 8; i++) brush(rest, at + i * (BEAT / 2), i % 2 ? 0.05 : 0.022, random);
  });
  return mix(strings, rest, 1.4);
}

/** Ten seconds with a kick at 0.952 s, and every 1.905 s from there: the words of two lessons land on them. */
export function playKicks(): Played {
  const { random, rest, strings } = begin(10);
  const [first, apart] = [0.952, 1.905];
  for (let kick = 0; kick < 5; kick++) {
    // The last kick falls at 0.952 + 4 * 1.905 = 8.572 s. Its third brush and pluck would begin
    // just after ten seconds, so they write nothing.
    const at = first + kick * apart;
    const chord = chords[kick % 4]!;
    drum(rest, at, 0.95);
    chord.forEach((step, voice) => pad(rest, note(step), at, apart + 0.5, voice === 0 ? 0.14 : 0.03));
    for (let beat = 1; beat < 4; beat++) {
      brush(rest, at + (beat * apart) / 4, 0.05, random);
      pluck(strings, note(chord[beat + 1]!), at + (beat * apart) / 4, 0.14, 0.3 + 0.2 * beat, random);
    }
  }
  return mix(strings, rest, 0.8);
}
