/*
 * Decides whether a film passes, in two stages. First come the findings of the check; only when
 * that went well are stills taken, to see whether the film shows and moves anything. All findings
 * end in one list, and a single error in it makes the outcome fail and the exit code 1.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { resolve } from 'node:path';
import { takeStills } from '../render/takeStills.ts';
import { checkFilmFolder } from './check.ts';
import { type Command, textOf, warn } from './command.ts';
import { findingLines } from './lint.ts';

const STILLS = 9;
/** From 0 to 255. A dark film has more between its darkest and its lightest spot. */
const LEAST_CONTRAST = 4;

export const gateCommand: Command = {
  usage: 'gate --project <folder>',
  help: 'Says whether a film may be handed over: pass or fail.\nIt passes when "vantora check" finds no error and something is to be seen in it.',
  example: 'vantora gate --project my-film',
  options: {
    project: { type: 'string', value: 'FOLDER', help: 'The film; this folder when left out' },
    json: { type: 'boolean', help: 'The outcome and its reasons as JSON' },
  },
  async run({ options, signal }) {
    const folder = resolve(textOf(options.project) ?? '.');
    const { ok: plays, lint, runtime } = await checkFilmFolder(folder, FILM_PAGE, signal);
    const findings = [...lint.findings, ...runtime.findings, ...(plays ? await lookAtStills(folder, signal) : [])];
    // Warnings do not stop a film: one that stands still gets gate_still and passes, while
    // gate_blank is an error and fails it.
    const ok = findings.every(({ severity }) => severity !== 'error');
    const outcome = ok ? 'pass' : 'fail';
    const words = [...findingLines(findings), `Gate: ${outcome}.`].join('\n');
    process.stdout.write(`${options.json ? JSON.stringify({ ok, outcome, findings }, null, 2) : words}\n`);
    return ok ? 0 : 1;
  },
};

async function lookAtStills(folder: string, signal: AbortSignal): Promise<LintFinding[]> {
  // Takes the middle of nine equal parts, so neither the very first nor the very last moment is
  // judged. A film of 18 seconds is looked at in seconds 1, 3, 5 and so on up to 17.
  const spread = (seconds: number) => Array.from({ length: STILLS }, (_, at) => (seconds * (at + 0.5)) / STILLS);
  const stills = await takeStills({ folder, signal, warn }, spread);
  // One still that differs from the first, byte for byte, is proof enough of movement, and then
  // there is nothing to report. Past this line all stills are equal, so testing the first for
  // blankness speaks for all.
  if (stills.some((still) => Buffer.compare(still, stills[0]!) !== 0)) return [];
  return [
    (await isBlank(stills[0]!, signal))
      ? {
          code: 'gate_blank',
          severity: 'error',
          message: 'The film shows one plain colour from start to end.',
          fixHint: 'Look for elements that stay hidden, or lie outside the picture.',
        }
      : {
          code: 'gate_still',
          severity: 'warning',
          message: 'Nothing moves in the film.',
          fixHint: 'If something should, see that its timeline is registered and its selectors match.',
        },
  ];
}

async function isBlank(png: Uint8Array, signal: AbortSignal): Promise<boolean> {
  // Shrinks the picture to 160 by 90 grey pixels of one byte each. These 14,400 values are few
  // enough to be spread into Math.max, which a full frame would not be. Averaging by area also
  // evens out single stray pixels.
  const small = ['-vf', 'scale=160:90:flags=area', '-f', 'rawvideo', '-pix_fmt', 'gray', 'pipe:1'];
  const { output } = await runFfmpeg([...pipeInput('-f', 'image2pipe', '-c:v', 'png'), ...small], {
    input: png,
    signal,
  });
  // Greys from 16 to 18 differ by 2 and count as blank; from 16 to 20 the difference is 4, and the
  // picture has something in it.
  return Math.max(...output) - Math.min(...output) < LEAST_CONTRAST;
}
