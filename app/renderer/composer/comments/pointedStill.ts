import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { Points, Still } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import type { CommentDraft } from './commentDraft.ts';
import { inkPieces, inks, tips, type PenStroke } from './penStroke.ts';

/** Pixels; an agent sees no more in a larger one. */
const LONGEST_SIDE = 1280;
/** Milliseconds. A film that cannot be photographed must not hold a request back. */
const LONGEST_WAIT = 15_000;

/** Where the page shows such a still. It lies beside the film, so no frame can reach it. */
export function stillAddress(projectId: string, path: string): string | undefined {
  const [, change] = /^\.vantora\/requests\/(\d+\/change-\d+\/[\w-]+\.jpg)$/.exec(path) ?? [];
  if (change) return projectAddress(projectId, 'request-pictures', change);
  const [, name] = /^\.vantora\/comments\/pictures\/([\w-]+\.jpg)$/.exec(path) ?? [];
  return name && projectAddress(projectId, 'comment-pictures', name);
}

/** The picture that the person pointed at, with what they drew on it, kept in the project. */
export async function takePointedStill(
  projectId: string,
  film: Size,
  draft: Pick<CommentDraft, 'point' | 'strokes' | 'time'> & { scene?: { path: ProjectPath } },
): Promise<Still> {
  const { point, scene, strokes, time } = draft;
  const signal = AbortSignal.timeout(LONGEST_WAIT);
  const still = { t: time, w: LONGEST_SIDE, h: LONGEST_SIDE };
  const picture = await fetch(projectAddress(projectId, 'thumbnail', scene?.path ?? FILM_PAGE, still), { signal });
  if (!picture.ok) throw new Error(`The film's picture: ${picture.status}`);
  const bitmap = await createImageBitmap(await picture.blob());
  const { height, width } = bitmap;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  context.scale(width / film.width, height / film.height);
  draw(context, film, strokes, strokes.length === 0 ? point : undefined);
  const body = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.86 });
  const kept = await fetch(projectAddress(projectId, 'comment-pictures'), { method: 'POST', body, signal });
  if (!kept.ok) throw new Error(`The picture could not be kept: ${kept.status}`);
  return { path: ((await kept.json()) as ProjectAnswer<'comment-pictures'>).path, width, height };
}

function draw(
  context: OffscreenCanvasRenderingContext2D,
  { width }: Size,
  strokes: readonly PenStroke[],
  point: Points[number] | undefined,
) {
  // As on a stage of usual size.
  const unit = width / 800;
  const lines = strokes.flatMap((stroke) =>
    inkPieces(stroke).map((piece) => ({
      path: new Path2D(piece.d),
      colour: inks[stroke.ink ?? 'green'],
      width: Math.max(tips[stroke.tip ?? 'medium'] * piece.width, 2) * unit,
    })),
  );
  if (point) {
    const ring = new Path2D();
    ring.ellipse(point[0], point[1], unit * 12, unit * 12, 0, 0, 2 * Math.PI);
    lines.push({ path: ring, colour: inks.green, width: unit * 3 });
  }
  context.lineCap = context.lineJoin = 'round';
  // Dark on both sides, so that it shows on any picture.
  for (const { path, width: own } of lines) {
    context.strokeStyle = 'rgb(0 0 0 / 0.55)';
    context.lineWidth = own + 2 * unit;
    context.stroke(path);
  }
  for (const { colour, path, width: own } of lines) {
    context.strokeStyle = colour;
    context.lineWidth = own;
    context.stroke(path);
  }
}
