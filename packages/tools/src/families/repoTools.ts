/*
 * Gives an agent read access to the code folders attached to its chat: list them, read a file or
 * folder, search. Every use looks the attachments up anew from the job table, so a repo that is no
 * longer attached can't be found. Paths go through the repo rules before anything is opened. What
 * is read or found is charged to a budget per job, while facts from git are kept per job and
 * folder and put next to the names.
 */
import { referenced } from '@vantora/runs/runFolders.ts';
import { chatAttachments } from '../chatAttachments.ts';
import { createReadBudget, lineWindow, listRepoFolder, readRepoFile } from '../repos/readRepo.ts';
import { createRepoRules, resolveRepoPath } from '../repos/repoRules.ts';
import { runSearch } from '../repos/runSearch.ts';
import { searchSummary } from '../repos/searchRepo.ts';
import { type ToolFamily, tool } from '../tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { runGit } from '@vantora/system/process/runGit.ts';
import { realpath } from 'node:fs/promises';
import { basename } from 'node:path';
import { z } from 'zod';
import type { JobTable } from '@vantora/runs/jobTable.ts';

interface Repo {
  id: string;
  name: string;
  root: Folder;
}

const gitMs = 3000;
const keptFacts = 100;
const noRepos = 'No repos are attached to this chat. The person can attach one with their next message.';

/** Code of the person's that a film is about: read through the app, never changed, never a folder to work in. */
export function buildRepoTools({ table }: { table: Pick<JobTable, 'all' | 'find'> }): ToolFamily {
  // Made once for the family, so reading and searching draw on the same budget.
  const charge = createReadBudget();
  // Holds promises, not texts, so calls at the same time for one folder share a single run of git.
  const facts = new Map<string, Promise<string>>();

  function reposOf(id: string | undefined): Repo[] {
    const roots = referenced(chatAttachments(table, id), ['repo']);
    // Ids follow the order of the attachments: the first is repo1, the second repo2. Names are
    // only the last part of the path, so two repos can have the same one.
    return roots.map((root, at) => ({ id: `repo${at + 1}`, name: basename(root), root }));
  }

  function find(job: string | undefined, name: string): Repo {
    const repos = reposOf(job);
    // An id wins over a name. With two folders called app, the name finds the first, and the
    // second is reached only by its id.
    const repo = repos.find(({ id }) => id === name) ?? repos.find((one) => one.name === name);
    if (!repo) throw new Refusal(repos.length ? `No repo ${JSON.stringify(name)}. repo_list names them.` : noRepos);
    return repo;
  }

  function gitFacts(job: string, root: Folder): Promise<string> {
    // The job is part of the key, so another chat job reads git afresh, while within one job the
    // branch and commit stay as first read for as long as the entry is kept.
    const key = `${job} ${root}`;
    const known = facts.get(key) ?? readGitFacts(root);
    facts.set(key, known);
    // A Map lists its keys in the order they were first set, so the oldest entries go until 100
    // are left. Setting a known key again doesn't move it; one just added stands last and stays.
    for (const oldest of facts.keys()) if (facts.size > keptFacts) facts.delete(oldest);
    return known;
  }
  const headingOf = async ({ name, root }: Repo, path: string, job: string) => {
    const told = await gitFacts(job, root);
    return `${name}/${path}${told && ` (${told})`}`;
  };

  const repo = z.string().min(1).describe('From repo_list');
  return {
    about:
      'Where the person has attached code to this chat, read it with repo_list, repo_search and repo_read to get facts, names and looks right; it is material for the film and is never changed.',
    // Offered while no code is attached too: a chat's agent asks for its tools once, before the first request.
    isOffered: () => flagOn('desktop-repos'),
    tools: [
      tool({
        name: 'repo_list',
        teaches: 'The repos attached to this chat.',
        input: {},
        async use(_input, { job = '' }) {
          const repos = reposOf(job);
          if (!repos.length) return noRepos;
          // The git facts of all repos are read side by side, and Promise.all keeps the order of
          // the attachments.
          const lines = repos.map(async ({ id, name, root }) => {
            const told = await gitFacts(job, root);
            return `${JSON.stringify(name)} (id ${id}${told && `; ${told}`})`;
          });
          return ['The repos attached to this chat:', ...(await Promise.all(lines))].join('\n');
        },
      }),
      tool({
        name: 'repo_read',
        teaches:
          'Read a file or list a folder of an attached repo. For a film about a product begin with its README, then what it looks like: theme files, colours, logo, texts of the first page.',
        input: {
          repo,
          path: z.string().max(1000).default('').describe('Relative to its root; nothing for the root itself'),
          from: z.int().optional().describe('First line'),
          lines: z.int().min(1).optional(),
        },
        async use({ repo: name, path, from, lines }, { job = '' }) {
          const found = find(job, name);
          const rules = createRepoRules(found.root);
          // Both the folder and the file branch work from this resolved place, never from the path
          // as it was given.
          const place = await resolveRepoPath(found.root, path, rules);
          const heading = await headingOf(found, place.parts.join('/'), job);
          if (place.isFolder) {
            const entries = await listRepoFolder(place, rules);
            charge(job, entries.length);
            return `${heading}\n${entries}`;
          }
          const window = lineWindow(await readRepoFile(place), { from, lines });
          charge(job, window.text.length);
          const more = window.to < window.total ? ` Read on from line ${window.to + 1}.` : '';
          return `${heading}\n${window.text}\nLines ${window.from} to ${window.to} of ${window.total}.${more}`;
        },
      }),
      tool({
        name: 'repo_search',
        teaches: 'Find text in an attached repo: names of features, colours, words that users see.',
        input: {
          repo,
          query: z.string().min(1),
          regex: z.boolean().default(false),
          caseSensitive: z.boolean().default(false),
          path: z.string().max(1000).default('').describe('Only in this folder or file'),
        },
        async use({ repo: name, path, ...query }, { job, signal }) {
          const { root } = find(job, name);
          const { parts } = await resolveRepoPath(root, path, createRepoRules(root));
          const found = await runSearch({ ...query, root: await realpath(root), parts }, signal);
          // Counts the found lines with their line breaks, without the summary. A call without a
          // job is charged under the empty name, as in repo_read.
          charge(job ?? '', found.lines.join('\n').length);
          return [...found.lines, searchSummary(found)].join('\n');
        },
      }),
    ],
  };
}

