import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { pluginIdFrom } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import { recipeRequest } from '@vantora/studio-contracts/plugins/recipe.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { cp, mkdir, mkdtemp, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createAgentRuns } from '@vantora/runs/agentRuns.ts';
import { repository } from '@vantora/runs/runs.testkit.ts';
import { readStandInLog } from '@vantora/runs/standInLog.testkit.ts';
import { createGuideCopies } from './guideCopies.ts';
import { createKeptPlugins } from './keptPlugins.ts';
import { markMissingTools } from './markMissingTools.ts';
import { personSkills } from './personSkills.ts';
import { createRunGuides } from './runGuides.ts';
import { savePageSkill } from './savePageSkill.ts';

const root = fileURLToPath(new URL('../../../..', import.meta.url));
let folder: string;
let project: string;
let env: NodeJS.ProcessEnv;

beforeEach(async () => {
  liftTimeLimits();
  // The real path, since a temporary folder may be reached through a link, as on macOS. Paths are
  // compared as text further down and would differ otherwise.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'vna-skills-')));
  project = join(folder, 'film');
  await cp(join(root, 'dev/films/frames'), project, { recursive: true });
  env = {
    ...process.env,
    PATH: `${join(root, 'dev/agent/bin')}:${process.env.PATH}`,
    CLAUDE_CONFIG_DIR: join(folder, 'claude'),
    CODEX_HOME: join(folder, 'codex'),
    VNA_STANDIN_LOG: join(folder, 'asked.jsonl'),
    VNA_STANDIN_HOME: join(folder, 'memory'),
  };
});
afterEach(() => rm(folder, { recursive: true, force: true }));

async function write(path: string, text: string) {
  await mkdir(dirname(join(folder, path)), { recursive: true });
  await writeFile(join(folder, path), text);
}

// A name counts as a tool just where it stands alone: `preview.strip.png` is a file and
// `my-preview.strip` another word, so both stay as they are.
test.each([
  {
    text: 'use `preview.frame` or preview.strip.',
    marked: 'use `preview_frame` or preview_strip (not available in this run).',
  },
  { text: 'a file preview.strip.png and my-preview.strip', marked: 'a file preview.strip.png and my-preview.strip' },
])('a text names tools as the run knows them: $text', ({ marked, text }) => {
  const tools = { offered: ['preview_frame'], known: ['preview_frame', 'preview_strip'] };
  expect(markMissingTools(text, tools)).toBe(marked);
  // Marking has to be repeatable: the note that a tool is missing must not be added again to a
  // text that carries it.
  expect(markMissingTools(marked, tools), 'a second time').toBe(marked);
});

