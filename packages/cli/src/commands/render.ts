import { CANVAS_DIMENSIONS, VALID_CANVAS_RESOLUTIONS } from '@vantora/core/facts/outputResolution.ts';
import { toRational, type FrameRate } from '@vantora/studio-contracts/render/frameRate.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { FORMATS, PRORES, QUALITIES, type Format } from '../render/formats.ts';
import { renderFilm } from '../render/renderFilm.ts';
import { choose, type Command, type CommandCall, numberOf, textOf } from './command.ts';
import { createProgress } from './progress.ts';

export const renderCommand: Command = {
  usage: 'render <folder> -o film.mp4',
  help: 'Renders a film to a video file.',
  example: 'vantora render my-film -o my-film.mp4 --quality high --fps 60',
  options: {
    output: { type: 'string', short: 'o', value: 'FILE', help: 'Where the video goes; its ending chooses the format' },
    format: { type: 'string', value: 'NAME', help: `${FORMATS.join(', ')}; png is a folder of pictures` },
    fps: { type: 'string', value: 'RATE', help: 'Frames a second: 30, 29.97 or 30000/1001' },
    quality: { type: 'string', value: 'WORD', help: `${QUALITIES.join(', ')}` },
    resolution: { type: 'string', value: 'NAME', help: `${VALID_CANVAS_RESOLUTIONS.join(', ')}` },
    composition: {
      type: 'string',
      short: 'c',
      value: 'PAGE',
      help: 'Another page of the project, such as scenes/intro.html',
    },
    crf: { type: 'string', value: 'NUMBER', help: "The encoder's own measure of quality; lower is better" },
    'prores-profile': { type: 'string', value: 'NAME', help: `For mov: ${Object.keys(PRORES).join(', ')}` },
    workers: { type: 'string', value: 'NUMBER', help: 'Pages that draw at the same time, or auto' },
    'frames-cache-dir': { type: 'string', value: 'FOLDER', help: 'Where pictures are kept on their way' },
    json: { type: 'boolean', help: 'Progress as one JSON event a line' },
    sdr: { type: 'boolean' }, // the only range there is
    gpu: { type: 'boolean' }, // a wish; the pictures are the same without
    'experimental-fast-capture': { type: 'string' },
  },
  run,
};

async function run({ names, options, signal }: CommandCall) {
  const [folder, ...others] = names;
  if (!folder || others.length > 0)
    throw new Refusal('Name one folder with a film: vantora render my-film -o film.mp4');
  const project = resolve(folder);
  const text = (name: string) => textOf(options[name]);
  const written = text('output');
  const format = choose('format', text('format') ?? formatOf(written), FORMATS);
  const usual = join(project, 'renders', format === 'png' ? basename(project) : `${basename(project)}.${format}`);
  const output = resolve(written ?? usual);
  await mkdir(dirname(output), { recursive: true });
  const resolution = text('resolution');
  const crf = numberOf('crf', text('crf'), 0, 63);
  const workers = text('workers') === 'auto' ? undefined : numberOf('workers', text('workers'), 1, 64);
  const composition = text('composition');
  const progress = createProgress(options.json === true || process.env.VANTORA_DESKTOP_PROJECT !== undefined);
  const { frames, captureMs } = await renderFilm({
    folder: project,
    output,
    rate: readRate(text('fps') ?? '30'),
    encoding: {
      format,
      quality: choose('quality', text('quality') ?? 'standard', QUALITIES),
      proresProfile: choose(
        'prores-profile',
        text('prores-profile') ?? 'standard',
        Object.keys(PRORES) as (keyof typeof PRORES)[],
      ),
      ...(crf !== undefined && { crf }),
    },
    ...(resolution && { size: CANVAS_DIMENSIONS[choose('resolution', resolution, VALID_CANVAS_RESOLUTIONS)] }),
    ...(composition && { composition }),
    ...(workers && { workers }),
    ...(text('frames-cache-dir') && { workFolder: resolve(text('frames-cache-dir')!) }),
    drawnPages: text('experimental-fast-capture') !== 'false',
    signal,
    tell: progress.tell,
    warn: progress.warn,
  });
  progress.end(`${output}  ${frames} frames, ${Math.round((frames / captureMs) * 1000)} a second`);
}

function formatOf(output: string | undefined): Format {
  const ending = extname(output ?? '')
    .slice(1)
    .toLowerCase();
  return FORMATS.find((name) => name === ending) ?? 'mp4';
}

function readRate(text: string): FrameRate {
  const [, num, den] = /^(\d+)\/(\d+)$/.exec(text) ?? [];
  const rate = num ? { num: Number(num), den: Number(den) } : toRational(Number(text));
  const fps = rate.num / rate.den;
  if (!(fps >= 1 && fps <= 240))
    throw new Refusal(`--fps is a rate from 1 to 240, such as 30 or 30000/1001, not "${text}".`);
  return rate;
}
