/*
 * Gathers the rows that the "@" menu offers, from the desktop bridge, the project's own address,
 * the neighbours and the picks stored earlier. The hook has `askSources` start the requests after
 * the menu has had a frame to appear, and each answer lands by itself in a small shared store. The
 * hook reads that store back, merges the project's media with the library, and adds what needs no
 * request: recent projects, brand kits, tools and files already named in the prompt. Failures
 * become values of the store, so one source that fails leaves the others standing.
 */
import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { hiddenFromMedia, isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useEffect, useMemo } from 'react';
import { create } from 'zustand';
import { flagOn } from '../../frame/flags.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { listProjectMedia } from '../../media/projectMedia.ts';
import { neighbour, useChosenKit } from '../neighbours.ts';
import { kindNouns } from '../prompt/pillFace.ts';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import { referencesOf } from '../references/promptReference.ts';
import type { Tool } from '../tools/composerTools.ts';
import type { MentionSources, Source } from './mentionModel.ts';
import { fileRow, libraryRow, mediaRow, type MentionRow } from './mentionRows.ts';
import { momentRow, templateRow } from './searchIdeas.ts';
import { recentRows } from './storedRecents.ts';

/**
 * A name without a value has not answered yet, or failed in a way that the menu passes over.
 */
type Asked = Partial<Record<'styles' | 'media' | 'library' | 'files' | 'catalog' | 'repos', Source>>;

/** What the last menu was told: the next one of the same project shows it at once, and asks again. */
const useAsked = create<{ of: string | undefined; sources: Asked }>(() => ({ of: undefined, sources: {} }));
/**
 * Numbers the rounds of asking. An answer is kept only if its round is still the latest, so files
 * of project A that arrive after project B was asked about are dropped.
 */
let generation = 0;

export function askSources(project: PromptPlace['project']) {
  const mine = ++generation;
  // Empties the store before any answer can land, or the rows of the last project would stand
  // under the new one. For the same project they stay until each is replaced.
  if (useAsked.getState().of !== project?.id) useAsked.setState({ of: project?.id, sources: {} });
  const keep = (name: keyof Asked, source: Source | undefined) => {
    if (mine === generation) useAsked.setState(({ sources }) => ({ sources: { ...sources, [name]: source } }));
  };
  // The catch comes before the write, so a rejected promise still ends in a source: an empty list,
  // a `failed` sentence or undefined, as the caller chooses.
  const ask = (name: keyof Asked, rows: Promise<MentionRow[]>, otherwise: (failure: unknown) => Source | undefined) =>
    void rows.catch(otherwise).then((source) => keep(name, source));

  // A failure gives an empty list and not undefined, because the hook takes a missing library
  // outside a project for one that is still loading.
  ask(
    'library',
    desktop.media.library().then((files) => files.map(libraryRow)),
    () => [],
  );
  if (project) {
    const media = listProjectMedia(project.id).then((files) => files.filter(({ missing }) => !missing).map(mediaRow));
    ask('media', media, () => []);
    ask('files', projectFiles(project.id), () => ({ failed: 'The files of this project could not be listed.' }));
  }
  // Undefined on failure leaves repositories out of the menu altogether, with no sentence about
  // it.
  if (flagOn('desktop-repos')) ask('repos', repositories(project?.path), () => undefined);
  const styles = desktop.styles.list().then((list) =>
    list.map(({ id, name }): MentionRow => {
      return { kind: 'style', name, trailing: 'Style', reference: { t: 'style', id, name } };
    }),
  );
  ask('styles', styles, () => undefined);
  const catalog = neighbour('catalog');
  // Ends the round when there is no catalog, so a source that doesn't depend on it has to be asked
  // for above this line.
  if (!catalog) return;
  const items = catalog.list().then((list) =>
    list.map(({ name, still, title, type }): MentionRow => {
      return { kind: 'catalog', name: title, trailing: type, reference: { t: 'catalog', name, title, type, still } };
    }),
  );
  ask('catalog', items, (failure) => ({ failed: failureSentence(failure, 'The catalog could not be read.') }));
}

/**
 * Throws on a bad status so that `ask` turns it into the `failed` sentence. Media paths are
 * dropped here because `listProjectMedia` supplies the media rows.
 */
async function projectFiles(id: string): Promise<MentionRow[]> {
  const answer = await fetch(projectAddress(id, ''));
  if (!answer.ok) throw new Error(String(answer.status));
  const { files } = (await answer.json()) as ProjectAnswer<''>;
  return files.filter((path) => !isMedia(path) && !hiddenFromMedia(path)).map(fileRow);
}

