import { factsOf } from '@vantora/agents/engines.ts';

/** A skill that a run can be asked for by name. */
export interface NamedSkill {
  name: string;
  /** As the engine's own command calls it. */
  command: string;
}

/** "/name" or "$name" as a word of its own; a path such as "/name/file" is none. */
const mention = /(?<=^|[\s(])[/$]([a-z\d][\w:-]*)(?![\w:/-]|\.\w)/gi;

/** The person's words with the skills that they name asked for in the engine's own way. */
export function withSkillMentions(text: string, engine: string, known: readonly NamedSkill[]) {
  const found = [...text.matchAll(mention)].flatMap(({ 0: written, 1: name = '', index }) => {
    const skill = known.find((one) => [one.name, one.command].some((own) => own.toLowerCase() === name.toLowerCase()));
    return skill ? [{ skill, name, start: index, end: index + written.length }] : [];
  });
  const [first] = found;
  const distinct = found.filter(({ skill }, place) => found.findIndex((other) => other.skill === skill) === place);
  const skills = distinct.map(({ skill }) => skill.name);
  if (!first) return { text, skills };
  const { callsSkills } = factsOf(engine) ?? {};
  if (callsSkills === 'by-command') {
    const rest = `${text.slice(0, first.start).trimEnd()} ${text.slice(first.end).trimStart()}`.trim();
    return { text: `/${first.skill.command} ${rest}`.trim(), skills };
  }
  const names = distinct.map(({ name, skill }) => `"${callsSkills ? skill.command : name}"`);
  return {
    text: `Use the ${names.join(', ')} ${names.length > 1 ? 'skills' : 'skill'} for this request.\n\n${text}`,
    skills,
  };
}
