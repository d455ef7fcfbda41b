/*
 * Builds the argument lists that start `vantora` for a render on this computer or in the cloud.
 * Both begin from the same render options, but the cloud's pass through `cloudSettings` first,
 * which narrows them to fewer and coarser values.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { ENCODER_FLAGS } from '@vantora/studio-contracts/exports/encoderOptions.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { RenderOptions } from '@vantora/studio-contracts/exports/renderRecords.ts';

/** What `vantora` is started with to render a film. */
export function buildRenderArgs(options: RenderOptions, workers: string): string[] {
  const { project, outputPath, format, fps, quality, encoder, outputResolution } = options;
  const args = ['render', project.dir, '-o', outputPath, '--format', format, '--fps', fpsArg(fps)];
  // One of the two is passed in every case; any mode but "force-hdr" means `--sdr`.
  args.push('--quality', quality, '--workers', workers, encoder.hdrMode === 'force-hdr' ? '--hdr' : '--sdr');
  for (const [name, flag] of Object.entries(ENCODER_FLAGS)) {
    const value = encoder[name as keyof typeof ENCODER_FLAGS];
    // Tested against undefined, so a value of 0 still reaches the tool.
    if (value !== undefined) args.push(`--${flag}`, String(value));
  }
  if (outputResolution) args.push('--resolution', outputResolution);
  // Kept as one argument, so that a page name beginning with a dash cannot pass for an option.
  if (options.composition) args.push(`--composition=${options.composition}`);
  if (options.framesCacheDir) args.push('--frames-cache-dir', options.framesCacheDir);
  if (encoder.gpu) args.push('--gpu');
  return args;
}

/** What the service is asked for. */
export const cloudSettings = ({
  composition,
  format,
  fps,
  outputResolution,
  quality,
}: Pick<RenderOptions, 'composition' | 'format' | 'fps' | 'outputResolution' | 'quality'>) => ({
  format,
  resolution: outputResolution?.endsWith('-4k') ? '4k' : '1080p',
  quality,
  fps: fps.num / fps.den,
  ...(composition && { composition }),
});

/** `key` names the render at the service, `assetId` the project there, if it has been sent. */
export function cloudRenderArgs(options: RenderOptions, key: string, assetId?: string): string[] {
  const { project, outputPath } = options;
  // The rate becomes a decimal here, 30000/1001 turning into 29.97002997002997. A resolution that
  // does not end in "-4k", or none, is sent as 1080p.
  const { composition, format, fps, quality, resolution } = cloudSettings(options);
  const settings = ['--format', format, '--resolution', resolution, '--quality', quality, '--fps', String(fps)];
  return [
    'cloud',
    'render',
    project.dir,
    composition ?? FILM_PAGE,
    '--json',
    ...settings,
    '-o',
    outputPath,
    '--idempotency-key',
    key,
    ...(assetId ? ['--asset-id', assetId] : []),
  ];
}

/**
 * { num: 30, den: 1 } gives "30", { num: 30000, den: 1001 } gives "30000/1001", so a fractional
 * rate stays exact.
 */
function fpsArg({ num, den }: FrameRate): string {
  return den === 1 ? String(num) : `${num}/${den}`;
}
