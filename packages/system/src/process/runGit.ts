import { devNull } from 'node:os';

import { runFile, type RunOptions } from './runFile.ts';

/**
 * What a repository's own settings could start or reach. It may be a stranger's, and git does as its folder says; what is
 * given here wins over that.
 */
const harmless = {
  'core.fsmonitor': 'false',
  'core.hooksPath': devNull,
  'core.pager': 'cat',
  'core.editor': 'true',
  'core.askPass': '',
  'core.sshCommand': 'false',
  'core.gitProxy': '',
  'credential.helper': '',
  'diff.external': '',
  'gpg.program': 'false',
  'protocol.allow': 'never',
};
const flags = Object.entries(harmless).flatMap(([name, value]) => ['-c', `${name}=${value}`]);
const quiet = { GIT_TERMINAL_PROMPT: '0', GIT_OPTIONAL_LOCKS: '0', GIT_NO_LAZY_FETCH: '1', GIT_EXTERNAL_DIFF: '' };

/** The app's one way to git: it asks of a repository and changes nothing. Filters have names of their own, so nothing that compares files is asked. */
export function runGit(
  repository: string,
  args: readonly ['rev-parse' | 'config', ...string[]],
  options: Omit<RunOptions, 'cwd' | 'env'> = {},
) {
  return runFile('git', [...flags, ...args], { ...options, cwd: repository, env: { ...process.env, ...quiet } });
}
