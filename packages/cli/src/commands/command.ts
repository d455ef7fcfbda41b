/*
 * Holds what the commands share: the shape of a command, the reading of its arguments and the
 * making of its help text. The options table of a command is used twice, by readArguments to parse
 * and by helpOf to list, so a change to one entry shows in both. Values come out of the parser as
 * text or booleans, and the small helpers turn them into what a command needs, or throw a Refusal
 * that names the option.
 */
import { terminalLines } from '@vantora/core/text/terminalText.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { parseArgs, type ParseArgsConfig } from 'node:util';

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

/** The value of an option that takes one. */
export const textOf = (value: string | boolean | undefined) => (typeof value === 'string' ? value : undefined);

/**
 * Both bounds are allowed. With bounds 1 and 60, "30" gives 30, while "30.5", "61" and "abc"
 * (which becomes NaN) are refused. An option that was not given stays undefined, so that the
 * caller can choose its own default.
 */
export function numberOf(option: string, given: string | boolean | undefined, least: number, most: number) {
  if (given === undefined) return undefined;
  const number = Number(given);
  if (Number.isInteger(number) && number >= least && number <= most) return number;
  throw new Refusal(`--${option} is a whole number from ${least} to ${most}, not "${given}".`);
}

export function choose<Name extends string>(option: string, given: string, names: readonly Name[]): Name {
  const name = names.find((one) => one === given);
  if (!name) throw new Refusal(`--${option} is one of ${names.join(', ')}, not "${given}".`);
  return name;
}

/**
 * Goes to stderr, so that a warning never mixes with the answer on stdout, which may be JSON.
 */
export const warn = (sentence: string) => void process.stderr.write(`${terminalLines(sentence)}\n`);

function parserOptions(options: Command['options']): NonNullable<ParseArgsConfig['options']> {
  // Passes on the two fields that parseArgs needs. An absent short is left out altogether instead
  // of being handed over as undefined.
  return Object.fromEntries(
    Object.entries(options).map(([name, { type, short }]) => [name, { type, ...(short && { short }) }]),
  );
}

export function readArguments(args: string[], command: Command) {
  try {
    const { values, positionals } = parseArgs({
      args,
      options: parserOptions(command.options),
      allowPositionals: true,
    });
    return { values: values as Record<string, string | boolean | undefined>, positionals };
  } catch (failure) {
    // Keeps the first sentence of the parser's message, since parseArgs may add advice about "--"
    // after it. The first word of usage is the command's name: "gate --project <folder>" gives
    // "gate".
    const [sentence] = (failure as Error).message.split('. ');
    throw new Refusal(`${sentence}. See "vantora ${command.usage.split(' ')[0]} --help".`, { cause: failure });
  }
}

export function helpOf({ usage, help, example, options }: Command): string {
  const rows = Object.entries(options).flatMap(([name, { short, value, help: text }]) =>
    text ? [[`  ${short ? `-${short}, ` : ''}--${name}${value ? ` ${value}` : ''}`, text] as const] : [],
  );
  // The 0 keeps the width finite when no option has help, as the maximum of nothing is -Infinity.
  // With "  --json" as the longest left side, 8 characters, the texts begin after 10.
  const width = Math.max(0, ...rows.map(([left]) => left.length)) + 2;
  const lines = rows.map(([left, text]) => left.padEnd(width) + text);
  return [`vantora ${usage}`, '', help, '', ...lines, ...(lines.length ? [''] : []), 'Example:', `  ${example}`].join(
    '\n',
  );
}
