/*
 * Tries out what rendering depends on, and prints one row for each part or the whole as JSON. The
 * table of looks holds the trials: a look that resolves gives the detail of a good row, and one
 * that rejects gives its message as the detail of a missing one. A new trial needs only a new
 * entry there.
 */
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { abilities } from '@vantora/ffmpeg/abilities.ts';
import { ffmpegStatus } from '@vantora/ffmpeg/ffmpegStatus.ts';
import { findTool } from '@vantora/ffmpeg/findTool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findRecordingBrowser } from '../render/recordingBrowser.ts';
import { findWorkFolder } from '../render/workFolder.ts';
import type { Command } from './command.ts';

const encoders = { libx264: 'MP4', 'libvpx-vp9': 'WebM', libopus: 'the sound of WebM', prores_ks: 'MOV' };

/** Each answers what it has found, or fails with what is missing. */
const looks: Record<string, (signal: AbortSignal) => Promise<string>> = {
  // Starts the browser for real and closes it again, so a program that is there but cannot start
  // is reported as well.
  async Browser(signal) {
    const browser = await startBrowser({ browser: await findRecordingBrowser(), signal });
    await browser.close();
    return `${browser.product}, ${browser.program}`;
  },
  async FFmpeg() {
    const programs = [findTool('ffmpeg'), findTool('ffprobe')].join(', ');
    if (!(await ffmpegStatus()).ok) throw new Refusal(`${programs}: one of them does not run. Install FFmpeg anew.`);
    const has = await abilities();
    // Tells of all lacking encoders at once. Without libopus the list holds "the sound of WebM
    // (libopus)".
    const lacking = Object.entries(encoders).flatMap(([name, made]) =>
      has.encoders.has(name) ? [] : `${made} (${name})`,
    );
    if (lacking.length) throw new Refusal(`This FFmpeg cannot make ${lacking.join(', ')}. Install a full build of it.`);
    return programs;
  },
  Room: async () => `enough for pictures on their way, in ${await findWorkFolder()}`,
};

export const doctorCommand: Command = {
  usage: 'doctor',
  help: 'Tells whether this computer has all that films need.',
  example: 'vantora doctor',
  options: { json: { type: 'boolean', help: 'The answer as JSON' } },
  async run({ options, signal }) {
    // Both outcomes become a row, so one failed look does not hide the others. The looks run side
    // by side, and the rows keep the order of the table.
    const checks = await Promise.all(
      Object.entries(looks).map(([name, look]) =>
        look(signal).then(
          (detail) => ({ name, ok: true, detail }),
          (failure: Error) => ({ name, ok: false, detail: failure.message }),
        ),
      ),
    );
    const ok = checks.every((check) => check.ok);
    // "ok" is filled up to the seven letters of "MISSING", so that the names line up.
    const lines = checks.map((check) => `${check.ok ? 'ok     ' : 'MISSING'}  ${check.name.padEnd(8)} ${check.detail}`);
    process.stdout.write(`${options.json ? JSON.stringify({ ok, checks }, null, 2) : lines.join('\n')}\n`);
    return ok ? 0 : 1;
  },
};
