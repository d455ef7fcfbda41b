import type { ReadyExport } from '@vantora/sharing/versions/exportSource.ts';
import { basename, dirname } from 'node:path';
import type { WindowQuestion } from '../shell/askInWindow.ts';

const onlyYours = 'Upload it only if it is the film you made from this project.';

interface Upload {
  film: ReadyExport;
  /** In words that follow "goes to". */
  destination: string;
  /** Made in this run of the app, by this project. */
  isFresh: boolean;
}

/** A film's name is the export's, which an agent can choose; the folder tells where it really lies. */
export const uploadQuestion = ({ destination, film, isFresh }: Upload): WindowQuestion => ({
  message: `Upload “${basename(film.file)}”?`,
  detail: isFresh
    ? `The video you just exported goes to ${destination}.`
    : `This video is in ${dirname(film.file)}. It goes to ${destination}.\n\n${onlyYours}`,
  yes: 'Upload',
  yesFirst: true,
});
