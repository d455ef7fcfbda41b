/*
 * Puts into words why the cloud cannot render a film, and which files it would go without.
 * `cloudBlock` words the one problem that `cloudFitProblem` reports, while `leftOutWords` covers
 * files whose absence need not stop a cloud render.
 */
import { cloudFitProblem } from '@vantora/studio-contracts/exports/cloudFit.ts';
import type { CloudUpload } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { CLOUD_FPS_TEXT, CLOUD_RATES, rateLabel } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

const longestPath = 60;

/** Why an export has to be rendered on this computer; null when the cloud takes it. */
export function cloudBlock(film: Size, fps: number, upload: CloudUpload | undefined, computer: string): string | null {
  // Only the first missing file is named. Without an upload the film's shape and rate can still be
  // judged.
  const missing = upload?.missing[0];
  const here = `renders on this ${computer}`;
  switch (cloudFitProblem({ film, fps, tooBig: upload?.tooBig, missing: missing !== undefined })) {
    case 'missing': {
      // Keeps the last 59 characters behind the ellipsis, 60 in all, so the file's name is what
      // survives.
      const path = missing!.length > longestPath ? `…${missing!.slice(1 - longestPath)}` : missing;
      return `${path} is missing from this project, so the cloud can't render it. It ${here}.`;
    }
    case 'shape':
      return `The cloud renders 16:9, 9:16 and 1:1 videos. This one is ${ratioOf(film)}, so it ${here}.`;
    case 'size':
      // Rounding apart keeps the two numbers different: 500.2 MB against 500 MB reads as 501 and
      // 500.
      return `This project is ${Math.ceil(upload!.sizeBytes / 1e6)} MB; the cloud takes up to ${Math.floor(upload!.limitBytes / 1e6)} MB.`;
    case 'fps': {
      // 29.97 lies within 0.1 of 30, and 120 is twice 60; a rate such as 40 gets no suggestion.
      const near = CLOUD_RATES.find((rate) => Math.abs(rate - fps) < 0.1 || rate * 2 === fps);
      return `${CLOUD_FPS_TEXT}. This one is ${rateLabel(fps)} fps, so it ${here}.${near ? ` Pick ${near} fps to use the cloud.` : ''}`;
    }
    case undefined:
      return null;
  }
}

/**
 * Tries the smallest height first: 1920 by 1440 gives 1.33, 2.67, then 4, hence 4:3.
 */
function ratioOf({ width, height }: Size): string {
  for (let down = 1; down <= 16; down += 1) {
    const across = (width * down) / height;
    if (Math.abs(across - Math.round(across)) < 0.01) return `${Math.round(across)}:${down}`;
  }
  return `${(width / height).toFixed(2)}:1`;
}

export function leftOutWords(leftOut: CloudUpload['leftOut']): { headline: string; why: string } {
  const paths = [...new Set(leftOut.map(({ path }) => path))];
  const isOne = paths.length === 1;
  const phrases = Object.entries({
    blocklisted: 'in a private folder',
    received: 'from a project someone shared',
    file_type: isOne ? 'not a media, font, CSS or JS file' : 'not media, font, CSS or JS files',
  }).flatMap(([name, phrase]) => (leftOut.some(({ reason }) => reason === name) ? phrase : []));
  // A single phrase leaves the first part empty, and the filter drops it; three read as "a, b or
  // c".
  const joined = [phrases.slice(0, -1).join(', '), phrases.at(-1)].filter(Boolean).join(' or ');
  return {
    headline: `${paths[0]!.split('/').at(-1)}${isOne ? '' : ` and ${paths.length - 1} more`} will be left out`,
    why: `${isOne ? "It's" : "They're"} outside this project, ${joined}, so the cloud won't get ${isOne ? 'it' : 'them'}.`,
  };
}
