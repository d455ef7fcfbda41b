/*
 * Turns a reference from the prompt into the facts that a pill is drawn from, without drawing
 * anything. pillFace chooses by the reference's type; files go through fileFace, and slots through
 * slotFace, which calls fileFace again for a slot that holds a file. For pills that play
 * something, ideaOf both gives the clip and decides whether they can be pressed, so the two agree.
 * pillNumbers then needs the faces of the whole text at once, because a number depends on the
 * files before it.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { smallPicturesOf } from '../../media/mediaPicture.ts';
import { heldAddress } from '../draft/fileCopies.ts';
import type { Idea } from '../../frame/hosts/hosts.ts';
import { neighbour } from '../neighbours.ts';
import { isCaptionLook, pillKeyOf, referenceExample } from '../references/promptReference.ts';
import type { BrandReference, PromptReference, Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { slotTips } from '../slots/slots.data.ts';
import { assetKindOf, choiceOf, gapOf, GAP_PREFIX, holdsFile, takesFiles } from '../slots/slotWords.ts';
import type { PromptPlace } from './promptPlace.ts';

/** How a pill shows. */
export interface PillFace {
  /**
   * Faces with the same key share one number and light up together.
   */
  key: string;
  name: string;
  title: string;
  /** Before the name. */
  lead?: string | undefined;
  picture?: string | undefined;
  /** In the place of a picture. */
  swatch?: { letters: string; colour?: string | undefined } | undefined;
  /** Empty: it waits to be filled. Coming: its file is being copied. */
  tone?: 'empty' | 'coming' | undefined;
  /**
   * Makes the pill a button, and keeps its presses and keys from the editor.
   */
  pressable?: boolean;
  dropdown?: boolean;
  /** It stands for a file or folder: it has a number, a tile in the strip and a button that takes it out. */
  file?: PillFile | undefined;
}

export interface PillFile {
  kind: MediaKind | 'project' | 'repo' | 'folder' | 'brand' | 'catalog';
  /** In the project, once it is there. */
  path?: ProjectPath | undefined;
  /** Where the page can read it. */
  src?: string | undefined;
  seconds?: number | undefined;
  /** Of a folder: how many things are in it. */
  entries?: number | undefined;
  brand?: BrandReference | undefined;
}

export const kindIcons: Record<PillFile['kind'], IconName> = {
  video: 'film',
  audio: 'music',
  image: 'image',
  font: 'font',
  other: 'file',
  project: 'project',
  repo: 'branch',
  folder: 'folder',
  brand: 'palette',
  catalog: 'catalog',
};

export const kindNouns: Record<PillFile['kind'], string> = {
  video: 'Video',
  audio: 'Sound',
  image: 'Picture',
  font: 'Font',
  other: 'File',
  project: 'Film',
  repo: 'Repository',
  folder: 'Folder',
  brand: 'Brand',
  catalog: 'Catalog',
};

export function pillFace(reference: PromptReference, place: PromptPlace): PillFace {
  const key = pillKeyOf(reference);
  // The title is the name unless a case gives its own; what is in `more` comes last and wins.
  const face = (name: string, more: Partial<PillFace> = {}): PillFace => ({ key, name, title: name, ...more });
  switch (reference.t) {
    case 'file': {
      const { copy, name, path } = reference;
      // Without a project there is nothing to copy into yet, so a held file shows no "coming"
      // tone.
      const isComing = copy !== undefined && place.project !== null;
      const title = isComing ? `${name} is being added` : path || name;
      return face(name, {
        title,
        tone: isComing ? 'coming' : undefined,
        pressable: reference.kind === 'video' || (/^(?:image|audio)$/.test(reference.kind) && !copy),
        ...fileFace(reference, place),
      });
    }
    case 'library': {
      const { kind, name, seconds, sha } = reference;
      const src = `/library/${sha}`;
      // Only an image serves as its own picture. A video gives just its src, from which the pill
      // gets a still.
      return face(name, {
        picture: kind === 'image' ? src : undefined,
        pressable: kind === 'video',
        file: { kind, src, seconds },
      });
    }
    case 'project': {
      // A project that is not in the recent list still shows by the name in its token, without a
      // picture or a length.
      const project = recentProjects().find(({ path }) => path === reference.path);
      const file = { kind: 'project' as const, seconds: project?.durationSeconds };
      return face(reference.name, { picture: project && posterAddress(project), file });
    }
    case 'repo':
      return face(reference.name, { title: reference.path, file: { kind: 'repo' } });
    case 'folder':
      return face(reference.name, { title: reference.path, file: { kind: 'folder', entries: reference.entries } });
    case 'catalog':
      // A pill prefers a swatch to a picture, so a caption look shows "Aa" even when it has a
      // still.
      return face(reference.title, {
        picture: reference.still,
        swatch: isCaptionLook(reference) ? { letters: 'Aa' } : undefined,
        file: { kind: 'catalog' },
      });
    case 'brand': {
      const { brand, name } = reference;
      const swatch = { letters: name.charAt(0).toUpperCase(), colour: brand?.accent };
      // What was put together for one request is kept nowhere.
      const isKept = brand !== undefined && brand.id !== 'custom';
      // Pressing needs both a kept brand and the brandKits neighbour; without either, the pill
      // only shows.
      return face(name, {
        swatch,
        pressable: isKept && neighbour('brandKits') !== undefined,
        file: { kind: 'brand', brand },
      });
    }
    case 'film': {
      const { from, name = 'Film', to } = reference;
      // Both ends are needed for a stretch. They are compared with undefined because a stretch may
      // start at 0.
      const stretch = from === undefined || to === undefined ? '' : `, ${filmTime(from)} to ${filmTime(to)}`;
      return face(name + stretch, { pressable: plays(reference) });
    }
    case 'quote':
      return face(`“${reference.text}”`, { title: `${reference.text} (${reference.file})` });
    case 'voice':
      return face(reference.name, { lead: 'Voice' });
    case 'avatar':
      return face(reference.name, { lead: 'Avatar', picture: reference.face });
    case 'video':
    case 'ability':
      return face(reference.name);
    case 'skill':
      return face(`/${reference.name}`);
    case 'sequence':
      // With no blocks this reads "0 moments" and has no picture.
      return face(`${reference.blocks.length} moments`, { picture: reference.blocks[0]?.moment.still });
    case 'moment':
    case 'inspiration':
    case 'style':
      return face(reference.name, { picture: reference.still, pressable: plays(reference) });
    case 'template':
      return face(reference.title, { picture: reference.poster, pressable: plays(reference) });
    case 'viral-template': {
      // An id without an example is shown as the name itself, and as ideaOf finds no clip either,
      // the pill cannot be pressed.
      const { name = reference.id, still } = referenceExample(reference.id) ?? {};
      return face(name, { picture: still, pressable: plays(reference) });
    }
    case 'slot':
      // slotFace leaves the key out, since a slot's own key field is not the key of its pill.
      return { key, pressable: true, ...slotFace(reference, place) };
  }
}

