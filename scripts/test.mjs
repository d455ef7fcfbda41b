// `npm test`: installs what is missing and runs all tests, those in the real app too. Arguments go to the test runner.
import { createRequire } from 'node:module';
import { mkdtempSync, rmSync } from 'node:fs';
import { cpus, tmpdir } from 'node:os';
import { join } from 'node:path';
import { installMissing } from './install.mjs';

installMissing({ forTests: true });
const { buildPages, buildPrograms } = await import('./build.mjs');
const [programs, pages] = await Promise.all([buildPrograms(), buildPages()]);
// All that a run leaves over goes at its end. The name is short, since those of sockets may have no more than 100 letters.
const place = mkdtempSync(join(tmpdir(), 'vt-'));
process.on('exit', () => {
  try {
    rmSync(place, { recursive: true, force: true });
  } catch {
    // A run that is broken off leaves programs that still write there.
  }
});
useOwnProbe();
Object.assign(process.env, { NODE_ENV: 'test', TMPDIR: place, VANTORA_PROGRAMS: programs, VANTORA_PAGES: pages });

const { createVitest, parseCLI } = await import('vitest/node');
const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)]);
// Tells whether more apps could run at once: `appsAtOnce` in `vitest.config.ts`.
const began = coreTimes();
let appsBegan;
const hearApps = { onTestModuleStart: ({ project }) => project.name === 'e2e' && (appsBegan ??= coreTimes()) };
const reporters = options.reporters ?? ['default', hearApps];
const runner = await createVitest('test', { ...options, reporters, watch: false });
try {
  const { testModules, unhandledErrors: faults } = await runner.start(filter);
  // A whole app, several browsers and an encoder share the machine: one slow moment is no fault. The file begins again,
  // with an app of its own; the one that a failed test has left half-way would fail the next one too.
  const isFinal = (file) => [...file.children.allTests('failed')].some((test) => test.meta().once);
  const again = testModules.filter(
    (file) => file.project.name === 'e2e' && file.state() === 'failed' && !isFinal(file),
  );
  if (again.length > 0) {
    console.log(`Once more: ${again.map(({ relativeModuleId }) => relativeModuleId).join(', ')}`);
    const second = await runner.runTestSpecifications(again.map((file) => file.toTestSpecification()));
    faults.push(...second.unhandledErrors);
  }
  const ended = coreTimes();
  if (appsBegan)
    console.log(`Cores at work: ${shareOf(began, appsBegan)} %, and ${shareOf(appsBegan, ended)} % while apps ran.`);
  const failed = tellCount(runner.state.getTestModules());
  process.exitCode = failed > 0 || faults.length > 0 ? 1 : 0;
} finally {
  await runner.close();
}
process.exit();

function coreTimes() {
  const times = cpus().map((core) => core.times);
  const idle = times.reduce((sum, time) => sum + time.idle, 0);
  return { idle, all: times.reduce((sum, time) => sum + Object.values(time).reduce((a, b) => a + b), 0) };
}

function shareOf(before, after) {
  return Math.round(100 * (1 - (after.idle - before.idle) / (after.all - before.all || 1)));
}

/** A run asks thousands of times what is in a file, and the copy that comes with the app answers in a tenth of the time. */
function useOwnProbe() {
  try {
    const copy = `@ffprobe-installer/${process.platform}-${process.arch}/ffprobe`;
    process.env.VANTORA_FFPROBE_PATH ??= createRequire(import.meta.url).resolve(copy);
  } catch {
    // There is none for this kind of computer.
  }
}

/** Ends the run with one line that any tool can read: "N passed, N failed, N skipped". */
function tellCount(files) {
  const count = { passed: 0, failed: 0, skipped: 0, pending: 0 };
  for (const file of files) {
    const states = [...file.children.allTests()].map((test) => test.result().state);
    for (const state of states) count[state]++;
    // A file that could not be read or prepared failed without a failed test.
    if (file.state() === 'failed' && !states.includes('failed')) count.failed++;
  }
  console.log(`${count.passed} passed, ${count.failed} failed, ${count.skipped + count.pending} skipped`);
  return count.failed;
}
