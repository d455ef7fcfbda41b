import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { PaletteCommand } from '../screens/appParts.ts';

export type PaletteItem = { id: string } & (
  | { kind: 'project'; project: RecentProject }
  | { kind: 'command'; command: PaletteCommand }
);

export interface PaletteSection {
  title: string;
  items: PaletteItem[];
  /** The keys that lead to it. */
  hint?: string;
  /** Matches that are not shown. */
  more?: number;
}

interface PaletteInput {
  query: string;
  /** Newest first. */
  projects: RecentProject[];
  commands: PaletteCommand[];
  inProject: boolean;
  /** False in a browser tab, which has no file pickers and keeps Ctrl+Tab for itself. */
  inWindow: boolean;
}

const listedRows = 7;
const matchedRows = 12;

export function paletteSections({ query, projects, commands, inProject, inWindow }: PaletteInput): PaletteSection[] {
  const words = query.trim().toLowerCase();
  const matches = (text: string) => text.toLowerCase().includes(words);
  const matching = words
    ? projects.filter(({ name, path }) => matches(name) || matches(folderLabel(path)))
    : projects.filter(({ archived }) => !archived);
  const shown = matching.slice(0, words ? matchedRows : listedRows);
  const offered = commands.filter(
    ({ label, onlyInProject, onlyInWindow }) =>
      matches(label) && (inProject || !onlyInProject) && (inWindow || !onlyInWindow),
  );

  const sections: PaletteSection[] = [
    {
      title: words ? 'Projects' : 'Recent projects',
      items: shown.map((project) => ({ id: `palette-${project.id}`, kind: 'project', project })),
      ...(words ? { more: matching.length - shown.length } : inWindow && { hint: 'ctrl+Tab' }),
    },
    ...(['Quick actions', 'Settings'] as const).map((title) => ({
      title,
      items: offered
        .filter(({ section }) => section === title)
        .map((command): PaletteItem => ({ id: `palette-${command.id}`, kind: 'command', command })),
    })),
  ];
  return sections.filter(({ items }) => items.length > 0);
}

/** The folder that the project lies in; two projects may have one name. */
export function folderLabel(path: string): string {
  return path.split(/[\\/]/).slice(-3, -1).join('/');
}
