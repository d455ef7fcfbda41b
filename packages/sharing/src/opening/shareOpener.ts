/*
 * Takes a person from a share link to an open project through a row of views: loading, choose,
 * then linking or copying, with failed wherever a step breaks. One opening at a time is held in
 * `current`, with its link, last view, summary and any copy under way. Steps report through
 * `tell`, which drops the views of an opening that is no longer current, so late results of an
 * older link never reach the screen. Calls from outside name the opening by its id and do nothing
 * once it has been replaced.
 */
import type { ShareLink } from '@vantora/projects/links/appLinks.ts';
import type { ShareOpening, WorkCard } from '@vantora/studio-contracts/bridge/areas/shareOpen.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import { explainOpening } from './explainOpening.ts';

/** What a share's link offers. */
export interface ShareSummary extends Omit<Extract<ShareOpening, { at: 'choose' }>, 'at' | 'id' | 'work'> {
  /** The owner's project in the cloud, for whoever may work on it. */
  composition: { spaceId: string; compositionId: string; newerThanVersion: boolean } | null;
}

export interface CopyWish {
  link: ShareLink;
  versionId: string;
  title: string;
  /** Whose it is. */
  from: { owner: string | null; reviewProjectId: string };
  /**
   * Aborted when the opening closes, whether by dismissal or by a newer link.
   */
  signal: AbortSignal;
  onProgress: (fraction: number) => void;
}

export interface ShareOpenerParts {
  readSummary: (link: ShareLink) => Promise<ShareSummary>;
  /** For working on the owner's project itself, in its copy in the cloud. */
  cloud?: SharedProjects | undefined;
  copy: (wish: CopyWish) => Promise<{ projectPath: Folder; files: number; bytes: number }>;
  show: (project: Folder) => Promise<unknown>;
  onChange: (view: ShareOpening | null) => void;
  onLinked: () => void;
  track: typeof track;
}

interface SharedProjects {
  /** Where the person works on it already. "off": nobody can just now. */
  findLinked: (
    spaceId: string,
    compositionId: string,
  ) => Promise<{ at: 'off' | 'none' } | { at: 'linked'; unsent: boolean }>;
  /** Brings it here; what is done in it goes back to the owner. */
  open: (project: {
    spaceId: string;
    compositionId: string;
    reviewProjectId: string;
    owner: string | null;
  }) => Promise<Folder>;
}

interface Opening {
  id: string;
  link: ShareLink;
  view: ShareOpening;
  summary?: ShareSummary;
  /**
   * What `retry` runs. It is removed while a step is under way, so a retry then does nothing.
   */
  again?: () => Promise<void>;
  copying?: AbortController;
  /**
   * Set by the first real choice, so that it is tracked once even if the step is retried or
   * dismissed later.
   */
  hasChosen: boolean;
  /** The person has chosen already, in the list of what is shared with them, to work on it with its owner. */
  fromList: boolean;
}

