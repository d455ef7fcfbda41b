/*
 * Speaks a text into a WAV file with a voice that runs on this computer. The voice, speed, text
 * and path are settled first, so a bad speed or an empty text is refused before any voice is
 * fetched. Progress goes to the error stream, which leaves standard output to the one answer, as
 * words or JSON.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { speakWithLocalVoice } from '../voice/speakWithLocalVoice.ts';
import { DEFAULT_VOICE, VOICE_LANGUAGES } from '../voice/voices.data.ts';
import { type Command, textOf } from './command.ts';

export const ttsCommand: Command = {
  usage: 'tts "Words to say" -o speech.wav',
  help: 'Speaks a text on this computer, without an account.\nThe voice is fetched the first time.',
  example: 'vantora tts "The first boat leaves at six." --voice bf_emma -o line.wav',
  options: {
    voice: { type: 'string', value: 'NAME', help: `${DEFAULT_VOICE} when left out; a wrong name lists them all` },
    speed: { type: 'string', value: 'NUMBER', help: 'From 0.1 to 3.0' },
    'text-file': { type: 'string', value: 'FILE', help: 'Reads the text from there' },
    output: { type: 'string', short: 'o', value: 'FILE', help: 'A WAV file' },
    out: { type: 'string' },
    lang: { type: 'string' }, // the voice decides
    json: { type: 'boolean', help: 'The answer as JSON' },
  },
  async run({ names, options, signal }) {
    const voice = textOf(options.voice) ?? DEFAULT_VOICE;
    const speed = Number(options.speed ?? 1);
    // A speed that is no number becomes NaN, fails both comparisons and is refused here as well.
    if (!(speed >= 0.1 && speed <= 3)) throw new Refusal('Speed must be a number between 0.1 and 3.0');
    // Only reported in the JSON answer, never passed to the voice, hence `langApplied: false`.
    // Without `--lang` the first letter of the voice decides, "b" for `bf_emma`, and an unknown
    // letter gives `en-us`.
    const lang = textOf(options.lang) ?? VOICE_LANGUAGES[voice.charAt(0)] ?? 'en-us';
    const file = textOf(options['text-file']);
    // A text file wins over words on the command line. Several words are joined by spaces, and
    // trimming lets a text of blanks count as empty.
    const text = (file === undefined ? names.join(' ') : await readText(file)).trim();
    if (!text) throw new Refusal('There is nothing to say. Write the words behind "vantora tts", in quotes.');
    const output = resolve(textOf(options.output) ?? textOf(options.out) ?? 'speech.wav');
    const onProgress = ({ received, total }: { received: number; total: number }) => {
      const percent = Math.floor((received * 100) / total);
      // Only reports that fall on a full ten are shown: 3 of 40 is 7 % and stays silent, 4 of 40
      // is 10 %.
      if (percent % 10 === 0) process.stderr.write(`Getting the local voice ${percent} %\n`);
    };
    const { durationSeconds, outputPath } = await speakWithLocalVoice(
      { text, output, voice, speed },
      { signal, onProgress },
    );
    const answer = { ok: true, voice, speed, lang, langApplied: false, durationSeconds, outputPath };
    const words = `Generated ${durationSeconds.toFixed(1)}s of speech → ${outputPath}`;
    process.stdout.write(`${options.json ? JSON.stringify(answer) : words}\n`);
  },
};

const readText = (file: string) =>
  readFile(file, 'utf8').catch((cause: unknown) => {
    throw new Refusal(`${file} could not be read.`, { cause });
  });