/**
 * Collects branch, commit and origin in one line, or an empty text where the folder isn't the top
 * of a git repository. The headings then simply leave out the brackets.
 */
async function readGitFacts(root: Folder): Promise<string> {
  // A failed or timed-out git command counts as nothing known, so a missing remote doesn't cost
  // the branch and the commit.
  const git = (...args: Parameters<typeof runGit>[1]) =>
    runGit(root, args, { timeoutMs: gitMs }).then(
      ({ stdout }) => stdout.trim(),
      () => '',
    );
  // rev-parse answers in the order of its arguments, one per line: top folder, full hash, full
  // name of the ref. The split below depends on that order.
  const [head, address] = await Promise.all([
    git('rev-parse', '--show-toplevel', 'HEAD', '--symbolic-full-name', 'HEAD'),
    git('config', '--get', 'remote.origin.url'),
  ]);
  const [top = '', hash = '', name = ''] = head.split('\n');
  // git also looks in the folders above, so a folder inside a larger repository would show the
  // facts of that one. Both sides are resolved to real paths, or a symlink would make equal
  // folders look different.
  if (!top || (await realpath(top).catch(() => '')) !== (await realpath(root))) return '';
  // Cuts what stands before the @ in an address with a scheme, where a user name or token may be
  // kept. The short form without :// stays as it is.
  const origin = address.replace(/^([a-z+]+:\/\/)[^/]*@/i, '$1');
  // On a detached HEAD the ref name doesn't start with refs/heads/, so only commit and origin
  // remain. A full answer begins like: branch main, commit 1a2b3c4.
  return [
    name.startsWith('refs/heads/') && `branch ${name.slice('refs/heads/'.length)}`,
    /^[\da-f]{7,}$/.test(hash) && `commit ${hash.slice(0, 7)}`,
    origin && `from ${origin}`,
  ]
    .filter(Boolean)
    .join(', ');
}
