// What a score can be played with. Each sound answers one sample after the other, at `t` seconds of its `length`.

/** Samples a second of all that is played. */
export const RATE = 48_000;
const TAU = 2 * Math.PI;

let seed = 1;
/** The same piece has the same chance in it each time. */
export const beginChance = () => void (seed = 20_071);
export const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 1_073_741_823.5 - 1;

const rise = (t, seconds) => Math.min(1, t / seconds);
const fall = (t, rate) => Math.exp(-t * rate);
/** Up in `attack`, down over the last `release` seconds of `length`. */
const held = (t, length, attack, release) => rise(t, attack) * Math.min(1, Math.max(0, (length - t) / release));

/** A low-pass with a peak at its edge; `open` gives the edge in hertz. */
function lowPass(resonance = 0.3) {
  let [low, band] = [0, 0];
  return (input, edge) => {
    const f = 2 * Math.sin((Math.PI * Math.min(edge, 9_000)) / (RATE * 2));
    for (let twice = 0; twice < 2; twice++) {
      low += f * band;
      band += f * (input - low - (1 - resonance) * 1.4 * band);
    }
    return low;
  };
}

/** A saw without the harmonics that would fold back as whistling. */
function saw(frequency) {
  const step = frequency / RATE;
  let phase = (random() + 1) / 2;
  return () => {
    phase = (phase + step) % 1;
    const near = phase < step ? phase / step : phase > 1 - step ? (phase - 1) / step : null;
    const mend = near === null ? 0 : near > 0 ? 2 * near - near * near - 1 : near * near + 2 * near + 1;
    return 2 * phase - 1 - mend;
  };
}

function noise(edge, resonance) {
  const filter = lowPass(resonance);
  return (at = edge) => filter(random(), at);
}

/** A string: noise that runs in a loop and loses its edges at each turn. */
function string(frequency, decay) {
  // The loop, half a sample of dulling, and a delay by the part of a sample that is left, or it is out of tune.
  const period = RATE / frequency - 0.5;
  const loop = Float32Array.from({ length: Math.floor(period - 0.1) }, random);
  const part = period - loop.length;
  const shift = (1 - part) / (1 + part);
  for (let turn = 0; turn < 2; turn++)
    for (let i = 0; i < loop.length; i++) loop[i] = (loop[i] + loop[(i + 1) % loop.length]) / 2;
  const mean = loop.reduce((sum, sample) => sum + sample) / loop.length; // it would stay, and push the sound aside
  for (let i = 0; i < loop.length; i++) loop[i] -= mean;
  let [i, last, before, shifted] = [0, 0, 0, 0];
  return () => {
    const sample = loop[i];
    const dulled = (sample + last) / 2;
    shifted = shift * (dulled - shifted) + before;
    [last, before] = [sample, dulled];
    loop[i] = decay * shifted;
    i = (i + 1) % loop.length;
    return sample;
  };
}

export const drums = {
  kick: {
    length: 0.45,
    play: () => (t) => fall(t, 9) * Math.sin(TAU * (47 * t + 3.4 * (1 - fall(t, 34)))) + 0.25 * fall(t, 400) * random(),
  },
  snare: {
    length: 0.28,
    play:
      () =>
      (t, hiss = 0) =>
        0.5 * fall(t, 26) * Math.sin(TAU * 188 * t) + fall(t, 17) * 0.55 * (random() - hiss),
  },
  clap: {
    length: 0.3,
    play: () => {
      const hands = noise(2_600, 0.7);
      return (t) => 1.5 * hands() * (t < 0.03 ? fall(t % 0.011, 160) : fall(t - 0.03, 20));
    },
  },
  rim: { length: 0.08, play: () => (t) => fall(t, 70) * (Math.sin(TAU * 1_720 * t) + 0.5 * Math.sin(TAU * 830 * t)) },
  hat: { length: 0.09, play: () => bright(55) },
  open: { length: 0.4, play: () => bright(10) },
  shaker: {
    length: 0.12,
    play: () =>
      (
        (hiss) => (t) =>
          0.8 * rise(t, 0.025) * hiss(t)
      )(bright(34)),
  },
  tom: { length: 0.5, play: () => (t) => fall(t, 8) * Math.sin(TAU * (92 * t + 1.6 * (1 - fall(t, 18)))) },
};

function bright(decay) {
  let [one, two] = [0, 0];
  return (t) => {
    const sample = random();
    const edge = sample - 2 * one + two;
    [two, one] = [one, sample];
    return 0.3 * fall(t, decay) * edge;
  };
}