async function repositories(project: string | undefined): Promise<MentionRow[]> {
  // The folder above tells repositories of the same name apart: "/code/work/site" shows "work".
  // Both kinds of slash are split on, and a path with no folder above shows nothing.
  const rows = (await desktop.repos.list(project)).map(({ name, path }): MentionRow => {
    return {
      kind: 'repo',
      name,
      trailing: path.split(/[\\/]/).at(-2) ?? '',
      reference: { t: 'repo', path, name, origin: 'list' },
    };
  });
  // Offered only where the desktop has a chooser. It counts as a row, so the repositories then
  // appear even when none were listed.
  const choose: MentionRow = { kind: 'action', action: 'repo', name: 'Choose a repository…', trailing: '' };
  return 'choose' in desktop.repos ? [...rows, choose] : rows;
}

/**
 * Loading, failed and missing sources all count as no rows here, so that lists can be merged
 * without waiting for one another.
 */
const rowsOf = (source: Source | undefined): readonly MentionRow[] => (Array.isArray(source) ? source : []);

/** All that "@" can name in a prompt, but for ideas and people. `words`: as they were when the menu opened. */
export function useMentionSources({ project }: PromptPlace, words: string, tools: readonly Tool[]): MentionSources {
  // Taken apart so that the effect depends on two strings: a new project object with the same
  // values doesn't ask again.
  const { id, path } = project ?? {};
  useEffect(() => {
    // The menu stands first, with what is known.
    const frame = requestAnimationFrame(() => setTimeout(askSources, 0, id && path ? { id, path } : null));
    return () => cancelAnimationFrame(frame);
  }, [id, path]);
  // Between a change of project and the next round the store still holds the old one, and this
  // keeps its rows from showing.
  const asked = useAsked(({ of, sources }) => (of === id ? sources : undefined));
  const { projects } = useRecentProjects();
  useChosenKit(path ?? null); // whose colours and logos are among the rows

  const sources = useMemo(() => {
    // Only the catalog and the files say that they are loading; styles and repositories stay out
    // of sight until they have rows.
    const { catalog = 'loading', files = 'loading', library, media, repos, styles } = asked ?? {};
    const own = rowsOf(media);
    // The project's own media win over the library by name: with "logo.png" in both, only the
    // project's row is listed.
    const names = new Set(own.map(({ name }) => name));
    const elsewhere = rowsOf(library).filter(({ name }) => !names.has(name));
    const films = projects
      .filter((other) => other.id !== id && !other.folderGone)
      .map(({ durationSeconds, film, name, path }): MentionRow => {
        const [trailing, example] = [clockDuration(durationSeconds) ?? '', film !== undefined];
        return { kind: 'project', name, trailing, example, reference: { t: 'project', path, name } };
      });
    const open: MentionRow = { kind: 'action', action: 'import', name: 'Open a project folder…', trailing: '' };
    const named = referencesOf(words, 'file').map((reference): MentionRow => {
      return { kind: 'media', name: reference.name, trailing: kindNouns[reference.kind], reference };
    });
    // These are the candidates for the kinds that `rememberPick` keeps: library files, projects,
    // moments and templates. A stored key without a row among them is passed over.
    const lately = flagOn('desktop-at-recents') ? recentRows([...elsewhere, ...films, ...ideaRows()]) : [];
    // Inside a project the media wait for the project's own list, and library rows join whenever
    // they come. The row for opening a folder appears only outside a project with no other project
    // to list.
    return {
      recent: [...named, ...lately],
      media: (id ? media : library) ? [...own, ...elsewhere] : 'loading',
      files: id ? files : undefined,
      projects: films.length === 0 && !id && 'chooseFolder' in desktop.projects ? [open] : films,
      catalog: neighbour('catalog') && catalog,
      styles: rowsOf(styles).length > 0 ? styles : undefined,
      repos: rowsOf(repos).length > 0 ? repos : undefined,
    } satisfies MentionSources;
  }, [asked, id, projects, words]);

  return {
    ...sources,
    brand: brandRows(path ?? null),
    tools: tools.map((tool) => ({ kind: 'tool', name: tool.name, trailing: '', tool })),
  };
}

/** Nothing while the person has no brand kits, or nobody is signed in who could. */
function brandRows(project: string | null): MentionRow[] | undefined {
  // `of` is only shown beside the name; the rest of the kit's entry travels in the reference.
  const rows = (neighbour('brandKits')?.things(project) ?? []).map(({ of, ...brand }): MentionRow => {
    return { kind: 'brand_kit', name: brand.name, trailing: of, reference: { t: 'brand', name: brand.name, brand } };
  });
  return rows.length > 0 ? rows : undefined;
}

/**
 * Used here only to find recent picks again; ideas are not a source of their own in this hook.
 */
function ideaRows(): MentionRow[] {
  const ideas = neighbour('ideas');
  return ideas ? [...ideas.moments().map(momentRow), ...ideas.templates().map(templateRow)] : [];
}
