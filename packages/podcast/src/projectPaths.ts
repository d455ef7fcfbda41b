import type { CameraRecord, SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';

/** Where a project keeps what belongs to its recording and to the cut made from it; one list, for many look there. */

/** Small copies of the recordings, and links to the recordings themselves. What lies here is never edited in place. */
export const PODCAST_DIR = 'podcast';
export const proxiesFolder = `${PODCAST_DIR}/proxies`;
export const mediaFolder = `${PODCAST_DIR}/media`;
export const originalsFolder = `${PODCAST_DIR}/originals`;
/** Sounds without the room's noise. */
export const cleanedFolder = `${PODCAST_DIR}/cleaned`;
export const gradeFolder = `${PODCAST_DIR}/grade`;
/** Large, and never written to twice: versions of a project have the same files. */
export const sharedFolders = [proxiesFolder, mediaFolder, originalsFolder, cleanedFolder];

const copyIn =
  (folder: ProjectPath, kind: string, ending: string) =>
  ({ folder: session }: Pick<CameraRecord, 'folder'>, rel: SessionPath): ProjectPath => {
    const name = rel
      .slice(rel.lastIndexOf('/') + 1)
      .replace(/\.[^.]*$/, '')
      .replaceAll(/[^\w-]+/g, '-');
    return `${folder}/${kind}-${name.slice(0, 40)}-${contentHash(`${session}\n${rel}`).slice(0, 10)}.${ending}`;
  };
/**
 * The project's copies of recorded files, which the episode's page plays. Another session's have other names: a film of its
 * pictures plays on until the new ones are there, and again after an undo.
 */
export const cameraCopy = copyIn(proxiesFolder, 'video', 'mp4');
export const soundCopy = copyIn(mediaFolder, 'audio', 'm4a');

/** Blended cuts. */
export const joinsFolder = 'joins';
/** The pages of clips. */
export const clipPagesFolder = 'clips';
export const graphicsFolder = 'compositions/graphics';

/** What the app has worked out and can work out again: no step of the history, and never shared or synced. */
export const workFolder = '.vantora/podcast';

/** Stills and tries of a grade; the colours in use lie in `gradeFolder`, for the page reads them. */
export const gradeWorkFolder = `${workFolder}/grade`;

/** Every record is JSON with `schema` 1. Records with a `key` hold for the session that the key was made from. */
export const records = {
  intake: `${workFolder}/intake.json`,
  workflow: `${workFolder}/workflow.json`,
  cameras: 'analysis/cameras.json',
  levels: `${workFolder}/levels.json`,
  laughs: `${workFolder}/laughs.json`,
  faces: `${workFolder}/faces.json`,
  voices: `${workFolder}/voices.json`,
  /** What the cameras have heard. */
  cameraSound: `${workFolder}/camera-sound.json`,
  words: 'analysis/words.json',
  transcribing: `${workFolder}/transcribing.json`,
  /** Where the recorder's sound is quiet. */
  quiet: `${workFolder}/quiet.json`,
  /** The plan that the episode was cut by, and the settings that it was made with. */
  plan: 'analysis/cut-plan.json',
  /** What the episode's page was made from; a project with this file has an episode. */
  episode: 'analysis/episode.json',
  hardCuts: 'analysis/hard-cuts.json',
  blend: `${workFolder}/blend.json`,
  noise: `${workFolder}/noise.json`,
  notes: 'analysis/show-notes.json',
  /** For the description of the finished video; any film can have them. */
  chapters: 'analysis/chapters.json',
  clips: 'analysis/clips.json',
  pieces: 'analysis/pieces.json',
  grades: 'analysis/grades.json',
  footage: 'analysis/footage-profile.json',
  graphics: 'analysis/graphics.json',
  versions: '.vantora/versions.json',
  versionOf: '.vantora/version-of.json',
} as const;
