import type { LogEntry } from '../runs/logEntry.ts';

/** What a run did, short enough to be told. */
export interface PackedRun {
  steps: string[];
  tools: string[];
}

export interface Recipe extends PackedRun {
  name: string;
}

const mostPacked = 20;
const longestStep = 300;
const appTool = /^mcp__vna_media__(.+)$/;
/** What was said to the person, and what every run begins with, are no steps of a recipe. */
const talkTools = new Set(['app.sendMessage', 'ask.zibbo']);
const opening = 'Reading the project';
const oneLine = (text: string) => text.replaceAll(/\s+/g, ' ').trim();

/** The page packs a run to have its recipe written, the main process does so again before it keeps the recipe. */
export function packRun(log: readonly LogEntry[]): PackedRun {
  const steps = new Set<string>();
  const tools = new Set<string>();
  for (const entry of log) {
    if ((entry.kind !== 'command' && entry.kind !== 'step') || entry.failed || entry.blocked || entry.declined)
      continue;
    if (entry.kind === 'command') {
      const description = oneLine(entry.description ?? '');
      if (description && description !== opening) steps.add(description.slice(0, longestStep));
      continue;
    }
    const name = appTool.exec(entry.name)?.[1]?.replaceAll('_', '.');
    if (!name || talkTools.has(name)) continue;
    tools.add(name);
    steps.add(oneLine(`Used ${name} ${entry.target}`).slice(0, longestStep));
  }
  return { steps: [...steps].slice(0, mostPacked), tools: [...tools].slice(0, mostPacked) };
}

/** The request by which an agent writes the recipe of what it has just done. */
export function recipeRequest(ask: string, { steps, tools }: PackedRun): string {
  return [
    'Write down how to do again what was done for this request, in any other film.',
    `They asked: ${JSON.stringify(ask)}`,
    ...(steps.length ? [`What was done:\n${steps.map((step) => `- ${step}`).join('\n')}`] : []),
    ...(tools.length ? [`Tools used: ${tools.join(', ')}`] : []),
    'Answer with one JSON object and nothing else: {"name": "two to four words", "steps": ["three to six plain instructions"], "tools": ["those of the tools above that are needed"]}. Say what makes the result good, not which files there were. Change nothing and ask nothing.',
  ].join('\n\n');
}

/** Null where the answer holds no recipe of three to six steps. */
export function readRecipe(answer: string, allowed: readonly string[]): Recipe | null {
  const [json] = /\{[^]*\}/.exec(answer) ?? [];
  let found: { name?: unknown; steps?: unknown; tools?: unknown };
  try {
    found = JSON.parse(json ?? '') as typeof found;
  } catch {
    return null;
  }
  const texts = (value: unknown) =>
    (Array.isArray(value) ? value : []).filter((item) => typeof item === 'string').map(oneLine);
  const steps = texts(found.steps).filter(Boolean);
  if (steps.length < 3 || steps.length > 6) return null;
  const name = typeof found.name === 'string' ? oneLine(found.name).slice(0, 80) : '';
  const tools = [...new Set(texts(found.tools))].filter((tool) => allowed.includes(tool));
  return { name, steps: steps.map((step) => step.slice(0, longestStep)), tools };
}
