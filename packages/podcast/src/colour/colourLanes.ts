import { COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { readGrade } from '@vantora/core/grading/normalizeGrading.ts';
import { decodePath } from '@vantora/core/references/projectPaths.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { hashText } from '@vantora/studio-contracts/hashText.ts';
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import { type CameraGrade, gradeControls } from '@vantora/studio-contracts/podcast/grade.ts';

/**
 * All pictures of a camera get its grade from one element of the page, the camera's colour lane: a video names the lane in
 * `data-color-group`. Player and renderer apply it.
 */
export function laneIdOf(camera: string): string {
  const words = camera.toLowerCase().replace(/[^a-z\d]+/g, '-');
  return `color-${words.replace(/^-+|-+$/g, '')}-${hashText(camera).toString(36)}`;
}

/** For browsers that play the page without the app. */
export const lanesHead = `<style data-colour-lanes>${COLOR_GROUP_TAG}{display:none}</style>`;

/** The cube is named from the project's folder, also in pages of its folders. */
const lookOf = (grade: CameraGrade): string => {
  const adjust = Object.fromEntries(gradeControls.flatMap((key) => (grade[key] ? [[key, grade[key]]] : [])));
  return JSON.stringify({ adjust, ...(grade.lut && { lut: grade.lut }) });
};

/** The lanes of the cameras in their order; one without a grade has a lane too, to be graded later. */
export const laneElements = (cameras: readonly string[], grades: Readonly<Record<string, CameraGrade>>): string[] =>
  cameras.map((camera) => {
    const attributes = {
      id: laneIdOf(camera),
      [names.label]: camera,
      [names.colorGrading]: lookOf(grades[camera] ?? {}),
    };
    const written = Object.entries(attributes).map(([name, value]) => `${name}="${escapeAttribute(value, '"')}"`);
    return `<${COLOR_GROUP_TAG} ${written.join(' ')}></${COLOR_GROUP_TAG}>`;
  });

export const hasLanes = (html: string): boolean => html.includes(`<${COLOR_GROUP_TAG}`);

const lanesIn = ({ page }: ReturnType<typeof openSource>) =>
  page
    .querySelectorAll(`${COLOR_GROUP_TAG}[id][${names.label}]`)
    .map((element) => ({ element, camera: element.getAttribute(names.label)! }));

/** The cameras that a page can show graded, and the cube that each has now. */
export function readLanes(html: string): { camera: string; lut?: string }[] {
  return lanesIn(openSource(html)).map(({ element, camera }) => {
    const { lut } = readGrade(element.getAttribute(names.colorGrading) ?? '') ?? {};
    const src = typeof lut === 'string' ? lut : (lut as { src?: unknown } | undefined)?.src;
    return { camera, ...(typeof src === 'string' && { lut: src }) };
  });
}

/** What a page plays of its cameras. */
export function lanedPictures(html: string): EpisodeRow[] {
  const source = openSource(html);
  const lanes = new Map(lanesIn(source).map(({ element, camera }) => [element.getAttribute('id'), camera]));
  return source.page.querySelectorAll(`video[src][${names.colorGroup}]`).flatMap((video): EpisodeRow[] => {
    const camera = lanes.get(video.getAttribute(names.colorGroup));
    const [start, duration, mediaStart] = [names.start, names.duration, names.mediaStart].map((name) =>
      Number(video.getAttribute(name) ?? 0),
    ) as [number, number, number];
    if (camera === undefined || !(duration > 0)) return [];
    const src = decodePath(video.getAttribute('src')!);
    return [{ kind: 'video', src, start, duration, mediaStart, track: 1, camera }];
  });
}

/** Cameras without a grade here keep theirs. */
export function writeLanes(html: string, grades: Readonly<Record<string, CameraGrade>>): string {
  const source = openSource(html);
  for (const { element, camera } of lanesIn(source)) {
    const grade = Object.hasOwn(grades, camera) ? grades[camera] : undefined;
    if (grade) source.setAttribute(element, names.colorGrading, lookOf(grade));
  }
  return source.text();
}
