import { PRORES_PROFILES } from './encoderOptions.ts';
import type { Size } from '../units.ts';
import { fpsOperand } from './frameRate.ts';

export type RenderFormat = 'mp4' | 'webm' | 'mov';

export const EXPORT_FORMATS: readonly RenderFormat[] = ['mp4', 'webm', 'mov'];

export type RenderQuality = 'draft' | 'standard' | 'high';

export interface ExportChoices {
  preset: ExportPreset;
  format: RenderFormat;
  /** Frames a second as people write it: 30, 29.97, 12.5. */
  fps: number;
  /** For "mov" alone. */
  prores: (typeof PRORES_PROFILES)[number];
  /** Null: the quality decides. */
  crf: number | null;
}

/** The highest constant rate factor; MOV has none. */
export const HIGHEST_CRF: Record<RenderFormat, number | null> = { mp4: 51, webm: 63, mov: null };

/** Whether both give the same file. A rate may be written short: 23.976. */
export function isSameExport(one: ExportChoices, other: ExportChoices): boolean {
  return (
    one.format === other.format &&
    one.preset === other.preset &&
    (one.format !== 'mov' || one.prores === other.prores) &&
    effectiveCrf(one) === effectiveCrf(other) &&
    Math.abs(one.fps - other.fps) < 0.005
  );
}

export function effectiveCrf({ format, crf }: Pick<ExportChoices, 'format' | 'crf'>): number | null {
  const highest = HIGHEST_CRF[format];
  return crf === null || highest === null ? null : Math.min(crf, highest);
}

/** What the renderer is asked for. Without `resolution` the film keeps its own size. */
export interface PresetRender {
  quality: RenderQuality;
  resolution?: string;
}

const presets = {
  draft: { quality: 'draft', enlarged: false },
  standard: { quality: 'standard', enlarged: false },
  high: { quality: 'high', enlarged: false },
  '4k': { quality: 'high', enlarged: true },
} as const;

export type ExportPreset = keyof typeof presets;

export const EXPORT_PRESETS = Object.keys(presets) as ExportPreset[];

const enlargedSizes = [
  { resolution: 'landscape-4k', width: 3840, height: 2160 },
  { resolution: 'portrait-4k', width: 2160, height: 3840 },
  { resolution: 'square-4k', width: 2160, height: 2160 },
];

/** Undefined when the film cannot be rendered so: pictures grow by whole factors only. */
export function presetRender(preset: ExportPreset, film: Size): PresetRender | undefined {
  const { quality, enlarged } = presets[preset];
  if (!enlarged) return { quality };
  const larger = enlargedSizes.find(
    ({ width, height }) =>
      width > film.width && width % film.width === 0 && width / film.width === height / film.height,
  );
  return larger && { quality, resolution: larger.resolution };
}

/** What an export starts from: the last one's settings, the rate that the film declares, else its own. */
export function startingChoices(
  last: Partial<ExportChoices> | null,
  declaredRate: number | null,
  rate: number | null,
): ExportChoices {
  return {
    preset: last?.preset ?? 'standard',
    format: last?.format ?? 'mp4',
    fps: declaredRate ?? last?.fps ?? rate ?? 30,
    prores: last?.prores ?? 'default',
    crf: last?.crf ?? null,
  };
}

const isKnown: { [Name in keyof ExportChoices]: (value: never) => boolean } = {
  preset: (value: ExportPreset) => EXPORT_PRESETS.includes(value),
  format: (value: RenderFormat) => EXPORT_FORMATS.includes(value),
  fps: (value: number) => Number.isFinite(value) && value >= 1 && value <= 120,
  prores: (value: ExportChoices['prores']) => PRORES_PROFILES.includes(value),
  crf: (value: number | null) => value === null || (Number.isInteger(value) && value >= 0),
};

/** Choices that were stored, perhaps by another version of the app. What is not known in them falls back alone. */
export function storedChoices(stored: object): ExportChoices {
  const known = Object.entries(stored).filter(([name, value]) =>
    isKnown[name as keyof ExportChoices]?.(value as never),
  );
  return startingChoices(Object.fromEntries(known), null, null);
}

/** The body that asks the server for an export; undefined where the film cannot be rendered so. */
export function renderRequest(choices: ExportChoices, film: Size, place: 'mac' | 'cloud' = 'mac') {
  const { format, fps, prores } = choices;
  const render = presetRender(choices.preset, film);
  const crf = effectiveCrf(choices);
  if (place === 'cloud') return render && { format, fps: fpsOperand(fps), ...render, target: place };
  return (
    render && {
      format,
      fps: fpsOperand(fps),
      ...render,
      ...(crf !== null && { crf }),
      ...(format === 'mov' && prores !== 'default' && { proresProfile: prores }),
      gpu: true,
    }
  );
}
