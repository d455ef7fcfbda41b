import type { Folder } from '@vantora/studio-contracts/units.ts';

import { guideTexts } from './coreGuide.data.ts';

/** Engines that list the skills of a plugin folder by themselves, with what each is for. */
const listsSkills = new Set(['claude']);

/** Engines that cannot look at their work by themselves; the app's check is a part of their turn. */
export const checkedByApp: ReadonlySet<string> = new Set(['agy']);

/** Standing instructions of an agent that works in a project; the same text for each request, so that its process can go on. */
export function coreGuideText(engine: string, { skills }: { skills?: Folder } = {}): string {
  const { answer, film, place, work } = guideTexts;
  const check = checkedByApp.has(engine) ? guideTexts.checkedByApp : guideTexts.check;
  return [place, film, ...(skills ? [skillsText(engine, skills)] : []), `${work}\n- ${check}`, answer].join('\n\n');
}

function skillsText(engine: string, skills: Folder): string {
  const [core, studio] = ['vantora-core', 'vantora-studio'].map((name) =>
    listsSkills.has(engine) ? name : `${skills}/${name}/SKILL.md`,
  );
  return `Read once in a conversation, before the work that needs it: ${core} (the format: before you write a film or a scene, or touch sound, footage or captions) and ${studio} (the craft: before you make a film or change how one looks). Small edits need neither.`;
}
