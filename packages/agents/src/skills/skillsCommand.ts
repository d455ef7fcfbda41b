/** A skill that a run has. */
export interface RunSkill {
  name: string;
  /** As the engine lists it. */
  command: string;
  file: string;
}

/** The variable in which the `vantora` command finds them, as JSON. */
export const skillsVariable = 'VNA_RUN_SKILLS';

/** Inside the app `vantora skills` installs nothing: the run has its skills. Null: the words ask for something else. */
export function answerSkillsCommand(
  args: readonly string[],
  skills: readonly RunSkill[],
): { ok: boolean; text: string } | null {
  const [first, verb = 'list', ...names] = args.filter((word) => !word.startsWith('-'));
  if (first !== 'skills' || verb === 'check') return null;
  if (verb === 'list') {
    const lines = skills.map(({ command, file, name }) => `${name} (${command}): read ${file}`);
    const heading = lines.length
      ? "Vantora skills this run has; read a skill's SKILL.md to use it."
      : 'This run has no Vantora skills.';
    return { ok: true, text: [heading, ...lines].join('\n') };
  }
  const asked = names.flatMap((name) => skills.filter((skill) => skill.name === name));
  if (verb !== 'update' || asked.length < names.length) {
    return {
      ok: false,
      text: 'Skills come with the Vantora app and are not installed from a run. "vantora skills" lists those that this run has.',
    };
  }
  const lines = asked.map(
    ({ command, file, name }) =>
      `${name}: ships with the Vantora app, current. Read ${file} now. Its skill name is ${command}.`,
  );
  return { ok: true, text: [...lines, 'Nothing to install.'].join('\n') };
}