/** What plays notes: `ring` is how long one sounds on after its time. */
export const instruments = {
  pad: {
    ring: 0.9,
    play: (f, length) => {
      const voices = [0.994, 1, 1.0063].map((detune) => saw(f * detune));
      const filter = lowPass(0.1);
      return (t) =>
        held(t, length, 0.5, 0.9) *
        0.3 *
        filter(
          voices.reduce((sum, voice) => sum + voice(), 0),
          500 + 2.2 * f + 300 * Math.sin(t * 1.3),
        );
    },
  },
  strings: {
    ring: 0.5,
    play: (f, length) => {
      const voices = [0.997, 1.0035].map((detune) => saw(f * detune));
      const filter = lowPass(0.05);
      return (t) =>
        held(t, length, 0.16, 0.5) *
        0.36 *
        filter(voices[0]() + voices[1](), 900 + 3 * f) *
        (1 + 0.06 * Math.sin(TAU * 5.2 * t));
    },
  },
  keys: {
    ring: 0.3,
    play: (f, length) => (t) =>
      held(t, length, 0.004, 0.3) *
      fall(t, 1.7) *
      0.75 *
      Math.sin(
        TAU * f * t +
          (1.1 * fall(t, 3) + 0.15) * Math.sin(TAU * f * t) +
          0.32 * fall(t, 22) * Math.sin(TAU * f * 14 * t),
      ),
  },
  piano: {
    ring: 0.25,
    play: (f, length) => {
      const partials = [1, 2, 3, 4, 5, 6, 7].map((n) => [
        TAU * f * n * Math.sqrt(1 + 0.0004 * n * n),
        0.62 / n ** 1.35,
        0.9 + 0.55 * n,
      ]);
      return (t) =>
        held(t, length, 0.003, 0.25) *
        partials.reduce(
          (sum, [speed, gain, decay]) => sum + gain * fall(t, decay * (f / 260) ** 0.4) * Math.sin(speed * t),
          0,
        );
    },
  },
  pluck: {
    ring: 1.2,
    play: (f, length) =>
      (
        (next) => (t) =>
          held(t, length, 0.001, 0.4) * 0.9 * next()
      )(string(f, 0.997)),
  },
  marimba: {
    ring: 0.8,
    play: (f) => (t) =>
      rise(t, 0.002) * (0.8 * fall(t, 7) * Math.sin(TAU * f * t) + 0.3 * fall(t, 24) * Math.sin(TAU * f * 3.93 * t)),
  },
  bell: {
    ring: 2.2,
    play: (f) => (t) =>
      0.55 * fall(t, 2.1) * Math.sin(TAU * f * 2 * t + 1.9 * fall(t, 2.6) * Math.sin(TAU * f * 7.03 * t)),
  },
  bass: {
    ring: 0.06,
    play: (f, length) => {
      const [voice, filter] = [saw(f), lowPass(0.35)];
      return (t) =>
        held(t, length, 0.005, 0.06) * (0.55 * Math.sin(TAU * f * t) + 0.5 * filter(voice(), 160 + 900 * fall(t, 9)));
    },
  },
  lead: {
    ring: 0.15,
    play: (f, length) => {
      const [voice, filter] = [saw(f), lowPass(0.2)];
      return (t) => held(t, length, 0.02, 0.15) * 0.5 * filter(voice() + 0.5 * Math.sin(TAU * f * t), 700 + 2.5 * f);
    },
  },
};

/** Single sounds for what is seen. `at` is the moment it happens: what leads up to it begins earlier. */
export const effects = {
  hit: {
    length: 1.8,
    play: () => (t) => fall(t, 2.6) * Math.sin(TAU * (36 * t + 2.2 * (1 - fall(t, 14)))) + 0.5 * fall(t, 30) * random(),
  },
  whoosh: {
    length: 0.7,
    before: 0.6,
    play: (length) => {
      const air = noise(900, 0.75);
      return (t) =>
        1.5 * Math.sin(Math.PI * (t / length) ** 1.6) ** 2 * air(350 + 3_200 * Math.sin(Math.PI * (t / length) ** 1.6));
    },
  },
  riser: {
    length: 2,
    before: 1,
    play: (length) => {
      const air = noise(900, 0.8);
      return (t) =>
        (t / length) ** 2 *
        (air(300 + 5_000 * (t / length) ** 2) + 0.16 * Math.sin(TAU * (110 * t + (110 * t * t) / length))) *
        Math.min(1, (length - t) / 0.01);
    },
  },
  click: { length: 0.05, play: () => (t) => fall(t, 130) * (Math.sin(TAU * 2_300 * t) + 0.6 * random()) },
  pop: { length: 0.14, play: () => (t) => rise(t, 0.002) * fall(t, 28) * Math.sin(TAU * (330 * t + 24 * t * t * 60)) },
  chime: {
    length: 2.4,
    play: () => (t) =>
      [1_047, 1_568, 2_093].reduce(
        (sum, f, i) => sum + (t < i * 0.07 ? 0 : 0.3 * fall(t - i * 0.07, 2.4) * Math.sin(TAU * f * (t - i * 0.07))),
        0,
      ),
  },
  paper: {
    length: 0.22,
    play: () =>
      (
        (sheet) => (t) =>
          fall(t, 14) * (0.4 + 0.6 * Math.abs(Math.sin(t * 190))) * sheet(t)
      )(bright(4)),
  },
  sub: {
    length: 1.4,
    play: (length) => (t) => held(t, length, 0.02, 0.7) * Math.sin(TAU * (70 * t - (16 * t * t) / length)),
  },
};
