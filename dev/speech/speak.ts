import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';

/** A word of a recording that speaks in tones: what `hear` finds, and what `speak` plays. */
export interface ToneWord extends Span {
  /** From 1 to 90. */
  word: number;
  /** The second one speaks an octave higher. */
  speaker: 0 | 1;
}

export const rate = 16_000;
const wordSeconds: Seconds = 0.3;
const gapSeconds: Seconds = 0.1;
const edgeSeconds: Seconds = 0.005;

const pitchOf = ({ word, speaker }: Pick<ToneWord, 'word' | 'speaker'>) => (300 + 40 * word) * 2 ** speaker;

const small = 'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen'.split(
  ' ',
);
const teens = [...small, 'sixteen', 'seventeen', 'eighteen', 'nineteen'];
const tens = ['', '', 'twenty', 'thirty', 'forty', 'fifty', 'sixty', 'seventy', 'eighty', 'ninety'];

/** "seven", "twenty-one": each number is one word. */
export function spelled(word: number): string {
  const rest = word % 10 ? `-${teens[word % 10]}` : '';
  return teens[word] ?? `${tens[Math.floor(word / 10)]}${rest}`;
}

/**
 * What is said: "1-20 _1.5 ^21-40" are twenty words, a pause of 1.5 seconds, and twenty more by the second speaker. A
 * word lasts 0.3 seconds, the next one begins 0.1 later.
 */
function words(said: string): ToneWord[] {
  const list: ToneWord[] = [];
  let at: Seconds = 0;
  for (const [, pause, second, first, last = first] of said.matchAll(/_([\d.]+)|(\^?)(\d+)(?:-(\d+))?/g)) {
    at += Number(pause ?? 0);
    for (let word = Number(first); word <= Number(last); word++, at += wordSeconds + gapSeconds) {
      const [start, end] = [at, at + wordSeconds].map((time) => Math.round(time * 1000) / 1000) as [number, number];
      list.push({ word, speaker: second ? 1 : 0, start, end });
    }
  }
  return list;
}

/** Makes a recording; a name like "talk.mp4" gets a picture too. */
export async function speak(file: string, said: string, { seconds }: { seconds?: Seconds } = {}): Promise<ToneWord[]> {
  const list = words(said);
  await playTones(file, list, seconds);
  return list;
}

/** Each at its own time. */
export async function playTones(file: string, list: readonly ToneWord[], seconds?: Seconds): Promise<void> {
  const length = seconds ?? (list.at(-1)?.end ?? 0) + gapSeconds;
  const samples = new Float32Array(Math.round(length * rate));
  for (const tone of list) {
    const [from, to] = [Math.round(tone.start * rate), Math.round(tone.end * rate)];
    const turn = (2 * Math.PI * pitchOf(tone)) / rate;
    for (let at = from; at < to; at++) {
      const edge = Math.min(1, Math.min(at - from, to - at) / (edgeSeconds * rate));
      samples[at] = 0.4 * edge * Math.sin(turn * (at - from));
    }
  }
  const picture = ['-f', 'lavfi', '-i', `testsrc2=s=320x180:r=30:d=${length}`];
  const isVideo = /\.(mp4|mov|webm|mkv)$/i.test(file);
  const input = pipeInput('-f', 'f32le', '-ar', String(rate), '-ac', '1');
  await runFfmpeg([...(isVideo ? picture : []), ...input, ...(isVideo ? ['-pix_fmt', 'yuv420p'] : []), file], {
    input: new Uint8Array(samples.buffer),
  });
}
