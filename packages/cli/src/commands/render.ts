/*
 * Turns the words of a command line into one call of `renderFilm`, then tells where the video lies
 * and how fast it was drawn. The format is settled first, since the usual output path and the
 * check of the encoder options depend on it. The values are read while the arguments of that call
 * are put together, so a refusal from them comes before the render begins. With `waits` the real
 * order arrives later through `awaitRender` and takes the same way through `render`.
 */
import type { VariableValues } from '@vantora/core/contract/variables.ts';
import { RESOLUTION_WORDS } from '@vantora/core/facts/outputResolution.ts';
import { checkRenderOptions } from '@vantora/studio-contracts/exports/checkRenderOptions.ts';
import { ENCODER_FLAGS, PRORES_PROFILES } from '@vantora/studio-contracts/exports/encoderOptions.ts';
import { toRational, type FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readFile } from 'node:fs/promises';
import { basename, extname, join, resolve } from 'node:path';
import { FORMATS, QUALITIES, type Format } from '../render/formats.ts';
import type { EarlyStart } from '../render/filmSession.ts';
import { renderFilm } from '../render/renderFilm.ts';
import { awaitRender } from './awaitRender.ts';
import { choose, type Command, type CommandCall, numberOf, readArguments, textOf } from './command.ts';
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
    resolution: { type: 'string', value: 'NAME', help: `${RESOLUTION_WORDS.join(', ')}` },
    composition: {
      type: 'string',
      short: 'c',
      value: 'PAGE',
      help: 'Another page of the project, such as scenes/intro.html',
    },
    variables: {
      type: 'string',
      value: 'FILE',
      help: "JSON with values for the film's variables, by their ids",
    },
    crf: { type: 'string', value: 'NUMBER', help: "The encoder's own measure of quality; lower is better" },
    'prores-profile': { type: 'string', value: 'NAME', help: `For mov: ${PRORES_PROFILES.join(', ')}` },
    'video-bitrate': { type: 'string', value: 'RATE', help: 'In place of --crf, such as 8M' },
    'max-bitrate': { type: 'string', value: 'RATE', help: 'For mp4: the most that it may need' },
    'buffer-size': { type: 'string', value: 'BITS', help: 'For mp4: over how much that is measured' },
    'keyframe-interval': { type: 'string', value: 'SECONDS', help: 'For mp4: a whole picture at least this often' },
    'chroma-subsampling': { type: 'string', value: '420|444', help: 'For mp4: 444 keeps every pixel its colour' },
    'gif-loop': { type: 'string', value: 'NUMBER', help: 'For gif: how often it repeats; 0 for ever' },
    hdr: { type: 'boolean', help: "For mp4: an HDR file (HEVC, HLG) with the film's colours as they are" },
    workers: { type: 'string', value: 'NUMBER', help: 'Pages that draw at the same time, or auto' },
    'frames-cache-dir': { type: 'string', value: 'FOLDER', help: 'Where pictures are kept on their way' },
    json: { type: 'boolean', help: 'Progress as one JSON event a line' },
    sdr: { type: 'boolean' }, // the usual range
    gpu: { type: 'boolean', help: 'Changes nothing: films are always encoded by the processor' },
    'video-frame-format': {
      type: 'string',
      value: 'auto|jpg|png',
      help: 'Changes nothing: footage is never stored as pictures',
    },
    'experimental-fast-capture': { type: 'string' },
    waits: { type: 'boolean' }, // until it is told what to render, see `awaitRender`
  },
  // With `--waits` the folder and options of the first call are dropped: the arguments of the
  // order are parsed against this same option table, and only the signal is carried over. No order
  // means that nothing is rendered. The order goes straight to `render`, so a `--waits` inside it
  // does not wait again.
  async run(call) {
    if (!call.options.waits) return render(call);
    const order = await awaitRender(call.signal);
    if (!order) return undefined;
    const { values, positionals } = readArguments(order.args, renderCommand);
    return render({ names: positionals, options: values, signal: call.signal }, order.early);
  },
};

