/*
 * Speaks new words for a stretch of a recording in a clone of the voice heard there, and fits them
 * to the time they replace. The transcript decides whose voice it is and which parts serve as its
 * sample; the project keeps the voice's id, so that later fixes use it again. Takes are made at
 * changing speeds until one fits, and only the chosen one is imported and has its words kept.
 * Troubles that the person can act on mostly come back as an `answer`.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { insideProject, moveInside, readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { z } from 'zod';
import { refuseReference } from '../references/referenceGuard.ts';
import { cloneVoice } from './cloneVoice.ts';
import type { Refused } from '../reply.ts';
import { makeSpeech, type Speech, type SpeechParts } from './speech.ts';
import type { VoicePages } from './voicePages.ts';

/** Which voice speaks for whom: of this project's recordings. */
const voicesFile = '.vantora/fix-voices.json';
const triesFolder = '.vantora/spoken';
/** How these voices are told from those that the person has made. */
const madeFor = 'Vantora fix: ';
const runGap: Seconds = 0.3;
const sampleBudget: Seconds = 120;
/**
 * A take may run over by this much and still count as fitting.
 */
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
    // Negative for a word outside the stretch. With a stretch from 2 to 4, a word from 1.8 to 2.3
    // counts for 0.3 seconds.
    const shared = Math.min(end, word.end) - Math.max(start, word.start);
    const who = speakerOf(word);
    if (shared > 0) said.set(who, (said.get(who) ?? 0) + shared);
  }
  // On a tie the one heard first wins, as the sort is stable. Where no word overlaps, the speaker
  // of the first word is taken.
  return [...said].toSorted(([, one], [, other]) => other - one)[0]?.[0] ?? speakerOf(words[0]);
}
/**
 * Words with neither mark share the empty name, so a transcript without speakers counts as one
 * person.
 */
const speakerOf = (word: TranscriptWord | undefined) => String(word?.seat ?? word?.speaker ?? '');

/** Where that person alone speaks, and speaks well; the longest stretches first. */
export function cleanStretches(words: readonly TranscriptWord[], speaker: string): Span[] {
  // Expects the words in order of time, since each is compared only with the run before it.
  const runs: (Span & { clean: boolean; speaker: string })[] = [];
  for (const word of words) {
    const last = runs.at(-1);
    const who = speakerOf(word);
    const clean = !isFiller(word.text);
    // Words from 0 to 0.5 and from 0.7 to 1 become one run; a next word at 1.4 starts another, as
    // does a change of speaker.
    if (last && last.speaker === who && word.start - last.end < runGap) {
      last.end = word.end;
      // One filler spoils its whole run; it doesn't split it in two.
      last.clean &&= clean;
    } else runs.push({ start: word.start, end: word.end, clean, speaker: who });
  }
  let left = sampleBudget;
  return runs
    .filter((run) => run.clean && run.speaker === speaker)
    .toSorted((one, other) => other.end - other.start - (one.end - one.start))
    .flatMap(({ end, start }) => {
      // Runs of 70, 40 and 30 seconds give 70, 40 and 10; whatever follows gets nothing and is
      // dropped. This relies on the sort before it.
      const taken = Math.min(left, end - start);
      left -= taken;
      return taken > 0 ? [{ start, end: start + taken }] : [];
    });
}

async function readVoices(project: Folder): Promise<Record<string, string>> {
  const text = await unlessMissing(readInside(project, voicesFile));
  try {
    // A missing file doesn't yield text that passes here, so it ends in the empty map like a
    // damaged one. Other read errors are thrown above, outside the `try`.
    return z.record(z.string(), z.string()).parse(JSON.parse(String(text)));
  } catch {
    return {}; // they are made anew
  }
}

export interface FixParts extends SpeechParts {
  pages: Pick<VoicePages, 'forget' | 'readAll'>;
  wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly TranscriptWord[] | undefined>;
}

