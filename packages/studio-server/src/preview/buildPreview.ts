import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { lottieText, runtimeText } from '@vantora/core/build/runtimeText.ts';
import { compilePage } from '@vantora/core/compile/compilePage.ts';
import { isolateSubComposition } from '@vantora/core/compile/isolateScene.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import type { VariableValues } from '@vantora/core/contract/variables.ts';
import type { CodecMap, CodecMapEntry } from '@vantora/core/marks.ts';
import { filesAndFolders, withPlainNames } from '@vantora/core/references/projectPaths.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { isLocked, listReadablePaths } from '../files/projectFiles.ts';
import { isShown, readShown } from '../files/shownFiles.ts';
import { addToPreview, tellOfMedia, type PreviewMedia } from './pageAdditions.ts';
import { withSlideshow } from './slideshow.ts';

export interface PreviewRequest {
  /** The film's page, or a scene's file. */
  path: ProjectPath;
  /** For a scene that is mounted several times: the edit id of the mount. */
  mount?: string;
  variables?: VariableValues;
  capture: boolean;
}

export interface PreviewBuildParts {
  /** Seconds; 0 where they cannot be told. */
  secondsOf: (project: Folder, path: ProjectPath) => Promise<number>;
  /** Where pages load the timeline library from; ends without a slash. */
  libraryBase: string;
  /** Shown while the project has no film's page. Without it there is none to build either. */
  pageOfNone?: string;
}

export interface PreviewMediaParts {
  mediaFacts: (project: Folder, paths: readonly ProjectPath[]) => Promise<PreviewMedia>;
  /** Begins to make what a browser can play in place of the file. */
  prepareCopy: (project: Folder, path: ProjectPath, variant: CodecMapEntry['variant']) => void;
}

const videoFile = /\.(?:mp4|m4v|mov|webm|mkv)$/i;

/** The page with its scenes, variables and runtime in it, and the files of the project that it may name. */
async function compileWithFiles(
  { secondsOf, libraryBase, pageOfNone }: PreviewBuildParts,
  project: Folder,
  { path, mount, variables, capture }: PreviewRequest,
): Promise<{ html: string; paths: ReadonlySet<ProjectPath> } | null> {
  const readText = async (file: ProjectPath) => {
    const text = await readShown(project, file).then(String, () => null);
    // A page that the person has locked is shown with the ids that it cannot be given.
    return text !== null && /\.html?$/i.test(file) && (await isLocked(project, file)) ? assignEditIds(text) : text;
  };
  const [film, paths, runtimeScript] = await Promise.all([
    readText(FILM_PAGE),
    listReadablePaths(project).then((files) => new Set(files)),
    runtimeText(),
  ]);
  const scene = path === FILM_PAGE ? null : await readText(path);
  const page = path === FILM_PAGE ? (film ?? pageOfNone) : scene;
  if (page == null) return null;
  const alone = scene !== null && film !== null ? isolateSubComposition(film, path, scene, mount) : null;
  const { html } = await compilePage(
    alone ?? page,
    {
      has: filesAndFolders(paths),
      readText,
      probeSeconds: async (file) => ((await isShown(project, file)) ? secondsOf(project, file) : 0),
    },
    {
      path: alone === null ? path : FILM_PAGE,
      runtimeScript,
      lottieScript: lottieText,
      libraryBase,
      capture,
      ...(variables && { variables }),
    },
  );
  return { html, paths };
}

/** Null where the project has no such page. */
export const compileFilm = async (...given: Parameters<typeof compileWithFiles>): Promise<string | null> =>
  (await compileWithFiles(...given))?.html ?? null;

/** A preview that lacks only what it needs to know of the videos that it names. */
export interface BuiltPreview {
  html: string;
  videos: ProjectPath[];
}

export async function buildPreview(
  parts: PreviewBuildParts,
  project: Folder,
  request: PreviewRequest,
): Promise<BuiltPreview | null> {
  const compiled = await compileWithFiles(parts, project, request);
  if (!compiled) return null;
  const { html, paths } = compiled;
  const films = [...paths].filter((file) => videoFile.test(file));
  const named = films.length > 0 ? withPlainNames(html) : '';
  const videos = films.filter((file) => named.includes(file.slice(file.lastIndexOf('/') + 1)));
  const page = addToPreview(html, { libraryBase: parts.libraryBase, capture: request.capture });
  return { html: request.capture || request.path !== FILM_PAGE ? page : withSlideshow(page), videos };
}

export async function addMedia(
  { mediaFacts, prepareCopy }: PreviewMediaParts,
  project: Folder,
  { html, videos }: BuiltPreview,
): Promise<string> {
  const media = await mediaFacts(project, videos).catch(() => ({ codecs: {} as CodecMap, facts: {} }));
  for (const [file, { variant }] of Object.entries(media.codecs)) prepareCopy(project, file, variant);
  return tellOfMedia(html, media);
}
