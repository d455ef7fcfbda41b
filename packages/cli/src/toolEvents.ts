import { eventsFileOf, toolContextVariable } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { appendFileSync } from 'node:fs';

/** Adds lines of JSON to the file that whoever called has asked for, if any. A file that takes none fails no command. */
export function noteToolEvents(lines: string, env = process.env): void {
  const file = eventsFileOf(env[toolContextVariable]);
  try {
    if (file) appendFileSync(file, lines);
  } catch (failure) {
    process.stderr.write(`Tool events could not be written: ${(failure as Error).message}\n`);
  }
}

/** Every command that has run is one event, whoever did the work. */
export function noteCommand(command: string | undefined, code: number, ms: number, env = process.env): void {
  noteToolEvents(`${JSON.stringify({ type: 'command', command, code, ms: Math.round(ms) })}\n`, env);
}