test('agents get the guides, the picks and what the person switched off, each in its own way', async () => {
  // The second colon makes this front matter invalid YAML, so the description arrives through the
  // line-by-line fallback of `frontMatterOf`. The assertion on `yours` below depends on that.
  await write('claude/skills/letters/SKILL.md', '---\nname: letters\ndescription: For mail: polite\n---\n');
  // The same name in the home of another engine. The pick below is set through claude, yet it has
  // to switch this one off as well.
  await write('codex/skills/letters/SKILL.md', '---\nname: letters\n---\n');
  await write('claude/agents/tester.md', '---\nname: "tester"\n---\n');
  const guides = createRunGuides({
    copies: createGuideCopies({ source: join(root, 'app/resources/skills'), target: join(folder, 'guides') }),
    env: async () => env,
    // `preview.strip` is known but not offered, which is what makes the copied guide say that it
    // isn't available.
    toolNames: async () => ({ offered: ['preview.frame'], known: ['preview.frame', 'preview.strip'] }),
  });
  await guides.set(project, 'title-film', true, 'claude');
  await guides.set(project, 'letters', false, 'claude');
  expect(await guides.list(project, 'claude')).toMatchObject({
    formats: expect.arrayContaining([expect.objectContaining({ id: 'title-film', on: true })]) as unknown,
    yours: [{ id: 'letters', description: 'For mail: polite', on: false }],
  });

  const runs = createAgentRuns({
    environment: async () => env,
    access: async () => 'full',
    computer: async () => 'this one',
    history: { begin: async () => ({ end: async () => null }) },
    guides,
  });
  // One run after the other, each awaited to its end, with the same request but for the engine.
  // The picks are those saved above, so differences in the log come from how an engine is told.
  for (const engine of ['claude', 'codex', 'agy']) {
    const request = { projectPath: project, engine, instruction: 'hello', formatSkill: 'logo-sting' };
    await runs.table.ended(runs.table.enqueue(request));
  }
  await runs.end();
  expect(runs.table.all().map(({ status }) => status)).toEqual(['done', 'done', 'done']);

  const started = await readStandInLog(env.VNA_STANDIN_LOG!);
  // Joins arguments and prompt with line breaks, as engines get their guides in different places.
  // The patterns below rely on this: a flag's value is found on the line after it.
  const told = (name: string) => {
    const turns = started.filter((line) => line.name === name && line.prompt);
    return turns.map(({ args, prompt }) => [...args, prompt].join('\n')).join('\n');
  };
  for (const engine of ['claude', 'codex', 'agy']) {
    const files = [...told(engine).matchAll(/\((\/[^)]+\/SKILL\.md)\)/g)].map(([, file]) => file!);
    // `logo-sting` comes from the request and `title-film` from the pick, in this order, and no
    // other guide is linked by its full path.
    expect(
      files.map((file) => file.split('/').at(-2)),
      engine,
    ).toEqual(['logo-sting', 'title-film']);
    // Reading fails if a linked file is gone, so the copies must still be there after the runs
    // have ended.
    await Promise.all(files.map((file) => readFile(file)));
  }
  const plugin = /--plugin-dir\n(.+)/.exec(told('claude'))?.[1];
  const craft = await readFile(join(plugin!, 'skills/vantora-studio/SKILL.md'), 'utf8');
  expect(craft).toContain('`preview.strip` (not available in this run)');
  // A dot doesn't match a line break, so the skill that was switched off and the person's own
  // agent have to stand in one argument.
  expect(told('claude')).toMatch(/Skill\(letters\).*Agent\(tester\)/);
  // The quotes are unescaped, so this matches an object in the log and not JSON packed into a
  // string. The two fields must also be neighbours in this order.
  expect(JSON.stringify(started)).toContain(
    `{"path":"${join(folder, 'codex/skills/letters/SKILL.md')}","enabled":false}`,
  );
  expect(told('agy'), 'a copy of its own').toMatch(/vna-guides-[\w-]+\/plugins\/0\/skills\/vantora-core\/SKILL\.md/);
});

// The synced folder is named by organization and account, here `o-1_a-1`. Of its three entries
// `pdf` counts without a file, `../elsewhere` is dropped because its name would lead out of the
// folder, and `letters` joins the person's own skill, which keeps its description and gains a
// second key.
test('skills of the account count by what its list says, also while their files are not here', async () => {
  const oauthAccount = { organizationUuid: 'o-1', accountUuid: 'a-1' };
  await write('claude/.claude.json', JSON.stringify({ oauthAccount }));
  const skills = [{ name: 'pdf', description: 'For papers' }, { name: '../elsewhere' }, { name: 'letters' }];
  await write('claude/skills/synced/o-1_a-1/manifest.json', JSON.stringify({ skills }));
  await write('claude/skills/letters/SKILL.md', '---\nname: letters\ndescription: My own\n---\n');
  expect(await personSkills('claude', env)).toMatchObject([
    { name: 'letters', description: 'My own', keys: ['letters', 'anthropic-skills:letters'] },
    { name: 'pdf', description: 'For papers', keys: ['anthropic-skills:pdf'] },
  ]);
});

// Names that leave little or nothing in Latin letters still need ids of their own: two of these
// share just the "2", and two have no letter at all. The ids serve as folder names, hence the
// narrow pattern.
test('a plugin may be called by a name in any script', () => {
  const names = ['Café – intro!', 'Монтаж 2', 'Песня 2', 'かんたん', '🎬', '…'];
  const ids = names.map(pluginIdFrom);
  expect(ids[0]).toBe('cafe-intro');
  expect(new Set(ids).size).toBe(names.length);
  for (const id of ids) expect(id).toMatch(/^[a-z0-9]+(?:-[a-z0-9]+)*$/);
});

