/*
 * Turns what a person typed about their own agent into a record, or into a reason to refuse it,
 * and reads the output of such an agent. The fields are tidied first and then checked in order, so
 * the first problem found is the one reported; the id is chosen last, against those in use. The
 * parser keeps earlier lines in its closure, so every run needs its own.
 */
import { existsSync } from 'node:fs';
import { isAbsolute } from 'node:path';

import { emitWhole, type LineParser } from './parsers/parser.ts';
import { engineFacts } from './engineFacts.data.ts';

/** A coding agent that the person has added: any program that reads a request on its input and answers in words. */
export interface CustomEngine {
  id: string;
  label: string;
  command: string;
  args: string[];
}

type Checked = { ok: true; harness: CustomEngine } | { ok: false; reason: string };

const longestLabel = 40;
/** Control characters, and those that only change how others look. */
const hidden = /[\p{Cc}\p{Cf}]/u;

export function validateCustomEngine(input: Record<string, unknown>, existing: readonly CustomEngine[]): Checked {
  // What is not a string becomes empty here, so a missing field ends in a refusal below and not in
  // an exception.
  const [label, command] = [input.label, input.command].map((text) => (typeof text === 'string' ? text.trim() : ''));
  const args = typeof input.args === 'string' ? splitWords(input.args) : input.args;
  const refuse = (reason: string): Checked => ({ ok: false, reason });
  if (!label) return refuse('Give it a name.');
  if (label.length > longestLabel) return refuse('That name is too long.');
  if (!command) return refuse('Enter the command that starts it.');
  if (hidden.test(label + command)) return refuse('Remove the hidden characters from the name or command.');
  const isFile = isAbsolute(command) && existsSync(command);
  // Comes before the plain whitespace check, which `agent --json` would fail too, so that flags
  // get the more helpful answer. A full path to an existing file may contain spaces.
  if (!isFile && /\s-/.test(command)) {
    return refuse('The command is the program only. Put its flags in Arguments.');
  }
  if (!isFile && /\s/.test(command)) return refuse('Use the program name, or its full path.');
  if (!Array.isArray(args) || !args.every((arg) => typeof arg === 'string' && !hidden.test(arg))) {
    return refuse('Those arguments are not valid.');
  }
  return { ok: true, harness: { id: freeId(label, existing), label, command, args: args as string[] } };
}

/** As a shell would, without running anything. Nothing: a quote is left open. */
function splitWords(line: string): string[] | undefined {
  const word = /(?:"(?:[^"\\]|\\.)*"|'[^']*'|\\.|[^\s"'\\])+/g;
  // With the words taken out only spaces may remain. `"a b` leaves its quote behind, and the
  // undefined then fails the caller's array check.
  if (line.replace(word, '').trim()) return undefined;
  // `??` keeps a quoted empty argument. Outside quotes a backslash goes only before a space, quote
  // or backslash, so `C:\tools` stays whole.
  const plain = (_all: string, double?: string, single?: string, escaped?: string) =>
    double?.replaceAll(/\\(["\\])/g, '$1') ?? single ?? escaped!;
  return (line.match(word) ?? []).map((text) => text.replaceAll(/"((?:[^"\\]|\\.)*)"|'([^']*)'|\\([\s"'\\])/g, plain));
}

/**
 * `My Agent!` gives `own-my-agent`, or `own-my-agent-2` when that is taken. A label without a-z or
 * digits gives `own-agent`.
 */
function freeId(label: string, existing: readonly CustomEngine[]): string {
  const name = `own-${
    label
      .toLowerCase()
      .replace(/[^a-z\d]+/g, '-')
      .replace(/^-|-$/g, '') || 'agent'
  }`;
  const taken = new Set([...Object.keys(engineFacts), ...existing.map(({ id }) => id)]);
  let id = name;
  for (let count = 2; taken.has(id); count += 1) id = `${name}-${count}`;
  return id;
}

/** Whatever it prints is its answer. */
export function createPlainParser(): LineParser {
  const lines: string[] = [];
  return (line, emit) => {
    // The line is stored only after this test, so the first goes out whole and later ones bring
    // their own line break.
    if (lines.length) emit({ type: 'prose', kind: 'text', text: `\n${line}`, starts: false });
    else emitWhole(emit, 'text', line);
    lines.push(line);
    return { reply: lines.join('\n'), isError: false };
  };
}
