import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { lottieText, runtimeText } from '@vantora/core/build/runtimeText.ts';
import { compilePage } from '@vantora/core/compile/compilePage.ts';
import { isolateSubComposition } from '@vantora/core/compile/isolateScene.ts';
import type { VariableValues } from '@vantora/core/contract/variables.ts';
import type { CodecMap, CodecMapEntry, MediaSourceFacts } from '@vantora/core/marks.ts';
import { filesAndFolders } from '@vantora/core/references/projectPaths.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { listReadable } from '../files/projectFiles.ts';
import { isShown, readShown } from '../files/shownFiles.ts';
import { addToPreview } from './pageAdditions.ts';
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
  mediaFacts: (
    project: Folder,
    paths: readonly ProjectPath[],
  ) => Promise<{ codecs: CodecMap; facts: Record<string, MediaSourceFacts> }>;
  /** Begins to make what a browser can play in place of the file. */
  prepareCopy: (project: Folder, path: ProjectPath, variant: CodecMapEntry['variant']) => void;
  /** Seconds; 0 where they cannot be told. */
  secondsOf: (project: Folder, path: ProjectPath) => Promise<number>;
  /** Where pages load the timeline library from; ends without a slash. */
  libraryBase: string;
}

const videoFile = /\.(?:mp4|m4v|mov|webm|mkv)$/i;

/** The page with its scenes, variables and runtime in it, and the files of the project that it may name. */
async function compileWithFiles(
  { secondsOf, libraryBase }: Pick<PreviewBuildParts, 'secondsOf' | 'libraryBase'>,
  project: Folder,
  { path, mount, variables, capture }: PreviewRequest,
): Promise<{ html: string; paths: ReadonlySet<ProjectPath> } | null> {
  const readText = (file: ProjectPath) =>
    readShown(project, file).then(
      (bytes) => bytes.toString('utf8'),
      () => null,
    );
  const [film, paths, runtimeScript] = await Promise.all([
    readText(FILM_PAGE),
    listReadable(project).then((files) => new Set(files.map((file) => file.path))),
    runtimeText(),
  ]);
  const scene = path === FILM_PAGE ? null : await readText(path);
  if (path === FILM_PAGE ? film === null : scene === null) return null;
  const alone = scene !== null && film !== null ? isolateSubComposition(film, path, scene, mount) : null;
  const { html } = await compilePage(
    alone ?? scene ?? film!,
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

/** The same with what a preview needs to know of its media. */
export async function buildPreview(
  parts: PreviewBuildParts,
  project: Folder,
  request: PreviewRequest,
): Promise<string | null> {
  const compiled = await compileWithFiles(parts, project, request);
  if (!compiled) return null;
  const { html, paths } = compiled;
  const { mediaFacts, prepareCopy, libraryBase } = parts;
  const isNamed = (name: string) => html.includes(name) || html.includes(encodeURI(name));
  const used = [...paths].filter((file) => videoFile.test(file) && isNamed(file.slice(file.lastIndexOf('/') + 1)));
  const media = await mediaFacts(project, used).catch(() => ({ codecs: {} as CodecMap, facts: {} }));
  for (const [file, { variant }] of Object.entries(media.codecs)) prepareCopy(project, file, variant);
  const page = addToPreview(html, { libraryBase, capture: request.capture, ...media });
  return request.capture || request.path !== FILM_PAGE ? page : withSlideshow(page);
}
