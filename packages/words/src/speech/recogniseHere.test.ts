import { thisComputer } from '@vantora/system/packs/packList.ts';
import { openPackStore } from '@vantora/system/packs/packStore.testkit.ts';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { speak } from '../../../../dev/speech/speak.ts';
import { canHearHere, recogniseHere } from './recogniseHere.ts';

/** Hears a word of two parts in each stretch, half a second after its start. */
const hears = `exports.OfflineRecognizer = class {
  constructor({ modelConfig }) { if (!modelConfig.transducer) throw new Error('no model'); }
  createStream() { return { acceptWaveform({ samples }) { this.length = samples.length; } }; }
  decode() {}
  getResult({ length }) { return { text: 'so', tokens: ['▁so', 'on', ' ', '▁' + length], timestamps: [0.5, 0.6, 0.7, 0.8], lang: 'en' }; }
};`;

test('without a service, a recogniser of this computer writes down long recordings', async () => {
  const store = await openPackStore();
  const env = { VANTORA_DESKTOP_DATA: store.folder, VANTORA_PACK_LIST: join(store.folder, 'packs.json') };
  expect(await canHearHere(env)).toBe(false);
  const runtime = await store.offerArchive(`sherpa-onnx-${thisComputer}-1/a.tar.gz`, {
    'node_modules/sherpa-onnx-node/index.js': hears,
  });
  // Only the presence of this file matters: `partsOf` then picks the transducer settings, without
  // which the class above throws.
  const hearing = await store.offerArchive('hearing-1/a.tar.gz', { 'hearing/joiner.int8.onnx': '' });
  const list = { baseUrl: store.baseUrl, runtimes: { 'sherpa-onnx': { [thisComputer]: runtime } }, packs: { hearing } };
  await writeFile(env.VANTORA_PACK_LIST, JSON.stringify(list));
  expect(await canHearHere(env)).toBe(true);

  const recording = join(store.folder, 'talk.wav');
  await speak(recording, '1-20 _1 21-40 _1 41-60', { seconds: 40 });
  const how = { language: 'auto', signal: new AbortController().signal, at: () => {}, observe: () => {} };
  // Replaces the default program, so that the TypeScript source runs through tsx.
  const program = ['--import', 'tsx', join(import.meta.dirname, 'hearHere.process.ts')];
  const heard = await recogniseHere(recording, how, { env, program });
  expect(heard).toMatchObject({ engine: 'local', detectedLanguage: 'en' });
  const words = 'words' in heard ? heard.words : [];
  // Each stretch gives two words, "soon" and its sample count, so the odd places hold the counts.
  // The token that is a lone space leaves no word.
  const lengths = words.filter((_, at) => at % 2).map(({ text }) => Number(text));
  // 40 seconds are 640,000 samples; an equal sum shows that none was lost or doubled at the cut.
  expect(lengths.reduce((sum, length) => sum + length, 0)).toBe(40 * 16_000);
  // The second stretch begins in a pause.
  expect(words.map(({ text, start }) => [text, start])).toEqual([
    ['soon', 0.5],
    [String(lengths[0]), 0.8],
    ['soon', expect.closeTo(lengths[0]! / 16_000 + 0.5, 3)],
    [String(lengths[1]), expect.any(Number)],
  ]);
  // The cut is sought between 14 and 28 seconds, and the middle of the first window lies at 14.05.
  expect(lengths[0]! / 16_000).toBeGreaterThan(14);
});
