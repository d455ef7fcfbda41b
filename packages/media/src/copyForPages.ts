import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { extname } from 'node:path';

import { photoForPages } from './photoForPages.ts';
import { soundForPages } from './soundForPages.ts';
import { statedWebm } from './statedWebm.ts';
import { type ConversionOptions, isConvertedVideo, videoAsMp4 } from './videoAsMp4.ts';

/**
 * A copy in `folder` of a file that pages cannot show as it is; else nothing. A photograph that cannot be converted
 * comes along as it is, and `onKept` hears of it.
 */
export async function copyForPages(
  file: string,
  folder: string,
  { onKept, ...options }: ConversionOptions & { onKept?: () => void } = {},
): Promise<string | undefined> {
  const { signal } = options;
  if (isConvertedVideo(file)) return videoAsMp4(file, folder, options);
  if (kindOf(file) === 'audio') return soundForPages(file, folder, options);
  if (kindOf(file) !== 'image') return statedWebm(file, folder, signal);
  return photoForPages(file, folder, signal).catch((failure: unknown) => {
    signal?.throwIfAborted();
    noteError(failure, 'photoForPages', { extension: extname(file).toLowerCase() });
    onKept?.();
    return undefined;
  });
}
