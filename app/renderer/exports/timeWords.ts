import type { ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { OfferedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { ProjectExports } from './projectExports.ts';

/** Frames of 1080p that an ordinary computer renders in a second. */
const usualSpeed = 50;

/** How long the next export will take, by the last one of this film where there is one. */
export function timeWords(
  { finished }: ProjectExports,
  { fps }: ExportChoices,
  film: NonNullable<OfferedExport['film']>,
): string {
  const lastMs = finished?.find(({ cloud, durationMs }) => durationMs && !cloud)?.durationMs;
  const pixels = (film.width * film.height) / (1920 * 1080);
  const seconds = lastMs ? lastMs / 1000 : film.seconds && (film.seconds * fps * pixels) / usualSpeed;
  return `${seconds ? `Takes about ${inWords(seconds)}. ` : ''}Keep Vantora open.`;
}

const numbers = ['', 'a', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten'];

function inWords(seconds: number): string {
  if (seconds < 50) return `${Math.max(10, Math.ceil(seconds / 10) * 10)} seconds`;
  const minutes = Math.max(1, Math.round(seconds / 60));
  return `${numbers[minutes] ?? minutes} minute${minutes > 1 ? 's' : ''}`;
}
