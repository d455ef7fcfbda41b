/*
 * Writes down a file's speech on this computer. The runtime and the model are made ready first,
 * then ffmpeg turns the sound into mono floats and pipes them to a child process, whose JSON lines
 * are gathered as stretches. Once both have ended, the stretches become words in the file's own
 * time. A recogniser that fails is returned as a `TranscriptFailure`; an abort or an unexpected
 * failure of ffmpeg is thrown.
 */
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { readPackList } from '@vantora/system/packs/packList.ts';
import { ensureModel } from '@vantora/system/packs/runtimes.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { fileURLToPath } from 'node:url';
import { hasNoSound, soundOf } from '../sound/energies.ts';
import { noSound } from '../speechMedia.ts';
import { withIds } from '../transcriptRecord.ts';
import type { HeardSpeech } from '../transcriptStore.ts';
import { type Segment, wordsOfSegments } from '../wordsFrom.ts';
import type { HeardHere } from './hearHere.process.ts';
import type { Listening } from './recogniseSpeech.ts';

const packName = 'hearing';
/** The last part of a word is heard for about so long. */
const tokenSeconds = 0.2;

/** Whether this version of the app has a recogniser for this computer; it is fetched when it is first needed. */
export async function canHearHere(env: NodeJS.ProcessEnv): Promise<boolean> {
  // A list that cannot be read counts as no recogniser, so the answer is false and not an error.
  const list = await readPackList(env).catch(() => undefined);
  return list?.packs[packName] !== undefined;
}

/** Writes down what a file says on this computer, in a process of its own. It does not tell speakers apart. */
export async function recogniseHere(
  file: string,
  { at, progress, range, signal }: Listening,
  {
    env,
    program = [fileURLToPath(new URL('hearHere.process.mjs', import.meta.url))],
  }: { env: NodeJS.ProcessEnv; program?: string[] },
): Promise<HeardSpeech | TranscriptFailure> {
  at('download');
  const { runtime, model } = await ensureModel(
    'sherpa-onnx',
    { pack: packName, shown: 'the speech recogniser' },
    {
      env,
      signal,
      onProgress: ({ received, total }) =>
        progress?.({ phase: 'download', receivedBytes: received, totalBytes: total }),
    },
  );
  progress?.({ phase: 'transcription', receivedBytes: 0, totalBytes: null });

  at('recognise');
  const child = startChild(process.execPath, [...program, runtime, model], {
    signal,
    background: true,
  });
  const heard: HeardHere[] = [];
  let said = '';
  readLines(child.stdout, (line) => {
    // Other lines on this output are passed over, because `JSON.parse` would throw on them.
    if (line.startsWith('{')) heard.push(JSON.parse(line) as HeardHere);
  });
  readLines(child.stderr!, (line) => {
    // Keeps the last line that is not empty, for the reason given when the child fails.
    said = line || said;
  });
  // `-t` takes a length and not an end: a range from 10 to 25 becomes `-ss 10 -t 15`.
  const stretch = range ? ['-ss', String(range.from), '-t', String(range.to - range.from)] : [];
  const sound = startFfmpeg([...soundOf([file], ...stretch), '-ac', '1', '-ar', '16000', '-f', 'f32le', 'pipe:1'], {
    signal,
  });
  sound.output.pipe(child.stdin);
  try {
    await sound.done;
  } catch (failure) {
    await child.end();
    if (hasNoSound(failure)) return noSound;
    throw failure;
  }
  const { code } = await child.ended;
  // Comes before the exit code is looked at, or an abort that ended the child would be reported as
  // a failed recogniser.
  signal.throwIfAborted();
  if (code !== 0)
    return {
      code: 'failed',
      cause: 'encode',
      retry: false,
      reason: `The speech recogniser failed: ${said || 'it ended early'}.`,
    };
  const from = range?.from ?? 0;
  // The child counts from the first sample it gets, which is the start of the range: a word at 2
  // seconds in a range from 60 belongs at 62.
  const words = wordsOfSegments(heard.map(segmentOf)).map((word) => ({
    ...word,
    start: word.start + from,
    end: word.end + from,
  }));
  const language = heard.find((each) => each.language)?.language;
  return { engine: 'local', model: packName, words: withIds(words), ...(language && { detectedLanguage: language }) };
}

/** Tokens are parts of words: one that begins with a space, or its sign, begins a word. */
function segmentOf({ end, start, text, timestamps, tokens }: HeardHere): Segment {
  // Without a time for each token the stretch stays one segment of text, and `wordsOfSegments` has
  // to make the words from its bounds.
  if (!tokens?.length || timestamps?.length !== tokens.length) return { text, start, end };
  const words: { text: string; start: number; end: number }[] = [];
  for (const [at, token] of tokens.entries()) {
    const time = start + timestamps[at]!;
    // A token lasts until the next one begins, but no longer than `tokenSeconds` or the stretch.
    // In a stretch from 10, tokens at 0.5 and 0.6 end at 10.6 and 10.8.
    const until = Math.min(end, start + (timestamps[at + 1] ?? Infinity), time + tokenSeconds);
    const last = words.at(-1);
    if (!last || /^[\s▁]/.test(token)) words.push({ text: token.replace(/^[\s▁]+/, ''), start: time, end: until });
    else Object.assign(last, { text: last.text + token, end: until });
  }
  // Words without text go only now: after a token that is a lone space, one without a sign still
  // has to join that empty word.
  return { words: words.filter((word) => word.text) };
}
