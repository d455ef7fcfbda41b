/*
 * Runs the played recording program from a terminal, where typed lines call its methods by name.
 * Unknown lines do nothing.
 */
import { createInterface } from 'node:readline';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openObs } from './obs.ts';

const [port = '4455', password = ''] = process.argv.slice(2);
const obs = await openObs({ port: Number(port), password, folder: join(tmpdir(), 'obs'), height: 720 });
console.log(`OBS answers at ${obs.address}. Type: record, pause, resume, stop, live, end, shout, hang, quit`);
const orders: Record<string, () => unknown> = {
  record: obs.record.start,
  pause: obs.record.pause,
  resume: obs.record.resume,
  stop: obs.record.stop,
  live: obs.stream.start,
  end: obs.stream.stop,
  shout: obs.shout,
  hang: obs.hang,
  // Leaves only after quit is through, so a recording still running is written first.
  quit: async () => obs.quit().then(() => process.exit()),
};
// Orders are not waited for, so the next can be typed while a film is being drawn.
createInterface({ input: process.stdin }).on('line', (line) => void orders[line.trim()]?.());
