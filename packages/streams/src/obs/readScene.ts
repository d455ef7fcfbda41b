import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { type Fields, fieldsOf, type ObsClient } from './obsClient.ts';

/** Video capture devices, as each system's source is called. */
const cameraKinds = new Set([
  'dshow_input',
  'av_capture_input',
  'av_capture_input_v2',
  'macos-avcapture',
  'macos-avcapture-fast',
  'v4l2_input',
  'decklink-input',
]);
const align = { left: 1, right: 2, top: 4, bottom: 8 };

export interface StreamScene {
  /** Where the streamer's camera lies in the picture; nothing where it is no inset. */
  camera: Bounds | null;
  /** The picture that is recorded. */
  output: Size;
}

/** Of a scene, or what the program shows just now; null when it does not say. */
export async function readScene(obs: Pick<ObsClient, 'request'>, name?: unknown): Promise<StreamScene | null> {
  try {
    const sceneName = name ?? (await obs.request('GetCurrentProgramScene')).currentProgramSceneName;
    const { sceneItems } = await obs.request('GetSceneItemList', { sceneName });
    const listed = (Array.isArray(sceneItems) ? sceneItems : []).map((item) => fieldsOf(item) ?? {});
    const cameras = listed.filter(
      ({ inputKind, sceneItemEnabled }) => sceneItemEnabled === true && cameraKinds.has(String(inputKind)),
    );
    const transforms: Fields[] = [];
    for (const { sceneItemId } of cameras) {
      const { sceneItemTransform } = await obs.request('GetSceneItemTransform', { sceneName, sceneItemId });
      transforms.push(fieldsOf(sceneItemTransform) ?? {});
    }
    const video = await obs.request('GetVideoSettings');
    const sizeOf = (name: string): Size => ({
      width: Number(video[`${name}Width`]),
      height: Number(video[`${name}Height`]),
    });
    const output = sizeOf('output');
    return { camera: cameraIn(transforms, { canvas: sizeOf('base'), output }), output };
  } catch (failure) {
    noteError(failure, 'streamClipsScene');
    return null;
  }
}

/** The largest camera that does not fill the picture itself. The first of those that are equally large. */
export function cameraIn(
  transforms: readonly Fields[],
  { canvas, output }: { canvas: Size; output: Size },
): Bounds | null {
  const cameras = transforms
    .map((transform) => ({ transform, ...sizesOf(transform) }))
    .filter(({ seen }) => seen.width > 0 && seen.height > 0 && areaOf(seen) < areaOf(canvas) / 2);
  const [largest] = cameras.toSorted((one, other) => areaOf(other.seen) - areaOf(one.seen));
  if (!largest || Number(largest.transform.rotation ?? 0) !== 0) return null;
  const { box, seen, transform } = largest;
  const alignment = Number(transform.alignment);
  const edge = (at: unknown, size: number, first: number, last: number) =>
    Number(at) - (alignment & first ? 0 : alignment & last ? size : size / 2);
  const left = edge(transform.positionX, box.width, align.left, align.right) + (box.width - seen.width) / 2;
  const top = edge(transform.positionY, box.height, align.top, align.bottom) + (box.height - seen.height) / 2;
  return scaledInto({ left, top, ...seen }, canvas, output);
}

const areaOf = ({ height, width }: Size) => width * height;

/** What is seen of an item, and the box by which it is placed. Its own "width" knows neither cropping nor such a box. */
function sizesOf(transform: Fields): { seen: Size; box: Size } {
  const number = (name: string) => Number(transform[name]) || 0;
  const width = number('sourceWidth') - number('cropLeft') - number('cropRight');
  const height = number('sourceHeight') - number('cropTop') - number('cropBottom');
  const scaled = { width: width * Math.abs(number('scaleX')), height: height * Math.abs(number('scaleY')) };
  const kind = String(transform.boundsType ?? 'OBS_BOUNDS_NONE');
  if (kind === 'OBS_BOUNDS_NONE') return { seen: scaled, box: scaled };
  const box = { width: number('boundsWidth'), height: number('boundsHeight') };
  const [across, down] = [box.width / width, box.height / height];
  const scale = {
    OBS_BOUNDS_SCALE_INNER: Math.min(across, down),
    OBS_BOUNDS_SCALE_TO_WIDTH: across,
    OBS_BOUNDS_SCALE_TO_HEIGHT: down,
    OBS_BOUNDS_MAX_ONLY: Math.min(across, down, 1),
  }[kind];
  return { seen: scale === undefined ? box : { width: width * scale, height: height * scale }, box };
}

function scaledInto({ height, left, top, width }: Bounds, from: Size, to: Size): Bounds | null {
  const [across, down] = [to.width / from.width, to.height / from.height];
  return within({ left: left * across, top: top * down, width: width * across, height: height * down }, to);
}

/** What reaches past the frame is not seen. Nothing for what lies outside. */
function within({ height, left, top, width }: Bounds, frame: Size): Bounds | null {
  const [x, y] = [Math.max(0, Math.round(left)), Math.max(0, Math.round(top))];
  const right = Math.min(frame.width, Math.round(left + width));
  const bottom = Math.min(frame.height, Math.round(top + height));
  return right > x && bottom > y ? { left: x, top: y, width: right - x, height: bottom - y } : null;
}

/** The same place in a file of another size, as a recording that is scaled down. */
export const cameraFor = (scene: StreamScene | null, file: Size): Bounds | null =>
  scene?.camera ? scaledInto(scene.camera, scene.output, file) : null;
