/*
 * Defines the rows of the "@" menu and turns media, library files and paths into them. A row is
 * either a thing with a reference, a tool or an action, and its kind decides which fields may be
 * read. When a row is drawn, rowLook finds its icon, picture or video; mentionPeek builds on that
 * result to describe the larger preview. Both need the prompt's place, since pillFace resolves
 * references against it.
 */
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { LibraryFile } from '@vantora/studio-contracts/media/importRecords.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { kindIcons, kindNouns, pillFace } from '../prompt/pillFace.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { isReadable, type Peek } from '../strip/MediaPeek.tsx';
import type { Tool } from '../tools/composerTools.ts';

/** What is reported when it is picked. */
type ThingKind =
  | 'media'
  | 'library'
  | 'file'
  | 'project'
  | 'repo'
  | 'moment'
  | 'template'
  | 'inspiration'
  | 'catalog'
  | 'style'
  | 'voice'
  | 'avatar'
  | 'brand_kit';

/** A row of the "@" menu. Nearly all stand for a reference, which is what their pill will hold. */
export type MentionRow = { name: string; trailing: string } & (
  | {
      /**
       * This can differ from the type in the reference: media rows and file rows both hold a
       * reference of type "file".
       */
      kind: ThingKind;
      reference: PromptReference;
      example?: boolean;
      /** To be heard. */
      voice?: Voice;
      /** Of an avatar; from two on, one of them is picked. */
      looks?: number;
    }
  | { kind: 'tool'; tool: Tool }
  /** "mac": files of this computer. */
  | { kind: 'action'; action: 'mac' | 'repo' | 'projects' | 'import' | 'avatar' | 'voice' | 'key' }
);

export function mediaRow({ durationSeconds, kind, name, path }: ListedMedia): MentionRow {
  // The duration may be null in the record, while the reference takes a number or undefined.
  const reference: PromptReference = { t: 'file', path, name, kind, seconds: durationSeconds ?? undefined };
  // Where there is no duration to show, the noun for the kind stands in its place.
  return { kind: 'media', name, trailing: clockDuration(durationSeconds) ?? kindNouns[kind], reference };
}

export function libraryRow({ durationSeconds, kind, name, sha }: LibraryFile): MentionRow {
  // A library file is named by its sha, where project media is named by its path.
  const reference: PromptReference = { t: 'library', sha, name, kind, seconds: durationSeconds ?? undefined };
  return { kind: 'library', name, trailing: clockDuration(durationSeconds) ?? kindNouns[kind], reference };
}

export function fileRow(path: string): MentionRow {
  const name = path.slice(path.lastIndexOf('/') + 1);
  // "scenes/intro/title.html" gives the folder "scenes/intro". For "title.html" lastIndexOf is -1,
  // and without Math.max the slice would end one before the last character and return "title.htm"
  // as the folder.
  const folder = path.slice(0, Math.max(0, path.lastIndexOf('/')));
  return { kind: 'file', name, trailing: folder, reference: { t: 'file', path, name, kind: 'other' } };
}

const actionIcons = {
  ...{ mac: 'upload', repo: 'folder', projects: 'grid', import: 'folder', avatar: 'plus' },
  ...{ voice: 'microphone', key: 'lock' },
} as const satisfies Record<string, IconName>;
/**
 * Kinds left out here get the "film" icon in rowLook, unless their reference resolves to a file,
 * whose own kind then decides.
 */
const thingIcons: Partial<Record<ThingKind, IconName>> = {
  template: 'catalog',
  style: 'palette',
  voice: 'wave',
  avatar: 'person',
};

/** Pictures are looked for only when a row is drawn: a menu knows thousands. */
export function rowLook(
  row: MentionRow,
  place: PromptPlace,
): { icon: IconName; picture?: string | undefined; video?: string | undefined } {
  if (row.kind === 'tool') return { icon: row.tool.icon };
  if (row.kind === 'action') return { icon: actionIcons[row.action] };
  const { file, picture } = pillFace(row.reference, place);
  return {
    picture,
    video: file?.kind === 'video' ? file.src : undefined,
    icon: file ? kindIcons[file.kind] : (thingIcons[row.kind] ?? 'film'),
  };
}

export function mentionPeek(row: MentionRow | undefined, place: PromptPlace): Peek | undefined {
  if (!row || row.kind === 'action' || row.kind === 'repo' || row.kind === 'voice') return undefined;
  // The later returns spread this first and then override single fields, so their order matters.
  const peek = { title: row.name, line: row.trailing, ...rowLook(row, place) };
  // The reason a tool cannot be used takes precedence over its usual line.
  if (row.kind === 'tool') return { ...peek, line: row.tool.why ?? row.tool.line };
  const { reference } = row;
  if (reference.t === 'moment' || reference.t === 'inspiration') return { ...peek, video: reference.clip };
  if (reference.t === 'template') return { ...peek, video: reference.video };
  if (reference.t === 'catalog') return { ...peek, piece: reference.name };
  if (reference.t === 'project') {
    // The reference knows only a path, so the id is looked up among the recent projects; if the
    // project is not there, film stays undefined.
    const project = recentProjects().find(({ path }) => path === reference.path);
    return { ...peek, film: project && { projectId: project.id } };
  }
  if (reference.t !== 'file' && reference.t !== 'library') return peek;
  // Only file and library references get this far. The "!" relies on pillFace giving a file for
  // both; without one, the destructuring throws.
  const { kind, path, src } = pillFace(reference, place).file!;
  // Film and sound need an open project and a path. With both, "scenes/intro.HTML" becomes a
  // scene, as the test ignores case, and an audio file gets its sound.
  return {
    ...peek,
    film: place.project && path && /\.html?$/i.test(path) ? { projectId: place.project.id, scene: path } : undefined,
    line: reference.t === 'library' ? 'In your Library' : (path ?? ''),
    // The preview's address answers a page with what plays it, not with what was written.
    text: isReadable(row.name) && !/\.html?$/i.test(row.name) ? src : undefined,
    sound: kind === 'audio' && place.project && path ? { projectId: place.project.id, path } : undefined,
  };
}
