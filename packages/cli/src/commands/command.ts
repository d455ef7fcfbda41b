import type { ParseArgsConfig } from 'node:util';

interface Option {
  type: 'string' | 'boolean';
  short?: string;
  /** What stands for the value in the help: "FILE". */
  value?: string;
  /** One line; without it the option works, but is not told of. */
  help?: string;
}

export interface CommandCall {
  /** What stands beside the options. */
  names: string[];
  options: Record<string, string | boolean | undefined>;
  signal: AbortSignal;
}

export interface Command {
  /** As in "render <folder> -o film.mp4". */
  usage: string;
  help: string;
  /** A call that works as it stands. */
  example: string;
  options: Record<string, Option>;
  /** Answers the exit code; 0 when left out. */
  run: (call: CommandCall) => Promise<number | void>;
}

export function parserOptions(options: Command['options']): NonNullable<ParseArgsConfig['options']> {
  return Object.fromEntries(
    Object.entries(options).map(([name, { type, short }]) => [name, { type, ...(short && { short }) }]),
  );
}

export function helpOf({ usage, help, example, options }: Command): string {
  const rows = Object.entries(options).flatMap(([name, { short, value, help: text }]) =>
    text ? [[`  ${short ? `-${short}, ` : ''}--${name}${value ? ` ${value}` : ''}`, text] as const] : [],
  );
  const width = Math.max(0, ...rows.map(([left]) => left.length)) + 2;
  const lines = rows.map(([left, text]) => left.padEnd(width) + text);
  return [`vantora ${usage}`, '', help, '', ...lines, ...(lines.length ? [''] : []), 'Example:', `  ${example}`].join(
    '\n',
  );
}
