/*
 * Sorts the files of one reply block into live page cards and tiles, with the tiles first.
 */
import { useFlag } from '../../frame/flags.ts';
import { typeOf, type ChatFile } from '../../media/fileTypes.ts';
import { MediaTiles } from '../files/MediaTiles.tsx';
import { PageCard } from '../files/PageCard.tsx';

/** Files that an agent shows: its pages live, the others as tiles. */
export function ReplyFiles({ files }: { files: readonly ChatFile[] }) {
  const runsPages = useFlag('desktop-chat-html-pages');
  // With the flag off this list is empty, so pages fall in with the tiles and no file is lost.
  const pages = files.filter(({ path }) => runsPages && typeOf(path) === 'page');
  return (
    <div data-reply-media className="flex flex-col gap-2">
      {pages.length < files.length && <MediaTiles files={files.filter((file) => !pages.includes(file))} />}
      {pages.map((file) => (
        <PageCard key={file.path} file={file} />
      ))}
    </div>
  );
}
