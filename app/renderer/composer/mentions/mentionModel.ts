import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { MentionRow } from './mentionRows.ts';

export type Scope =
  | 'all'
  | 'ideas'
  | 'catalog'
  | 'media'
  | 'files'
  | 'projects'
  | 'styles'
  | 'tools'
  | 'voices'
  | 'brand'
  | 'repos'
  | 'avatars';

/** Its rows, or why they are not there. A source that is left out is not offered. */
export type Source = readonly MentionRow[] | 'loading' | { failed: string };

export type MentionSources = Partial<Record<Exclude<Scope, 'all'>, Source>> & {
  /** In the prompt already, and picked lately. */
  recent: readonly MentionRow[];
};

/** In the order of the Tab key. */
export const scopeWords: Record<Scope, { tab: string; heading: string; empty: string }> = {
  all: { tab: 'All', heading: 'Recent', empty: 'Nothing to name yet.' },
  media: { tab: 'Media', heading: 'Media', empty: 'No pictures, video or sound yet.' },
  files: { tab: 'Files', heading: 'In this project', empty: 'This project has no other files.' },
  projects: { tab: 'Projects', heading: 'Projects', empty: 'Your other films show up here.' },
  ideas: { tab: 'Ideas', heading: 'Ideas', empty: 'No ideas yet.' },
  catalog: { tab: 'Catalog', heading: 'Catalog', empty: 'The catalog is empty.' },
  styles: { tab: 'Styles', heading: 'Your styles', empty: 'No styles yet.' },
  tools: { tab: 'Tools', heading: 'Tools', empty: 'No tools for this agent.' },
  voices: { tab: 'Voices', heading: 'Voices', empty: 'No voices yet.' },
  brand: { tab: 'Brand', heading: 'Brand', empty: 'No brand kits yet.' },
  repos: { tab: 'Code', heading: 'Code', empty: 'No repositories yet.' },
  avatars: { tab: 'Avatars', heading: 'Avatars', empty: 'No avatars yet.' },
};

const homeHeadings: Partial<Record<Scope, string>> = { media: 'Media library', projects: 'Your projects' };

interface Group {
  own: Scope;
  label: string;
  list: readonly MentionRow[];
  /** Under its rows. */
  note?: string;
  /** The place of its first row among all. */
  first: number;
}

interface Asked {
  scope: Scope;
  query: string;
  home: boolean;
  /** Shows media of this kind alone. */
  kind?: MediaKind | undefined;
  /** The row that stays under the list: mostly the way to the person's own files. */
  foot: MentionRow | null;
}

/** Rows of each group where all groups are shown. */
const FEW = 4;

/** What the "@" menu shows for a query. */
export function mentionModel(sources: MentionSources, { foot, home, kind, query, scope }: Asked) {
  const wanted = query.trim().toLowerCase();
  const matching = (source: Source | undefined) => {
    const rows: readonly MentionRow[] = Array.isArray(source) ? source : [];
    // Ideas are searched where they come from.
    if (!wanted || source === sources.ideas) return rows;
    const found = rows.filter(({ name }) => name.toLowerCase().includes(wanted));
    const begins = ({ name }: MentionRow) => Number(name.toLowerCase().startsWith(wanted));
    return found.toSorted((one, other) => begins(other) - begins(one));
  };
  const scopes = (Object.keys(scopeWords) as Scope[]).filter((one) => one === 'all' || sources[one] !== undefined);
  const lists = new Map(scopes.map((one) => [one, matching(one === 'all' ? sources.recent : sources[one])]));
  const isOfKind = (row: MentionRow, wantedKind = kind) =>
    !wantedKind || ('reference' in row && 'kind' in row.reference && row.reference.kind === wantedKind);

  const groups: Group[] = [];
  const items: MentionRow[] = [];
  for (const own of scope === 'all' ? scopes : [scope]) {
    let list = lists.get(own) ?? [];
    if (scope === 'all')
      list = fewOf(
        list.filter((row) => !items.some((shown) => isSame(shown, row))),
        own,
        wanted,
      );
    else if (own === 'media') list = list.filter((row) => isOfKind(row));
    // Home's grid also tells when each was worked on.
    else if (home && own === 'projects' && !wanted && list.some(({ kind: of }) => of === 'project'))
      list = [seeAll(list), ...list];
    if (list.length === 0) continue;
    const isBare = own === 'projects' && !wanted && list.every((row) => row.kind === 'action');
    groups.push({
      own,
      label: (home && homeHeadings[own]) || scopeWords[own].heading,
      list,
      ...(isBare && { note: scopeWords[own].empty }),
      first: items.length,
    });
    items.push(...list);
  }
  const source = scope === 'all' ? undefined : sources[scope];
  return {
    scopes,
    /** How many rows a scope has for these words; unknown for those that are asked for as they are listed. */
    countOf: (one: Scope) => (one === 'all' || one === 'voices' ? undefined : lists.get(one)!.length),
    hasMedia: (one: MediaKind) => (lists.get('media') ?? []).some((row) => isOfKind(row, one)),
    groups,
    items: foot ? [...items, foot] : items,
    pending:
      source === 'loading' || (scope === 'all' && scopes.some((one) => one !== 'all' && sources[one] === 'loading')),
    failed: typeof source === 'object' && 'failed' in source ? source.failed : undefined,
    // How many voices fit is known only once they are asked for.
    isLive: (one: Scope) =>
      one === 'all' || one === 'voices' || !wanted || lists.get(one)!.length > 0 || sources[one] === 'loading',
  };
}

export type MentionModel = ReturnType<typeof mentionModel>;

const keyOf = (row: MentionRow) => ('reference' in row ? JSON.stringify(row.reference) : row.name);
const isSame = (one: MentionRow, other: MentionRow) => one.name === other.name && keyOf(one) === keyOf(other);

function fewOf(list: readonly MentionRow[], own: Scope, query: string): readonly MentionRow[] {
  const few = list.slice(0, FEW);
  if (own !== 'projects' || query || list.length <= FEW) return few;
  return [...few, seeAll(list)];
}

const seeAll = (projects: readonly MentionRow[]): MentionRow => ({
  kind: 'action',
  action: 'projects',
  name: 'See all projects',
  trailing: String(projects.length),
});