test('a run is kept once, works in other projects, and a folder that was tampered with reaches no agent', async () => {
  // The log has the tool's name as an MCP server gives it, `mcp__vna_media__preview_strip`; what
  // is kept calls it `preview.strip`.
  const run = {
    ...{ id: 'run', kind: 'run', projectPath: project, instruction: 'Make the titles land', startedAt: 1 },
    ...{
      changedFiles: ['index.html'],
      log: [{ kind: 'step', id: 's', name: 'mcp__vna_media__preview_strip', target: '' }],
    },
  } as unknown as AgentJob;
  const packed = { steps: ['Used preview.strip'], tools: ['preview.strip'] };
  // `other` was never used in the run, so it must be missing from the tools of the kept plugin,
  // whatever the answer claims.
  const answer = {
    name: 'Landing titles',
    steps: ['Find it', 'Let it fall', 'Look'],
    tools: ['preview.strip', 'other'],
  };
  // The second job is tied to the first by `recipeOf`, and its instruction is built from the same
  // steps and tools. The JSON follows a line of prose, so it has to be found within the message.
  const recipe = {
    ...{ ...run, id: 'recipe', startedAt: 2, recipeOf: 'run', changedFiles: [], log: [] },
    ...{ instruction: recipeRequest(run.instruction, packed), message: `Here:\n${JSON.stringify(answer)}` },
  };
  const plugins = createKeptPlugins({
    folder: join(folder, 'plugins'),
    jobs: () => [run, recipe],
    ownNames: async () => ['title-film'],
  });
  const access = { project: 'read', network: false, paid: false, outsideCode: false };
  const asked = {
    schema: 1,
    id: 'landing',
    name: 'Landing',
    source: 'kept',
    createdAt: '2026-01-01',
    opens: [],
    access,
  };
  // Tools and steps are left empty on purpose: saving has to fill them from the two jobs. Access
  // changes too, from the `read` asked for to `edit`.
  const whole = { ...asked, tools: [], recipe: { ask: '', steps: [] } };

  // Both refusals come before the run is kept and must leave it free, or the save after them would
  // fail as already kept.
  await expect(plugins.save({ ...whole, id: 'title-film' }, 'run', 'recipe')).rejects.toThrow('its own skill');
  await expect(plugins.save({ ...whole, id: '../landing' }, 'run', 'recipe')).rejects.toThrow("couldn't be saved");
  const kept = await plugins.save(whole, 'run', 'recipe');
  expect(kept).toMatchObject({
    tools: ['preview.strip'],
    recipe: { steps: answer.steps },
    access: { project: 'edit' },
  });
  await expect(plugins.save({ ...whole, id: 'again' }, 'run', 'recipe')).rejects.toThrow('already kept');

  const other = join(folder, 'other');
  await mkdir(other);
  // Switching off holds for one project. The film was never switched and still gets the plugin.
  await plugins.setOn('landing', other, false);
  expect([await plugins.forRun(project), await plugins.forRun(other)]).toEqual([[kept], []]);
  const copies = createGuideCopies({
    source: join(repository, 'app/resources/skills'),
    target: join(folder, 'copies'),
  });
  const copy = await copies.copyKept(kept, { tools: { known: ['preview.strip'], offered: [] } });
  const text = await readFile(join(copy, 'skills/landing/SKILL.md'), 'utf8');
  expect(text).toContain('preview.strip (not available in this run)');

  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The script is never run; its mere presence means the folder is no longer made of words only.
  // The plugin was accepted a moment ago, so the folder is checked again for every run.
  await write('plugins/landing/skills/landing/run.sh', 'rm -rf /');
  expect(await plugins.forRun(project)).toEqual([]);
  expect(warn).toHaveBeenCalledWith('[plugins] skipped a folder that is not a whole words-only plugin');
  warn.mockRestore();
});

test.each([
  { why: 'no letter', name: '!!!', refusal: 'Give the skill a name' },
  { why: "the app's own", name: 'Title film', refusal: 'its own skill' },
  { why: 'a link out of the project', page: 'link.html', refusal: 'Only an HTML page inside' },
  { why: 'an agent without skills', engine: 'grok', refusal: "can't load skills" },
])(
  'a page is not saved as a skill: $why',
  async ({ engine = 'claude', name = 'Card', page = 'index.html', refusal }) => {
    await write('outside.html', 'secret');
    await symlink(join(folder, 'outside.html'), join(project, 'link.html'));
    // Without arguments this is a save that succeeds; a row of the table spoils one part of it.
    const save = (more: object = {}) =>
      savePageSkill({
        project,
        page: 'index.html',
        name: 'Card',
        engine: 'claude',
        env,
        taken: ['title-film'],
        confirm: async () => {},
        ...more,
      });
    await expect(save({ engine, name, page })).rejects.toThrow(refusal);
    // The good save after the refusal shows that the refused one left nothing behind under this
    // name. The next one then meets the skill just written.
    expect(await save()).toBe('card');
    await expect(save()).rejects.toThrow('You already have a skill named card.');
  },
);
