import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { mediaBelow } from '../../media/mediaBelow.ts';

/** Hands over the files of a drop: at once, or when its folders are read, of which it takes the media. */
export function takeDroppedFiles(data: DataTransfer, take: (files: File[]) => void): void {
  // The drag's data is gone after the first pause.
  const entries = [...data.items].flatMap((item) => item.webkitGetAsEntry() ?? []);
  const folders = entries.filter((entry): entry is FileSystemDirectoryEntry => entry.isDirectory);
  const names = folders.map(({ name }) => name);
  const files = [...data.files].filter(({ name }) => !names.includes(name));
  if (files.length > 0 || folders.length === 0) take(files);
  for (const folder of folders) {
    const tell = (words: string) => noticeChannel('agent').showNotice(`“${folder.name}” ${words}`, 'error');
    mediaBelow(folder).then(
      ({ files: media }) => (media.length > 0 ? take(media) : tell('holds no pictures, videos or sound.')),
      () => tell('could not be read.'),
    );
  }
}