async function render({ names, options, signal }: CommandCall, early?: EarlyStart) {
  const [folder, ...others] = names;
  if (!folder || others.length > 0)
    throw new Refusal('Name one folder with a film: vantora render my-film -o film.mp4');
  const project = resolve(folder);
  const text = (name: string) => textOf(options[name]);
  const written = text('output');
  // A given `--format` wins, and `formatOf` is then not asked about the ending of the output.
  const format = choose('format', text('format') ?? formatOf(written), FORMATS);
  // For the folder `my-film` this is `my-film/renders/my-film.mp4`, or the folder
  // `my-film/renders/my-film` for png, which has no ending because it holds many pictures.
  const usual = join(project, 'renders', format === 'png' ? basename(project) : `${basename(project)}.${format}`);
  const output = resolve(written ?? usual);
  const resolution = text('resolution');
  // `auto` and a missing option both end as undefined. The key is then left out below, and the
  // number of pages is up to `renderFilm`.
  const workers = text('workers') === 'auto' ? undefined : numberOf('workers', text('workers'), 1, 64);
  const composition = text('composition');
  // The variable counts as soon as it is set, whatever it holds. In this mode `progress.end`
  // prints nothing, so the closing line is for people only.
  const progress = createProgress(options.json === true || process.env.VANTORA_DESKTOP_PROJECT !== undefined);
  // Spreading a falsy value adds nothing, so an option that was not given, or is empty, leaves its
  // key out instead of passing it as undefined.
  const { frames, captureMs } = await renderFilm({
    folder: project,
    output,
    rate: readRate(text('fps') ?? '30'),
    encoding: {
      format,
      quality: choose('quality', text('quality') ?? 'standard', QUALITIES),
      ...readEncoder(options, format),
    },
    ...(resolution && { resolution: choose('resolution', resolution.toLowerCase(), RESOLUTION_WORDS) }),
    ...(composition && { composition }),
    ...(text('variables') && { variables: await readValues(text('variables')!) }),
    ...(workers && { workers }),
    ...(text('frames-cache-dir') && { workFolder: resolve(text('frames-cache-dir')!) }),
    early,
    drawnPages: text('experimental-fast-capture') !== 'false',
    signal,
    tell: progress.tell,
    warn: progress.warn,
  });
  // Frames for each millisecond, times 1000: 900 frames in 30000 ms are 0.03 a millisecond, so 30
  // a second.
  progress.end(`${output}  ${frames} frames, ${Math.round((frames / captureMs) * 1000)} a second`);
}

/**
 * A missing file, an unreadable one and broken JSON all become null, and so meet the same refusal
 * as JSON of the wrong shape. An empty object passes.
 */
async function readValues(file: string): Promise<VariableValues> {
  const values: unknown = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => null);
  // The type of null and of a list is also "object", so both have to be ruled out by name.
  if (typeof values === 'object' && values !== null && !Array.isArray(values)) return values as VariableValues;
  throw new Refusal(`--variables is a JSON file such as {"title": "Hello"}, and "${file}" is none.`);
}

function readEncoder(options: CommandCall['options'], format: Format) {
  // Without `--hdr` the mode is undefined, not a word of its own.
  const asked: Record<string, unknown> = { gpu: options.gpu, hdrMode: options.hdr && 'force-hdr' };
  for (const [name, flag] of Object.entries(ENCODER_FLAGS)) {
    // Command line values arrive as text. These three become numbers, so "18" is 18 and "abc" is
    // NaN, which goes on to `checkRenderOptions`; the others, such as the bitrate "8M", stay text.
    const isNumber = ['crf', 'keyframeIntervalSeconds', 'gifLoop'].includes(name);
    if (options[flag] !== undefined) asked[name] = isNumber ? Number(options[flag]) : options[flag];
  }
  // The format goes along because some flags belong to one format only. What comes back is spread
  // after `format` and `quality` in `render`, so a key of the same name would replace them.
  const checked = checkRenderOptions(asked, format);
  if (!checked.ok) throw new Refusal(`${checked.error}. See "vantora render --help".`);
  return checked.options;
}

/**
 * Chooses the format by the ending, whatever its capitals: `film.MP4` gives "mp4". No output, no
 * ending, `.m4v` and endings that are no media all fall back to mp4.
 */
function formatOf(output: string | undefined): Format {
  const ending = extname(output ?? '')
    .slice(1)
    .toLowerCase();
  const format = FORMATS.find((name) => name === ending);
  // Players go by the ending: what is inside would not be what it says.
  if (!format && ending !== 'm4v' && isMedia(output ?? ''))
    throw new Refusal(`A film cannot be written as ".${ending}". Choose one of ${FORMATS.join(', ')}.`);
  return format ?? 'mp4';
}

function readRate(text: string): FrameRate {
  const [, num, den] = /^(\d+)\/(\d+)$/.exec(text) ?? [];
  // A fraction keeps its two numbers, so 30000/1001 is not rounded to 29.97. Otherwise a decimal
  // comma is read as a point: "29,97" becomes 29.97 before `toRational` makes a fraction of it.
  const rate = num ? { num: Number(num), den: Number(den) } : toRational(Number(text.replace(',', '.')));
  const fps = rate.num / rate.den;
  // Written as a negation so that NaN is refused too: 0/0 fails both comparisons. 30/0 is Infinity
  // and fails the upper one.
  if (!(fps >= 1 && fps <= 240))
    throw new Refusal(`--fps is a rate from 1 to 240, such as 30 or 30000/1001, not "${text}".`);
  return rate;
}
