import { analyzeBeats, BEAT_RATE } from '@vantora/core/sound/beats.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

const heardSeconds: Seconds = 20;
/** A talk may begin and end with music. */
const places = [0.25, 0.5, 0.75];

/** Whether a sound keeps a beat wherever one listens, as nobody does who speaks. */
export async function keepsBeat(file: string, seconds: Seconds, signal: AbortSignal): Promise<boolean> {
  const heard = [];
  for (const place of places) {
    const from = Math.max(0, seconds * place - heardSeconds / 2);
    const input = fileInput(file, '-ss', String(from), '-t', String(heardSeconds));
    const mono = ['-vn', '-ac', '1', '-ar', String(BEAT_RATE), '-f', 'f32le', 'pipe:1'];
    const { output } = await runFfmpeg([...input, ...mono], { signal });
    const samples = new Float32Array(Uint8Array.from(output.subarray(0, output.length & ~3)).buffer);
    heard.push(analyzeBeats({ channels: [samples], sampleRate: BEAT_RATE }).bpmConfidence);
  }
  return heard.includes('high') && !heard.includes('uncertain');
}