/** New words for a stretch of a recording, in the voice of whoever speaks there, and as long as what they replace. */
export async function fixWords(
  project: Folder,
  stretch: Stretch,
  parts: FixParts,
  signal: AbortSignal,
): Promise<Spoken | Refused> {
  const payer = parts.payer();
  if (!payer) return { answer: 'Sign in to have new words spoken in this voice.', need: 'key' };
  const file = await insideProject(project, stretch.src);
  if (!(await unlessMissing(stat(file)))) return { answer: 'This recording is no longer in the project.' };
  // The result isn't used, so this can stop the work only by throwing. It comes before anything is
  // ordered.
  await refuseReference(project, stretch.src);
  const words = (await parts.wordsOf(project, stretch.src)) ?? [];
  const speaker = speakerAt(words, stretch);
  const stretches = cleanStretches(words, speaker);
  // Also reached when there are words but each run of this speaker holds a filler.
  if (!stretches.length) return { answer: "Fix words needs this recording's transcript first." };
  const voices = await readVoices(project);
  // One voice for each speaker in each recording: the same person in another recording gets a
  // separate one.
  const owner = `${stretch.src}\n${speaker}`;

  const room = stretch.end - stretch.start;
  const first = await speakAs(voices[owner]);
  if ('answer' in first) return first;
  let spoken: Spoken = first;
  // The first take is at speed 1, so this asks whether even the fastest would do. For 2 seconds of
  // room, a take over 2.5 is refused before another is made.
  if (spoken.duration > room * fastest)
    return {
      answer: `These words take ${spoken.duration.toFixed(1)} s, and there are ${room.toFixed(1)} s. Say it shorter.`,
    };
  let speed = 1;
  for (let again = 0; again < 2; again++) {
    // A take of 2.3 seconds at speed 1 for 2 seconds of room asks for 1.15. The limits keep the
    // voice from being rushed or dragged.
    const next = Math.min(fastest, Math.max(slowest, (speed * spoken.duration) / room));
    const fits = spoken.duration <= room + slack;
    // Good enough is from 95 % of the room up to the slack. A change of speed below 0.01 isn't
    // worth another take.
    if ((fits && spoken.duration >= 0.95 * room) || Math.abs(next - speed) < 0.01) break;
    const other = await speak(voices[owner]!, next);
    if ('answer' in other && !fits) return other;
    // A take that fits is never given up for a failure or for one that runs over.
    if ('answer' in other || (fits && other.duration > room + slack)) break;
    [spoken, speed] = [other, next];
  }
  // Three takes at most have been made by now, and the last may still be too long.
  if (spoken.duration > room + slack)
    return { answer: `These words are longer than the ${room.toFixed(1)} s that they replace. Say it shorter.` };
  const audio = await parts.importFile(
    project,
    await insideProject(project, spoken.audio),
    basename(spoken.audio),
    signal,
  );
  // The import gives the audio a new path; the words and the result must both go by that one, not
  // by the try's.
  await parts.keepWords(project, audio, spoken.words);
  return { ...spoken, audio };

  /** With a new voice where there is none yet, or where it was deleted at the service. */
  async function speakAs(known: string | undefined): Promise<Spoken | Refused> {
    if (known !== undefined) {
      const answer = await speak(known, 1);
      // Any other refusal is returned as it is, so that trouble with the network or the payment
      // doesn't lead to a new clone.
      if (!('answer' in answer && /voice[\s_]+not[\s_]+found/i.test(answer.answer))) return answer;
    }
    // The cut at 64 characters can only shorten the file or speaker name; the prefix, by which
    // `makeRoom` finds these voices, stays whole.
    const name = `${madeFor}${basename(stretch.src)}${speaker && ` ${speaker}`}`.slice(0, 64);
    // `known` is part of the key so that a voice that was deleted gets a new order. Without it,
    // the record of the old clone would give the same dead id again.
    const callKey = JSON.stringify(['voice of a recording', owner, known]);
    const clone = () => cloneVoice(project, { file, stretches, name, callKey }, payer!, signal);
    let made = await clone();
    // Tried again once, and only if a voice was really deleted.
    if ('answer' in made && /limit/i.test(made.answer ?? '') && (await makeRoom())) made = await clone();
    if (!('voice_id' in made)) return made;
    // `cloneVoice` can answer an abort with PENDING; here it becomes an error again, not a message
    // to the person.
    signal.throwIfAborted();
    if (made.status !== 'ACTIVE') return { answer: made.answer ?? "Zentrik couldn't make this voice." };
    parts.pages.forget();
    // The loop above takes the id from this map for its further takes.
    voices[owner] = made.voice_id;
    // The file is read again because a clone takes a while: voices that were noted meanwhile stay
    // in it.
    await writeJsonInside(project, voicesFile, { ...(await readVoices(project)), [owner]: made.voice_id });
    return speak(made.voice_id, 1);
  }

  /** An account holds so many voices. The oldest of those that were made for fixing words goes. */
  async function makeRoom(): Promise<boolean> {
    parts.pages.forget();
    const page = await parts.pages.readAll('private', signal);
    if ('answer' in page) return false;
    // Only names with the prefix are up for deletion; without such a voice nothing is removed.
    const own = page.voices.filter(({ name }) => name.startsWith(madeFor));
    const [oldest] = own.toSorted((one, other) => timeOf(one.created_at) - timeOf(other.created_at));
    if (!oldest) return false;
    const path = `${paidRoutes.clone.path}/${encodeURIComponent(oldest.voice_id)}`;
    const response = await payer!.read({ path, method: 'DELETE', signal });
    await response?.body?.cancel();
    return response?.ok === true;
  }

  async function speak(voice_id: string, speed: number): Promise<Spoken | Refused> {
    // Rounded to hundredths, as the speed is part of the key below: 1.1537 and 1.1512 both ask for
    // the take at 1.15.
    const wish = { text: stretch.text, voice_id, speed: Math.round(speed * 100) / 100 };
    // The same words, place, voice and speed give the same key, so a repeated fix can find its
    // earlier takes instead of ordering them anew.
    const callKey = JSON.stringify(['fixed words', owner, stretch.start, stretch.end, wish]);
    const made = await makeSpeech(
      project,
      wish,
      { callKey, signal },
      {
        ...parts,
        // Most are tries: what is paid for stays at hand, and only what fits comes among the film's media.
        async importFile(_project, spokenFile, name) {
          await moveInside(project, `${triesFolder}/${name}`, spokenFile);
          return `${triesFolder}/${name}`;
        },
      },
    );
    if ('answer' in made) return made;
    // The length is measured on the audio itself, since the choice of speed depends on it. A
    // length of zero counts as unreadable.
    const { seconds } = await probe(await insideProject(project, made.path), signal);
    if (!seconds) return { answer: "The new words' length could not be read. Try again." };
    // Leaves out entries that are nothing but a tag in angle brackets, such as `<start>`.
    const words = made.words.filter(({ text }) => !/^<[^>]*>$/.test(text.trim()));
    return { audio: made.path, duration: seconds, words };
  }
}

/** One whose time cannot be read counts as new. */
function timeOf(value: unknown): number {
  const time = typeof value === 'number' ? value : Date.parse(String(value));
  // Infinity sorts last, so such a voice is deleted only when none has a readable time.
  return Number.isFinite(time) ? time : Infinity;
}
