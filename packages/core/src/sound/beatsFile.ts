import { z } from 'zod';

const beatsFile = z.object({ version: z.literal(1), beats: z.array(z.unknown()) });
const beat = z.object({ time: z.number(), strength: z.number().catch(0.5) });

/** Beats that were written down for a recording: seconds, and how strong each is from 0 to 1. Null for any other text. */
export function parseBeatsFile(text: string): { times: number[]; strengths: number[] } | null {
  let file;
  try {
    file = beatsFile.parse(JSON.parse(text));
  } catch {
    return null;
  }
  const beats = file.beats.flatMap((one) => beat.safeParse(one).data ?? []);
  return {
    times: beats.map(({ time }) => time),
    strengths: beats.map(({ strength }) => Math.min(1, Math.max(0, strength))),
  };
}
