/** Speaks one text. The job comes on the input: it may be long, and nobody else on the computer shall read it. */
import { createRequire } from 'node:module';
import { text } from 'node:stream/consumers';

export interface SpeechJob {
  config: object;
  say: { text: string; sid: number; speed: number };
  output: string;
}

interface Sound {
  samples: Float32Array;
  sampleRate: number;
}

interface SpeechRuntime {
  OfflineTts: new (config: object) => { generate(say: SpeechJob['say']): Sound };
  writeWave(file: string, sound: Sound): unknown;
}

try {
  const { config, say, output } = JSON.parse(await text(process.stdin)) as SpeechJob;
  const runtime = createRequire(import.meta.url)(process.argv[2]!) as SpeechRuntime;
  const { samples, sampleRate } = new runtime.OfflineTts(config).generate(say);
  runtime.writeWave(output, { samples, sampleRate });
  process.stdout.write(`\n${JSON.stringify({ samples: samples.length, sampleRate })}\n`);
} catch (failure) {
  process.stderr.write(`${(failure as Error).message.split('\n')[0]}\n`);
  process.exitCode = 1;
}
