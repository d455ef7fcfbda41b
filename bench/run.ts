/*
 * Runs the row files whose names contain one of the words given, or all of them without a word,
 * and prints their figures as a table. The files run one after another, each with a workbench of
 * its own. A failure takes one line and the rest still run, but the exit code becomes 1.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Figure, Measure } from './figure.ts';
import { createWorkbench } from './workbench.ts';

const columns = [44, 11, 11, 11, 7];
const line = (cells: string[], end = '') =>
  cells.map((cell, at) => (at ? cell.padStart(columns[at]!) : cell.padEnd(columns[at]!))).join('') + end;

/**
 * Below 10 one decimal is kept: 7.24 ms shows as “7.2 ms”, 59.7 frames/s as “60 frames”. A missing
 * goal leaves its cell empty.
 */
const figure = (value: number | undefined, unit: Figure['unit']) =>
  value === undefined
    ? ''
    : `${value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 1 : 0 })} ${unit.replace('/s', '')}`;

function show({ what, unit, goal, value, reference, beside }: Figure) {
  const ratio = (value / reference).toFixed(value < reference ? 2 : 1);
  console.log(line([what, figure(goal, unit), figure(value, unit), figure(reference, unit), ratio], `  ${beside}`));
}

const wanted = process.argv.slice(2);
const folder = join(import.meta.dirname, 'rows');
const files = (await readdir(folder)).filter(
  (file) => wanted.length === 0 || wanted.some((word) => file.toLowerCase().includes(word.toLowerCase())),
);

console.log(line(['', 'goal', 'now', 'reference', 'ratio']));
let failed = false;
for (const file of files) {
  const bench = createWorkbench();
  try {
    const { measure } = (await import(join(folder, file))) as { measure: Measure };
    for (const one of await measure(bench)) show(one);
  } catch (failure) {
    failed = true;
    console.log(`${file}: ${failure instanceof Error ? failure.message.split('\n')[0] : String(failure)}`);
    if (process.env.VANTORA_BENCH_DETAILS) console.error(failure);
  } finally {
    // Also reached after a failure, so that an app or browser left running does not disturb the
    // next row.
    await bench.close();
  }
}
process.exit(failed ? 1 : 0);
