/*
 * Builds an HTML page that shows the cameras' clips in a grid, with the recorder's sound below
 * them. The clips are first put in step with the nudges, then laneLayout gives them and the sounds
 * their places in time, and both become tags inside one root element. Colour lanes, their head and
 * the clips' colour group come in only together, when grades are given.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { CameraGrade } from '@vantora/studio-contracts/podcast/grade.ts';
import { laneLayout } from '@vantora/studio-contracts/podcast/laneLayout.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { laneElements, laneIdOf, lanesHead } from '../colour/colourLanes.ts';
import { cameraCopy, soundCopy } from '../projectPaths.ts';
import { clipsInStep } from './rowsOfEpisode.ts';

/** All cameras side by side, each on a track of its own, from the first picture to the last. */
export const LANES_PAGE: ProjectPath = 'compositions/podcast-lanes.html';

const usualSize: Size = { width: 1280, height: 720 };

interface LanesOptions {
  id?: string;
  size?: Size;
  /** By camera. Without them there are no colour lanes. */
  grades?: Readonly<Record<string, CameraGrade>> | undefined;
  /**
   * Markup that goes into the page's head as it stands, behind the lanes' own.
   */
  head?: string;
}

export function buildLanesPage(
  record: CameraRecord,
  { id = 'podcast-lanes', size = usualSize, grades, head = '' }: LanesOptions = {},
): string {
  const { cameras, session } = record.analysis;
  const names = cameras.map(({ name }) => name);
  // A recorder's file is taken to run from its start to the session's end: one that starts at 5 in
  // a session of 60 gets 55 seconds.
  const { audio, clips, duration } = laneLayout(
    clipsInStep(record.analysis, record.nudges),
    session.audio.map((sound) => ({ ...sound, duration: session.duration - sound.start })),
  );
  // Sounds lie on track 0 and cameras from track 1 on, in the analysis's order. One camera can
  // have several clips on its track, so ids carry the clip's number in the whole list to stay
  // unique.
  const elements = [
    ...audio.map(({ duration: seconds, rel, start }, at) =>
      tag('audio', {
        id: `recorder-${at + 1}`,
        [ATTRIBUTE.label]: 'Recorder',
        src: addressOf(soundCopy(record, rel)),
        [ATTRIBUTE.start]: String(start),
        [ATTRIBUTE.duration]: String(seconds),
        [ATTRIBUTE.trackIndex]: '0',
      }),
    ),
    ...clips.map(({ camera, duration: seconds, mediaStart, rel, start }, at) =>
      tag(
        'video',
        {
          id: `cam-${laneIdOf(camera).replace(/^color-/, '')}-${at + 1}`,
          [ATTRIBUTE.label]: camera,
          src: addressOf(cameraCopy(record, rel)),
          [ATTRIBUTE.start]: String(start),
          [ATTRIBUTE.duration]: String(seconds),
          [ATTRIBUTE.mediaStart]: mediaStart === 0 ? undefined : String(mediaStart),
          [ATTRIBUTE.trackIndex]: String(names.indexOf(camera) + 1),
          style: placeOf(names.indexOf(camera), names.length),
          [ATTRIBUTE.colorGroup]: grades && laneIdOf(camera),
        },
        ' muted playsinline',
      ),
    ),
    ...(grades ? laneElements([...new Set(clips.map(({ camera }) => camera))], grades) : []),
  ];
  const root = {
    id: 'root',
    style: `position:relative;width:${size.width}px;height:${size.height}px;overflow:hidden;background:#000`,
    [ATTRIBUTE.compositionId]: id,
    [ATTRIBUTE.noTimeline]: '',
    [ATTRIBUTE.start]: '0',
    [ATTRIBUTE.duration]: String(duration),
    [ATTRIBUTE.width]: String(size.width),
    [ATTRIBUTE.height]: String(size.height),
  };
  return `<!doctype html>
<html><head><meta charset="utf-8">${grades ? lanesHead : ''}${head}</head><body>
<div${written(root)}>
${elements.join('\n')}
</div>
</body></html>
`;
}

/** Scenes name files from the project's folder. */
const addressOf = (path: ProjectPath) => path.split('/').map(encodeURIComponent).join('/');

/**
 * An undefined value leaves its attribute out, which is how optional ones are dropped; an empty
 * string still writes the attribute.
 */
const written = (attributes: Record<string, string | undefined>): string =>
  Object.entries(attributes)
    .map(([name, value]) => (value === undefined ? '' : ` ${name}="${escapeAttribute(value, '"')}"`))
    .join('');

/**
 * Flags are written unescaped behind the attributes, so they bring their own leading space.
 */
const tag = (name: string, attributes: Record<string, string | undefined>, flags = '') =>
  `<${name}${written(attributes)}${flags}></${name}>`;

/** As large as so many pictures can be side by side. */
function placeOf(at: number, count: number): string {
  // The grid is as near to square as the count allows: five cameras give three columns and two
  // rows, and the last cell stays empty.
  const across = Math.ceil(Math.sqrt(count));
  const down = Math.ceil(count / across);
  // Percentages keep two decimals, so a third becomes 33.33%.
  const share = (part: number, all: number) => `${Math.round((part / all) * 10_000) / 100}%`;
  // Cells fill row by row: the fifth of five cameras, at index 4, sits at left 33.33% and top 50%.
  return [
    ...['position:absolute', `left:${share(at % across, across)}`, `top:${share(Math.floor(at / across), down)}`],
    ...[`width:${share(1, across)}`, `height:${share(1, down)}`, 'object-fit:contain'],
  ].join(';');
}
