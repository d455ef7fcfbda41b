/*
 * Words an export for people from its format, preset and film size. MOV names its ProRes profile
 * in place of the quality.
 */
import type { Size } from '../units.ts';
import { presetRender, type ExportChoices, type ExportPreset } from './exportChoices.ts';

/** As people call the encoder's profiles. */
export const PRORES_LABELS: Record<ExportChoices['prores'], string> = {
  default: 'ProRes 422',
  proxy: 'ProRes 422 Proxy',
  lt: 'ProRes 422 LT',
  hq: 'ProRes 422 HQ',
  '4444': 'ProRes 4444',
};

const formats = { mp4: 'MP4', webm: 'WebM', mov: 'MOV' };
const qualities: Record<ExportPreset, string> = { draft: 'draft', standard: '', high: 'best quality', '4k': '' };

/** An export in a few words: "MP4, 1080p", "MOV, ProRes 422". */
export function exportLabel({ format, preset, prores }: Omit<ExportChoices, 'fps' | 'crf'>, film: Size): string {
  // Only an enlarging preset that fits the film sets `resolution`: 1920 by 1080 with "4k" doubles
  // and reads 4K; otherwise the film's own size is named.
  const size = presetRender(preset, film)?.resolution ? '4K' : sizeLabel(film);
  const words = format === 'mov' ? [PRORES_LABELS[prores], size === '4K' && size] : [size, qualities[preset]];
  // Drops what is false, such as the size of a 1080p MOV.
  return [formats[format], ...words.filter(Boolean)].join(', ');
}

/**
 * 1080 by 1920 gives "1080p, tall".
 */
function sizeLabel({ width, height }: Size): string {
  const shorter = Math.min(width, height);
  const size = shorter === 2160 ? '4K' : `${shorter}p`;
  return width < height ? `${size}, tall` : size;
}
