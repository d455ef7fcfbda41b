import { createThumbnailCache, thumbnailSource } from '@vantora/projects/pictures/reviewThumbnail.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { ReviewProject } from '../client/wire.ts';

const mostProjects = 16;

interface PictureParts {
  /** A page may show it now. */
  onRead: (project: Folder) => void;
  /** The service's own origin, which a copy on this computer has without https. */
  service: () => string | undefined;
}

/** The pictures of the films on review pages. Nobody waits for one: it is told as soon as it is here. */
export function createPagePictures({ onRead, service }: PictureParts) {
  const read = createThumbnailCache();
  const pictures = new Map<string, { source: string; url: string | undefined }>();

  return (project: Folder, review: ReviewProject): string | undefined => {
    const source = thumbnailSource(review, service());
    if (!source) return undefined;
    const known = pictures.get(pathKey(project));
    if (known?.source === source.key) return known.url;
    if (pictures.size >= mostProjects) pictures.clear();
    const entry: { source: string; url: string | undefined } = { source: source.key, url: undefined };
    pictures.set(pathKey(project), entry);
    void read(source).then((url) => {
      if (url) {
        entry.url = url;
        onRead(project);
      } else {
        // Not at once: the next status would fail in the same way.
        setTimeout(() => pictures.get(pathKey(project)) === entry && pictures.delete(pathKey(project)), 60_000).unref();
      }
    });
    return undefined;
  };
}
