import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { lstat, readdir, realpath, rename, stat } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { delimiter, dirname, isAbsolute, join } from 'node:path';

import { type GitSearch, RECEIVED_GIT_FOLDER, findGitFolders, isDotGit, smallText } from './findGitFolders.ts';

export interface GitTrustParts {
  /** Whether a file came with the project from somebody else: in a share, an archive or a link. */
  isReceived: (project: string, path: string) => Promise<boolean>;
  /** The app has made the project's folder. One that was added, or put among the projects, may be a download. */
  isOwn: (project: string) => Promise<boolean>;
  log: (line: string) => void;
  home?: string;
}

export type StripResult = { action: 'moved'; to: string[] } | { action: 'kept'; reason: string } | { action?: never };

/** Through these, git can be made to run a command or to read another folder. */
const COMMAND_PARTS = ['config', 'config.worktree', 'hooks', 'commondir', 'info'];
/** Every line that `git init` and `git clone` write, and a person's name. */
const plainSetting =
  /^\s*(?:[#;].*|\[(?:core|user|(?:remote|branch) "[^"]*")\]|(?:repositoryformatversion|filemode|bare|logallrefupdates|ignorecase|precomposeunicode|symlinks|name|email|fetch|merge|remote)\s*=[^\\]*|url\s*=\s*(?:https:\/\/|git@|ssh:\/\/)\w[^\\]*)?$/i;
/**
 * Some agents take `GIT_DIR` away from the git that they start, and a script can. Then git still takes every repository for
 * somebody else's, and refuses it.
 */
const asForeign = {
  GIT_TEST_ASSUME_DIFFERENT_OWNER: '1',
  GIT_CONFIG_COUNT: '1',
  GIT_CONFIG_KEY_0: 'safe.directory',
  GIT_CONFIG_VALUE_0: '',
};
const mostKept = 100;
/** A folder that changed so lately may change again under the same time. */
const settledMs = 2000;

/**
 * Agents run git in projects, and git runs what a repository's folder tells it to. So it is let in only where the person
 * has a repository of their own.
 */
export function createGitTrust({ isReceived, isOwn, log, home = homedir() }: GitTrustParts) {
  /** Folders without a repository, for as long as nothing in them changes. */
  const empty = new Map<string, GitSearch>();
  const nowhere = join(tmpdir(), `vantora-no-git-${randomUUID()}`);

  async function search(folder: string): Promise<GitSearch> {
    const known = empty.get(folder);
    if (known && (await isUnchanged(known))) return known;
    empty.delete(folder);
    const found = await findGitFolders(folder);
    const settledAt = BigInt(Date.now() - settledMs) * 1_000_000n;
    if (found.isWhole && !found.found.length && [...found.stamps.values()].every((stamp) => stamp < settledAt)) {
      if (empty.size >= mostKept) empty.delete(empty.keys().next().value!);
      empty.set(folder, found);
    }
    return found;
  }

  async function cameFromElsewhere(project: string, way: string) {
    const paths = [way, ...['HEAD', ...COMMAND_PARTS].map((part) => (way ? `${way}/${part}` : part))].filter(Boolean);
    return (await Promise.all(paths.map((path) => isReceived(project, path)))).includes(true);
  }

  /** Moves git folders that arrived from elsewhere out of git's reach. Never fails: what is not sure is `kept`. */
  async function stripReceivedGit(project: string): Promise<StripResult> {
    const keep = (way: string, reason: string): StripResult => {
      log(`[received-git] left ${way || '.'} in ${project}: ${reason}`);
      return { action: 'kept', reason };
    };
    try {
      const { found, isWhole } = await search(project);
      const isForeign = (found.length > 0 || !isWhole) && !(await isOwn(project));
      let kept = isForeign && !isWhole ? keep('', 'it could not be checked or moved') : undefined;
      const to: string[] = [];
      for (const way of found) {
        const path = join(project, way);
        if (!(await cameFromElsewhere(project, way))) {
          // It may be all of the person's work on a film, so it stays where it is.
          if (isForeign && !(await runsNothing(path)))
            kept = keep(way, 'the app did not make this folder, and it can make git run commands');
        } else if (!way || (await lstat(path)).isSymbolicLink()) {
          kept = keep(way, `${way || '.'} sits under a link or outside the project`);
        } else {
          to.push(await moveAside(project, path));
          log(
            `[received-git] moved ${way} in ${project} to ${to.at(-1)}: it arrived in an import, so git must not honour it`,
          );
        }
      }
      return kept ?? (to.length ? { action: 'moved', to } : {});
    } catch (failure) {
      noteError(failure, 'receivedGit');
      return { action: 'kept', reason: 'it could not be checked or moved' };
    }
  }

  /** A repository of the whole home folder is nobody's project. What cannot be searched has none. */
  async function gitAllowed(folder: string): Promise<boolean> {
    if (!isAbsolute(folder)) return true;
    const [real, top] = await Promise.all([realOf(folder), realOf(home)]);
    for (let at = real; at !== top && at !== dirname(at); at = dirname(at)) {
      const around = join(at, '.git');
      // A download may bring the folder around a project too.
      if (await isDotGit(around)) return (await isOwn(folder)) || runsNothing(around);
    }
    return real === top ? isDotGit(join(real, '.git')) : (await search(folder)).found.length > 0;
  }

  return {
    stripReceivedGit,

    /** Every folder is searched anew. */
    forget() {
      const forgotten = empty.size;
      empty.clear();
      return { forgotten };
    },

    /** What an agent that works in the project gets beside its environment. */
    async environment(project: string): Promise<NodeJS.ProcessEnv> {
      const isAllowed = (await stripReceivedGit(project)).action !== 'kept' && (await gitAllowed(project));
      const ceilings = new Set([home, await realOf(home)]);
      return {
        GIT_CEILING_DIRECTORIES: [...ceilings].join(delimiter),
        ...(!isAllowed && { ...asForeign, GIT_DIR: nowhere }),
      };
    },
  };
}

const realOf = (path: string) => realpath(path).catch(() => path);

async function isUnchanged({ stamps }: GitSearch): Promise<boolean> {
  const looks = [...stamps].map(async ([folder, stamp]) => (await stat(folder, { bigint: true })).ctimeNs === stamp);
  return (await Promise.all(looks).catch(() => [false])).every(Boolean);
}

/** Without its `HEAD` it is no repository, also to a git that is started inside it. */
async function moveAside(project: string, path: string): Promise<string> {
  const to = join(await mkdirInside(project, RECEIVED_GIT_FOLDER), `git-${randomUUID().slice(0, 8)}`);
  await rename(path, to);
  await unlessMissing(rename(join(to, 'HEAD'), join(to, 'HEAD.received')));
  return to;
}

async function runsNothing(gitDir: string): Promise<boolean> {
  if (!(await lstat(gitDir)).isDirectory()) return false;
  const [names, hooks] = await Promise.all([readdir(gitDir), unlessMissing(readdir(join(gitDir, 'hooks')), [])]);
  if (names.some((name) => ['commondir', 'config.worktree', 'modules'].includes(name.toLowerCase()))) return false;
  const config = await smallText(join(gitDir, 'config'));
  const isPlain = config?.split(/\r?\n/).every((line) => plainSetting.test(line)) ?? false;
  return isPlain && hooks.every((name) => name.endsWith('.sample'));
}
