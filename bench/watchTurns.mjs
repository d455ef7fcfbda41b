// Loaded into the app before its first line (`--import`). Writes each long turn of the main process to `VANTORA_TURNS`, as a
// line "date milliseconds". The processor's time counts, so that a busy machine makes no turn longer.
import { appendFileSync, readFileSync } from 'node:fs';
import { isMainThread } from 'node:worker_threads';

const { VANTORA_TURNS: file } = process.env;
const longMs = 20;
/** Looking more often would itself keep the process at work. */
const everyMs = 5;
const workedMs = () => Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[0]) / 1e6;

if (file && isMainThread && process.argv[1]?.endsWith('main.mjs')) {
  let before = workedMs();
  setInterval(() => {
    const ms = workedMs() - before;
    if (ms > longMs) appendFileSync(file, `${Date.now()} ${Math.round(ms)}\n`);
    before = workedMs();
  }, everyMs).unref();
}
