/*
 * Turns the bytes of a recording into a sound of the project in another voice. They are written to
 * a temporary folder, ffmpeg makes a mono MP3 of them in memory, and bringOrder gets a request
 * that carries it as base64, with importFile to bring in what is made. An unreadable recording or
 * an order that is not done is answered in words, while an abort is thrown.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createHash } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { bringOrder } from '../orders.ts';
import type { Refused } from '../reply.ts';
import { LONGEST, notMade, pauses, type RevoiceParts, voiceRoute } from './revoice.ts';

/** What somebody has just said into the microphone, spoken with another voice: a sound of the project. */
export async function speakAnew(
  project: Folder,
  { bytes, voice_id }: { bytes: Uint8Array; voice_id: string },
  { importFile, pausesMs, payer, serviceAddress }: Omit<RevoiceParts, 'keepWords'>,
  signal: AbortSignal,
): Promise<{ path: ProjectPath } | Refused> {
  const work = await mkdtemp(join(tmpdir(), 'vantora-revoice-'));
  try {
    const recording = join(work, 'recording');
    await writeFile(recording, bytes);
    const coding = ['-vn', '-ac', '1', '-t', String(LONGEST), '-b:a', '128k', '-f', 'mp3', 'pipe:1'];
    const said = await runFfmpeg([...fileInput(recording), ...coding], { signal }).catch(() => undefined);
    // The catch above swallows an abort as well, so it is thrown here before it could pass for an
    // unreadable recording.
    signal.throwIfAborted();
    if (!said?.output.length) return { answer: 'The recording could not be read. Record again.' };
    // The key hashes the bytes as they came, not the MP3: the same take with the same voice gives
    // the same key, and another voice gives another.
    const made = await bringOrder(
      project,
      {
        key: JSON.stringify(['spoken anew', createHash('sha256').update(bytes).digest('hex'), voice_id]),
        ...{ from: voiceRoute, name: () => 'Spoken anew' },
        body: async () => ({
          ...{ voice_id },
          audio: { type: 'base64', media_type: 'audio/mpeg', data: said.output.toString('base64') },
        }),
      },
      payer,
      {
        ...{ serviceAddress, pausesMs, signal, between: pauses() },
        importFile: (file, name) => importFile(project, file, name, signal),
      },
    );
    if (made.state !== 'done') return { answer: made.message ?? notMade, ...(made.need && { need: made.need }) };
    return { path: made.files[0]!.path };
  } finally {
    // Runs after an answer, a refusal and a throw alike; everything that reads the folder has been
    // awaited by then.
    await rm(work, { recursive: true, force: true });
  }
}
