/*
 * Re-voices a clip on a real page with generated speech and the making test kit, then checks the
 * new file, the kept words, the page and what was paid. The cases build on each other: the first
 * succeeds, and the later ones must be refused without a further payment.
 */
import { openMaking } from '@vantora/making/making.testkit.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { speak } from '../../../../dev/speech/speak.ts';
import { buildRevoiceTools } from './revoiceTools.ts';

test('a clip plays on with another voice from the same moment; one that loops or says nothing known does not', async () => {
  const making = await openMaking({ newest: true });
  try {
    const { parts, project } = making;
    const tones = await speak(join(project, 'assets/talk.mp4'), '1-4 _1 ^5-8');
    const page = join(project, 'index.html');
    // Both clips use the same file. They differ only in what is added: one starts inside the
    // recording, the other loops.
    const clip = (id: string, more: string) =>
      `<video data-vna-id="${id}" src="assets/talk.mp4" data-start="0" data-duration="1.7" ${more}></video>`;
    await writeFile(page, `<body>${clip('said', 'data-media-start="2.5"')}${clip('round', 'loop')}</body>`);
    // Declared with `let` because saidIn reads it at each call; emptying it later makes the words
    // unknown.
    let words = tones.map(({ end, start, word }) => ({ id: `w${word}`, text: `${word}`, start, end, seat: 0 }));
    const kept: string[][] = [];
    const [revoiceClip] = buildRevoiceTools({
      voices: {
        forAgents: {
          ...parts,
          keepWords: async (_project, path, said) => void kept.push([path, said.map(({ text }) => text).join(' ')]),
        },
      },
      recordings: { saidIn: async () => (words.length > 0 ? words : undefined) },
      allowed: async (_project, _action, work) => work(),
      canMake: async () => true,
      keyCards: { show: () => undefined } as never,
    }).tools;
    const ask = (target: string) =>
      revoiceClip!.use(revoiceClip!.input.parse({ target, voice_id: 'mine' }) as never, {
        project,
        signal: new AbortController().signal,
      });

    expect(await ask('said')).toMatchObject({ path: 'assets/talk (new voice).mp4', vnaId: 'said' });
    // The clip plays 1.7 s from second 2.5, so only the words of that stretch are kept for the new
    // file.
    expect(kept).toEqual([['assets/talk (new voice).mp4', '5 6 7 8']]);
    const video = /<video[^>]*said[^>]*>/.exec(await readFile(page, 'utf8'))![0];
    expect(video).toContain('src="assets/talk (new voice).mp4"');
    // The new file holds just the played stretch, so what was second 2.5 of the old one is now its
    // second 0.
    expect(video).toMatch(/data-media-start="0"/);
    await expect(ask('round')).rejects.toThrow('loops');
    words = [];
    await expect(ask('assets/talk.mp4')).rejects.toThrow('voice.transcribeAudio');
    // Three calls, one payment: neither the looping clip nor the file without words cost anything.
    expect(await making.spent()).toHaveLength(1);
  } finally {
    await making.close();
  }
});
