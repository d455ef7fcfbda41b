import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';

/** Something that the composer does itself when its name is sent. */
export interface SlashCommand {
  name: string;
  /** At the row's end. */
  label: string;
  description: string;
  disabled: boolean;
  run: () => void;
}

export type SlashRow = { command: SlashCommand } | { skill: SkillRow; format: boolean };

interface SkillLists {
  formats: readonly SkillRow[];
  workflows: readonly SkillRow[];
  yours: readonly SkillRow[];
}

/** Without the plugin that it came with. */
export const skillName = ({ name }: Pick<SkillRow, 'name'>): string => name.slice(name.lastIndexOf(':') + 1);

/** Lower is better; nothing when the letters of the query are not in the text, in their order. */
function matchRank(text: string, query: string): number | undefined {
  const [whole, wanted] = [text.toLowerCase(), query.toLowerCase()];
  if (whole.includes(wanted)) return whole.startsWith(wanted) ? 0 : 1;
  let at = -1;
  for (const letter of wanted) if ((at = whole.indexOf(letter, at + 1)) < 0) return undefined;
  return 2;
}

/** Commands, then the skills that are on, then the others; the best match first in each. */
export function slashRows(commands: readonly SlashCommand[], lists: SkillLists, query: string): SlashRow[] {
  const own = [...lists.formats, ...lists.workflows];
  const skills = [
    ...own,
    ...lists.yours.filter(({ kind, name }) => kind !== 'plugin' && !own.some((skill) => skill.name === name)),
  ]
    .map((skill) => ({ skill, rank: matchRank(skillName(skill), query) ?? matchRank(skill.name, query) }))
    .filter(({ rank }) => rank !== undefined)
    .toSorted((one, other) => Number(other.skill.on) - Number(one.skill.on) || one.rank! - other.rank!);
  return [
    ...commands.filter(({ name }) => name.startsWith(query.toLowerCase())).map((command) => ({ command })),
    ...skills.map(({ skill }) => ({ skill, format: lists.formats.includes(skill) })),
  ];
}
