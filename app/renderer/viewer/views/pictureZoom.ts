import { createStore } from 'zustand/vanilla';

interface Size {
  width: number;
  height: number;
}

/** Times its height that a picture must be higher than what is in sight to be read by scrolling. */
const TALL = 2;
/** Of the picture's own pixels. */
const CLOSEST = 16;

/** Where a picture lies in the area that shows it, in the area's pixels. */
export function createPictureZoom() {
  let [area, size]: [Size, Size] = [
    { width: 0, height: 0 },
    { width: 0, height: 0 },
  ];
  /** It follows the size of the area until the person has zoomed. */
  let fits = true;
  let [scale, left, top] = [1, 0, 0];
  const store = createStore(() => ({ scale: 1, left: 0, top: 0, isTall: false, canPan: false }));

  const wholeScale = () => Math.min(1, area.width / size.width, area.height / size.height);
  const isTall = () => size.height * Math.min(1, area.width / size.width) > area.height * TALL;
  const fitScale = () => (isTall() ? Math.min(1, area.width / size.width) : wholeScale());

  /** No gap opens beside a picture that is larger than the area; a smaller one stands in the middle. */
  const within = (at: number, room: number, length: number) =>
    length <= room ? (room - length) / 2 : Math.min(0, Math.max(room - length, at));
  function place(x: number, y: number) {
    left = within(x, area.width, size.width * scale);
    top = within(y, area.height, size.height * scale);
    store.setState({
      scale,
      left,
      top,
      isTall: isTall(),
      // There is more of it than is in sight.
      canPan: size.width * scale > area.width + 0.5 || size.height * scale > area.height + 0.5,
    });
  }
  function fit() {
    fits = true;
    scale = fitScale();
    place(0, 0);
  }
  function zoomAt(factor: number, x = area.width / 2, y = area.height / 2) {
    const before = scale;
    scale = Math.min(CLOSEST, Math.max(wholeScale() / 4, scale * factor));
    fits = false;
    place(x - ((x - left) * scale) / before, y - ((y - top) * scale) / before);
  }

  return {
    store,
    loaded(picture: Size) {
      size = picture;
      fit();
    },
    resized(room: Size) {
      area = room;
      if (size.width === 0) return;
      if (fits) fit();
      else place(left, top);
    },
    zoomAt,
    /** As scrolling does: positive values bring more of the right and lower parts into view. */
    pan: (x: number, y: number) => place(left - x, top - y),
    /** Between all of it and its own size. */
    toggle(x?: number, y?: number) {
      if (fits && scale !== 1) zoomAt(1 / scale, x, y);
      else fit();
    },
  };
}

export type PictureZoom = ReturnType<typeof createPictureZoom>;
