/*
 * Decides which paths of a repository may be read, in two layers. Fixed name patterns come first,
 * and nothing in the repository can lift them; git's ignore rules follow, loaded folder by folder
 * when a path first needs them. `resolveRepoPath` holds a requested path against both, as written
 * and with its links resolved, and throws a `Refusal` where either says no. A rules object keeps
 * what it has loaded for its whole life, so a changed .gitignore counts only for a new one.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import ignore, { type Ignore } from 'ignore';
import { readFile, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join, relative, sep } from 'node:path';

/** What no agent gets to see, whatever the repository itself says. */
const neverRead: { pattern: RegExp; reason: string }[] = [
  { pattern: /^\.(?:git|hg|svn|jj)$/i, reason: 'it is version control’s own' },
  { pattern: /^\.env(?:\..+)?$/i, reason: 'it may hold secrets' },
  {
    pattern: /^(?:\.ssh|\.aws|\.gnupg|\.kube|\.docker|\.netrc|\.npmrc|\.pypirc|\.git-credentials)$/i,
    reason: 'it may hold secrets',
  },
  { pattern: /^id_(?:rsa|dsa|ecdsa|ed25519)$|\.(?:pem|key|p12|pfx|jks|keystore|kdbx)$/i, reason: 'it may hold a key' },
  { pattern: /^(?:credentials|secrets?)(?:\.(?:json|ya?ml|toml|ini|txt))?$/i, reason: 'it may hold secrets' },
];
/** Open to all, though their names look otherwise. */
const harmless = /^\.env\.(?:example|sample|template)$/i;

/**
 * Judges each name by itself, so an exempt `.env.example` inside `.git` is still refused because
 * of its folder.
 */
export function whyUnreadable(parts: readonly string[]): string | undefined {
  const names = parts.filter((name) => !harmless.test(name));
  return neverRead.find(({ pattern }) => names.some((name) => pattern.test(name)))?.reason;
}

/** The value of "core.excludesFile", with the later file winning, or git's own place for it. */
async function globalExcludes(env: NodeJS.ProcessEnv): Promise<string> {
  const home = env.HOME ?? homedir();
  const config = env.XDG_CONFIG_HOME || join(home, '.config');
  let found = join(config, 'git', 'ignore');
  // The later file overwrites `found`, so this order lets ~/.gitconfig win. A file that cannot be
  // read counts as empty.
  for (const file of [join(config, 'git', 'config'), join(home, '.gitconfig')]) {
    let section = '';
    for (const line of (await readFile(file, 'utf8').catch(() => '')).split('\n')) {
      // A header with a subsection, such as `[core "x"]`, fails the pattern but still resets the
      // section, so its keys are not taken for those of core.
      section =
        /^\s*\[\s*([\w.-]+)\s*\]/.exec(line)?.[1]?.toLowerCase() ?? (line.trim().startsWith('[') ? '' : section);
      const [, value] = /^\s*(?:\[[^\]]*\]\s*)?excludesfile\s*=\s*"?([^"\n#;]+?)"?\s*(?:[#;].*)?$/i.exec(line) ?? [];
      if (section === 'core' && value) found = value.startsWith('~/') ? join(home, value.slice(2)) : value;
    }
  }
  return found;
}

/** Which paths a repository leaves out, as git reads its rules: those of the nearest folder count most. */
export function createRepoRules(root: Folder, env: NodeJS.ProcessEnv = process.env) {
  // Holds promises, not finished rules, so that calls at the same time share one load per folder.
  const known = new Map<string, Promise<Ignore>>();

  function rulesOf(folder: string): Promise<Ignore> {
    const rules = known.get(folder) ?? load(folder);
    known.set(folder, rules);
    return rules;
  }
  async function load(folder: string): Promise<Ignore> {
    const files = [join(root, folder, '.gitignore')];
    // In `ignore` the last matching rule wins, so the machine's own rules go in first and the
    // root's .gitignore can overrule them.
    if (!folder) files.unshift(await globalExcludes(env), join(root, '.git', 'info', 'exclude'));
    const rules = ignore();
    for (const file of files) rules.add(await readFile(file, 'utf8').catch(() => ''));
    return rules;
  }

  /** For one path, whose folders are not left out themselves. */
  async function leavesOut(parts: readonly string[], isFolder: boolean): Promise<boolean> {
    // Works outwards from the nearest folder; the first with a matching rule decides, even if that
    // is a `!` rule. For src/app.ts it asks the rules of src about `app.ts`, then those of the
    // root about `src/app.ts`.
    for (let depth = parts.length - 1; depth >= 0; depth--) {
      const rules = await rulesOf(parts.slice(0, depth).join('/'));
      const { ignored, unignored } = rules.test(parts.slice(depth).join('/') + (isFolder ? '/' : ''));
      if (ignored || unignored) return ignored;
    }
    return false;
  }

  return {
    leavesOut,
    async isLeftOut(parts: readonly string[], isFolder: boolean): Promise<boolean> {
      // Starts at the top because a left-out folder takes its contents with it: for dist/out.js,
      // `dist/` ends the loop before the file is tested.
      for (let length = 1; length <= parts.length; length++)
        if (await leavesOut(parts.slice(0, length), length < parts.length || isFolder)) return true;
      return false;
    },
  };
}

export type RepoRules = ReturnType<typeof createRepoRules>;

export interface RepoPath {
  real: string;
  /** From the repository's root. */
  parts: string[];
  isFolder: boolean;
}

/** Refuses whatever lies outside, is left out, or is nobody's business; also behind a link. */
export async function resolveRepoPath(root: Folder, path: string, rules: RepoRules): Promise<RepoPath> {
  if (isAbsolute(path) || /^[a-z]:/i.test(path))
    throw new Refusal('Give a path inside the repo, relative to its root.');
  const given = path.split(/[/\\]/).filter((part) => part !== '' && part !== '.');
  const refuseUnreadable = (parts: readonly string[]) => {
    const reason = whyUnreadable(parts);
    if (reason) throw new Refusal(`Not readable: ${reason}.`);
  };
  refuseUnreadable(given);
  // The root must be resolved too: if it were itself reached by a link, the real paths below it
  // would seem to lie outside.
  const trueRoot = await realpath(root);
  const real = await unlessMissing(realpath(join(trueRoot, ...given)));
  if (real === undefined) throw new Refusal(`Nothing at ${JSON.stringify(given.join('/'))} in this repo.`);
  const inner = relative(trueRoot, real);
  // Compares with the separator added, so that a file named `..notes` still counts as inside. On
  // Windows, a path on another drive comes back absolute.
  if (inner === '..' || inner.startsWith(`..${sep}`) || isAbsolute(inner))
    throw new Refusal('Not readable: that path leads outside the repo.');
  const parts = inner.split(sep).filter(Boolean);
  refuseUnreadable(parts);
  const isFolder = (await stat(real)).isDirectory();
  // A link can be left out itself or lead to something that is, so both paths are tested. One
  // written with `..` does not name its folders plainly, so the real one stands in.
  for (const each of [parts, given.includes('..') ? parts : given])
    if (await rules.isLeftOut(each, isFolder))
      throw new Refusal("Not readable: the repo's .gitignore leaves that path out.");
  return { real, parts, isFolder };
}
