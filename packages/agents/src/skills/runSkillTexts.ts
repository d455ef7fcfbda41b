import { readFile } from 'node:fs/promises';

import { factsOf } from '../engines.ts';
import type { RunGuides } from './runGuides.ts';

interface Wanted {
  /** Skills that the person has named in this request. */
  mentioned: readonly string[];
  /** Its conversation begins here; later turns have heard the guides. */
  isFirst: boolean;
}

/** For an agent that takes its skills in the prompt. The files are a run's own copies, which mark the tools it lacks. */
export async function runSkillTexts(
  engine: string,
  { inUse, named }: Pick<RunGuides, 'inUse' | 'named'>,
  { isFirst, mentioned }: Wanted,
): Promise<string> {
  const facts = factsOf(engine);
  // A program that the person has added can be handed no folder with skills either.
  if (facts && !facts.loadsNoSkills) return '';
  const names = [...new Set([...(isFirst ? inUse : []), ...mentioned])];
  const blocks = names
    .flatMap((name) => named.find((skill) => skill.name === name)?.file ?? [])
    .map(async (file) => {
      const text = await readFile(file, 'utf8');
      return `## Skill from ${file}\nResolve this skill's relative paths from its original folder.\n\n${text.trim()}`;
    });
  return (await Promise.all(blocks)).join('\n\n');
}
