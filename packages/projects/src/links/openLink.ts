import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';

import type { AppLink, ProjectLink, ShareLink } from './appLinks.ts';

export interface OpeningProgress {
  name: string;
  /** "downloading", a phase of the import, "done" or "failed". */
  phase: string;
  fraction?: number;
}

export interface ImportHearers {
  onBytes: (received: number, total: number) => void;
  onPhase: (phase: string, fraction?: number) => void;
}

interface OpenLinkParts {
  read: (text: string) => AppLink;
  /** Any web page can hold such a link: only the person's yes in a window of the system downloads anything. */
  confirm: (link: ProjectLink) => Promise<boolean>;
  importProject: (link: ProjectLink, hearers: ImportHearers) => Promise<Folder>;
  /** Shows what somebody shares; the person then chooses there. */
  openShare: (share: ShareLink) => Promise<unknown>;
  report: (progress: OpeningProgress) => void;
}

const refusals: Record<string, string> = {
  host: 'This link leads to a place from which Vantora opens no projects.',
  'too-large': 'The project of this link is too large to open.',
};

/** Opens a link of the app's own. Answers the project to show, if there is one; a `Refusal` is for the person. */
export function createLinkOpener({ read, confirm, importProject, openShare, report }: OpenLinkParts) {
  const opening = new Set<string>();

  async function bringIn(link: ProjectLink): Promise<Folder> {
    const { name } = link;
    let percent = 0;
    const onPhase = (phase: string, fraction?: number) =>
      report({ name, phase, ...(fraction !== undefined && { fraction }) });
    const onBytes = (received: number, total: number) => {
      const now = Math.floor((received / total) * 100);
      if (now !== percent) onPhase('downloading', received / total);
      percent = now;
    };
    onPhase('downloading', 0);
    try {
      const project = await importProject(link, { onBytes, onPhase });
      onPhase('done');
      return project;
    } catch (failure) {
      onPhase('failed');
      throw failure;
    }
  }

  return async (text: string): Promise<Folder | undefined> => {
    const routed = read(text);
    if (routed.kind === 'refused') {
      noteGuardRefusal('link', routed.reason);
      // The log keeps the reason; the link itself may hold a secret.
      const cause = new Error(`The link is refused: ${routed.reason}`);
      throw new Refusal(refusals[routed.reason] ?? 'This link is damaged. Ask for a new one.', { cause });
    }
    if (routed.kind === 'share') await openShare(routed.share);
    if (routed.kind !== 'project' || opening.has(routed.link.sha256)) return undefined;
    const { link } = routed;
    opening.add(link.sha256);
    try {
      return (await confirm(link)) ? await bringIn(link) : undefined;
    } finally {
      opening.delete(link.sha256);
    }
  };
}
