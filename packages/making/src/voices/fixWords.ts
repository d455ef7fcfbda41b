import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { insideProject, readInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { basename } from 'node:path';
import { z } from 'zod';
import { cloneVoice } from './cloneVoice.ts';
import type { Refused } from '../reply.ts';
import { makeSpeech, type Speech, type SpeechParts } from './speech.ts';

/** Which voice speaks for whom: of this project's recordings. */
const voicesFile = '.vantora/fix-voices.json';
const runGap: Seconds = 0.3;
const sampleBudget: Seconds = 120;
const slack: Seconds = 0.08;
const [slowest, fastest] = [0.8, 1.25];

interface Stretch extends Span {
  src: ProjectPath;
  text: string;
}

type Spoken = { audio: ProjectPath; duration: Seconds; words: Speech['words'] };

/** Who says these words: the one who says most of the stretch. */
function speakerAt(words: readonly TranscriptWord[], { end, start }: Span): string {
  const said = new Map<string, number>();
  for (const word of words) {
    const shared = Math.min(end, word.end) - Math.max(start, word.start);
    const who = speakerOf(word);
    if (shared > 0) said.set(who, (said.get(who) ?? 0) + shared);
  }
  return [...said].toSorted(([, one], [, other]) => other - one)[0]?.[0] ?? speakerOf(words[0]);
}
const speakerOf = (word: TranscriptWord | undefined) => String(word?.seat ?? word?.speaker ?? '');

/** Where that person alone speaks, and speaks well; the longest stretches first. */
export function cleanStretches(words: readonly TranscriptWord[], speaker: string): Span[] {
  const runs: (Span & { clean: boolean; speaker: string })[] = [];
  for (const word of words) {
    const last = runs.at(-1);
    const who = speakerOf(word);
    const clean = !isFiller(word.text);
    if (last && last.speaker === who && word.start - last.end < runGap) {
      last.end = word.end;
      last.clean &&= clean;
    } else runs.push({ start: word.start, end: word.end, clean, speaker: who });
  }
  let left = sampleBudget;
  return runs
    .filter((run) => run.clean && run.speaker === speaker)
    .toSorted((one, other) => other.end - other.start - (one.end - one.start))
    .flatMap(({ end, start }) => {
      const taken = Math.min(left, end - start);
      left -= taken;
      return taken > 0 ? [{ start, end: start + taken }] : [];
    });
}

async function readVoices(project: Folder): Promise<Record<string, string>> {
  const text = await unlessMissing(readInside(project, voicesFile));
  try {
    return z.record(z.string(), z.string()).parse(JSON.parse(String(text)));
  } catch {
    return {}; // they are made anew
  }
}

export interface FixParts extends SpeechParts {
  wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly TranscriptWord[] | undefined>;
}

/** New words for a stretch of a recording, in the voice of whoever speaks there, and as long as what they replace. */
export async function fixWords(
  project: Folder,
  stretch: Stretch,
  parts: FixParts,
  signal: AbortSignal,
): Promise<Spoken | Refused> {
  const paying = parts.payer();
  if (!paying) return { answer: 'Sign in to have new words spoken in this voice.', need: 'key' };
  const file = await insideProject(project, stretch.src);
  const words = (await parts.wordsOf(project, stretch.src)) ?? [];
  const speaker = speakerAt(words, stretch);
  const stretches = cleanStretches(words, speaker);
  if (!stretches.length) return { answer: "Fix words needs this recording's transcript first." };
  const voices = await readVoices(project);
  const owner = `${stretch.src}\n${speaker}`;

  const room = stretch.end - stretch.start;
  const first = await speakAs(false);
  if ('answer' in first) return first;
  let spoken: Spoken = first;
  if (spoken.duration > room * fastest)
    return {
      answer: `These words take ${spoken.duration.toFixed(1)} s, and there are ${room.toFixed(1)} s. Say it shorter.`,
    };
  let speed = 1;
  for (let again = 0; again < 2; again++) {
    const next = Math.min(fastest, Math.max(slowest, (speed * spoken.duration) / room));
    const fits = spoken.duration <= room + slack;
    if ((fits && spoken.duration >= 0.95 * room) || Math.abs(next - speed) < 0.01) break;
    const other = await speak(voices[owner]!, next);
    if ('answer' in other) return fits ? spoken : other;
    const isLonger = other.duration > room + slack;
    await removeInside(project, fits && isLonger ? other.audio : spoken.audio);
    if (fits && isLonger) break;
    [spoken, speed] = [other, next];
  }
  return spoken.duration <= room + slack
    ? spoken
    : { answer: `These words are longer than the ${room.toFixed(1)} s that they replace. Say it shorter.` };

  async function speakAs(anew: boolean): Promise<Spoken | Refused> {
    if (anew || voices[owner] === undefined) {
      const name = `Vantora ${basename(stretch.src)}${speaker && ` ${speaker}`}`.slice(0, 64);
      const callKey = JSON.stringify(['voice of a recording', owner]);
      const made = await cloneVoice(project, { file, stretches, name, callKey }, paying!, signal);
      if (!('voice_id' in made)) return made;
      if (made.status !== 'ACTIVE') return { answer: made.answer ?? "Zentrik couldn't make this voice." };
      voices[owner] = made.voice_id;
      await writeJsonInside(project, voicesFile, voices);
    }
    const answer = await speak(voices[owner]!, 1);
    const isGone = 'answer' in answer && !anew && /voice[\s_]+not[\s_]+found/i.test(answer.answer);
    return isGone ? speakAs(true) : answer;
  }

  async function speak(voice_id: string, speed: number): Promise<Spoken | Refused> {
    const wish = { text: stretch.text, voice_id, speed: Math.round(speed * 100) / 100 };
    const callKey = JSON.stringify(['fixed words', owner, stretch.start, stretch.end, wish]);
    const made = await makeSpeech(project, wish, { callKey, signal }, parts);
    if ('answer' in made) return made;
    return { audio: made.path, duration: made.seconds ?? made.words.at(-1)?.end ?? 0, words: made.words };
  }
}
