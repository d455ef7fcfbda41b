/*
 * Turns a text into a WAV file by running the voice model in a child process. The voice is checked
 * first, then runtime and model are made ready, and only then is the child started with its job on
 * standard input. The child writes to the temporary path that replaceWhole hands out and answers
 * with one line of JSON, from which the returned sample rate and duration are worked out.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { ensureModel, type RuntimeRequest } from '@vantora/system/packs/runtimes.ts';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { SpeechJob } from './speak.process.ts';
import { VOICES } from './voices.data.ts';

const longestMs = 120_000;

export interface Speech {
  text: string;
  /** A WAV file. */
  output: string;
  voice: string;
  speed: number;
}

/** Speaks on this computer, in a process of its own. Runtime and model are fetched the first time. */
export async function speakWithLocalVoice({ text, output, voice, speed }: Speech, asked: RuntimeRequest) {
  const { signal } = asked;
  // Looked up before ensureModel, so that an unknown name is refused without fetching a model.
  const sid = VOICES.indexOf(voice);
  if (sid < 0) throw new Refusal(`Unknown voice "${voice}". Options: ${VOICES.join(', ')}`);
  const { runtime, model } = await ensureModel('sherpa-onnx', { pack: 'kokoro', shown: 'the local voice' }, asked);

  let durationSeconds = 0;
  let sampleRate = 0;
  await replaceWhole(output, async (temporary) => {
    const job: SpeechJob = { config: configOf(model), say: { text, sid, speed }, output: temporary };
    const script = fileURLToPath(new URL('speak.process.mjs', import.meta.url));
    const options = { input: JSON.stringify(job), timeoutMs: longestMs, signal };
    const { stdout } = await runFile(process.execPath, [script, runtime], options).catch((failure: unknown) => {
      if (!(failure instanceof RunFailure)) throw failure;
      throw new Refusal(`speech failed: ${lastLine(failure.stderr) || lastLine(failure.message)}`, { cause: failure });
    });
    // The child puts a line break before its JSON, so the last line is the answer even after other
    // output. No output becomes {} and is refused below.
    const told = JSON.parse(lastLine(stdout) || '{}') as { samples?: number; sampleRate?: number };
    if (!told.samples || !told.sampleRate) throw new Refusal('speech failed: the voice made no sound.');
    sampleRate = told.sampleRate;
    // Rounded to milliseconds: 50000 samples at 24000 a second give 2.083.
    durationSeconds = Math.round((told.samples / sampleRate) * 1000) / 1000;
  });
  return { outputPath: output, sampleRate, durationSeconds };
}

const lastLine = (text: string) => text.trim().split('\n').at(-1)!.trim();

function configOf(model: string) {
  const at = (name: string) => join(model, name);
  const kokoro = {
    model: at('model.int8.onnx'),
    voices: at('voices.bin'),
    tokens: at('tokens.txt'),
    dataDir: at('espeak-ng-data'),
    lexicon: `${at('lexicon-us-en.txt')},${at('lexicon-zh.txt')}`,
  };
  return { model: { kokoro, numThreads: 2 }, maxNumSentences: 1 };
}
