import { readFileSync } from 'node:fs';
import { type RunSkill, answerSkillsCommand, skillsVariable } from '../skills/skillsCommand.ts';
import { proofFileVariable } from '../commandLines/runOptions.ts';

// `vantora` in the shell of an agent: the command itself, but for what only a run can answer.

const { [proofFileVariable]: proofFile, [skillsVariable]: skills = '[]' } = process.env;
const answer = answerSkillsCommand(process.argv.slice(2), JSON.parse(skills) as RunSkill[]);
if (answer) {
  (answer.ok ? console.log : console.error)(answer.text);
  process.exitCode = answer.ok ? 0 : 2;
} else {
  if (proofFile) Object.assign(process.env, JSON.parse(readFileSync(proofFile, 'utf8')));
  await import(new URL('vantora.mjs', import.meta.url).href);
}
