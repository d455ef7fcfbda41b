/*
 * Opens three projects in turn and reads the main process's resident memory twice, at once and
 * after a rest. The reference is a fresh Node program that holds nothing, and /proc makes this a
 * measure for Linux.
 */
import { readFile } from 'node:fs/promises';
import { runFile } from '@vantora/system/process/runFile.ts';
import type { Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

/** Threads that have nothing to do end within a minute. */
const REST_MS = 70_000;

/**
 * The kernel gives kB: 184320 become 180 MB.
 */
const residentMb = (status: string) => Number(/VmRSS:\s+(\d+)/.exec(status)![1]) / 1024;

export const measure: Measure = async (bench) => {
  const names = ['One', 'Two', 'Three'];
  await bench.films(names);
  const { page, pid } = await bench.openApp();
  for (const name of names) {
    await openFilm(page, name);
    await page.waitForTimeout(3000);
    await page.getByRole('button', { name: 'Home' }).first().click();
  }
  const held = async () => residentMb(await readFile(`/proc/${pid}/status`, 'utf8'));
  const justOpened = await held();
  await page.waitForTimeout(REST_MS);
  // The small program prints its own status, since its entry in /proc is gone once it ends.
  const { stdout } = await runFile(process.execPath, ['-p', 'fs.readFileSync("/proc/self/status", "utf8")']);
  const beside = { unit: 'MB', reference: residentMb(stdout), beside: 'an empty Node program' } as const;
  // This reading happens here, after the rest, while the other was taken before it.
  return [
    { what: 'Memory of the main process, three projects open', goal: 180, value: await held(), ...beside },
    { what: '  in the moment after the third was opened', value: justOpened, ...beside },
  ];
};