/** Leads whoever followed a link to a shared project, until it is one of theirs. One link at a time; a newer one wins. */
export function createShareOpener(parts: ShareOpenerParts) {
  const { cloud, onChange, onLinked, readSummary, show, track } = parts;
  let current: Opening | undefined;

  function tell(opening: Opening, view: ShareOpening) {
    if (current !== opening) return;
    opening.view = view;
    onChange(view);
  }

  function close(opening: Opening) {
    // Comes before the check for `current`, so a copy is stopped even if its opening has already
    // been replaced.
    opening.copying?.abort();
    if (current !== opening) return;
    current = undefined;
    onChange(null);
  }

  /** What leads there covers the window before the dialog goes: Home is not seen in between. */
  async function lead(opening: Opening, project: Folder) {
    const shown = show(project);
    close(opening);
    await shown;
  }

  function fail(
    opening: Opening,
    failure: unknown,
    doing: 'read' | 'work' | 'copy',
    again: () => Promise<void>,
  ): string {
    // The summary is missing when the reading itself failed, and then there is no owner to name.
    const { offers, reason, sentence } = explainOpening(failure, doing, opening.summary?.owner);
    console.warn(`[share-open] ${doing} failed:`, reason);
    opening.again = again;
    tell(opening, { at: 'failed', id: opening.id, sentence, offers });
    return reason;
  }

  // Without a handoff id this gives a falsy value, which adds nothing when spread into the tracked
  // fields.
  const handoff = ({ link }: Opening) => link.handoffId && { handoff_id: link.handoffId };

  function noteChoice(opening: Opening, choice: 'linked' | 'copy' | 'dismissed') {
    if (opening.hasChosen) return;
    // A dismissal doesn't count as having chosen, but one that follows a real choice is not
    // tracked at all.
    opening.hasChosen = choice !== 'dismissed';
    const { summary, view } = opening;
    // Reads the view that the person chose from, so this has to run before `work` or `copy` puts
    // up the next one. From any other view the card counts as 'hidden'.
    const work = view.at === 'choose' && view.work ? view.work.at : 'hidden';
    const copy = summary?.copy ? 'ready' : 'none';
    const from = opening.fromList && { from: 'shared_list' };
    track('desktop_share_open_choice', { choice, work_card: work, copy_card: copy, ...from, ...handoff(opening) });
  }

  const noteEnd = (opening: Opening, since: number, fields: Record<string, string | number>) =>
    track('desktop_share_open_done', { ...fields, ...handoff(opening), duration_ms: Date.now() - since });

  async function workCard({ composition, copyOnly }: ShareSummary): Promise<WorkCard | null> {
    if (!cloud || !composition || copyOnly) return null;
    try {
      const linked = await cloud.findLinked(composition.spaceId, composition.compositionId);
      if (linked.at === 'off') return null;
      return linked.at === 'linked' ? linked : { at: 'open', newer: composition.newerThanVersion };
    } catch (failure) {
      console.warn('[share-open] the linked project was not looked up:', (failure as Error).name);
      // A failed lookup costs only the work card; the choice still appears, with the copy if there
      // is one.
      return null;
    }
  }

  async function read(opening: Opening): Promise<void> {
    const { id, link } = opening;
    delete opening.again;
    tell(opening, { at: 'loading', id });
    try {
      const summary = (opening.summary = await readSummary(link));
      const { copy, copyOnly, owner, projectId, space, title, versionLabel } = summary;
      const card = await workCard(summary);
      tell(opening, { at: 'choose', id, projectId, title, owner, space, versionLabel, copyOnly, work: card, copy });
      // At the choice, a retry reads the link afresh.
      opening.again = () => read(opening);
      // Someone who came from the list goes straight on to the work, but only if there is a card
      // for it and the opening wasn't closed or replaced during the reading.
      if (!opening.fromList || !card || current !== opening) return;
      noteChoice(opening, 'linked');
      await work(opening);
    } catch (failure) {
      fail(opening, failure, 'read', () => read(opening));
    }
  }

  async function work(opening: Opening): Promise<void> {
    const since = Date.now();
    const summary = opening.summary!;
    delete opening.again;
    tell(opening, { at: 'linking', id: opening.id, title: summary.title, owner: summary.owner });
    try {
      // Both are present here, because a work card exists only with `cloud` and a composition, and
      // callers check for the card first.
      const { compositionId, spaceId } = summary.composition!;
      const project = await cloud!.open({
        spaceId,
        compositionId,
        reviewProjectId: summary.projectId,
        owner: summary.owner,
      });
      noteEnd(opening, since, { choice: 'linked', outcome: 'ok' });
      onLinked();
      // If the person left meanwhile, the project has still been linked and `onLinked` has been
      // told; it just isn't shown.
      if (current === opening) await lead(opening, project);
    } catch (failure) {
      const reason = fail(opening, failure, 'work', () => work(opening));
      noteEnd(opening, since, { choice: 'linked', outcome: 'failed', reason });
    }
  }

  async function copy(opening: Opening): Promise<void> {
    const since = Date.now();
    const { id, link, summary } = opening;
    const { label, versionId } = summary!.copy!;
    const title = summary!.title || 'Untitled';
    const from = { owner: summary!.owner, reviewProjectId: summary!.projectId };
    // Stored on the opening so that `close` can reach it.
    const { signal } = (opening.copying = new AbortController());
    delete opening.again;
    let percent = 0;
    const report = (fraction: number) => tell(opening, { at: 'copying', id, title, label, fraction });
    const onProgress = (fraction: number) => {
      const now = Math.floor(fraction * 100);
      // A new view goes out only when the whole percent changes: 0.121 and 0.128 both give 12, so
      // the second is skipped.
      if (now !== percent) report(fraction);
      percent = now;
    };
    report(0);
    try {
      const { bytes, files, projectPath } = await parts.copy({ link, versionId, title, from, signal, onProgress });
      noteEnd(opening, since, { choice: 'copy', outcome: 'ok', files, bytes });
      // `lead` closes the opening, which aborts any copy still stored there. With the controller
      // left in place, a failure of `show` afterwards would pass for a cancelled copy in the catch
      // below.
      delete opening.copying;
      // Called off at the very end, the finished project stays but is not opened.
      if (!signal.aborted) await lead(opening, projectPath);
    } catch (failure) {
      // A cancelled copy gets no failed view; it is only tracked as cancelled.
      const reason = signal.aborted ? 'cancelled' : fail(opening, failure, 'copy', () => copy(opening));
      noteEnd(opening, since, { choice: 'copy', outcome: 'failed', reason });
    } finally {
      delete opening.copying;
    }
  }

  const find = (id: unknown) => (current?.id === id ? current : undefined);

  return {
    async open(link: ShareLink, { fromList = false } = {}): Promise<void> {
      // Closing the older opening aborts its copy and sends a null view before the new one starts
      // loading.
      if (current) close(current);
      const id = randomUUID();
      current = { id, link, view: { at: 'loading', id }, hasChosen: false, fromList };
      await read(current);
    },
    current: () => current?.view ?? null,
    async copy(id: unknown, versionId: unknown): Promise<void> {
      const opening = find(id);
      // Copies only from the choice and only the version on offer. A second click finds the view
      // at 'copying' already, since that view is set before the first wait, and is ignored.
      if (opening?.view.at !== 'choose' || !versionId || opening.view.copy?.versionId !== versionId) return;
      noteChoice(opening, 'copy');
      await copy(opening);
    },
    async work(id: unknown): Promise<void> {
      const opening = find(id);
      // The same guard for the work: only from the choice, only with a card, and not for a project
      // that can only be copied.
      if (opening?.view.at !== 'choose' || !opening.view.work || opening.view.copyOnly) return;
      noteChoice(opening, 'linked');
      await work(opening);
    },
    dismiss(id: unknown): void {
      const opening = find(id);
      if (!opening) return;
      // Tracked before closing, while the opening still holds the view that was dismissed.
      noteChoice(opening, 'dismissed');
      close(opening);
    },
    // Resolves without doing anything if the id is outdated or there is no step to repeat.
    retry: async (id: unknown): Promise<void> => find(id)?.again?.(),
  };
}
