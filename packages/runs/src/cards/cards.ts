/*
 * Turns values of unknown shape into motion cards, plans of several projects and chat offers, or
 * into undefined when they cannot be used. The readers differ in strictness: a motion card drops
 * or shortens what does not fit, while a plan or an offer is taken whole or not at all. Plans have
 * one set of rules, which yields the words for the agent and also decides whether the reader
 * accepts the value.
 */
import type { AgentJob, JobPlan } from '@vantora/studio-contracts/runs/agentJob.ts';
import { MOTION_MOVES, MOTION_TRIGGERS, type MotionCard } from '@vantora/studio-contracts/runs/motionCard.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';

import { fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';

// Cards come from a tool's call, from an agent's words and from a project's log: each is read here, whoever made it.

const most = { moves: 6, line: 60, path: 300, title: 80, name: 80, brief: 4000, projects: 12 };
const leastProjects = 2;

/**
 * Cuts what is too long instead of refusing it.
 */
const short = (value: unknown, length: number) => textOf(value).trim().slice(0, length);

/** No address, no way from the root, no way out. */
export function isInsidePath(path: string): boolean {
  // Refuses a leading scheme or drive such as `http:` or `C:`, a leading slash, and a backslash
  // anywhere. Only a whole segment `..` counts as a way out, so `a..b/c.png` passes.
  return path !== '' && !/^[a-z]+:|^\/|\\/i.test(path) && !path.split('/').includes('..');
}

/**
 * One faulty option does not cost the card; it is lost only when no title or no usable option is
 * left.
 */
export function readMotionCard(value: unknown): MotionCard | undefined {
  const { asset, options: given, title: words, trigger: word } = fieldsOf(value) ?? {};
  const options: MotionCard['options'] = [];
  for (const option of listOf(given)) {
    const id = MOTION_MOVES.find((move) => move === option.id);
    const [name, prompt] = [short(option.name, 40), short(option.prompt, 1000)];
    // The first option of a move wins over later ones with the same move, and what comes after the
    // sixth kept option is dropped.
    if (!id || !name || !prompt || options.some((known) => known.id === id) || options.length === most.moves) continue;
    options.push({ id, name, line: short(option.line, 120), prompt });
  }
  const title = short(words, most.line);
  if (!title || !options.length) return undefined;
  const trigger = MOTION_TRIGGERS.find((known) => known === word);
  const subject = readSubject(asset);
  // An unknown trigger or an unfit subject is left out, and the card is still shown.
  return { title, options, ...(trigger && { trigger }), ...(subject && { asset: subject }) };
}

function readSubject(value: unknown): MotionCard['asset'] {
  const { lines, path, text } = fieldsOf(value) ?? {};
  // Words go before a path: if they are given but do not fit, the path is not tried.
  if (lines !== undefined || text !== undefined) {
    // 'One\nTwo' gives two lines. 'One\n' gives a second, empty line, which makes the subject
    // unfit.
    const all = (Array.isArray(lines) ? lines : textOf(text).split('\n')).map((line) => textOf(line).trim());
    const fit = all.length >= 1 && all.length <= 2 && all.every((line) => line && line.length <= most.line);
    return fit ? { kind: 'text', lines: all } : undefined;
  }
  const file = textOf(path);
  const kind = kindOf(file);
  const isShown = isInsidePath(file) && file.length <= most.path && (kind === 'image' || kind === 'video');
  return isShown ? { kind, path: file } : undefined;
}

/**
 * Measures the trimmed text, which is also what the readers keep. Undefined means that it fits.
 */
function textProblem(value: unknown, what: string, length: number): string | undefined {
  const text = textOf(value).trim();
  if (!text) return `${what} is missing`;
  return text.length > length ? `${what} is longer than ${length} characters` : undefined;
}

/** What is wrong with a plan of several projects, for the agent that made it. */
export function planProblem(value: unknown): string | undefined {
  const { projects, title } = fieldsOf(value) ?? {};
  if (!Array.isArray(projects)) return 'it has no list of projects';
  const ofTitle = textProblem(title, 'its title', most.title);
  if (ofTitle) return ofTitle;
  if (projects.length < leastProjects) return `it names fewer than ${leastProjects} projects`;
  if (projects.length > most.projects) return `it names more than ${most.projects} projects`;
  const names = new Set<string>();
  for (const [index, entry] of projects.entries()) {
    const project = fieldsOf(entry);
    if (!project) return `project ${index + 1} is not a name and a brief`;
    const name = textOf(project.name).trim();
    const problem =
      textProblem(name, `the name of project ${index + 1}`, most.name) ??
      textProblem(project.brief, `the brief for "${name}"`, most.brief);
    if (problem) return problem;
    // Case is ignored, so 'Teaser' and 'teaser' are the same name.
    if (names.has(name.toLowerCase())) return `two projects are named "${name}"`;
    names.add(name.toLowerCase());
  }
  return undefined;
}

export function readPlan(value: unknown): JobPlan | undefined {
  if (planProblem(value)) return undefined;
  // The `!` holds because planProblem reports a value that has no list of projects.
  const { copy, projects, title } = fieldsOf(value)!;
  return {
    title: textOf(title).trim(),
    ...(copy === true && { copy }),
    projects: listOf(projects).map(({ brief, name }) => ({ name: textOf(name).trim(), brief: textOf(brief).trim() })),
  };
}

export function readChatOffer(value: unknown): AgentJob['chatOffer'] {
  const { brief, title } = fieldsOf(value) ?? {};
  // The wording of a problem is dropped here; only whether there is one matters.
  if (textProblem(title, '', most.title) ?? textProblem(brief, '', most.brief)) return undefined;
  return { title: textOf(title).trim(), brief: textOf(brief).trim() };
}
