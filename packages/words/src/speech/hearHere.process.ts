/**
 * Writes down what is said in raw sound that comes on the input: mono floats, 16,000 a second. Arguments: the runtime's
 * folder and the model's. Each line of the output is what one stretch says, as a `HeardHere`.
 */
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { quietestCut } from './quietestCut.ts';

export interface HeardHere {
  /** Where the stretch begins and ends, in seconds. */
  start: number;
  end: number;
  text: string;
  language?: string;
  /** Parts of words, and when each begins, from the stretch's start. Not every model tells. */
  tokens?: string[];
  timestamps?: number[];
}

interface Recogniser {
  createStream: () => { acceptWaveform: (wave: { sampleRate: number; samples: Float32Array }) => void };
  decode: (stream: unknown) => void;
  getResult: (stream: unknown) => Pick<HeardHere, 'text' | 'tokens' | 'timestamps'> & { lang?: string };
}

const rate = 16_000;
/** Models lose the thread in longer ones. */
const longest = 28 * rate;

try {
  const [, , runtime, model] = process.argv as [string, string, string, string];
  const { OfflineRecognizer } = createRequire(import.meta.url)(runtime) as {
    OfflineRecognizer: new (config: object) => Recogniser;
  };
  const recogniser = new OfflineRecognizer({
    featConfig: { sampleRate: rate, featureDim: 80 },
    modelConfig: { ...partsOf(model), tokens: join(model, 'tokens.txt'), numThreads: 2, provider: 'cpu' },
  });
  let held = new Float32Array();
  let from = 0;
  let rest = Buffer.alloc(0);
  const write = (samples: Float32Array) => {
    const stream = recogniser.createStream();
    stream.acceptWaveform({ sampleRate: rate, samples });
    recogniser.decode(stream);
    const { lang, text, timestamps, tokens } = recogniser.getResult(stream);
    const heard = { start: from / rate, end: (from + samples.length) / rate, text, language: lang, timestamps, tokens };
    process.stdout.write(`${JSON.stringify(heard satisfies HeardHere | object)}\n`);
    from += samples.length;
  };
  for await (const part of process.stdin as AsyncIterable<Buffer>) {
    const bytes = Buffer.concat([rest, part]);
    const whole = bytes.length >> 2;
    const more = new Float32Array(Uint8Array.prototype.slice.call(bytes, 0, whole * 4).buffer);
    rest = bytes.subarray(whole * 4);
    const joined = new Float32Array(held.length + more.length);
    joined.set(held);
    joined.set(more, held.length);
    held = joined;
    while (held.length > longest) {
      const cut = quietestCut(held, longest / 2, longest);
      write(held.slice(0, cut));
      held = held.slice(cut);
    }
  }
  if (held.length) write(held);
} catch (failure) {
  process.stderr.write(`${(failure as Error).message.split('\n')[0]}\n`);
  process.exitCode = 1;
}

/** A model of three parts tells when each word begins; one of two tells the text alone. */
function partsOf(model: string): object {
  const at = (name: string) => join(model, `${name}.int8.onnx`);
  const [encoder, decoder, joiner] = [at('encoder'), at('decoder'), at('joiner')];
  return existsSync(joiner)
    ? { transducer: { encoder, decoder, joiner }, modelType: 'nemo_transducer' }
    : { whisper: { encoder, decoder } };
}
