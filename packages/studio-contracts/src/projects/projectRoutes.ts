import type { ImportAnswer } from '../media/importRecords.ts';
import type { Written } from '../history/write.ts';
import type { Folder, ProjectPath, Seconds } from '../units.ts';

/** How loud a recording is, for drawing it. */
export interface SoundLevels {
  binSeconds: Seconds;
  /** The loudest sample of each bin, 0 to 1. */
  bins: number[];
}

/** The gain at which a clip is as loud as asked, or as near as it comes without distortion. */
export interface LoudnessPlan {
  volume: number;
  projectedLufs: number;
  /** What kept it from the wanted loudness. */
  limitedBy: 'true-peak' | 'gain-range' | null;
}

/** How a file holds its colours; what it does not tell is missing. */
interface SourceColour {
  dynamicRange: 'hdr' | 'sdr' | 'unknown';
  label: string;
  codecName?: string | null;
  profile?: string | null;
  pixelFormat?: string | null;
  colorPrimaries?: string | null;
  colorTransfer?: string | null;
}

/** A refusal is a sentence in place of the rest. */
interface Failing {
  error?: string;
}

/**
 * What pages ask of a project over HTTP, because it carries bytes or has to arrive while a page closes; everything else
 * goes over the bridge. For each route below `/api/projects/ID/` what it answers; `Blob` for files and pictures. Routes
 * that are about a file have its path behind them.
 */
interface ProjectRoutes {
  /** The project itself. */
  '': { id: string; dir: Folder; title: string; files: ProjectPath[]; compositions: ProjectPath[] };
  files: { filename: ProjectPath; content: string; missing: boolean; version?: string };
  write: Written;
  import: ImportAnswer;
  'frame-token': { token: string; pageOrigin?: string };
  selection: unknown;
  'render-variables': Failing;
  preview: Blob;

  thumbnail: Blob;
  'image-thumbnail': Blob;
  peaks: SoundLevels;
  'media/metadata': { metadata?: { durationSeconds?: Seconds; hasAudio?: boolean; color?: SourceColour } };
  'file-mutations/freeze-frame': Failing;
  'loudness/normalize': Failing & { plan?: LoudnessPlan };

  'comment-pictures': { path: ProjectPath };
  'request-pictures': Blob;

  'video-yet': { noVideoYet: boolean };
  render: Failing & { jobId?: string };
  'renders/file': Blob;
}

export type ProjectAnswer<Route extends keyof ProjectRoutes> = ProjectRoutes[Route];

/** The address of a route, with the file that it is about and what is asked of it. */
export function projectAddress(
  projectId: string,
  route: keyof ProjectRoutes,
  path?: string,
  asked: Record<string, string | number> = {},
): string {
  const places = [encodeURIComponent(projectId), route, path?.split('/').map(encodeURIComponent).join('/')];
  const query = Object.entries(asked).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `/api/projects/${places.filter(Boolean).join('/')}${query.length ? `?${query.join('&')}` : ''}`;
}

/** What pages ask of an export, by the id that its start answered. */
export const exportAddress = (jobId: string, route: 'move' | 'refusal') =>
  `/api/render/${encodeURIComponent(jobId)}/${route}`;
