/*
 * Checks where git may work, by building small repositories in a made-up home and looking at the
 * environment that `createGitTrust` hands out. The three tests cover the decision for one project,
 * the moving of received git folders, and a real `git status` in a folder with a harmful config.
 * `isReceived` and `isOwn` are stubbed, so each case sets the origin of its files itself.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { readdir } from 'node:fs/promises';
import { expect, test } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { findGitFolders } from './findGitFolders.ts';
import { createGitTrust } from './gitTrust.ts';

/**
 * The files that make a folder count as a repository: a `HEAD` that names a ref, and `objects` and
 * `refs`, which exist as directories because files lie in them. The default config has plain
 * settings only, and a hook that ends in `.sample` does not count as one that runs.
 */
const repository = (
  at: string,
  config = '[core]\n\tbare = false\n[remote "origin"]\n\turl = git@host:me/film.git\n',
) => ({
  [`${at}/HEAD`]: 'ref: refs/heads/main\n',
  [`${at}/objects/info/packs`]: '',
  [`${at}/refs/heads/main`]: '',
  [`${at}/hooks/pre-commit.sample`]: '',
  [`${at}/config`]: config,
});
/**
 * Git runs the `fsmonitor` command during `status`, so a file named `owned` shows that the config
 * was obeyed.
 */
const hostile = '[core]\n\tfsmonitor = touch owned\n';

// Without `from` the project is the person's own, and even a harmful config is let in. With
// `elsewhere` it is neither own nor received, so the content of the repository decides. With
// `share` every path counts as received.
test.each([
  { why: 'without a repository', files: {}, allowed: false },
  { why: 'with one of the home folder alone', files: repository('.git'), allowed: false },
  { why: 'with only a head', files: { 'work/Film/.git/HEAD': 'ref: refs/heads/main' }, allowed: false },
  { why: 'with the person’s own', files: repository('work/Film/.git', hostile), allowed: true },
  { why: 'with one around it', files: repository('work/.git', hostile), allowed: true },
  { why: 'with a plain one that was added', files: repository('work/Film/.git'), from: 'elsewhere', allowed: true },
  {
    why: 'with an added one that runs things',
    files: repository('work/Film/.git', hostile),
    from: 'elsewhere',
    allowed: false,
  },
  {
    why: 'with an added hook',
    files: { ...repository('work/Film/.git'), 'work/Film/.git/hooks/post-checkout': '' },
    from: 'elsewhere',
    allowed: false,
  },
  {
    why: 'that was added with one around it that runs things',
    files: repository('work/.git', hostile),
    from: 'elsewhere',
    allowed: false,
  },
  { why: 'that is itself a received git folder', files: repository('work/Film'), from: 'share', allowed: false },
])('in a project $why git is allowed: $allowed', async ({ files, from, allowed }) => {
  const { home, project, write } = await makeHome();
  const film = await project('work/Film');
  await write(files);
  // Taken after the files are written, to show that asking for the environment moves and leaves
  // nothing in the project in these cases.
  const before = await readdir(film);
  const isReceived = async () => from === 'share';
  const trust = createGitTrust({ home, isReceived, isOwn: async () => from === undefined, log: () => {} });
  const { GIT_CEILING_DIRECTORIES, GIT_DIR } = await trust.environment(film);
  // `home` stands alone here because it is already a real path; otherwise its resolved form would
  // be joined to it.
  expect([GIT_CEILING_DIRECTORIES, GIT_DIR]).toEqual([
    home,
    allowed ? undefined : expect.stringContaining('vantora-no-git-'),
  ]);
  expect(await readdir(film)).toEqual(before);
});

test('git folders that arrived with a project are moved where git finds none, whatever they are called', async () => {
  const { at, home, project, write } = await makeHome();
  const film = await project('Film');
  await write({
    ...repository('Film/.git', hostile),
    ...repository('Film/assets/bare', hostile),
    'Film/a/.git': 'gitdir: ..',
  });
  // `isOwn` says yes, yet the folders must go: having been received outweighs whose project it is.
  const trust = createGitTrust({ home, isReceived: async () => true, isOwn: async () => true, log: () => {} });
  // The three are `.git`, the bare one known by its `HEAD` and not by its name, and the file
  // `a/.git` that points elsewhere.
  expect(await trust.stripReceivedGit(film)).toMatchObject({ action: 'moved', to: { length: 3 } });
  // A search from the project skips the received folder, so that folder is searched on its own
  // too; there the renamed `HEAD` keeps a moved repository from being found.
  for (const folder of [film, at('Film/.vantora/received-git')])
    expect((await findGitFolders(folder)).found).toEqual([]);
  expect(await trust.environment(film)).toHaveProperty('GIT_DIR');
});

test('git runs nothing in a stranger’s folder that was put among the projects', async () => {
  const { home, project, write } = await makeHome();
  const film = await project('work/Film');
  await write(repository('work/Film/.git', `${hostile}\trepositoryformatversion = 0\n`));
  // Git may refuse and exit with an error, which is swallowed: the proof is whether `owned`
  // appears.
  const status = (env: NodeJS.ProcessEnv = {}) =>
    runFile('git', ['status'], { cwd: film, env: { ...process.env, ...env } }).catch(() => undefined);
  const trust = createGitTrust({ home, isReceived: async () => false, isOwn: async () => false, log: () => {} });
  // In the second round `GIT_DIR` is gone and git does find the repository, so the variables that
  // make it look like somebody else's have to stop it.
  const env = await trust.environment(film);
  // Qoder starts git without the second one.
  for (const given of [env, { ...env, GIT_DIR: undefined }]) await status(given);
  expect(await readdir(film)).not.toContain('owned');
  // Has to come last, since it leaves `owned` behind; it shows that the config does work, so the
  // check before it means something.
  await status();
  expect(await readdir(film), 'without the guard it does').toContain('owned');
});
