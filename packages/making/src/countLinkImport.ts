/*
 * Times the import of a video from a link and sends one usage event when it settles, whether
 * `work` returns or throws. `work` reports its progress through the callback it is given, so the
 * event carries the last stage entered. Of the link itself only a platform name goes into the
 * event.
 */
import { track } from '@vantora/system/reports/track.ts';

export type LinkStage = 'start' | 'poll' | 'download';

const sites: Record<string, RegExp> = {
  youtube: /^(?:youtube\.com|youtu\.be)$/,
  tiktok: /^tiktok\.com$/,
  instagram: /^instagram\.com$/,
  x: /^(?:x|twitter)\.com$/,
};

function siteOf(link: string): string {
  const host = URL.canParse(link) ? new URL(link).hostname.replace(/^(?:www|m|vm|music)\./, '') : '';
  return Object.entries(sites).find(([, names]) => names.test(host))?.[0] ?? 'other';
}

/** Tells once how an import from a link has ended, and where; never which link. */
export async function countLinkImport<Answer extends object>(
  link: string,
  work: (enter: (stage: LinkStage) => void) => Promise<Answer>,
): Promise<Answer> {
  const began = Date.now();
  let stage: LinkStage = 'start';
  // Stands unless `work` returns. The `finally` below does not catch, so the caller still gets the
  // error.
  let outcome = 'error';
  try {
    const answer = await work((next) => (stage = next));
    if (!('answer' in answer)) outcome = 'imported';
    else outcome = 'status' in answer ? 'timeout' : 'refused';
    return answer;
  } finally {
    track('desktop_reference_video_link_finished', {
      ...{ outcome, platform: siteOf(link), stage },
      seconds: Math.round((Date.now() - began) / 1000),
    });
  }
}
