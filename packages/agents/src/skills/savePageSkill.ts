/*
 * Copies an HTML page of a project into a new skill folder of the chosen agent, beside a generated
 * skill text. The name, the page and the person's consent are settled before the first write.
 * Creating the folder then claims the name, and a failure after that takes the folder away again.
 */
import { skillNameFrom } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { copyFile, mkdir, realpath, rm, writeFile } from 'node:fs/promises';
import { extname, join, relative, isAbsolute } from 'node:path';

import { personSkills, skillsFolderOf } from './personSkills.ts';
import { skillFileName } from './skillFile.ts';

export interface PageSkill {
  project: Folder;
  /** An HTML page of the project: absolute, or from its folder. */
  page: string;
  name: string;
  engine: string;
  env: NodeJS.ProcessEnv;
  /** Names of the app's own skills. */
  taken: readonly string[];
  /** Asks the person; refuses where they decline. */
  confirm: (slug: string, folder: Folder) => Promise<void>;
  /** Switches it on in the project. */
  pick?: (slug: string) => Promise<void>;
}

/** Keeps a page as a skill of the person's own agent. Answers the skill's name. */
export async function savePageSkill(asked: PageSkill): Promise<string> {
  const { confirm, engine, env, name, page, pick, project, taken } = asked;
  const home = skillsFolderOf(engine, env);
  if (!home) throw new Refusal("This agent can't load skills.");
  const slug = skillNameFrom(name, 60);
  if (!slug) throw new Refusal('Give the skill a name with a letter or a digit.');
  if (slug === 'synced' && engine !== 'codex')
    throw new Refusal('Claude Code keeps the name synced for itself. Pick another name.');
  if (taken.includes(slug)) throw new Refusal(`Vantora has its own skill named ${slug}. Pick another name.`);
  const isThere = new Refusal(`You already have a skill named ${slug}.`);
  // Both agents are searched, whichever one the skill is for, so a name used by either is refused.
  const known = await Promise.all(['claude', 'codex'].map((agent) => personSkills(agent, env, { ask: true })));
  if (known.flat().some((skill) => skill.name === slug)) throw isThere;
  const file = await pageInside(project, page);
  const folder = join(home, slug);
  await confirm(slug, folder);

  await mkdir(home, { recursive: true });
  // Without `recursive`, a folder that exists fails with EEXIST, even one made since the check
  // above. The cleanup below therefore removes only a folder that this call created.
  await mkdir(folder).catch((failure: unknown) => {
    throw codeOf(failure) === 'EEXIST' ? isThere : failure;
  });
  try {
    await copyFile(file, join(folder, 'template.html'));
    await writeFile(join(folder, skillFileName), pageSkillText(slug, name));
    await pick?.(slug);
  } catch (failure) {
    // A failed removal is only logged, so the caller still gets the failure that led to it.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch((reason: unknown) =>
      console.warn('[agent] could not remove a half-made skill folder:', reason),
    );
    throw failure;
  }
  return slug;
}

async function pageInside(project: Folder, page: string): Promise<string> {
  const refusal = new Refusal('Only an HTML page inside this project can be saved as a skill.');
  // Links are resolved on both sides, so a link that leads out of the project is judged by its
  // target. A page that does not exist ends in the same refusal, with the cause attached.
  const [root, file] = await Promise.all([
    realpath(project),
    realpath(isAbsolute(page) ? page : join(project, page)),
  ]).catch((cause: unknown) => {
    throw new Refusal(refusal.message, { cause });
  });
  // With the project at `/p`, `/p/a.html` gives `a.html` and passes, while `/q/a.html` gives
  // `../q/a.html` and is refused. A page on another Windows drive gives an absolute path, hence
  // the second test.
  const path = relative(root, file);
  if (path.startsWith('..') || isAbsolute(path) || extname(file).toLowerCase() !== '.html') throw refusal;
  return file;
}

function pageSkillText(slug: string, name: string): string {
  // Line breaks would spoil the description's wording, so each run of white space becomes one
  // space before the name is quoted.
  const called = JSON.stringify(name.replaceAll(/\s+/g, ' ').trim());
  return `---
name: ${slug}
description: ${JSON.stringify(`A page that the person kept, called ${called}. Use it when they ask for ${called} or for something that looks like it.`)}
---

# ${slug}

\`template.html\` is the page as it was kept. Build what they ask for after it: the same layout, type, colours and way of moving, with their new words, pictures and figures. Files that it names may be missing; ask for them or leave them out.
`;
}
