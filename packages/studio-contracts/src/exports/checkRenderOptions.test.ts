/*
 * Runs requests through checkRenderOptions and compares the whole answer, so a reworded sentence
 * or a surplus option breaks a row. Some rows offend twice, such as gif with "444" and gpu, and
 * pin which refusal wins.
 */
import { expect, test } from 'vitest';
import { checkRenderOptions } from './checkRenderOptions.ts';

test.each([
  ['webm', { maxBitrate: '8M', hdrMode: 'x' }, 'keyframeIntervalSeconds and maxBitrate apply to mp4 renders'],
  ['mp4', { bufferSize: '8M' }, 'bufferSize requires maxBitrate'],
  ['mp4', { maxBitrate: '8M -y' }, 'maxBitrate must be a bitrate such as "8M"'],
  ['mp4', { maxBitrate: '8m' }, 'maxBitrate must be a bitrate such as "8M"'],
  ['mp4', { chromaSubsampling: '444', gpu: true }, 'chromaSubsampling "444" requires the software encoder, not gpu'],
  ['gif', { chromaSubsampling: '444', gpu: true }, 'chromaSubsampling "444" supports mp4 only (got gif)'],
  ['gif', { gifLoop: 1.5 }, 'gifLoop must be an integer from 0 to 65535'],
  ['gif', { gifLoop: 65_535, crf: null }, { gifLoop: 65_535 }],
  ['mp4', { gifLoop: 3, crf: 18, unknown: 1 }, { crf: 18 }],
])('%s with %j', (format, asked, answer) => {
  // A string in the last column means a refusal, an object the options that are left.
  const expected = typeof answer === 'string' ? { ok: false, error: answer } : { ok: true, options: answer };
  expect(checkRenderOptions(asked, format)).toEqual(expected);
});
