import { tooLate } from './readiness.ts';
import { createOverlay, type Overlay } from './looks/overlay.ts';
import { type MovingFile, drawFrame, frameAfter, mayMove, openMovingFile } from './movingFile.ts';

interface Moving {
  file: MovingFile;
  overlay: Overlay;
  /** The frame that its canvas holds once `drawing` is done. */
  drawn: number;
  drawing: Promise<void>;
}

/** Shows animated pictures at the film's time. */
export function createMovingPictures(page: Document, clipStartOf: (element: Element) => number) {
  const known = new Map<HTMLImageElement, { address: string; moving?: Moving; loaded: Promise<void> }>();
  let now = 0;

  const load = async (image: HTMLImageElement, address: string) => {
    const file = await openMovingFile(address);
    if (!file) return;
    const own = known.get(image);
    if (own?.address !== address) return file.decoder.close();
    const overlay = createOverlay(image);
    Object.assign(overlay.canvas, file.size);
    own.moving = { file, overlay, drawn: -1, drawing: Promise.resolve() };
    show(image, own.moving);
    await own.moving.drawing;
    follow(own.moving);
  };
  const drop = (image: HTMLImageElement) => {
    const moving = known.get(image)?.moving;
    moving?.overlay.remove();
    moving?.file.decoder.close();
    known.delete(image);
  };

  const show = (image: HTMLImageElement, moving: Moving) => {
    const frame = frameAfter(moving.file, now - clipStartOf(image));
    if (frame === moving.drawn) return;
    moving.drawn = frame;
    moving.drawing = moving.drawing
      .then(() => (moving.drawn === frame ? drawFrame(moving.file, frame, moving.overlay.canvas) : undefined)) // else the film has gone on
      .catch(() => {}); // its element has left the page
  };
  const follow = ({ overlay }: Moving) => overlay.follow(() => overlay.canvas);

  return {
    /** Looks for new ones. */
    resolve() {
      for (const [image, { address }] of known) if (!image.isConnected || address !== image.currentSrc) drop(image);
      for (const image of page.images) {
        const address = image.currentSrc;
        if (!mayMove(address) || known.has(image)) continue;
        // What cannot be read is left to the browser.
        known.set(image, { address, loaded: Promise.race([load(image, address).catch(() => {}), tooLate(page)]) });
      }
    },
    seek(time: number) {
      now = time;
      for (const [image, { moving }] of known) if (moving) show(image, moving);
    },
    /** Lays each over its element, which may have moved, come or gone. */
    follow() {
      for (const { moving } of known.values()) if (moving) follow(moving);
    },
    async settled() {
      await Promise.all([...known.values()].map(({ loaded }) => loaded));
      for (const { moving } of known.values()) await moving?.drawing;
    },
  };
}
