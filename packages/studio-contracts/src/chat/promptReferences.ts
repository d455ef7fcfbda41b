import type { MediaKind } from '../media/mediaRecord.ts';
import type { Folder, ProjectPath, Seconds } from '../units.ts';

/** A stretch of somebody's film that an agent can make again. */
export interface PromptMoment {
  id: string;
  name: string;
  clip?: string;
  still?: string;
  /** What it does in a film: "opening", "transition", "ending" … */
  role?: string;
  seconds?: Seconds;
  /** Who made it. */
  by?: string;
  /** The notes by which it is made again. */
  bundle?: Record<string, unknown>;
  /** The format that it belongs to. */
  formatSkill?: string;
  /** What moves in it, and how. */
  mechanic?: string;
  /** It marks a beat of a plan. */
  beat?: boolean;
}

export interface PromptTemplate {
  name: string;
  title: string;
  section?: string;
  video?: string;
  poster?: string;
}

/** A saved kit, or with the id "custom" what the person has put together for one request. */
export interface BrandReference {
  id: string;
  name: string;
  accent?: string;
  fonts?: string;
  site?: string;
  /** One thing of the kit, by the list and the name that it has there; without them, all of it. */
  section?: 'colors' | 'typography' | 'marks';
  key?: string;
}

/** A place in a remix that the person fills. */
export interface Slot {
  t: 'slot';
  key: string;
  label: string;
  /** What it takes: "image", "audio", "video", "file", "link" or "text". */
  kind: string;
  /** What was typed, or the name of the chosen file. */
  v?: string;
  paths?: ProjectPath[];
  /** Its file is on its way into the project. */
  copy?: string;
  /** What it holds again if that file does not arrive. */
  was?: Pick<Slot, 'v' | 'paths'>;
  /** The choice that was taken, where the slot offers some. */
  choice?: string;
}

/**
 * Something of the app that a prompt names. It stands among the words as one token that holds all of it, so a draft needs
 * no second store; the editor draws the token as a pill.
 */
export type PromptReference =
  /** `copy`: the file is still being copied into the project; known to this page alone. */
  | { t: 'file'; path: ProjectPath; name: string; kind: MediaKind; seconds?: Seconds; copy?: string }
  /** A file of another project, named before there is a project to copy it into. */
  | { t: 'library'; sha: string; name: string; kind: MediaKind; seconds?: Seconds }
  | { t: 'project'; path: Folder; name: string }
  | { t: 'repo'; path: Folder; name: string; origin?: 'list' | 'dialog' }
  /** Any other folder that the person has dropped; the agent may look into it. `entries`: how many things are in it. */
  | { t: 'folder'; path: Folder; name: string; entries?: number }
  | { t: 'catalog'; name: string; title: string; type: string; still?: string }
  | { t: 'brand'; name: string; brand?: BrandReference }
  | { t: 'film'; id: string; name?: string; from?: Seconds; to?: Seconds; video?: string }
  | { t: 'quote'; file: ProjectPath; text: string }
  | { t: 'voice'; id: string; name: string }
  | { t: 'avatar'; id: string; name: string; face?: string; look?: { id: string; name?: string } }
  | { t: 'video'; slug: string; name: string }
  | ({ t: 'moment' } & PromptMoment)
  | { t: 'sequence'; id: 'sequence'; blocks: { moment: PromptMoment }[] }
  | { t: 'style'; id: string; name: string; clip?: string; still?: string; look?: boolean }
  | ({ t: 'template' } & PromptTemplate)
  /** A link, a video or a picture that the person has saved. */
  | { t: 'inspiration'; id: string; name: string; still?: string; clip?: string; url?: string }
  | { t: 'viral-template'; id: string }
  | { t: 'ability'; id: string; name: string; seconds?: Seconds }
  /** `format`: a kind of film, which the request names apart. */
  | { t: 'skill'; id: string; name: string; format?: boolean }
  | Slot;

export type ReferenceOf<Kind extends PromptReference['t']> = Extract<PromptReference, { t: Kind }>;
