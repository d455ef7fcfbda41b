/** The steps that other concerns of the app do. */
import { StepRefused } from './stepRefusal.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StepAnswer } from '@vantora/studio-contracts/runs/stepFiles.ts';
import type { StepNeighbours } from './stepNeighbours.ts';
import { stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { answerWith, readArguments, type Step, stepPath } from './stepArguments.ts';

const appPhrase = 'the Vantora desktop app';
const toolsNote = "The app's tools and the vantora command now work on this project.";

/**
 * Opens the folder named, or the one the agent stands in, and answers with JSON or a sentence. If
 * that is not the project of the running job, the job has to move there, or the step is refused.
 */
export async function openProjectStep({ open, move }: StepNeighbours, { args, cwd, job }: Step): Promise<StepAnswer> {
  const { values, positionals } = readArguments(args, { json: { type: 'boolean' } });
  if (positionals.length > 1) throw new StepRefused('arguments', 'open: one project folder at most');
  const project = await open(resolve(cwd, positionals[0] ?? '.'));
  // Compares what `open` returned, not the path that was asked for.
  if (project !== job.projectPath) {
    const stays = new Refusal(
      'This request stays with its own project; the person can ask for more in the chat of that one.',
    );
    // Without a `move`, the prepared refusal takes its place, so both cases end in the same catch.
    // The project is already open by then, and the message says so.
    await (move?.(job, project) ?? Promise.reject(stays)).catch((cause: Error) => {
      throw new Refusal(`open: ${project} is open in the app. ${cause.message}`, { cause });
    });
  }
  const opened = { project, opened: true, app: appPhrase, tools: toolsNote };
  return answerWith(
    values.json ? JSON.stringify(opened, null, 2) : `Opened ${basename(project)} in ${appPhrase}. ${toolsNote}`,
  );
}

/** What the person sees on the request's card. `failed`: why an answer that tells the agent of a failure is one. */
export interface StepNotice {
  tell: (notice: string) => void;
  failed: (message: string) => void;
}

/**
 * Shared by a turn without the `mediaTools` neighbour and one where it returns nothing.
 */
export const noMediaTools = answerWith(JSON.stringify({ ready: false, reason: 'This turn has no media tools.' }), 1);

export async function mediaToolsStep(
  { mediaTools }: StepNeighbours,
  { job, signal }: Step,
  tell: (notice: string) => void,
) {
  const tools = await mediaTools?.(job, { signal, tell });
  return tools ? answerWith(JSON.stringify({ ready: true, ...tools })) : noMediaTools;
}

/**
 * Checks the number of files, the engine's name, the file, and then whether the engine and the
 * service are there. These failures are returned as answers, not thrown, so the agent gets a code
 * to act on when it asked for JSON.
 */
export async function transcribeStep(
  { transcribe }: StepNeighbours,
  step: Step,
  { failed, tell }: StepNotice,
): Promise<StepAnswer> {
  const { values, positionals } = readArguments(step.args, {
    engine: { type: 'string', short: 'e' },
    language: { type: 'string', short: 'l' },
    json: { type: 'boolean' },
  });
  // With --json the error goes out as an object with `ok: false`; otherwise the message alone goes
  // to stderr.
  const failure = (code: string, message: string): StepAnswer =>
    values.json
      ? answerWith(JSON.stringify({ ok: false, error: { code, message } }), 1)
      : { stdout: '', stderr: `${message}\n`, code: 1 };
  const { engine = 'scribe', language: written } = values;
  if (positionals.length !== 1) return failure('failed', 'Transcribe one audio or video file at a time.');
  if (engine !== 'scribe' && engine !== 'whisper')
    return failure('unsupported_engine', `There is no engine "${engine}". Leave --engine off.`);
  const file = await stepPath(step, positionals[0]!);
  // A fitting kind is not enough: a folder may be called talk.mp3. A file that is missing fails in
  // the same way.
  const isHeard =
    ['audio', 'video'].includes(kindOf(file) ?? '') && (await stat(file).catch(() => undefined))?.isFile();
  if (!isHeard) return failure('failed', `${positionals[0]} is no audio or video file of this project.`);
  const hint = `Leave --engine off: Desktop transcribes with Scribe v2${written ? `, --language ${written}` : ''}.`;
  // Comes after the file check, so a wrong path is reported first, whichever engine was named.
  if (engine === 'whisper') return failure('whisper_unavailable', `whisper is not installed here. ${hint}`);
  if (!transcribe)
    return failure(
      'unavailable',
      'No transcription service is set up in this app. Ask the person for a transcript file.',
    );

  // The service knows languages, not regions.
  const language = written?.toLowerCase().split(/[-_]/)[0];
  try {
    // `pt-BR` is sent as `pt`, and `auto` leaves the language out.
    const { words, detectedLanguage } = await transcribe(file, {
      project: step.job.projectPath,
      signal: step.signal,
      tell,
      ...(language !== 'auto' && { language }),
    });
    const result = { ok: true, engine: 'scribe', model: 'scribe-v2', words, detectedLanguage, wordCount: words.length };
    // The plain answer is the words alone, joined by spaces; the detected language and the count
    // are only in the JSON.
    return answerWith(values.json ? JSON.stringify(result) : words.map(({ text }) => text).join(' '));
  } catch (cause) {
    // Must come before `failed`: a step that was called off throws its abort reason and is not
    // shown to the person as a failed transcription.
    step.signal.throwIfAborted();
    // The agent gets an ordinary answer below, so the person hears of the failure through this
    // call.
    failed((cause as Error).message);
    return failure('failed', (cause as Error).message);
  }
}
