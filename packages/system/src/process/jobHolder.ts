import { findProgram } from './findProgram.ts';

let holder: string | undefined;

/**
 * On Windows only a job keeps a tree together whose middle has ended. The holder is a small program that runs another
 * inside one; without it children are started as they are.
 */
export function setJobHolder(program: string | undefined): void {
  holder = program;
}

/** Scripts, and programs that are not there, go the usual way: it has the right words for them. */
export function throughJobHolder(program: string, args: readonly string[], env: NodeJS.ProcessEnv) {
  const file = holder && findProgram(program, env);
  return file && !/\.(cmd|bat)$/i.test(file) ? { program: holder!, args: [file, ...args] } : { program, args };
}