/**
 * What fileFace needs, whether it comes from a file reference or from a filled slot.
 */
interface Held {
  path: ProjectPath;
  kind: MediaKind;
  copy?: string | undefined;
  seconds?: number | undefined;
}

function fileFace({ copy, kind, path, seconds }: Held, { fileAddress, project }: PromptPlace) {
  // While a copy is under way the file is read from where it is held, because its path in the
  // project does not lead to it yet.
  const src = copy ? heldAddress(copy) : fileAddress(path);
  const media = { path, kind, modifiedAtMs: 0, durationSeconds: seconds ?? null };
  // Small pictures are asked for only when a project is open and the file is in it. Without one,
  // an image falls back to its whole file, and other kinds have no picture here.
  const [small] = project && !copy ? smallPicturesOf(project.id, media) : [];
  return {
    picture: small ?? (kind === 'image' ? src : undefined),
    file: { kind, path: path || undefined, src, seconds },
  };
}

function slotFace(slot: Slot, place: PromptPlace): Omit<PillFace, 'key'> {
  // Only the first path counts. A slot without paths gets an empty one, which fileFace turns into
  // undefined.
  const { copy, key, label, paths: [path = ''] = [], v } = slot;
  const says = (name: string) => ({ name, title: name });
  const empty = (name: string) => ({ ...says(name), tone: 'empty' as const });
  // Stays falsy while the slot has no value, and both uses below rely on that. The kind of a held
  // file is told from its name in v.
  const filled = v && { ...says(v), ...(holdsFile(slot) && fileFace({ copy, path, kind: kindOf(v) }, place)) };
  const gap = gapOf(slot);
  // A slot that is no gap shows its value, or its label in the empty tone. The label goes before
  // the value only for an asset.
  if (!gap)
    return filled
      ? { lead: assetKindOf(slot) && label, ...filled }
      : { ...empty(label), title: slotTips[key] ?? label };
  const choice = choiceOf(slot);
  const frame = { lead: key === `${GAP_PREFIX}other` ? undefined : gap.name, dropdown: true };
  // The title comes after the spread, or the one from `empty` would replace it.
  if (!choice) return { ...frame, ...empty('needs your pick'), title: 'Pick one to go on' };
  if (!choice.input) return { ...frame, ...says(choice.label) };
  // A choice that asks for input waits until v is there: one that takes files reads "add a photo",
  // others show their placeholder.
  return { ...frame, ...(filled || empty(takesFiles(slot) ? 'add a photo' : choice.input.placeholder)) };
}

const plays = (reference: PromptReference) => ideaOf(reference) !== undefined;

/** What a pill plays when it is pressed. */
export function ideaOf(reference: PromptReference): Idea | undefined {
  // Without a clip there is no idea, and so `plays` is false for that reference.
  const idea = (name: string, details: string, clip: string | undefined, still: string | undefined) =>
    clip ? { key: pillKeyOf(reference), name, details, clip, still } : undefined;
  if (reference.t === 'moment') {
    const { by = '', clip, formatSkill, name, still } = reference;
    const moment = idea(name, by, clip, still);
    // The formats are tall, but for this one.
    const isTall = formatSkill !== undefined && formatSkill !== 'camera-3d-captions';
    // A moment with a formatSkill gets 9 / 16, that is 0.5625, except for "camera-3d-captions";
    // that one, and a moment without a formatSkill, leave the shape open.
    return moment && { ...moment, shape: isTall ? 9 / 16 : undefined };
  }
  // A style that has a look passes all the tests below as well and ends as undefined.
  if (reference.t === 'style' && !reference.look) return idea(reference.name, 'Style', reference.clip, reference.still);
  if (reference.t === 'template')
    return idea(reference.title, reference.section ?? '', reference.video, reference.poster);
  if (reference.t === 'inspiration') return idea(reference.name, reference.url ?? '', reference.clip, reference.still);
  const example = reference.t === 'viral-template' ? referenceExample(reference.id) : undefined;
  return example && idea(example.name, 'Reference video', example.clip, example.still);
}

/** Files are numbered in the order of the text; a file that is named twice keeps its number. */
export function pillNumbers(faces: readonly PillFace[]): ReadonlyMap<string, number> {
  // A Set keeps the place of the first mention: files a, b, a give a 1 and b 2. Faces without a
  // file are left out before counting and leave no holes.
  const keys = new Set(faces.filter(({ file }) => file).map(({ key }) => key));
  return new Map([...keys].map((key, place) => [key, place + 1]));
}
